#include "tools/resource_builder/view_kinds.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "framework/application/views/view_factory.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/picture_box.h"
#include "framework/controls/push_button.h"
#include "framework/controls/static_text.h"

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

// How each control is written in a layout, behind its place.
constexpr ViewKind kViewKinds[] = {
    // "Title", which stands left of the field, inside its place
    {EditText::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       static_cast<EditText&>(view).Init(nullptr, place, words.TakeText().c_str());
     }},
    // image 300
    {PictureBox::kClassName,
     [](FWView& view, const FWRect& place, ViewWords& words) {
       static_cast<PictureBox&>(view).Init(nullptr, place, words.TakeNumber("image"), FourCC("argb"));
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
};

}  // namespace

std::unique_ptr<FWView> MakeView(const std::string& className, const FWRect& place, ViewWords& words) {
  ObjectFactory<FWView>* const factory = ObjectFactory<FWView>::Find(className);
  if (!factory) return nullptr;
  std::unique_ptr<FWView> view(factory->Create());
  const auto kind = std::ranges::find(kViewKinds, className, &ViewKind::className);
  if (kind != std::end(kViewKinds)) {
    kind->initialise(*view, place, words);
  } else {
    view->SetBounds(place);
  }
  return view;
}

}  // namespace resource_builder
