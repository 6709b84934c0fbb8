#pragma once

#include <deque>
#include <set>
#include <string_view>

#include "framework/desktop/silent_side.h"

namespace desktop {

// Plays a person, for tests. Whenever the program has nothing left to do and waits, the next step happens; so
// what nests waits, such as a menu over a dialog, can be told in a row. No step takes time but PassTime(), in
// which timers fire: the clock jumps from one to the next, and no test takes long. A program that waits when
// there is nothing left to come gets a std::logic_error.
class ScriptedSide : public SilentSide {
 public:
  explicit ScriptedSide(int32_t width = 800, int32_t height = 600) { PlaceFrame({0, 0, width, height}); }

  ScriptedSide& Press(const Point& inFrame, MouseButton button = MouseButton::left,
                      bool isDoubleClick = false);
  ScriptedSide& Move(const Point& inFrame);
  ScriptedSide& Release(MouseButton button = MouseButton::left);  // where the mouse is
  ScriptedSide& Click(const Point& inFrame) { return Press(inFrame).Release(); }
  ScriptedSide& KeyDown(int32_t key, const std::string& text = "");  // a key that is down repeats
  ScriptedSide& KeyUp(int32_t key);
  ScriptedSide& Stroke(int32_t key, const std::string& text = "") { return KeyDown(key, text).KeyUp(key); }
  ScriptedSide& Type(std::string_view text);          // ASCII; Shift is held for capital letters
  ScriptedSide& Compose(const std::string& text);     // as an input method does
  ScriptedSide& ChooseMenu(const std::string& path);  // "File/Open..."; throws where there is no such choice
  ScriptedSide& DropFiles(const Point& inFrame, std::vector<std::string> paths);
  ScriptedSide& ClickCloseBox();  // of the frame
  ScriptedSide& UseOtherProgram(std::function<void()> there);
  ScriptedSide& ResizeFrame(int32_t width, int32_t height);
  ScriptedSide& PassTime(int32_t milliseconds);
  ScriptedSide& Then(std::function<void()> check);

  // For programs that only poll, and so never wait: the next step happens now.
  void TakeStep();

  // What the person says when asked for files, one question after the other. Without an answer these are
  // cancelled. Alerts get their button.
  ScriptedSide& AnswerFiles(std::vector<std::string> paths);

  // What the program did.
  std::vector<std::string> alerts;
  std::vector<FileQuestion> questions;
  std::string title, icon;
  int32_t beeps = 0;
  int32_t presentations = 0;
  bool isCursorShown = true;
  StandardCursor cursor = StandardCursor::arrow;
  Point mouse;
  std::vector<MenuEntry> menuBar;
  std::optional<std::string> clipboardText;
  std::unique_ptr<ImageBuffer> clipboardPicture;
  bool IsDone() const { return steps.empty(); }
  const ImageBuffer& Screen() const { return screen; }  // what a person sees

  bool HasPerson() const override { return true; }
  void OpenFrame(const std::string& newTitle, const std::string& newIcon) override {
    title = newTitle;
    icon = newIcon;
  }
  void Present(const ImageBuffer& frame, const Rect& changed) override;
  void ReadInput(const Put& put, int32_t waitMilliseconds) override;
  double Milliseconds() const override { return clock; }
  void Sleep(int32_t milliseconds) override { clock += milliseconds; }
  void MoveMouse(const Point& inFrame) override { mouse = inFrame; }
  void SetMenuBar(std::vector<MenuEntry> menus, BeforeOpening newBeforeOpening) override;
  void SetCursor(StandardCursor newCursor) override { cursor = newCursor; }
  void SetCursor(const CursorPicture& /*cursor*/) override {}
  void ShowCursor(bool isShown) override { isCursorShown = isShown; }
  void Beep() override { ++beeps; }
  std::optional<std::string> ClipboardText() override { return clipboardText; }
  std::unique_ptr<ImageBuffer> ClipboardPicture() override;
  void SetClipboard(const std::string* text, const ImageBuffer* picture) override;
  std::vector<std::string> AskForFiles(const FileQuestion& question) override;
  int32_t ShowAlert(const FWAlert& alert) override;
  void AcceptFiles(std::function<bool(const Point& inFrame)> newAccepts) override { accepts = newAccepts; }

 private:
  struct Step {
    std::function<void()> run;
    double duration = 0;  // milliseconds
  };

  ScriptedSide& Add(std::function<void()> run);
  ScriptedSide& Add(Message message);
  int32_t FindCommand(std::string_view path);

  std::deque<Step> steps;
  std::vector<Message> waiting;
  std::deque<std::vector<std::string>> fileAnswers;
  std::set<int32_t> keysDown;
  BeforeOpening beforeOpening;
  std::function<bool(const Point& inFrame)> accepts;
  ImageBuffer screen;
  double clock = 0, lastStep = 0;  // milliseconds
};

}  // namespace desktop
