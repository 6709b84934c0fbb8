#include "engine/runtime/error_state.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/runtime/file_spec.h"

namespace engine {
namespace {

constexpr uint32_t kTag = FourCC("ANIO");

class Errors : public testing::Test {
 protected:
  Errors() { ResetErrorState(); }
  ~Errors() override {
    SetHost(nullptr);
    ResetErrorState();
  }
};

TEST_F(Errors, ComposesTheMessageOfEachReport) {
  char name[] = "sky.tif";
  FileSpec file;
  file.displayName = name;
  const struct {
    void (*report)(const FileSpec*);
    ErrorKind kind;
    std::string message;
  } cases[] = {
      {[](const FileSpec*) { ReportInternalError(kTag, 18, -5); }, kInternalError,
       "An internal error has been detected.  Library: ANIO  Error ID: 18  Error value: -5"},
      {[](const FileSpec* f) { ReportOutOfMemory(kTag, 1, 5'000'000'000, f); }, kOutOfMemory,
       "This application ran out of memory.  Library: ANIO  Error ID: 1  Allocation size: 5000000000  File: "
       "sky.tif"},
      {[](const FileSpec* f) { ReportSystemError(kTag, 2, 13, f); }, kSystemError,
       "A system API function has returned an unexpected error number.  Library: ANIO  Error ID: 2  Error "
       "number: 13  File: sky.tif"},
      {[](const FileSpec* f) { ReportPluginError(kTag, 3, 7, TempPString("bad ring"), f); }, kPluginError,
       "A plug-in or shader error has been detected.  Library: ANIO  Error ID: 3  Error number: 7  Error "
       "description: bad ring  Plug-in: sky.tif"},
      {[](const FileSpec* f) { ReportMessage(0, 0, TempPString("Cannot read "), f); }, kInternalError,
       "Cannot read sky.tif"},
      {[](const FileSpec*) { ReportMessage(0, 0, TempPString("Not now.")); }, kInternalError, "Not now."},
      {[](const FileSpec*) { ReportOutOfMemory(0, 12, 1000); }, kOutOfMemory,
       "A map file was too large to be read into memory.  Converting the file to Norvale format will use "
       "less memory.  Error ID: 12  Allocation size: 1000"},
      {[](const FileSpec*) { ReportInternalError(0, 16, 0); }, kInternalError,
       "An unknown internal error has been reported.  Error ID: 16  Error value: 0"},
  };
  for (const auto& test : cases) {
    ResetErrorState();
    test.report(&file);
    EXPECT_EQ(errors.message.View(), test.message);
    EXPECT_EQ(errors.kind, test.kind);
    EXPECT_TRUE(errors.AbortFlag);
  }
}

TEST_F(Errors, KeepsTheFirstOne) {
  ReportInternalError(kTag, 1, 0);
  ReportSystemError(FourCC("BFIO"), 2, 0);
  EXPECT_EQ(errors.moduleTag, kTag);
  EXPECT_EQ(errors.number, 1);
  EXPECT_EQ(errors.kind, kInternalError);
}

TEST_F(Errors, StopsWithoutATraceWhileQuiet) {
  errors.QuietFlag = true;
  ReportInternalError(kTag, 1, 0);
  EXPECT_TRUE(errors.AbortFlag);
  EXPECT_EQ(errors.message.length, 0);
  EXPECT_EQ(errors.number, 0);
}

TEST_F(Errors, GiveTheHostItsTurnOnlyWhenDue) {
  static InterfaceRec record;
  static int turns;
  turns = 0;
  record.callbackDue = 0;
  record.progressCallback = [] {
    record.callbackDue = 0;
    record.abort = ++turns == 2;
  };
  SetHost(&record);
  EXPECT_TRUE(CheckHostCallback());
  EXPECT_EQ(turns, 0);
  record.callbackDue = 1;
  EXPECT_TRUE(CheckHostCallback());
  EXPECT_EQ(turns, 1);
  record.callbackDue = 1;
  EXPECT_FALSE(CheckHostCallback());
  record.callbackDue = 1;
  EXPECT_FALSE(CheckHostCallback());
  EXPECT_EQ(turns, 2);
  EXPECT_EQ(errors.number, 0);
}

}  // namespace
}  // namespace engine
