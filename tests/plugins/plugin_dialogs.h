#pragma once

#include <gtest/gtest.h>

#include "colorpicker/registered_views.h"
#include "framework/controls/registered_views.h"
#include "pellix/host/dialogs/modal_dialog.h"
#include "pellix/host/handles.h"
#include "plugins/sdk/calls.h"
#include "tests/plugins/stand_in_host.h"
#include "tests/support/scripted_application.h"

namespace test_support {

// A person in front of the dialogs that a plug-in shows. Each step finds the controls of the dialog that is
// in front by then, by their numbers.
class PluginDialogs : public testing::Test {
 protected:
  PluginDialogs() {
    FWInstallControls();
    FWInstallColorControls();
  }

  static ZqDialog* Front() {
    return HandleOf<ZqDialog>(dynamic_cast<Zq_ModalDialog*>(GetFrontModalDialog()));
  }
  static ZqControl* Find(int32_t id) { return Zq_FindControlByID(Front(), id); }

  // In the frame, at so many pixels from the control's middle.
  static desktop::Point On(int32_t id, int32_t dx = 0) {
    FWRect rect = Behind(Find(id))->GetWindowBounds();
    FWPoint middle;
    rect.GetCenter(&middle);
    Behind(Front())->LocalToGlobal(&middle);
    return {middle.h + dx, middle.v};
  }

  // One after the other, while the plug-in waits: what one does has happened when the next one comes.
  void Do(std::vector<std::function<void()>> newSteps) {
    steps.assign(newSteps.rbegin(), newSteps.rend());
    person.Then([this] { TakeStep(); });
  }
  std::function<void()> Click(int32_t id, int32_t dx = 0) {
    return [=, this] { person.Click(On(id, dx)); };
  }
  std::function<void()> Type(int32_t id, const std::string& text) {  // in place of what the field has
    return [=, this] {
      Zq_SetKeyControl(Find(id));
      Zq_SetEditTextSelection(Find(id), 0, 1000);
      person.Type(text);
    };
  }
  std::function<void()> ChooseRow(int32_t list, int32_t row) {
    return [=] {
      Zq_SelectListItem(Find(list), Zq_GetListSelectedItem(Find(list)), 0);
      Zq_SelectListItem(Find(list), row, 1);
      Behind(Front())->ControlHit(Behind(Find(list)));
    };
  }
  std::function<void()> Choose(int32_t popup, int32_t item) {  // from 1
    return [=] {
      Zq_SetControlValue(Find(popup), item - 1);
      Behind(Front())->ControlHit(Behind(Find(popup)));
    };
  }
  static std::string TextOf(int32_t id) { return TextOf(Find(id)); }
  static std::string TextOf(ZqControl* control) {
    int32_t size = 1000;
    std::string text(1000, ' ');
    const bool isField = Zq_GetControlType(control) == kZqEditText;
    (isField ? Zq_GetEditTextString : Zq_GetControlTitle)(control, text.data(), &size);
    return text.c_str();
  }

  ScriptedApplication application;
  desktop::ScriptedSide& person = *application.side;

 private:
  void TakeStep() {
    const std::function<void()> step = std::move(steps.back());
    steps.pop_back();
    step();
    if (!steps.empty()) person.Then([this] { TakeStep(); });
  }

  std::vector<std::function<void()>> steps;  // the next one last
};

}  // namespace test_support
