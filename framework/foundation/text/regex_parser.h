#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "framework/foundation/text/regex_nodes.h"

// The language of patterns:
//
//   a|b  ab  (a)  a*  a+  a?    as usual
//   a#   a%                     every beginning of what a matches; % includes the empty text
//   [a-z \-]                    a set; the signs of this language need a backslash there too
//   \x2A                        the character with this code, of one or two digits
//
// Blanks in a pattern mean nothing; "\x20" or a backslash and a blank match one. A pattern ends where the
// rest cannot continue it: "ab-cd" is "ab".

struct REException {
  virtual ~REException() = default;
};
struct RECharExpected final : REException {};
struct REIllegalRange final : REException {};  // its start is not below its end
struct RETooManyPositions final : REException {};

enum class REToken {
  bar,
  star,
  plus,
  question,
  pound,
  percent,
  openSet,
  closeSet,
  minus,
  caret,
  open,
  close,
  character,
  end,
  error
};

struct REMatchFailed final : REException {
  REMatchFailed(REToken found, uint8_t character, REToken expected)
      : found(found), character(character), expected(expected) {}
  REToken found;
  uint8_t character;
  REToken expected;
};

// The character that each position stands for, 0 at the end of a pattern. The patterns of one lexer share it.
using REPositionTable = std::vector<uint8_t>;

class REParser {
 public:
  explicit REParser(REPositionTable& positions) : positions(positions) {}

  // The end of the pattern has the highest position. Throws an REException.
  RENodePtr ParsePattern(std::string_view text, bool caseSensitive);

 private:
  void NextToken();
  REToken ReadToken();
  REToken ReadEscape();
  bool Accept(REToken expected);
  void Expect(REToken expected);

  RENodePtr ParseAlternation();
  RENodePtr ParseConcatenation();
  RENodePtr ParsePostfix();
  RENodePtr ParseAtom();
  RENodePtr ParseSet();
  RENodePtr ParseSetItem();
  size_t TakePositions(uint8_t first, uint8_t last);

  REPositionTable& positions;
  std::string_view rest;
  bool caseSensitive = false;
  REToken token = REToken::end;
  uint8_t character = 0;
};

inline uint8_t REUpperCase(uint8_t character) {
  return character >= 'a' && character <= 'z' ? uint8_t(character - 'a' + 'A') : character;
}
