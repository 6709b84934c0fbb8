#include "pellix/link/shared_memory.h"

#include <string>

#include "common/byte_order.h"
#include "pellix/link/comm.h"
#include "zavuv/special_folders.h"

static constexpr size_t kSizeWord = sizeof(uint32_t);

static std::string PathOf(const char* kind, int32_t key) {
  using namespace Zavuv;
  return (FS_GetSpecialFolder(kFS_ProgramFolder) / (kind + std::to_string(key))).FileText();
}

Comm_SharedMem::Comm_SharedMem(uint32_t size, int32_t key) : mutex(PathOf("Mutex", key)) {
  if (!mutex.IsOpen()) throw Comm_SharedMemX();
  const std::lock_guard lock(mutex);
  memory.emplace(PathOf("Mem", key), kSizeWord + size, mutex);
  if (memory->Bytes().size() < kSizeWord + size) throw Comm_SharedMemX();
  if (memory->IsNew()) StoreLittleEndian(memory->Bytes().data(), size);
  if (GetSize() < size || GetSize() > memory->Bytes().size() - kSizeWord) throw Comm_SharedMemX();
}

void* Comm_SharedMem::GetData() const { return memory->Bytes().data() + kSizeWord; }
uint32_t Comm_SharedMem::GetSize() const { return LoadLittleEndian<uint32_t>(memory->Bytes().data()); }

static std::unique_ptr<Comm_SharedMem> OpenIfPossible(uint32_t size, int32_t key) try {
  return std::make_unique<Comm_SharedMem>(size, key);
} catch (const Comm_SharedMemX&) {
  return nullptr;
}

Comm_SharedMemAccess::Comm_SharedMemAccess(uint32_t size, int32_t key) : memory(OpenIfPossible(size, key)) {}

void Comm_SharedMemAccess::Lock() const {
  if (memory) memory->Lock();
}

void Comm_SharedMemAccess::Unlock() const {
  if (memory) memory->Unlock();
}
