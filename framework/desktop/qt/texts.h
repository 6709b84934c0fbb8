#pragma once

#include <QString>
#include <string_view>

#include "common/text_encoding.h"

namespace desktop {

// For texts and paths to be shown.
inline QString ForQt(std::string_view text) {
  return QString::fromStdString(IsUtf8(text) ? std::string(text) : Utf8FromWindows1252(text));
}

}  // namespace desktop
