#include "framework/application/windows/drag_and_drop.h"

#include <algorithm>

#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/events/input.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"

// ---- What is dragged ----

void FWDragScrapList::AddScrap(std::unique_ptr<FWDragScrap> scrap) {
  std::erase_if(scraps, [&](const auto& other) { return other->GetFlavor() == scrap->GetFlavor(); });
  scraps.push_back(std::move(scrap));
}

void FWDragScrapList::SetImage(const ImageBuffer* newImage) {
  image.reset();
  if (!newImage) return;
  image = std::make_unique<ImageBuffer>(newImage->GetBounds(), newImage->GetDepth());
  image->CopyPixels(*newImage);
}

const FWDragScrap* FWDragScrapList::FindFlavor(uint32_t flavor) const {
  const auto place = std::ranges::find(scraps, flavor, [](const auto& scrap) { return scrap->GetFlavor(); });
  return place == scraps.end() ? nullptr : place->get();
}

// ---- Who takes it ----

namespace {

struct Receiver {
  FWDragReceiver* object;
  FWWindow* window;
  FWRect rect;  // in the content of the window
};

struct ReceiverList {
  std::vector<Receiver> receivers;    // in the order in which they came
  FWDragReceiver* current = nullptr;  // that the mouse was over last, in whatever drag

  Receiver* Find(const FWDragReceiver* object) {
    const auto place = std::ranges::find(receivers, object, &Receiver::object);
    return place == receivers.end() ? nullptr : &*place;
  }
};
ReceiverList list;

}  // namespace

FWDragReceiver::~FWDragReceiver() { UnregisterDragReceiver(this); }

void RegisterDragReceiver(FWDragReceiver* receiver, FWWindow* window, const FWRect& rect) {
  if (Receiver* const known = list.Find(receiver)) {
    *known = {receiver, window, rect};
  } else {
    list.receivers.push_back({receiver, window, rect});
  }
}

void UnregisterDragReceiver(FWDragReceiver* receiver) {
  std::erase_if(list.receivers, [&](const Receiver& other) { return other.object == receiver; });
  if (list.current == receiver) list.current = nullptr;
}

bool HasDragReceivers(const FWWindow* window) {
  return std::ranges::find(list.receivers, window, &Receiver::window) != list.receivers.end();
}

void ForgetDragReceivers(const FWWindow* window) {
  std::erase_if(list.receivers, [&](const Receiver& receiver) { return receiver.window == window; });
  if (!list.Find(list.current)) list.current = nullptr;
}

// ---- A drag ----

namespace {

class Drag {
 public:
  explicit Drag(const FWDragScrapList& scraps) : scraps(scraps) {}
  ~Drag() {
    FWSetCursor(kFWArrowCursor);
    FWDestroyCursor(dropCursor);
  }
  Drag(const Drag&) = delete;

  bool Run();  // false when the program quits meanwhile

 private:
  using Call = void (FWDragReceiver::*)(const FWPoint&, const FWDragScrapList&);

  FWDragReceiver* FindReceiver() const;
  void Tell(FWDragReceiver* receiver, Call call) const;
  void Follow();
  void HandleMeanwhile(const desktop::Message& message);
  void ShowCursor();

  const FWDragScrapList& scraps;
  const FWCursorHandle dropCursor = FWLoadColorCursor(1007);
  FWPoint mouse = FWGetMouse();
  desktop::PostponedMessages postponed{desktop::Get().messages};
};

}  // namespace

FWDragReceiver* Drag::FindReceiver() const {
  FWWindow* const window = FindWindowAtPoint(mouse);
  if (!window) return nullptr;
  FWPoint point = mouse;
  window->GlobalToLocal(&point);
  const auto place = std::ranges::find_if(list.receivers, [&](const Receiver& receiver) {
    return receiver.window == window && receiver.rect.Contains(point);
  });
  return place == list.receivers.end() ? nullptr : place->object;
}

void Drag::Tell(FWDragReceiver* receiver, Call call) const {
  const Receiver* const known = list.Find(receiver);
  if (!known) return;
  FWPoint point = mouse;
  known->window->GlobalToLocal(&point);
  (receiver->*call)(point, scraps);
}

void Drag::ShowCursor() {
  if (!list.current) {
    desktop::Get().native->SetCursor(desktop::StandardCursor::forbidden);
  } else if (dropCursor) {
    FWSetCursorHandle(dropCursor);
  } else {
    FWSetCursor(kFWArrowCursor);
  }
}

// Any of those called can leave the list, or delete others.
void Drag::Follow() {
  FWDragReceiver* const receiver = FindReceiver();
  if (receiver == list.current) return Tell(receiver, &FWDragReceiver::DragWithin);
  Tell(list.current, &FWDragReceiver::DragLeave);
  list.current = list.Find(receiver) ? receiver : nullptr;
  Tell(list.current, &FWDragReceiver::DragEnter);
  ShowCursor();
}

void Drag::HandleMeanwhile(const desktop::Message& message) {
  using Kind = desktop::Message::Kind;
  constexpr Kind kKinds[] = {Kind::timer, Kind::repaint, Kind::sentToBack, Kind::broughtToFront};
  if (std::ranges::find(kKinds, message.kind) == std::end(kKinds)) return postponed.Offer(message);
  FWEvent event;
  bool goOn;
  Win32TranslateEvent(message, event, goOn);
  FWEventDispatcher::Instance().Dispatch(event);
}

bool Drag::Run() {
  using Kind = desktop::Message::Kind;
  desktop::MessageQueue& messages = desktop::Get().messages;
  ShowCursor();
  Follow();
  desktop::Message message;
  while (messages.IsButtonDown(desktop::MouseButton::left) || messages.IsWaiting(Kind::mouseUp)) {
    if (!messages.Next(message, true)) break;
    HandleMeanwhile(message);
    if (message.kind == Kind::quit) return false;
    if (message.kind == Kind::mouseMoved || message.kind == Kind::mouseUp)
      mouse = FWPointInFrame(message.inFrame);
    if (message.kind == Kind::mouseUp && message.button == desktop::MouseButton::left) break;
    Follow();
  }
  if (FWDragReceiver* const receiver = FindReceiver()) receiver->Drop(scraps);
  return true;
}

bool DoDragDropScrap(FWWindow* /*window*/, const FWDragScrapList& scraps) { return Drag(scraps).Run(); }

int32_t StartDrag(const FWEvent& /*event*/, FWWindow* window, const FWDragScrapList& scraps) {
  return DoDragDropScrap(window, scraps) ? 2 : 0;
}
