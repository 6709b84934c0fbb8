#pragma once

#include <cstdint>

struct FWScreenInfo;

struct FWAlert {
  enum Icon : int32_t { kCaution = 140, kAssertion = 141 };
  const char* text = "";
  Icon icon = kCaution;
  const char* button = "OK";
  const char* title = "";  // that of the program, when it is empty
};

// What the foundation asks of the desktop it runs on. The application layer puts its own functions here; as
// they stand they serve a program without windows.
struct FWDesktopHooks {
  // Not zero when the person pressed the button. The first prints to standard error and answers 0.
  int32_t (*showAlert)(const FWAlert& alert);
  bool (*isKeyPressed)(int32_t virtualKey);
  int32_t (*charToVirtualKey)(int32_t character);
  const FWScreenInfo* (*mainScreen)();  // the first of the list
  void (*beforeSystemDialog)();
  double (*runningMilliseconds)();  // since the start of the program, on a steady clock
};
extern FWDesktopHooks fwDesktop;
