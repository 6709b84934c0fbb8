#include "tests/support/pages.h"

#include <filesystem>
#include <fstream>
#include <iterator>

namespace test_support {

std::string SourceFolder() {
  return std::filesystem::path(__FILE__).parent_path().parent_path().parent_path();
}

std::vector<std::string> ExamplesIn(std::string_view page, std::string_view language) {
  std::ifstream file(SourceFolder() + '/' + std::string(page));
  const std::string text{std::istreambuf_iterator(file), {}};
  const std::string begin = "\n```" + std::string(language) + '\n', end = "```\n";
  std::vector<std::string> examples;
  for (size_t at = 0; (at = text.find(begin, at)) != text.npos;) {
    at += begin.size();
    examples.push_back(text.substr(at, text.find(end, at) - at));
    at += examples.back().size() + end.size() - 1;
  }
  return examples;
}

}  // namespace test_support
