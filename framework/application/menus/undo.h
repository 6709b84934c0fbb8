#pragma once

#include <cstdint>
#include <deque>
#include <memory>

#include "framework/foundation/text/strings.h"

class FWUserOp;

// Something that was done and can be undone.
class FWUndoable {
 public:
  explicit FWUndoable(std::string_view name = {}) : name(name) {}
  virtual ~FWUndoable() = default;
  FWUndoable(const FWUndoable&) = delete;

  virtual void Commit() { committed = true; }  // before that, it is abandoned in place of being undone
  virtual bool Undo() = 0;
  virtual void Redo() = 0;
  virtual void Abandon() {}
  virtual bool CanUndo() { return true; }  // one that can't leaves its stack

  const FWString& GetName() const { return name; }
  bool IsCommitted() const { return committed; }
  void SetTag(int32_t id) {
    isTagged = true;
    tag = id;
  }
  bool HasTag(int32_t id) const { return isTagged && tag == id; }
  virtual bool IsMarker() const { return false; }

 private:
  const FWDynamicString name;
  bool committed = false;
  bool isTagged = false;
  int32_t tag = -1;
};

// Begins a group of actions.
class FWUndoableMarker : public FWUndoable {
 public:
  FWUndoableMarker() { Commit(); }
  bool Undo() override { return false; }
  void Redo() override {}
  bool IsMarker() const override { return true; }
};

class FWUndoManager {
 public:
  void Add(std::unique_ptr<FWUndoable> action);  // ends all there is to redo
  void AddMarker() { Add(std::make_unique<FWUndoableMarker>()); }
  bool PopMarker();  // false when none is on top
  void DiscardToMarker();

  bool CanUndo();  // not while a marker is on top
  bool CanRedo();
  bool Undo();
  void Redo();
  const FWString& UndoName() const;
  const FWString& RedoName() const;
  FWUndoable* FindTagged(int32_t id) const;
  void SetLevelLimit(int32_t limit);

  // For the items of the Edit menu. True when the title changed.
  bool UpdateUndoItem(FWUserOp* item);
  bool UpdateRedoItem(FWUserOp* item);
  void SetUndoDisabled(bool flag) { isUndoDisabled = flag; }
  bool IsUndoDisabled() const { return isUndoDisabled; }

  // The one that the menu's commands work on; null unless an application sets it.
  static FWUndoManager* GetCurrent();
  static void SetCurrent(FWUndoManager* manager);

 private:
  using Stack = std::deque<std::unique_ptr<FWUndoable>>;  // the newest at the front
  static void DropImpossible(Stack& stack);

  Stack undoStack, redoStack;
  int32_t levelLimit = 20;
  bool isUndoDisabled = false;
};

int FWUndoMenuUpdater(FWUserOp* item);
int FWRedoMenuUpdater(FWUserOp* item);
int FWUndoCommand(FWUserOp* item);
int FWRedoCommand(FWUserOp* item);
