#pragma once

#include "framework/application/drawing/draw_context.h"
#include "framework/application/menus/popup_level.h"

// Both count from the corner of the level's window.
void DrawPopupMenuLevel(FWDrawContext& context, const PopupMenuLevel& level);
void DrawPopupMenuItem(FWDrawContext& context, const PopupMenuLevel& level, const FWUserOp& item);
