#pragma once

#include <vector>

#include "common/file_references.h"
#include "zavuv/path.h"
#include "zavuv/stream.h"

// The files that a job's control file names. A master writes where they lie on his machine.
class JobFileList {
 public:
  explicit JobFileList(Zavuv::Strm_Stream& controlFile);  // throws RCP_ExceptionX when it is damaged

  // Turns the paths to where the files lie here: in the job's folder, libraries in this program's. Throws
  // RCP_BadFileNameX.
  void Localize(const Zavuv::FS_Path& jobFolder);

  void Write(Zavuv::Strm_Stream& controlFile) const;

 private:
  std::vector<FileReference> files;
};
