#pragma once

#include <atomic>
#include <cstdint>

#include "common/pstring.h"

struct InterfaceColor {
  uint16_t red = 0, green = 0, blue = 0;  // the high byte counts
};

struct InterfaceRect {
  int32_t left = 0, top = 0, right = 0, bottom = 0;
};

// The one record through which a host program and the engine talk while a control file is rendered. The host
// owns it and lends it to PellixMain for the length of a call. Whoever writes a value sets its change flag
// behind it; the host clears the flag once it has shown the value.
struct InterfaceRec {
  static constexpr uint32_t kVersion = 1;
  static constexpr int kInfoSlots = 57;  // numbered from 1

  uint32_t version = kVersion;

  enum ProgressChange : uint32_t {
    kBarsChanged = 1,
    kTitleChanged = 2,
    kItemChanged = 4,
    kNumber1Changed = 8,
    kNumber2Changed = 16,
    kNumber3Changed = 32,
  };
  uint32_t progressChanges = 0;
  PString progressTitle;
  PString progressItem;
  int32_t progressNumber[3] = {};
  float barFraction[4] = {};  // the progress box: finished band, current band, and the part done inside it
  InterfaceColor barColor[4];

  enum FrameChange : uint32_t {
    kCurrentFrameChanged = 1,
    kFirstFrameChanged = 2,
    kLastFrameChanged = 4,
    kFrameStepChanged = 8,
  };
  static constexpr int32_t kLastFrameUnknown = INT32_MIN;
  uint32_t frameChanges = 0;
  int32_t currentFrame = 0;
  int32_t firstFrame = 0;
  int32_t lastFrame = 0;
  int32_t frameStep = 0;

  uint32_t infoChanged[kInfoSlots + 1] = {};  // entry 0: any text changed
  PString infoText[kInfoSlots];               // text i at i - 1
  // Where the file lies that is written, or was written last.
  static constexpr int kOutputFolder = 42, kOutputName = 44;

  // Preview image: 32 bits a pixel, bytes blue, green, red, alpha, the top row first.
  InterfaceRect previewBounds;
  InterfaceRect previewChanged;
  uint8_t* previewPixels = nullptr;
  int32_t previewRowBytes = 0;

  int32_t headerFlagA = 1;  // the engine sets them to 1 for bits 30 and 31 of the control file's flags
  int32_t headerFlagB = 1;
  int32_t showTemporaryRenders = 0;

  // Shared with the host's timer thread, which raises the last two once a second.
  std::atomic<int32_t> abort = 0;        // non-zero asks the engine to stop; the host clears it before a run
  std::atomic<int32_t> callbackDue = 1;  // cleared by the progress callback
  std::atomic<int32_t> redrawTick = 1;   // cleared by the engine once it has refreshed the display

  const char* controlFilePath = nullptr;  // null or empty: "Pellix.pxq" beside the program
  const char* programPath = nullptr;      // its folder is the engine folder
  void (*progressCallback)() = nullptr;
  int32_t (*secondCallback)() = nullptr;  // kept for hosts; the engine never calls it

  // Gradients and graphs among the parameters of shaders, which evaluate them with functions of the host.
  // What the engine has had read, it has freed by the end of the run. Null: a shader that has some stops the
  // run.
  enum CurveKind : uint32_t { kGraph = 2, kGradient = 3 };
  uint32_t (*readCurve)(uint32_t kind, const uint8_t* data, uint32_t size) noexcept = nullptr;  // 0: damaged
  void (*freeCurve)(uint32_t kind, uint32_t handle) noexcept = nullptr;

  // The first error of a run that stopped on one. The host clears them before a run.
  int32_t errorNumber = 0;
  uint32_t errorModule = 0;
  int32_t errorKind = 0;
  PString errorMessage;

  uint64_t memoryBudget = 0;  // bytes, 0: the engine chooses

  // Null for a person's own control file. For a job from a network master: the absolute path of the job's
  // folder, the only place where paths that come from inside the file may lead. Temporary files go into its
  // folder "Temp"; plug-ins come from "Zq Sockets" and "Zq Shaders" beside the program alone.
  const char* jobFolder = nullptr;
};

// The engine's only entry. Runs one control file on the caller's thread; 1 when the file was found, else 0.
// Throws, with everything cleaned up, when a plug-in, a shader or the callback has thrown.
extern "C" __attribute__((visibility("default"))) int32_t PellixMain(InterfaceRec* record);
