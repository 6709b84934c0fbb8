#pragma once

#include <span>

#include "tools/resource_builder/listing.h"

namespace resource_builder {

// The line of a view in a layout. Calls take the words that they answer, wherever these stand.
class ViewWords {
 public:
  explicit ViewWords(const SourceLine& line) : line(line), words(ReadWords(line)) {}

  std::string TakeClass();
  int32_t TakeID();                             // 0 when there is none behind the class
  std::string TakeText();                       // in quotes; the first that is left, or nothing
  std::vector<std::string> TakeTexts();         // all that are left
  std::string TakeText(std::string_view name);  // the one behind the name
  bool TakeFlag(std::string_view name);
  int32_t TakeNumber(std::string_view name, int32_t usual = 0);
  bool TakeNumbers(std::string_view name,
                   std::span<int32_t> numbers);  // all, or none when the name is missing
  void CheckAllTaken() const;

  const SourceLine& line;

 private:
  std::vector<Word>::iterator FindName(std::string_view name, size_t valueCount);

  std::vector<Word> words;
};

}  // namespace resource_builder
