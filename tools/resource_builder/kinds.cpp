#include "tools/resource_builder/kinds.h"

#include <fstream>
#include <iterator>

#include "common/four_char_code.h"

namespace resource_builder {

namespace {

struct ResourceKind {
  uint32_t type;
  std::string (*make)(const ResourceSource& source);
};
constexpr ResourceKind kKinds[] = {
    {FourCC("argb"), MakePicture}, {FourCC("crsr"), MakeCursor},     {FourCC("FMNU"), MakeMenu},
    {FourCC("PICT"), MakeDrawing}, {FourCC("STR#"), MakeStringList}, {FourCC("WINT"), MakeLayout},
};

}  // namespace

// Any other type is the content of a file.
static std::string ReadBytes(const ResourceSource& source) {
  std::string name, value;
  if (source.lines.size() != 1 || !ReadSetting(source.lines[0], name, value) || name != "file") {
    throw SourceError(source.heading, "this type needs one line \"file = ...\" with the file of its bytes");
  }
  std::ifstream file(FilePath(source, value), std::ios::binary);
  std::string bytes{std::istreambuf_iterator<char>(file), {}};
  if (!file) throw SourceError(source.lines[0], "the file cannot be read");
  return bytes;
}

std::string MakeBytes(const ResourceSource& source) {
  for (const ResourceKind& kind : kKinds) {
    if (kind.type == source.type) return kind.make(source);
  }
  return ReadBytes(source);
}

}  // namespace resource_builder
