#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "framework/foundation/text/regex_automaton.h"
#include "framework/foundation/text/strings.h"

// What a lexer makes of a text that one of its patterns has matched.
class RETokenAction {
 public:
  virtual ~RETokenAction() = default;
  virtual void Perform() {}
  void SetText(std::string_view newText) { text = newText; }

 protected:
  FWStr<255> text;
};

// Cuts a text into tokens: the longest match of any of its patterns, whose number is the answer. Reset it,
// add patterns and compile it; then it serves any number of texts, which must outlive their scan.
class RELexer {
 public:
  void Reset(bool skipBlanks, bool isCaseSensitive);  // `skipBlanks` adds a pattern for runs of blanks

  // A malformed pattern is dropped. Where several match the same characters, the one added first counts.
  void AddPattern(std::string_view pattern, int16_t action, RETokenFactory factory = nullptr);
  void RemovePatterns(int16_t action);
  void Compile();  // patterns beyond the limits of the tables leave the lexer as it is

  void SetInput(std::string_view text);
  int16_t NextToken(std::unique_ptr<RETokenAction>* token, bool skipBlanks);

  // These leave the input where it is.
  bool MatchesPrefix(std::string_view text);  // one token, or none; blanks around it don't count
  bool Matches(std::string_view text);        // any number of tokens with blanks between them

  const REAutomaton& GetAutomaton() const { return automaton; }

 private:
  struct Input {
    std::string_view rest;
    bool isSet = false;
    bool isStarted = false;  // a token was asked for
  };
  REAcceptance TakeToken();

  REAutomaton automaton;
  std::vector<REPattern> patterns;
  REPositionTable positions;
  Input input;
  bool needsCompile = true;
  bool caseSensitive = false;
};
