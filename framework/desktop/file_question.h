#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "framework/foundation/pictures/image_buffer.h"

namespace desktop {

struct FileQuestion {
  bool isSave = false;  // asks before it answers a file that exists
  bool takesSeveral = false;
  bool isOverFrame = false;                        // else in the middle of the screen
  std::string title = {}, name = {}, folder = {};  // empty: the native side's own
  std::string okText = {}, cancelText = {};        // likewise
  std::string defaultExtension = {};               // without a dot, for a new name that has none
  std::vector<std::string> onlyExtensions = {};    // if any: a new name with another gets the default one too
  struct Filter {
    std::string name, pattern;  // "Pictures", "*.png;*.jpg"
  };
  std::vector<Filter> filters = {};

  // The program's own, in rows below those of the dialog.
  struct Control {
    enum class Kind : uint8_t { checkBox, dropDownList, picture, text, radioButton, editField };
    Kind kind = Kind::checkBox;
    std::string text = {};                  // stands before a list or a field
    std::vector<std::string> choices = {};  // of a list
    int32_t value = 0;                      // 1 when it is on; in a list the index of the choice
    std::string typed = {};                 // in a field
    const ImageBuffer* picture = nullptr;
    int32_t group = -1;  // one radio button of each is on
  };
  std::vector<Control> controls = {};

  // What happens while the dialog is open. Each may be empty.
  std::function<void(size_t index, int32_t value, const std::string& typed)> whenControlUsed = {};
  std::function<void(const std::vector<std::string>& files)> whenSelected = {};  // none unless all exist
  std::function<void(const std::string& folder)> whenFolderChanged = {};         // the first one too
};

}  // namespace desktop
