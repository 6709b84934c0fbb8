#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <span>
#include <string_view>

// The house that the README of the engine describes: a source includes headers of its own floor and of those
// below it. Where the flow needs a call upwards, the lower floor offers a hook that the upper one fills in.
namespace {

namespace fs = std::filesystem;
using Floor = std::vector<std::string_view>;  // folders, with all that lies in them

const std::vector<Floor> kEngine = {
    {"platform"},
    {"common"},
    {"engine/plugins/protocol"},
    {"engine/runtime"},
    {"engine/media"},
    {"engine/scene", "engine/surfaces", "engine/plugins"},
    {"engine/maps"},
    {"engine/shading", "engine/raytracing", "engine/lighting"},
    {"engine/output"},
    {"engine/frame"},
    {"engine/control"},
};
const std::vector<Floor> kPrograms = {
    {"platform"},
    {"common"},
    {"engine/plugins/protocol"},
    {"framework/foundation/text", "framework/foundation/units"},
    {"zavuv"},
    {"framework/foundation/streams"},
    {"framework/foundation/objects"},
    {"framework/foundation/pictures"},
    {"framework/foundation/resources"},
    {"framework/desktop"},
    {"framework/application"},
    {"framework/controls"},
    {"colorpicker"},
    {"pellix/link"},
    {"pellix"},
};

// The two programs know nothing of each other but the link.
std::vector<Floor> HouseOfSlave() {
  std::vector<Floor> house(kPrograms.begin(), kPrograms.end() - 1);
  house.push_back({"slave/protocol", "slave/folders"});
  house.push_back({"slave/server", "slave/master", "slave/strips"});
  house.push_back({"slave"});
  return house;
}

// What a plug-in shares with the rest of the tree are the headers of the protocol.
std::vector<Floor> HouseOfPlugin(std::string_view folder) {
  return {{"engine/plugins/protocol"}, {"plugins/sdk"}, {folder}};
}

constexpr int kNowhere = -1;

// The most particular folder counts.
int FloorOf(const std::string& file, std::span<const Floor> house) {
  size_t length = 0;
  int found = kNowhere;
  for (size_t floor = 0; floor < house.size(); ++floor) {
    for (const std::string_view folder : house[floor]) {
      if (folder.size() <= length || !file.starts_with(std::string(folder) + "/")) continue;
      length = folder.size();
      found = int(floor);
    }
  }
  return found;
}

bool MayInclude(const std::string& source, const std::string& header) {
  static const std::vector<Floor> kHouses[] = {kEngine,
                                               kPrograms,
                                               HouseOfSlave(),
                                               HouseOfPlugin("plugins/tessmo"),
                                               HouseOfPlugin("plugins/edgrel"),
                                               HouseOfPlugin("plugins/curvane")};
  for (const auto& house : kHouses) {
    const int floor = FloorOf(header, house);
    if (floor != kNowhere && floor <= FloorOf(source, house)) return true;
  }
  return false;
}

TEST(Includes, OnlyGoDown) {
  const fs::path root = fs::path(__FILE__).parent_path().parent_path().parent_path();
  const std::regex include("#include \"([^\"]+)\"");
  int count = 0;
  for (const char* top :
       {"platform", "common", "engine", "framework", "zavuv", "colorpicker", "pellix", "slave", "plugins"}) {
    for (const auto& entry : fs::recursive_directory_iterator(root / top)) {
      const std::string extension = entry.path().extension();
      if (extension != ".h" && extension != ".cpp") continue;
      const std::string source = entry.path().lexically_relative(root);
      std::ifstream file(entry.path());
      std::smatch match;
      for (std::string line; std::getline(file, line);) {
        if (!line.starts_with("#include \"") || !std::regex_search(line, match, include)) continue;
        EXPECT_TRUE(MayInclude(source, match[1])) << source << " must not include " << match[1];
        ++count;
      }
    }
  }
  EXPECT_GT(count, 1000);
  EXPECT_FALSE(MayInclude("engine/maps/a.cpp", "engine/shading/a.h"));
}

}  // namespace
