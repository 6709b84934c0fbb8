#include "framework/controls/registered_views.h"

#include "framework/application/views/view_factory.h"
#include "framework/controls/check_box.h"
#include "framework/controls/command_view.h"
#include "framework/controls/divider.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/group.h"
#include "framework/controls/outline/list_box.h"
#include "framework/controls/picture_box.h"
#include "framework/controls/popup.h"
#include "framework/controls/push_button.h"
#include "framework/controls/radio_button_set.h"
#include "framework/controls/scroller.h"
#include "framework/controls/slider.h"
#include "framework/controls/static_text.h"
#include "framework/controls/tab_control.h"
#include "framework/controls/user_control.h"
#include "framework/controls/user_message.h"

// In one place, so that no linker leaves one out.
template <class Control>
using Registered = SubClassFactory<FWView, Control>;
static Registered<CheckBox> checkBox(CheckBox::kClassName);
static Registered<FWCmdView> commandView(FWCmdView::kClassName);
static Registered<Divider> divider(Divider::kClassName);
static Registered<EditText> editText(EditText::kClassName);
static Registered<ListBox> listBox(ListBox::kClassName);
static Registered<FWOutlineView> outlineView(FWOutlineView::kClassName);
static Registered<FWUserControl> userControl(FWUserControl::kClassName);
static Registered<Group> group(Group::kClassName);
static Registered<PictureBox> pictureBox(PictureBox::kClassName);
static Registered<Popup> popup(Popup::kClassName);
static Registered<PushButton> pushButton(PushButton::kClassName);
static Registered<OKButton> okButton(OKButton::kClassName);
static Registered<CancelButton> cancelButton(CancelButton::kClassName);
static Registered<RadioButtonSet> radioButtonSet(RadioButtonSet::kClassName);
static Registered<Scroller> scroller(Scroller::kClassName);
static Registered<Slider> slider(Slider::kClassName);
static Registered<StaticText> staticText(StaticText::kClassName);
static Registered<TabControl> tabControl(TabControl::kClassName);

void FWInstallControls() { fwAskQuestion = FWAskWithDialog; }
