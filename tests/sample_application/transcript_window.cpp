#include "tests/sample_application/transcript_window.h"

#include "framework/controls/edit_text.h"
#include "tests/sample_application/sample_application.h"

namespace sample {

TranscriptWindow::TranscriptWindow() : FWWindow(kOrdinary) {
  SetTitle("Transcript");
  Create(nullptr, 2001);
  transcript = dynamic_cast<FWCmdView*>(ViewMngr().FindViewByID(1));
  transcript->AddEntry(0, "Welcome", "Press Return after each answer,\nand Tab between the fields.");
  Ask();
}

void TranscriptWindow::Ask() {
  transcript->AddEntry(140, "Name, place?");
  transcript->SetPaneText("Ada", 0);
  transcript->SetPaneText("", 1);
  ViewMngr().SetKeyView(transcript->GetPane(0));
}

bool TranscriptWindow::DoKeyDown(FWEvent& event) {
  if (event.GetCharacter() != key_characters::kReturn || !transcript->GetPane(0)) return false;
  FWStr<63> name, place;
  transcript->GetPane(0)->GetText(&name);
  transcript->GetPane(1)->GetText(&place);
  const std::string answer = std::string(name.View()) + " from " + std::string(place.View());
  transcript->RemovePanes();
  transcript->UpdateLastEntry(0, nullptr, answer.c_str());
  Note("hello " + answer);
  Ask();
  return true;
}

bool TranscriptWindow::CanClose() {
  Hide();
  return false;
}

}  // namespace sample
