#include "tools/resource_builder/view_kinds.h"

#include <algorithm>
#include <array>

#include "colorpicker/color_button.h"
#include "colorpicker/color_slider.h"
#include "common/four_char_code.h"
#include "framework/application/views/view_factory.h"
#include "framework/controls/check_box.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/group.h"
#include "framework/controls/picture_box.h"
#include "framework/controls/popup.h"
#include "framework/controls/push_button.h"
#include "framework/controls/radio_button_set.h"
#include "framework/controls/scroller.h"
#include "framework/controls/static_text.h"
#include "framework/controls/tab_control.h"

namespace resource_builder {

namespace {

struct ViewKind {
  std::string_view className;
  void (*initialise)(FWView& view, const FWRect& place, ViewWords& words);
};

template <class Button>
void InitialiseDialogButton(FWView& view, const FWRect& place, ViewWords& words) {
  const std::string title = words.TakeText();
  static_cast<Button&>(view).Init(nullptr, place, title.empty() ? nullptr : title.c_str());
}

// Of these words the one that is there, by its place; 0 for none.
int32_t TakeChoice(ViewWords& words, std::initializer_list<std::string_view> choices) {
  const auto choice =
      std::ranges::find_if(choices, [&](std::string_view each) { return words.TakeFlag(each); });
  return choice == choices.end() ? 0 : int32_t(choice - choices.begin());
}

FWPoint CornerOf(const FWRect& place) { return {place.top, place.left}; }

// How each control is written in a layout, behind its place.
constexpr ViewKind kViewKinds[] = {
    // "Title" off; with "governs 3 governs 4" these can be used only while it is on, with "inverted" while it
    // is off
    {CheckBox::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       auto& box = static_cast<CheckBox&>(view);
       box.Init(nullptr, CornerOf(place), words.TakeText().c_str());
       box.SetState(!words.TakeFlag("off"));
       for (int32_t link = 0; link < CheckBox::kMostLinks; ++link)
         box.SetLinkedView(link, words.TakeNumber("governs"));
       box.SetInvertsLinks(words.TakeFlag("inverted"));
       box.SetWhiteTitle(words.TakeFlag("white"));
     }},
    // color 200 120 40
    {ColorButton::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       std::array<int32_t, 3> color = {};
       words.TakeNumbers("color", color);
       static_cast<ColorButton&>(view).Init(
           nullptr, place, FWColor(255, uint8_t(color[0]), uint8_t(color[1]), uint8_t(color[2])));
     }},
    // hue, or another channel
    {ColorSlider::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       const int32_t channel =
           TakeChoice(words, {"alpha", "red", "green", "blue", "hue", "saturation", "value", "cyan",
                              "magenta", "yellow", "black", "whiteness", "blackness"});
       static_cast<ColorSlider&>(view).Init(nullptr, place, ColorChannel(channel));
     }},
    // "Title", which stands left of the field, inside its place
    {EditText::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       static_cast<EditText&>(view).Init(nullptr, place, words.TakeText().c_str());
     }},
    // "Title" top-center ridge pages 2; else the title is at the top left of a groove
    {Group::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       auto& group = static_cast<Group&>(view);
       const std::string title = words.TakeText();
       const int32_t position = TakeChoice(
           words, {"top-left", "top-center", "top-right", "bottom-left", "bottom-center", "bottom-right"});
       const int32_t style = TakeChoice(words, {"groove", "ridge", "raised", "sunken", "framed", "custom"});
       constexpr Group::Style kStyles[] = {Group::kGroove, Group::kRidge,         Group::kRaised,
                                           Group::kSunken, Group::kSunkenInFrame, Group::kDrawnByWindow};
       group.Init(nullptr, place, title.c_str(), position, kStyles[style]);
       group.SetBranchCount(words.TakeNumber("pages"));
     }},
    // image 300
    {PictureBox::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       static_cast<PictureBox&>(view).Init(nullptr, place, words.TakeNumber("image"), FourCC("argb"));
     }},
    // label "Size:" "First" "Second" selected 1; these count from 0
    {Popup::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       auto& popup = static_cast<Popup&>(view);
       const std::string label = words.TakeText("label");
       auto* const menu = new FWOpMenu(FWMenuDescription{});
       for (const std::string& title : words.TakeTexts()) menu->AppendItem(new FWOpItem({.title = title}));
       popup.SetMenu(menu, true);
       popup.Init(nullptr, place, label.c_str(), words.TakeNumber("selected"), true);
     }},
    // "Title" image 300
    {PushButton::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       const std::string title = words.TakeText();
       static_cast<PushButton&>(view).Init(nullptr, place, title.c_str(), words.TakeNumber("image"));
     }},
    // "Title", unless it is the usual one
    {OKButton::kClassName, InitialiseDialogButton<OKButton>},
    {CancelButton::kClassName, InitialiseDialogButton<CancelButton>},
    // "First" "Second" selected 1; these count from 0
    {RadioButtonSet::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       auto& set = static_cast<RadioButtonSet&>(view);
       const std::vector<std::string> titles = words.TakeTexts();
       set.Init(nullptr, CornerOf(place), std::vector<std::string_view>(titles.begin(), titles.end()));
       set.SetButton(words.TakeNumber("selected"));
     }},
    // range 10 110, which are the parts that can be seen, and all
    {Scroller::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       auto& scroller = static_cast<Scroller&>(view);
       scroller.Init(nullptr, place);
       std::array<int32_t, 2> range = {10, 110};
       words.TakeNumbers("range", range);
       scroller.SetRange(range[0], range[1]);
     }},
    // "Text"; with "block" or "bold block" it fills its place, in lines
    {StaticText::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       const bool isBold = words.TakeFlag("bold"), isBlock = words.TakeFlag("block");
       if (isBold && !isBlock) throw SourceError(words.line, "only a block can be bold");
       static_cast<StaticText&>(view).Init(nullptr, place, words.TakeText(),
                                           isBold    ? StaticText::kBoldBlock
                                           : isBlock ? StaticText::kBlock
                                                     : StaticText::kLabel);
     }},
    // "First" "Second", which are the titles of its pages; left, for tabs at that side
    {TabControl::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       auto& tabs = static_cast<TabControl&>(view);
       const std::vector<std::string> titles = words.TakeTexts();
       tabs.Init(nullptr, place, std::vector<std::string_view>(titles.begin(), titles.end()));
       tabs.SetTabsOnTop(!words.TakeFlag("left"));
     }},
};

// What OpenGL draws in. The class is one of Pellix, and stored as a plain view.
class OpenGLView : public FWView {
 public:
  static constexpr std::string_view kClassName = "Zq_GLView";
  FWStr<255> GetClassName() const override { return FWStr<255>(kClassName); }
};

std::unique_ptr<FWView> CreateView(const std::string& className) {
  if (className == OpenGLView::kClassName) return std::make_unique<OpenGLView>();
  ObjectFactory<FWView>* const factory = ObjectFactory<FWView>::Find(className);
  return std::unique_ptr<FWView>(factory ? factory->Create() : nullptr);
}

}  // namespace

std::unique_ptr<FWView> MakeView(const std::string& className, const FWRect& place, ViewWords& words) {
  std::unique_ptr<FWView> view = CreateView(className);
  if (!view) return nullptr;
  const auto kind = std::ranges::find(kViewKinds, className, &ViewKind::className);
  if (kind != std::end(kViewKinds)) {
    kind->initialise(*view, place, words);
  } else {
    view->SetBounds(place);
  }
  return view;
}

}  // namespace resource_builder
