#pragma once

#include "engine/plugins/protocol/host_interface.h"

class FWView;

// By the exact class: a colour button is no push button, though it is derived from one.
ZqControlType GetControlType(const FWView& view);
