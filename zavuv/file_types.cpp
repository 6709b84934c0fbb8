#include "zavuv/file_types.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <string>

namespace Zavuv {

static struct FileTypes {
  std::map<uint32_t, std::vector<std::string>> extensions;  // of a type, the primary one first
  std::map<std::string, uint32_t> typeOfExtension;
  std::map<uint32_t, uint32_t> creatorOfType;
  std::map<uint32_t, uint32_t> typeOfCreator;
} fileTypes;

void FS_ResetFileTypes() { fileTypes = {}; }

template <class Key>
static uint32_t Find(const std::map<Key, uint32_t>& codes, const Key& key) {
  const auto found = codes.find(key);
  return found == codes.end() ? 0 : found->second;
}

static std::string LowerCase(std::string_view text) {
  std::string lower(text);
  std::ranges::transform(lower, lower.begin(), [](char c) { return char(std::tolower(uint8_t(c))); });
  return lower;
}

void FS_RegisterFileType(uint32_t type, std::string_view extension, uint32_t creator) {
  const std::string lower = LowerCase(extension);
  fileTypes.extensions[type].push_back(lower);
  fileTypes.typeOfExtension[lower] = type;
  fileTypes.creatorOfType[type] = creator;
  fileTypes.typeOfCreator[creator] = type;
}

void FS_UnregisterFileType(uint32_t type, std::string_view extension) {
  const auto entry = fileTypes.extensions.find(type);
  if (entry == fileTypes.extensions.end()) return;
  std::vector<std::string>& extensions = entry->second;
  const auto found = std::ranges::find(extensions, extension);
  if (found == extensions.end()) return;
  if (extensions.size() == 1) return FS_UnregisterType(type);
  fileTypes.typeOfExtension.erase(*found);
  extensions.erase(found);
}

void FS_UnregisterType(uint32_t type) {
  for (const std::string& extension : fileTypes.extensions[type]) fileTypes.typeOfExtension.erase(extension);
  fileTypes.typeOfCreator.erase(FS_GetCreatorForType(type));
  fileTypes.extensions.erase(type);
  fileTypes.creatorOfType.erase(type);
}

bool FS_IsRegisteredType(uint32_t type) { return type == 0 || fileTypes.creatorOfType.contains(type); }

uint32_t FS_GetTypeForExtension(std::string_view extension) {
  return Find(fileTypes.typeOfExtension, LowerCase(extension));
}

void FS_GetPrimaryExtension(uint32_t type, FWString& out) {
  const auto found = fileTypes.extensions.find(type);
  out = found == fileTypes.extensions.end() ? std::string_view() : found->second.front();
}

void FS_GetExtensionsForType(uint32_t type, std::vector<FWStr<31>>& out) {
  out.clear();
  const auto found = fileTypes.extensions.find(type);
  if (found != fileTypes.extensions.end()) out.assign(found->second.begin(), found->second.end());
}

uint32_t FS_GetCreatorForType(uint32_t type) { return Find(fileTypes.creatorOfType, type); }
uint32_t FS_GetTypeForCreator(uint32_t creator) { return Find(fileTypes.typeOfCreator, creator); }

}  // namespace Zavuv
