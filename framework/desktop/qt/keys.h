#pragma once

#include <QKeyEvent>
#include <map>

#include "framework/desktop/native_side.h"

namespace desktop {

// Makes messages of what happens on the keyboard.
class Keyboard {
 public:
  Keyboard(const NativeSide& side, NativeSide::Put put) : side(side), put(std::move(put)) {}

  // Shift, Ctrl and Alt can go down and up while others have the keys. So each event of the keyboard and the
  // mouse comes here first.
  void FollowModifiers(const QInputEvent& event);

  void Press(const QKeyEvent& event);
  void Release(const QKeyEvent& event);
  void ReleaseAll();  // when other windows get the keys

 private:
  int32_t NumberOf(const QKeyEvent& event) const;  // 0 when there is none
  void SetModifier(Qt::KeyboardModifier modifier, int32_t number, bool isDown);

  const NativeSide& side;
  const NativeSide::Put put;
  std::map<uint32_t, int32_t> held;  // by place on the keyboard, since what a key types can change meanwhile
  Qt::KeyboardModifiers modifiers;
  uint32_t lastReleased = 0;
  uint64_t lastReleaseTime = 0;
};

}  // namespace desktop
