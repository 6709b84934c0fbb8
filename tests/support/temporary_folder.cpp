#include "tests/support/temporary_folder.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <stdexcept>

namespace test_support {

TemporaryFolder::TemporaryFolder(const std::string& parent) : path(parent + "/pellix-test-XXXXXX") {
  if (!mkdtemp(path.data())) throw std::runtime_error("no temporary folder can be made");
}

TemporaryFolder::~TemporaryFolder() {
  std::error_code ignored;
  std::filesystem::remove_all(path, ignored);
}

std::string TemporaryFolder::Write(std::string_view name, std::string_view bytes) const {
  const std::filesystem::path file = *this / name;
  std::filesystem::create_directories(file.parent_path());
  std::filesystem::remove(file);  // cutting a file that exists waits for the disk
  std::ofstream stream(file, std::ios::binary);
  if (!stream.write(bytes.data(), std::streamsize(bytes.size())).flush()) {
    throw std::runtime_error("cannot write " + file.string());
  }
  return file;
}

std::string TemporaryFolder::Read(std::string_view name) const {
  std::ifstream stream(*this / name, std::ios::binary);
  return {std::istreambuf_iterator<char>(stream), {}};
}

bool TemporaryFolder::Has(std::string_view name) const { return std::filesystem::exists(*this / name); }

std::map<std::string, std::string> TemporaryFolder::Files() const {
  std::map<std::string, std::string> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(path)) {
    if (!entry.is_regular_file()) continue;
    const std::string name = std::filesystem::relative(entry, path);
    files[name] = Read(name);
  }
  return files;
}

bool TemporaryFolder::HasTemporaryFiles() const {
  const auto files = Files();
  return std::ranges::any_of(files, [](const auto& file) { return file.first.ends_with(".temp"); });
}

}  // namespace test_support
