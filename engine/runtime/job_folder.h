#pragma once

#include <string>

namespace engine {

// The folder that a job from the network must not leave.
class JobFolder {
 public:
  bool Set(const char* folder);  // false when there is none

  explicit operator bool() const { return !path.empty(); }
  const std::string& Path() const {
    return path;
  }  // without links on the way, and with a separator at its end

  // Whether a path leads to the folder or below, by way of links too. Its file may be still to come.
  bool Holds(const std::string& other) const;

 private:
  std::string path;
};

}  // namespace engine
