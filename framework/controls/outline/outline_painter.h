#pragma once

#include "framework/controls/outline/outline_images.h"
#include "framework/controls/outline/outline_layout.h"
#include "framework/controls/outline/outline_rows.h"

class FWOutlineView;

// Draws what is in the rows of an outline.
class OutlinePainter {
 public:
  OutlinePainter(FWDrawContext& context, const FWOutlineView& outline);

  void DrawRow(int32_t index, const OutlineRow& row, bool withName) const;
  void DrawSeparator(int32_t index, const FWRect& area) const;
  void DrawColumnLines(const FWRect& area) const;

 private:
  void DrawNumber(int32_t index, const OutlineRow& row) const;
  void DrawFlags(int32_t index, const FWViewableNode& item) const;
  void DrawTriangle(int32_t index, const FWViewableNode& item) const;
  void DrawTreeLines(int32_t index, const OutlineRow& row) const;
  void DrawIcon(const OutlineRow& row) const;
  void DrawName(const OutlineRow& row) const;

  FWDrawContext& context;
  const FWOutlineView& outline;
  const OutlineLayout layout;
  const OutlineImagesUser images;
};
