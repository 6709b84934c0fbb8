#pragma once

#include <cstdint>
#include <string>

#include "framework/foundation/text/regex_lexer.h"

// Lexers that tell whether a text field may hold what a person types. They also match every beginning of a
// valid text. In the order of their numbers in window layouts.
enum FWStringPatternKind : int32_t {
  kFWUnsignedInteger,
  kFWSignedInteger,
  kFWUnsignedReal,  // with a point or a comma
  kFWSignedReal,
  kFWOnOff,
  kFWExpression,  // "@+1.5%;@!"
};

void FWCompileStringPatterns();
void FWFreeStringPatterns();

// Compiles them when needed. Null for a kind that doesn't exist.
RELexer* FWStringPattern(int32_t kind, bool allowExpression);

// Of a whole number that kFWSignedReal stands for, to build other patterns with.
std::string FWSignedRealPattern();
