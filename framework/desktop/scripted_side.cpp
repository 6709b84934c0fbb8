#include "framework/desktop/scripted_side.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>
#include <utility>

namespace desktop {

static constexpr double kPatience = 10 * 60 * 1000;  // milliseconds of timers alone

// ---- Steps ----

ScriptedSide& ScriptedSide::Add(std::function<void()> run) {
  steps.push_back({std::move(run)});
  return *this;
}

ScriptedSide& ScriptedSide::Add(Message message) {
  return Add([this, message = std::move(message)] { waiting.push_back(message); });
}

ScriptedSide& ScriptedSide::Press(const Point& inFrame, MouseButton button, bool isDoubleClick) {
  return Add([=, this] {
    mouse = inFrame;
    waiting.push_back({.kind = Message::Kind::mouseDown,
                       .inFrame = inFrame,
                       .button = button,
                       .isDoubleClick = isDoubleClick});
  });
}

ScriptedSide& ScriptedSide::Move(const Point& inFrame) {
  return Add([=, this] {
    mouse = inFrame;
    waiting.push_back({.kind = Message::Kind::mouseMoved, .inFrame = inFrame});
  });
}

ScriptedSide& ScriptedSide::Release(MouseButton button) {
  return Add(
      [=, this] { waiting.push_back({.kind = Message::Kind::mouseUp, .inFrame = mouse, .button = button}); });
}

ScriptedSide& ScriptedSide::KeyDown(int32_t key, const std::string& text) {
  return Add([=, this] {
    const bool isRepeated = !keysDown.insert(key).second;
    waiting.push_back({.kind = Message::Kind::keyDown, .isRepeated = isRepeated, .key = key, .text = text});
  });
}

ScriptedSide& ScriptedSide::KeyUp(int32_t key) {
  return Add([=, this] {
    keysDown.erase(key);
    waiting.push_back({.kind = Message::Kind::keyUp, .key = key});
  });
}

ScriptedSide& ScriptedSide::Type(std::string_view text) {
  for (const char character : text) {
    const bool isCapital = std::isupper(uint8_t(character));
    if (isCapital) KeyDown(keys::kShift);
    Stroke(KeyOfCharacter(char32_t(character)), std::string(1, character));
    if (isCapital) KeyUp(keys::kShift);
  }
  return *this;
}

ScriptedSide& ScriptedSide::Compose(const std::string& text) {
  return Add({.kind = Message::Kind::composedText, .text = text});
}

ScriptedSide& ScriptedSide::ChooseMenu(const std::string& path) {
  return Add(
      [=, this] { waiting.push_back({.kind = Message::Kind::menuCommand, .number = FindCommand(path)}); });
}

ScriptedSide& ScriptedSide::DropFiles(const Point& inFrame, std::vector<std::string> paths) {
  return Add([=, this] {
    mouse = inFrame;
    if (!accepts || !accepts(inFrame)) return;
    waiting.push_back({.kind = Message::Kind::filesDropped, .inFrame = inFrame, .files = paths});
  });
}

ScriptedSide& ScriptedSide::ClickCloseBox() { return Add({.kind = Message::Kind::closeFrame}); }

ScriptedSide& ScriptedSide::UseOtherProgram(std::function<void()> there) {
  return Add({.kind = Message::Kind::sentToBack})
      .Then(std::move(there))
      .Add({.kind = Message::Kind::broughtToFront});
}

ScriptedSide& ScriptedSide::ResizeFrame(int32_t width, int32_t height) {
  return Add([=, this] {
    const Rect before = FrameInside();
    PlaceFrame({before.left, before.top, before.left + width, before.top + height});
    waiting.push_back({.kind = Message::Kind::frameResized});
  });
}

ScriptedSide& ScriptedSide::PassTime(int32_t milliseconds) {
  steps.push_back({[] {}, double(milliseconds)});
  return *this;
}

ScriptedSide& ScriptedSide::Then(std::function<void()> check) { return Add(std::move(check)); }

void ScriptedSide::TakeStep() {
  if (steps.empty()) throw std::logic_error("The script has no step left.");
  const Step step = std::move(steps.front());
  steps.pop_front();
  clock += step.duration;
  lastStep = clock;
  step.run();
}

void ScriptedSide::ReadInput(const Put& put, int32_t waitMilliseconds) {
  if (waitMilliseconds != 0 && !TakeWake() && waiting.empty()) {
    const bool isEndless = waitMilliseconds < 0;
    if (steps.empty() && (isEndless || clock - lastStep > kPatience)) {
      throw std::logic_error("The program waits, but the script has no step left.");
    }
    if (!steps.empty() && (isEndless || steps.front().duration <= waitMilliseconds)) {
      TakeStep();
    } else {
      clock += waitMilliseconds;
      if (!steps.empty()) steps.front().duration -= waitMilliseconds;
    }
  }
  for (Message& message : std::exchange(waiting, {})) put(std::move(message));
}

// ---- Menus ----

// As a person reads it: without the mark of a mnemonic and the key equivalent.
static std::string ShownText(const MenuEntry& entry) {
  std::string text = entry.text.substr(0, entry.text.find('\t'));
  std::erase(text, '&');
  return text;
}

void ScriptedSide::SetMenuBar(std::vector<MenuEntry> menus, BeforeOpening newBeforeOpening) {
  menuBar = std::move(menus);
  beforeOpening = std::move(newBeforeOpening);
}

int32_t ScriptedSide::FindCommand(std::string_view path) {
  std::vector<MenuEntry>* entries = &menuBar;
  for (;;) {
    const auto end = std::min(path.find('/'), path.size());
    const auto entry = std::ranges::find(*entries, path.substr(0, end), ShownText);
    if (entry == entries->end() || entry->isGrey) {
      throw std::logic_error("No menu offers \"" + std::string(path) + "\".");
    }
    if (end == path.size()) return entry->command;
    if (beforeOpening) beforeOpening(entry->node, entry->entries);
    entries = &entry->entries;
    path.remove_prefix(end + 1);
  }
}

// ---- Questions ----

ScriptedSide& ScriptedSide::AnswerFiles(std::vector<std::string> paths) {
  fileAnswers.push_back(std::move(paths));
  return *this;
}

std::vector<std::string> ScriptedSide::AskForFiles(const FileQuestion& question) {
  questions.push_back(question);
  if (fileAnswers.empty()) return {};
  const auto answer = std::move(fileAnswers.front());
  fileAnswers.pop_front();
  return answer;
}

int32_t ScriptedSide::ShowAlert(const FWAlert& alert) {
  alerts.push_back(alert.text);
  return alert.icon != FWAlert::kAssertion;
}

// ---- Pictures ----

static std::unique_ptr<ImageBuffer> CopyOf(const ImageBuffer& picture) {
  auto copy = std::make_unique<ImageBuffer>(picture.GetBounds(), picture.GetDepth());
  copy->CopyStretched(picture);
  return copy;
}

void ScriptedSide::Present(const ImageBuffer& frame, const Rect& changed) {
  ++presentations;
  if (!(screen.GetBounds() == frame.GetBounds())) screen.SetBounds(frame.GetBounds());
  for (int32_t y = changed.top; y < changed.bottom; ++y) {
    std::copy_n(frame.Row<uint32_t>(y) + changed.left, changed.Width(),
                screen.Row<uint32_t>(y) + changed.left);
  }
}

std::unique_ptr<ImageBuffer> ScriptedSide::ClipboardPicture() {
  return clipboardPicture ? CopyOf(*clipboardPicture) : nullptr;
}

void ScriptedSide::SetClipboard(const std::string* text, const ImageBuffer* picture) {
  clipboardText = text ? std::optional(*text) : std::nullopt;
  clipboardPicture = picture ? CopyOf(*picture) : nullptr;
}

}  // namespace desktop
