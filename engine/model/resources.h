// Named data of an infobase that is no record text: styles, objects such as pictures, and properties.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/model/infobase.h"
#include "engine/model/new_content.h"

namespace engine {

enum ResourceKind : uint16_t {
  kParaStyles = 2,
  kCharStyles = 3,
  kLinkStyles = 4,
  kObjects = 5,             // type: the class of the object
  kInfobaseProperties = 6,  // of the infobase itself
  kObjectProperties = 7,    // type: the object's ID, see SrvMgr_ConstructPropertyTypeName
};

// Unique together. At most 127 characters of type and name count.
struct ResourceKey {
  uint16_t kind = 0;
  std::string_view type;
  std::string_view name;
};

// Reading.
std::optional<STAVID> FindResourceId(CInfobase& infobase, const ResourceKey& key);
// Throws TAV_NOT_FOUND when there is none.
storage::CBResource GetResource(CInfobase& infobase, const STAVID& id);
std::vector<uint8_t> ReadResource(CInfobase& infobase, const storage::CBResource& resource);
// The same in pieces. When it throws, what it has given is not all.
void ReadResource(CInfobase& infobase, const storage::CBResource& resource,
                  const NewContent::ChunkHandler& handleChunk);

// These run inside a change entry, which undoes what was done when they throw. Others who edit the infobase
// are kept off the items until the save.
STAVID AddResource(CInfobase& infobase, const ResourceKey& key, common::Bytes data);
void WriteResource(CInfobase& infobase, const ResourceKey& key, common::Bytes data);  // adds what is missing
STAVID RemoveResource(CInfobase& infobase, const ResourceKey& key);
void RenameResource(CInfobase& infobase, const ResourceKey& key, std::string_view newName);

// For contents that are written through a handle. First the ID, which refuses a name that is taken.
STAVID ReserveResourceId(CInfobase& infobase, const ResourceKey& key);
storage::CBResource MakeResource(CInfobase& infobase, const ResourceKey& key, const STAVID& id);
enum class CompressionChoice { kNever, kIfSmaller };
void StoreResource(CInfobase& infobase, storage::CBResource resource, common::Bytes data,
                   CompressionChoice compression);
void StoreResource(CInfobase& infobase, storage::CBResource resource, NewContent& content);
// The item once nobody else can change it, or give its name away, until the infobase is saved or rolled back.
storage::CBResource LockResource(CInfobase& infobase, const STAVID& id);
void DeleteResource(CInfobase& infobase, const STAVID& id);

// The type of an object's properties: the words of its ID in base 36, such as "1:2:z:10".
std::string SrvMgr_ConstructPropertyTypeName(const STAVID& object);

}  // namespace engine
