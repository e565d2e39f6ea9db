// Entry points for the properties of objects and infobases.
#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/name_and_id_validation.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"
#include "engine/model/style_and_property_storage.h"
#include "language/enu/strings.h"

using common::CException;
using engine::CInfobase;
using engine::RequireId;
using engine::RequireName;
using engine::ResourceKey;
using engine::RunForChanging;
using engine::RunForReading;

namespace {

enum : uint32_t { kOfInfobase = 0, kOfObject = 1 };  // types of property owners

// Returns the key of the resource that contains a property. The key refers to `type`, which must therefore
// exist as long as the key.
ResourceKey GetPropertyKey(const tagTAVID* owner, uint32_t ownerType, const char* name, std::string& type) {
  if (ownerType == kOfInfobase) return {engine::kInfobaseProperties, "", RequireName(name)};
  if (ownerType != kOfObject) CException::Throw(TAV_FAILED, msg::kInvalidData);
  type = engine::SrvMgr_ConstructPropertyTypeName(RequireId(owner));
  return {engine::kObjectProperties, type, RequireName(name)};
}

void CheckRights(CInfobase& infobase, uint32_t ownerType) {
  if (ownerType == kOfInfobase) infobase.CheckRights();
}

}  // namespace

int32_t Srv_ReadProperty(tagSRVTAV* infobaseHandle, const tagTAVID* owner, uint32_t type, const char* name,
                         SrvPropertyProc proc, void* user, uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    std::string typeName;
    const auto id = engine::FindResourceId(infobase, GetPropertyKey(owner, type, name, typeName));
    if (!id) engine::ThrowNotFound(msg::kResourceWord, RequireName(name));
    const std::vector<uint8_t> value = engine::ReadResource(infobase, engine::GetResource(infobase, *id));
    if (!value.empty() && proc)
      proc(user, owner, type, name, value.data(), static_cast<uint32_t>(value.size()));
  });
}

int32_t Srv_WriteProperty(tagSRVTAV* infobaseHandle, const tagTAVID* owner, uint32_t type, const char* name,
                          const void* value, uint32_t size, uint32_t* changeVersion, char* error) {
  return RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    CheckRights(infobase, type);
    if (!value && size != 0) CException::Throw(TAV_FAILED, msg::kInvalidData);
    std::string typeName;
    engine::WriteResource(infobase, GetPropertyKey(owner, type, name, typeName),
                          {static_cast<const uint8_t*>(value), size});
  });
}

int32_t Srv_RemoveProperty(tagSRVTAV* infobaseHandle, const tagTAVID* owner, uint32_t type, const char* name,
                           uint32_t* changeVersion, char* error) {
  return RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    CheckRights(infobase, type);
    std::string typeName;
    engine::RemoveResource(infobase, GetPropertyKey(owner, type, name, typeName));
  });
}
