#pragma once

#include <memory>
#include <typeinfo>
#include <vector>

#include "framework/foundation/pictures/image_buffer.h"
#include "framework/foundation/text/strings.h"

struct FWClipboardData {
  virtual ~FWClipboardData() = default;
};

// A copy of a picture, as it shows: what its mask hides is transparent.
class FWClipboardImage : public FWClipboardData {
 public:
  explicit FWClipboardImage(const ImageBuffer& source) : image(source.GetBounds(), source.GetDepth()) {
    image.CopyStretched(source);
  }
  const ImageBuffer& GetImage() const { return image; }

 private:
  ImageBuffer image;
};

class FWClipboardText : public FWClipboardData {
 public:
  explicit FWClipboardText(std::string_view text) : text(text) {}
  const FWString& GetText() const { return text; }

 private:
  const FWDynamicString text;
};

// What was cut or copied: at most one object of each class, where a subclass is a class of its own.
class FWClipboard {
 public:
  static FWClipboard& Get();  // that of the process

  bool HasData(const std::type_info& type) const { return GetData(type) != nullptr; }
  FWClipboardData* GetData(const std::type_info& type) const;  // null when there is none
  void PutData(std::unique_ptr<FWClipboardData> data);
  void Clear() { held.clear(); }

  // To and from other programs. Defined with the windows.
  void PutScrap();  // what is new here
  void GetScrap();

 private:
  std::vector<std::unique_ptr<FWClipboardData>> held;
  bool isNew = false;  // to other programs
};
