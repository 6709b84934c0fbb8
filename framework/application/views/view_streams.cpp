#include <algorithm>

#include "framework/application/views/view.h"
#include "framework/application/views/view_factory.h"
#include "framework/application/views/view_manager.h"
#include "framework/application/windows/window.h"
#include "framework/foundation/streams/memory_stream.h"

// A view is stored as its classes, the outermost first: each begins with its version, and goes on with its
// base before its own fields. That of this class, with big-endian numbers:
//
//   version (8 bits); links in the tree: version (8), the dependable object, references to parent, first
//     child, previous and next peer
//   disabled (8)   location: v, h (16 each)   bounds: top, left, bottom, right (16 each)
//   default button, cancel button, visible (8 each)   name, up to a 0
//   id, place in the tab order (32 each)   is in the tab order (8)
//
// The dependable object: version (8), its index (32), number of dependents (32), references to these.

static SubClassFactory<FWView, FWView> viewFactory("FWView");

static constexpr int32_t kVersion = 1;

// ---- One record ----

namespace {

// The stream ends with the record while it is read, and goes on behind it afterwards.
class RecordLimits {
 public:
  RecordLimits(GlobalSerialStream& stream, int32_t length)
      : stream(stream), memory(dynamic_cast<FWMemoryStream*>(&stream.GetStream())) {
    if (length < 0 || length > stream.GetSize() - stream.GetPosition()) throw FWReadFailedException();
    end = stream.GetPosition() + length;
    if (memory) endOfStream = memory->SetEnd(end);
  }
  ~RecordLimits() {
    if (memory) memory->SetEnd(endOfStream);
    stream.SetPosition(end);
  }
  RecordLimits(const RecordLimits&) = delete;

 private:
  GlobalSerialStream& stream;
  FWMemoryStream* const memory;
  int64_t end = 0, endOfStream = 0;
};

}  // namespace

FWView* FWView::CreateFromStream(GlobalSerialStream& stream) {
  FWStr<255> className;
  stream.ReadCString(className);
  const RecordLimits limits(stream, stream.ReadLong());
  ObjectFactory<FWView>* const factory = ObjectFactory<FWView>::Find(className);
  if (!factory) return nullptr;
  std::unique_ptr<FWView> view(factory->Create());
  try {
    view->Read(stream);
  } catch (const FWStreamException&) {
    stream.ForgetObject(view.get());
    return nullptr;
  }
  return view.release();
}

// ---- Reading ----

void FWView::ReadDependable(GlobalSerialStream& stream) {
  if (stream.ReadClassVersion("Dependable") != kVersion) FWReportAssertion("", "FWView", 602);
  serialIndex = stream.ReadLong();
  const int64_t count = stream.ReadLong(), left = stream.GetSize() - stream.GetPosition();
  if (count < 0 || count > left / int64_t(sizeof(int32_t))) throw FWReadFailedException();
  storedLinks->dependents.resize(size_t(count));
  std::ranges::generate(storedLinks->dependents, [&] { return stream.ReadObjectRef(); });
  stream.RegisterObject(this);
}

void FWView::ReadTreeNode(GlobalSerialStream& stream) {
  if (stream.ReadClassVersion("DependableTreeNode") != kVersion) FWReportAssertion("", "FWView", 671);
  storedLinks = std::make_unique<StoredLinks>();
  ReadDependable(stream);
  storedLinks->parent = stream.ReadObjectRef();
  storedLinks->firstChild = stream.ReadObjectRef();
  stream.ReadObjectRef();  // the previous peer, which has this one as its next
  storedLinks->nextPeer = stream.ReadObjectRef();
}

void FWView::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion("FWView");
  window = FWViewMngr::GetLoadingWindow();
  SetTarget(window);
  ReadTreeNode(stream);
  if (version != kVersion) {
    FWReportAssertion("Unknown 'FWView' version", "FWView", 749);
    return;
  }
  disabled = stream.ReadByte();
  stream.ReadFormat(&location, "2s", sizeof location);
  stream.ReadFormat(&bounds, "4s", sizeof bounds);
  isDefaultButton = stream.ReadByte();
  isCancelButton = stream.ReadByte();
  stream.ReadByte();  // a view that was read is visible
  stream.ReadCString(viewName);
  id = stream.ReadLong();
  tabOrder = stream.ReadLong();
  inTabList = stream.ReadByte();
}

void FWView::ResolveReferences(GlobalSerialStream& stream) {
  const std::unique_ptr<StoredLinks> links = std::move(storedLinks);
  if (!links) return;
  for (const int32_t reference : links->dependents) {
    if (const auto dependent = dynamic_cast<FWView*>(stream.ResolveRef(reference))) {
      EstablishDependancy(dependent);
    }
  }
  SetTarget(window);
}

// ---- Writing ----

void FWView::WriteDependable(GlobalSerialStream& stream) {
  stream.RegisterObject(this);
  stream.WriteClassVersion("Dependable", kVersion);
  stream.WriteLong(serialIndex);
  const int64_t countPosition = stream.ReserveLong();
  int32_t count = 0;
  for (const DNode* node = GetNode().FirstChild(); node; node = node->NextPeer()) {
    const auto dependent = dynamic_cast<FWView*>(node->GetTarget());
    if (dependent) {
      stream.WriteObjectRef(dependent);
      ++count;
    } else {
      FWReportAssertion("", "FWView", 636);
    }
  }
  stream.PatchLong(countPosition, count);
}

void FWView::WriteTreeNode(GlobalSerialStream& stream) {
  stream.WriteClassVersion("DependableTreeNode", kVersion);
  WriteDependable(stream);
  for (FWView* const view : {Parent(), FirstChild(), PreviousPeer(), NextPeer()}) stream.WriteObjectRef(view);
}

void FWView::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion("FWView", kVersion);
  WriteTreeNode(stream);
  stream.WriteByte(disabled);
  stream.WriteFormat(&location, "2s");
  stream.WriteFormat(&bounds, "4s");
  stream.WriteByte(isDefaultButton);
  stream.WriteByte(isCancelButton);
  stream.WriteByte(visible);
  stream.WriteString(viewName);
  stream.WriteLong(id);
  stream.WriteLong(tabOrder);
  stream.WriteByte(inTabList);
}
