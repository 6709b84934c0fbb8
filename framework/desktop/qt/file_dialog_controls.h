#pragma once

#include <QWidget>

#include "framework/desktop/file_question.h"

namespace desktop {

// The question's own controls, one in a row. It must outlive them.
QWidget* MakeControls(const FileQuestion& question);

}  // namespace desktop
