#include <algorithm>

#include "framework/application/events/input.h"
#include "framework/application/windows/window.h"
#include "framework/controls/edit_text.h"
#include "framework/foundation/objects/weak_reference.h"
#include "framework/foundation/pictures/clipboard.h"
#include "framework/foundation/text/text.h"

// ---- Mouse ----

int32_t EditText::PlaceUnderMouse() const {
  FWPoint mouse;
  GetWindow()->GetMouse(&mouse);
  GlobalToLocal(&mouse);
  if (mouse.v < textRect.top) return 0;
  if (mouse.v > textRect.bottom) return GetTextLength();
  return OffsetAtX(mouse.h - textRect.left);
}

void EditText::TrackSelection() {
  const int32_t fixedEnd = engine.GetAnchor();
  while (FWStillDown()) {
    const FWTextRange before = engine.GetSelection();
    engine.SelectUpTo(PlaceUnderMouse(), fixedEnd);
    if (before != engine.GetSelection()) RedrawText();
  }
}

// A double click goes on word by word.
void EditText::TrackWords(const FWTextRange& first) {
  while (FWStillDown()) {
    const FWTextRange before = engine.GetSelection();
    const FWTextRange word = FWFindWord(engine.GetText(), PlaceUnderMouse());
    if (word.start < first.start) {
      engine.SelectUpTo(word.start, first.end);
    } else {
      engine.SelectUpTo(std::max(word.end, first.end), first.start);
    }
    if (before != engine.GetSelection()) RedrawText();
  }
}

bool EditText::DoMouseDown(FWEvent& event) {
  if (!isEditable || !isActive) return true;
  FWPoint point = event.localPoint;
  GlobalToLocal(&point);
  const int32_t place = OffsetAtX(point.h - textRect.left);
  const FWTextRange word = FWFindWord(engine.GetText(), place);
  const int64_t now = FWTickCount();
  if (now < lastClick + FWGetDoubleClickTicks() && word == lastWord) {
    lastClick = 0;
    engine.SetSelection(word.start, word.end);
    RedrawText();
    TrackWords(word);
    return true;
  }
  lastClick = now;
  lastWord = word;
  if (event.IsShift()) {
    engine.Extend(place);
  } else {
    engine.PlaceCaret(place);
  }
  RedrawText();
  TrackSelection();
  return true;
}

bool EditText::MouseWithin() {
  FWPoint mouse;
  GetWindow()->GetMouse(&mouse);
  GlobalToLocal(&mouse);
  FWSetCursor(GetWindow()->IsActive() && textRect.Contains(mouse) ? kFWTextCursor : kFWArrowCursor);
  return true;
}

// ---- Keys ----

void EditText::MarkTyping() {
  if (marksTyping && GetWindow()) GetWindow()->SetKeyTarget(this);
}

bool EditText::HandleKey(FWEvent& event) {
  if (!engine.HandleKey(event, hasUndoKey, GetAccepts())) return false;
  RedrawText();
  return true;
}

// The window sees every key too, for Return and Escape.
bool EditText::DoKeyDown(FWEvent& event) {
  if (!isEditable) return false;
  const bool isTaken = HandleKey(event);
  if (isTaken) {
    const WeakReference self(this);
    NotifyControlHit(this);
    if (self && !FWIsNavigationKey(event.GetCharacter())) MarkTyping();
    if (!self) return true;
  }
  return GetWindow()->DoKeyDown(event) || isTaken;
}

bool EditText::DoAutoKey(FWEvent& event) {
  if (!isEditable || !HandleKey(event)) return false;
  NotifyControlHit(this);
  return true;
}

// ---- The Edit commands ----

bool EditText::DoCopy(FWEvent& /*event*/) {
  FWClipboard::Get().Clear();
  FWClipboard::Get().PutData(std::make_unique<FWClipboardText>(engine.GetSelectedText()));
  return true;
}

bool EditText::DoCut(FWEvent& event) {
  if (!isEditable) return true;
  DoCopy(event);
  return DoClear(event);
}

bool EditText::DoClear(FWEvent& /*event*/) {
  if (!isEditable || engine.GetSelection().IsEmpty()) return true;
  engine.Replace({}, nullptr);
  RedrawText();
  MarkTyping();
  return true;
}

static const FWClipboardText* GetClipboardText() {
  return static_cast<FWClipboardText*>(FWClipboard::Get().GetData(typeid(FWClipboardText)));
}

bool EditText::DoPaste(FWEvent& /*event*/) {
  const FWClipboardText* const pasted = GetClipboardText();
  if (!isEditable || !pasted || pasted->GetText().GetLength() == 0) return true;
  if (!engine.Replace(pasted->GetText(), GetAccepts())) return true;
  RedrawText();
  MarkTyping();
  return true;
}

bool EditText::CanPaste() {
  const FWClipboardText* const pasted = GetClipboardText();
  return isEditable && pasted && Accepts(FWDynamicString(engine.WithReplaced(pasted->GetText())));
}

bool EditText::DoSelectAll(FWEvent& /*event*/) {
  SelectAll();
  return true;
}

bool EditText::DoSelectNone(FWEvent& /*event*/) {
  SetSelection(GetTextLength(), GetTextLength());
  return true;
}

static EditText* FindField(FWWindow* window) {
  return dynamic_cast<EditText*>(window->ViewMngr().GetKeyView());
}

static bool AskField(FWWindow* window, bool (FWView::*can)()) {
  EditText* const field = FindField(window);
  return field && (field->*can)();
}

static void TellField(FWWindow* window, bool (FWView::*command)(FWEvent&)) {
  FWEvent event;
  if (EditText* const field = FindField(window)) (field->*command)(event);
}

bool FWFieldCanCut(FWWindow* window) { return AskField(window, &FWView::CanCut); }
bool FWFieldCanCopy(FWWindow* window) { return AskField(window, &FWView::CanCopy); }
bool FWFieldCanClear(FWWindow* window) { return AskField(window, &FWView::CanClear); }
bool FWFieldCanPaste(FWWindow* window) {
  FWClipboard::Get().GetScrap();
  return AskField(window, &FWView::CanPaste);
}

void FWFieldClear(FWWindow* window) { TellField(window, &FWView::DoClear); }
void FWFieldCut(FWWindow* window) {
  TellField(window, &FWView::DoCut);
  FWClipboard::Get().PutScrap();
}
void FWFieldCopy(FWWindow* window) {
  TellField(window, &FWView::DoCopy);
  FWClipboard::Get().PutScrap();
}
void FWFieldPaste(FWWindow* window) {
  FWClipboard::Get().GetScrap();
  TellField(window, &FWView::DoPaste);
}
