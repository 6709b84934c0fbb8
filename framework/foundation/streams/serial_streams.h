#pragma once

#include <unordered_map>

#include "framework/foundation/streams/io_stream.h"

// What an object carries that is written to a serial stream.
class SerialObject {
 public:
  virtual ~SerialObject() = default;

  uint16_t serialStamp = 0;  // the pass in which the object got its index
  int32_t serialIndex = -1;  // its number in the stream, where 0 stands for no object
};

// Objects that refer to each other, in a block of memory or a file. Mode 0 writes, 1 reads.
class SerialStream : public FWIOStream {
 public:
  SerialStream(const void* data, int32_t length, int32_t mode);
  SerialStream(const FWFilePath& path, int32_t mode, int32_t layout);

  // References are read as odd numbers, which can stand in for the pointers until all objects are there.
  virtual void WriteObjectRef(SerialObject* /*object*/) {}
  virtual int32_t ReadObjectRef() { return 0; }
  virtual bool IsUnresolvedRef(int32_t /*value*/) { return false; }
  virtual SerialObject* ResolveRef(int32_t /*value*/) { return nullptr; }
  virtual SerialObject* RegisterObject(SerialObject* object) { return object; }

  // Objects open and close the fields of each of their classes with these. The name is not stored.
  void WriteClassVersion(const char* /*className*/, int32_t version) { WriteByte(version); }
  int32_t ReadClassVersion(const char* /*className*/) { return ReadByte(); }
  void BeginClass(const char* /*className*/, const void* /*object*/, int32_t /*size*/) {}

  // Another one for each stream, for stamps on objects.
  uint16_t GetPass() const { return pass; }

 protected:
  bool IsWriting() const { return mode == 0; }

 private:
  const int32_t mode;
  const uint16_t pass;
};

// A serial stream that begins with a version (8 bits) and the number of its objects plus 1 (32 bits). A
// reference is the object's index.
class GlobalSerialStream : public SerialStream {
 public:
  GlobalSerialStream(const void* data, int32_t length, int32_t mode);
  GlobalSerialStream(const FWFilePath& path, int32_t mode, int32_t layout);

  void EndObjectTable();  // when all has been written

  void WriteObjectRef(SerialObject* object) override;
  int32_t ReadObjectRef() override;
  bool IsUnresolvedRef(int32_t value) override;
  SerialObject* ResolveRef(int32_t value) override;  // null when there is no such object
  // Writing gives the object its index; reading, it has read it before. Null when it can't be entered.
  SerialObject* RegisterObject(SerialObject* object) override;

  void ForgetObject(SerialObject* object);  // which has been read, and goes

  int32_t format = 0;  // of the content; for those who read it

 private:
  void BeginObjectTable();
  bool CheckIndex(uint32_t index) const;

  int64_t countPosition = 0;
  uint32_t objectCount = 1;  // the next index when writing, the end of all indexes when reading
  std::unordered_map<uint32_t, SerialObject*> objects;  // when reading
};

constexpr int32_t EncodeSerialRef(uint32_t index) { return index ? int32_t(index << 1 | 1) : 0; }
constexpr uint32_t DecodeSerialRef(int32_t value) { return uint32_t(value) >> 1; }
constexpr bool IsSerialRef(int32_t value) { return value & 1; }
