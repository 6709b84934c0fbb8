#pragma once

// The one menu. Its commands work during a render too.
void InstallFileMenu();

bool IsPaused();
bool IsQuitRequested();
