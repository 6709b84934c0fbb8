#include "framework/foundation/text/strings.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "common/text_encoding.h"
#include "framework/foundation/text/exceptions.h"
#include "framework/foundation/text/text.h"

// ---- Assignment ----

// A source may lie in the string itself, whose block can move.
void FWString::PutAt(int32_t start, std::string_view source) {
  const std::string copy(source);
  SetLength(start + int32_t(copy.size()));
  const size_t count = FWWholeCharacters(copy, size_t(length - start));
  SetLength(start + int32_t(count));
  std::memcpy(text + start, copy.data(), count);
}

void FWString::KeepCharacters(int32_t count) {
  std::string_view rest = View();
  for (; count > 0 && !rest.empty(); --count) TakeCharacter(rest);
  SetLength(length - int32_t(rest.size()));
}

FWString& FWString::operator=(std::string_view source) {
  PutAt(0, source);
  return *this;
}

void FWString::SetText(const char* source) {
  if (source) *this = source;
}

FWString& FWString::operator+=(std::string_view added) {
  PutAt(length, added);
  return *this;
}

bool FWString::operator==(std::string_view other) const { return FWStringsEqual(View(), other); }
bool FWString::operator<(std::string_view other) const { return FWStringLess(View(), other); }

// ---- Editing ----

void FWString::Remove(int32_t from, int32_t to) {
  if (from == to) return;
  if (from < 0 || from > length || to > length || to < from) {
    FWReportAssertion("", "FWString", 432);
    return;
  }
  std::memmove(text + from, text + to, size_t(length - to));
  SetLength(length - (to - from));
}

void FWString::Replace(const FWString* replacement, int32_t from, int32_t to) {
  if (!replacement) return;
  if (from < 0 || from > length || to > length || to < from) {
    FWReportAssertion("Bad string insertion parameters", "FWString", 457);
    return;
  }
  std::string result(View());
  *this = result.replace(size_t(from), size_t(to - from), replacement->View());
}

void FWString::GetSubString(int32_t from, int32_t to, FWString& out) const {
  const int32_t start = std::clamp(from, 0, length), end = std::clamp(to, start - 1, length - 1) + 1;
  out = View().substr(size_t(start), size_t(end - start));
}

// Text bytes above 127 belong to characters of several bytes, so a caret is always one.
bool FWString::ReplaceParam(const FWString& value, int32_t digit) {
  const char placeholder[] = {'^', char('0' + digit)};
  const size_t found = View().find(std::string_view(placeholder, 2));
  if (found == std::string_view::npos) return false;
  Replace(&value, int32_t(found), int32_t(found) + 2);
  return true;
}

// ---- Texts that grow ----

static int32_t CapacityFor(int32_t length) {
  constexpr int32_t kBlock = 32;
  return (length / kBlock + 1) * kBlock;
}

void FWDynamicString::MoveToBlock(int32_t newCapacity) {
  std::unique_ptr<char[]> newBlock(new char[size_t(newCapacity)]());
  if (block) std::memcpy(newBlock.get(), block.get(), size_t(std::min(capacity, newCapacity)));
  block = std::move(newBlock);
  capacity = newCapacity;
  text = block.get();
}

void FWDynamicString::SetLength(int32_t newLength) {
  newLength = std::max(newLength, 0);
  if (newLength == length) return;
  if (CapacityFor(newLength) != capacity) MoveToBlock(CapacityFor(newLength));
  length = newLength;
  text[length] = 0;
}

void FWDynamicString::Reserve(int32_t newLength) {
  if (CapacityFor(newLength) > capacity) MoveToBlock(CapacityFor(newLength));
}
