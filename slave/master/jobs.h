#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "zavuv/path.h"

// The life of a job: a ticket begins it (job_ticket.h), its control files are written, then it is committed.
// What the file system refuses is thrown, but for the deletion of what has started.

// Starts the job that was put together under this base name, with an empty output folder. Answers its name
// from now on. Of one base name a job can start each second.
std::string Jf_CommitTempJob(std::string_view name);

void Jf_DeleteTempJob(std::string_view name);  // where there is one

// With all its pictures. What can't be deleted stays, and another call tries it again.
void Jf_DeleteJob(std::string_view job);

std::vector<std::string> Jf_ListJobs();                                              // that have started
void Jf_ListExtraOutputs(std::string_view job, std::vector<Zavuv::FS_Path>& files);  // adds them
