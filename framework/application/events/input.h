#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "framework/desktop/native_side.h"
#include "framework/foundation/pictures/geometry.h"
#include "framework/foundation/pictures/screens.h"

// Mouse, keyboard, cursors and the screen, as they are now. Points are in the frame, in units of the
// framework: pixels divided by the display scale.

void FWDelay(int32_t ticks);
int32_t FWGetDoubleClickTicks();
int32_t FWGetCaretBlinkTicks();

uint16_t FWGetModifiers();  // bits of FWEvent
uint16_t FWModifiersOf(const std::vector<int32_t>& keysDown);
int32_t ConvertMacModifiers(uint16_t modifiers);  // to what plug-ins get
bool FWIsKeyPressed(int32_t virtualKey);          // F1 also while the right button is down
bool FWIsKeyToggled(int32_t virtualKey);
int32_t FWCharToVirtualKey(int32_t character);
bool FWButtonDown();  // either one
bool FWStillDown();   // the same, for loops, in which it waits a little each time
FWPoint FWGetMouse();
void FWSetMouse(const FWPoint& point);

// Between units and pixels. Both ways cut to whole numbers, but for the last one, which rounds.
desktop::Point FWScalePoint(const FWPoint& point);
desktop::Rect FWScaleRect(const FWRect& rect);
FWPoint FWPointInFrame(const desktop::Point& pixel);
FWPoint FWDeviceToLocal(const desktop::Point& pixel, int32_t originH, int32_t originV);  // origin in units

FWRect FWGetMainScreenBounds();  // the inside of the frame

enum FWCursorKind : int32_t { kFWArrowCursor, kFWWaitCursor, kFWTextCursor };
void FWSetCursor(int32_t kind);
using FWCursorHandle = desktop::CursorPicture*;
void FWSetCursorHandle(FWCursorHandle cursor);
FWCursorHandle FWLoadColorCursor(int32_t id);  // from a 'crsr' resource; null without a sound one
void FWDestroyCursor(FWCursorHandle cursor);
enum FWColorCursor : int32_t { kFWHelpCursor = 1000, kFWOpenHand = 10001, kFWClosedHand = 10002 };
void FWSetColorCursor(int32_t id);  // loads it the first time; nothing happens without a sound one
void FWHideCursor();
void FWShowCursor();  // as often as it was hidden
void FWBeep();
FWColor FWGetTextColor();

// What a key is for, by its number alone.
bool IsModifierVirtualKey(int32_t virtualKey);
bool IsOemVirtualKey(int32_t virtualKey);  // punctuation, and what else is not the same on all keyboards
bool IsDigitVirtualKey(int32_t virtualKey);
bool IsFunctionVirtualKey(int32_t virtualKey);  // F1 to F12
