#pragma once

#include <cstdint>
#include <string>

#include "zavuv/path.h"

class FolderJob;

enum class RenderOutcome : uint8_t { done, aborted, notOpened, failed };

// One run of the engine, on this thread. The file of the program folder is a job, and has ended as such
// afterwards: if it is the slave's, that hears how it goes, and may stop it. The message says what went
// wrong; it is empty for a render that is done or aborted.
RenderOutcome RenderControlFile(const Zavuv::FS_Path& path, FolderJob* job, std::string& message);

bool IsSlaveStoppingJob();  // for any thread

// The engine calls the first one about once a second; all that happens in the program during a render happens
// in there. It never calls the second one.
void RenderProgressCallback();
int32_t RenderAuxCallback();
