#include "framework/application/menus/undo.h"

#include <gtest/gtest.h>

#include "framework/application/menus/commands.h"
#include "tests/support/recorded_alerts.h"

namespace {

// Writes down what becomes of it.
class Step : public FWUndoable {
 public:
  Step(std::string& log, char name) : FWUndoable(std::string_view(&name, 1)), log(log) { Commit(); }
  ~Step() override { log += "~" + Name() + " "; }
  bool Undo() override { return log += "undo " + Name() + " ", true; }
  void Redo() override { log += "redo " + Name() + " "; }

 private:
  std::string Name() const { return std::string(GetName().View()); }
  std::string& log;
};

struct Sketch : FWUndoable {  // not committed
  explicit Sketch(std::string& log) : log(log) {}
  bool Undo() override { return log += "undone ", true; }
  void Redo() override {}
  void Abandon() override { log += "abandoned "; }
  std::string& log;
};

class Undo : public testing::Test {
 protected:
  void Add(const char* names) {
    for (; *names; ++names) manager.Add(std::make_unique<Step>(log, *names));
  }
  std::string log;
  FWUndoManager manager;
};

}  // namespace

TEST_F(Undo, WalksBackAndForth) {
  Add("abc");
  EXPECT_TRUE(manager.Undo());
  EXPECT_TRUE(manager.Undo());
  manager.Redo();
  EXPECT_EQ(log, "undo c undo b redo b ");
  EXPECT_EQ(manager.UndoName(), "b");
  EXPECT_EQ(manager.RedoName(), "c");

  Add("d");  // nothing to redo any more
  EXPECT_EQ(log, "undo c undo b redo b ~c ");
  EXPECT_FALSE(manager.CanRedo());
}

TEST_F(Undo, KeepsTheNewestActions) {
  Add("12345678901234567890x");
  EXPECT_EQ(log, "~1 ");
  log.clear();
  manager.SetLevelLimit(5);
  EXPECT_EQ(log, "~2 ~3 ~4 ~5 ~6 ~7 ~8 ~9 ~0 ~1 ~2 ~3 ~4 ~5 ~6 ");

  const test_support::RecordedAlerts alerts;
  manager.SetLevelLimit(0);
  EXPECT_EQ(alerts.Count(), 1u);
  Add("y");
  EXPECT_TRUE(manager.CanUndo());
}

TEST_F(Undo, AbandonsWhatWasNeverCommitted) {
  manager.Add(std::make_unique<Sketch>(log));
  manager.Undo();
  EXPECT_EQ(log, "abandoned ");
  EXPECT_FALSE(manager.CanRedo());
}

TEST_F(Undo, StopsAtMarkers) {
  Add("a");
  manager.AddMarker();
  EXPECT_FALSE(manager.Undo());
  EXPECT_TRUE(manager.PopMarker());
  EXPECT_FALSE(manager.PopMarker());
  EXPECT_TRUE(manager.CanUndo());

  manager.AddMarker();
  Add("bc");
  manager.DiscardToMarker();
  EXPECT_EQ(log, "~c ~b ");
  EXPECT_EQ(manager.UndoName(), "a");
}

TEST_F(Undo, NamesTheActionInTheMenu) {
  FWOpItem item(FWMenuDescription{.title = "Undo"});
  FWUndoMenuUpdater(&item);  // nobody manages anything
  EXPECT_TRUE(item.HasFlags(FWUserOp::kDisabled));

  FWUndoManager::SetCurrent(&manager);
  Add("a");
  FWUndoMenuUpdater(&item);
  EXPECT_EQ(item.GetTitle(), "Undo a");
  EXPECT_EQ(item.GetFlags(), uint32_t(FWUserOp::kTitleChanged));
  FWUndoCommand(&item);
  EXPECT_TRUE(manager.UpdateUndoItem(&item));
  EXPECT_FALSE(manager.UpdateUndoItem(&item));
  EXPECT_EQ(item.GetTitle(), "Undo");
  FWRedoMenuUpdater(&item);
  EXPECT_EQ(item.GetTitle(), "Redo a");
  FWUndoManager::SetCurrent(nullptr);
}
