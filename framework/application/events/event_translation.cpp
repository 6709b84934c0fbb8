#include <algorithm>
#include <array>
#include <string_view>

#include "framework/application/documents/app.h"
#include "framework/application/documents/dialogs.h"
#include "framework/application/documents/open_documents.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/events/input.h"
#include "framework/application/events/timers.h"
#include "framework/application/menus/menu_manager.h"
#include "framework/application/windows/info_popup.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/text/text.h"

using desktop::Message;

// ---- Whose message it is ----

namespace {

struct Target {
  FWWindow* window = nullptr;  // null for the frame itself
  desktop::WindowID id = desktop::kFrame;
  desktop::Point point;
};

}  // namespace

// What lies inside a window of the framework belongs to that.
static Target FindTarget(desktop::WindowID id, desktop::Point point) {
  const desktop::WindowTree& windows = desktop::Get().windows;
  while (id != desktop::kFrame) {
    if (FWWindow* const window = FWWindow::FWWindowFromHWND(id)) return {window, id, point};
    point = point + windows.Inside(id).TopLeft();
    id = windows.Parent(id);
  }
  return {nullptr, id, point};
}

// A window can close between the click and its message: then the one that lay below it is meant.
static Target FindMouseTarget(const Message& message) {
  const desktop::WindowTree& windows = desktop::Get().windows;
  if (windows.Exists(message.window)) return FindTarget(message.window, message.inWindow);
  const desktop::WindowID id = windows.At(message.inFrame);
  return FindTarget(id, message.inFrame - windows.OriginInFrame(id));
}

static bool IsModalInFront() {
  const FWWindow* const window = GetFrontWindow();
  return window && (window->GetKind() == FWWindow::kModal || window->GetKind() == FWWindow::kPopup);
}

// ---- Mouse ----

// Cut after each step, where FWDeviceToLocal() rounds.
static FWPoint PointInContent(const Target& target) {
  const float scale = FWGetDisplayScale();
  const auto toContent = [&](int32_t pixel, int32_t offset) {
    return int32_t(float(int32_t(float(pixel) - scale * float(offset))) / scale);
  };
  FWPoint point;
  point.Set(toContent(target.point.x, target.window->GetFrameOffsetH()),
            toContent(target.point.y, target.window->GetFrameOffsetV()));
  return point;
}

static void PutPoints(const Message& message, const Target& target, FWEvent& event) {
  event.window = target.window;
  event.globalPoint = FWPointInFrame(message.inFrame);
  event.localPoint = target.window ? PointInContent(target) : event.globalPoint;
}

static bool IsInTitle(const FWWindow& window, const FWPoint& point) {
  FWRect inside = window.GetClientBounds();
  inside.Expand(-3);
  inside.Offset(-window.GetFrameOffsetH(), -window.GetFrameOffsetV());
  return point.v < 0 && inside.Contains(point);
}

static void TranslateMouseDown(const Message& message, FWEvent& event) {
  FWHideInfoPopup();
  const Target target = FindMouseTarget(message);
  PutPoints(message, target, event);
  if (!target.window) return;
  FWWindow& window = *target.window;

  event.message = message.isDoubleClick;
  if (message.button == desktop::MouseButton::right && !message.isDoubleClick) {
    event.modifiers |= FWEvent::kControl;
  }
  const bool isBesideModal = GetModalCount() > 0 && &window != GetFrontModalDialog();
  if (window.SelectsOnClick() && GetModalCount() == 0) window.Select();

  if (IsInTitle(window, event.localPoint)) {
    event.type = FWEvent::kWindowPart;
  } else if (window.IsGrowable() && !isBesideModal && window.FrameMouseDown(event)) {
    event.type = FWEvent::kResized;
  } else {
    event.type = FWEvent::kMouseDown;
  }
}

static void TranslateMouseUp(const Message& message, FWEvent& event) {
  const Target target = FindMouseTarget(message);
  PutPoints(message, target, event);
  if (target.window || IsModalInFront()) event.type = FWEvent::kMouseUp;
}

static void TranslateMouseMove(const Message& message, FWEvent& event) {
  const Target target = FindMouseTarget(message);
  PutPoints(message, target, event);
  if (target.window) event.type = FWEvent::kMouseMoved;
}

// ---- Keys ----

// Of keys that mean the same in every layout; 0 for others.
static char GetFixedCharacter(int32_t key) {
  namespace keys = desktop::keys;
  namespace characters = key_characters;
  switch (key) {
    case keys::kCancel:
      return 'C';
    case keys::kBackspace:
      return characters::kBackspace;
    case keys::kTab:
      return characters::kTab;
    case keys::kClear:
    case keys::kEscape:
      return characters::kEscape;
    case keys::kReturn:
      return characters::kReturn;
    case keys::kPageUp:
      return characters::kPageUp;
    case keys::kPageDown:
      return characters::kPageDown;
    case keys::kEnd:
      return characters::kEnd;
    case keys::kHome:
      return characters::kHome;
    case keys::kLeft:
      return characters::kLeft;
    case keys::kUp:
      return characters::kUp;
    case keys::kRight:
      return characters::kRight;
    case keys::kDown:
      return characters::kDown;
    case keys::kDelete:
      return characters::kDelete;
    default:
      return 0;
  }
}

// What is printed on the key, for one that comes without text, as when it goes up. 0 when it types nothing.
static char GetKeyCharacter(int32_t key) {
  struct Row {
    int32_t firstKey;
    std::string_view characters;
  };
  static constexpr Row kRows[] = {
      {desktop::keys::kSpace, " "},           {'0', "0123456789"},
      {'A', "abcdefghijklmnopqrstuvwxyz"},    {desktop::keys::kNumpad0, "0123456789*+"},
      {desktop::keys::kSubtract, "-./"},      {desktop::keys::kSemicolon, ";=,-./`"},
      {desktop::keys::kLeftBracket, "[\\]'"},
  };
  for (const auto& [firstKey, characters] : kRows) {
    if (key >= firstKey && key < firstKey + int32_t(characters.size()))
      return characters[size_t(key - firstKey)];
  }
  return 0;
}

static std::string_view GetFirstCharacter(std::string_view text) {
  size_t length = std::min<size_t>(text.size(), 1);
  while (length < text.size() && FWCharByteType(text, int64_t(length)) >= 3) ++length;
  return text.substr(0, length);
}

// What a key with a letter types while Ctrl is held is a control character, or nothing, as the layout has it.
static char GetControlCharacter(const Message& message) {
  if (message.key >= 'A' && message.key <= 'Z') return char(message.key);
  const char typed = message.text.empty() ? GetKeyCharacter(message.key) : message.text[0];
  return typed >= 1 && typed <= 26 ? char(typed + 64) : typed;
}

static void PutCharacter(FWEvent& event, std::string_view character) {
  std::ranges::fill(event.text, 0);
  std::copy_n(character.data(), std::min(character.size(), std::size(event.text) - 1), event.text);
}

static void PutTypedCharacter(const Message& message, FWEvent& event) {
  const bool isCommand = event.IsCommand();
  char character = GetFixedCharacter(message.key);
  if (!character && !isCommand && !message.text.empty()) {
    return PutCharacter(event, GetFirstCharacter(message.text));
  }
  if (!character && isCommand) character = GetControlCharacter(message);
  if (!character) {
    character = GetKeyCharacter(message.key);
    const bool isCapital = event.IsShift() != FWIsKeyToggled(desktop::keys::kCapsLock);
    if (isCapital && character >= 'a' && character <= 'z') character = char(character - 'a' + 'A');
  }
  PutCharacter(event, {&character, 1});
}

static int32_t FirstByte(const FWEvent& event) { return uint8_t(event.text[0]); }

// Help that is shown would get it.
static FWWindow* FindTypedWindow() {
  FWHideInfoPopup();
  return FWEventDispatcher::Instance().GetKeyWindow();
}

static void TranslateKey(const Message& message, FWEvent& event) {
  event.window = FindTypedWindow();
  if (IsModifierVirtualKey(message.key) && message.key != desktop::keys::kSpace) return;

  const bool isUp = message.kind == Message::Kind::keyUp;
  const int32_t downType = message.isRepeated ? FWEvent::kAutoKey : FWEvent::kKeyDown;
  const bool isAltAlone = event.IsOption() && !event.IsCommand();
  PutTypedCharacter(message, event);
  if (!isAltAlone) {
    event.type = isUp ? int32_t(FWEvent::kKeyUp) : downType;
    event.message = message.key << 8 | FirstByte(event);
  } else if (!isUp && event.text[0]) {
    // Alt with a character is that character, whatever key it lies on. Other keys with Alt are the desktop's.
    event.type = downType;
    event.message = FirstByte(event) << 8 | FirstByte(event);
    event.modifiers = FWEvent::kOption;
  }
}

// One character after the other, as if each had a key.
static void TranslateComposedText(const Message& message, FWEvent& event) {
  if (message.text.empty()) return;
  const std::string_view character = GetFirstCharacter(message.text);
  event.window = FindTypedWindow();
  event.type = FWEvent::kKeyDown;
  PutCharacter(event, character);
  event.message = FirstByte(event) << 8 | FirstByte(event);

  Message rest = message;
  rest.text.erase(0, character.size());
  if (!rest.text.empty()) desktop::Get().messages.Post(std::move(rest));
}

// ---- The rest ----

static void TranslateRepaint(const Message& message, FWEvent& event) {
  desktop::WindowTree& windows = desktop::Get().windows;
  const Target target = FindTarget(message.window, {});
  event.window = target.window;
  if (target.window && target.id == message.window) {
    event.type = FWEvent::kUpdate;
    return;
  }
  // A window inside one of the framework's has its picture from there.
  const desktop::Rect area = windows.TakeInvalid(message.window);
  if (target.window) windows.Invalidate(target.id, area.MovedBy(target.point));
}

void Win32TranslateEvent(const Message& message, FWEvent& event, bool& goOn) {
  event.when = FWTickCount();
  event.modifiers = FWModifiersOf(message.keysDown);
  event.window = nullptr;
  switch (message.kind) {
    case Message::Kind::none:
    case Message::Kind::frameResized:
      return;
    case Message::Kind::mouseDown:
      return TranslateMouseDown(message, event);
    case Message::Kind::mouseUp:
      return TranslateMouseUp(message, event);
    case Message::Kind::mouseMoved:
      return TranslateMouseMove(message, event);
    case Message::Kind::keyDown:
    case Message::Kind::keyUp:
      return TranslateKey(message, event);
    case Message::Kind::composedText:
      return TranslateComposedText(message, event);
    case Message::Kind::filesDropped:
      std::ranges::for_each(message.files, PushOpenDocument);
      return;
    case Message::Kind::repaint:
      return TranslateRepaint(message, event);
    case Message::Kind::closeFrame:
      return void(FWAppQuitCommand(nullptr));
    case Message::Kind::sentToBack:
      return FWApp::Exists() ? FWAppSuspend() : void();
    case Message::Kind::broughtToFront:
      return FWApp::Exists() ? FWAppResume() : void();
    case Message::Kind::menuCommand:
      return void(FWMenuMgr::Instance().OnCommand(message.number));
    case Message::Kind::timer:
      return Win32FireTimer(message.number);
    case Message::Kind::wake:
    case Message::Kind::quit:
      goOn = false;
      return;
  }
}
