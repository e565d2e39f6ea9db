// The handlers' objects behind the pictures of a text. One serves all places that show the same object.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>

#include "controls/document/text/paragraph.h"
#include "controls/frame/object_handlers.h"

namespace document {

class ShownObject {
 public:
  // Hears what the handler tells its client: a code and two values.
  using Listener = std::function<void(ShownObject& object, uint32_t code, uintptr_t first, uintptr_t second)>;

  // What can't be loaded is a placeholder.
  ShownObject(tagTAV* infobase, const tagTAVID& id, Listener listener);
  ShownObject(const ShownObject&) = delete;
  ShownObject& operator=(const ShownObject&) = delete;

  const tagTAVID& Id() const { return id_; }
  ZSIZE NaturalSize() const { return natural_; }
  // Null for a placeholder.
  controls::CHandlerObject* Handler() const { return handler_.get(); }
  // Tells the handler at what size, in twips with the zoom, it is dealt with next.
  void Resize(ZSIZE size);
  void Paint(ZDC surface, const ZRECT& picture);

  bool hasBeenPainted = false;
  bool isChanged = false;  // by its handler, and not saved
  ZPOINT corner;           // in the window, where the mouse was over it last

 private:
  tagTAVID id_;
  Listener listener_;
  tagCLIENT client_;
  std::unique_ptr<controls::CHandlerObject> handler_;
  ZSIZE natural_;
  ZSIZE size_;
};

class ShownObjects {
 public:
  explicit ShownObjects(ShownObject::Listener listener) : listener_(std::move(listener)) {}

  // Lets go of all objects. The infobase may be null.
  void Bind(tagTAV* infobase);
  // Loads it when needed. Hold it while its handler is called, for that may end anything else.
  std::shared_ptr<ShownObject> Get(const ObjectPtr& object);
  // Lets go of those whose text is gone, unless they are changed.
  void Prune();
  // The same for all: they are read again.
  void Refresh();

  // When its handler has changed it. Throws the handler's failure.
  void Save(const tagTAVID& id);
  bool HasChangedObjects() const;

  void Remove(const tagTAVID& id);
  bool HasBeenRemoved(const tagTAVID& id) const { return removed_.contains(id); }

 private:
  struct Entry {
    std::shared_ptr<ShownObject> object;
    std::weak_ptr<const Object> lastUser;
  };

  ShownObject::Listener listener_;
  tagTAV* infobase_ = nullptr;
  std::map<tagTAVID, Entry> entries_;
  std::set<tagTAVID> removed_;
};

}  // namespace document
