#pragma once

#include <string_view>

#include "common/interface_record.h"

// The one record that Pellix lends to the engine.
InterfaceRec* GetInterfaceRec();
void InitInterfaceRec();
void ForgetLastJob();  // the next one may have nothing to tell

// The texts of the record that Pellix writes itself: the first three as it starts, the others between
// renders.
enum InfoSlot : int32_t {
  kProductSlot = 1,
  kVersionSlot = 3,
  kCreatedSlot = 4,
  kStatusSlot = 43,
  kFileSlot = InterfaceRec::kOutputName,
};
void SetInfoText(InfoSlot slot, std::string_view text);
