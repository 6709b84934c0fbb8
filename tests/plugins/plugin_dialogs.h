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

// A person in front of the dialogs that a plug-in shows. Each step finds the controls of the dialog that is in front
// by then, by their numbers.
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
  std::function<void()> Replace(int32_t id, const std::string& text) {
    return [=, this] {
      person.Press(On(id), desktop::MouseButton::left, true).Release();  // selects a word, or a number
      person.Type(text);
    };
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
