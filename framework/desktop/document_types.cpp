#include "framework/desktop/document_types.h"

#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "platform/processes.h"

namespace fs = std::filesystem;

namespace desktop {

static fs::path DataFolder() {
  if (const char* folder = std::getenv("XDG_DATA_HOME"); folder && *folder) return folder;
  const char* home = std::getenv("HOME");
  return home ? fs::path(home) / ".local/share" : fs::path();
}

// Whether the file was another one.
static bool WriteIfDifferent(const fs::path& path, const std::string& text) {
  std::ifstream old(path, std::ios::binary);
  if (old && std::string(std::istreambuf_iterator(old), {}) == text) return false;
  std::error_code error;
  fs::create_directories(path.parent_path(), error);
  return bool(std::ofstream(path, std::ios::binary) << text << std::flush);
}

// Other characters have a meaning in names of types and icons.
static std::string PlainName(std::string name) {
  for (char& each : name) each = std::isalnum(uint8_t(each)) ? char(std::tolower(uint8_t(each))) : '-';
  return name;
}

// Desktops look again at all icons when their folder has changed.
static void WriteIcon(const fs::path& data, const std::string& name, const std::string& icon) {
  const fs::path icons = data / "icons/hicolor";
  std::error_code error;
  if (WriteIfDifferent(icons / "128x128/apps" / (name + ".png"), icon)) {
    fs::last_write_time(icons, fs::file_time_type::clock::now(), error);
  }
}

// An argument stands in quotes, with a backslash before what has a meaning there; then again one before each
// backslash, as in all texts of the file. "%" begins the codes for the documents.
static std::string QuoteArgument(const std::string& argument) {
  std::string quoted = "\"";
  for (const char each : argument) {
    if (each == '\\') {
      quoted += "\\\\\\";
    } else if (each == '"' || each == '`' || each == '$') {
      quoted += "\\\\";
    } else if (each == '%') {
      quoted += '%';
    }
    quoted += each;
  }
  return quoted + "\"";
}

// Most themes have a general icon for unknown types, which would come before one that lies outside the theme.
// So ours is the general one too.
static std::string DefineType(const std::string& name, const DocumentType& type, const std::string& icon) {
  return "  <mime-type type=\"" + name + "\">\n    <comment>" + type.description + "</comment>\n" +
         "    <glob pattern=\"*." + type.extension + "\"/>\n    <icon name=\"" + icon +
         "\"/>\n    <generic-icon name=\"" + icon + "\"/>\n  </mime-type>\n";
}

void RegisterDocumentTypes(const std::string& programPath, const std::vector<DocumentType>& types,
                           const std::string& icon) {
  const fs::path data = DataFolder();
  if (types.empty() || data.empty()) return;
  const std::string program = fs::path(programPath).stem();
  const std::string iconName = PlainName(program);
  if (!icon.empty()) WriteIcon(data, iconName, icon);

  std::string typeNames, definitions;
  for (const DocumentType& type : types) {
    const std::string name = "application/x-" + PlainName(program + "-" + type.extension);
    typeNames += name + ";";
    definitions += DefineType(name, type, iconName);
  }
  const bool hasNewTypes =
      WriteIfDifferent(data / "mime/packages" / (program + ".xml"),
                       "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                       "<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n" +
                           definitions + "</mime-info>\n");
  const bool hasNewProgram = WriteIfDifferent(data / "applications" / (program + ".desktop"),
                                              "[Desktop Entry]\nType=Application\nName=" + program +
                                                  "\nExec=" + QuoteArgument(programPath) +
                                                  " %F\nMimeType=" + typeNames + "\nIcon=" + iconName + "\n");

  if (hasNewTypes) platform::RunCommand({"update-mime-database", data / "mime"});
  if (hasNewProgram) platform::RunCommand({"update-desktop-database", data / "applications"});
}

}  // namespace desktop
