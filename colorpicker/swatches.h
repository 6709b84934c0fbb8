#pragma once

#include <memory>
#include <vector>

#include "framework/foundation/pictures/colors.h"
#include "framework/foundation/text/strings.h"

// A list of colours with a name.
struct CSwatch {
  static constexpr size_t kMostColors = 32767;

  FWShortText<31> name;
  std::vector<FWRGBTriple> colors;
};

// Owns them, in the order of the menu.
class CSwatchList {
 public:
  int32_t Count() const { return int32_t(swatches.size()); }
  CSwatch* Get(int32_t index) const;                 // null when there is none
  int32_t IndexOf(const CSwatch* swatch) const;      // -1 when it is not there
  CSwatch* FindByName(std::string_view name) const;  // the first one
  CSwatch* Append(std::unique_ptr<CSwatch> swatch);
  void Append(CSwatchList&& others);
  void RemoveAt(int32_t index);

 private:
  std::vector<std::unique_ptr<CSwatch>> swatches;
};

void AddDefaultSwatches(CSwatchList& list);
