#include "tools/resource_builder/listing.h"

#include <charconv>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>

#include "common/byte_order.h"
#include "tools/resource_builder/kinds.h"

namespace resource_builder {

static constexpr const char* kBlanks = " \t\r";

static std::string Trimmed(const std::string& text) {
  const size_t first = text.find_first_not_of(kBlanks);
  return first == text.npos ? "" : text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

int32_t ReadNumber(const SourceLine& line, const std::string& text, int32_t least, int32_t most) {
  int32_t number = 0;
  const char* end = text.data() + text.size();
  const auto [rest, error] = std::from_chars(text.data(), end, number);
  if (error != std::errc() || rest != end) throw SourceError(line, "\"" + text + "\" is no number");
  if (number < least || number > most) {
    throw SourceError(line, text + " is not from " + std::to_string(least) + " to " + std::to_string(most));
  }
  return number;
}

static ResourceSource ReadHeading(const SourceLine& line, const std::string& folder) {
  ResourceSource source;
  source.heading = line;
  source.folder = folder;
  std::istringstream words(line.text);
  std::string type, id;
  words >> type >> id;
  if (type.size() > 4 || id.empty()) {
    throw SourceError(line, "a resource begins with a type of four characters and a number");
  }
  type.resize(4, ' ');
  source.type = LoadBigEndian<uint32_t>(type.data());
  source.id = int16_t(ReadNumber(line, id, INT16_MIN, INT16_MAX));
  std::getline(words, source.name);
  source.name = Trimmed(source.name);
  if (source.name.size() > 255) throw SourceError(line, "the name is longer than 255 characters");
  return source;
}

std::vector<ResourceSource> ReadListing(const std::string& path) {
  std::ifstream file(path);
  if (!file) throw SourceError({path, {}}, "the file cannot be read");
  std::vector<ResourceSource> sources;
  std::string text;
  for (int number = 1; std::getline(file, text); ++number) {
    const SourceLine line{path + ":" + std::to_string(number), Trimmed(text),
                          std::min(text.find_first_not_of(kBlanks), text.size())};
    if (line.text.empty() || text[0] == '#') continue;
    if (std::string_view(kBlanks).find(text[0]) == std::string_view::npos) {
      sources.push_back(ReadHeading(line, std::filesystem::path(path).parent_path()));
    } else if (sources.empty()) {
      throw SourceError(line, "no resource begins before this line");
    } else {
      sources.back().lines.push_back(line);
    }
  }
  return sources;
}

std::vector<ResourceRecord> MakeResources(const std::vector<std::string>& listings) {
  std::vector<ResourceRecord> resources;
  std::map<std::pair<uint32_t, int16_t>, std::string> places;
  for (const std::string& listing : listings) {
    for (const ResourceSource& source : ReadListing(listing)) {
      const auto [known, isNew] = places.try_emplace({source.type, source.id}, source.heading.place);
      if (!isNew) throw SourceError(source.heading, "the same resource is at " + known->second);
      const std::string bytes = MakeBytes(source);
      if (bytes.empty()) throw SourceError(source.heading, "the resource is empty");
      if (bytes.size() > kLongestResource) throw SourceError(source.heading, "the resource is above 8 MB");
      resources.push_back({source.type, source.id, source.name, bytes});
    }
  }
  return resources;
}

bool ReadSetting(const SourceLine& line, std::string& name, std::string& value) {
  const size_t sign = line.text.find(" = ");
  if (sign == line.text.npos) return false;
  name = Trimmed(line.text.substr(0, sign));
  value = Trimmed(line.text.substr(sign + 3));
  return true;
}

std::string FilePath(const ResourceSource& source, const std::string& value) {
  return std::filesystem::path(source.folder) / value;
}

std::vector<Word> ReadWords(const SourceLine& line) {
  std::vector<Word> words;
  const std::string& text = line.text;
  for (size_t i = text.find_first_not_of(kBlanks); i < text.size(); i = text.find_first_not_of(kBlanks, i)) {
    Word& word = words.emplace_back();
    word.isQuoted = text[i] == '"';
    if (!word.isQuoted) {
      const size_t end = std::min(text.find_first_of(kBlanks, i), text.size());
      word.text = text.substr(i, end - i);
      i = end;
      continue;
    }
    for (++i; i < text.size() && text[i] != '"'; ++i) {
      if (text[i] == '\\' && ++i < text.size() && text[i] != '"' && text[i] != '\\') {
        throw SourceError(line, "only \\\" and \\\\ can follow a \\");
      }
      if (i < text.size()) word.text += text[i];
    }
    if (i >= text.size()) throw SourceError(line, "the text has no closing \"");
    ++i;
  }
  return words;
}

}  // namespace resource_builder
