#include "framework/controls/control_access.h"

#include <vector>

namespace {

// The controls that are drawn at this moment. A function that draws one may set the value of another, and
// would begin again with itself where they overlap.
class Redrawn {
 public:
  explicit Redrawn(const FWView& view) { views.push_back(&view); }
  ~Redrawn() { views.pop_back(); }
  Redrawn(const Redrawn&) = delete;

  static bool Contains(const FWView& view) { return std::ranges::find(views, &view) != views.end(); }

 private:
  static inline std::vector<const FWView*> views;
};

}  // namespace

void FWRedraw(FWView& view) {
  if (!view.CanBeSeen() || Redrawn::Contains(view)) return;
  const Redrawn redrawn(view);
  FWRect area = view.GetDrawnRect();
  view.LocalToGlobalRect(&area);
  area.Intersect(view.GetVisibleRect(), &area);
  FWWindow& window = *view.GetWindow();
  window.Draw(*FWDrawContext::BeginRedraw(&window, area));
}
