#include "framework/foundation/objects/iff_dispatcher.h"

#include <algorithm>

// An operation that fails leaves no block open that it began.
class IFFDispatcherStateGuard {
 public:
  explicit IFFDispatcherStateGuard(IFFDispatcher& dispatcher)
      : dispatcher(dispatcher), blocksBefore(dispatcher.openBlocks.size()) {}
  ~IFFDispatcherStateGuard() {
    if (done) return;
    auto& blocks = dispatcher.openBlocks;
    if (blocks.size() > blocksBefore) blocks.erase(blocks.begin() + ptrdiff_t(blocksBefore), blocks.end());
    if (blocks.empty()) dispatcher.mode = IFFDispatcher::Mode::idle;
  }
  void Done() { done = true; }

 private:
  IFFDispatcher& dispatcher;
  const size_t blocksBefore;
  bool done = false;
};

// ---- Registry ----

void IFFInterface::Register(IFFDispatcher& dispatcher, const std::type_info& type, uint32_t blockType) {
  dispatcher.RegisterType(type, blockType, this);
}

const IFFDispatcher::Entry* IFFDispatcher::FindType(std::type_index type) const {
  const auto found = std::ranges::find(registry, type, &Entry::type);
  return found == registry.end() ? nullptr : &*found;
}

const IFFDispatcher::Entry* IFFDispatcher::FindBlockType(uint32_t blockType) const {
  const auto found = std::ranges::find(registry, blockType, &Entry::blockType);
  return found == registry.end() ? nullptr : &*found;
}

void IFFDispatcher::RegisterType(const std::type_info& type, uint32_t blockType, IFFInterface* handler) {
  if (FindType(type)) throw IFFAlreadyRegisteredType();
  if (FindBlockType(blockType)) throw IFFAlreadyRegisteredIFF();
  registry.push_back({type, blockType, handler});
  const auto isHandler = [&](const auto& owned) { return owned.get() == handler; };
  if (std::ranges::none_of(handlers, isHandler)) handlers.emplace_back(handler);
}

void IFFDispatcher::RemoveHandler(IFFInterface* handler) {
  std::erase_if(registry, [&](const Entry& entry) { return entry.handler == handler; });
  std::erase_if(handlers, [&](const auto& owned) { return owned.get() == handler; });
}

// ---- Blocks ----

void IFFDispatcher::CloseBlock() {
  mode = openBlocks.back().before;
  openBlocks.pop_back();
}

void IFFDispatcher::BeginWriteBlock(FWStream& stream, uint32_t type) {
  IFFDispatcherStateGuard guard(*this);
  if (mode == Mode::reading) throw IFFUnexpectedMode();
  stream.WriteULong(type);
  openBlocks.push_back({mode, type, FWStream::ReserveLong(stream), 0});
  mode = Mode::writing;
  guard.Done();
}

void IFFDispatcher::EndWriteBlock(FWStream& stream, uint32_t type) {
  IFFDispatcherStateGuard guard(*this);
  if (openBlocks.empty()) throw IFFBlockNotOpen();
  if (mode == Mode::reading) throw IFFUnexpectedMode();
  const OpenBlock& block = openBlocks.back();
  if (type != block.type) throw IFFUnexpectedIFF();
  const int64_t size = stream.GetPosition() - block.sizePosition - 4;
  if (size > UINT32_MAX) throw IFFUnexpectedSize();
  FWStream::PatchLong(stream, block.sizePosition, int32_t(size));
  CloseBlock();
  guard.Done();
}

void IFFDispatcher::BeginReadBlock(FWStream& stream, uint32_t* type, uint32_t* size) {
  IFFDispatcherStateGuard guard(*this);
  if (mode == Mode::writing) throw IFFUnexpectedMode();
  *type = stream.ReadULong();
  const int64_t sizePosition = stream.GetPosition();
  *size = stream.ReadULong();
  openBlocks.push_back({mode, *type, sizePosition, *size});
  mode = Mode::reading;
  guard.Done();
}

void IFFDispatcher::EndReadBlock(FWStream& stream, uint32_t type, uint32_t size) {
  IFFDispatcherStateGuard guard(*this);
  if (openBlocks.empty()) throw IFFBlockNotOpen();
  if (mode != Mode::reading) throw IFFUnexpectedMode();
  const OpenBlock& block = openBlocks.back();
  if (type != block.type) throw IFFUnexpectedIFF();
  const int64_t end = block.sizePosition + 4 + block.size;
  if (size != block.size || stream.GetPosition() != end) throw IFFUnexpectedSize();
  CloseBlock();
  guard.Done();
}

// ---- Objects ----

void IFFDispatcher::WriteObject(FWStream& stream, std::type_index type, const void* object) {
  IFFDispatcherStateGuard guard(*this);
  const Entry* const found = FindType(type);
  if (!found) throw IFFCantFindType();
  const Entry entry = *found;  // the handler may register others
  BeginWriteBlock(stream, entry.blockType);
  entry.handler->Write(stream, *this, entry.blockType, object);
  EndWriteBlock(stream, entry.blockType);
  guard.Done();
}

void* IFFDispatcher::ReadObject(FWStream& stream) {
  IFFDispatcherStateGuard guard(*this);
  uint32_t type, size;
  BeginReadBlock(stream, &type, &size);
  const Entry* const entry = FindBlockType(type);
  if (!entry) throw IFFCantFindIFF();
  void* const object = entry->handler->Read(stream, *this, type, size);
  EndReadBlock(stream, type, size);
  guard.Done();
  return object;
}
