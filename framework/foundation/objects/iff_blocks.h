#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "framework/foundation/objects/iff_dispatcher.h"
#include "framework/foundation/streams/file_path.h"

// The blocks that files have in common. A function that reads one throws IFFUnexpectedIFF when another block
// stands there, and IFFUnexpectedSize when its size is wrong. The block is then still open: whoever reads the
// file gives up the dispatcher with it.

void IFFBeginForm(FWStream& stream, IFFDispatcher& dispatcher, uint32_t formType);
void IFFEndForm(FWStream& stream, IFFDispatcher& dispatcher);
void IFFBeginReadForm(FWStream& stream, IFFDispatcher& dispatcher, uint32_t* size, uint32_t* formType);
void IFFEndReadForm(FWStream& stream, IFFDispatcher& dispatcher, uint32_t size);

void IFFSkipBlock(FWStream& stream, IFFDispatcher& dispatcher, uint32_t type, uint32_t size);  // has begun
void IFFPeekBlockHeader(FWStream& stream, uint32_t* type, uint32_t* size);

void IFFWriteVersion(FWStream& stream, IFFDispatcher& dispatcher, uint32_t version);
void IFFReadVersion(FWStream& stream, IFFDispatcher& dispatcher, uint32_t* version);
void IFFWriteSignature(FWStream& stream, IFFDispatcher& dispatcher, uint32_t signature);
void IFFReadSignature(FWStream& stream, IFFDispatcher& dispatcher, uint32_t* signature);

void IFFWriteString(FWStream& stream, IFFDispatcher& dispatcher, std::string_view text);
void IFFReadString(FWStream& stream, IFFDispatcher& dispatcher, FWString& text);
void IFFReadString(FWStream& stream, IFFDispatcher& dispatcher, std::string& text);
// At most so many characters, and a 0 behind them.
void IFFReadString(FWStream& stream, IFFDispatcher& dispatcher, char* buffer, int32_t most);

// A path, whose separators become those of this system.
void IFFWriteFileRef(FWStream& stream, IFFDispatcher& dispatcher, const FWFilePath& path);
void IFFReadFileRef(FWStream& stream, IFFDispatcher& dispatcher, FWFilePath* path);

// ---- Ids of persistent objects ----

void IFFWriteObjectID(FWStream& stream, IFFDispatcher& dispatcher, uint32_t id);
uint32_t IFFReadObjectID(FWStream& stream, IFFDispatcher& dispatcher);
constexpr int32_t IFFObjectIDBlockSize() { return 12; }

// Stands before the objects and tells which ids they have. It is filled in when they have been written.
void IFFBeginObjectRange(FWStream& stream, IFFDispatcher& dispatcher);
void IFFPatchObjectRange(FWStream& stream);

// Begins to load objects; answers how far their ids are moved.
int32_t IFFReadObjectRange(FWStream& stream, IFFDispatcher& dispatcher);
void IFFEndObjectLoad();

// ---- Points and matrices ----

void IFFWritePoint(FWStream& stream, IFFDispatcher& dispatcher, std::span<const float, 3> xyz);
void IFFReadPoint(FWStream& stream, IFFDispatcher& dispatcher, std::span<float, 3> xyz);
void IFFWritePointD(FWStream& stream, IFFDispatcher& dispatcher, std::span<const double, 3> xyz);
void IFFReadPointD(FWStream& stream, IFFDispatcher& dispatcher, std::span<double, 3> xyz);

// Counts are of points. When reading, the count tells how many there is room for, and then how many there
// are.
void IFFWritePoints(FWStream& stream, IFFDispatcher& dispatcher, const float* xyz, int32_t count);
void IFFReadPoints(FWStream& stream, IFFDispatcher& dispatcher, float* xyz, int32_t* count);
void IFFWritePointsD(FWStream& stream, IFFDispatcher& dispatcher, const double* xyz, int32_t count);
void IFFReadPointsD(FWStream& stream, IFFDispatcher& dispatcher, double* xyz, int32_t* count);
std::unique_ptr<float[]> IFFReadNewPoints(FWStream& stream, IFFDispatcher& dispatcher, int32_t* count);
std::unique_ptr<double[]> IFFReadNewPointsD(FWStream& stream, IFFDispatcher& dispatcher, int32_t* count);

void IFFWriteMatrix(FWStream& stream, IFFDispatcher& dispatcher, std::span<const float, 16> matrix);
void IFFReadMatrix(FWStream& stream, IFFDispatcher& dispatcher, std::span<float, 16> matrix);
void IFFWriteMatrixD(FWStream& stream, IFFDispatcher& dispatcher, std::span<const double, 16> matrix);
void IFFReadMatrixD(FWStream& stream, IFFDispatcher& dispatcher, std::span<double, 16> matrix);
