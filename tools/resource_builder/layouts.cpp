#include <algorithm>
#include <array>

#include "colorpicker/registered_views.h"
#include "framework/application/views/container_views.h"
#include "framework/application/views/window_layout.h"
#include "framework/controls/registered_views.h"
#include "tools/resource_builder/kinds.h"
#include "tools/resource_builder/view_kinds.h"

namespace resource_builder {

namespace {

class LayoutBuilder {
 public:
  LayoutBuilder() { root->SetVisible(true); }
  ~LayoutBuilder() { root.release()->DeleteTree(); }
  LayoutBuilder(const LayoutBuilder&) = delete;

  void AddLine(const SourceLine& line);
  std::string Finish(const ResourceSource& source);

 private:
  struct OpenView {
    FWView* view;
    size_t indent;
    int32_t pages = 0;  // that had their lines
  };

  void SetSize(const SourceLine& line, const std::string& value);
  FWView* AddView(const SourceLine& line, OpenView& parent);

  std::unique_ptr<FWView> root = std::make_unique<ParentWindow>();
  std::vector<OpenView> path{{root.get(), 0}};
  int32_t viewCount = 0;
};

}  // namespace

static FWRect TakePlace(ViewWords& words) {
  std::array<int32_t, 4> sides = {};
  words.TakeNumbers("at", sides);
  return FWRect(sides[0], sides[1], sides[2], sides[3]);
}

static void TakeCommonOptions(FWView& view, ViewWords& words) {
  view.SetDisabled(words.TakeFlag("disabled"));
  if (words.TakeFlag("default")) view.SetDefaultButton();
  if (words.TakeFlag("cancel")) view.SetCancelButton();
  if (words.TakeFlag("tab")) view.AddToTabList();
  std::array<int32_t, 2> origin = {};
  words.TakeNumbers("origin", origin);
  FWPoint location;
  location.Set(origin[0], origin[1]);
  view.SetLocation(location);
}

void LayoutBuilder::SetSize(const SourceLine& line, const std::string& value) {
  const std::vector<Word> size = ReadWords({line.place, value});
  if (size.size() != 2) throw SourceError(line, "a size is WIDTH HEIGHT");
  root->SetBounds(FWRect(0, 0, ReadNumber(line, size[0].text, 1, INT16_MAX),
                         ReadNumber(line, size[1].text, 1, INT16_MAX)));
}

void LayoutBuilder::AddLine(const SourceLine& line) {
  std::string name, value;
  if (ReadSetting(line, name, value) && name == "size") return SetSize(line, value);
  while (path.size() > 1 && line.indent <= path.back().indent) path.pop_back();
  path.push_back({AddView(line, path.back()), line.indent});
}

static FWView* GetPage(const SourceLine& line, const FWBranchingControl& control, int32_t index) {
  FWView* const page = control.GetBranch(index);
  if (!page) throw SourceError(line, "the control has no such page");
  return page;
}

// A line for a page tells about the next one that its control has made itself.
FWView* LayoutBuilder::AddView(const SourceLine& line, OpenView& parent) {
  ViewWords words(line);
  const std::string className = words.TakeClass();
  const int32_t id = words.TakeID();
  const std::string viewName = words.TakeText("name");
  const FWRect place = TakePlace(words);

  FWView* view;
  const auto pages = dynamic_cast<FWBranchingControl*>(parent.view);
  if (pages && pages->GetBranchCount() > 0) {
    if (className != BranchItem::kClassName) throw SourceError(line, "this belongs on a page");
    view = GetPage(line, *pages, parent.pages++);
  } else {
    view = MakeView(className, place, words).release();
    if (!view) throw SourceError(line, "\"" + className + "\" is no class of views");
    parent.view->AddLastChild(view);
  }
  TakeCommonOptions(*view, words);
  words.CheckAllTaken();
  view->SetID(id);
  view->SetViewName(viewName);
  view->SetTabOrder(++viewCount);
  return view;
}

std::string LayoutBuilder::Finish(const ResourceSource& source) {
  if (root->GetBounds().IsEmpty())
    throw SourceError(source.heading, "a layout has a \"size = WIDTH HEIGHT\"");
  std::vector<FWView*> unnumbered;
  int32_t lastID = 0;
  PreorderTraversal<FWView> views(root.get(), false);
  for (FWView* view = views.First(); view; view = views.Next()) {
    lastID = std::max(lastID, view->GetID());
    if (view->GetID() == 0) unnumbered.push_back(view);
  }
  for (FWView* view : unnumbered) view->SetID(++lastID);
  return FWWindowLayout::Write(*root, lastID);
}

std::string MakeLayout(const ResourceSource& source) {
  FWInstallControls();  // so that the linker keeps them
  FWInstallColorControls();
  LayoutBuilder builder;
  for (const SourceLine& line : source.lines) builder.AddLine(line);
  return builder.Finish(source);
}

}  // namespace resource_builder
