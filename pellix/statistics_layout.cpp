#include "pellix/statistics_layout.h"

#include "framework/foundation/text/text.h"
#include "pellix/render_record.h"

static constexpr int32_t kRowHeight = 12;

// ---- Tables ----

namespace {

// Labels one below the other, with the texts of consecutive slots to their right.
struct Table {
  int32_t top, left, labelWidth, valueWidth;
  int32_t firstSlot;
  std::vector<const char*> labels;
};

const Table kTables[] = {
    {125,
     0,
     100,
     80,
     6,
     {"Max Memory:", "Free Memory:", "Image Resolution:", "Antialiasing:", "Sampling Level:",
      "Pixel H/V Ratio:", "Field Interlace:", "Image Type:", "Rendering Level:"}},
    {125,
     183,
     77,
     60,
     15,
     {"Perspective:", "Fog/Depth Cue:", "Background:", "Ambient:", "Color Blending:", "Transparencies:",
      "Shadows:", "Textures:", "Reflections:"}},
    {125,
     323,
     77,
     60,
     24,
     {"Lights:", "Groups:", "Coordinates:", "Elements:", "Points:", "Lines:", "Triangles:", "Quadrangles:",
      "Complex:"}},
    {125,
     463,
     102,
     60,
     33,
     {"Inactive Groups:", "Bent Facets:", "Purged Facets:", "XY Clipped Facets:", "Z Clipped Facets:",
      "Added Coords:", "Added Facets:", "Active Coords:", "Active Facets:"}},
    {40, 318, 70, 97, 45, {"Previous:", "Difference:", "Average:", "Total:", "Remaining:", "Completion:"}},
    {40, 483, 70, 97, 51, {"Previous:", "Difference:", "Average:", "Total:", "Remaining:", "Free:"}},
};

}  // namespace

static void AddTable(StatisticsLayout& layout, const Table& table) {
  constexpr int32_t kGap = 3;
  const int32_t labelRight = table.left + table.labelWidth, valueLeft = labelRight + kGap;
  int32_t top = table.top, slot = table.firstSlot;
  for (const char* const label : table.labels) {
    const int32_t bottom = top + kRowHeight;
    layout.labels.push_back({label, {{table.left, top, labelRight, bottom}, TextPlace::kRight}});
    layout.infoItems[slot++] = {{valueLeft, top, valueLeft + table.valueWidth, bottom}};
    top = bottom;
  }
}

// ---- Above the tables ----

static void AddHeadings(StatisticsLayout& layout) {
  layout.labels.insert(layout.labels.end(),
                       {
                           {"Version: ", {{115, 97, 160, 109}}},
                           {"Created: ", {{195, 97, 245, 109}}},
                           {"Estimated Animation Time", {{318, 28, 488, 40}, TextPlace::kCentred}},
                           {"Estimated Animation Size", {{483, 28, 653, 40}, TextPlace::kCentred}},
                           {"File:", {{320, 10, 350, 22}}},
                       });
  layout.infoItems[kProductSlot] = {{15, 85, 335, 97}};
  layout.infoItems[kVersionSlot] = {{160, 97, 195, 109}};
  layout.infoItems[kCreatedSlot] = {{245, 97, 330, 109}};
  layout.infoItems[kStatusSlot] = {{450, 10, 590, 22}};
  layout.infoItems[kFileSlot] = {.rect = {350, 10, 450, 22},
                                 .isInternational = FWGetInternationalText() != 0};
}

// ---- Around the boxes ----

namespace {

// One row of text above a box, and one below it.
class Around {
 public:
  explicit Around(const FWRect& box) : box(box) {}

  TextPlace LeftHalfAbove() const { return {Above(box.left, box.left + width / 2)}; }
  TextPlace RightHalfAbove() const { return {Above(box.right - width / 2, box.right), TextPlace::kRight}; }
  TextPlace LeftTwoThirdsAbove() const { return {Above(box.left, box.left + 2 * width / 3)}; }
  TextPlace RightThirdAbove() const {
    return {Above(box.left + 2 * width / 3, box.right), TextPlace::kRight};
  }
  TextPlace LeftThirdBelow() const { return {Below(box.left, box.left + width / 3)}; }
  TextPlace RightThirdBelow() const { return {Below(box.right - width / 3, box.right), TextPlace::kRight}; }
  TextPlace MiddleThirdBelow() const {
    const int32_t left = box.left + width / 3;
    return {Below(left, box.right - (box.right - left) / 2), TextPlace::kCentred};
  }

 private:
  static constexpr int32_t kGap = 4;
  FWRect Above(int32_t left, int32_t right) const {
    return {left, box.top - kGap - kRowHeight, right, box.top - kGap};
  }
  FWRect Below(int32_t left, int32_t right) const {
    return {left, box.bottom + kGap, right, box.bottom + kGap + kRowHeight};
  }

  const FWRect box;
  const int32_t width = box.Width();
};

}  // namespace

StatisticsLayout::StatisticsLayout() {
  for (const Table& table : kTables) AddTable(*this, table);
  AddHeadings(*this);

  const Around progress(progressBox);
  progressItems = {{InterfaceRec::kTitleChanged, progress.LeftTwoThirdsAbove()},
                   {InterfaceRec::kItemChanged, progress.MiddleThirdBelow()},
                   {InterfaceRec::kNumber1Changed, progress.LeftThirdBelow()},
                   {InterfaceRec::kNumber2Changed, progress.RightThirdBelow()},
                   {InterfaceRec::kNumber3Changed, progress.RightThirdAbove()}};

  const Around frames(frameBox);
  labels.push_back({"Frame", frames.MiddleThirdBelow()});
  labels.push_back({"Animating", frames.LeftHalfAbove()});
  frameItems = {{InterfaceRec::kCurrentFrameChanged, frames.RightHalfAbove()},
                {InterfaceRec::kFirstFrameChanged, frames.LeftThirdBelow()},
                {InterfaceRec::kLastFrameChanged, frames.RightThirdBelow()}};
}
