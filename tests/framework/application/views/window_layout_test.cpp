#include "framework/application/views/window_layout.h"

#include <gtest/gtest.h>

#include <random>

#include "framework/application/views/container_views.h"
#include "framework/application/views/view_factory.h"
#include "tests/support/recorded_alerts.h"
#include "tests/support/stored_bytes.h"

namespace {

using test_support::RecordedAlerts;
using test_support::StoredBytes;

class Pages : public FWBranchingControl {
 public:
  const FWString& GetName() const override {
    static const FWStr<31> name("Pages");
    return name;
  }
};
SubClassFactory<FWView, Pages> pagesFactory("Pages");

struct Tree {
  FWView* root = nullptr;
  std::vector<FWView*> views;  // as they were stored

  explicit Tree(const std::string& bytes) {
    GlobalSerialStream stream(bytes.data(), int32_t(bytes.size()), 1);
    FWWindowLayout layout = FWWindowLayout::Read(stream);
    for (auto& view : layout.views) views.push_back(view.release());
    for (FWView* view : views) view->ResolveReferences(stream);
    root = views[0];
  }
  ~Tree() { root->DeleteTree(); }
  Tree(const Tree&) = delete;
};

// Such as "1(2 3(4))", by ids.
std::string Shape(const FWView& view) {
  std::string shape = std::to_string(view.GetID());
  if (!view.FirstChild()) return shape;
  shape += '(';
  for (const FWView* child = view.FirstChild(); child; child = child->NextPeer()) {
    EXPECT_EQ(child->Parent(), &view);
    if (child->PreviousPeer()) shape += ' ';
    shape += Shape(*child);
  }
  return shape + ')';
}

struct StoredView {
  const char* className;
  int32_t id;  // its index in the table of objects too
  int32_t parent, firstChild, previousPeer, nextPeer;
};

std::string Layout(const std::vector<StoredView>& views, int32_t tableSize = 100) {
  StoredBytes layout;
  layout.Put(uint8_t(1), tableSize, 2, 50, int32_t(views.size()));
  for (const StoredView& view : views) {
    StoredBytes body;
    const auto kNo = uint8_t(0), kVersion = uint8_t(1);
    body.Put(kVersion, kVersion, kVersion, view.id, 0, view.parent, view.firstChild, view.previousPeer,
             view.nextPeer);
    body.Put(kNo, int16_t(3), int16_t(4), int16_t(10), int16_t(20), int16_t(30), int16_t(40), kNo, uint8_t(1),
             kNo);
    body.Raw("name").Put(kNo, view.id, 7, kNo);
    layout.Raw(view.className).Put(kNo, int32_t(body.bytes.size())).Raw(body.bytes);
  }
  return layout.bytes;
}

TEST(WindowLayout, ViewsHaveWhatIsStored) {
  const Tree tree(Layout({{"ParentWindow", 1, 0, 2, 0, 0}, {"FWView", 2, 1, 0, 0, 0}}));
  ASSERT_EQ(Shape(*tree.root), "1(2)");
  const FWView& view = *tree.views[1];
  EXPECT_TRUE(dynamic_cast<ParentWindow*>(tree.root));
  EXPECT_EQ(view.GetBounds(), FWRect(20, 10, 40, 30));
  EXPECT_EQ(view.GetLocation(), (FWPoint{3, 4}));
  EXPECT_EQ(view.GetViewName(), "name");
  EXPECT_EQ(view.GetTabOrder(), 7);
  EXPECT_TRUE(view.IsCancelButton());
  EXPECT_FALSE(view.IsDefaultButton());
  EXPECT_TRUE(view.IsVisible());  // though it was stored as hidden
}

TEST(WindowLayout, WritesWhatItReads) {
  auto* const root = new ParentWindow;
  auto* const pages = new Pages;
  root->AddLastChild(pages);
  pages->SetBranchCount(3);
  pages->SetCurrentBranch(1);
  pages->GetBranch(1)->AddLastChild(new FWView);
  root->AddLastChild(new FWView);
  pages->EstablishDependancy(root->LastChild());
  int32_t id = 0;
  PreorderTraversal<FWView> views(root, false);
  for (FWView* view = views.First(); view; view = views.Next()) view->SetID(++id);

  const std::string bytes = FWWindowLayout::Write(*root, id);
  root->DeleteTree();
  const Tree tree(bytes);
  EXPECT_EQ(Shape(*tree.root), "1(2(3 4(5) 6) 7)");
  const auto& read = dynamic_cast<Pages&>(*tree.views[1]);
  EXPECT_EQ(read.GetCurrentIndex(), 1);
  EXPECT_EQ(read.GetBranchCount(), 3);
  EXPECT_FALSE(read.GetBranch(0)->IsVisible());
  tree.root->SetVisible(false);  // as the one that was written
  EXPECT_EQ(FWWindowLayout::Write(*tree.root, id), bytes);
}

TEST(WindowLayout, LinksAlwaysMakeOneTree) {
  const RecordedAlerts alerts;
  const struct {
    const char* what;
    std::vector<StoredView> views;
    const char* shape;
  } cases[] = {
      {"an unknown class between peers",
       {{"FWView", 1, 0, 2, 0, 0},
        {"FWView", 2, 1, 0, 0, 3},
        {"fwview", 3, 1, 0, 2, 4},
        {"FWView", 4, 1, 6, 3, 5},
        {"FWView", 5, 1, 0, 4, 0},
        {"FWView", 6, 4, 0, 0, 0}},
       "1(2 4(6) 5)"},
      {"an unknown class around others",
       {{"FWView", 1, 0, 2, 0, 0}, {"Unknown", 2, 1, 3, 0, 0}, {"FWView", 3, 2, 0, 0, 0}},
       "1"},
      {"views in each other",
       {{"FWView", 1, 2, 2, 0, 0},
        {"FWView", 2, 1, 1, 0, 0},
        {"FWView", 3, 4, 4, 0, 0},
        {"FWView", 4, 3, 3, 0, 0}},
       "1(2)"},
      {"peers in a circle",
       {{"FWView", 1, 0, 2, 0, 1}, {"FWView", 2, 1, 2, 3, 3}, {"FWView", 3, 1, 0, 2, 2}},
       "1(2 3)"},
      {"the same index twice",
       {{"FWView", 1, 0, 2, 0, 0}, {"FWView", 2, 1, 0, 0, 0}, {"FWView", 2, 1, 0, 0, 0}},
       "1(2 2)"},
  };
  for (const auto& [what, views, shape] : cases) EXPECT_EQ(Shape(*Tree(Layout(views)).root), shape) << what;
}

TEST(WindowLayout, RefusesWhatIsCutOff) {
  const RecordedAlerts alerts;
  const std::string bytes = Layout({{"FWView", 1, 0, 2, 0, 0}, {"FWView", 2, 1, 0, 0, 0}}, INT32_MAX);
  EXPECT_EQ(Shape(*Tree(bytes).root), "1(2)");
  for (size_t size = 0; size < bytes.size(); ++size) {
    EXPECT_THROW(Tree(bytes.substr(0, size)), FWStreamException) << size;
  }
  EXPECT_THROW(Tree(Layout({{"Unknown", 1, 0, 0, 0, 0}})), FWStreamException);
  EXPECT_THROW(Tree(Layout({})), FWStreamException);
}

// A record that lies about its content costs its own view at most.
TEST(WindowLayout, SurvivesRandomBytes) {
  const RecordedAlerts alerts;
  const std::string bytes = Layout({{"ParentWindow", 1, 0, 2, 0, 0},
                                    {"Pages", 2, 1, 4, 0, 3},
                                    {"FWView", 3, 1, 0, 2, 0},
                                    {"BranchItem", 4, 2, 0, 0, 0}});
  std::mt19937 random(1);
  int32_t count = 0;
  for (int i = 0; i < 5000; ++i) {
    std::string damaged = bytes;
    for (uint32_t left = random() % 4 + 1; left > 0; --left)
      damaged[random() % bytes.size()] = char(random());
    try {
      const Tree tree(damaged);
      PreorderTraversal<FWView> views(tree.root, false);
      size_t reached = 0;
      for (FWView* view = views.First(); view; view = views.Next()) ++reached;
      ASSERT_EQ(reached, tree.views.size());
      ++count;
    } catch (const FWStreamException&) {
    }
  }
  EXPECT_GT(count, 100);
}

}  // namespace
