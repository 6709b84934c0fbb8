#include "plugins/curvane/formulas/string_pool.h"

#include <algorithm>

#include "plugins/sdk/texts.h"

namespace plugins {

int32_t CStringPool::Add(std::string_view text) {
  if (text.empty()) return kNoText;
  const size_t offset = bytes.size();
  bytes.append(text).push_back('\0');
  return int32_t(offset);
}

bool CNameList::HasIgnoringCase(std::string_view name) const {
  return std::ranges::any_of(offsets,
                             [&](int32_t offset) { return EqualsIgnoringCase(pool.View(offset), name); });
}

}  // namespace plugins
