#pragma once

#include "slave/protocol/rcp_messages.h"
#include "zavuv/path.h"

// Where the files of a master's job lie: below the program folder, in a folder for the master's address and
// one in there for the job's name. A job without a name has the first one for itself.
Zavuv::FS_Path RCP_GetJobFolder(const RCP_Holder& holder);  // made when it is missing

void MakeFolderInJob(const Zavuv::FS_Path& folder);  // in the place of a file, if there is one
