#include "colorpicker/swatches.h"

#include <algorithm>
#include <iterator>

CSwatch* CSwatchList::Get(int32_t index) const {
  return index >= 0 && index < Count() ? swatches[size_t(index)].get() : nullptr;
}

int32_t CSwatchList::IndexOf(const CSwatch* swatch) const {
  const auto found = std::ranges::find(swatches, swatch, &std::unique_ptr<CSwatch>::get);
  return found == swatches.end() ? -1 : int32_t(found - swatches.begin());
}

CSwatch* CSwatchList::FindByName(std::string_view name) const {
  const auto hasName = [&](const auto& swatch) { return swatch->name == name; };
  const auto found = std::ranges::find_if(swatches, hasName);
  return found == swatches.end() ? nullptr : found->get();
}

CSwatch* CSwatchList::Append(std::unique_ptr<CSwatch> swatch) {
  return swatches.emplace_back(std::move(swatch)).get();
}

void CSwatchList::Append(CSwatchList&& others) {
  std::ranges::move(others.swatches, std::back_inserter(swatches));
  others.swatches.clear();
}

void CSwatchList::RemoveAt(int32_t index) {
  if (Get(index)) swatches.erase(swatches.begin() + index);
}
