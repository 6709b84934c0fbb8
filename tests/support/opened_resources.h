#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "framework/foundation/resources/resources.h"
#include "tests/support/temporary_folder.h"
#include "tools/resource_builder/listing.h"

namespace test_support {

// A resource file that the program has open.
class OpenedResources {
 public:
  explicit OpenedResources(const std::vector<resource_builder::ResourceRecord>& resources)
      : file(MacOpenResFile(folder.Write("a.rsrc", Pack(resources)).c_str())) {
    EXPECT_GT(file, 0);
  }
  ~OpenedResources() { MacCloseResFile(file); }
  OpenedResources(const OpenedResources&) = delete;

 private:
  static std::string Pack(const std::vector<resource_builder::ResourceRecord>& resources) {
    return resource_builder::PackMacBinary("a.rsrc", resource_builder::PackResourceFork(resources));
  }

  const TemporaryFolder folder;
  const int16_t file;
};

inline std::vector<resource_builder::ResourceRecord> ListedResources(const std::string& listing) {
  const TemporaryFolder folder;
  return resource_builder::MakeResources({folder.Write("listing.txt", listing)});
}

}  // namespace test_support
