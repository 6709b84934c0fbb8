#include "slave/strips/stitch_target.h"

#include <algorithm>

#include "slave/strips/strip_names.h"
#include "zavuv/safe_file.h"
#include "zavuv/stream_tools.h"

using namespace Zavuv;

// ---- Failures ----

bool StitchTarget::Fail(std::string_view text) {
  message += text;
  return false;
}

bool StitchTarget::FailRead(std::string_view text, const FS_Path& file) {
  return Fail(text) || Fail(file.GetLastName());
}

bool StitchTarget::FailFile(const FS_Path& file, std::string_view text) {
  return Fail(file.GetLastName()) || Fail(text);
}

// ---- Copies ----

void BlockCopier::CopyFileRange(const FS_Path& path, uint64_t offset, uint64_t count) {
  Strm_FileStream file(path, Strm_Mode::read, false);
  file.SetPosition(offset);
  CopyFrom(file, count);
}

void BlockCopier::CopyFrom(Strm_Stream& source, uint64_t count) {
  while (count > 0) {
    const uint64_t length = std::min<uint64_t>(count, buffer.size());
    source.Read(buffer.data(), length);
    output.Write(buffer.data(), length);
    count -= length;
  }
}

void BlockCopier::CopyWithin(uint64_t to, uint64_t from, uint64_t count) {
  Strm_MoveBytes(output, from, to, count);
}

// ---- Joined files ----

static FS_Path JoinedPath(const FS_Path& strip, const FS_Path& folder) {
  std::string name(strip.GetLastName().View());
  TarvUtils_II::SplitStripName(name, nullptr);
  FS_Path path = folder;
  path.AppendName(name);
  path.SetFileType(strip.GetFileType());
  return path;
}

bool WriteJoinedFile(const StripGroup& strips, StitchTarget& target, const WriteStrips& write) try {
  Strm_SafeFile file(JoinedPath(strips[0], target.folder), Strm_Mode::write, false);
  BlockCopier copier(*file.GetStream(), target.copyBuffer);
  write(*file.GetStream(), copier);
  file.Commit();
  return true;
} catch (const Env_ExceptionX&) {
  return target.Fail(" file write error");
}
