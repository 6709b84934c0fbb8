#include "framework/controls/edit_text_engine.h"

#include <algorithm>

#include "framework/foundation/text/text.h"

// ---- What is selected ----

void EditTextEngine::SetText(std::string_view newText) {
  text = newText;
  SelectUpTo(GetMovingEnd(), anchor);
}

std::string_view EditTextEngine::GetSelectedText() const {
  return text.View().substr(size_t(selection.start), size_t(selection.end - selection.start));
}

// The one that is nearest to a byte, towards the start.
int32_t EditTextEngine::PlaceAt(int32_t byte) const {
  return int32_t(FWWholeCharacters(text, size_t(std::max(byte, 0))));
}

void EditTextEngine::SetSelection(int32_t start, int32_t end) {
  selection = {PlaceAt(start), PlaceAt(end)};
  anchor = selection.start;
}

void EditTextEngine::SelectUpTo(int32_t end, int32_t fixedEnd) {
  SetSelection(std::min(end, fixedEnd), std::max(end, fixedEnd));
  anchor = PlaceAt(fixedEnd);
}

void EditTextEngine::Extend(int32_t place) {
  const bool movesStart =
      place < selection.start || (place < selection.end && selection.end - place >= place - selection.start);
  SelectUpTo(place, movesStart ? selection.end : selection.start);
}

void EditTextEngine::MoveCaret(bool isForwards, bool extends) {
  const auto next = [&](int32_t place) {
    return isForwards ? FWNextCharacter(text, place) : FWPreviousCharacter(text, place);
  };
  if (extends) {
    SelectUpTo(next(GetMovingEnd()), anchor);
  } else if (!selection.IsEmpty()) {
    PlaceCaret(isForwards ? selection.end : selection.start);
  } else {
    PlaceCaret(next(selection.start));
  }
}

// ---- Changes ----

std::string EditTextEngine::WithReplaced(std::string_view replacement) const {
  std::string changed(text.View());
  return changed.replace(size_t(selection.start), size_t(selection.end - selection.start), replacement);
}

bool EditTextEngine::Take(const std::string& newText, int32_t caret, const Accepts& accepts) {
  if (newText != text.View() && accepts && !accepts(FWDynamicString(newText))) return false;
  text = newText;
  PlaceCaret(caret);
  return true;
}

bool EditTextEngine::Replace(std::string_view replacement, const Accepts& accepts) {
  return Take(WithReplaced(replacement), selection.start + int32_t(replacement.size()), accepts);
}

// Before the first change of a run of the same kind.
void EditTextEngine::SaveUndo(Edit edit) {
  if (lastEdit != edit) undoText = text;
  lastEdit = edit;
}

void EditTextEngine::Undo(const Accepts& accepts) {
  const FWDynamicString before = text;
  const std::string undone(undoText.View());
  if (Take(undone, int32_t(undone.size()), accepts)) undoText = before;
}

void EditTextEngine::Delete(bool isForwards, const Accepts& accepts) {
  SaveUndo(Edit::deletion);
  const FWTextRange before = selection;
  if (selection.IsEmpty()) {
    const int32_t caret = selection.start;
    const int32_t other = isForwards ? FWNextCharacter(text, caret) : FWPreviousCharacter(text, caret);
    SetSelection(std::min(caret, other), std::max(caret, other));
  }
  if (!Replace({}, accepts)) SetSelection(before.start, before.end);
}

// ---- Keys ----

bool EditTextEngine::HandleKey(const FWEvent& event, bool allowsUndo, const Accepts& accepts) {
  using namespace key_characters;
  const int32_t character = event.GetCharacter();
  if (event.IsCommand()) {
    if (!allowsUndo || (character | 0x20) != 'z') return false;
    Undo(accepts);
    return true;
  }
  switch (character) {
    case kHome:
    case kPageUp:
    case kUp:
      PlaceCaret(0);
      return true;
    case kEnd:
    case kPageDown:
    case kDown:
      PlaceCaret(GetLength());
      return true;
    case kLeft:
    case kRight:
      MoveCaret(character == kRight, event.IsShift());
      return true;
    case kBackspace:
    case kDelete:
      Delete(character == kDelete, accepts);
      return true;
    default:
      break;
  }
  if (!FWIsPrintableChar(char(character))) return true;  // of no use for a line of text, as Tab is
  SaveUndo(Edit::typing);
  const char single[] = {char(character), 0};
  Replace(event.text[0] ? event.text : single, accepts);
  return true;
}
