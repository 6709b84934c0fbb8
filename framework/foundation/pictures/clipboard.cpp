#include "framework/foundation/pictures/clipboard.h"

#include <algorithm>

FWClipboard& FWClipboard::Get() {
  static FWClipboard clipboard;
  return clipboard;
}

FWClipboardData* FWClipboard::GetData(const std::type_info& type) const {
  const auto found =
      std::ranges::find_if(held, [&type](const auto& data) { return typeid(*data.get()) == type; });
  return found == held.end() ? nullptr : found->get();
}

void FWClipboard::PutData(std::unique_ptr<FWClipboardData> data) {
  isNew = true;
  const FWClipboardData* old = GetData(typeid(*data.get()));
  const auto place = std::ranges::find(held, old, &std::unique_ptr<FWClipboardData>::get);
  if (place == held.end()) {
    held.push_back(std::move(data));
  } else {
    *place = std::move(data);
  }
}
