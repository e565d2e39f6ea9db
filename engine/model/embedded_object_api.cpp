// Entry points for objects.
#include <utility>

#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/embedded_object_handles.h"
#include "engine/model/global_engine_lock.h"
#include "engine/model/name_and_id_validation.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"
#include "engine/model/style_and_property_storage.h"
#include "language/enu/strings.h"

using common::CException;
using engine::CInfobase;
using engine::EmbeddedObjectHandles;
using engine::RequireId;
using engine::RequireName;
using engine::RunForChanging;
using engine::RunForReading;

namespace {

enum : uint32_t { kReading = 1, kWriting = 2 };  // values of the parameter `access`

// Turns a missing handle into a missing infobase instead of dereferencing it. The callbacks below
// use `*object` without a check, so they depend on not being called in that case.
CInfobase* GetInfobase(tagSRVOBJECT* object) {
  return object ? &object->infobase : nullptr;
}

// Returns the handle to the `EmbeddedObjectHandles` of its infobase, under the engine lock. The
// pointer must not be used afterwards.
void Free(tagSRVOBJECT* object) {
  if (!object) return;
  const engine::ServerScope lock;
  object->infobase.Get<EmbeddedObjectHandles>().Free(*object);
}

// Calls `make` to open an object. If others save in the meantime, `make` is called again. Objects that were
// opened by unsuccessful attempts are freed.
template <class Make>
int32_t OpenHandle(bool isChange, tagSRVTAV* tav, tagSRVOBJECT** object, uint32_t* version, char* error,
                   Make&& make) {
  tagSRVOBJECT* opened = nullptr;
  const auto open = [&](CInfobase& infobase) {
    // `opened` is cleared before `make` runs. If `make` throws, it therefore stays null and the
    // handle of the previous attempt is not freed a second time.
    Free(std::exchange(opened, nullptr));
    opened = &make(infobase.Get<EmbeddedObjectHandles>());
  };
  const int32_t result =
      isChange ? RunForChanging(tav, version, error, open) : RunForReading(tav, version, error, open);
  // The call can fail after `make` has succeeded. Then the caller gets a null handle, which the
  // functions below use as the sign of failure. `*object` is written in either case, so `object`
  // must not be null.
  if (result != TAV_OK) Free(std::exchange(opened, nullptr));
  *object = opened;
  return result;
}

}  // namespace

// The unnamed parameter is ignored. The names are checked within the callback, so an exception
// from `RequireName` passes through `RunForChanging`. After a failure `id` receives the zero ID.
int32_t Srv_CreateObject(tagSRVTAV* infobaseHandle, const char* className, const char* name, const tagTAVID*,
                         tagTAVID* id, tagSRVOBJECT** object, uint32_t* changeVersion, char* error) {
  const int32_t result = OpenHandle(true, infobaseHandle, object, changeVersion, error,
                                    [&](EmbeddedObjectHandles& objects) -> tagSRVOBJECT& {
                                      return objects.Create(RequireName(className), RequireName(name));
                                    });
  if (id) *id = *object ? (*object)->item.id : STAVID{};
  return result;
}

int32_t Srv_OpenObject(tagSRVTAV* infobaseHandle, const tagTAVID* id, uint32_t access, uint32_t* size,
                       tagSRVOBJECT** object, uint32_t* changeVersion, char* error) {
  // Every value other than `kWriting` opens the object for reading.
  const bool isChange = access == kWriting;
  const int32_t result = OpenHandle(isChange, infobaseHandle, object, changeVersion, error,
                                    [&](EmbeddedObjectHandles& objects) -> tagSRVOBJECT& {
                                      return isChange ? objects.OpenForWriting(RequireId(id))
                                                      : objects.OpenForReading(RequireId(id));
                                    });
  // The size is the one in the object's item when it was opened, or 0 after a failure.
  if (size) *size = *object ? (*object)->item.size : 0;
  return result;
}

// New content reaches the infobase only here, and only if `keep` is set. Otherwise it is dropped
// with the handle, and the infobase is not changed. A null handle also goes through
// `RunForChanging`, which supplies the result for it. The handle is freed whatever the result is,
// so it must not be used after this call.
int32_t Srv_CloseObject(tagSRVOBJECT* object, int32_t keep, char* error) {
  int32_t result = TAV_OK;
  if (!object || (keep && object->newContent))
    result = RunForChanging(GetInfobase(object), nullptr, error, [&](CInfobase& infobase) {
      infobase.Get<EmbeddedObjectHandles>().Store(*object);
    });
  Free(object);
  return result;
}

// A null buffer is accepted only if `count` is 0. `read` receives the number of bytes that were
// copied, and it is not written if the callback throws before that.
int32_t Srv_ReadObject(tagSRVOBJECT* object, void* buffer, uint32_t count, uint32_t offset, uint32_t* read,
                       uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(object), changeVersion, error, [&](CInfobase& infobase) {
    if (!buffer && count != 0) CException::Throw(TAV_FAILED, msg::kInvalidData);
    const size_t copied =
        infobase.Get<EmbeddedObjectHandles>().Read(*object, offset, {static_cast<uint8_t*>(buffer), count});
    if (read) *read = static_cast<uint32_t>(copied);
  });
}

int32_t Srv_WriteObject(tagSRVOBJECT* object, const void* bytes, uint32_t count, uint32_t* changeVersion,
                        char* error) {
  // `RunForReading` is enough because the bytes are only appended to `newContent`; the infobase
  // itself changes in `Srv_CloseObject`. There is no offset: successive calls continue where the
  // last one ended.
  return RunForReading(GetInfobase(object), changeVersion, error, [&](CInfobase&) {
    // A handle without `newContent` cannot be written to. The size must also fit into 32 bits:
    // after 4294967290 bytes, 5 more are accepted and 6 are rejected. Both checks come before
    // `Append`, so a rejected call leaves the content as it was.
    if (!object->newContent || object->newContent->GetSize() + count > UINT32_MAX)
      CException::Throw(TAV_FAILED, msg::kInvalidParameter);
    if (!bytes && count != 0) CException::Throw(TAV_FAILED, msg::kInvalidData);
    object->newContent->Append({static_cast<const uint8_t*>(bytes), count});
  });
}

// Objects are found as resources under three keys: `kObjects`, the class and the name. `id` may be
// null, in which case the call only tells whether the object exists.
int32_t Srv_GetObjectID(tagSRVTAV* infobaseHandle, const char* className, const char* name, tagTAVID* id,
                        uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    const auto found =
        engine::FindResourceId(infobase, {engine::kObjects, RequireName(className), RequireName(name)});
    if (!found) engine::ThrowNotFound(msg::kResourceWord, RequireName(name));
    if (id) *id = *found;
  });
}

int32_t Srv_GetObjectName(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* className, char* name,
                          uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    const storage::CBResource item = engine::GetResource(infobase, RequireId(id));
    const storage::LanguageInfo& language = infobase.GetNameLanguage();
    // The item has its class only as a sort key, so the name is converted back with the language
    // that the infobase uses for names. Both output buffers are required.
    engine::CopyName(language.ConvertSortKeyToString(item.typeKey), className);
    engine::CopyName(storage::GetName(item, language), name);
  });
}

// Takes the class and the name, not an ID or a handle, and leaves the work to
// `EmbeddedObjectHandles`.
int32_t Srv_DestroyObject(tagSRVTAV* infobaseHandle, const char* className, const char* name,
                          uint32_t* changeVersion, char* error) {
  return RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    infobase.Get<EmbeddedObjectHandles>().Destroy(RequireName(className), RequireName(name));
  });
}

// Only the name changes. The one `className` applies to both names, so an object cannot be moved
// to another class this way.
int32_t Srv_RenameObject(tagSRVTAV* infobaseHandle, const char* className, const char* oldName,
                         const char* newName, uint32_t* changeVersion, char* error) {
  return RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    infobase.Get<EmbeddedObjectHandles>().Rename(RequireName(className), RequireName(oldName),
                                                 RequireName(newName));
  });
}
