#include "pellix/host/dialogs/control_types.h"

#include <typeindex>
#include <unordered_map>

#include "colorpicker/color_button.h"
#include "colorpicker/color_slider.h"
#include "framework/controls/check_box.h"
#include "framework/controls/divider.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/group.h"
#include "framework/controls/outline/list_box.h"
#include "framework/controls/picture_box.h"
#include "framework/controls/popup.h"
#include "framework/controls/push_button.h"
#include "framework/controls/radio_button_set.h"
#include "framework/controls/scroller.h"
#include "framework/controls/static_text.h"
#include "framework/controls/tab_control.h"
#include "pellix/host/calls.h"
#include "pellix/host/open_gl/gl_view.h"

ZqControlType GetControlType(const FWView& view) {
  static const std::unordered_map<std::type_index, ZqControlType> types = {
      {typeid(PushButton), kZqPushButton},
      {typeid(OKButton), kZqPushButton},
      {typeid(CancelButton), kZqPushButton},
      {typeid(CheckBox), kZqCheckBox},
      {typeid(RadioButtonSet), kZqRadioButtons},
      {typeid(Divider), kZqDivider},
      {typeid(Group), kZqGroup},
      {typeid(TabControl), kZqTabs},
      {typeid(ColorSlider), kZqColorSlider},
      {typeid(Scroller), kZqScroller},
      {typeid(StaticText), kZqStaticText},
      {typeid(EditText), kZqEditText},
      {typeid(ColorButton), kZqColorButton},
      {typeid(ListBox), kZqList},
      {typeid(Popup), kZqPopup},
      {typeid(PictureBox), kZqPicture},
      {typeid(Zq_GLView), kZqOpenGLView},
  };
  const auto found = types.find(typeid(view));
  return found == types.end() ? kZqOtherControl : found->second;
}

int32_t Zq_GetControlType(ZqControl* control) {
  return With(control, 0, [](const FWView& view) { return int32_t(GetControlType(view)); });
}
