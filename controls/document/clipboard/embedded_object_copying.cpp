/*
 * Reads objects with their data and properties into definitions, and adds such definitions to
 * another infobase. `TransferObjects` updates the links of each object, lets `FindOrAdd` reuse or
 * create it, and records the resulting ID in the shared mapping. This mapping grows during the
 * loop and is what the links are resolved with, so the order of the objects matters, and links
 * between new objects need a second pass.
 */
#include "controls/document/clipboard/embedded_object_copying.h"

#include <algorithm>

#include "controls/document/clipboard/copied_style_and_field_types.h"
#include "handlers/clickable_pictures/links/copied_link_retargeting.h"

namespace document {

using controls::Check;
namespace hgx = handlers::hgx;

namespace {

constexpr uint32_t kObjectProperties = 1;  // selects the properties of objects in the manager's functions

uint32_t GetSize(const std::string& bytes) {
  return static_cast<uint32_t>(bytes.size());
}

std::string ReadObjectData(tagTAV* infobase, const tagTAVID& id) {
  tagTAVOBJECT* opened = nullptr;
  Check(Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &opened));
  const std::unique_ptr<tagTAVOBJECT, decltype(&Tav_CloseObject)> object(opened, Tav_CloseObject);
  uint32_t size = 0, read = 0;
  Check(Tav_GetObjectSize(opened, &size));
  std::string bytes(size, 0);
  if (size > 0) Check(Tav_ReadObject(opened, bytes.data(), size, &read));
  // Keeps only the bytes that were actually read. For an empty object, nothing is read and both
  // numbers stay 0.
  bytes.resize(read);
  return bytes;
}

void ReadProperties(tagTAV* infobase, Definition& object) {
  tagTAVITERATOR* names = nullptr;
  Check(Tav_CreatePropertyIteratorA(infobase, &object.id, kObjectProperties, "*", &names));
  const std::unique_ptr<tagTAVITERATOR, decltype(&Tav_DestroyIterator)> iterator(names, Tav_DestroyIterator);
  char name[TAV_NAME_SIZE];
  int32_t code = Tav_FirstA(names, 0, name);
  for (; code == TAV_OK; code = Tav_NextA(names, 0, name)) {
    uint32_t size = 0;
    Check(Tav_GetPropertySizeA(infobase, &object.id, kObjectProperties, name, &size));
    std::string value(size, 0);
    if (size > 0)
      Check(Tav_ReadPropertyA(infobase, &object.id, kObjectProperties, name, value.data(), size, nullptr));
    object.properties.emplace_back(name, std::move(value));
  }
  // The loop stops at the first code other than TAV_OK. Only the regular end of the list is
  // accepted, so a failed iteration can't pass for an object with fewer properties.
  if (code != TAV_END_OF_DATA) Check(code);
}

// Adds the object completely, or throws and adds nothing. Returns false if another user has used the name in
// the meantime, even if that user hasn't saved yet.
bool Add(tagTAV* infobase, const Definition& object, const std::string& name, tagTAVID* id) {
  tagTAVOBJECT* made = nullptr;
  const int32_t code = Tav_CreateObjectA(infobase, object.objectClass.c_str(), name.c_str(),
                                         TAVOBJECT_REPLACE, nullptr, id, &made);
  if (code == TAV_EXISTS || code == TAV_IN_USE) return false;
  Check(code);
  // From here on, the name is taken in the infobase. If a later step fails, the object must be
  // destroyed again, or a partly written one would remain under this name.
  try {
    if (!object.bytes.empty()) Check(Tav_WriteObject(made, object.bytes.data(), GetSize(object.bytes)));
    // `made` is cleared before the result is checked. If closing fails, the handler therefore
    // doesn't close the object a second time.
    Check(Tav_CloseObject(std::exchange(made, nullptr)));
    for (const auto& [property, value] : object.properties)
      Check(Tav_WritePropertyA(infobase, id, kObjectProperties, property.c_str(), value.data(),
                               GetSize(value)));
  } catch (...) {
    if (made) Tav_CloseObject(made);
    Tav_DestroyObjectA(infobase, object.objectClass.c_str(), name.c_str());
    throw;
  }
  return true;
}

// Compares only the data and the links. An object that differs just in other properties counts as
// the same and is reused with the properties it already has.
bool HasContentOf(tagTAV* infobase, const tagTAVID& id, const Definition& object) {
  Definition present{.kind = object.kind, .id = id};
  ReadObject(infobase, present);
  const auto links = [](const Definition& picture) {
    const std::string* const found = hgx::FindLinks(picture.properties);
    return found ? *found : "";
  };
  return present.bytes == object.bytes && links(present) == links(object);
}

struct Placed {
  tagTAVID id{};
  bool isNew = false;
};

// Tries the plain name first, then numbered ones. If "Logo" holds other content and "Logo 1" is
// free, the second round adds "Logo 1". If "Logo 1" already holds this content, its ID is returned
// with `isNew` false, so pasting the same picture again makes no further copy.
Placed FindOrAdd(tagTAV* infobase, const Definition& object) {
  for (uint32_t number = 0;; ++number) {
    const std::string name = AppendNumber(object.name, number);
    Placed placed;
    const int32_t code = Tav_GetObjectIDA(infobase, object.objectClass.c_str(), name.c_str(), &placed.id);
    if (code == TAV_NOT_FOUND) {
      // The name was free a moment ago but has been taken since, so go on with the next number.
      if (!Add(infobase, object, name, &placed.id)) continue;
      placed.isNew = true;
      return placed;
    }
    Check(code);
    if (HasContentOf(infobase, placed.id, object)) return placed;
  }
}

}  // namespace

int32_t ReadObject(tagTAV* infobase, Definition& object) {
  char name[TAV_NAME_SIZE];
  Check(Tav_GetObjectClassA(infobase, &object.id, name));
  object.objectClass = name;
  object.bytes = ReadObjectData(infobase, object.id);
  ReadProperties(infobase, object);
  hgx::NameTargets(infobase, &object.bytes, &object.properties);
  return TAV_OK;
}

void TransferObjects(tagTAV* target, std::vector<const Definition*> objects, IdMapping& ids) {
  // Looks in `ids` at the time of each call, so it also finds objects that were added after this
  // function was created. An item without an entry gives no ID.
  const hgx::ItemMap mapId = [&](bool isObject, const tagTAVID& id) {
    const auto found = ids.find({isObject ? TXR_PICTURE : TXR_JUMPDEST, id});
    return found == ids.end() ? std::nullopt : std::optional(found->second);
  };
  const auto hasLinks = [](const Definition* object) {
    return hgx::FindLinks(object->properties) != nullptr;
  };
  // First add the objects without links, because the links of other objects may lead to them.
  std::ranges::stable_partition(objects, std::not_fn(hasLinks));
  // Points to the links in the caller's definitions, not to those in `own`, which are already
  // changed and are gone after each round.
  std::vector<std::pair<tagTAVID, const std::string*>> added;
  for (const Definition* const object : objects) {
    Definition own = *object;
    if (std::string* const links = hgx::FindLinks(own.properties)) hgx::RetargetLinks(target, mapId, links);
    const Placed placed = FindOrAdd(target, own);
    ids[{object->kind, object->id}] = placed.id;
    // Objects that were already in the target are left out, so that the second pass doesn't write
    // to them.
    if (placed.isNew && hasLinks(object)) added.emplace_back(placed.id, hgx::FindLinks(object->properties));
  }
  // Objects with links may also link to each other. So update these links once more, now that all objects
  // have their new IDs.
  for (const auto& [id, stored] : added) {
    // Starts again from the copied links, because the mapping is keyed by the source IDs. If
    // picture A links to B and B came later in the list, B had no entry when A was added, but has
    // one now.
    std::string links = *stored;
    hgx::RetargetLinks(target, mapId, &links);
    Check(Tav_WritePropertyA(target, &id, kObjectProperties, hgx::kLinksProperty, links.data(),
                             GetSize(links)));
  }
}

}  // namespace document
