#pragma once

#include "framework/application/windows/window.h"

// Takes all input until it is done.
class FWModalDialog : public FWWindow {
 public:
  FWModalDialog() : FWWindow(kModal) {}
  ~FWModalDialog() override;

  virtual void PrepareModal() {}
  virtual bool DoModal();                                       // the result: true for OK
  virtual bool ValidateOK(FWView* /*button*/) { return true; }  // false keeps the dialog open

  // Where there is no person, a dialog takes its default button at once, unless this says that something else
  // is about to end it.
  virtual bool MayEndByItself() const { return false; }

  void Show() override;
  void Hide() override;
  void SetSize(int32_t width, int32_t height) override;
  bool DoKeyDown(FWEvent& event) override;
  bool ControlHit(FWView* view) override;

  void End(bool newResult) {
    isDone = true;
    result = newResult;
  }

  // In the upper part of the screen.
  static void GetAlertPosition(FWRect* out, int32_t width, int32_t height);

 private:
  friend void EndModalDialogs();
  friend void MoveModalDialogsIntoFrame();
  void LeaveStack();

  // One that is shown is whole: it moves into the frame, which grows where that is not enough.
  void KeepWhole();
  void MoveIntoFrame();
  static void MakeRoomForAll();

  bool isDone = false;
  bool result = false;
  FWModalDialog* nextModal = nullptr;  // the one shown before this one
};

int32_t GetModalCount();               // that are shown
FWModalDialog* GetFrontModalDialog();  // shown last
bool IsModalDialogRunning();           // and waits for its end
void EndModalDialogs();                // as if all that are shown were cancelled
void MoveModalDialogsIntoFrame();      // which has another size

// Stays open beside other windows. OK and Cancel delete it.
class FWModelessDialog : public FWWindow {
 public:
  FWModelessDialog() : FWWindow(kOrdinary) {}
  virtual bool DoOK(FWView* /*button*/) { return true; }  // the dialog closes in any case
  bool DoKeyDown(FWEvent& event) override;
  bool ControlHit(FWView* view) override;

 private:
  bool isClosing = false;
};

// The two buttons that end dialogs, as controls mark themselves.
class FWDialogButton {
 public:
  virtual ~FWDialogButton() = default;
  virtual bool Accepts() const = 0;  // true: OK, false: Cancel
};
