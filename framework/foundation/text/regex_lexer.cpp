#include "framework/foundation/text/regex_lexer.h"

// ---- Patterns ----

void RELexer::Reset(bool skipBlanks, bool isCaseSensitive) {
  *this = RELexer();
  caseSensitive = isCaseSensitive;
  if (skipBlanks) AddPattern("\\x20+", kREBlank);
}

void RELexer::AddPattern(std::string_view pattern, int16_t action, RETokenFactory factory) {
  if (action == kREEnd || action == kRENotReady) return;
  try {
    RENodePtr tree = REParser(positions).ParsePattern(pattern, caseSensitive);
    patterns.push_back({std::move(tree), positions.size() - 1, {action, factory}});
  } catch (const REException&) {
  }
}

void RELexer::RemovePatterns(int16_t action) {
  std::erase_if(patterns, [&](const REPattern& pattern) { return pattern.acceptance.action == action; });
}

void RELexer::Compile() {
  if (!needsCompile || patterns.empty() || !REBuildAutomaton(patterns, positions, automaton)) return;
  if (!caseSensitive) {  // the patterns are in upper case
    for (uint8_t letter = 'a'; letter <= 'z'; ++letter) {
      automaton.classes[letter] = automaton.classes[REUpperCase(letter)];
    }
  }
  patterns.clear();
  positions.clear();
  needsCompile = false;
}

// ---- Tokens ----

void RELexer::SetInput(std::string_view text) {
  if (!needsCompile) input = {text, true, false};
}

// Moves the input behind the token.
REAcceptance RELexer::TakeToken() {
  if (input.rest.empty()) {
    const REAcceptance& empty = automaton.states[0].acceptance;
    return input.isStarted || empty.action == kRENoMatch ? REAcceptance{kREEnd, nullptr} : empty;
  }
  REAcceptance longest;
  size_t length = 1;  // of what to skip when nothing matches
  uint16_t state = 0;
  for (size_t i = 0; i < input.rest.size(); ++i) {
    state = automaton.Next(state, uint8_t(input.rest[i]));
    if (state == REAutomaton::kNoState) break;
    const REAcceptance& acceptance = automaton.states[state].acceptance;
    if (acceptance.action == kRENoMatch) continue;
    longest = acceptance;
    length = i + 1;
  }
  input.rest.remove_prefix(length);
  return longest;
}

int16_t RELexer::NextToken(std::unique_ptr<RETokenAction>* token, bool skipBlanks) {
  if (needsCompile || !input.isSet) return kRENotReady;
  REAcceptance found;
  std::string_view text;
  do {
    text = input.rest;
    found = TakeToken();
    text.remove_suffix(input.rest.size());
    input.isStarted = true;
  } while (skipBlanks && found.action == kREBlank);

  if (token && found.action != kRENoMatch) {
    *token = found.factory ? found.factory() : nullptr;
    if (*token) {
      (*token)->SetText(text);
      (*token)->Perform();
    }
  }
  return found.action;
}

// ---- Whole texts ----

bool RELexer::MatchesPrefix(std::string_view text) {
  const Input saved = input;
  SetInput(text);
  const bool matches = NextToken(nullptr, true) != kRENoMatch && NextToken(nullptr, true) == kREEnd;
  input = saved;
  return matches;
}

bool RELexer::Matches(std::string_view text) {
  const Input saved = input;
  SetInput(text);
  int16_t token = NextToken(nullptr, true);
  while (token != kREEnd && token != kRENoMatch && token != kRENotReady) {
    token = NextToken(nullptr, false);
    if (token == kREBlank) {
      token = NextToken(nullptr, true);
    } else if (token != kREEnd) {
      token = kRENoMatch;
    }
  }
  input = saved;
  return token == kREEnd;
}
