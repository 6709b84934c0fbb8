#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "common/interface_record.h"
#include "tests/support/temporary_folder.h"

namespace test_support {

// What a host finds in its record when a run is over.
struct EngineRun {
  bool found = false;    // there was a control file
  bool deleted = false;  // as the engine does with one that is done
  bool aborted = false;
  std::string error;  // module tag and number, such as "CTRL 41" or "0 1"; empty for a clean run
  std::string message;
  std::shared_ptr<InterfaceRec> record = {};  // for alarms of the host that come late
};

// Renders the control file as "job.pxq" in the folder, which is the program folder too. The host may change
// its record before the run.
EngineRun RunEngine(const TemporaryFolder& folder, std::string_view controlFile,
                    const std::function<void(InterfaceRec&)>& prepare = {});

}  // namespace test_support
