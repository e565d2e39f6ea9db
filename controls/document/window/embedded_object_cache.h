// The objects that a text contains, such as pictures. Each one is loaded and painted by its handler, which is
// a separate library. An object that occurs several times in the text is loaded only once.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>

#include "controls/base/embedded_object_handlers.h"
#include "controls/document/text/paragraph.h"

namespace document {

class EmbeddedObject {
 public:
  // Receives the notifications of an object's handler: a code (OBJ_CLIENT_) and two values.
  using Listener =
      std::function<void(EmbeddedObject& object, uint32_t code, uintptr_t first, uintptr_t second)>;

  // Loads the object. If that fails, or if its data can't be read later, a placeholder is displayed instead.
  EmbeddedObject(tagTAV* infobase, const tagTAVID& id, Listener listener);
  EmbeddedObject(const EmbeddedObject&) = delete;
  EmbeddedObject& operator=(const EmbeddedObject&) = delete;

  const tagTAVID& Id() const { return id_; }
  ZSIZE NaturalSize() const { return natural_; }
  // Returns null for a placeholder.
  controls::CHandlerObject* Handler() const { return handler_.get(); }
  // Sets the size for the next calls to the handler, in twips multiplied by the zoom.
  void Resize(ZSIZE size);
  void Paint(ZDC surface, const ZRECT& picture);

  bool hasBeenPainted = false;
  bool isChanged = false;  // the handler has changed the object, which isn't saved yet
  // Position of the picture's top left corner in the window when the handler last received a mouse message.
  ZPOINT corner;

 private:
  tagTAVID id_;
  Listener listener_;
  tagCLIENT client_;
  std::unique_ptr<controls::CHandlerObject> handler_;
  ZSIZE natural_;
  ZSIZE size_;
};

class EmbeddedObjectCache {
 public:
  explicit EmbeddedObjectCache(EmbeddedObject::Listener listener) : listener_(std::move(listener)) {}

  // Sets the infobase from which objects are loaded, and releases all objects that are already loaded.
  // `infobase` can be null.
  void BindInfobase(tagTAV* infobase);
  // Returns the object, after loading it if necessary. Keep the returned pointer while you call the handler,
  // because that call may remove the object from this collection.
  std::shared_ptr<EmbeddedObject> Get(const ObjectPtr& object);
  // Releases objects that no longer occur in the text, except those with unsaved changes.
  void ReleaseUnusedObjects();
  // Releases all objects except those with unsaved changes, so that they are loaded again.
  void Refresh();

  // Saves the object if its handler has changed it. Throws if the handler fails.
  void Save(const tagTAVID& id);
  bool HasChangedObjects() const;

  void Remove(const tagTAVID& id);
  bool HasBeenRemoved(const tagTAVID& id) const { return removed_.contains(id); }

 private:
  struct Entry {
    std::shared_ptr<EmbeddedObject> object;
    std::weak_ptr<const Object> lastUser;
  };

  EmbeddedObject::Listener listener_;
  tagTAV* infobase_ = nullptr;
  std::map<tagTAVID, Entry> entries_;
  std::set<tagTAVID> removed_;
};

}  // namespace document
