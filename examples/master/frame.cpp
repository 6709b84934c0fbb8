#include "examples/master/frame.h"

#include <filesystem>
#include <functional>
#include <stdexcept>

#include "common/file_references.h"
#include "common/four_char_code.h"
#include "platform/files.h"
#include "zavuv/file_stream.h"

using Zavuv::FS_Path;

// Relative names belong to the control file's own folder.
static FS_Path PathHere(const FileReference& file, const FS_Path& folder) {
  const FileReference::Names& names = file.Path();
  const bool isAbsolute = !names.empty() && names.front().empty();
  FS_Path path = isAbsolute ? FS_Path() : folder;
  for (const std::string& name : names) path = path / name;
  return path;
}

// Files of different folders may have the same name, and slaves keep those of earlier runs too. So the name
// there stands for the whole path.
static std::string NameThere(const FS_Path& here) {
  FWDynamicString extension;
  here.GetExtension(extension);
  return std::to_string(std::hash<std::string>()(here.FileText())) + '.' + extension.GetText();
}

// Answers its name there. One that the render makes must not get what an earlier run has sent.
static std::string AddInput(Frame& frame, const FS_Path& here) {
  if (here == frame.output.here) return frame.output.there;
  const std::string found = platform::FindFileIgnoringCase(here.FileText().c_str());
  if (found.empty() || std::filesystem::is_empty(found)) return "made " + NameThere(here);
  SharedFile& input = frame.inputs.emplace_back();
  input.here.SetFromString(found.c_str());
  input.here.SetFileType(0);
  input.there = NameThere(here);
  Zavuv::Strm_FileStream(input.here, Zavuv::Strm_Mode::read, false);  // throws now what would fail later
  return input.there;
}

static std::string ReadWhole(const FS_Path& file) {
  Zavuv::Strm_FileStream stream(file, Zavuv::Strm_Mode::read, false);
  std::string content(stream.GetSize(), '\0');
  stream.Read(content.data(), content.size());
  return content;
}

static void ReplaceReferences(std::string& content, const std::vector<FileReference>& files) {
  const auto offset = uint32_t(content.size());
  content += WriteFileReferences(files, offset);
  StoreBigEndian(&content[kReferencesOffsetAt], offset);
  StoreBigEndian(&content[kReferencesSizeAt], uint32_t(content.size()) - offset);
}

std::string ReadControlFile(Frame& frame) {
  constexpr uint32_t kCommandsOffsetAt = 40;
  constexpr uint32_t kElsewhere = FileReference::kTemporary | FileReference::kPlugin |
                                  FileReference::kShader | FileReference::kExtraOutput;

  FS_Path folder;
  folder.SetFromString(std::filesystem::absolute(frame.controlFile).c_str());
  std::string content = ReadWhole(folder);
  folder.RemoveLastName();

  const auto readAt = [&content](uint32_t offset) {
    ByteReader in(BytesOf(content));
    in.Take(offset);
    return in;
  };
  const auto wordAt = [&](uint32_t offset) { return readAt(offset).Read<uint32_t>(); };
  const Bytes table = readAt(wordAt(kReferencesOffsetAt)).Take(wordAt(kReferencesSizeAt));
  std::optional<std::vector<FileReference>> files = ReadFileReferences(table);

  // The first command names the output, behind numbers and a folder for temporary files.
  ByteReader command = readAt(wordAt(kCommandsOffsetAt));
  const bool isInit = command.Read<uint32_t>() == FourCC("INIT");
  command.Take(32);
  const auto output = command.Read<uint32_t>();
  if (!files || !isInit || output >= files->size()) throw std::runtime_error("it is no control file");

  frame.output.here = PathHere((*files)[output], folder);
  frame.output.there = NameThere(frame.output.here);
  for (FileReference& file : *files) {
    if (file.flags & kElsewhere || file.NamesNothing()) continue;
    file.localPath = {AddInput(frame, PathHere(file, folder))};
  }
  ReplaceReferences(content, *files);
  return content;
}
