#pragma once

#include <gtest/gtest.h>

#include "common/four_char_code.h"
#include "engine/frame/frame_settings.h"
#include "engine/maps/pages/page_cache.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/shared_tables.h"
#include "tests/support/stored_bytes.h"
#include "tests/support/temporary_folder.h"

// An engine between two frames, and control files for what it reads next.
class FrameTest : public testing::Test {
 protected:
  FrameTest() {
    engine::ResetErrorState();
    engine::InitHeaps(256 << 20);
    engine::CacbInit();
    engine::BuildByteFractionTable();
    engine::run = {};
    engine::control = {};
    engine::RfrmFrameDefaults();
  }
  ~FrameTest() override {
    Close();
    engine::RfrmFrameDefaults();
    engine::run = {};
    engine::FreeAllHeaps();
    engine::ResetErrorState();
  }

  void Open(const test_support::StoredBytes& stream, const test_support::StoredBytes& pool = {}) {
    Close();
    const std::string path = folder.Write("frame.pxq", pool.bytes + stream.bytes);
    engine::AnioSpecFromPath(path.c_str(), &engine::control.file);
    engine::BfioOpenRead(engine::control.file);
    engine::control.poolSize = pool.bytes.size();
    engine::BfioSeek(engine::control.file, int64_t(pool.bytes.size()));
  }

  // The first error as "CTRL 31", with its message for a missing feature; an empty text when there is none.
  static std::string Error() {
    const engine::ErrorState& errors = engine::errors;
    if (!errors.AbortFlag) return {};
    if (errors.number == 99) return std::string(errors.message.View());
    return std::string(FourCCToPString(errors.moduleTag).View()) + " " + std::to_string(errors.number);
  }

  static bool AllRead() { return engine::BfioAtEnd(engine::control.file); }

  test_support::TemporaryFolder folder;

 private:
  static void Close() {
    if (engine::control.file) {
      engine::BfioCloseRead(engine::control.file);
      engine::AnioFreeFileSpec(engine::control.file);
    }
    engine::control = {};
  }
};
