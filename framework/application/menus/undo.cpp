#include "framework/application/menus/undo.h"

#include <algorithm>

#include "framework/application/menus/commands.h"
#include "framework/foundation/text/exceptions.h"

// ---- What is done ----

void FWUndoManager::Add(std::unique_ptr<FWUndoable> action) {
  redoStack.clear();
  while (!undoStack.empty() && int64_t(undoStack.size()) >= levelLimit) undoStack.pop_back();
  undoStack.push_front(std::move(action));
  isUndoDisabled = false;
}

void FWUndoManager::SetLevelLimit(int32_t limit) {
  if (limit < 1) FWReportAssertion("", "FWUndoManager");
  levelLimit = limit;
  const size_t most = size_t(std::max(limit, 0));
  while (undoStack.size() + redoStack.size() > most) {
    (undoStack.empty() ? redoStack : undoStack).pop_back();
  }
}

FWUndoable* FWUndoManager::FindTagged(int32_t id) const {
  for (const Stack* stack : {&undoStack, &redoStack}) {
    const auto found = std::ranges::find_if(*stack, [&](const auto& action) { return action->HasTag(id); });
    if (found != stack->end()) return found->get();
  }
  return nullptr;
}

// ---- Groups ----

bool FWUndoManager::PopMarker() {
  if (undoStack.empty() || !undoStack.front()->IsMarker()) return false;
  undoStack.pop_front();
  return true;
}

void FWUndoManager::DiscardToMarker() {
  while (!undoStack.empty() && !PopMarker()) undoStack.pop_front();
  redoStack.clear();
}

// ---- Undo and redo ----

void FWUndoManager::DropImpossible(Stack& stack) {
  while (!stack.empty() && !stack.front()->CanUndo()) stack.pop_front();
}

bool FWUndoManager::CanUndo() {
  DropImpossible(undoStack);
  return !undoStack.empty() && !undoStack.front()->IsMarker();
}

bool FWUndoManager::CanRedo() {
  DropImpossible(redoStack);
  return !redoStack.empty();
}

bool FWUndoManager::Undo() {
  if (!CanUndo()) return false;
  std::unique_ptr<FWUndoable> action = std::move(undoStack.front());
  undoStack.pop_front();
  if (!action->IsCommitted()) {
    action->Abandon();
    return true;
  }
  redoStack.push_front(std::move(action));
  return redoStack.front()->Undo();
}

void FWUndoManager::Redo() {
  if (!CanRedo()) return;
  undoStack.push_front(std::move(redoStack.front()));
  redoStack.pop_front();
  undoStack.front()->Redo();
}

// ---- Menu items ----

static const FWString& NameOfTop(const std::deque<std::unique_ptr<FWUndoable>>& stack) {
  static const FWDynamicString noName;
  if (!stack.empty()) return stack.front()->GetName();
  FWReportAssertion("", "FWUndoManager");
  return noName;
}

const FWString& FWUndoManager::UndoName() const { return NameOfTop(undoStack); }
const FWString& FWUndoManager::RedoName() const { return NameOfTop(redoStack); }

static bool UpdateItem(FWUserOp* item, std::string_view verb, const FWString* name) {
  item->SetFlags(FWUserOp::kDisabled, !name);
  FWDynamicString title(verb);
  if (name) (title += ' ') += name->View();
  return item->SetTitle(title);
}

bool FWUndoManager::UpdateUndoItem(FWUserOp* item) {
  return UpdateItem(item, "Undo", CanUndo() ? &UndoName() : nullptr);
}

bool FWUndoManager::UpdateRedoItem(FWUserOp* item) {
  return UpdateItem(item, "Redo", CanRedo() ? &RedoName() : nullptr);
}

static FWUndoManager*& CurrentManager() {
  static FWUndoManager* manager = nullptr;
  return manager;
}

FWUndoManager* FWUndoManager::GetCurrent() { return CurrentManager(); }
void FWUndoManager::SetCurrent(FWUndoManager* manager) { CurrentManager() = manager; }

static FWUndoManager* GetEnabledManager() {
  FWUndoManager* const manager = FWUndoManager::GetCurrent();
  return manager && !manager->IsUndoDisabled() ? manager : nullptr;
}

int FWUndoMenuUpdater(FWUserOp* item) {
  FWUndoManager* const manager = GetEnabledManager();
  return manager ? manager->UpdateUndoItem(item) : UpdateItem(item, "Undo", nullptr);
}

int FWRedoMenuUpdater(FWUserOp* item) {
  FWUndoManager* const manager = GetEnabledManager();
  return manager ? manager->UpdateRedoItem(item) : UpdateItem(item, "Redo", nullptr);
}

int FWUndoCommand(FWUserOp*) {
  if (FWUndoManager* const manager = FWUndoManager::GetCurrent()) manager->Undo();
  return 0;
}

int FWRedoCommand(FWUserOp*) {
  if (FWUndoManager* const manager = FWUndoManager::GetCurrent()) manager->Redo();
  return 0;
}
