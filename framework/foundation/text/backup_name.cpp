#include "framework/foundation/text/backup_name.h"

#include "framework/foundation/text/text.h"

std::string FWBackupName(std::string_view fileName, int32_t number) {
  constexpr size_t kMost = 31;
  const std::string suffix = number > 1 ? ".bak " + std::to_string(number) : ".bak";
  return std::string(fileName.substr(0, FWWholeCharacters(fileName, kMost - suffix.size()))) + suffix;
}
