#pragma once

#include <cstdint>
#include <string_view>

struct FWTextRange {
  int32_t start = 0, end = 0;  // bytes

  bool IsEmpty() const { return start == end; }
  bool operator==(const FWTextRange&) const = default;
};

// What a double click at this place selects: a word, a number such as 12.5, or what lies between words. At
// the text's end it is what ends there.
FWTextRange FWFindWord(std::string_view text, int32_t offset);

// The next and the previous place between characters; the text's ends are the last ones.
int32_t FWNextCharacter(std::string_view text, int32_t offset);
int32_t FWPreviousCharacter(std::string_view text, int32_t offset);
