#pragma once

#include "colorpicker/swatches.h"
#include "framework/foundation/objects/iff_dispatcher.h"
#include "framework/foundation/streams/file_path.h"

// Files of swatches, big-endian: a signature block, a version block, and one of these:
//
//   'swch'  version 1 (8 bits), the name as a 'strg' block, number of colours (32),
//           then red, green and blue of each
//   'swcc'  version 1 (8 bits), number of swatches (32), then a 'swch' block for each
//
// Everything throws an FWException when it fails. What was to be filled is then as before.

void WriteSwatchBlock(FWStream& stream, IFFDispatcher& dispatcher, const CSwatch& swatch);
void ReadSwatchBlock(FWStream& stream, IFFDispatcher& dispatcher, CSwatch& swatch);
void WriteSwatchCollectionBlock(FWStream& stream, IFFDispatcher& dispatcher, const CSwatchList& list);
void ReadSwatchCollectionBlock(FWStream& stream, IFFDispatcher& dispatcher, CSwatchList& list);  // appends

void WriteSwatchFile(const FWFilePath& path, const CSwatch& swatch);
void ReadSwatchFile(const FWFilePath& path, CSwatch& swatch);
void WriteSwatchCollection(const FWFilePath& path, const CSwatchList& list);
void ReadSwatchCollection(const FWFilePath& path, CSwatchList& list);

// 256 colours of three bytes, as another program has them.
void ReadColorTable(const FWFilePath& path, CSwatch& swatch);
