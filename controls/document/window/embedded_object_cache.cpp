/*
 * Keeps one shared instance per object id and forwards sizing, painting and saving to the handler
 * behind it. Each lookup records the text's latest user of the object through a weak pointer, and
 * handler notifications go back to the listener. Together with the change flag, that pointer
 * decides which entries a cleanup may drop.
 */
#include "controls/document/window/embedded_object_cache.h"

#include "controls/document/painting/paint_options.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "platform/desk/drawing.h"

namespace document {

EmbeddedObject::EmbeddedObject(tagTAV* infobase, const tagTAVID& id, Listener listener)
    : id_(id), listener_(std::move(listener)) {
  // Set before loading, because the loader receives this client. It holds the object's address, so
  // the object must not move.
  client_.user = this;
  client_.proc = [](tagCLIENT* client, uint32_t code, uintptr_t first, uintptr_t second) -> intptr_t {
    auto& self = *static_cast<EmbeddedObject*>(client->user);
    controls::Guarded([&] { self.listener_(self, code, first, second); });
    return 0;
  };
  if (infobase) controls::ObjMgr_LoadObject(&client_, infobase, id, nullptr, &handler_);
  if (!handler_ || handler_->GetSize(&natural_.width, &natural_.height) != 0)
    natural_ = {kPlaceholderSize, kPlaceholderSize};
}

void EmbeddedObject::Resize(ZSIZE size) {
  // Stores the new size even as it compares the old one, so repeated paints at one zoom call the
  // handler once.
  if (handler_ && std::exchange(size_, size) != size) handler_->SetSize(size.width, size.height);
}

void EmbeddedObject::Paint(ZDC surface, const ZRECT& picture) {
  hasBeenPainted = true;
  const ZDC printer = desk::Draw_IsPrinter(surface) ? surface : nullptr;
  if (handler_ && handler_->Paint(surface, picture.left, picture.top, picture, printer) == 0) return;
  desk::Draw_Fill(surface, picture, kPaperColor);
  desk::Draw_Frame(surface, picture, kTextColor);
}

void EmbeddedObjectCache::BindInfobase(tagTAV* infobase) {
  infobase_ = infobase;
  entries_.clear();
  removed_.clear();
}

std::shared_ptr<EmbeddedObject> EmbeddedObjectCache::Get(const ObjectPtr& object) {
  const auto known = entries_.find(object->id);
  const std::shared_ptr<EmbeddedObject> shown =
      known != entries_.end() ? known->second.object
                              : std::make_shared<EmbeddedObject>(infobase_, object->id, listener_);
  // Replaces the last user on every lookup. A temporary Object, as in GetPictureFormat, expires at
  // once and leaves the entry releasable.
  entries_[object->id] = {shown, object};
  return shown;
}

void EmbeddedObjectCache::ReleaseUnusedObjects() {
  std::erase_if(entries_, [](const auto& entry) {
    return entry.second.lastUser.expired() && !entry.second.object->isChanged;
  });
}

void EmbeddedObjectCache::Refresh() {
  std::erase_if(entries_, [](const auto& entry) { return !entry.second.object->isChanged; });
  removed_.clear();
}

void EmbeddedObjectCache::Save(const tagTAVID& id) {
  const auto known = entries_.find(id);
  // Holds its own reference, so the object survives if saving removes the entry.
  const std::shared_ptr<EmbeddedObject> object = known == entries_.end() ? nullptr : known->second.object;
  if (!object || !object->isChanged || !object->Handler()) return;
  if (object->Handler()->Save() != 0) throw common::CException(ZRCTRL_FAILED, object->Handler()->GetError());
  // Reached only after success; a failed save leaves the object marked as changed.
  object->isChanged = false;
}

bool EmbeddedObjectCache::HasChangedObjects() const {
  return std::ranges::any_of(entries_, [](const auto& entry) { return entry.second.object->isChanged; });
}

void EmbeddedObjectCache::Remove(const tagTAVID& id) {
  entries_.erase(id);
  removed_.insert(id);
}

}  // namespace document
