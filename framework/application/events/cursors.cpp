#include <map>

#include "common/four_char_code.h"
#include "framework/application/events/input.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/resources/resource_icons.h"
#include "framework/foundation/resources/resources.h"
#include "framework/foundation/streams/stream.h"

static desktop::NativeSide& Native() { return *desktop::Get().native; }

void FWSetCursor(int32_t kind) {
  using desktop::StandardCursor;
  if (kind == kFWArrowCursor) Native().SetCursor(StandardCursor::arrow);
  if (kind == kFWWaitCursor) Native().SetCursor(StandardCursor::wait);
  if (kind == kFWTextCursor) Native().SetCursor(StandardCursor::text);
}

void FWSetCursorHandle(FWCursorHandle cursor) {
  if (cursor) Native().SetCursor(*cursor);
}

FWCursorHandle FWLoadColorCursor(int32_t id) {
  const FWResourceBuffer resource(FourCC("crsr"), int16_t(id));
  if (!resource.GetData()) return nullptr;
  auto cursor = std::make_unique<desktop::CursorPicture>();
  try {
    const FWPoint hotSpot =
        ReadColorCursor({resource.GetData(), size_t(resource.GetSize())}, cursor->picture);
    cursor->hotSpot = {hotSpot.h, hotSpot.v};
  } catch (const FWReadFailedException&) {
    return nullptr;
  }
  return cursor.release();
}

void FWDestroyCursor(FWCursorHandle cursor) { delete cursor; }

void FWSetColorCursor(int32_t id) {
  static std::map<int32_t, std::unique_ptr<desktop::CursorPicture>> loaded;
  const auto [place, isNew] = loaded.try_emplace(id);
  if (isNew) place->second.reset(FWLoadColorCursor(id));
  FWSetCursorHandle(place->second.get());
}

static void CountDisplay(int32_t change) {
  static int32_t count = 0;
  count += change;
  Native().ShowCursor(count >= 0);
}

void FWHideCursor() { CountDisplay(-1); }
void FWShowCursor() { CountDisplay(1); }
void FWBeep() { Native().Beep(); }
FWColor FWGetTextColor() { return FWColor(0, 0, 0, 0); }
