#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "framework/desktop/file_question.h"
#include "framework/desktop/message.h"
#include "framework/foundation/pictures/image_buffer.h"
#include "framework/foundation/text/desktop_hooks.h"

namespace desktop {

struct MenuEntry {
  std::string text = {};       // of what follows a tab, the key equivalent, the native side only shows
  int32_t command = -1;        // for the message that a choice sends
  const void* node = nullptr;  // the caller's own, for menus
  bool isSeparator = false, isGrey = false, isChecked = false;
  std::vector<MenuEntry> entries = {};  // of a menu
  bool isMenu = false;
};

struct CursorPicture {
  ImageBuffer picture;  // 32 bits; alpha 0 is transparent
  Point hotSpot;
};
enum class StandardCursor : uint8_t { arrow, wait, text, forbidden };

// All that the toolkit of a platform does for the programs. Nothing here calls the framework, but for
// `beforeOpening` of the menu bar.
class NativeSide {
 public:
  using Put = std::function<void(Message)>;
  using BeforeOpening = std::function<void(const void* node, std::vector<MenuEntry>& entries)>;

  virtual ~NativeSide() = default;
  virtual bool HasPerson() const { return true; }  // who can answer; else dialogs take their default button

  // The frame has the given title and icon, a PNG file or nothing, and stays hidden until it is shown.
  virtual void OpenFrame(const std::string& title, const std::string& icon) = 0;
  virtual void ShowFrame(bool isMaximised) = 0;
  virtual void PlaceFrame(const Rect& insideOnScreen) = 0;  // but on the screen, as far as the frame fits
  virtual Rect FrameInside() const = 0;                     // on the screen
  virtual void SetLeastInside(int32_t width, int32_t height) = 0;  // a smaller frame grows, as far as it can
  virtual bool IsFrameShown() const = 0;
  virtual void CloseFrame() = 0;
  virtual void Present(const ImageBuffer& frame, const Rect& changed) = 0;

  // Hands over the input that came in. With nothing there it waits, up to so many milliseconds or, for -1,
  // until there is some. Wake() ends the wait, from any thread.
  virtual void ReadInput(const Put& put, int32_t waitMilliseconds) = 0;
  virtual void Wake() = 0;
  virtual double Milliseconds() const;       // since the start of the program, on a steady clock
  virtual void Sleep(int32_t milliseconds);  // whatever comes in

  virtual void MoveMouse(const Point& inFrame) = 0;
  virtual int32_t KeyOfCharacter(char32_t character) const;  // 0 when no key types it
  virtual int32_t DoubleClickMilliseconds() const { return 500; }
  virtual int32_t CaretBlinkMilliseconds() const { return 530; }
  virtual int32_t DotsPerInch() const { return 96; }
  virtual double DisplayScale() const { return 1; }  // how much larger than usual the person wants everything

  // The native side keeps the entries. Before a menu opens it hands over those of that menu, as the last
  // opening left them: the caller changes what has changed since.
  virtual void SetMenuBar(std::vector<MenuEntry> menus, BeforeOpening beforeOpening) = 0;
  virtual void SetCursor(StandardCursor cursor) = 0;
  virtual void SetCursor(const CursorPicture& cursor) = 0;
  virtual void ShowCursor(bool isShown) = 0;
  virtual void Beep() = 0;

  virtual std::optional<std::string> ClipboardText() = 0;
  virtual std::unique_ptr<ImageBuffer> ClipboardPicture() = 0;  // null when there is none
  virtual void SetClipboard(const std::string* text, const ImageBuffer* picture) = 0;  // either may be null

  virtual std::vector<std::string> AskForFiles(const FileQuestion& question) = 0;  // empty: cancelled
  virtual int32_t ShowAlert(const FWAlert& alert) = 0;  // also without a frame; see FWDesktopHooks

  // Files can be dropped on the frame where this says yes.
  virtual void AcceptFiles(std::function<bool(const Point& inFrame)> accepts) = 0;
};

}  // namespace desktop
