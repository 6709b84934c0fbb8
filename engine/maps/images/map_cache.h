#pragma once

#include <cstdint>

#include "engine/maps/pages/page_cache.h"

namespace engine {

struct MapImageRec;
struct MapLayerRec;

// All that decides the pixels of a map, known before its files are read: equal keys give the same ones.
struct MapKey {
  PathHash imageFile, matteFile;
  uint32_t imageStamp = 0, matteStamp = 0;  // of the files' contents: a changed file is read again
  float gamma = 0;                          // which palettes and backgrounds are kept with; 0 none
  uint32_t effectCode = 0;
  int32_t frameNumber = 0;   // moving pictures go round, also below 0
  double frameDuration = 0;  // seconds: with the number it tells the time in a movie
  uint32_t faceCount = 1;
  bool hasToneCurve = false;  // without one nobody reads light beyond white
  bool converted = false;     // for a projection that can't use the image as it is read

  bool operator==(const MapKey&) const = default;
};

// An image with its pages. Layers, frames and runs share it.
struct CachedMapRec : MapKey {
  static constexpr int kMaximumFaces = 6;

  CachedMapRec *previous = nullptr, *next = nullptr;
  PageRun* pageRun = nullptr;                // none until the image has been read
  Rect imageRect;                            // at (0, 0)
  PageDesc* pages[kMaximumFaces] = {};       // blocks of the cache heap, as are the palettes
  AlphaColor* palettes[kMaximumFaces] = {};  // depth 8: 256 entries each
  AlphaColor background;
  uint32_t depthCode = 0;
  uint32_t tilesAcross = 0;
  LastUse lastUse;
  bool isStill = false;  // the files hold a single picture each
  bool opaque = false;

  // Pictures that have been read may depend on less than their key says.
  bool Serves(MapKey wanted) const;
};

// Gives the image its cached map. True when that is new, so that somebody must read it.
bool TrtnFindCachedMap(MapImageRec& image, const MapLayerRec* layer);

// Both count as a use in this frame, during which the map stays.
CachedMapRec* TrtnFindMap(const MapKey& key);
CachedMapRec* TrtnNewCachedMap(const MapKey& key);  // without pages; null and reported without memory

void TrtnFreeCachedMap(CachedMapRec* map);
void TrtnDropMapsOfFile(const FileSpec* file);
void TrtnDropUnusedMaps();  // of the whole run
void TrtnDropPastMaps();    // which this frame doesn't use

// A number that changes with a file's length and time of change; 0 for no file.
uint32_t FileStamp(const FileSpec* file);

}  // namespace engine
