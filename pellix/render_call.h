#pragma once

#include <cstdint>
#include <string>

#include "zavuv/path.h"

class SlaveLinkBlock;

enum class RenderOutcome : uint8_t { done, aborted, notOpened, failed };

// One run of the engine, on this thread. A link is told how it goes, and may stop it. The message says what
// went wrong; it is empty for a render that is done or aborted.
RenderOutcome RenderControlFile(const Zavuv::FS_Path& path, SlaveLinkBlock* link, std::string& message);

// How the slave's job has ended. The next one may come at once, so the files of this one are gone by then.
void EndSlaveJob(SlaveLinkBlock& link, RenderOutcome outcome);

// The engine calls the first one about once a second; all that happens in the program during a render happens
// in there. It never calls the second one.
void RenderProgressCallback();
int32_t RenderAuxCallback();
