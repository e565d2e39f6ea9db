#include "engine/model/style_and_property_storage.h"

#include <charconv>

#include "common/exception.h"
#include "engine/model/blob_removal_and_copying.h"
#include "engine/model/multi_user_edit_locking.h"
#include "engine/model/name_and_id_validation.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "engine/storage/encoding/chunked_text_decompressor.h"
#include "engine/storage/encoding/text_compression.h"
#include "engine/storage/records/record_stream.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using storage::CBContainer;
using storage::CBResource;
using storage::CVRTLSession;
using storage::TextMode;
using storage::VSTREAM_PARTITION;

namespace {

// Content is compressed only if the result is smaller than this fraction of the original size.
constexpr double kMaxCompressionRatio = 0.8;

std::optional<CBResource> FindByName(CInfobase& infobase, const CBResource& named) {
  return storage::RetrieveAll(infobase.GetWorkingTransaction(),
                              CBResource::KeyForName(named.kind, named.typeKey, named.nameKey));
}

// Locks a name, so that other users can't give it to a different resource until the infobase is saved or
// rolled back.
void LockName(CInfobase& infobase, const ResourceKey& key) {
  LockItems(infobase, storage::CBLockResourceName::MakeLock(MakeResource(infobase, key, {})));
}

CBResource GetByName(CInfobase& infobase, const ResourceKey& key) {
  auto resource = FindByName(infobase, MakeResource(infobase, key, {}));
  if (!resource) ThrowNotFound(msg::kResourceWord, TruncateName(key.name));
  return std::move(*resource);
}

std::optional<CBResource> FindById(CInfobase& infobase, const STAVID& id) {
  return storage::Retrieve(infobase.GetWorkingTransaction(), CBResource::KeyForId(id));
}

// Stores the content of a resource in several pieces. The first piece determines whether all of them are
// compressed.
class ContentWriter {
 public:
  ContentWriter(CInfobase& infobase, CompressionChoice compression)
      : work_(infobase.GetWorkingTransaction()), compression_(compression) {}

  void Write(common::Bytes piece) {
    if (size_ == 0 && compression_ == CompressionChoice::kIfSmaller &&
        storage::GetCompressionRatio(piece, storage::LiteralCoding::Plain) < kMaxCompressionRatio)
      compressor_.emplace(storage::LiteralCoding::Plain);
    size_ += static_cast<uint32_t>(piece.size());
    stored_.Write(compressor_ ? compressor_->Pack(piece) : piece);
  }

  // Stores the resource itself last. Its content can't be found without it, so an incomplete resource is
  // never visible.
  void Finish(CBResource resource) {
    if (compressor_) stored_.Write(compressor_->Finish());
    storage::Store(work_, CBContainer{.id = resource.id,
                                      .partition = static_cast<uint32_t>(kPartition),
                                      .stream = stored_.Flush()});
    resource.size = size_;
    resource.compressed = compressor_.has_value();
    storage::Store(work_, resource);
  }

 private:
  static constexpr auto kPartition = VSTREAM_PARTITION::kResource;

  storage::CTransaction& work_;
  const CompressionChoice compression_;
  storage::CReadWriteBlob stored_{CVRTLSession(work_, kPartition)};
  std::optional<storage::TextPacker> compressor_;
  uint32_t size_ = 0;
};

}  // namespace

CBResource MakeResource(CInfobase& infobase, const ResourceKey& key, const STAVID& id) {
  CBResource resource;
  resource.id = id;
  resource.kind = key.kind;
  resource.typeKey = infobase.GetNameLanguage().ConvertStringToSortKey(TruncateName(key.type));
  storage::SetName(resource, TruncateName(key.name), infobase.GetNameLanguage());
  return resource;
}

// ---- Reading.

std::optional<STAVID> FindResourceId(CInfobase& infobase, const ResourceKey& key) {
  const CBResource named = MakeResource(infobase, key, {});
  const auto resource = storage::Retrieve(infobase.GetWorkingTransaction(),
                                          CBResource::KeyForName(named.kind, named.typeKey, named.nameKey));
  if (!resource) return {};
  return resource->id;
}

CBResource GetResource(CInfobase& infobase, const STAVID& id) {
  if (auto resource = FindById(infobase, id)) return std::move(*resource);
  ThrowNotFound(msg::kResourceWord, id);
}

std::vector<uint8_t> ReadResource(CInfobase& infobase, const CBResource& resource) {
  return storage::UnpackText(resource.compressed ? TextMode::Compressed : TextMode::Plain,
                             infobase.ReadContainer(resource.id), nullptr);
}

void ReadResource(CInfobase& infobase, const CBResource& resource,
                  const DiskBackedBuffer::ChunkHandler& handleChunk) {
  const CBContainer container = infobase.FindContainer(resource.id);
  const auto partition = static_cast<VSTREAM_PARTITION>(container.partition);
  storage::CReadBlob stored(CVRTLSession(*container.source, partition), container.stream);
  std::optional<storage::ChunkedTextDecompressor> packed;
  if (resource.compressed) packed.emplace();
  for (common::Bytes piece; !(piece = stored.ReadChunk()).empty();)
    handleChunk(packed ? packed->Unpack(piece) : piece);
  if (packed) handleChunk(packed->Finish());
}

// ---- Changes.

STAVID ReserveResourceId(CInfobase& infobase, const ResourceKey& key) {
  const CBResource resource = MakeResource(infobase, key, {});
  LockItems(infobase, storage::CBLockResourceName::MakeLock(resource));
  if (FindByName(infobase, resource)) ThrowNameExists(msg::kResourceWord, TruncateName(key.name));
  // If the infobase was created with the definitions of a template, the new resource gets the ID of the
  // template's resource with the same name.
  if (CInfobase* given = infobase.GetTemplate())
    if (const auto id = FindResourceId(*given, key)) {
      if (FindById(infobase, *id)) ThrowNameExists(msg::kResourceWord, TruncateName(key.name));
      return *id;
    }
  return infobase.GetView().GetNextUniqueID(storage::kItemIds);
}

void StoreResource(CInfobase& infobase, CBResource resource, common::Bytes data,
                   CompressionChoice compression) {
  ContentWriter writer(infobase, compression);
  writer.Write(data);
  writer.Finish(std::move(resource));
}

void StoreResource(CInfobase& infobase, CBResource resource, DiskBackedBuffer& content) {
  ContentWriter writer(infobase, CompressionChoice::kIfSmaller);
  content.Read([&](common::Bytes piece) { writer.Write(piece); });
  writer.Finish(std::move(resource));
}

STAVID AddResource(CInfobase& infobase, const ResourceKey& key, common::Bytes data) {
  const STAVID id = ReserveResourceId(infobase, key);
  StoreResource(infobase, MakeResource(infobase, key, id), data, CompressionChoice::kNever);
  return id;
}

void WriteResource(CInfobase& infobase, const ResourceKey& key, common::Bytes data) {
  LockName(infobase, key);
  if (const auto id = FindResourceId(infobase, key)) {
    LockItems(infobase, storage::CBLockResource{.id = *id});
    if (auto resource = FindById(infobase, *id))
      return StoreResource(infobase, std::move(*resource), data, CompressionChoice::kIfSmaller);
  }
  const STAVID id = ReserveResourceId(infobase, key);
  StoreResource(infobase, MakeResource(infobase, key, id), data, CompressionChoice::kIfSmaller);
}

STAVID RemoveResource(CInfobase& infobase, const ResourceKey& key) {
  LockName(infobase, key);
  const STAVID id = GetByName(infobase, key).id;
  DeleteResource(infobase, id);
  return id;
}

// Throws if a different resource is found by the same name. This can happen in a shadow if a user created a
// resource there before the master got one with the same name.
CBResource LockResource(CInfobase& infobase, const STAVID& id) {
  LockItems(infobase, storage::CBLockResource{.id = id});
  LockItems(infobase, storage::CBLockResourceName::MakeLock(GetResource(infobase, id)));
  CBResource resource = GetResource(infobase, id);
  if (const auto named = FindByName(infobase, resource); named && named->id != id)
    ThrowNameExists(msg::kResourceWord, storage::GetName(resource, infobase.GetNameLanguage()));
  return resource;
}

void DeleteResource(CInfobase& infobase, const STAVID& id) {
  const CBResource resource = LockResource(infobase, id);
  storage::Remove(infobase.GetWorkingTransaction(), resource);
  RemoveContainer(infobase, id);
}

void RenameResource(CInfobase& infobase, const ResourceKey& key, std::string_view newName) {
  LockName(infobase, key);
  const CBResource before = GetByName(infobase, key);
  const CBResource to = MakeResource(infobase, {key.kind, key.type, newName}, before.id);
  LockItems(infobase, storage::CBLockResource::MakeLock(before), storage::CBLockResourceName::MakeLock(to));
  if (const auto taken = FindByName(infobase, to); taken && taken->id != before.id)
    CException::Throw(TAV_EXISTS, msg::kNewNameInUse, {TruncateName(key.name), TruncateName(newName)});
  CBResource resource = GetByName(infobase, key);
  if (resource.nameKey == to.nameKey && resource.capitals == to.capitals)
    return;  // renaming a resource to the same name only locks it
  CopyContainerFromMaster(infobase, resource.id);
  storage::CTransaction& work = infobase.GetWorkingTransaction();
  storage::Remove(work, resource, storage::Trees::kSecond);
  resource.nameKey = to.nameKey;
  resource.capitals = to.capitals;
  storage::Store(work, resource);
}

std::string SrvMgr_ConstructPropertyTypeName(const STAVID& object) {
  std::string name;
  for (uint32_t word : {object.serial, object.second, object.replicaLow, object.replicaHigh}) {
    char digits[8];
    const auto end = std::to_chars(digits, digits + sizeof digits, word, 36).ptr;
    if (!name.empty()) name += ':';
    name.append(digits, end);
  }
  return name;
}

}  // namespace engine
