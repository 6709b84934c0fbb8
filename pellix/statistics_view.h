#pragma once

#include "common/interface_record.h"
#include "framework/application/views/view.h"
#include "framework/controls/shared_picture.h"
#include "pellix/statistics_layout.h"

// Fills the main window with what the engine tells through its record: statistics, progress and a preview.
class Pel_InterfaceRecView : public FWView {
 public:
  static constexpr FWColor kBackground{255, 50, 100, 150};

  explicit Pel_InterfaceRecView(FWWindow* window);  // lends the engine the pixels of the preview
  ~Pel_InterfaceRecView() override;

  void Draw(FWDrawContext& context) override;
  void UpdateFromInterfaceRec();  // draws what the record marks as changed, and clears the marks

 private:
  void DrawPicture(FWDrawContext& context) const;
  void DrawPreview(FWDrawContext& context, const InterfaceRect& part);
  void DrawProgress(FWDrawContext& context, uint32_t changes) const;
  void DrawFrames(FWDrawContext& context, uint32_t changes) const;

  InterfaceRec& record;
  const StatisticsLayout layout;
  ImageBuffer preview;
  FWSharedPicture runningPicture, pausedPicture;
};
