#include "examples/scene_writer/shared_parts.h"

#include <algorithm>
#include <sstream>

namespace scene_writer {

uint32_t SharedParts::Reference(const FileName& file) {
  const auto known = std::ranges::find(files, file);
  const auto place = uint32_t(known - files.begin());
  if (known == files.end()) files.push_back(file);
  return place;
}

uint32_t SharedParts::Pool(const std::string& record) {
  const auto [known, isNew] = records.try_emplace(record, pool.Size());
  if (isNew) {
    pool.Add(uint32_t(record.size()));
    pool.AddText(record);
  }
  return known->second;
}

static FileReference::Names NamesOf(const std::string& path) {
  FileReference::Names names;
  std::istringstream stream(path);
  for (std::string name; std::getline(stream, name, '/');) names.push_back(name);
  return names;
}

std::string SharedParts::ReferenceTable(uint32_t offset, const std::string& folder) const {
  std::vector<FileReference> references;
  for (const FileName& file : files) {
    // The first path is shown to people. It is opened too, unless there is a second one.
    const bool staysAsItIs = folder.empty() || file.path.empty() || file.path.starts_with('/');
    references.push_back({.flags = file.kind,
                          .shownPath = NamesOf(file.path),
                          .localPath = NamesOf(staysAsItIs ? "" : folder + "/" + file.path)});
  }
  return WriteFileReferences(references, offset);
}

}  // namespace scene_writer
