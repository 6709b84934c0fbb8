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

// Other characters have a meaning in names of types.
static std::string TypeName(const std::string& program, const DocumentType& type) {
  std::string name = program + "-" + type.extension;
  for (char& each : name) each = std::isalnum(uint8_t(each)) ? char(std::tolower(uint8_t(each))) : '-';
  return "application/x-" + name;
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

void RegisterDocumentTypes(const std::string& programPath, const std::vector<DocumentType>& types) {
  const fs::path data = DataFolder();
  if (types.empty() || data.empty()) return;
  const std::string program = fs::path(programPath).stem();

  std::string typeNames, definitions;
  for (const DocumentType& type : types) {
    const std::string name = TypeName(program, type);
    typeNames += name + ";";
    definitions += "  <mime-type type=\"" + name + "\">\n    <comment>" + type.description +
                   "</comment>\n    <glob pattern=\"*." + type.extension + "\"/>\n  </mime-type>\n";
  }
  const bool hasNewTypes =
      WriteIfDifferent(data / "mime/packages" / (program + ".xml"),
                       "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                       "<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n" +
                           definitions + "</mime-info>\n");
  const bool hasNewProgram =
      WriteIfDifferent(data / "applications" / (program + ".desktop"),
                       "[Desktop Entry]\nType=Application\nName=" + program +
                           "\nExec=" + QuoteArgument(programPath) + " %F\nMimeType=" + typeNames + "\n");

  if (hasNewTypes) platform::RunCommand({"update-mime-database", data / "mime"});
  if (hasNewProgram) platform::RunCommand({"update-desktop-database", data / "applications"});
}

}  // namespace desktop
