#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

// The framework's string: counted bytes with a 0 behind them. Its subclasses decide where the bytes lie and
// how many there can be; what goes beyond that is cut without a word, at a whole character. Positions count
// from 0.
class FWString {
 public:
  virtual ~FWString() = default;

  // Makes the length this or, where there is less room, the most there is room for. The caller fills the
  // bytes that this adds.
  virtual void SetLength(int32_t length) = 0;
  virtual void Reserve(int32_t /*length*/) {}

  int32_t GetLength() const { return length; }
  const char* GetText() const { return text; }
  char* At(int32_t index) { return text + index; }
  std::string_view View() const { return {text, size_t(length)}; }
  operator std::string_view() const { return View(); }

  FWString& operator=(const FWString& other) { return *this = other.View(); }
  FWString& operator=(std::string_view source);
  FWString& operator=(const char* source) { return *this = std::string_view(source); }
  void SetText(const char* source);  // nothing changes for null
  void Assign(int32_t count, const char* bytes) { *this = std::string_view(bytes, size_t(count)); }
  void CopyTo(FWString& destination) const { destination = *this; }
  void Append(int32_t count, const char* bytes) { *this += std::string_view(bytes, size_t(count)); }
  FWString& operator+=(std::string_view added);
  FWString& operator+=(char added) { return *this += std::string_view(&added, 1); }

  bool operator==(const FWString& other) const { return *this == other.View(); }
  bool operator==(std::string_view other) const;
  bool operator==(const char* other) const { return *this == std::string_view(other); }
  bool operator<(std::string_view other) const;  // in the order of the person's language

  void Remove(int32_t from, int32_t to);  // the bytes before `to`
  void Replace(const FWString* replacement, int32_t from, int32_t to);
  void GetSubString(int32_t from, int32_t to, FWString& out) const;  // `to` included

  // Puts a value in place of the first "^0" to "^9". False when there is none.
  bool ReplaceParam(const FWString& value, int32_t digit);

  // Items of a 'STR#' resource count from 1. A missing one makes the string empty. Defined with the
  // resources, so that texts need none.
  void SetFromStringList(int32_t resourceID, int32_t index);

  int32_t GetLong() const;
  double GetDouble() const;  // the decimal separator is a point or a comma
  float GetFloat() const;
  void SetNumber(int32_t value);
  void SetNumber(int32_t value, int32_t digits);  // filled up with zeros in front
  void SetFloat(double value, int16_t width, int16_t precision, bool keepZeros);
  void FormatDuration(int32_t ticks);  // of 1/60 s: "1 hr, 2 min, 3 sec"
  void FormatByteSize(int32_t bytes);  // "1.5 KB"

 protected:
  FWString() = default;
  FWString(const FWString&) = delete;
  virtual void PutAt(int32_t start, std::string_view source);  // and end there
  void KeepCharacters(int32_t count);                          // the first ones

  char* text = nullptr;
  int32_t length = 0;
};

// Keeps up to `capacity` bytes in itself, and no more than so many characters.
template <uint32_t capacity, uint32_t mostCharacters = capacity>
class FWStr final : public FWString {
 public:
  FWStr() { text = buffer; }
  FWStr(std::string_view source) : FWStr() { *this = source; }
  FWStr(const char* source) : FWStr() { SetText(source); }
  FWStr(int32_t count, const char* bytes) : FWStr() { Assign(count, bytes); }
  FWStr(const FWString& source) : FWStr() { *this = source; }
  FWStr(const FWStr& source) : FWStr() { *this = source; }
  FWStr& operator=(const FWStr& source) { return *this = source.View(); }
  template <class Source>
  FWStr& operator=(const Source& source) {
    FWString::operator=(source);
    return *this;
  }

  // A negative length asks for all there is.
  void SetLength(int32_t newLength) override {
    length = int32_t(uint32_t(newLength) > capacity ? capacity : uint32_t(newLength));
    buffer[length] = 0;
  }

 private:
  void PutAt(int32_t start, std::string_view source) override {
    FWString::PutAt(start, source);
    if (mostCharacters < capacity) KeepCharacters(mostCharacters);
  }

  char buffer[capacity + 1] = {};
};

// For what people read: a limit that is the same in every language.
template <uint32_t mostCharacters>
using FWShortText = FWStr<4 * mostCharacters, mostCharacters>;

// Grows with its text. Its block is the smallest multiple of 32 bytes that holds the text and the 0.
class FWDynamicString : public FWString {
 public:
  FWDynamicString() { Reserve(0); }
  FWDynamicString(std::string_view source) : FWDynamicString() { *this = source; }
  FWDynamicString(const char* source) : FWDynamicString() { SetText(source); }
  FWDynamicString(int32_t count, const char* bytes) : FWDynamicString() { Assign(count, bytes); }
  FWDynamicString(const FWString& source) : FWDynamicString() { *this = source; }
  FWDynamicString(const FWDynamicString& source) : FWDynamicString() { *this = source; }
  FWDynamicString& operator=(const FWDynamicString& source) { return *this = source.View(); }
  template <class Source>
  FWDynamicString& operator=(const Source& source) {
    FWString::operator=(source);
    return *this;
  }

  void SetLength(int32_t newLength) override;
  void Reserve(int32_t newLength) override;
  int32_t GetCapacity() const { return capacity; }

 private:
  void MoveToBlock(int32_t newCapacity);

  std::unique_ptr<char[]> block;
  int32_t capacity = 0;
};
