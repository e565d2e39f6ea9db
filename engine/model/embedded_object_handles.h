// Named objects, such as pictures and embedded files. Clients can use any names for the classes of objects.
#pragma once

#include <list>
#include <memory>
#include <optional>
#include <string_view>

#include "engine/model/disk_backed_buffer.h"
#include "engine/model/infobase.h"

// An object that a client has opened.
struct tagSRVOBJECT {
  engine::CInfobase& infobase;
  storage::CBResource item;
  bool isNew = false;
  // Set if the object is open for writing. Contains the complete new content.
  std::optional<engine::DiskBackedBuffer> newContent{};
  // Set after the first read if the object is open for reading. Contains the complete content.
  std::unique_ptr<engine::DiskBackedBuffer> contentToRead{};
};

namespace engine {

class EmbeddedObjectHandles final : public InfobasePart {
 public:
  explicit EmbeddedObjectHandles(CInfobase& infobase) : infobase_(infobase) {}

  // Creates an object, which doesn't become visible until it is stored. Must be called inside
  // `RunForChanging`.
  tagSRVOBJECT& Create(std::string_view className, std::string_view name);
  tagSRVOBJECT& OpenForWriting(const STAVID& id);
  tagSRVOBJECT& OpenForReading(const STAVID& id);
  void Free(tagSRVOBJECT& openObject);

  // Stores the new content. Must be called inside `RunForChanging`. The handle remains open, so that the
  // content can be stored again if an error occurs.
  void Store(tagSRVOBJECT& object);
  // Returns the number of bytes that were read. This is less than requested only at the end of the object.
  // Throws msg::kInvalidParameter if the object isn't open for reading.
  size_t Read(tagSRVOBJECT& object, uint32_t offset, std::span<uint8_t> out);

  // These functions must be called inside `RunForChanging`. They fail if the object is open.
  void Destroy(std::string_view className, std::string_view name);
  void Rename(std::string_view className, std::string_view oldName, std::string_view newName);

  bool HasOpenHandles() const override { return !open_.empty(); }

 private:
  STAVID Get(std::string_view className, std::string_view name);
  bool IsOpen(const STAVID& id) const;
  tagSRVOBJECT& Add(storage::CBResource item);

  CInfobase& infobase_;
  std::list<std::unique_ptr<tagSRVOBJECT>> open_;
};

}  // namespace engine
