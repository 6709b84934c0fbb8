#pragma once

#include <cstdint>

// The host's statistics: information texts, frame counters and the outline of the preview.
namespace engine {

struct FileSpec;

enum StatusEvent {
  kStatusReset = 1,
  kStatusRenderingMap = 2,
  kStatusSettings = 3,
  kStatusPreviewFrame = 4,
  kStatusFrameTimes = 5,
  kStatusScene = 6,
};
void PostStatusEvent(StatusEvent event);

void StatusWriteLine(int slot);

// To be told before the file is made, and again once it is: it may lie elsewhere than it was asked for.
void StatusOpenOutput(const FileSpec* file);

// Where the picture lies in the preview.
struct PreviewFrame {
  int32_t top = 0, left = 0, bottom = 0, right = 0, width = 0, height = 0;
  bool operator==(const PreviewFrame&) const = default;
};
const PreviewFrame& StatusPreviewFrame();

void StatusFrameCountersInit();
void StatusFrameCountersRange();
void StatusFrameCountersCurrent();

}  // namespace engine
