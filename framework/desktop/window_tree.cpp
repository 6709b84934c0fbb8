#include "framework/desktop/window_tree.h"

#include <utility>

namespace desktop {

// ---- Pictures ----

static constexpr int32_t kLargestSide = INT16_MAX;

static FWRect PictureBounds(const Rect& rect) {
  return {0, 0, std::clamp(rect.Width(), 0, kLargestSide), std::clamp(rect.Height(), 0, kLargestSide)};
}

// Puts the source's corner at the given place.
static void CopyTo(const Canvas& canvas, const Point& place, const ImageBuffer& source) {
  const Rect whole = BoundsOf(source);
  CopyPicture(canvas, source, whole, whole.MovedBy(place), nullptr);
}

static void Resize(ImageBuffer& picture, const FWRect& bounds, const FWColor& background) {
  ImageBuffer before(picture.GetBounds());
  CopyTo({before, BoundsOf(before)}, {}, picture);
  picture.SetBounds(bounds);
  picture.Fill(background);
  CopyTo({picture, BoundsOf(picture)}, {}, before);
}

// ---- Windows ----

WindowTree::Window* WindowTree::Find(WindowID window) {
  const auto found = windows.find(window);
  return found == windows.end() ? nullptr : &found->second;
}

const WindowTree::Window& WindowTree::Get(WindowID window) const {
  const auto found = windows.find(window);
  return found == windows.end() ? frame : found->second;
}

WindowID WindowTree::Add(WindowID parent, const Rect& inside, const WindowLook& look) {
  const WindowID id = ++lastID;
  Window* outer = Find(parent);
  Window& window = windows[id];
  window.parent = outer ? parent : kFrame;
  window.look = look;
  (outer ? *outer : frame).children.push_back(id);
  Place(id, inside);
  return id;
}

void WindowTree::Remove(WindowID window) {
  Window* found = Find(window);
  if (!found) return;
  Hide(window);
  while (!found->children.empty()) Remove(found->children.back());
  Window* outer = Find(found->parent);
  std::erase((outer ? *outer : frame).children, window);
  windows.erase(window);
}

bool WindowTree::Exists(WindowID window) const { return window == kFrame || windows.contains(window); }

void WindowTree::Place(WindowID window, const Rect& inside) {
  Window* found = Find(window);
  if (!found || found->inside == inside) return;
  if (found->isShown) Damage(found->parent, found->Outside());
  found->inside = inside;
  if (found->isShown) Damage(found->parent, found->Outside());

  const FWRect bounds = PictureBounds(inside);
  if (bounds == found->pixels.GetBounds()) return;
  const Rect before = BoundsOf(found->pixels);
  Resize(found->pixels, bounds, found->look.background);
  Invalidate(window, {before.right, 0, bounds.right, bounds.bottom});
  Invalidate(window, {0, before.bottom, bounds.right, bounds.bottom});
  if (onResized) onResized(window);
}

const Rect& WindowTree::Inside(WindowID window) const { return Get(window).inside; }

Point WindowTree::OriginInFrame(WindowID window) const {
  Point origin;
  for (; window != kFrame; window = Get(window).parent) origin = origin + Get(window).inside.TopLeft();
  return origin;
}

void WindowTree::Show(WindowID window) {
  Window* found = Find(window);
  if (!found || found->isShown) return;
  found->isShown = true;
  Damage(found->parent, found->Outside());
}

void WindowTree::Hide(WindowID window) {
  Window* found = Find(window);
  if (!found || !found->isShown) return;
  Damage(found->parent, found->Outside());
  found->isShown = false;
}

bool WindowTree::IsShown(WindowID window) const {
  while (window != kFrame && Get(window).isShown) window = Get(window).parent;
  return window == kFrame;
}

// ---- Order ----

void WindowTree::MoveAmongPeers(WindowID window, size_t place) {
  const Window& found = Get(window);
  Window* outer = Find(found.parent);
  auto& peers = (outer ? *outer : frame).children;
  std::erase(peers, window);
  peers.insert(peers.begin() + ptrdiff_t(std::min(place, peers.size())), window);
  if (found.isShown) Damage(found.parent, found.Outside());
}

void WindowTree::Raise(WindowID window) {
  if (Find(window) && NextAbove(window) != kFrame) MoveAmongPeers(window, SIZE_MAX);
}

void WindowTree::PutBelow(WindowID window, WindowID peer) {
  if (!Find(window) || !Find(peer) || window == peer || Parent(window) != Parent(peer)) return;
  const auto& peers = Get(Parent(peer)).children;
  const auto self = std::ranges::find(peers, window), other = std::ranges::find(peers, peer);
  MoveAmongPeers(window, size_t(other - peers.begin()) - (self < other ? 1 : 0));
}

WindowID WindowTree::Parent(WindowID window) const { return Get(window).parent; }

WindowID WindowTree::Top(WindowID parent) const {
  const auto& children = Get(parent).children;
  return children.empty() ? kFrame : children.back();
}

WindowID WindowTree::NextBelow(WindowID window) const {
  const auto& peers = Get(Parent(window)).children;
  const auto place = std::ranges::find(peers, window);
  return place == peers.end() || place == peers.begin() ? kFrame : *(place - 1);
}

WindowID WindowTree::NextAbove(WindowID window) const {
  const auto& peers = Get(Parent(window)).children;
  const auto place = std::ranges::find(peers, window);
  return place == peers.end() || place + 1 == peers.end() ? kFrame : *(place + 1);
}

WindowID WindowTree::InnermostAt(WindowID window, const Point& inWindow) const {
  const auto& children = Get(window).children;
  for (auto child = children.rbegin(); child != children.rend(); ++child) {
    const Window& found = Get(*child);
    if (!found.isShown || !found.Outside().Contains(inWindow)) continue;
    return found.inside.Contains(inWindow) ? InnermostAt(*child, inWindow - found.inside.TopLeft()) : *child;
  }
  return window;
}

WindowID WindowTree::At(const Point& inFrame) const { return InnermostAt(kFrame, inFrame); }

// ---- Drawing ----

ImageBuffer& WindowTree::Pixels(WindowID window) {
  Window* found = Find(window);
  return found ? found->pixels : frame.pixels;
}

void WindowTree::Changed(WindowID window, const Rect& inWindow) {
  if (Find(window)) Damage(window, inWindow);
}

void WindowTree::SetBackground(WindowID window, const FWColor& color) {
  if (Window* found = Find(window)) found->look.background = color;
}

FWColor WindowTree::Background(WindowID window) const { return Get(window).look.background; }

void WindowTree::Invalidate(WindowID window, const Rect& inWindow) {
  Window* found = Find(window);
  if (found) found->invalid = found->invalid.JoinedWith(inWindow.CutTo(BoundsOf(found->pixels)));
}

void WindowTree::Validate(WindowID window) { TakeInvalid(window); }

Rect WindowTree::TakeInvalid(WindowID window) {
  Window* found = Find(window);
  return found ? std::exchange(found->invalid, {}) : Rect();
}

bool WindowTree::IsInvalid(WindowID window) const { return !Get(window).invalid.IsEmpty(); }

WindowID WindowTree::FindInvalidIn(WindowID window) const {
  for (const WindowID child : Get(window).children) {
    const Window& found = Get(child);
    if (!found.isShown) continue;
    if (!found.invalid.IsEmpty()) return child;
    if (const WindowID inner = FindInvalidIn(child); inner != kFrame) return inner;
  }
  return kFrame;
}

WindowID WindowTree::FindInvalid() const { return FindInvalidIn(kFrame); }

// ---- The frame's picture ----

// What does not show, because a window around it is hidden or too small, damages nothing.
void WindowTree::Damage(WindowID parent, Rect area) {
  for (; parent != kFrame; parent = Get(parent).parent) {
    const Window& window = Get(parent);
    if (!window.isShown) return;
    area = area.MovedBy(window.inside.TopLeft()).CutTo(window.inside);
  }
  damage = damage.JoinedWith(area.CutTo(frame.inside));
}

void WindowTree::SetOutline(const std::optional<Rect>& inFrame) {
  if (outline == inFrame) return;
  if (outline) Damage(kFrame, *outline);
  outline = inFrame;
  if (outline) Damage(kFrame, *outline);
}

void WindowTree::ResizeFrame(int32_t width, int32_t height, const FWColor& background) {
  frame.look.background = background;
  picture.SetBounds(PictureBounds({0, 0, width, height}));
  frame.inside = BoundsOf(picture);
  damage = frame.inside;
  if (onFrameResized) onFrameResized();
}

void WindowTree::ComposeChildren(const Window& window, const Point& origin, const Rect& clip) {
  for (const WindowID id : window.children) {
    const Window& child = Get(id);
    const Rect visible = child.Outside().MovedBy(origin).CutTo(clip);
    if (!child.isShown || visible.IsEmpty()) continue;
    const Rect inside = child.inside.MovedBy(origin);
    FillBetween({picture, clip}, child.Outside().MovedBy(origin), inside, kFWBlack, Mix::replace);
    CopyTo({picture, clip}, inside.TopLeft(), child.pixels);
    ComposeChildren(child, inside.TopLeft(), clip.CutTo(inside));
  }
}

Rect WindowTree::Compose() {
  const Rect changed = std::exchange(damage, {});
  if (changed.IsEmpty()) return {};
  const Canvas canvas{picture, changed};
  FillRect(canvas, changed, frame.look.background);
  ComposeChildren(frame, {}, changed);
  if (outline) FillBetween(canvas, *outline, outline->GrownBy(-1), kFWBlack, Mix::invert);
  return changed;
}

const ImageBuffer& WindowTree::FramePicture() const { return picture; }

}  // namespace desktop
