#pragma once

#include "plugins/sdk/host_functions.h"

namespace plugins {

enum class StandardColor {
  black = 33,
  white = 30,
  red = 205,
  green = 341,
  blue = 409,
  cyan = 273,
  magenta = 137,
  yellow = 69
};
ZqRGB LookupColour(StandardColor color);

class CBaseDC {
 public:
  explicit CBaseDC(ZqContext* context) : context(context) {}
  virtual ~CBaseDC() { Zq_DestroyContext(context); }
  CBaseDC(const CBaseDC&) = delete;
  CBaseDC& operator=(const CBaseDC&) = delete;

  void SetForeColor(StandardColor color) const {
    const ZqRGB rgb = LookupColour(color);
    Zq_SetForeColor(context, &rgb);
  }

  ZqContext* const context;
};

// Draws in the dialog that a control is in.
class CDialogDC : public CBaseDC {
 public:
  explicit CDialogDC(ZqControl* control) : CBaseDC(Zq_MakeContextForDialog(Zq_GetControlDialog(control))) {}
};

// The whole picture into the rectangle, or as much of it as there is room for.
void PluginDrawDiskImage(const CBaseDC& drawing, ZqDiskImage* picture, const ZqRect& to, bool isWhole);

}  // namespace plugins
