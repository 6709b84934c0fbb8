#pragma once

#include "framework/desktop/message.h"
#include "framework/foundation/pictures/geometry.h"

class FWDrawContext;
class FWEventHandler;
class FWWindow;

bool IsFrameworkWindow(desktop::WindowID window);
FWWindow* FindWindowOfKind(int32_t kind);       // the first shown one from the front; null when there is none
FWWindow* FindLastWindowOfKind(int32_t kind);   // the last of those right behind it
FWWindow* PickWindow(FWEventHandler* handler);  // waits for a click on one; null after a key
void DragOutline(FWRect* rect, const FWPoint& start);  // moves it with the mouse until the button is up
void DrawWindowMap(FWDrawContext& context);            // the windows on the screen, in small
