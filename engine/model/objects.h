// Pictures, embedded files and whatever else clients keep as named objects. The classes of objects are the
// clients' own.
#pragma once

#include <list>
#include <memory>
#include <optional>
#include <string_view>

#include "engine/model/infobase.h"
#include "engine/model/new_content.h"

// An object that a client has open.
struct tagSRVOBJECT {
  engine::CInfobase& infobase;
  storage::CBResource item;
  bool isNew = false;
  std::optional<engine::NewContent> newContent{};       // open for writing: the whole new content
  std::unique_ptr<engine::NewContent> contentToRead{};  // open for reading: since it was first asked for
};

namespace engine {

class OpenObjects final : public InfobasePart {
 public:
  explicit OpenObjects(CInfobase& infobase) : infobase_(infobase) {}

  // A new object shows when it was stored. Inside a change entry.
  tagSRVOBJECT& Create(std::string_view className, std::string_view name);
  tagSRVOBJECT& OpenForWriting(const STAVID& id);
  tagSRVOBJECT& OpenForReading(const STAVID& id);
  void Free(tagSRVOBJECT& object);

  // Stores what was written; inside a change entry. The handle stays, so that this can be tried again.
  void Store(tagSRVOBJECT& object);
  // The bytes read, fewer only at the end. Throws msg::kInvalidParameter unless it is open for reading.
  size_t Read(tagSRVOBJECT& object, uint32_t offset, std::span<uint8_t> out);

  // Inside a change entry. Open objects are refused.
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
