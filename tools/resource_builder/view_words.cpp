#include "tools/resource_builder/view_words.h"

#include <algorithm>
#include <cctype>

namespace resource_builder {

std::string ViewWords::TakeClass() {
  const std::string name = words[0].text;  // no line is empty
  words.erase(words.begin());
  return name;
}

int32_t ViewWords::TakeID() {
  if (words.empty() || words[0].isQuoted || !std::isdigit(uint8_t(words[0].text[0]))) return 0;
  const int32_t id = ReadNumber(line, words[0].text, 1);
  words.erase(words.begin());
  return id;
}

std::string ViewWords::TakeText() {
  const auto word = std::ranges::find(words, true, &Word::isQuoted);
  if (word == words.end()) return {};
  const std::string text = word->text;
  words.erase(word);
  return text;
}

std::vector<std::string> ViewWords::TakeTexts() {
  std::vector<std::string> texts;
  for (const Word& word : words) {
    if (word.isQuoted) texts.push_back(word.text);
  }
  std::erase_if(words, [](const Word& word) { return word.isQuoted; });
  return texts;
}

std::string ViewWords::TakeText(std::string_view name) {
  const auto word = FindName(name, 1);
  if (word == words.end()) return {};
  if (!word[1].isQuoted) throw SourceError(line, "\"" + word->text + "\" needs a text in quotes");
  const std::string text = word[1].text;
  words.erase(word, word + 2);
  return text;
}

bool ViewWords::TakeFlag(std::string_view name) {
  const auto word = FindName(name, 0);
  if (word == words.end()) return false;
  words.erase(word);
  return true;
}

int32_t ViewWords::TakeNumber(std::string_view name, int32_t usual) {
  TakeNumbers(name, {&usual, 1});
  return usual;
}

bool ViewWords::TakeNumbers(std::string_view name, std::span<int32_t> numbers) {
  const auto word = FindName(name, numbers.size());
  if (word == words.end()) return false;
  std::transform(word + 1, word + 1 + ptrdiff_t(numbers.size()), numbers.begin(),
                 [this](const Word& value) { return ReadNumber(line, value.text, INT16_MIN, INT16_MAX); });
  words.erase(word, word + 1 + ptrdiff_t(numbers.size()));
  return true;
}

void ViewWords::CheckAllTaken() const {
  if (!words.empty()) throw SourceError(line, "\"" + words[0].text + "\" is not known here");
}

std::vector<Word>::iterator ViewWords::FindName(std::string_view name, size_t valueCount) {
  const auto word =
      std::ranges::find_if(words, [name](const Word& each) { return !each.isQuoted && each.text == name; });
  if (word != words.end() && size_t(words.end() - word) <= valueCount) {
    throw SourceError(line, "\"" + word->text + "\" needs " + std::to_string(valueCount) + " more");
  }
  return word;
}

}  // namespace resource_builder
