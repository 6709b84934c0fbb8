#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "framework/desktop/geometry.h"

namespace desktop {

// A window of the tree, by a number that is never used twice.
using WindowID = int32_t;
constexpr WindowID kFrame = 0;  // the one window of the native side, in which all others lie

enum class MouseButton : uint8_t { none, left, right };

// Keys have the numbers that key equivalents and plug-ins know them by. Letters and digits are their own
// capital characters.
namespace keys {
constexpr int32_t kCancel = 3, kBackspace = 8, kTab = 9, kClear = 12, kReturn = 13, kShift = 16,
                  kControl = 17, kAlt = 18, kCapsLock = 20, kEscape = 27, kSpace = 32, kPageUp = 33,
                  kPageDown = 34, kEnd = 35, kHome = 36, kLeft = 37, kUp = 38, kRight = 39, kDown = 40,
                  kInsert = 45, kDelete = 46, kNumpad0 = 96, kMultiply = 106, kAdd = 107, kSubtract = 109,
                  kDecimal = 110, kDivide = 111, kF1 = 112, kNumLock = 144, kSemicolon = 186, kPlus = 187,
                  kComma = 188, kMinus = 189, kPeriod = 190, kSlash = 191, kBackquote = 192,
                  kLeftBracket = 219, kBackslash = 220, kRightBracket = 221, kQuote = 222;
}

// All that can reach the program, one at a time.
struct Message {
  enum class Kind : uint8_t {
    none,
    mouseDown,
    mouseUp,
    mouseMoved,
    keyDown,
    keyUp,
    composedText,  // from an input method
    filesDropped,
    repaint,
    closeFrame,  // a person asks for it; nothing closes by itself
    frameResized,
    sentToBack,  // another program comes to the front
    broughtToFront,
    menuCommand,
    timer,
    wake,
    quit,
  };
  Kind kind = Kind::none;
  WindowID window = kFrame;  // under the mouse; keys go to the frame, and the program knows to whom of it
  Point inWindow = {};       // counted from its inside
  Point inFrame = {};
  MouseButton button = MouseButton::none;
  bool isDoubleClick = false;
  bool isRepeated = false;  // by a key that is held
  int32_t key = 0;
  std::vector<int32_t> keysDown = {};   // as it came in, which can be long ago
  int32_t number = 0;                   // of the timer or the menu command
  std::string text = {};                // what the key types, in its layout and with the keys that are held
  std::vector<std::string> files = {};  // paths
};

}  // namespace desktop
