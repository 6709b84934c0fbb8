#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <vector>

#include "tools/resource_builder/packing.h"

// Listings describe resources as text. A line that begins at the left margin begins a resource: its type, its
// number and, if it has one, its name. The indented lines below it say what is in it; how, tells the function
// in kinds.h that makes it. A # at the margin begins a comment.
//
//   argb 140 Caution
//     file = pictures/caution.png
namespace resource_builder {

struct SourceLine {
  std::string place;  // "cursors.txt:12"
  std::string text;   // without the blanks around it
  size_t indent = 0;  // blanks before it
};

struct ResourceSource {
  SourceLine heading;
  std::string folder;  // files are named from here
  uint32_t type = 0;
  int16_t id = 0;
  std::string name;
  std::vector<SourceLine> lines;
};

class SourceError : public std::runtime_error {
 public:
  SourceError(const SourceLine& line, const std::string& message)
      : std::runtime_error(line.place + ": " + message) {}
};

// Both throw SourceError.
std::vector<ResourceSource> ReadListing(const std::string& path);
std::vector<ResourceRecord> MakeResources(const std::vector<std::string>& listings);

// "name = value" taken apart; false for any other line.
bool ReadSetting(const SourceLine& line, std::string& name, std::string& value);

// The file that a line like "file = picture.png" names.
std::string FilePath(const ResourceSource& source, const std::string& value);

int32_t ReadNumber(const SourceLine& line, const std::string& text, int32_t least = INT32_MIN,
                   int32_t most = INT32_MAX);

// Words of a line. A text in quotes is one word, in which \" and \\ stand for " and \.
struct Word {
  std::string text;
  bool isQuoted = false;
};
std::vector<Word> ReadWords(const SourceLine& line);

}  // namespace resource_builder
