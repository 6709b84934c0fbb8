#include "common/file_references.h"

#include "common/byte_writer.h"

// The table: its version, the number of entries and the offset of each, counted from the table's start. An
// entry begins with the offset of the next one in the control file, which nobody reads.
static constexpr uint32_t kVersion = 1002;

// ---- Reading ----

static FileReference::Names ReadNames(ByteReader& in) {
  FileReference::Names names;
  const auto count = in.Read<uint32_t>();
  for (uint32_t i = 0; i < count && !in.HasFailed(); ++i) {
    const Bytes name = in.Take(in.Read<uint16_t>());
    if (i == 0 || !name.empty()) names.emplace_back(name.begin(), name.end());
  }
  return names;
}

template <class... Numbers>
static void ReadInto(ByteReader& in, Numbers&... numbers) {
  ((numbers = in.Read<Numbers>()), ...);
}

struct StoredEntry {
  FileReference file;
  uint64_t size = 0;
};

static std::optional<StoredEntry> ReadEntry(Bytes table, uint32_t index) {
  ByteReader in(table);
  uint32_t version, count, offset, next;
  ReadInto(in, version, count);
  if (version != kVersion || index >= count) return {};
  in.Take(uint64_t(index) * sizeof offset);
  ReadInto(in, offset);
  if (in.HasFailed() || offset > table.size()) return {};

  const Bytes stored = table.subspan(offset);
  ByteReader entry(stored);
  FileReference file;
  ReadInto(entry, next, file.flags, file.word, file.type);
  ReadInto(entry, file.year, file.month, file.day, file.hour, file.minute, file.second);
  file.shownPath = ReadNames(entry);
  if (stored.size() - entry.Position() >= sizeof count) file.localPath = ReadNames(entry);  // may be left out
  if (entry.HasFailed()) return {};
  return StoredEntry{std::move(file), entry.Position()};
}

std::optional<FileReference> ReadFileReference(Bytes table, uint32_t index) {
  std::optional<StoredEntry> entry = ReadEntry(table, index);
  if (!entry) return {};
  return std::move(entry->file);
}

// Entries that lie over each other could be any number of copies of a long one.
std::optional<std::vector<FileReference>> ReadFileReferences(Bytes table) {
  ByteReader in(table);
  uint32_t version, count;
  ReadInto(in, version, count);
  if (version != kVersion || in.HasFailed()) return {};
  std::vector<FileReference> files;
  uint64_t size = 0;
  for (uint32_t i = 0; i < count; ++i) {
    std::optional<StoredEntry> entry = ReadEntry(table, i);
    if (!entry || (size += entry->size) > table.size()) return {};
    files.push_back(std::move(entry->file));
  }
  return files;
}

// ---- Writing ----

static void AddNames(ByteWriter& entry, const FileReference::Names& names) {
  entry.Add(uint32_t(names.size()));
  for (const std::string& name : names) {
    entry.Add(uint16_t(name.size()));
    entry.AddText(name);
  }
}

std::string WriteFileReferences(std::span<const FileReference> files, uint32_t offset) {
  ByteWriter table, entries;
  table.Add(kVersion, uint32_t(files.size()));
  const auto firstEntry = uint32_t(table.Size() + sizeof offset * files.size());
  for (const FileReference& file : files) {
    ByteWriter rest;
    rest.Add(file.flags, file.word, file.type);
    rest.Add(file.year, file.month, file.day, file.hour, file.minute, file.second);
    AddNames(rest, file.shownPath);
    AddNames(rest, file.localPath);

    const uint32_t place = firstEntry + entries.Size();
    const bool isLast = &file == &files.back();
    table.Add(place);
    entries.Add(isLast ? 0 : uint32_t(offset + place + sizeof offset + rest.Size()));
    entries.AddText(rest.Content());
  }
  table.AddText(entries.Content());
  return table.Content();
}
