#pragma once

#include "engine/lighting/shadow_buffers/shadow_settings.h"

// The depth maps that lights cast their shadows from. They outlive the frame, and with the page cache the
// run.
namespace engine {

// Points the settings to the buffer of their file. True when that is new, and still to be read.
bool ShdoFindShadowBuffer(ShadowSettingsRec& settings);

// Reads the buffer where that is to be done, which is then the answer, and sets up the way to it.
bool ShdoAttachShadowBuffer(ShadowSettingsRec& settings);
void ShdoCloseShadowFile(ShadowSettingsRec& settings);

void ShdoDropBuffersOfFile(const FileSpec* file);
void ShdoDropUnusedBuffers();
void ShdoFreeShadowBuffer(ShadowBufferRec* buffer);

// An entry for the file, used in this frame and without pages. Null and reported as the tag's error 1 when
// there is no memory.
ShadowBufferRec* NewShadowBuffer(const FileSpec* file, uint32_t moduleTag);

// Pages for a buffer with its rectangle, all still empty. False and reported under the tag when there is no
// memory.
bool AllocateBufferPages(ShadowBufferRec& buffer, uint32_t moduleTag, int32_t errorNumber);

}  // namespace engine
