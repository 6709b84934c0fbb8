#pragma once

#include "framework/controls/edit_text.h"

class FWOutlineView;
class FWViewableNode;

// A field over the name of an item. It is in no tree, but lies in the contents of its outline. Nobody is told
// of the typing, only of the name at the end.
class OutlineNameEditor : public EditText {
 public:
  OutlineNameEditor(FWOutlineView& outline, FWViewableNode& item, const FWRect& rect);
  FWView* Parent() const override;

  FWViewableNode& GetItem() const { return item; }
  bool RenameItem();  // false when it keeps its name

 private:
  FWOutlineView& outline;
  FWViewableNode& item;
};
