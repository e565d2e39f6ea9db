// Properties are named values of an infobase or of its objects.
#include <cstdio>
#include <exception>

#include "common/ascii_case.h"
#include "language/enu/strings.h"
#include "manager/named_item_reading_and_writing.h"

namespace manager {
namespace {

constexpr char kTitle[] = "TTL";

CPropertyCache::Key MakeKey(const tagTAVID* owner, uint32_t type, const char* name) {
  return {type == kInfobaseProperty ? tagTAVID{} : IdOrNone(owner), type, name};
}

// Returns a value. If it isn't in the cache, requests it from the server. Throws an exception if the value is
// missing or empty.
std::string Read(CInfobase& infobase, const CPropertyCache::Key& key) {
  if (const std::string* known = infobase.GetPropertyCache().Find(key)) return *known;
  struct Taken {
    std::string value;
    std::exception_ptr failure;
  } taken;
  const auto take = [](void* context, const tagTAVID*, uint32_t, const char*, const void* bytes,
                       uint32_t size) {
    auto& [value, failure] = *static_cast<Taken*>(context);
    try {
      value.assign(static_cast<const char*>(bytes), size);
    } catch (...) {
      failure = std::current_exception();
    }
  };
  infobase.CallServer(&SrvTable::Srv_ReadProperty, &key.owner, key.type, key.name.c_str(),
                      static_cast<SrvPropertyProc>(take), static_cast<void*>(&taken));
  if (taken.failure) std::rethrow_exception(taken.failure);
  const std::string& value = taken.value;
  if (value.empty()) common::CException::Throw(TAV_END_OF_DATA, msg::kNoMoreData);
  infobase.GetPropertyCache().Add(key, value);
  return value;
}

void OnPropertyChanged(CInfobase& infobase, const CPropertyCache::Key& key) {
  infobase.isModified = true;
  if (key.type == kInfobaseProperty && common::EqualIgnoringAsciiCase(key.name, kTitle)) {
    infobase.BroadcastEvent(TAV_EVENT_TITLE);
  } else {
    infobase.iterators.ReloadLists(SRV_PROPERTIES);
  }
}

void Write(CInfobase& infobase, const CPropertyCache::Key& key, const void* value, uint32_t size) {
  infobase.RequireRight(TAV_RIGHT_WRITE);
  infobase.CallServer(&SrvTable::Srv_WriteProperty, &key.owner, key.type, key.name.c_str(), value, size);
  if (size > 0) {
    infobase.GetPropertyCache().Add(key, std::string(static_cast<const char*>(value), size));
  } else {
    infobase.GetPropertyCache().Remove(key);
  }
  OnPropertyChanged(infobase, key);
}

void Destroy(CInfobase& infobase, const CPropertyCache::Key& key) {
  infobase.RequireRight(TAV_RIGHT_WRITE);
  infobase.GetPropertyCache().Remove(key);
  infobase.CallServer(&SrvTable::Srv_RemoveProperty, &key.owner, key.type, key.name.c_str());
  OnPropertyChanged(infobase, key);
}

}  // namespace
}  // namespace manager

using namespace manager;

int32_t Tav_CreatePropertyIteratorA(tagTAV* infobase, const tagTAVID* owner, uint32_t type, const char* mask,
                                    tagTAVITERATOR** iterator) {
  const tagTAVID id = MakeKey(owner, type, "").owner;
  char scope[64];
  snprintf(scope, sizeof scope, "%u %u:%u:%u:%u", type, id.serial, id.second, id.replicaLow, id.replicaHigh);
  return CreateIterator(infobase, SRV_PROPERTIES, scope, mask, iterator);
}

int32_t Tav_ReadPropertyA(tagTAV* infobase, const tagTAVID* owner, uint32_t type, const char* name,
                          void* buffer, uint32_t bufferSize, uint32_t* read) {
  return RunApiCall([&] {
    const std::string value = Read(Get(infobase), MakeKey(owner, type, name));
    const size_t count = value.copy(static_cast<char*>(buffer), bufferSize);
    if (read) *read = static_cast<uint32_t>(count);
  });
}

int32_t Tav_GetPropertySizeA(tagTAV* infobase, const tagTAVID* owner, uint32_t type, const char* name,
                             uint32_t* valueSize) {
  return RunApiCall(
      [&] { *valueSize = static_cast<uint32_t>(Read(Get(infobase), MakeKey(owner, type, name)).size()); });
}

int32_t Tav_WritePropertyA(tagTAV* infobase, const tagTAVID* owner, uint32_t type, const char* name,
                           const void* value, uint32_t valueSize) {
  return RunApiCall([&] { Write(Get(infobase), MakeKey(owner, type, name), value, valueSize); });
}

int32_t Tav_DestroyPropertyA(tagTAV* infobase, const tagTAVID* owner, uint32_t type, const char* name) {
  return RunApiCall([&] { Destroy(Get(infobase), MakeKey(owner, type, name)); });
}
