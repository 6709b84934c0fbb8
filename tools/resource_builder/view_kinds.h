#pragma once

#include "framework/application/views/view.h"
#include "tools/resource_builder/view_words.h"

namespace resource_builder {

// Makes the view of a line that begins with the name of its class. The class must be registered; if it takes
// more than a place, view_kinds.cpp tells what. Null when the name is unknown.
std::unique_ptr<FWView> MakeView(const std::string& className, const FWRect& place, ViewWords& words);

}  // namespace resource_builder
