#pragma once

#include <string>
#include <vector>

namespace desktop {

struct DocumentType {
  std::string extension;  // without the dot
  std::string description;
};

// From now on file managers open such documents of this user with the program. Writes only what has changed.
void RegisterDocumentTypes(const std::string& programPath, const std::vector<DocumentType>& types);

}  // namespace desktop
