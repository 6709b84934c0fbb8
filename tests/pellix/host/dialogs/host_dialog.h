#pragma once

#include <gtest/gtest.h>

#include <string>

#include "colorpicker/registered_views.h"
#include "framework/controls/registered_views.h"
#include "pellix/host/files/resource_file.h"
#include "pellix/host/handles.h"
#include "tests/support/opened_resources.h"
#include "tests/support/scripted_application.h"

// A dialog as a plug-in has it, with one of each control.
class HostDialog : public testing::Test {
 protected:
  static constexpr int32_t kLayout = 300;
  static constexpr const char* kListing = R"(
WINT 300 Settings
  size = 440 276
  CheckBox 10            at 12 8 0 0          "Options"  governs 11
  Group 11               at 12 26 196 112     "Quality"
    RadioButtonSet 12    at 22 40 0 0         "Draft" "Good" "Best"  selected 1
    Popup 13             at 22 88 186 104     label "Size:" "Small" "Medium" "Large"  selected 1
  Scroller 14            at 12 122 196 136    range 20 120
  TabControl 15          at 208 8 430 138     "Text" "Picture"
    BranchItem
      EditText 16        at 220 40 410 58     "Name:"  tab
      PushButton 17      at 220 70 300 92     "Greet"
    BranchItem
      PictureBox 18      at 220 40 254 74     image 140
  Group 19               at 310 200 430 240   ""  custom
    Divider 28           at 312 210 420 212
  Divider 27             at 12 144 430 146
  ListBox 20             at 12 154 140 240    tab
  FWOutlineView 21       at 150 154 300 240   tab
  ColorButton 22         at 310 154 350 174   color 200 120 40
  ColorSlider 23         at 360 154 430 174   red
  Slider 24              at 310 180 430 190
  FWView 25              at 310 180 430 190
  StaticText 26          at 12 252 0 0        "Ready"
  CancelButton 2         at 276 248 346 270   cancel
  OKButton 1             at 360 245 430 271   default
)";

  HostDialog() {
    FWInstallControls();
    FWInstallColorControls();
    dialog = Zq_MakeDialog(HandleOf<ZqResourceFile>(&file), kLayout);
  }
  ~HostDialog() override { Zq_DestroyDialog(dialog); }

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
  const test_support::OpenedResources resources{test_support::ListedResources(kListing)};
  Zq_ResourceFile file{MacCurResFile()};
  ZqDialog* dialog = nullptr;
};
