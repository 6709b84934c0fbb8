#include "slave/master/job_ticket.h"

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "slave/master/job_names.h"
#include "zavuv/file_stream.h"
#include "zavuv/folder_walks.h"
#include "zavuv/typed_stream.h"

using namespace Zavuv;

static constexpr std::string_view kMagic = "TARVTEMP";
static constexpr uint32_t kVersion = 4, kMostNames = 1000;
static constexpr uint32_t kPicture = FourCC("ZqDI"), kMovie = FourCC("MooV");

static void Require(bool isSound) {
  if (!isSound) throw Jf_FormatErrorX();
}

// A first empty name makes a path absolute. No name leads elsewhere than to a file or folder of that name.
static void RequirePathName(std::string_view name) {
  using namespace std::string_view_literals;
  Require(name != ".." && name.find_first_of("/\\\0"sv) == name.npos);
}

// ---- Writing ----

static void AddText(ByteWriter& out, std::string_view text) {
  Require(text.size() <= UINT16_MAX);
  out.Add(uint16_t(text.size()));
  out.AddText(text);
}

static std::string Encode(const JobTicket& ticket) {
  Require(!ticket.name.empty());
  ByteWriter out;
  out.AddText(kMagic);
  out.Add(kVersion);
  AddText(out, ticket.name);
  out.Add(ticket.number, ticket.factor, uint8_t(ticket.output.has_value()));
  if (!ticket.output) return out.Content();

  const FS_Path& path = *ticket.output;
  out.Add(path.GetFileType());
  if (path.GetFileType() == kMovie)
    for (const uint32_t setting : ticket.movieSettings) out.Add(setting);
  Require(path.CountNames() <= kMostNames);
  out.Add(uint32_t(path.CountNames()));
  for (size_t i = 0; i < path.CountNames(); ++i) {
    RequirePathName(path.GetName(i));
    AddText(out, path.GetName(i));
  }
  out.Add(uint8_t(ticket.numberExtraOutputs));
  return out.Content();
}

void Jf_WriteTicket(Strm_Stream& stream, const JobTicket& ticket) {
  const std::string bytes = Encode(ticket);
  stream.Write(bytes.data(), bytes.size());
}

static void CreateTicket(JobTicket& ticket, uint32_t outputType) {
  if (ticket.output) ticket.output->SetFileType(outputType);
  const std::string bytes = Encode(ticket);
  FS_CreateDirectoryPath(Jf_GetTempControlFolder(ticket.name));
  const FS_Path path = Jf_GetTempTicketPath(ticket.name);
  FS_CreateFile(path);
  Strm_FileStream file(path, Strm_Mode::write, false);
  file.Write(bytes.data(), bytes.size());
  file.Close();
}

void Jf_CreateTempTicket(JobTicket ticket) { CreateTicket(ticket, kPicture); }
void Jf_CreateTempMovieTicket(JobTicket ticket) { CreateTicket(ticket, kMovie); }

// ---- Reading ----

static std::string ReadText(Strm_Stream& in) {
  std::string text(Strm_ReadUInt16(in), '\0');
  in.Read(text.data(), text.size());
  return text;
}

JobTicket Jf_ReadTicket(Strm_Stream& in) {
  std::string magic(kMagic.size(), '\0');
  in.Read(magic.data(), magic.size());
  Require(magic == kMagic);
  const uint32_t version = Strm_ReadUInt32(in);
  Require(version <= kVersion);

  JobTicket ticket;
  ticket.name = ReadText(in);
  Require(!ticket.name.empty());
  ticket.number = Strm_ReadUInt32(in);
  if (version >= 2) ticket.factor = Strm_ReadFloat32(in);
  if (Strm_ReadUInt8(in) == 0) return ticket;

  FS_Path& path = ticket.output.emplace();
  path.SetFileType(version >= 3 ? Strm_ReadUInt32(in) : kPicture);
  if (path.GetFileType() == kMovie)
    for (uint32_t& setting : ticket.movieSettings) setting = Strm_ReadUInt32(in);
  const uint32_t count = Strm_ReadUInt32(in);
  Require(count <= kMostNames);
  for (uint32_t i = 0; i < count; ++i) {
    const std::string name = ReadText(in);
    RequirePathName(name);
    path.AppendName(name);
  }
  if (version >= 4) ticket.numberExtraOutputs = Strm_ReadUInt8(in) != 0;
  return ticket;
}

JobTicket Jf_GetJobOutput(std::string_view job) {
  Strm_FileStream file(Jf_GetTicketPath(job), Strm_Mode::read, false);
  JobTicket ticket = Jf_ReadTicket(file);
  if (!ticket.output) ticket.output = Jf_GetOutputFolder(job) / Jf_GetJobBaseName(job);
  return ticket;
}

bool Jf_GetNumberExtraOutputs(std::string_view job) { return Jf_GetJobOutput(job).numberExtraOutputs; }
