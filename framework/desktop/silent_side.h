#pragma once

#include <condition_variable>
#include <mutex>

#include "framework/desktop/native_side.h"

namespace desktop {

// For machines without a display. Alerts go to standard error and are answered with their button, but no
// failed check ends the program. Nobody chooses files, and no input ever comes.
class SilentSide : public NativeSide {
 public:
  bool HasPerson() const override { return false; }

  void OpenFrame(const std::string& /*title*/, const std::string& /*icon*/) override {}
  void ShowFrame(bool /*isMaximised*/) override { isShown = true; }
  void PlaceFrame(const Rect& insideOnScreen) override;
  Rect FrameInside() const override { return inside; }
  void SetLeastInside(int32_t width, int32_t height) override;
  bool IsFrameShown() const override { return isShown; }
  void CloseFrame() override { isShown = false; }
  void Present(const ImageBuffer& /*frame*/, const Rect& /*changed*/) override {}

  void ReadInput(const Put& put, int32_t waitMilliseconds) override;
  void Wake() override;

  void MoveMouse(const Point& /*inFrame*/) override {}
  void SetMenuBar(std::vector<MenuEntry> /*menus*/, BeforeOpening /*beforeOpening*/) override {}
  void SetCursor(StandardCursor /*cursor*/) override {}
  void SetCursor(const CursorPicture& /*cursor*/) override {}
  void ShowCursor(bool /*isShown*/) override {}
  void Beep() override {}

  std::optional<std::string> ClipboardText() override { return std::nullopt; }
  std::unique_ptr<ImageBuffer> ClipboardPicture() override { return nullptr; }
  void SetClipboard(const std::string* /*text*/, const ImageBuffer* /*picture*/) override {}

  std::vector<std::string> AskForFiles(const FileQuestion& /*question*/) override { return {}; }
  int32_t ShowAlert(const FWAlert& alert) override;
  void AcceptFiles(std::function<bool(const Point& inFrame)> /*accepts*/) override {}

 protected:
  bool TakeWake();

 private:
  Rect inside{0, 0, 1280, 960};
  int32_t leastWidth = 0, leastHeight = 0;
  bool isShown = false;

  std::mutex mutex;
  std::condition_variable woken;
  bool isWoken = false;
};
std::unique_ptr<NativeSide> MakeSilentSide();

}  // namespace desktop
