#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace test_support {

// A layered document of type '8BPS' in 8 bits a channel, read as its published format says.
struct LayeredPicture {
  enum Channel { kMask = -2, kTransparency = -1, kRed, kGreen, kBlue };

  struct Box {
    int32_t top = 0, left = 0, bottom = 0, right = 0;
    bool operator==(const Box&) const = default;
  };
  struct Layer {
    std::string name, blend;
    Box box, mask;
    uint32_t group = 0;  // 1 the start of one, 3 its end
    bool alphaIsShape = true;
    std::map<int, std::string> channels;  // the bytes of each, row by row
  };

  uint32_t width = 0, height = 0;
  std::vector<Layer> layers;  // from the bottom
  std::string merged;         // all red, all green, all blue

  const Layer& operator[](std::string_view name) const;  // throws without one
};

// Throws when a part does not end where its length says.
LayeredPicture ReadLayeredPicture(std::string_view bytes);

std::string UnpackBits(std::string_view packed);

}  // namespace test_support
