#pragma once

#include <functional>
#include <string>

#include "framework/application/events/event.h"
#include "framework/controls/word_breaks.h"
#include "framework/foundation/text/strings.h"

// The text of a field, and what is selected in it; knows nothing of drawing. Places are bytes and lie between
// characters.
class EditTextEngine {
 public:
  using Accepts = std::function<bool(const FWDynamicString& text)>;

  const FWDynamicString& GetText() const { return text; }
  void SetText(std::string_view newText);  // what was selected stays so, as far as it goes
  int32_t GetLength() const { return text.GetLength(); }

  const FWTextRange& GetSelection() const { return selection; }
  std::string_view GetSelectedText() const;
  int32_t GetAnchor() const { return anchor; }  // the end that stays when the selection is extended
  void SetSelection(int32_t start, int32_t end);
  void SelectUpTo(int32_t end, int32_t fixedEnd);
  void PlaceCaret(int32_t place) { SetSelection(place, place); }

  // Whether the key was one for the text, even if it changed nothing.
  bool HandleKey(const FWEvent& event, bool allowsUndo, const Accepts& accepts);
  bool Replace(std::string_view replacement, const Accepts& accepts);  // what is selected
  std::string WithReplaced(std::string_view replacement) const;
  void Extend(int32_t place);  // as a click with Shift does

 private:
  enum class Edit : uint8_t { none, typing, deletion };

  int32_t PlaceAt(int32_t byte) const;
  int32_t GetMovingEnd() const { return selection.start == anchor ? selection.end : selection.start; }
  void MoveCaret(bool isForwards, bool extends);
  void SaveUndo(Edit edit);
  void Undo(const Accepts& accepts);
  void Delete(bool isForwards, const Accepts& accepts);
  bool Take(const std::string& newText, int32_t caret, const Accepts& accepts);

  FWDynamicString text, undoText;
  FWTextRange selection;
  int32_t anchor = 0;
  Edit lastEdit = Edit::none;
};
