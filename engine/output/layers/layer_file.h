#pragma once

#include "common/four_char_code.h"
#include "engine/output/layers/layer_store.h"

// The images of all layers wait in a temporary file until the document is written, which may be after a later
// command. Its number-by-number layout stands in the source.
namespace engine {

// ---- Its life ----

bool CreateLayerFile();    // with the layers of the store, for a new frame
bool AppendToLayerFile();  // of an earlier frame; false when there is none

// Ends the writing. A store without folders gets those of the file.
bool TurnLayerFileToReading();

// Also deletes it once a document was due; else it waits for a later command. The store still has to know.
void CloseLayerFile();

FileSpec* OpenLayerFile();  // null while it is closed

// ---- Its images ----

// Begins a piece, whose data follow. Its end is told unless the length was.
ImageChunkDesc BeginLayerPiece(uint32_t id, const Rect& pixels, uint32_t channel, int64_t length = 0);
void EndLayerPiece(ImageChunkDesc& piece);

inline constexpr uint32_t kGlowPiece = FourCC("GLOW"), kBlurPiece = FourCC("BLUR");

// Puts a piece of whole pixels into the engine's own folder for its kind: below the last one, or in a layer
// of its own. False without memory.
bool AddWholePiece(uint32_t kind, const ImageChunkDesc& piece);

}  // namespace engine
