#pragma once

#include <string>
#include <vector>

namespace desktop {

struct DocumentType {
  std::string extension;  // without the dot
  std::string description;
};

// From now on file managers open such documents of this user with the program. Both have its icon, a PNG file
// of 128 x 128 pixels or nothing. Writes only what has changed.
void RegisterDocumentTypes(const std::string& programPath, const std::vector<DocumentType>& types,
                           const std::string& icon);

}  // namespace desktop
