#pragma once

#include <memory>
#include <type_traits>
#include <typeindex>
#include <vector>

#include "framework/foundation/streams/stream.h"

class IFFDispatcher;

// Writes and reads the objects of a class as the payload of a block.
class IFFInterface {
 public:
  virtual ~IFFInterface() = default;
  virtual void Write(FWStream& stream, IFFDispatcher& dispatcher, uint32_t blockType, const void* object) = 0;
  virtual void* Read(FWStream& stream, IFFDispatcher& dispatcher, uint32_t blockType, uint32_t size) = 0;

  void Register(IFFDispatcher& dispatcher, const std::type_info& type, uint32_t blockType);
};

// The blocks that are open in a file, and the classes of objects that it can hold. A block is its type
// (32 bits), the size of its payload (32 bits) and the payload, in which there can be other blocks. Nothing
// is padded. A dispatcher writes or reads, from its first block until no block is open.
class IFFDispatcher {
 public:
  IFFDispatcher() = default;
  IFFDispatcher(const IFFDispatcher&) = delete;

  // The dispatcher owns the handler from here on, except when this throws. One handler can serve several
  // types.
  void RegisterType(const std::type_info& type, uint32_t blockType, IFFInterface* handler);
  void RemoveHandler(IFFInterface* handler);

  void BeginWriteBlock(FWStream& stream, uint32_t type);
  void EndWriteBlock(FWStream& stream, uint32_t type);
  void BeginReadBlock(FWStream& stream, uint32_t* type, uint32_t* size);
  void EndReadBlock(FWStream& stream, uint32_t type, uint32_t size);  // the payload has been read to its end

  // By the class that the object really has. Handlers get the address of the whole object.
  template <class T>
  requires std::is_polymorphic_v<T>
  bool IsRegistered(const T* object) const { return FindType(typeid(*object)) != nullptr; }
  template <class T>
  requires std::is_polymorphic_v<T>
  void WriteObject(FWStream& stream, const T* object) {
    WriteObject(stream, typeid(*object), dynamic_cast<const void*>(object));
  }
  void* ReadObject(FWStream& stream);

 private:
  friend class IFFDispatcherStateGuard;
  enum class Mode { idle, writing, reading };
  struct Entry {
    std::type_index type;
    uint32_t blockType;
    IFFInterface* handler;
  };
  struct OpenBlock {
    Mode before;
    uint32_t type;
    int64_t sizePosition;
    uint32_t size;  // when reading
  };

  const Entry* FindType(std::type_index type) const;
  const Entry* FindBlockType(uint32_t blockType) const;
  void WriteObject(FWStream& stream, std::type_index type, const void* object);
  void CloseBlock();

  std::vector<std::unique_ptr<IFFInterface>> handlers;
  std::vector<Entry> registry;
  std::vector<OpenBlock> openBlocks;
  Mode mode = Mode::idle;
};

// ---- Exceptions ----

struct IFFException : FWException {
  using FWException::FWException;
};
struct IFFIOException : IFFException {
  using IFFException::IFFException;
};
struct IFFRegistryException : IFFException {
  using IFFException::IFFException;
};

struct IFFUnexpectedIFF : IFFIOException {
  IFFUnexpectedIFF() : IFFIOException("an unexpected IFF type was encountered") {}
};
struct IFFUnexpectedSize : IFFIOException {
  IFFUnexpectedSize() : IFFIOException("a IFF block size mismatch occurred") {}
};
struct IFFCantFindType : IFFIOException {
  IFFCantFindType() : IFFIOException("a persistent object type was not registered with the IFF dispatcher") {}
};
struct IFFCantFindIFF : IFFIOException {
  IFFCantFindIFF() : IFFIOException("an IFF type was not registered with the IFF dispatcher") {}
};
struct IFFBlockNotOpen : IFFIOException {
  IFFBlockNotOpen() : IFFIOException("an unbalanced block end function was called") {}
};
struct IFFUnexpectedMode : IFFIOException {
  IFFUnexpectedMode() : IFFIOException("attempted to change the IFF dispatcher's read/write mode") {}
};
struct IFFUnknownVersion : IFFIOException {
  IFFUnknownVersion() : IFFIOException("an unknown IFF block version was encountered") {}
};
struct IFFAlreadyRegisteredIFF : IFFRegistryException {
  IFFAlreadyRegisteredIFF() : IFFRegistryException("an IFF block type was registered twice") {}
};
struct IFFAlreadyRegisteredType : IFFRegistryException {
  IFFAlreadyRegisteredType() : IFFRegistryException("an object type was registered twice") {}
};
