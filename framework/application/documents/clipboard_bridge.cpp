#include <utility>

#include "framework/desktop/desktop.h"
#include "framework/foundation/pictures/clipboard.h"

// What other programs have copied stays when there is nothing to put in its place.
void FWClipboard::PutScrap() {
  if (!std::exchange(isNew, false)) return;
  desktop::NativeSide& native = *desktop::Get().native;
  if (const FWClipboardData* text = GetData(typeid(FWClipboardText))) {
    const std::string copy(static_cast<const FWClipboardText*>(text)->GetText().View());
    native.SetClipboard(&copy, nullptr);
  } else if (const FWClipboardData* image = GetData(typeid(FWClipboardImage))) {
    native.SetClipboard(nullptr, &static_cast<const FWClipboardImage*>(image)->GetImage());
  }
}

void FWClipboard::GetScrap() {
  desktop::NativeSide& native = *desktop::Get().native;
  if (const std::optional<std::string> text = native.ClipboardText()) {
    PutData(std::make_unique<FWClipboardText>(text->c_str()));  // up to a zero
  } else if (const std::unique_ptr<ImageBuffer> picture = native.ClipboardPicture()) {
    PutData(std::make_unique<FWClipboardImage>(*picture));
  }
  isNew = false;
}
