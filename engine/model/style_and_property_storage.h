// Resources are named data other than record texts: styles, objects such as pictures, and properties.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/model/disk_backed_buffer.h"
#include "engine/model/infobase.h"

namespace engine {

enum ResourceKind : uint16_t {
  kParaStyles = 2,
  kCharStyles = 3,
  kLinkStyles = 4,
  kObjects = 5,             // `ResourceKey::type` is the class of the object
  kInfobaseProperties = 6,  // properties of the infobase itself
  // `ResourceKey::type` contains the object's ID, see SrvMgr_ConstructPropertyTypeName.
  kObjectProperties = 7,
};

// Identifies a resource. Only the first 127 characters of the type and of the name are used.
struct ResourceKey {
  uint16_t kind = 0;
  std::string_view type;
  std::string_view name;
};

// Reading.
std::optional<STAVID> FindResourceId(CInfobase& infobase, const ResourceKey& key);
// Throws TAV_NOT_FOUND if there is no such resource.
storage::CBResource GetResource(CInfobase& infobase, const STAVID& id);
std::vector<uint8_t> ReadResource(CInfobase& infobase, const storage::CBResource& resource);
// Passes the data to `handleChunk` in several pieces. If `ReadResource` throws, `handleChunk` has received
// only a part of the data.
void ReadResource(CInfobase& infobase, const storage::CBResource& resource,
                  const DiskBackedBuffer::ChunkHandler& handleChunk);

// These functions must be called inside `RunForChanging`, which undoes their changes if they throw. Other
// users can't change the same resources until the infobase is saved or rolled back.
STAVID AddResource(CInfobase& infobase, const ResourceKey& key, common::Bytes data);
// Creates the resource if it doesn't exist.
void WriteResource(CInfobase& infobase, const ResourceKey& key, common::Bytes data);
STAVID RemoveResource(CInfobase& infobase, const ResourceKey& key);
void RenameResource(CInfobase& infobase, const ResourceKey& key, std::string_view newName);

// These functions store content that a client has written through a handle. `ReserveResourceId` must be
// called first. It returns the ID for a new resource, and throws if the name is already in use.
STAVID ReserveResourceId(CInfobase& infobase, const ResourceKey& key);
storage::CBResource MakeResource(CInfobase& infobase, const ResourceKey& key, const STAVID& id);
enum class CompressionChoice { kNever, kIfSmaller };
void StoreResource(CInfobase& infobase, storage::CBResource resource, common::Bytes data,
                   CompressionChoice compression);
void StoreResource(CInfobase& infobase, storage::CBResource resource, DiskBackedBuffer& content);
// Locks a resource and its name, and returns the current data of the resource. Until the infobase is saved or
// rolled back, other users can neither change the resource nor use its name.
storage::CBResource LockResource(CInfobase& infobase, const STAVID& id);
void DeleteResource(CInfobase& infobase, const STAVID& id);

// Returns the type of the resources that contain the properties of an object. It consists of the four parts
// of the object's ID in base 36, such as "1:2:z:10".
std::string SrvMgr_ConstructPropertyTypeName(const STAVID& object);

}  // namespace engine
