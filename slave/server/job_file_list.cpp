#include "slave/server/job_file_list.h"

#include <algorithm>

#include "slave/folders/folder_tools.h"
#include "slave/protocol/rcp_results.h"
#include "zavuv/special_folders.h"
#include "zavuv/typed_stream.h"

using namespace Zavuv;

// ---- In the control file ----

namespace {

struct Section {
  uint32_t offset, size;
};

constexpr uint32_t kHeaderSize = 56;

Section FindTable(Strm_Stream& controlFile) {
  controlFile.SetPosition(kReferencesSizeAt);
  const uint32_t size = Strm_ReadUInt32(controlFile);
  controlFile.SetPosition(kReferencesOffsetAt);
  return {.offset = Strm_ReadUInt32(controlFile), .size = size};
}

}  // namespace

JobFileList::JobFileList(Strm_Stream& controlFile) {
  constexpr uint32_t kLargestTable = 16 << 20;
  const Section table = FindTable(controlFile);
  const bool isInFile = uint64_t(table.offset) + table.size <= controlFile.GetSize();
  if (table.offset < kHeaderSize || !isInFile || table.size > kLargestTable) throw RCP_ExceptionX();
  std::vector<uint8_t> bytes(table.size);
  controlFile.SetPosition(table.offset);
  controlFile.Read(bytes.data(), bytes.size());
  std::optional<std::vector<FileReference>> read = ReadFileReferences(bytes);
  if (!read) throw RCP_ExceptionX();
  files = std::move(*read);
}

// Over the old table when that is the last part of the file, else behind all.
void JobFileList::Write(Strm_Stream& controlFile) const {
  const Section old = FindTable(controlFile);
  const uint64_t end = controlFile.GetSize();
  const uint64_t offset = uint64_t(old.offset) + old.size < end ? end : old.offset;
  const std::string table = WriteFileReferences(files, uint32_t(offset));
  if (offset + table.size() > UINT32_MAX) throw RCP_ExceptionX();
  controlFile.SetPosition(offset);
  controlFile.Write(table.data(), table.size());
  controlFile.SetPosition(kReferencesOffsetAt);
  Strm_WriteUInt32(controlFile, uint32_t(offset));
  controlFile.SetPosition(kReferencesSizeAt);
  Strm_WriteUInt32(controlFile, uint32_t(table.size()));
}

// ---- On this machine ----

static FS_Path PathOf(const FileReference::Names& names) {
  FS_Path path;
  for (const std::string& name : names) path.AppendName(name);
  return path;
}

static FileReference::Names NamesOf(const FS_Path& path) {
  FileReference::Names names;
  for (size_t i = 0; i < path.CountNames(); ++i) names.emplace_back(path.GetName(i));
  return names;
}

struct MarkedFolder {
  FileReference::Flag flag;
  const char* name;
  bool isOfProgram;
};

static constexpr MarkedFolder kMarkedFolders[] = {
    {FileReference::kPlugin, "Zq Sockets", true},
    {FileReference::kShader, "Zq Shaders", true},
    {FileReference::kTemporary, "Temp", false},
    {FileReference::kExtraOutput, "ExtraOut", false},
};

// Where a file of the master lies here. The mark of a folder in the job has done its work then.
static FS_Path FolderFor(FileReference& file, FS_Path path, const FS_Path& jobFolder) {
  const auto isMarked = [&file](const MarkedFolder& folder) { return (file.flags & folder.flag) != 0; };
  const auto* const folder = std::ranges::find_if(kMarkedFolders, isMarked);
  if (folder == std::end(kMarkedFolders)) return jobFolder;
  if (folder->isOfProgram) {
    ResolveJobFilePath(FS_GetSpecialFolder(kFS_ProgramFolder) / folder->name, path);
    return path;
  }
  file.flags &= ~folder->flag;
  return jobFolder / folder->name;
}

void JobFileList::Localize(const FS_Path& jobFolder) {
  for (FileReference& file : files) {
    const FS_Path path = PathOf(file.Path());
    if (path.CountNames() == 0) continue;
    const std::string name(path.GetLastName());
    if (!IsPlainFileName(name)) throw RCP_BadFileNameX();
    file.localPath = NamesOf(FolderFor(file, path, jobFolder) / name);
  }
}
