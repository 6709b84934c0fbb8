#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "zavuv/path.h"
#include "zavuv/stream.h"

// What a job's folder says about the job. The stored form is big-endian: "TARVTEMP", a 32-bit version, the
// name behind its 16-bit length, and the other fields in their order below. What belongs to the output is
// there only when a byte in front of it is 1.

ZAVUV_EXCEPTION(Jf_FormatErrorX, Zavuv::Env_ExceptionX);  // it is none, or can't be written as one

struct JobTicket {
  std::string name;     // the job's base name
  uint32_t number = 0;  // the creator's own, as the factor is
  float factor = 1;

  // Where the pictures go in the end, of type 'MooV' for a movie, which alone has settings. Without an output
  // nothing that follows is stored.
  std::optional<Zavuv::FS_Path> output = {};
  std::array<uint32_t, 10> movieSettings = {};
  bool numberExtraOutputs = false;  // "pass.tga" of frame 12 becomes "pass_12.tga"
};

void Jf_WriteTicket(Zavuv::Strm_Stream& stream, const JobTicket& ticket);
JobTicket Jf_ReadTicket(Zavuv::Strm_Stream& stream);

// They begin a job, whose control files come next, and fail when one of that name is being put together. The
// type of the output is theirs.
void Jf_CreateTempTicket(JobTicket ticket);  // for pictures
void Jf_CreateTempMovieTicket(JobTicket ticket);

// ---- Of a job that has started ----

// Its ticket, with an output in any case: without one of its own, the base name in the job's "Output".
JobTicket Jf_GetJobOutput(std::string_view job);
bool Jf_GetNumberExtraOutputs(std::string_view job);
