#include "framework/application/drawing/platform_dc.h"

#include "framework/application/windows/window.h"

CWin32DCStuff::CWin32DCStuff(FWWindow* window) : window(window->GetHWND()) {}

CWin32DCStuff::CWin32DCStuff(ImageBuffer* image) : image(image) {}

CWin32DCStuff::CWin32DCStuff(desktop::WindowID bareWindow) : window(bareWindow) {}
