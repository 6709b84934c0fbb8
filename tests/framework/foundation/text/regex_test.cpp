#include <gtest/gtest.h>

#include <regex>
#include <string>
#include <vector>

#include "framework/foundation/text/regex_lexer.h"

namespace {

RELexer LexerOf(const std::vector<std::string>& patterns, bool skipBlanks = false,
                bool caseSensitive = true) {
  RELexer lexer;
  lexer.Reset(skipBlanks, caseSensitive);
  int16_t action = 1;
  for (const std::string& pattern : patterns) lexer.AddPattern(pattern, action++);
  lexer.Compile();
  return lexer;
}

// ---- Patterns ----

// Calls back with every text of up to six of these characters.
template <class Visit>
void ForEachText(const std::string& characters, Visit visit, const std::string& start = "") {
  visit(start);
  if (start.size() == 6) return;
  for (const char next : characters) ForEachText(characters, visit, start + next);
}

TEST(Regex, MatchesWhatAnotherEngineMatches) {
  const struct {
    const char *pattern, *standard;
  } cases[] = {
      {"a*b+c?", "a*b+c?"},
      {"(a|bc)*", "(a|bc)*"},
      {"(ab|a)(bc|c)?", "(ab|a)(bc|c)?"},
      {"[a-b]+c|c[a c]*b", "[ab]+c|c[ac]*b"},
      {"(a*b)*(c|a)", "(a*b)*(c|a)"},
      {"((a|b)*a(a|b)(a|b))+c?", "((a|b)*a(a|b)(a|b))+c?"},
      {"(a?b?)*c", "(a?b?)*c"},
      {"(abc)#", "a|ab|abc"},
      {"(abc)%", "|a|ab|abc"},
      {"(ab)#*c", "(a|ab)*c"},
      {"(c(ab)*|b+a)%", "(c(ab)*a?|b+a?)?"},
      {"a%b", "a?b"},
      {"a[]+b|c", "c"},  // what nothing can satisfy
  };
  for (const auto& [pattern, standard] : cases) {
    RELexer lexer = LexerOf({pattern});
    const std::regex expected(standard);
    ForEachText("abc", [&](const std::string& text) {
      lexer.SetInput(text);
      const bool matches = lexer.NextToken(nullptr, false) == 1 && lexer.NextToken(nullptr, false) == kREEnd;
      EXPECT_EQ(matches, std::regex_match(text, expected)) << pattern << " with \"" << text << '"';
    });
  }
}

TEST(Regex, ReadsTheSignsOfPatterns) {
  const struct {
    const char* pattern;
    std::vector<const char*> accepted, refused;
  } cases[] = {
      {"ab-cd", {"ab"}, {"ab-cd"}},  // ends at what cannot follow
      {"a)b", {"a"}, {"ab"}},
      {"a\\", {"a"}, {"a\\"}},
      {"[\\-a]+", {"-a-"}, {"\\"}},
      {R"(a\ \x20 b)", {"a  b"}, {"ab", "a b"}},
      {R"(\x41\x2A\x4z)", {"A*\4z"}, {"A*\4Z"}},
      {"[\xE0-\xFF]", {"\xE0", "\xFF"}, {"\xDF"}},
      {R"(\x0 a|b)", {"b"}, {"a"}},
      {"(a?)+", {"a", "aa"}, {}},
  };
  for (const auto& [pattern, accepted, refused] : cases) {
    RELexer lexer = LexerOf({pattern});
    for (const char* text : accepted) EXPECT_TRUE(lexer.MatchesPrefix(text)) << pattern << ": " << text;
    for (const char* text : refused) EXPECT_FALSE(lexer.MatchesPrefix(text)) << pattern << ": " << text;
  }
}

TEST(Regex, EmptyTextNeedsAPatternForIt) {
  const std::pair<const char*, bool> cases[] = {{"", true},       {"[]", true},  {"a*", true},
                                                {"(a?)+", false}, {"a#", false}, {"[]+", false}};
  for (const auto& [pattern, matches] : cases) {
    RELexer lexer = LexerOf({pattern});
    lexer.SetInput("");
    EXPECT_EQ(lexer.NextToken(nullptr, false), matches ? 1 : kREEnd) << pattern;
    EXPECT_EQ(lexer.NextToken(nullptr, false), kREEnd) << pattern;
    lexer.SetInput("?");
    EXPECT_EQ(lexer.NextToken(nullptr, false), kRENoMatch) << pattern;
  }
}

template <class Exception>
void ExpectRefused(const std::vector<const char*>& patterns) {
  for (const char* pattern : patterns) {
    REPositionTable positions;
    EXPECT_THROW(REParser(positions).ParsePattern(pattern, true), Exception) << pattern;
  }
}

TEST(Regex, RefusesMalformedPatterns) {
  ExpectRefused<RECharExpected>({"()", "a|", "*", ")", "[a-", "[a-]", "\\", "\\x", "\\xg"});
  ExpectRefused<REIllegalRange>({"[a-a]", "[b-a]"});
  ExpectRefused<REMatchFailed>({"[-a]", "(a", "[a", "[a*]"});

  RELexer lexer = LexerOf({"(a", "b"});  // goes on without it
  EXPECT_FALSE(lexer.Matches("a"));
  EXPECT_TRUE(lexer.Matches("b"));
}

// ---- Limits ----

TEST(Regex, RefusesMorePositionsThanThereAre) {
  std::string pattern;
  for (int i = 0; i < 8; ++i) pattern += R"([\x1-\xFF])";
  REPositionTable positions;
  EXPECT_NO_THROW(REParser(positions).ParsePattern(pattern, true));
  positions.clear();
  EXPECT_THROW(REParser(positions).ParsePattern(pattern + R"([\x1-\xFF])", true), RETooManyPositions);
}

// An "a" so many characters before the end takes two to that power of states.
TEST(Regex, LeavesOutWhatIsTooLargeForItsTables) {
  for (const int distance : {11, 17}) {
    std::string pattern = "(a|b)*a";
    for (int i = 0; i < distance; ++i) pattern += "(a|b)";
    RELexer lexer = LexerOf({"b", pattern});
    lexer.SetInput("b");
    EXPECT_EQ(lexer.NextToken(nullptr, false), kRENotReady);
    EXPECT_FALSE(lexer.Matches("b"));

    lexer.RemovePatterns(2);
    lexer.Compile();
    EXPECT_TRUE(lexer.Matches("b"));
  }
}

// ---- Tokens ----

TEST(Lexer, LongestMatchWinsThenTheFirstPattern) {
  RELexer lexer = LexerOf({"on", "[a-z]+", "one", "[a-z]+[0-9]"}, true);
  lexer.SetInput("on  one ones one1?on");
  std::vector<int16_t> tokens;
  do {
    tokens.push_back(lexer.NextToken(nullptr, tokens.size() > 1));
  } while (tokens.back() != kREEnd);
  EXPECT_EQ(tokens, (std::vector<int16_t>{1, kREBlank, 2, 2, 4, kRENoMatch, 1, kREEnd}));
}

TEST(Lexer, GoesBackToTheLastMatch) {
  RELexer lexer = LexerOf({"a", "aaab"});
  lexer.SetInput("aaaab");
  EXPECT_EQ(lexer.NextToken(nullptr, false), 1);
  EXPECT_EQ(lexer.NextToken(nullptr, false), 2);
  EXPECT_EQ(lexer.NextToken(nullptr, false), kREEnd);
}

struct Word final : RETokenAction {
  void Perform() override { word = "<" + std::string(text.View()) + ">"; }
  std::string word;
};

TEST(Lexer, MakesTokensOfTexts) {
  RELexer lexer;
  lexer.Reset(true, false);
  lexer.AddPattern("[a-z]+", 1, []() -> std::unique_ptr<RETokenAction> { return std::make_unique<Word>(); });
  lexer.AddPattern("[0-9]+", 2);
  lexer.Compile();
  lexer.SetInput("  One 2");
  std::unique_ptr<RETokenAction> token;
  EXPECT_EQ(lexer.NextToken(&token, true), 1);
  ASSERT_TRUE(token);
  EXPECT_EQ(static_cast<Word&>(*token).word, "<One>");
  EXPECT_EQ(lexer.NextToken(&token, true), 2);
  EXPECT_FALSE(token);
}

TEST(Lexer, MatchesWholeTexts) {
  const struct {
    const char* text;
    bool one, several;
  } cases[] = {{"", true, true},      {"  ", true, true},     {"12", true, true},
               {"  12 ", true, true}, {"12 34", false, true}, {"12+", false, false},
               {"12x", false, false}, {"12 x", false, false}, {"x", false, false}};
  RELexer lexer = LexerOf({"[0-9]+", "\\+"}, true);
  lexer.SetInput("1+");
  EXPECT_EQ(lexer.NextToken(nullptr, false), 1);
  for (const auto& [text, one, several] : cases) {
    EXPECT_EQ(lexer.MatchesPrefix(text), one) << text;
    EXPECT_EQ(lexer.Matches(text), several) << text;
  }
  EXPECT_EQ(lexer.NextToken(nullptr, false), 2);  // its own input is where it was
}

TEST(Lexer, LexersCanBeMadeSideBySide) {
  RELexer first, second;
  first.Reset(false, true);
  first.AddPattern("a", 1);
  second.Reset(false, true);
  second.AddPattern("b", 1);
  first.AddPattern("c", 1);
  second.Compile();
  first.Compile();
  EXPECT_TRUE(first.Matches("a") && first.Matches("c") && !first.Matches("b"));
  EXPECT_TRUE(second.Matches("b") && !second.Matches("a"));

  first.Reset(false, true);
  first.SetInput("a");
  EXPECT_EQ(first.NextToken(nullptr, false), kRENotReady);
  EXPECT_FALSE(first.Matches(""));
  EXPECT_FALSE(first.MatchesPrefix(""));
}

}  // namespace
