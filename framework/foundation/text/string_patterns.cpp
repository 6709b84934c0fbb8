#include "framework/foundation/text/string_patterns.h"

#include <array>
#include <string>

constexpr int32_t kKindCount = kFWExpression + 1;

// One for each kind, then one for each kind that also allows an expression.
static std::unique_ptr<std::array<RELexer, 11>> lexers;

static const std::string kNumber = "[0-9]+";

static std::string RealPattern() {
  const std::string exponent = R"((e|E) [\+ \-]? )" + kNumber;
  const std::string pointed = kNumber + ". | " + kNumber + "," + "(" + kNumber + ")? | (" + kNumber + ")? ." +
                              kNumber + " | ," + kNumber;
  return "(" + kNumber + " | (" + pointed + ") (" + exponent + ")? | " + kNumber + exponent + ")";
}

std::string FWSignedRealPattern() { return R"(([\+ \-]? )" + RealPattern() + ")"; }

void FWCompileStringPatterns() {
  if (lexers) return;
  const std::string real = RealPattern();
  const std::string item = R"(\@ ([\+ \- \* \/ \^]? )" + real + R"(\%? | [\# \! \$])?)";
  const std::string patterns[] = {
      R"((\+? )" + kNumber + ")%",
      R"(([\+ \-]? )" + kNumber + ")%",
      R"((\+? )" + real + ")%",
      FWSignedRealPattern() + "%",
      "(on | off)%",
      "(" + item + R"((\; )" + item + ")*)%",
  };

  lexers = std::make_unique<std::array<RELexer, 11>>();
  for (int32_t i = 0; i < int32_t(lexers->size()); ++i) {
    RELexer& lexer = (*lexers)[size_t(i)];
    lexer.Reset(false, false);
    lexer.AddPattern(patterns[i % kKindCount], 1);
    if (i >= kKindCount) lexer.AddPattern(patterns[kFWExpression], 1);
    lexer.Compile();
  }
}

void FWFreeStringPatterns() { lexers.reset(); }

RELexer* FWStringPattern(int32_t kind, bool allowExpression) {
  if (kind < 0 || kind >= kKindCount) return nullptr;
  FWCompileStringPatterns();
  return &(*lexers)[size_t(allowExpression && kind != kFWExpression ? kind + kKindCount : kind)];
}
