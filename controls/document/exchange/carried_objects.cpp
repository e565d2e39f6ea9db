/*
 * Carries one object between infobases by way of a `Definition`. Reading fills in class, bytes and
 * properties by the object's ID. Adding looks through names in the target until one has the same
 * bytes or is free, and makes the object only in the latter case. Open handles and iterators have
 * owners or a handler that closes them, so a failure half way leaves no object open.
 */
#include "controls/document/exchange/carried_objects.h"

namespace document {

using controls::Check;

namespace {

constexpr uint32_t kOfObject = 1;  // the type of its properties

uint32_t SizeOf(const std::string& bytes) {
  return static_cast<uint32_t>(bytes.size());
}

std::string BytesOf(tagTAV* infobase, const tagTAVID& id) {
  tagTAVOBJECT* opened = nullptr;
  Check(Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &opened));
  const std::unique_ptr<tagTAVOBJECT, decltype(&Tav_CloseObject)> object(opened, Tav_CloseObject);
  uint32_t size = 0, read = 0;
  Check(Tav_GetObjectSize(opened, &size));
  std::string bytes(size, 0);
  if (size > 0) Check(Tav_ReadObject(opened, bytes.data(), size, &read));
  // Cuts the buffer to what was really read; for an empty object nothing is read and both numbers
  // stay 0.
  bytes.resize(read);
  return bytes;
}

void ReadProperties(tagTAV* infobase, Definition& object) {
  tagTAVITERATOR* names = nullptr;
  Check(Tav_CreatePropertyIteratorA(infobase, &object.id, kOfObject, "*", &names));
  const std::unique_ptr<tagTAVITERATOR, decltype(&Tav_DestroyIterator)> iterator(names, Tav_DestroyIterator);
  char name[TAV_NAME_SIZE];
  int32_t code = Tav_FirstA(names, 0, name);
  for (; code == TAV_OK; code = Tav_NextA(names, 0, name)) {
    uint32_t size = 0;
    Check(Tav_GetPropertySizeA(infobase, &object.id, kOfObject, name, &size));
    std::string value(size, 0);
    if (size > 0)
      Check(Tav_ReadPropertyA(infobase, &object.id, kOfObject, name, value.data(), size, nullptr));
    object.properties.emplace_back(name, std::move(value));
  }
  // Any code but TAV_OK ends the loop, and only the end of the data is a regular one.
  if (code != TAV_END_OF_DATA) Check(code);
}

// Whole or not at all.
void Add(tagTAV* infobase, const Definition& object, const std::string& name, tagTAVID* id) {
  // The caller comes here only after TAV_NOT_FOUND for this name, so TAVOBJECT_REPLACE finds
  // nothing to replace.
  tagTAVOBJECT* made = nullptr;
  Check(Tav_CreateObjectA(infobase, object.object_class.c_str(), name.c_str(), TAVOBJECT_REPLACE, nullptr, id,
                          &made));
  try {
    if (!object.bytes.empty()) Check(Tav_WriteObject(made, object.bytes.data(), SizeOf(object.bytes)));
    // `made` becomes null before the result is checked. When closing fails, the handler therefore
    // does not close the object a second time.
    Check(Tav_CloseObject(std::exchange(made, nullptr)));
    for (const auto& [property, value] : object.properties)
      Check(Tav_WritePropertyA(infobase, id, kOfObject, property.c_str(), value.data(), SizeOf(value)));
  } catch (...) {
    if (made) Tav_CloseObject(made);
    // The object must be closed before it is destroyed. The code of this call is dropped, so that
    // the caller gets the first failure.
    Tav_DestroyObjectA(infobase, object.object_class.c_str(), name.c_str());
    throw;
  }
}

}  // namespace

int32_t ReadObject(tagTAV* infobase, Definition& object) {
  char name[TAV_NAME_SIZE];
  Check(Tav_GetObjectClassA(infobase, &object.id, name));
  object.object_class = name;
  object.bytes = BytesOf(infobase, object.id);
  ReadProperties(infobase, object);
  return TAV_OK;
}

int32_t FindOrAddObject(tagTAV* infobase, const Definition& object, tagTAVID* id) {
  for (uint32_t number = 0;; ++number) {
    const std::string suffix = number == 0 ? "" : " " + std::to_string(number);
    // The name is shortened to leave room for the suffix: with " 12" it keeps at most kMaxName - 3
    // characters, and the whole never exceeds kMaxName.
    const std::string name = std::string(object.name.c_str()).substr(0, kMaxName - suffix.size()) + suffix;
    const int32_t code = Tav_GetObjectIDA(infobase, object.object_class.c_str(), name.c_str(), id);
    if (code == TAV_NOT_FOUND) return Add(infobase, object, name, id), TAV_OK;
    // With equal bytes `id` already holds the object found, and TAV_OK is returned. Other bytes
    // under this name lead to the next number.
    if (code != TAV_OK || BytesOf(infobase, *id) == object.bytes) return code;
  }
}

}  // namespace document
