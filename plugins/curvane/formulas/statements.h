#pragma once

#include <string>
#include <string_view>
#include <vector>

// The text of a formula, cut into statements.
//
//   [param]                     a section's name stands by itself
//   name = size; default = 2;   statements end with a semicolon,
//   title = Size of             and go on in the next line without one
//           the shell;
//   // comments of one line, and /* others */ are left out
namespace plugins {

struct Statement {
  std::string text;
  int32_t firstLine = 0, lastLine = 0;
};
std::vector<Statement> SplitIntoStatements(std::string_view text);

// What stands before the first "=", and what behind it. Both are empty without one.
struct Assignment {
  std::string_view key, value;
};
Assignment SplitStatement(std::string_view text);

constexpr bool IsNameCharacter(char character) {
  return (character >= 'A' && character <= 'Z') || (character >= 'a' && character <= 'z') ||
         (character >= '0' && character <= '9') || character == '_';
}

}  // namespace plugins
