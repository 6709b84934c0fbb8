#include "framework/foundation/text/string_patterns.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

TEST(StringPatterns, AcceptWhatCanBecomeValid) {
  const struct {
    FWStringPatternKind kind;
    std::vector<const char*> accepted, refused;
  } cases[] = {
      {kFWUnsignedInteger, {"", "+", "+12"}, {"-1", "1.", "1 2"}},
      {kFWSignedInteger, {"-", "-12", "+1"}, {"--1", "1-"}},
      {kFWUnsignedReal, {"+1.5", ",5"}, {"-1"}},
      {kFWSignedReal,
       {"", "-", ".", "12.", "12,5", "-.5", "12.5e+", "12.5E-3", "1E5"},
       {"1..", "1.2.3", "--1", "e5"}},
      {kFWOnOff, {"o", "ON", "Off"}, {"onn", "f", "on off"}},
      {kFWExpression, {"@", "@+1.5%", "@;@!", "@1%;@"}, {"1", "@%", "@#1"}},
  };
  for (const auto& [kind, accepted, refused] : cases) {
    for (const char* text : accepted) {
      EXPECT_TRUE(FWStringPattern(kind, false)->MatchesPrefix(text)) << kind << ": " << text;
      EXPECT_TRUE(FWStringPattern(kind, true)->MatchesPrefix(text)) << kind << ": " << text;
    }
    for (const char* text : refused) {
      EXPECT_FALSE(FWStringPattern(kind, false)->MatchesPrefix(text)) << kind << ": " << text;
    }
    EXPECT_TRUE(FWStringPattern(kind, true)->MatchesPrefix("@*2;@$")) << kind;
  }
  EXPECT_FALSE(FWStringPattern(kFWSignedReal, false)->MatchesPrefix("@"));
  EXPECT_EQ(FWStringPattern(6, false), nullptr);
  EXPECT_EQ(FWStringPattern(-1, true), nullptr);
  FWFreeStringPatterns();
}

// The sizes were worked out apart from this code.
TEST(StringPatterns, HaveMinimalTables) {
  const struct {
    FWStringPatternKind kind;
    bool allowExpression;
    size_t states, slots;
  } cases[] = {
      {kFWUnsignedInteger, false, 2, 21}, {kFWSignedInteger, false, 2, 22}, {kFWUnsignedReal, false, 7, 87},
      {kFWSignedReal, false, 7, 87},      {kFWOnOff, false, 4, 6},          {kFWExpression, false, 10, 130},
      {kFWSignedReal, true, 17, 229}};
  for (const auto& [kind, allowExpression, states, slots] : cases) {
    const REAutomaton& automaton = FWStringPattern(kind, allowExpression)->GetAutomaton();
    EXPECT_EQ(automaton.states.size(), states) << kind;
    EXPECT_EQ(automaton.slots.size(), slots) << kind;
  }
  FWFreeStringPatterns();
}

}  // namespace
