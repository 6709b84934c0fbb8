#include "framework/desktop/qt/keys.h"

#include <algorithm>

namespace desktop {

namespace {

struct NamedKey {
  int qtKey;
  int32_t number;
};
constexpr NamedKey kNamedKeys[] = {
    {Qt::Key_Cancel, keys::kCancel}, {Qt::Key_Backspace, keys::kBackspace}, {Qt::Key_Tab, keys::kTab},
    {Qt::Key_Backtab, keys::kTab},   {Qt::Key_Clear, keys::kClear},         {Qt::Key_Return, keys::kReturn},
    {Qt::Key_Enter, keys::kReturn},  {Qt::Key_CapsLock, keys::kCapsLock},   {Qt::Key_Escape, keys::kEscape},
    {Qt::Key_PageUp, keys::kPageUp}, {Qt::Key_PageDown, keys::kPageDown},   {Qt::Key_End, keys::kEnd},
    {Qt::Key_Home, keys::kHome},     {Qt::Key_Left, keys::kLeft},           {Qt::Key_Up, keys::kUp},
    {Qt::Key_Right, keys::kRight},   {Qt::Key_Down, keys::kDown},           {Qt::Key_Insert, keys::kInsert},
    {Qt::Key_Delete, keys::kDelete}, {Qt::Key_NumLock, keys::kNumLock},
};
constexpr NamedKey kNumpadKeys[] = {
    {Qt::Key_Asterisk, keys::kMultiply}, {Qt::Key_Plus, keys::kAdd},      {Qt::Key_Minus, keys::kSubtract},
    {Qt::Key_Period, keys::kDecimal},    {Qt::Key_Comma, keys::kDecimal}, {Qt::Key_Slash, keys::kDivide},
};

struct ModifierKey {
  int qtKey;
  Qt::KeyboardModifier modifier;
  int32_t number;
};
constexpr ModifierKey kModifierKeys[] = {{Qt::Key_Shift, Qt::ShiftModifier, keys::kShift},
                                         {Qt::Key_Control, Qt::ControlModifier, keys::kControl},
                                         {Qt::Key_Alt, Qt::AltModifier, keys::kAlt}};

template <size_t count>
int32_t Find(const NamedKey (&table)[count], int qtKey) {
  const auto* found = std::ranges::find(table, qtKey, &NamedKey::qtKey);
  return found == std::end(table) ? 0 : found->number;
}

std::string TypedText(const QKeyEvent& event) {
  const QString text = event.text();
  return text.isEmpty() || !text[0].isPrint() ? "" : text.toStdString();
}

}  // namespace

int32_t Keyboard::NumberOf(const QKeyEvent& event) const {
  const int key = event.key();
  if (event.modifiers() & Qt::KeypadModifier) {
    if (key >= Qt::Key_0 && key <= Qt::Key_9) return keys::kNumpad0 + key - Qt::Key_0;
    if (const int32_t number = Find(kNumpadKeys, key)) return number;
  }
  if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return keys::kF1 + key - Qt::Key_F1;
  if (const int32_t number = Find(kNamedKeys, key)) return number;
  return key < Qt::Key_Escape ? side.KeyOfCharacter(char32_t(key)) : 0;  // below, keys are characters
}

// An event of the keyboard tells what was held before it.
void Keyboard::FollowModifiers(const QInputEvent& event) {
  const auto* const keyEvent = dynamic_cast<const QKeyEvent*>(&event);
  for (const auto& [qtKey, modifier, number] : kModifierKeys) {
    const bool isItself = keyEvent && keyEvent->key() == qtKey;
    SetModifier(modifier, number,
                isItself ? event.type() != QEvent::KeyRelease : event.modifiers() & modifier);
  }
}

void Keyboard::SetModifier(Qt::KeyboardModifier modifier, int32_t number, bool isDown) {
  if (modifiers.testFlag(modifier) == isDown) return;
  modifiers.setFlag(modifier, isDown);
  put({.kind = isDown ? Message::Kind::keyDown : Message::Kind::keyUp, .key = number});
}

// A key that is held goes up and down at one time. The toolkit sees that only when both come together.
void Keyboard::Press(const QKeyEvent& event) {
  const int32_t number = NumberOf(event);
  std::string text = TypedText(event);
  if (number == 0 && text.empty()) return;
  const bool isRepeated = event.isAutoRepeat() ||
                          (event.nativeScanCode() == lastReleased && event.timestamp() == lastReleaseTime);
  held[event.nativeScanCode()] = number;
  put({.kind = Message::Kind::keyDown, .isRepeated = isRepeated, .key = number, .text = std::move(text)});
}

void Keyboard::Release(const QKeyEvent& event) {
  if (event.isAutoRepeat()) return;
  lastReleased = event.nativeScanCode();
  lastReleaseTime = event.timestamp();
  const auto key = held.extract(event.nativeScanCode());
  if (key) put({.kind = Message::Kind::keyUp, .key = key.mapped()});
}

void Keyboard::ReleaseAll() {
  for (const auto& [place, number] : held) put({.kind = Message::Kind::keyUp, .key = number});
  held.clear();
  for (const auto& [qtKey, modifier, number] : kModifierKeys) SetModifier(modifier, number, false);
}

}  // namespace desktop
