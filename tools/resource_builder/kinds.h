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

// A cursor of 16 x 16 such characters, with the column and row that point.
//
//   crsr 10001 Open hand
//     hot spot = 8 8
//     ...
std::string MakeCursor(const ResourceSource& source);

}  // namespace resource_builder
