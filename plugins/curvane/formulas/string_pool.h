#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace plugins {

constexpr int32_t kNoText = -1;

// Texts one behind the other, each with a 0 at its end. They are known by the place where they begin, which
// is stored in scenes; a negative one stands for no text.
class CStringPool {
 public:
  int32_t Add(std::string_view text);
  bool Has(int32_t offset) const { return offset >= 0 && size_t(offset) < bytes.size(); }
  const char* Get(int32_t offset) const { return Has(offset) ? bytes.data() + offset : nullptr; }
  std::string_view View(int32_t offset) const { return Has(offset) ? Get(offset) : std::string_view(); }

  std::string bytes;
};

struct CNameList {
  void Add(std::string_view name) { offsets.push_back(pool.Add(name)); }
  int32_t Count() const { return int32_t(offsets.size()); }
  const char* Get(int32_t index) const { return pool.Get(offsets[index]); }
  bool HasIgnoringCase(std::string_view name) const;

  std::vector<int32_t> offsets;
  CStringPool pool;
};

}  // namespace plugins
