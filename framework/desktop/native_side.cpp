#include "framework/desktop/native_side.h"

#include <chrono>
#include <thread>

#include "platform/system.h"

namespace desktop {

double NativeSide::Milliseconds() const { return platform::RunningSeconds() * 1000; }

void NativeSide::Sleep(int32_t milliseconds) {
  std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

// The American layout, which serves where nobody knows a better one.
int32_t NativeSide::KeyOfCharacter(char32_t character) const {
  if (character >= U'a' && character <= U'z') return int32_t(character - U'a' + U'A');
  if ((character >= U'A' && character <= U'Z') || (character >= U'0' && character <= U'9')) {
    return int32_t(character);
  }
  switch (character) {
    case U'\b':
    case U'\t':
    case U'\r':
    case U'\x1B':
    case U' ':
      return int32_t(character);
    case U'\n':
      return keys::kReturn;
    case U'\x7F':
      return keys::kDelete;
    case U';':
    case U':':
      return keys::kSemicolon;
    case U'=':
    case U'+':
      return keys::kPlus;
    case U',':
    case U'<':
      return keys::kComma;
    case U'-':
    case U'_':
      return keys::kMinus;
    case U'.':
    case U'>':
      return keys::kPeriod;
    case U'/':
    case U'?':
      return keys::kSlash;
    case U'`':
    case U'~':
      return keys::kBackquote;
    case U'[':
    case U'{':
      return keys::kLeftBracket;
    case U'\\':
    case U'|':
      return keys::kBackslash;
    case U']':
    case U'}':
      return keys::kRightBracket;
    case U'\'':
    case U'"':
      return keys::kQuote;
    default:
      return 0;
  }
}

}  // namespace desktop
