#pragma once

#include <array>

#include "framework/application/documents/dialogs.h"
#include "framework/foundation/objects/weak_reference.h"

// Changes the font and the colours of a window, and of all windows of documents with it. To be run with
// DoModal().
class WindowPrefDlg : public FWModalDialog {
 public:
  // Is shown at once. Without an owner it belongs to the application.
  WindowPrefDlg(FWDocument* owner, FWWindow& target);

  bool ControlChanged(FWView* view, int32_t phase) override;
  bool ControlHit(FWView* view) override;
  bool ValidateOK(FWView* button) override;
  void DrawGroupFrame(FWDrawContext& context, FWView* group) override;  // an example of it all

 private:
  enum Colored : size_t { kTitleBar, kActiveTitleBar, kTitleText, kContent, kColoredCount };

  struct Channel;
  static const Channel kChannels[3];  // red, green and blue

  void ShowFont();
  void TakeFont();
  FWColor& GetColor();  // the selected one
  void ShowColor();
  void ShowOnSlider(const Channel& channel);
  void ShowAsText(const Channel& channel);
  void ShowChange();  // of the colour, where no channel is told apart
  void TakeSlider(const Channel& channel, float percent);
  void TakeText(const Channel& channel);
  void TakeColorOfPicture();
  void RedrawExample();
  void ApplyTo(FWWindow& window) const;

  const WeakReference<FWWindow> target;
  FWTextStyle font;
  std::array<FWColor, kColoredCount> colors;
  const FWColor secondTextColor;
  bool flag;
  const FWColor contentColorBefore;
  const FWColor usualContentColor = FWGetInterfaceColor(kFWFace);
};
