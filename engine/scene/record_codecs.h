#pragma once

#include <cstdint>
#include <cstring>

#include "common/extended_number.h"
#include "common/native_frame_header.h"
#include "engine/runtime/buffered_file.h"
#include "engine/scene/scene_records.h"

// Stored records are big-endian and may be shorter than they are today. Each has one list of its fields, its
// Decode; the record keeps what it held in the fields that the file leaves out.
namespace engine {

// Marks a field whose doubles are stored as extended reals of 12 bytes.
template <class Field>
struct Extended {
  Field& field;
};

// Marks an array that is read as a whole or not at all; of others the elements that are there are taken.
template <class Field>
struct Whole {
  Field& field;
};

// The bytes of one stored record, taken field by field up to the first field that does not fit.
class RecordReader {
 public:
  RecordReader() = default;
  // At the read position, which moves behind the record in the end.
  RecordReader(FileSpec* file, uint64_t length) : file(file), left(length), length(length) {}
  // Anywhere in the file; the read position stays.
  RecordReader(FileSpec* file, uint64_t length, int64_t position)
      : file(file), position(position), left(length), length(length) {}
  RecordReader(const uint8_t* memory, uint64_t length) : memory(memory), left(length), length(length) {}
  RecordReader(const RecordReader&) = delete;
  RecordReader& operator=(const RecordReader&) = delete;
  ~RecordReader() { SkipRest(); }

  uint64_t Length() const { return length; }
  uint64_t BytesLeft() const { return left; }

  template <class... Field>
  void Fields(Field&&... fields) {
    (Read(fields), ...);
  }

  // False, and the record at its end, when fewer bytes are left.
  bool ReadBytes(void* destination, uint64_t count);

  void SkipRest();

 private:
  static constexpr int64_t kAtReadPosition = -1;

  template <Number T, class Field>
  void ReadNumbers(Field& field) {
    if (!ReadBytes(&field, sizeof field)) return;
    T* numbers = reinterpret_cast<T*>(&field);
    for (size_t i = 0; i < sizeof field / sizeof(T); ++i) numbers[i] = LoadBigEndian<T>(numbers + i);
  }

  template <Number T>
  void Read(T& number) {
    ReadNumbers<T>(number);
  }
  template <class T, int size>
  void Read(SquareMatrix<T, size>& matrix) {
    ReadNumbers<T>(matrix);
  }
  void Read(Point& point) { ReadNumbers<double>(point); }
  void Read(Vec3& vector) { ReadNumbers<float>(vector); }
  void Read(Rect16& rect) { ReadNumbers<int16_t>(rect); }
  void Read(ColorARGB& color) { ReadNumbers<uint8_t>(color); }
  void Read(ShortName& name);

  template <class T, size_t count>
  void Read(T (&array)[count]) {
    for (T& element : array) Read(element);
  }
  template <class T, size_t count>
  void Read(Whole<T[count]>& array) {
    ReadNumbers<T>(array.field);
  }
  template <class Field>
  void Read(Extended<Field>& extended) {
    constexpr size_t kCount = sizeof(Field) / sizeof(double);
    uint8_t bytes[kCount][12];
    if (!ReadBytes(bytes, sizeof bytes)) return;
    double* numbers = reinterpret_cast<double*>(&extended.field);
    for (size_t i = 0; i < kCount; ++i) numbers[i] = FWExtended12ToDouble(bytes[i]);
  }

  FileSpec* file = nullptr;
  const uint8_t* memory = nullptr;
  int64_t position = kAtReadPosition;
  uint64_t left = 0;
  uint64_t length = 0;
};

// The compact form leaves out fields and stores matrices as doubles.
void Decode(RecordReader& in, GroupInfoRec& info, bool compact);
void Decode(RecordReader& in, GroupBlurRec& blur, bool compact);
void Decode(RecordReader& in, OutlineRec& outline);
void Decode(RecordReader& in, AttributeRec& attributes);
void Decode(RecordReader& in, MapRec& map);
void Decode(RecordReader& in, CompactMapRec& map);

// One matrix alone serves for both times; an empty record stands for two identities.
void Decode(RecordReader& in, TransformPairRec& pair);

// The parameters become a new block of the general heap, none when they are not all there.
void Decode(RecordReader& in, ShaderHeaderRec& header);

template <Number T>
void Decode(RecordReader& in, T& number) {
  in.Fields(number);
}

// ---- Single values of any file, bit for bit ----

struct ShortLong {
  uint16_t first = 0;
  uint32_t second = 0;
};

void ReadRaw4(FileSpec* file, void* bytes);
void WriteRaw4(FileSpec* file, const void* bytes);
Rect16 ReadRect16(FileSpec* file);
ShortLong ReadShortLong(FileSpec* file);
ImageInfoRec ReadImageInfo(FileSpec* file);
Vec3 ReadFloat3(FileSpec* file);
Point ReadDouble3(FileSpec* file);
Matrix4d ReadMatrix4d(FileSpec* file);
void WriteMatrix4d(FileSpec* file, const Matrix4d& matrix);

}  // namespace engine
