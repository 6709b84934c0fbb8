#pragma once

#include "framework/foundation/text/strings.h"

// Decides whether a field may hold a text.
class EditTextFilter {
 public:
  virtual ~EditTextFilter() = default;
  virtual bool Accept(const FWDynamicString& /*text*/) { return true; }
};
