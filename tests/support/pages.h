#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace test_support {

std::string SourceFolder();  // the root of the tree

// What a page of the tree shows in this language, as a reader would copy it.
std::vector<std::string> ExamplesIn(std::string_view page, std::string_view language);

}  // namespace test_support
