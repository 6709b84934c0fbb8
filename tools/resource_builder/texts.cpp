#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "tools/resource_builder/kinds.h"

namespace resource_builder {

static void AddCounted(ByteWriter& bytes, const SourceLine& line, const Word& word, size_t longest) {
  if (!word.isQuoted) throw SourceError(line, "a text in quotes is missing");
  if (word.text.size() > longest) {
    throw SourceError(line, "the text is longer than " + std::to_string(longest) + " bytes");
  }
  bytes.Add(uint8_t(word.text.size()));
  bytes.AddText(word.text);
}

std::string MakeStringList(const ResourceSource& source) {
  if (source.lines.size() > INT16_MAX) throw SourceError(source.heading, "there are too many texts");
  ByteWriter list;
  list.Add(uint16_t(source.lines.size()));
  for (const SourceLine& line : source.lines) {
    const std::vector<Word> words = ReadWords(line);
    if (words.size() != 1) throw SourceError(line, "a line holds one text in quotes");
    AddCounted(list, line, words[0], 255);
  }
  return list.Content();
}

namespace {

struct MenuItem {
  int32_t command = 0, icon = 0, submenu = 0;
  uint8_t key = 0;
  bool hasShift = false;
};

MenuItem ReadMenuItem(const SourceLine& line, const std::vector<Word>& words) {
  MenuItem item;
  for (size_t i = 1; i < words.size(); ++i) {
    const std::string& option = words[i].text;
    if (option == "shift") {
      item.hasShift = true;
      continue;
    }
    if (++i == words.size()) throw SourceError(line, "\"" + option + "\" needs a value");
    const std::string& value = words[i].text;
    if (option == "command") {
      item.command = ReadNumber(line, value);
    } else if (option == "icon") {
      item.icon = ReadNumber(line, value);
    } else if (option == "menu") {
      item.submenu = ReadNumber(line, value, 1, INT16_MAX);
    } else if (option == "key") {
      if (value.size() != 1) throw SourceError(line, "a key is one character");
      item.key = uint8_t(value[0]);
    } else {
      throw SourceError(line, "\"" + option + "\" is not known here");
    }
  }
  if (item.submenu != 0 && (item.icon != 0 || item.key != 0)) {
    throw SourceError(line, "a submenu has neither icon nor key");
  }
  if (item.hasShift && item.key == 0) throw SourceError(line, "\"shift\" needs a key");
  return item;
}

}  // namespace

std::string MakeMenu(const ResourceSource& source) {
  constexpr size_t kLongestTitle = 63;
  ByteWriter menu;
  menu.Add(0, uint32_t(source.lines.size()));
  for (const SourceLine& line : source.lines) {
    if (line.text == "-") {
      menu.Add(0, 0, FourCC("sept"));
      continue;
    }
    const std::vector<Word> words = ReadWords(line);
    const MenuItem item = ReadMenuItem(line, words);
    const bool hasKey = item.key != 0, hasIcon = item.icon != 0;
    menu.Add(item.command, 0);
    menu.Add(item.submenu != 0   ? FourCC("subm")
             : hasKey && hasIcon ? FourCC("scon")
             : hasKey            ? FourCC("scut")
             : hasIcon           ? FourCC("icon")
                                 : FourCC("stnd"));
    AddCounted(menu, line, words[0], kLongestTitle);
    if (item.submenu != 0) menu.Add(item.submenu);
    if (hasKey) menu.Add(item.key, uint8_t(item.hasShift), uint16_t(0));
    if (hasIcon) menu.Add(item.icon, 0);
  }
  return menu.Content();
}

}  // namespace resource_builder
