#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>

namespace test_support {

// A folder of its own for a test, removed with all that is in it.
class TemporaryFolder {
 public:
  explicit TemporaryFolder(const std::string& parent = std::filesystem::temp_directory_path());
  ~TemporaryFolder();
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  const std::string& Path() const { return path; }
  std::string operator/(std::string_view name) const { return path + "/" + std::string(name); }

  // Makes the folders on the way; answers the file's path.
  std::string Write(std::string_view name, std::string_view bytes) const;
  std::string Read(std::string_view name) const;
  bool Has(std::string_view name) const;
  std::map<std::string, std::string> Files() const;  // what they hold, those in folders too
  bool HasTemporaryFiles() const;                    // the engine's own

 private:
  std::string path;
};

}  // namespace test_support
