#pragma once

#include <cstddef>
#include <cstdint>

#include "common/pstring.h"

// What Pellix and the network slave of one machine know of each other. It lies in shared memory and begins as
// zeros; a flag is set when it is not 0.
struct SlaveLinkRec {
  static constexpr uint8_t kVersion = 4;

  uint8_t slaveVersion;
  uint8_t slaveAttached;
  uint8_t abortRequest;  // by the slave

  uint8_t rendererVersion;
  uint8_t rendererAttached;
  PString statusText;  // the step that is being rendered

  // A render ends as one of three: aborted, with an error that has a message, or done.
  uint8_t userAborted;
  int32_t errorNumber;
  uint32_t errorModule;
  int32_t errorKind;
  PString errorMessage;

  uint8_t renderRequest;  // by the slave; Pellix clears it as it takes the job
  uint8_t renderDone;
};
static_assert(offsetof(SlaveLinkRec, statusText) == 5 && offsetof(SlaveLinkRec, userAborted) == 261 &&
              offsetof(SlaveLinkRec, errorNumber) == 264 && offsetof(SlaveLinkRec, errorMessage) == 276 &&
              offsetof(SlaveLinkRec, renderRequest) == 532 && sizeof(SlaveLinkRec) == 536);
