#pragma once

#include <cstdint>
#include <string>

#include "framework/desktop/message.h"

class FWWindow;

// What the whole application has of the desktop: its frame, its name and its resource file.
class Win32AppState {
 public:
  bool HasFrame() const { return hasFrame; }
  void SetHasFrame(bool flag) { hasFrame = flag; }
  int16_t GetResourceFile() const { return resourceFile; }
  void SetResourceFile(int16_t file) { resourceFile = file; }
  const std::string& GetAppName() const { return appName; }
  void SetAppName(const std::string& name) { appName = name; }
  bool GetStartMaximized() const { return startMaximized; }
  void SetStartMaximized(bool flag) { startMaximized = flag; }

  // The frame's inside takes the place and the size of the window, and is shown.
  void FitFrameToWindow(FWWindow* window);

 private:
  int16_t resourceFile = -1;  // none is open
  bool hasFrame = false;
  bool startMaximized = false;
  std::string appName = "Framework Application";
};
Win32AppState& GetWin32AppState();

std::string GetProgramIcon();  // the PNG file in the resource file; empty when there is none

// To the front and shown. Ordinary windows stay below dialogs and popups.
void BringWindowToFront(desktop::WindowID window);
