#include "tests/support/engine_run.h"

#include "pellix/host/curves/shader_curves.h"

namespace test_support {

EngineRun RunEngine(const TemporaryFolder& folder, std::string_view controlFile,
                    const std::function<void(InterfaceRec&)>& prepare) {
  const std::string path = folder.Write("job.pxq", controlFile);
  const std::string programPath = folder / "program";
  const auto record = std::make_shared<InterfaceRec>();
  record->controlFilePath = path.c_str();
  record->programPath = programPath.c_str();
  LendShaderCurves(*record);
  if (prepare) prepare(*record);

  EngineRun run;
  run.record = record;
  run.found = PellixMain(record.get()) != 0;
  run.deleted = !folder.Has("job.pxq");
  run.aborted = record->abort != 0;
  if (record->errorKind != 0) {
    run.error = record->errorModule ? std::string(FourCCToPString(record->errorModule).View()) : "0";
    run.error += " " + std::to_string(record->errorNumber);
    run.message = record->errorMessage.View();
  }
  return run;
}

}  // namespace test_support
