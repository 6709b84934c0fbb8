#pragma once

#include <string>
#include <vector>

#include "framework/foundation/text/desktop_hooks.h"

namespace test_support {

// Takes the place of the person who is told that something is wrong, and goes on.
class RecordedAlerts {
 public:
  RecordedAlerts() {
    texts.clear();
    fwDesktop.showAlert = [](const FWAlert& alert) {
      texts.push_back(alert.text);
      return 0;
    };
  }
  ~RecordedAlerts() { fwDesktop = before; }
  RecordedAlerts(const RecordedAlerts&) = delete;

  size_t Count() const { return texts.size(); }
  const std::string& Last() const { return texts.back(); }

  // Whether the last one is of the check at this place.
  bool LastIsFrom(const char* file, int line) const {
    const std::string place = "in " + std::string(file) + " on line " + std::to_string(line) + ".";
    return !texts.empty() && texts.back().find(place) != std::string::npos;
  }

 private:
  const FWDesktopHooks before = fwDesktop;
  inline static std::vector<std::string> texts;
};

}  // namespace test_support
