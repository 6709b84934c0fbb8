#pragma once

#include "engine/maps/pages/page_cache.h"

namespace engine {

// How the light's view puts points onto the buffer, as a frame's camera does.
struct BufferProjection {
  double nearDistance = 0;
  double perspective = 1;  // 0: parallel
  double scale = 1;
  double centerX = 0, centerY = 0;
  double xFactor = 1, yFactor = 1;
};

// The depths that a light sees, in pages of 32-bit floats: -1 / z in perspective, z in a parallel view, and 0
// where there is nothing.
struct ShadowBufferRec {
  ShadowBufferRec *previous = nullptr, *next = nullptr;
  PageRun* pageRun = nullptr;
  PageDesc* pages = nullptr;  // none until the buffer is filled
  Matrix4d matrix;            // from the world to the light's view
  BufferProjection projection;
  float nearest = 0, farthest = 0;  // stored depths
  PathHash file;
  uint32_t fileStamp = 0;  // of the file as it was then, 0 for none
  Rect rect;               // within the light's picture
  uint32_t tilesAcross = 0;
  LastUse lastUse;
  bool isFromFile = false;   // and can be read again while that is there
  bool isInherited = false;  // from an earlier run
};

// An entry for the file, used in this frame and without pages. Null and reported as the tag's error 1 when
// there is no memory.
ShadowBufferRec* NewShadowBuffer(const FileSpec* file, uint32_t moduleTag);

// Pages for a buffer with its rectangle, all still empty. False and reported under the tag when there is no
// memory.
bool AllocateBufferPages(ShadowBufferRec& buffer, uint32_t moduleTag, int32_t errorNumber);

void ShdoFreeShadowBuffer(ShadowBufferRec* buffer);
void ShdoDropBuffersOfFile(const FileSpec* file);
void ShdoDropUnusedBuffers();  // which this run doesn't use

// Which this frame doesn't use, but for those that the run has used and that have no file.
void ShdoDropPastBuffers();       // made in this run
void ShdoDropInheritedBuffers();  // and in earlier ones

}  // namespace engine
