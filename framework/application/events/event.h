#pragma once

#include <cstdint>

#include "framework/foundation/pictures/geometry.h"

class FWView;
class FWWindow;

struct FWEvent {
  enum Type : int32_t {
    kNone,
    kWindowPart,  // mouse down in the strip of a window's title
    kResized,
    kMoved,
    kClose,
    kZoom,
    kUpdate,
    kActivate,
    kMouseDown,
    kMouseUp,
    kMouseMoved,
    kKeyDown,
    kKeyUp,
    kAutoKey,  // by a key that is held
    kCut,
    kCopy,
    kPaste,
    kClear,
    kSelectAll,
    kSelectNone,
  };
  enum Modifiers : uint16_t {
    kSpace = 0x2,
    kCommand = 0x100,  // the Ctrl key
    kShift = 0x200,
    kCapsLock = 0x400,
    kOption = 0x800,    // the Alt key
    kControl = 0x1000,  // F1, or a click with the right button
  };

  FWEvent() = default;
  FWEvent(int32_t type, FWWindow* window, uint16_t modifiers)
      : type(type), window(window), modifiers(modifiers) {}

  int32_t GetType() const { return type; }
  int32_t GetKeyCode() const { return message >> 8; }
  int32_t GetCharacter() const { return message & 255; }
  int32_t GetModifiers() const { return modifiers & 0x1F00; }
  bool IsCommand() const { return modifiers & kCommand; }
  bool IsShift() const { return modifiers & kShift; }
  bool IsCapsLock() const { return modifiers & kCapsLock; }
  bool IsOption() const { return modifiers & kOption; }
  bool IsControl() const { return modifiers & kControl; }

  int32_t type = kNone;
  int64_t when = 0;  // ticks
  FWWindow* window = nullptr;

  // Keys: key code << 8 | character. Mouse down: 1 for a double click; the part that was hit, for a part.
  int32_t message = 0;

  char text[8] = {};    // the character that the key typed, whole; `message` has its first byte
  FWPoint localPoint;   // in the content of the window
  FWPoint globalPoint;  // in the frame
  uint16_t modifiers = 0;
};

// The characters of keys that type none, as events carry them.
namespace key_characters {
constexpr int32_t kHome = 1, kEnd = 4, kBackspace = 8, kTab = 9, kPageUp = 11, kPageDown = 12, kReturn = 13,
                  kEscape = 27, kLeft = 28, kRight = 29, kUp = 30, kDown = 31, kDelete = 127;
}
