#pragma once

#include <string>

#include "tools/resource_builder/listing.h"

namespace resource_builder {

// The bytes of a resource, made as its type asks for. Throws SourceError.
std::string MakeBytes(const ResourceSource& source);

// A list of texts, one a line:
//
//   STR# 128 Errors
//     "The disk is full."
std::string MakeStringList(const ResourceSource& source);

// A menu, one item a line. A line of its own, "-", is a separator. An item without a command
// number gets the menu's number * 65536 + its position. The key goes with Ctrl.
//
//   FMNU 128 File
//     "Open..."      key O  icon 300
//     "Save as..."   key S  shift  command 12
//     -
//     "Recent"       menu 129
std::string MakeMenu(const ResourceSource& source);

// A picture from a PNG file, or as rows of characters with a colour for each: RRGGBB, AARRGGBB or "clear".
// What is not clear is drawn opaque by most that shows pictures.
//
//   argb 300 Arrow
//     . = clear
//     x = 000000
//     xxx
//     .x.
std::string MakePicture(const ResourceSource& source);

// The same without clear pixels, as a recorded drawing ('PICT') that other programs read too.
std::string MakeDrawing(const ResourceSource& source);

// A cursor of 16 x 16 such characters, with the column and row that point.
//
//   crsr 10001 Open hand
//     hot spot = 8 8
//     ...
std::string MakeCursor(const ResourceSource& source);

// The views of a window. A line has the class of a view, its number if it has one, its place (left, top,
// right, bottom, in the content of the window), and what the class itself takes; see view_kinds.cpp. Views
// that lie in others are indented below them. Every line can also have: disabled, default, cancel (for the
// buttons that Return and Escape press), tab (the Tab key comes here), name "..." and origin H V (for the
// views inside).
//
//   WINT 1000 Memory
//     size = 260 90
//     StaticText 3  at 10 12 140 26  "Memory in MB:"
//     OKButton 1    at 170 50 250 74
std::string MakeLayout(const ResourceSource& source);

}  // namespace resource_builder
