#pragma once

#include <string>

#include "framework/application/documents/dialogs.h"
#include "framework/application/documents/questions.h"

class PushButton;

// A message with one to three buttons, as every alert has it. The caller tells it that it is being deleted.
class FWUserMsg : public FWModalDialog {
 public:
  using HitButton = FWQuestion::Answer;

  [[gnu::format(printf, 2, 3)]] explicit FWUserMsg(const char* format, ...);

  void SetIcon(int32_t id) { icon = id; }  // 0 for none
  void SetTitles(const char* newFirst, const char* newSecond = nullptr, const char* newThird = nullptr);
  void SetAlert(bool flag) { isAlert = flag; }             // beeps first
  void SetError(int32_t number) { errorNumber = number; }  // shown beside the buttons, unless it is 0

  // True for the first and the third button. Which one it was, tells GetHitButton().
  bool DoModal() override;
  HitButton GetHitButton() const { return hitButton; }

  void PrepareModal() override;
  bool ValidateOK(FWView* button) override;
  bool DoKeyDown(FWEvent& event) override;
  bool ControlHit(FWView* view) override;

 private:
  struct Layout {
    FWRect icon, message, first, second, third, error;
  };
  Layout CalcLayout() const;
  void AddControls(const Layout& layout);

  std::string text;
  int32_t icon = 140;
  std::string first = "OK", second, third;
  bool isAlert = false;
  int32_t errorNumber = 0;
  HitButton hitButton = FWQuestion::kNone;
  PushButton* thirdButton = nullptr;
};

// As a message, or an alert of the platform while there is no frame for it.
FWQuestion::Answer FWAskWithDialog(const FWQuestion& question);

// False when there is no format, and then nothing is shown.
[[gnu::format(printf, 1, 2)]] bool FWShowMessage(const char* format, ...);
