#include "framework/application/events/input.h"

#include <cmath>

#include "framework/application/events/event.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/text/text.h"

namespace keys = desktop::keys;

static desktop::MessageQueue& Messages() { return desktop::Get().messages; }
static desktop::NativeSide& Native() { return *desktop::Get().native; }

// ---- Time ----

void FWDelay(int32_t ticks) { Messages().Sleep(int32_t(ticks * 16.667)); }
int32_t FWGetDoubleClickTicks() { return int32_t(FWTicksOf(Native().DoubleClickMilliseconds())); }
int32_t FWGetCaretBlinkTicks() { return int32_t(FWTicksOf(Native().CaretBlinkMilliseconds())); }

// ---- Keys ----

template <class IsDown>
static uint16_t CollectModifiers(const IsDown& isDown) {
  constexpr std::pair<int32_t, uint16_t> kModifiers[] = {
      {keys::kSpace, FWEvent::kSpace}, {keys::kControl, FWEvent::kCommand},
      {keys::kShift, FWEvent::kShift}, {keys::kCapsLock, FWEvent::kCapsLock},
      {keys::kAlt, FWEvent::kOption},  {keys::kF1, FWEvent::kControl},
  };
  uint16_t modifiers = 0;
  for (const auto& [key, bit] : kModifiers) {
    if (isDown(key)) modifiers |= bit;
  }
  return modifiers;
}

uint16_t FWGetModifiers() {
  return CollectModifiers([](int32_t key) { return Messages().IsKeyDown(key); });
}

uint16_t FWModifiersOf(const std::vector<int32_t>& keysDown) {
  return CollectModifiers([&](int32_t key) { return std::ranges::find(keysDown, key) != keysDown.end(); });
}

int32_t ConvertMacModifiers(uint16_t modifiers) {
  constexpr std::pair<uint16_t, int32_t> kKeys[] = {
      {FWEvent::kShift, 0x01},
      {FWEvent::kControl, 0x12},
      {FWEvent::kCommand, 0x04},
      {FWEvent::kOption, 0x08},
  };
  int32_t converted = 0;
  for (const auto& [key, bits] : kKeys) {
    if (modifiers & key) converted |= bits;
  }
  return converted;
}

bool FWIsKeyPressed(int32_t virtualKey) {
  const bool isHelp = virtualKey == keys::kF1 && Messages().IsButtonDown(desktop::MouseButton::right);
  return isHelp || Messages().IsKeyDown(virtualKey);
}

bool FWIsKeyToggled(int32_t virtualKey) { return Messages().IsKeyToggled(virtualKey); }

int32_t FWCharToVirtualKey(int32_t character) { return Native().KeyOfCharacter(char32_t(character)); }

bool IsModifierVirtualKey(int32_t virtualKey) {
  return virtualKey == keys::kShift || virtualKey == keys::kControl || virtualKey == keys::kAlt ||
         virtualKey == keys::kCapsLock || virtualKey == keys::kSpace;
}

static bool IsWithin(int32_t key, int32_t first, int32_t last) { return key >= first && key <= last; }

bool IsOemVirtualKey(int32_t virtualKey) {
  return virtualKey == 42 || IsWithin(virtualKey, keys::kSemicolon, keys::kBackquote) ||
         IsWithin(virtualKey, keys::kLeftBracket, 228) || virtualKey == 230 || IsWithin(virtualKey, 233, 245);
}
bool IsDigitVirtualKey(int32_t virtualKey) { return IsWithin(virtualKey, '0', '9'); }
bool IsFunctionVirtualKey(int32_t virtualKey) { return IsWithin(virtualKey, keys::kF1, keys::kF1 + 11); }

// ---- Mouse ----

bool FWButtonDown() {
  return Messages().IsButtonDown(desktop::MouseButton::left) ||
         Messages().IsButtonDown(desktop::MouseButton::right);
}

bool FWStillDown() { return FWButtonDown(); }

FWPoint FWGetMouse() { return FWPointInFrame(Messages().Mouse()); }
void FWSetMouse(const FWPoint& point) { Messages().MoveMouse(FWScalePoint(point)); }

// ---- Units and pixels ----

static int32_t ToPixels(int32_t units) { return int32_t(float(units) * FWGetDisplayScale()); }

desktop::Point FWScalePoint(const FWPoint& point) { return {ToPixels(point.h), ToPixels(point.v)}; }

desktop::Rect FWScaleRect(const FWRect& rect) {
  return {ToPixels(rect.left), ToPixels(rect.top), ToPixels(rect.right), ToPixels(rect.bottom)};
}

FWPoint FWPointInFrame(const desktop::Point& pixel) {
  const float scale = FWGetDisplayScale();
  FWPoint point;
  point.Set(int32_t(float(pixel.x) / scale), int32_t(float(pixel.y) / scale));
  return point;
}

FWPoint FWDeviceToLocal(const desktop::Point& pixel, int32_t originH, int32_t originV) {
  const float scale = FWGetDisplayScale();
  const auto toLocal = [=](int32_t place, int32_t origin) {
    return int32_t(std::floor((float(place) - scale * float(origin)) / scale + 0.5f));
  };
  FWPoint local;
  local.Set(toLocal(pixel.x, originH), toLocal(pixel.y, originV));
  return local;
}

// ---- Screen ----

FWRect FWGetMainScreenBounds() {
  const desktop::Rect inside = Native().FrameInside();
  const FWPoint size = FWPointInFrame({inside.Width(), inside.Height()});
  return FWRect(0, 0, size.h, size.v);
}
