#include "slave/status_window.h"

#include "framework/application/drawing/draw_savers.h"
#include "framework/application/windows/app_state.h"
#include "framework/controls/static_text.h"
#include "pellix/link/host_names.h"
#include "pellix/link/slave_preferences.h"

namespace {

// Labels are black, which nobody can read on this window.
class StatusRow : public StaticText {
 public:
  void Draw(FWDrawContext& context) override {
    const FWForeColorSaver color(context);
    context.SetForeColor(kFWWhite);
    context.MoveTo(GetBounds().left, GetBounds().top + 10);
    context.DrawString(GetText());
  }
};

}  // namespace

Sg_Window::Sg_Window() : FWWindow(kOrdinary) {
  SetHasCloseBox(false);  // the frame around it has one
}

StaticText* Sg_Window::AddRow(int32_t top, const std::string& text) {
  constexpr int32_t kLeft = 10, kHeight = 14;
  auto* const row = new StatusRow;
  row->Init(this, FWRect(kLeft, top, GetContentRect().right, top + kHeight), text, StaticText::kLabel);
  ViewMngr().GetViewTree()->AddLastChild(row);
  return row;
}

bool Sg_Window::CreateInRect(FWDocument* newDocument, const FWRect& rect) {
  if (!FWWindow::CreateInRect(newDocument, rect)) return false;
  SetTitle(GetWin32AppState().GetAppName());
  SetBackColorRGB(0xFF1E5A5A);
  AddRow(15, "Slave:  " + Net_FormatAddress(Net_GetLocalAddress()) + ":" + std::to_string(GetSlavePort()));
  masterRow = AddRow(40, "None");
  jobRow = AddRow(65, "None");
  statusRow = AddRow(90, "None");
  return true;
}

void Sg_Window::ShowStatus(SlaveStatusRecord& record) {
  if (record.IsMasterChanged()) masterRow->SetText(std::string("Master:  ") + record.GetMasterText());
  if (record.IsJobChanged()) jobRow->SetText(std::string("Job:  ") + record.GetJobText());
  if (record.IsStatusChanged()) statusRow->SetText(std::string("Status:  ") + record.GetStatusText());
  record.ClearChanged();
}
