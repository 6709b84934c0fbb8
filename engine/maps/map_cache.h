#pragma once

namespace engine {

struct FileSpec;

void TrtnDropMapsOfFile(const FileSpec* file);
void TrtnDropUnusedMaps();

}  // namespace engine
