#include <cstdio>
#include <exception>
#include <filesystem>
#include <fstream>

#include "tools/resource_builder/listing.h"

// Packs the resources of some listings into one resource file.
int main(int count, char** arguments) try {
  if (count < 3) {
    std::fputs("build_resources OUTPUT.rsrc LISTING.txt...\n", stderr);
    return 2;
  }
  const std::filesystem::path output = arguments[1];
  const auto resources = resource_builder::MakeResources({arguments + 2, arguments + count});
  const std::string bytes = resource_builder::PackMacBinary(output.filename().string(),
                                                            resource_builder::PackResourceFork(resources));
  std::ofstream file(output, std::ios::binary);
  if (file.write(bytes.data(), std::streamsize(bytes.size())).flush()) return 0;
  std::fprintf(stderr, "%s: the file cannot be written\n", output.c_str());
  return 1;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
