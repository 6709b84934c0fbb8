#pragma once

#include <QWidget>

#include "framework/desktop/native_side.h"

namespace desktop {

// Both return when the person has answered. The parent may be null.
std::vector<std::string> AskForFiles(const FileQuestion& question, QWidget* parent);
int32_t ShowAlert(const FWAlert& alert, QWidget* parent);

}  // namespace desktop
