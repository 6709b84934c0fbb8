#include "framework/foundation/text/regex_parser.h"

#include <algorithm>
#include <charconv>

// ---- Tokens ----

REToken REParser::ReadEscape() {
  if (rest.empty()) return REToken::error;
  character = uint8_t(rest.front());
  rest.remove_prefix(1);
  if (character != 'x' && character != 'X') return REToken::character;

  const char* const digits = rest.data();
  const auto number = std::from_chars(digits, digits + std::min<size_t>(rest.size(), 2), character, 16);
  if (number.ec != std::errc()) {
    rest.remove_prefix(std::min<size_t>(rest.size(), 1));
    return REToken::error;
  }
  rest.remove_prefix(size_t(number.ptr - digits));
  return REToken::character;
}

REToken REParser::ReadToken() {
  rest.remove_prefix(std::min(rest.find_first_not_of("\t\n\r "), rest.size()));
  if (rest.empty()) return REToken::end;
  character = uint8_t(rest.front());
  rest.remove_prefix(1);
  if (character == '\\') return ReadEscape();
  constexpr std::string_view kSigns = "|*+?#%[]-^()";  // in the order of the tokens
  const size_t sign = kSigns.find(char(character));
  return sign == kSigns.npos ? REToken::character : REToken(sign);
}

void REParser::NextToken() {
  token = ReadToken();
  if (!caseSensitive) character = REUpperCase(character);
}

bool REParser::Accept(REToken expected) {
  if (token != expected) return false;
  NextToken();
  return true;
}

void REParser::Expect(REToken expected) {
  if (!Accept(expected)) throw REMatchFailed(token, character, expected);
}

// ---- Grammar ----

size_t REParser::TakePositions(uint8_t first, uint8_t last) {
  const size_t position = positions.size();
  if (position + last - first >= kREMostPositions) throw RETooManyPositions();
  for (int32_t next = first; next <= last; ++next) positions.push_back(uint8_t(next));
  return position;
}

RENodePtr REParser::ParseSetItem() {
  const uint8_t first = character;
  NextToken();
  if (!Accept(REToken::minus)) return std::make_unique<RECharNode>(TakePositions(first, first));
  const uint8_t last = character;
  if (!Accept(REToken::character)) throw RECharExpected();
  if (first >= last) throw REIllegalRange();
  const size_t position = TakePositions(first, last);
  return std::make_unique<RERangeNode>(position, position + last - first);
}

RENodePtr REParser::ParseSet() {
  if (token != REToken::character) return std::make_unique<REEpsilonNode>();
  RENodePtr set = ParseSetItem();
  while (token == REToken::character) set = std::make_unique<REOrNode>(std::move(set), ParseSetItem());
  return set;
}

RENodePtr REParser::ParseAtom() {
  if (Accept(REToken::openSet)) {
    RENodePtr set = ParseSet();
    Expect(REToken::closeSet);
    return set;
  }
  if (Accept(REToken::open)) {
    RENodePtr group = ParseAlternation();
    Expect(REToken::close);
    return group;
  }
  const uint8_t single = character;
  if (!Accept(REToken::character)) throw RECharExpected();
  return std::make_unique<RECharNode>(TakePositions(single, single));
}

RENodePtr REParser::ParsePostfix() {
  RENodePtr node = ParseAtom();
  for (;;) {
    if (Accept(REToken::star)) {
      node = std::make_unique<REStarNode>(std::move(node));
    } else if (Accept(REToken::plus)) {
      node = std::make_unique<REPlusNode>(std::move(node));
    } else if (Accept(REToken::question)) {
      node = std::make_unique<REQuestionNode>(std::move(node));
    } else if (Accept(REToken::pound)) {
      node = std::make_unique<REPoundNode>(std::move(node));
    } else if (Accept(REToken::percent)) {
      node = std::make_unique<REPercentNode>(std::move(node));
    } else {
      return node;
    }
  }
}

RENodePtr REParser::ParseConcatenation() {
  RENodePtr node = ParsePostfix();
  while (token == REToken::openSet || token == REToken::open || token == REToken::character) {
    node = std::make_unique<REConcatNode>(std::move(node), ParsePostfix());
  }
  return node;
}

RENodePtr REParser::ParseAlternation() {
  RENodePtr node = ParseConcatenation();
  while (Accept(REToken::bar)) node = std::make_unique<REOrNode>(std::move(node), ParseConcatenation());
  return node;
}

RENodePtr REParser::ParsePattern(std::string_view text, bool isCaseSensitive) {
  rest = text;
  caseSensitive = isCaseSensitive;
  NextToken();
  RENodePtr expression = token == REToken::end ? std::make_unique<REEpsilonNode>() : ParseAlternation();
  return std::make_unique<REConcatNode>(std::move(expression),
                                        std::make_unique<REEndOfRENode>(TakePositions(0, 0)));
}
