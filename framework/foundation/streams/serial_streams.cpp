#include "framework/foundation/streams/serial_streams.h"

#include <algorithm>

static struct { uint16_t lastPass = 0; } serialState;

// Objects that were in no stream yet have the stamps 0 or 65535.
static uint16_t NextPass() {
  uint16_t& pass = serialState.lastPass;
  pass = pass >= UINT16_MAX - 1 ? 1 : uint16_t(pass + 1);
  return pass;
}

SerialStream::SerialStream(const void* data, int32_t length, int32_t mode)
    : FWIOStream(data, length, 0), mode(mode), pass(NextPass()) {}

// The modes of an FWIOStream are the other way round.
SerialStream::SerialStream(const FWFilePath& path, int32_t mode, int32_t layout)
    : FWIOStream(&path, mode == 0 ? 1 : 0, layout), mode(mode), pass(NextPass()) {}

// ---- Object table ----

GlobalSerialStream::GlobalSerialStream(const void* data, int32_t length, int32_t mode)
    : SerialStream(data, length, mode) {
  BeginObjectTable();
}

GlobalSerialStream::GlobalSerialStream(const FWFilePath& path, int32_t mode, int32_t layout)
    : SerialStream(path, mode, layout) {
  BeginObjectTable();
}

void GlobalSerialStream::BeginObjectTable() {
  if (IsWriting()) {
    WriteByte(1);
    countPosition = ReserveLong();
  } else {
    ReadByte();
    objectCount = uint32_t(ReadLong());
  }
}

void GlobalSerialStream::EndObjectTable() {
  if (IsWriting()) {
    PatchLong(countPosition, int32_t(objectCount));
  } else {
    FWReportAssertion("", "SerialStreams", 110);
  }
}

bool GlobalSerialStream::CheckIndex(uint32_t index) const {
  if (index >= objectCount) FWReportAssertion("", "SerialStreams", 134);
  return index < objectCount;
}

SerialObject* GlobalSerialStream::RegisterObject(SerialObject* object) {
  if (!object) return nullptr;
  if (!IsWriting()) {
    const uint32_t index = uint32_t(object->serialIndex);
    if (!CheckIndex(index)) return nullptr;
    objects[index] = object;
  } else if (object->serialStamp != GetPass()) {
    object->serialIndex = int32_t(objectCount++);
    object->serialStamp = GetPass();
  }
  return object;
}

void GlobalSerialStream::ForgetObject(SerialObject* object) {
  const auto found = objects.find(uint32_t(object->serialIndex));
  if (found != objects.end() && found->second == object) objects.erase(found);
}

// ---- References ----

void GlobalSerialStream::WriteObjectRef(SerialObject* object) {
  RegisterObject(object);
  WriteLong(object ? object->serialIndex : 0);
}

int32_t GlobalSerialStream::ReadObjectRef() {
  // An index of 32 bits has no room beside the mark of a reference, and is none of any object.
  constexpr uint32_t kHighest = INT32_MAX;
  return EncodeSerialRef(std::min(uint32_t(ReadLong()), kHighest));
}

bool GlobalSerialStream::IsUnresolvedRef(int32_t value) { return IsSerialRef(value); }

SerialObject* GlobalSerialStream::ResolveRef(int32_t value) {
  const uint32_t index = DecodeSerialRef(value);
  if (!IsSerialRef(value) || index == 0 || !CheckIndex(index)) return nullptr;
  const auto found = objects.find(index);
  if (found == objects.end()) {
    FWReportAssertion("", "SerialStreams", 135);
    return nullptr;
  }
  return found->second;
}
