#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "common/interface_record.h"
#include "framework/desktop/scripted_side.h"
#include "pellix/application.h"
#include "tests/pellix/program_folder.h"

// Pellix with a person and an engine that do what the test says.
class ScriptedPellix : public testing::Test {
 public:
  int32_t RunEngine(InterfaceRec& record);

 protected:
  ScriptedPellix();
  ~ScriptedPellix() override;

  // The program from start to end. A person whose steps have run out quits; answers whether that was needed.
  bool Run();

  // Makes a control file for which the engine does this, and answers its path.
  using Job = std::function<void(InterfaceRec&)>;
  std::string AddJob(
      const std::string& name, Job job = [](InterfaceRec&) {});
  static void Fail(InterfaceRec& record);

  // Within a job: the person takes some steps, and the engine calls back.
  void CallBackAfter(int32_t steps);

  desktop::ScriptedSide& Drop(std::vector<std::string> paths) { return person.DropFiles({100, 100}, paths); }
  static std::string ShownMessage();  // of the dialog in front; empty without one

  const ProgramFolder folder;
  desktop::ScriptedSide& person;
  std::vector<std::string> rendered;  // the names of the jobs that the engine has begun
  int exitStatus = -1;

 private:
  std::map<std::string, Job> jobs;  // by their paths
  bool isRendering = false;
};
