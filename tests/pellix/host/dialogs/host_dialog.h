#pragma once

#include <gtest/gtest.h>

#include "colorpicker/registered_views.h"
#include "framework/controls/registered_views.h"
#include "pellix/host/files/resource_file.h"
#include "pellix/host/handles.h"
#include "tests/support/scripted_application.h"

// A dialog as a plug-in has it, with one of each control.
class HostDialog : public testing::Test {
 protected:
  static constexpr int32_t kLayout = 300;
  HostDialog() {
    FWInstallControls();
    FWInstallColorControls();
    dialog = Zq_MakeDialog(HandleOf<ZqResourceFile>(&file), kLayout);
  }
  ~HostDialog() override {
    Zq_DestroyDialog(dialog);
    MacCloseResFile(file.number);
  }

  ZqControl* Find(int32_t id) const { return Zq_FindControlByID(dialog, id); }

  // The middle of a control, in the frame.
  desktop::Point On(int32_t id) const {
    FWRect rect = Behind(Find(id))->GetWindowBounds();
    FWPoint middle;
    rect.GetCenter(&middle);
    Behind(dialog)->LocalToGlobal(&middle);
    return {middle.h, middle.v};
  }

  test_support::ScriptedApplication application;
  desktop::ScriptedSide& person = *application.side;
  Zq_ResourceFile file{MacOpenResFile(TEST_PLUGINS "/test_dialog.rsrc")};
  ZqDialog* dialog = nullptr;
};
