#pragma once

#include <cstdint>
#include <memory>

#include "engine/runtime/run_state.h"

// Takes the effect data of a run, line by line, for a video switcher.
namespace engine {

// One line, a value for each pixel. What the effect does not have is null.
struct EffectLine {
  const uint8_t* keyA = nullptr;
  const uint8_t* keyB = nullptr;
  const uint8_t* masks[3] = {};  // of the live pictures, by their source; also three bytes, as in the fill
  const uint8_t* unused = nullptr;
  const uint8_t* fill = nullptr;  // blue, green and red
  const double* u[3] = {};        // the point of the live picture that shows
  const double* v[3] = {};
};
static_assert(sizeof(EffectLine) == 13 * sizeof(void*));

class EffectSink {
 public:
  virtual ~EffectSink() = default;
  virtual bool Begin(const EFXSettingsRec& settings) = 0;  // whether it is ready
  virtual bool WriteLine(const EffectLine& line) = 0;
  virtual void Finish() = 0;
  virtual void Abort() = 0;
};

// Whoever drives a switcher sets this.
using EffectSinkMaker = std::unique_ptr<EffectSink>();
inline EffectSinkMaker* makeEffectSink = nullptr;

bool EFXSinkBegin(const EFXSettingsRec& settings);
bool EFXSinkWriteLine(const EffectLine& line);
void EFXSinkFinish();
void EFXSinkAbort();

}  // namespace engine
