#pragma once

#include <cstdint>

class SlaveLinkBlock;

// Ends the program when it has had nothing to render for a while.

constexpr int32_t kNeverQuit = -1;

// Milliseconds, counted from now too. With a slave to serve, the program stays while that asks for a render.
void SetQuitDelay(int32_t delay, const SlaveLinkBlock* servedSlave = nullptr);

void ArmQuitTimer();  // the delay begins again
void CancelQuitTimer();
void DeleteQuitTimer();
