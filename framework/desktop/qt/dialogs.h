#pragma once

#include <QDialog>

#include "framework/desktop/native_side.h"

namespace desktop {

// Both return when the person has answered. The parent may be null.
std::vector<std::string> AskForFiles(const FileQuestion& question, QWidget* parent);
int32_t ShowAlert(const FWAlert& alert, QWidget* parent);

void KeepOnScreen(QWidget& window);  // with its border; cut where there is no room

// Over the given place, but on the screen.
void ShowCentred(QDialog& dialog, const QRect& around);

}  // namespace desktop
