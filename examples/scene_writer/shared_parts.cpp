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

static void AddPath(ByteWriter& entry, const std::string& path) {
  std::vector<std::string> names;
  std::istringstream stream(path);
  for (std::string name; std::getline(stream, name, '/');) names.push_back(name);

  entry.Add(uint32_t(names.size()));
  for (const std::string& name : names) {
    entry.Add(uint16_t(name.size()));
    entry.AddText(name);
  }
}

std::string SharedParts::ReferenceTable(const std::string& folder) const {
  constexpr uint32_t kMagic = 1002;

  ByteWriter table, entries;
  table.Add(kMagic, uint32_t(files.size()));
  const auto firstEntry = uint32_t(table.Size() + 4 * files.size());
  for (const FileName& file : files) {
    table.Add(firstEntry + entries.Size());
    entries.Add(0, uint32_t(file.kind), 0, 0, 0, uint16_t(0), uint8_t(0));
    // The first path is shown to people. It is opened too, unless there is a second one.
    AddPath(entries, file.path);
    AddPath(entries, folder.empty() || file.path.starts_with('/') ? "" : folder + "/" + file.path);
  }
  table.AddText(entries.Content());
  return table.Content();
}

}  // namespace scene_writer
