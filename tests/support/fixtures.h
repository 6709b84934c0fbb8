#pragma once

#include <string>

// Pictures and movies that other programs have written.
namespace test_support {

std::string FixturePath(const std::string& name);
std::string FixtureBytes(const std::string& name);

}  // namespace test_support
