#include "pellix/render_record.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <string>

#include "pellix/program_files.h"
#include "platform/folders.h"

static struct {
  InterfaceRec record;
  std::string programPath;  // to which the record points
} lent;

InterfaceRec* GetInterfaceRec() { return &lent.record; }

void SetInfoText(InfoSlot slot, std::string_view text) {
  lent.record.infoText[slot - 1] = TempPString(text);
  lent.record.infoChanged[slot] = lent.record.infoChanged[0] = 1;
}

static std::string DateOf(const std::string& path) {
  int64_t time = 0;
  if (platform::GetFileTime(path.c_str(), time) != platform::FileError::none) return "";
  const std::tm date = LocalTime64(time);
  char text[40];
  std::snprintf(text, sizeof text, "%02d/%02d/%4d", date.tm_mon + 1, date.tm_mday, date.tm_year + 1900);
  return text;
}

void InitInterfaceRec() {
  InterfaceRec& record = *std::construct_at(&lent.record);
  lent.programPath = GetProgramPath();
  record.programPath = lent.programPath.c_str();
  std::ranges::fill(record.infoChanged, 1);
  SetInfoText(kProductSlot, "Brennic Pellix, the renderer for 3D animation");
  SetInfoText(kVersionSlot, "8.0");
  SetInfoText(kCreatedSlot, DateOf(lent.programPath));
}

void ForgetLastJob() {
  InterfaceRec& record = lent.record;
  for (int32_t slot = kCreatedSlot + 1; slot <= InterfaceRec::kInfoSlots; ++slot) {
    SetInfoText(InfoSlot(slot), "");
  }
  record.progressTitle = record.progressItem = {};
  std::ranges::fill(record.progressNumber, 0);
  std::ranges::fill(record.barFraction, 0.0f);
  std::ranges::fill(record.barColor, InterfaceColor());
  record.currentFrame = record.firstFrame = record.lastFrame = 0;
  record.progressChanges = record.frameChanges = ~0u;
  std::fill_n(record.previewPixels, int64_t{record.previewBounds.bottom} * record.previewRowBytes, 0);
}
