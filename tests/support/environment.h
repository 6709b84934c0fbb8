#pragma once

#include <cstdlib>
#include <optional>
#include <string>

namespace test_support {

// A variable of the environment, for as long as this lives. Without a value there is none.
class Variable {
 public:
  Variable(const char* name, const std::optional<std::string>& value) : name(name) {
    if (const char* const old = std::getenv(name)) before = old;
    Set(value);
  }
  ~Variable() { Set(before); }
  Variable(const Variable&) = delete;

 private:
  void Set(const std::optional<std::string>& value) const {
    value ? setenv(name, value->c_str(), 1) : unsetenv(name);
  }

  const char* const name;
  std::optional<std::string> before;
};

}  // namespace test_support
