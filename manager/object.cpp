/*
 * Gives clients file-like access to the objects that the server stores for an infobase. An object
 * opened to be read or written has a local copy, which Read and Write use and which Flush sends
 * back as a whole when the object is closed. In the other modes, calls go directly to the open
 * server handle. `infobase.objects` owns the open objects until Close takes them out. An error
 * while writing is kept, so that Close discards the object instead of storing it.
 */
#include "manager/object.h"

#include "language/enu/strings.h"
#include "manager/name_copying_to_client_buffer.h"
#include "manager/named_item_reading_and_writing.h"

namespace manager {
namespace {

constexpr uint32_t kBlock = 64 << 10;
enum Access : uint32_t { kReadAccess = 1, kWriteAccess = 2 };

const CNameIDCache::Item& LookUpObject(CInfobase& infobase, const char* className, const char* name) {
  if (const auto* known = infobase.GetNameCache().Find(ItemKind::kObject, name, className)) return *known;
  CNameIDCache::Item item{
      .kind = ItemKind::kObject, .id = {}, .name = name, .className = className, .isNameExact = false};
  infobase.CallServer(&SrvTable::Srv_GetObjectID, className, name, &item.id);
  return infobase.GetNameCache().Add(std::move(item));
}

const CNameIDCache::Item& LookUpObject(CInfobase& infobase, const tagTAVID& id) {
  const auto* known = infobase.GetNameCache().Find(ItemKind::kObject, id);
  // An entry made by the lookup above may have the caller's spelling. That isn't good enough for a
  // name, so the server is asked for the exact one.
  if (known && known->isNameExact) return *known;
  char className[TAV_NAME_SIZE] = "";
  char name[TAV_NAME_SIZE] = "";
  infobase.CallServer(&SrvTable::Srv_GetObjectName, &id, className, name);
  return infobase.GetNameCache().Add(
      {.kind = ItemKind::kObject, .id = id, .name = name, .className = className});
}

}  // namespace

CObject& CObject::Create(CInfobase& infobase, const char* className, const char* name, uint32_t mode,
                         const tagTAVID* requestedId, tagTAVID* id) {
  infobase.RequireRight(TAV_RIGHT_WRITE);
  auto object = std::make_unique<CObject>(infobase, tagTAVID{}, mode);
  const tagTAVID requested = IdOrNone(requestedId);
  infobase.CallServerMarkingErrors(&SrvTable::Srv_CreateObject, className, name, &requested, &object->id_,
                                   &object->handle_);
  object->isNew_ = true;
  object->className_ = className;
  object->name_ = name;
  if (mode & TAVOBJECT_WRITE) object->copy_.emplace();
  // Only an object in replace mode without a copy keeps its handle, because Write sends its bytes
  // there. Otherwise the empty object is stored now, and MarkChanged opens it again for the first
  // change.
  if (!(mode & TAVOBJECT_REPLACE) || object->copy_) object->CloseOnServer(true);

  infobase.isModified = true;
  infobase.GetNameCache().Add(
      {.kind = ItemKind::kObject, .id = object->id_, .name = name, .className = className});
  if (id) *id = object->id_;
  // The list holds a pointer, so the address that the client receives stays the same as the list
  // grows. The event for the new object isn't sent until Close.
  return *infobase.objects.emplace_back(std::move(object));
}

CObject& CObject::Open(CInfobase& infobase, const tagTAVID& id, uint32_t mode) {
  auto object = std::make_unique<CObject>(infobase, id, mode);
  if (object->IsWritable()) infobase.RequireRight(TAV_RIGHT_WRITE);
  // Reading fetches the whole content now. Writing alone starts with an empty copy, so the former
  // content isn't visible. With neither, the object stays open on the server for direct use, with
  // write access if it is to be replaced.
  if (mode & TAVOBJECT_READ) {
    object->CopyFromServer();
  } else if (mode & TAVOBJECT_WRITE) {
    object->copy_.emplace();
  } else {
    object->OpenOnServer(mode & TAVOBJECT_REPLACE ? kWriteAccess : kReadAccess);
    if (mode & TAVOBJECT_REPLACE) object->size_ = 0;
  }
  return *infobase.objects.emplace_back(std::move(object));
}

void CObject::OpenOnServer(uint32_t access) {
  uint32_t size = 0;
  infobase.CallServerMarkingErrors(&SrvTable::Srv_OpenObject, &id_, access, &size, &handle_);
  // When a changed copy is sent, `size_` already describes the copy and must not be replaced by
  // the size on the server.
  if (access == kReadAccess) size_ = size;
}

// Closes the object on the server. Its handle becomes invalid even if the server reports an error.
void CObject::CloseOnServer(bool keepChanges) {
  if (!handle_) return;
  char error[SRV_ERROR_SIZE] = "";
  // The handle is cleared before the call, so closing again does nothing, whatever the server
  // answers. If the changes are given up, an error has no consequence and is ignored.
  const int32_t result = infobase.srv.Srv_CloseObject(std::exchange(handle_, nullptr), keepChanges, error);
  if (result != 0 && keepChanges) ThrowMarkedServerError(result, error);
}

void CObject::Discard() {
  CloseOnServer(false);
}

// Copies the whole object, so that the client can read any part of it in any order. The server can only read
// forward: to return to an earlier position, it would have to start again from the beginning.
void CObject::CopyFromServer() {
  OpenOnServer(kReadAccess);
  try {
    copy_.emplace();
    // An object of 200,000 bytes arrives in blocks of 65,536: three full ones make 196,608, and
    // the fourth brings the remaining 3,392.
    std::vector<uint8_t> block(std::min(size_, kBlock));
    while (copy_->GetSize() < size_) {
      uint32_t read = 0;
      infobase.CallServerMarkingErrors(infobase.srv.Srv_ReadObject, handle_, static_cast<void*>(block.data()),
                                       static_cast<uint32_t>(block.size()), copy_->GetSize(), &read);
      // If the server delivers less than it announced, the loop would otherwise never end. `size_`
      // is corrected below.
      if (read == 0) break;
      copy_->Write(copy_->GetSize(), block.data(), read);
    }
    size_ = copy_->GetSize();
  } catch (...) {
    CloseOnServer(false);
    throw;
  }
  // The handle has to be released here, because MarkChanged opens the object for writing only if
  // there is none.
  CloseOnServer(false);
}

uint32_t CObject::Read(void* buffer, uint32_t count) {
  uint32_t read = 0;
  if (copy_) {
    read = copy_->Read(offset_, buffer, count);
  } else {
    if (!handle_) OpenOnServer(kReadAccess);
    infobase.CallServerMarkingErrors(infobase.srv.Srv_ReadObject, handle_, buffer, count, offset_, &read);
  }
  offset_ += read;
  return read;
}

std::string CObject::Name() const {
  // Only Create sets `name_`. An object opened by its ID is looked up, which can call the server
  // and throw.
  return name_.empty() ? LookUpObject(infobase, id_).name : name_;
}

// Must be called before each change to the copy. The first call opens the object on the server for writing.
// If the server refuses this, the client is informed immediately instead of when the object is closed.
void CObject::MarkChanged() {
  if (!handle_) OpenOnServer(kWriteAccess);
  // Flush resets `isChanged_`, but `wasChanged_` remains, so that Close still knows that it must
  // send the event.
  isChanged_ = wasChanged_ = true;
  infobase.isModified = true;
}

// Runs `work`. If it fails, stores the error, because the object is then incomplete and must not be stored.
void CObject::RunAndKeepFailure(const std::function<void()>& work) {
  try {
    work();
  } catch (...) {
    // Nothing here clears this later: Flush then sends nothing, and Close discards the object and
    // throws the same error again.
    failure_ = std::current_exception();
    throw;
  }
}

void CObject::Write(const void* bytes, uint32_t count) {
  if (!IsWritable()) common::CException::Throw(TAV_FAILED, msg::kCannotOpenToWrite, {Name()});
  RunAndKeepFailure([&] {
    if (copy_) {
      MarkChanged();
      copy_->Write(offset_, bytes, count);
    } else {
      // No position is passed, so the bytes follow those already sent. This is why Seek refuses
      // this mode.
      infobase.CallServerMarkingErrors(infobase.srv.Srv_WriteObject, handle_, bytes, count);
      wasChanged_ = true;
    }
  });
  offset_ += count;
  // Overwriting doesn't shrink the object: 3 bytes at position 2 of 10 leave the size at 10, while
  // 8 bytes at position 5 make it 13.
  size_ = std::max(size_, offset_);
}

uint32_t CObject::Seek(int32_t offset, uint32_t origin) {
  if (mode_ & (TAVOBJECT_DIRECT | TAVOBJECT_REPLACE))
    common::CException::Throw(TAV_FAILED, msg::kCannotOpenToWrite, {Name()});
  const int64_t base = origin == 1 ? offset_ : origin == 2 ? size_ : 0;
  // With 64 bits the sum can't wrap. From the end of 100 bytes, -30 gives 70; from position 5, -10
  // gives -5, which is rejected. A position beyond the end is accepted.
  const int64_t target = base + offset;
  CheckArgument(target >= 0 && target <= UINT32_MAX, 2);
  return offset_ = static_cast<uint32_t>(target);
}

void CObject::SetSize(uint32_t size) {
  RunAndKeepFailure([&] {
    if (copy_ && mode_ & TAVOBJECT_WRITE) MarkChanged();
    if (copy_) copy_->SetSize(size);
  });
  size_ = size;
}

// Sends the copy to the server, which stores the object only after it has received the whole content. If this
// fails, the copy remains unchanged, and the next call sends it again from the beginning.
void CObject::Flush() {
  if (!isChanged_ || failure_) return;
  // The handle is normally still open from MarkChanged. It is gone if an earlier attempt failed,
  // and the object is then opened anew.
  if (!handle_) OpenOnServer(kWriteAccess);
  try {
    std::vector<uint8_t> block(std::min(copy_->GetSize(), kBlock));
    for (uint32_t sent = 0; sent < copy_->GetSize();) {
      const uint32_t count = copy_->Read(sent, block.data(), static_cast<uint32_t>(block.size()));
      infobase.CallServerMarkingErrors(infobase.srv.Srv_WriteObject, handle_,
                                       static_cast<const void*>(block.data()), count);
      sent += count;
    }
  } catch (...) {
    CloseOnServer(false);
    throw;
  }
  CloseOnServer(true);
  // Reached only if the server reported no error on closing. Otherwise the copy stays marked as
  // changed and can be sent again.
  isChanged_ = false;
}

void CObject::Close(CObject& object) {
  CInfobase& infobase = object.infobase;
  // From here on `closed` owns the object and deletes it on return, even after an error, so the
  // client can't use its handle again in either case.
  const std::unique_ptr<CObject> closed = TakeFromList(infobase.objects, object);
  try {
    closed->Flush();
    closed->CloseOnServer(!closed->failure_);
    if (closed->failure_) std::rethrow_exception(closed->failure_);
  } catch (...) {
    // If this was a new object, it may not exist on the server, so its name must not remain in the cache.
    infobase.GetNameCache().Remove(ItemKind::kObject, closed->id_);
    throw;
  }
  // A new object gets only the event for adding, even if it was also written. Replacing counts as
  // a change without any call of Write. The pointers belong to `closed`, so handlers can use them
  // only during the call.
  if (closed->isNew_) {
    infobase.BroadcastEvent(TAV_EVENT_OBJECT + TAV_EVENT_ADDED,
                            reinterpret_cast<uintptr_t>(closed->className_.c_str()),
                            reinterpret_cast<uintptr_t>(closed->name_.c_str()));
  } else if (closed->wasChanged_ || closed->mode_ & TAVOBJECT_REPLACE) {
    infobase.BroadcastEvent(TAV_EVENT_OBJECT + TAV_EVENT_WRITTEN, reinterpret_cast<uintptr_t>(&closed->id_));
  }
}

namespace {

CObject& Get(tagTAVOBJECT* object) {
  return GetObjectFromHandle<CObject>(object);
}

void Destroy(CInfobase& infobase, const char* className, const char* name) {
  infobase.RequireRight(TAV_RIGHT_WRITE);
  // The ID must be fetched while the object still exists. It is needed afterwards for both caches
  // and the event.
  const tagTAVID id = LookUpObject(infobase, className, name).id;
  infobase.CallServerMarkingErrors(&SrvTable::Srv_DestroyObject, className, name);
  infobase.GetNameCache().Remove(ItemKind::kObject, id);
  infobase.GetPropertyCache().RemoveAllOf(id, kObjectProperty);
  infobase.BroadcastEvent(TAV_EVENT_OBJECT + TAV_EVENT_REMOVED, reinterpret_cast<uintptr_t>(&id));
}

void Rename(CInfobase& infobase, const char* className, const char* oldName, const char* newName) {
  infobase.RequireRight(TAV_RIGHT_WRITE);
  const CNameIDCache::Item& known = LookUpObject(infobase, className, oldName);
  const tagTAVID id = known.id;
  // `known` refers to the cache entry that is renamed below, so everything needed from it is taken
  // first. If the lookup had to ask the server, the spelling doesn't count as exact, and the event
  // is sent even for equal names.
  const bool changes = !known.isNameExact || known.name != newName;
  infobase.CallServerMarkingErrors(&SrvTable::Srv_RenameObject, className, oldName, newName);
  if (!changes) return;
  infobase.GetNameCache().Rename(ItemKind::kObject, oldName, newName, className);
  infobase.BroadcastEvent(TAV_EVENT_OBJECT + TAV_EVENT_RENAMED, reinterpret_cast<uintptr_t>(&id),
                          reinterpret_cast<uintptr_t>(oldName));
}

}  // namespace
}  // namespace manager

using namespace manager;

int32_t Tav_CreateObjectA(tagTAV* infobase, const char* className, const char* name, uint32_t mode,
                          const tagTAVID* wantedId, tagTAVID* id, tagTAVOBJECT** object) {
  return RunApiCall([&] { *object = &CObject::Create(Get(infobase), className, name, mode, wantedId, id); });
}

int32_t Tav_OpenObject(tagTAV* infobase, const tagTAVID* id, uint32_t mode, tagTAVOBJECT** object) {
  return RunApiCall([&] { *object = &CObject::Open(Get(infobase), *id, mode); });
}

int32_t Tav_CloseObject(tagTAVOBJECT* object) {
  return RunApiCall([&] { CObject::Close(Get(object)); });
}

int32_t Tav_ReadObject(tagTAVOBJECT* object, void* buffer, uint32_t count, uint32_t* read) {
  return RunApiCall([&] {
    const uint32_t done = Get(object).Read(buffer, count);
    if (read) *read = done;
  });
}

int32_t Tav_WriteObject(tagTAVOBJECT* object, const void* bytes, uint32_t count) {
  return RunApiCall([&] { Get(object).Write(bytes, count); });
}

int32_t Tav_SeekObject(tagTAVOBJECT* object, int32_t offset, uint32_t origin, uint32_t* position) {
  return RunApiCall([&] {
    const uint32_t reached = Get(object).Seek(offset, origin);
    if (position) *position = reached;
  });
}

int32_t Tav_GetObjectSize(tagTAVOBJECT* object, uint32_t* size) {
  return RunApiCall([&] { *size = Get(object).GetSize(); });
}

int32_t Tav_SetObjectSize(tagTAVOBJECT* object, uint32_t size) {
  return RunApiCall([&] { Get(object).SetSize(size); });
}

int32_t Tav_DestroyObjectA(tagTAV* infobase, const char* className, const char* name) {
  return RunApiCall([&] { Destroy(Get(infobase), className, name); });
}

int32_t Tav_RenameObjectA(tagTAV* infobase, const char* className, const char* oldName, const char* newName) {
  return RunApiCall([&] { Rename(Get(infobase), className, oldName, newName); });
}

int32_t Tav_GetObjectIDA(tagTAV* infobase, const char* className, const char* name, tagTAVID* id) {
  return RunApiCall([&] { *id = LookUpObject(Get(infobase), className, name).id; });
}

int32_t Tav_GetObjectNameA(tagTAV* infobase, const tagTAVID* id, char* name) {
  return RunApiCall([&] { CopyName(LookUpObject(Get(infobase), *id).name, name); });
}

int32_t Tav_GetObjectClassA(tagTAV* infobase, const tagTAVID* id, char* className) {
  return RunApiCall([&] { CopyName(LookUpObject(Get(infobase), *id).className, className); });
}

int32_t Tav_CreateObjectIteratorA(tagTAV* infobase, const char* className, const char* mask,
                                  tagTAVITERATOR** iterator) {
  // Objects are listed like the other items, with the class as the scope and the mask as the
  // pattern.
  return CreateIterator(infobase, SRV_OBJECTS, className, mask, iterator);
}
