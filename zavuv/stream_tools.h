#pragma once

#include "zavuv/stream.h"

namespace Zavuv {

void Strm_CopyBytes(Strm_Stream& source, Strm_Stream& destination, uint64_t count);
void Strm_CopyStream(Strm_Stream& source, Strm_Stream& destination);  // from its start to the start
void Strm_MoveBytes(Strm_Stream& stream, uint64_t from, uint64_t to, uint64_t count);  // they may overlap
void Strm_Skip(Strm_Stream& stream, uint64_t count);
bool Strm_AtEnd(Strm_Stream& stream);

}  // namespace Zavuv
