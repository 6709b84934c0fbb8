#pragma once

// Everything that the engine keeps lives as long as a run or a frame. One table says what begins and ends
// with each: a state that is missing there shows up as a wrong second picture.
namespace engine {

void BeginRunStates();  // keeps the user's settings
void EndRunStates();    // frees all memory

void BeginFrameStates();
void RfrmCleanupFrame();  // ends them

}  // namespace engine
