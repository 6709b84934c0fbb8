#include "slave/protocol/rcp_messages.h"

#include <algorithm>
#include <string_view>

static constexpr std::string_view kRequestTag = "RCP Cmnd", kResultTag = "RCP Rslt";
static constexpr uint8_t kVersion = 1;

// ---- Records ----

namespace {

// Each is one list of its fields, for writing and reading.
void List(auto& fields, RCP_Sender& sender) { fields(sender.address, sender.firstText, sender.jobName); }
void List(auto& fields, RCP_QueryFile& body) { fields(body.name, body.type, body.size, body.date); }
void List(auto& fields, RCP_PutBlock& body) {
  fields(body.name, body.type, body.date, body.index, body.blockSize, body.data);
}
void List(auto& fields, RCP_GetBlock& body) { fields(body.name, body.type, body.index, body.blockSize); }
void List(auto& fields, RCP_ExtraOutput& body) { fields(body.file, body.index, body.blockSize); }
void List(auto& fields, RCP_FileState& data) { fields(data.isCurrent); }
void List(auto& fields, RCP_Block& data) { fields(data.data); }
void List(auto& fields, RCP_ExtraOutputBlock& data) { fields(data.name, data.size, data.type, data.data); }
void List(auto& fields, RCP_Holder& data) { fields(data.address, data.jobName); }

class FieldWriter {
 public:
  explicit FieldWriter(ByteWriter& out) : out(out) {}
  void operator()(const auto&... fields) { (Add(fields), ...); }

 private:
  void Add(Number auto number) { out.Add(number); }
  void Add(bool flag) { out.Add(uint8_t(flag)); }
  void Add(const std::string& text) { Add(BytesOf(text)); }
  void Add(Bytes bytes) {
    out.Add(uint32_t(bytes.size()));
    out.AddBytes(bytes);
  }
  void Add(const Zavuv::FS_DateTime& date) {
    out.Add(uint16_t(date.year), date.month, date.day, date.hour, date.minute, date.second);
  }

  ByteWriter& out;
};

class FieldReader {
 public:
  explicit FieldReader(ByteReader& in) : in(in) {}
  void operator()(auto&... fields) { (Take(fields), ...); }

 private:
  template <Number T>
  void Take(T& number) {
    number = in.Read<T>();
  }
  void Take(bool& flag) { flag = in.Read<uint8_t>() != 0; }
  void Take(std::string& text) {
    const Bytes bytes = in.Take(in.Read<uint32_t>());
    text.assign(bytes.begin(), bytes.end());
  }
  void Take(Bytes& bytes) { bytes = in.Take(in.Read<uint32_t>()); }
  void Take(Zavuv::FS_DateTime& date) {
    date.year = in.Read<uint16_t>();
    for (uint8_t* field : {&date.month, &date.day, &date.hour, &date.minute, &date.second}) {
      *field = in.Read<uint8_t>();
    }
  }

  ByteReader& in;
};

template <class Record>
void Write(ByteWriter& out, Record record) {
  FieldWriter fields(out);
  List(fields, record);
}

template <class Failure, class Record>
void Read(ByteReader& in, Record& record) {
  FieldReader fields(in);
  List(fields, record);
  if (in.HasFailed()) throw Failure();
}

// Whether a message begins with this, and is of our version.
bool BeginsWith(ByteReader& in, std::string_view tag) {
  const Bytes bytes = in.Take(tag.size());
  return std::ranges::equal(bytes, BytesOf(tag)) && in.Read<uint8_t>() == kVersion && !in.HasFailed();
}

}  // namespace

// ---- Requests ----

void RCP_WriteRequestHeader(ByteWriter& out, const RCP_Sender& sender) {
  out.AddText(kRequestTag);
  out.Add(kVersion);
  Write(out, sender);
}

static void WriteType(ByteWriter& out, const RCP_Sender& sender, RCP_RequestType type) {
  RCP_WriteRequestHeader(out, sender);
  out.Add(uint8_t(type), kVersion);
}

template <class Body>
static void WriteRequest(ByteWriter& out, const RCP_Sender& sender, RCP_RequestType type, const Body& body) {
  WriteType(out, sender, type);
  Write(out, body);
}

void RCP_WriteAcquire(ByteWriter& out, const RCP_Sender& sender) {
  WriteType(out, sender, RCP_RequestType::acquire);
}
void RCP_WriteRelease(ByteWriter& out, const RCP_Sender& sender) {
  WriteType(out, sender, RCP_RequestType::release);
}
void RCP_WriteCommence(ByteWriter& out, const RCP_Sender& sender) {
  WriteType(out, sender, RCP_RequestType::commence);
}
void RCP_WriteStatus(ByteWriter& out, const RCP_Sender& sender) {
  WriteType(out, sender, RCP_RequestType::status);
}
void RCP_WriteQueryFile(ByteWriter& out, const RCP_Sender& sender, const RCP_QueryFile& body) {
  WriteRequest(out, sender, RCP_RequestType::queryFile, body);
}
void RCP_WritePutBlock(ByteWriter& out, const RCP_Sender& sender, const RCP_PutBlock& body) {
  WriteRequest(out, sender, RCP_RequestType::putBlock, body);
}
void RCP_WriteGetBlock(ByteWriter& out, const RCP_Sender& sender, const RCP_GetBlock& body) {
  WriteRequest(out, sender, RCP_RequestType::getBlock, body);
}
void RCP_WriteExtraOutput(ByteWriter& out, const RCP_Sender& sender, const RCP_ExtraOutput& body) {
  WriteRequest(out, sender, RCP_RequestType::extraOutput, body);
}

RCP_Sender RCP_ReadRequestHeader(ByteReader& in) {
  if (!BeginsWith(in, kRequestTag)) throw RCP_BadRequestX();
  RCP_Sender sender;
  Read<RCP_BadRequestX>(in, sender);
  return sender;
}

template <class Body>
static void ReadBody(ByteReader& in, RCP_RequestType type, Body& body) {
  const bool isOfType = in.Read<uint8_t>() == uint8_t(type);
  if (in.Read<uint8_t>() != kVersion || !isOfType) throw RCP_BadRequestX();
  Read<RCP_BadRequestX>(in, body);
}

void RCP_ReadBody(ByteReader& in, RCP_QueryFile& body) { ReadBody(in, RCP_RequestType::queryFile, body); }
void RCP_ReadBody(ByteReader& in, RCP_PutBlock& body) { ReadBody(in, RCP_RequestType::putBlock, body); }
void RCP_ReadBody(ByteReader& in, RCP_GetBlock& body) { ReadBody(in, RCP_RequestType::getBlock, body); }
void RCP_ReadBody(ByteReader& in, RCP_ExtraOutput& body) { ReadBody(in, RCP_RequestType::extraOutput, body); }

RCP_RequestType RCP_ParseRequest(Bytes request, RCP_Sender& sender) {
  ByteReader in(request);
  sender = RCP_ReadRequestHeader(in);
  const auto type = RCP_RequestType(in.Read<uint8_t>());
  if (in.HasFailed()) throw RCP_BadRequestX();
  return type;
}

// ---- Results ----

void RCP_WriteResultHeader(ByteWriter& out, uint16_t code) {
  out.AddText(kResultTag);
  out.Add(kVersion, code);
}

void RCP_WriteData(ByteWriter& out, const RCP_FileState& data) { Write(out, data); }
void RCP_WriteData(ByteWriter& out, const RCP_Block& data) { Write(out, data); }
void RCP_WriteData(ByteWriter& out, const RCP_ExtraOutputBlock& data) { Write(out, data); }
void RCP_WriteData(ByteWriter& out, const RCP_Holder& data) { Write(out, data); }
void RCP_WriteData(ByteWriter& out, const RCP_RenderState& data) {
  out.Add(kVersion, uint8_t(data.isRunning), data.progress);
}

// A slave that is busy need not say with whom.
ByteReader RCP_CheckResult(Bytes response) {
  ByteReader in(response);
  const bool isResult = BeginsWith(in, kResultTag);
  const auto code = in.Read<uint16_t>();
  if (!isResult || in.HasFailed()) throw RCP_BadResponseX();
  RCP_Holder holder;
  if (code == kRCP_SlaveIsBusy && in.Position() < response.size()) Read<RCP_BadResponseX>(in, holder);
  RCP_ThrowResultCode(code, holder.address, holder.jobName);
  return in;
}

void RCP_ReadData(ByteReader& in, RCP_FileState& data) { Read<RCP_BadResponseX>(in, data); }
void RCP_ReadData(ByteReader& in, RCP_Block& data) { Read<RCP_BadResponseX>(in, data); }
void RCP_ReadData(ByteReader& in, RCP_ExtraOutputBlock& data) { Read<RCP_BadResponseX>(in, data); }
void RCP_ReadData(ByteReader& in, RCP_RenderState& data) {
  const auto version = in.Read<uint8_t>();
  const auto isRunning = in.Read<uint8_t>();
  data = {.isRunning = isRunning != 0, .progress = in.Read<uint16_t>()};
  if (version != kVersion || isRunning > 1 || in.HasFailed()) throw RCP_BadResponseX();
}
