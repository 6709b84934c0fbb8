#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "pellix/link/comm.h"
#include "zavuv/path.h"

// The two files of the program folder through which the slave hands its jobs to Pellix. "Pellix.pxq" alone is
// a person's own. Beside that of a job stands "Pellix.job", a text with nothing but the absolute path of the
// folder that the job must not leave. So the slave writes "Pellix.job" first, and Pellix deletes it last.
//
// A person may put a file in the place of a job's at any time, and a crash leaves both files of a job. So
// these bear a date that no other file has.

constexpr std::string_view GetControlFileName() { return "Pellix.pxq"; }
Zavuv::FS_Path GetControlFilePath();
bool ControlFileExists();
Zavuv::FS_Path GetJobFilePath();

ZAVUV_EXCEPTION(Rs_JobFileX, Rs_ExceptionX);  // it names no folder

// The slave's side. Each throws an FS_Exception, and leaves what was there.
void WriteJobFile(const Zavuv::FS_Path& jobFolder);
void MoveJobToItsPlace(const Zavuv::FS_Path& controlFile);

bool HasJobFile();
bool IsControlFileOfJob();                 // also when that is not certain; false when there is none
std::optional<std::string> ReadJobFile();  // nothing when there is none; throws Rs_JobFileX
void DeleteJob();                          // both files; leaves a person's own
