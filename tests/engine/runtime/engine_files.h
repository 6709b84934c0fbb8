#pragma once

#include <gtest/gtest.h>

#include <string>

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/heaps.h"
#include "tests/support/temporary_folder.h"

// An engine whose program lies in the folder "program" of a temporary folder.
class EngineFiles : public testing::Test {
 protected:
  EngineFiles() {
    engine::ResetErrorState();
    engine::InitHeaps(1 << 30);
    folder.Write("program/Pellix", "");
    engine::AnioSetEngineFolder((folder / "program/Pellix").c_str());
  }
  ~EngineFiles() override {
    engine::AnioResetFolders();
    engine::FreeAllHeaps();
    engine::ResetErrorState();
  }

  // The heaps free it.
  engine::FileSpec* Spec(const std::string& name) const {
    engine::FileSpec* file;
    engine::AnioSpecFromPath((folder / name).c_str(), &file);
    return file;
  }

  // The first error as "ANIO 9"; an empty text when there is none.
  static std::string Error() {
    if (!engine::errors.AbortFlag) return {};
    return std::string(FourCCToPString(engine::errors.moduleTag).View()) + ' ' +
           std::to_string(engine::errors.number);
  }

  test_support::TemporaryFolder folder;
};
