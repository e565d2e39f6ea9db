#include "engine/model/embedded_object_handles.h"

#include <algorithm>

#include "common/exception.h"
#include "engine/model/multi_user_edit_locking.h"
#include "engine/model/name_and_id_validation.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"
#include "engine/model/style_and_property_storage.h"
#include "engine/storage/database_items/item_iterator.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using storage::CBResource;

namespace {

bool HaveSameName(const CBResource& a, const CBResource& b) {
  return a.kind == b.kind && a.typeKey == b.typeKey && a.nameKey == b.nameKey;
}

void DestroyProperties(CInfobase& infobase, const STAVID& object) {
  const std::string type = SrvMgr_ConstructPropertyTypeName(object);
  const CBResource first = MakeResource(infobase, {kObjectProperties, type, ""}, {});
  std::vector<STAVID> properties;
  {
    storage::CInfoItemIterator<CBResource> property(infobase.GetWorkingTransaction(), 1);
    for (property.SkipTo(CBResource::KeyForName(first.kind, first.typeKey, ""));
         property && property->kind == first.kind && property->typeKey == first.typeKey; property.Next())
      properties.push_back(property->id);
  }
  for (const STAVID& property : properties) DeleteResource(infobase, property);
}

}  // namespace

tagSRVOBJECT& EmbeddedObjectHandles::Add(CBResource item) {
  return *open_.emplace_front(new tagSRVOBJECT{.infobase = infobase_, .item = std::move(item)});
}

void EmbeddedObjectHandles::Free(tagSRVOBJECT& openObject) {
  open_.remove_if([&](const auto& open) { return open.get() == &openObject; });
}

bool EmbeddedObjectHandles::IsOpen(const STAVID& id) const {
  return std::any_of(open_.begin(), open_.end(), [&](const auto& open) { return open->item.id == id; });
}

tagSRVOBJECT& EmbeddedObjectHandles::Create(std::string_view className, std::string_view name) {
  const ResourceKey key{kObjects, className, name};
  CBResource item = MakeResource(infobase_, key, {});
  for (const auto& open : open_)
    if (open->isNew && HaveSameName(open->item, item))
      ThrowNameExists(msg::kResourceWord, TruncateName(name));
  item.id = ReserveResourceId(infobase_, key);
  tagSRVOBJECT& object = Add(std::move(item));
  object.isNew = true;
  object.newContent.emplace();
  return object;
}

tagSRVOBJECT& EmbeddedObjectHandles::OpenForWriting(const STAVID& id) {
  tagSRVOBJECT& object = Add(LockResource(infobase_, id));
  object.newContent.emplace();
  return object;
}

tagSRVOBJECT& EmbeddedObjectHandles::OpenForReading(const STAVID& id) {
  return Add(GetResource(infobase_, id));
}

// Stores the new content of an object. The name of a new object is checked again first, because another item
// may have got the same name in the meantime.
void EmbeddedObjectHandles::Store(tagSRVOBJECT& object) {
  if (!object.newContent) return;
  if (object.isNew) {
    if (storage::Exists(infobase_.GetWorkingTransaction(),
                        CBResource::KeyForName(object.item.kind, object.item.typeKey, object.item.nameKey)))
      ThrowNameExists(msg::kResourceWord, storage::GetName(object.item, infobase_.GetNameLanguage()));
    StoreResource(infobase_, object.item, *object.newContent);
  } else {
    StoreResource(infobase_, GetResource(infobase_, object.item.id), *object.newContent);
  }
}

size_t EmbeddedObjectHandles::Read(tagSRVOBJECT& object, uint32_t offset, std::span<uint8_t> out) {
  if (object.newContent) CException::Throw(TAV_FAILED, msg::kInvalidParameter);
  if (!object.contentToRead) {
    auto content = std::make_unique<DiskBackedBuffer>();
    ReadResource(infobase_, GetResource(infobase_, object.item.id),
                 [&](common::Bytes piece) { content->Append(piece); });
    object.contentToRead = std::move(content);
  }
  return object.contentToRead->ReadAt(offset, out);
}

STAVID EmbeddedObjectHandles::Get(std::string_view className, std::string_view name) {
  const auto id = FindResourceId(infobase_, {kObjects, className, name});
  if (!id) ThrowNotFound(msg::kResourceWord, TruncateName(name));
  return *id;
}

void EmbeddedObjectHandles::Destroy(std::string_view className, std::string_view name) {
  LockItems(infobase_,
            storage::CBLockResourceName::MakeLock(MakeResource(infobase_, {kObjects, className, name}, {})));
  const STAVID id = Get(className, name);
  if (IsOpen(id)) CException::Throw(TAV_FAILED, msg::kCannotDestroyOpenObject, {TruncateName(name)});
  DestroyProperties(infobase_, id);
  DeleteResource(infobase_, id);
}

void EmbeddedObjectHandles::Rename(std::string_view className, std::string_view oldName,
                                   std::string_view newName) {
  if (oldName != newName && IsOpen(Get(className, oldName)))
    CException::Throw(TAV_FAILED, msg::kRecordOrObjectIsOpen);
  RenameResource(infobase_, {kObjects, className, oldName}, newName);
}

}  // namespace engine
