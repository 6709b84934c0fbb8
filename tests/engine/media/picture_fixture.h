#pragma once

#include <sstream>
#include <string>
#include <vector>

#include "engine/media/iff_tga_images.h"
#include "tests/engine/runtime/engine_files.h"
#include "tests/support/fixtures.h"

// Pictures that other programs made of one source, tests/fixtures/pictures/tiles.ppm.
class PictureFixture : public EngineFiles {
 protected:
  using Pixels = std::vector<uint8_t>;

  struct Source {
    int width = 0, height = 0;
    std::string colors;  // red, green, blue

    const uint8_t* At(int column, int row) const {
      return reinterpret_cast<const uint8_t*>(colors.data()) + 3 * (row * width + column);
    }
  };

  static Source ReadSource() {
    std::istringstream file(test_support::FixtureBytes("tiles.ppm"));
    std::string magic;
    int maximum = 0;
    Source source;
    file >> magic >> source.width >> source.height >> maximum;
    source.colors.resize(size_t(source.width) * source.height * 3);
    file.get();
    file.read(source.colors.data(), std::streamsize(source.colors.size()));
    EXPECT_TRUE(magic == "P6" && maximum == 255 && file);
    return source;
  }

  engine::FileSpec* Write(const std::string& name, const std::string& bytes) const {
    folder.Write(name, bytes);
    return Spec(name);
  }
  engine::FileSpec* Fixture(const std::string& name) const {
    return Write(name, test_support::FixtureBytes(name));
  }

  // Alpha, red, green, blue; nothing when the file is refused.
  static Pixels ReadIffTga(engine::FileSpec* file, engine::PictureInfo* info) {
    if (!engine::OpenIffTgaMap(file, *info)) return {};
    Pixels pixels(info->Size());
    return engine::ReadIffTgaMap(file, *info, pixels.data()) ? pixels : Pixels();
  }
};
