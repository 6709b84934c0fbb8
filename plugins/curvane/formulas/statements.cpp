#include "plugins/curvane/formulas/statements.h"

#include "plugins/sdk/texts.h"

namespace plugins {

Assignment SplitStatement(std::string_view text) {
  const size_t place = text.find('=');
  if (place == std::string_view::npos) return {};
  return {Trim(text.substr(0, place)), Trim(text.substr(place + 1))};
}

namespace {

class CStatementList {
 public:
  explicit CStatementList(std::string_view text) : text(text) {}

  std::vector<Statement> Split() {
    for (size_t i = 0; i < text.size(); ++i) {
      if (text[i] == '\n' || text[i] == '\r') {
        EndLine(i);
      } else if (inLineComment) {
        continue;
      } else if (text.substr(i).starts_with("//")) {
        inLineComment = true;
        Pause(i);
      } else if (text.substr(i).starts_with("/*")) {
        Pause(i);
        i = SkipComment(i);
      } else {
        Take(i);
      }
    }
    Flush(text.size(), isOpen);
    return std::move(statements);
  }

 private:
  static constexpr size_t kNone = std::string_view::npos;

  // Stores what has been read up to here, as a new statement or behind the last one.
  bool Flush(size_t end, bool joins) {
    if (start == kNone) return false;
    const std::string_view piece = Trim(text.substr(start, end - start));
    start = kNone;
    if (joins) {
      statements.back().text.append(" ").append(piece);
      statements.back().lastLine = line;
    } else {
      statements.push_back({std::string(piece), line, line});
    }
    return true;
  }

  // The statement may go on later.
  void Pause(size_t end) { isOpen = Flush(end, isOpen) || isOpen; }

  // Lines end with either character or with both.
  void EndLine(size_t i) {
    Pause(i);
    inLineComment = false;
    if (text[i] == '\r' || i == 0 || text[i - 1] != '\r') ++line;
  }

  // Answers the place of its last character. "/*/" is a whole comment.
  size_t SkipComment(size_t i) {
    for (i += 1; i < text.size() && !text.substr(i).starts_with("*/"); ++i) {
      if (text[i] == '\n' || text[i] == '\r') EndLine(i);
    }
    return i + 1;
  }

  void Take(size_t i) {
    const char character = text[i];
    const bool isHeader = start != kNone && text[start] == '[';
    if (character == ';') {
      Flush(i, isOpen);
      isOpen = false;
    } else if (character == ']' && isHeader) {
      Flush(i + 1, false);
      isOpen = false;
    } else if (start == kNone && character != ' ' && character != '\t' && character != ']') {
      start = i;
    }
  }

  const std::string_view text;
  std::vector<Statement> statements;
  int32_t line = 1;
  size_t start = kNone;  // of what is not stored yet
  bool isOpen = false;   // whether that belongs to the last statement
  bool inLineComment = false;
};

}  // namespace

std::vector<Statement> SplitIntoStatements(std::string_view text) { return CStatementList(text).Split(); }

}  // namespace plugins
