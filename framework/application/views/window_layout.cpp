#include "framework/application/views/window_layout.h"

#include <algorithm>
#include <unordered_set>

// ---- The tree ----

namespace {

// Finds the place of each view, starting at the root, and gives it no second one. So there is always one
// tree, whatever the views refer to. Where a view is missing, those behind it go to the end of its parent.
class TreeLinker {
 public:
  TreeLinker(GlobalSerialStream& stream, FWView* root)
      : stream(stream), placed{root}, places{{root, nullptr}} {
    PlaceDescendants();
  }
  bool IsPlaced(FWView* view) const { return placed.contains(view); }

  void PlaceAtParent(FWView* view) {
    FWView* const parent = Find(view->GetStoredLinks()->parent);
    if (!parent || !IsPlaced(parent)) return;
    PlacePeers(view, parent);
    PlaceDescendants();
  }

  void Link() const {
    std::for_each(places.rbegin(), places.rend(), [](const Place& place) {
      if (place.parent) place.parent->AddFirstChild(place.view);
    });
  }

 private:
  struct Place {
    FWView *view, *parent;
  };

  FWView* Find(int32_t reference) const { return dynamic_cast<FWView*>(stream.ResolveRef(reference)); }

  void PlacePeers(FWView* view, FWView* parent) {
    for (; view && placed.insert(view).second; view = Find(view->GetStoredLinks()->nextPeer)) {
      places.push_back({view, parent});
    }
  }
  void PlaceDescendants() {
    for (; finished < places.size(); ++finished) {
      FWView* const view = places[finished].view;
      PlacePeers(Find(view->GetStoredLinks()->firstChild), view);
    }
  }

  GlobalSerialStream& stream;
  std::unordered_set<FWView*> placed;
  std::vector<Place> places;
  size_t finished = 0;  // places whose children have theirs
};

}  // namespace

static void LinkViews(GlobalSerialStream& stream, std::vector<std::unique_ptr<FWView>>& views) {
  TreeLinker linker(stream, views[0].get());
  for (const auto& view : views) {
    if (!linker.IsPlaced(view.get())) linker.PlaceAtParent(view.get());
  }
  linker.Link();
  std::erase_if(views, [&](const std::unique_ptr<FWView>& view) {
    if (linker.IsPlaced(view.get())) return false;
    stream.ForgetObject(view.get());
    return true;
  });
}

// ---- Streams ----

FWWindowLayout FWWindowLayout::Read(GlobalSerialStream& stream) {
  FWWindowLayout layout;
  stream.format = stream.ReadLong();
  layout.lastID = stream.ReadLong();
  for (int32_t left = stream.ReadLong(); left > 0; --left) {
    std::unique_ptr<FWView> view(FWView::CreateFromStream(stream));
    if (view) {
      layout.views.push_back(std::move(view));
    } else if (layout.views.empty()) {
      throw FWReadFailedException();
    } else {
      FWReportAssertion("", "FWViewMngr", 171);
    }
  }
  if (layout.views.empty()) throw FWReadFailedException();
  LinkViews(stream, layout.views);
  return layout;
}

std::string FWWindowLayout::Write(FWView& root, int32_t lastID) {
  GlobalSerialStream stream(nullptr, 0, 0);
  stream.WriteLong(kFormat);
  stream.WriteLong(lastID);
  const int64_t countPosition = stream.ReserveLong();
  int32_t count = 0;
  PreorderTraversal<FWView> views(&root, false);
  for (FWView* view = views.First(); view; view = views.Next()) {
    const FWStr<255> className = view->GetClassName();
    stream.WriteCString(className.GetText(), className.GetLength());
    const int64_t lengthPosition = stream.ReserveLong();
    view->Write(stream);
    stream.PatchSize(lengthPosition);
    ++count;
  }
  stream.PatchLong(countPosition, count);
  stream.EndObjectTable();
  return {reinterpret_cast<const char*>(stream.GetMemoryData()), size_t(stream.GetSize())};
}
