/*
 * Looks up, renames and removes the named items of an infobase, and opens iterators over its
 * lists. An ItemKind selects the table entry with the matching server kind and event. Both LookUp
 * functions search the name cache first; only if the item isn't there do they ask the server and
 * add the answer. Changes follow a fixed order: check the right, change the server, update the
 * cache, send the event. If the server call throws, the cache therefore keeps its state, and
 * listeners hear of a change only after the cache reflects it.
 */
#include "manager/items.h"

#include "manager/text.h"

namespace manager {
namespace {

// FamilyOf uses the value of an ItemKind as an index without a range check, so the entries must be
// in the order of that enumeration, and a new kind needs its entry at the same place.
constexpr ItemFamily kFamilies[] = {
    {SRV_FIELD, TAV_EVENT_FIELD},
    {SRV_HIGHLIGHTER, TAV_EVENT_HIGHLIGHTER},
    {SRV_LINK_STYLE, TAV_EVENT_LINK_STYLE},
    {SRV_CHAR_STYLE, TAV_EVENT_CHAR_STYLE},
    {SRV_LEVEL, TAV_EVENT_LEVEL},
    {SRV_PARA_STYLE, TAV_EVENT_PARA_STYLE},
    {SRV_GROUP, TAV_EVENT_GROUP},
    {SRV_BOOKMARK, TAV_EVENT_BOOKMARK},
    {SRV_DESTINATION, TAV_EVENT_DESTINATION},
    {SRV_OBJECTS, TAV_EVENT_OBJECT},
};

// Serves levels and paragraph styles alike. Only the level calls fill in `depth`; for a paragraph
// style it keeps its initial value.
ParaSettings EmptyParaSettings() {
  ParaSettings settings = {};
  TAV_INIT(settings.style);
  TAV_INIT(settings.para);
  TAV_INIT(settings.format);
  return settings;
}

FieldSettings EmptyFieldSettings() {
  FieldSettings settings = {};
  TAV_INIT(settings.format);
  return settings;
}

// Asks the server for an item by the key that is given. `name` has TAV_NAME_SIZE bytes.
void ReadById(CInfobase& infobase, CNameIDCache::Item& item, char* name) {
  const uint32_t kind = FamilyOf(item.kind).serverKind;
  const tagTAVID* id = &item.id;
  // Each kind must store the same type of settings here as in ReadByName. An item cached by name
  // is later found by ID too, and ReadParaRecords, for example, then expects ParaSettings in it.
  switch (item.kind) {
    case ItemKind::kField: {
      FieldSettings s = EmptyFieldSettings();
      infobase.Ask(&SrvTable::Srv_ReadField, id, name, &s.type, &s.indexOptions, &s.format, &s.flags);
      return item.SetSettings(s);
    }
    case ItemKind::kHighlighter:
    case ItemKind::kLinkStyle:
    case ItemKind::kCharStyle: {
      tagTAVCHARA format;
      TAV_INIT(format);
      infobase.Ask(&SrvTable::Srv_ReadStyle, kind, id, name, &format);
      return item.SetSettings(format);
    }
    case ItemKind::kLevel: {
      ParaSettings s = EmptyParaSettings();
      infobase.Ask(&SrvTable::Srv_ReadLevel, id, name, &s.depth, &s.style, &s.para, &s.format);
      return item.SetSettings(s);
    }
    case ItemKind::kParaStyle: {
      ParaSettings s = EmptyParaSettings();
      infobase.Ask(&SrvTable::Srv_ReadParaStyle, id, name, &s.style, &s.para, &s.format);
      return item.SetSettings(s);
    }
    // The remaining kinds have no settings to store, so the name is all that is read.
    default:
      infobase.Ask(&SrvTable::Srv_GetItemName, kind, id, name);
  }
}

void ReadByName(CInfobase& infobase, CNameIDCache::Item& item, const char* name) {
  const uint32_t kind = FamilyOf(item.kind).serverKind;
  // Here the ID is the result: the server writes it directly into the item. The name is only an
  // input and stays as the caller wrote it.
  tagTAVID* id = &item.id;
  switch (item.kind) {
    case ItemKind::kField: {
      FieldSettings s = EmptyFieldSettings();
      infobase.Ask(&SrvTable::Srv_ReadFieldName, name, id, &s.type, &s.indexOptions, &s.format, &s.flags);
      return item.SetSettings(s);
    }
    case ItemKind::kHighlighter:
    case ItemKind::kLinkStyle:
    case ItemKind::kCharStyle: {
      tagTAVCHARA format;
      TAV_INIT(format);
      infobase.Ask(&SrvTable::Srv_ReadStyleName, kind, name, id, &format);
      return item.SetSettings(format);
    }
    case ItemKind::kLevel: {
      ParaSettings s = EmptyParaSettings();
      infobase.Ask(&SrvTable::Srv_ReadLevelName, name, id, &s.depth, &s.style, &s.para, &s.format);
      return item.SetSettings(s);
    }
    case ItemKind::kParaStyle: {
      ParaSettings s = EmptyParaSettings();
      infobase.Ask(&SrvTable::Srv_ReadParaStyleName, name, id, &s.style, &s.para, &s.format);
      return item.SetSettings(s);
    }
    default:
      infobase.Ask(&SrvTable::Srv_GetItemID, kind, name, id);
  }
}

}  // namespace

const ItemFamily& FamilyOf(ItemKind kind) {
  return kFamilies[static_cast<int>(kind)];
}

const CNameIDCache::Item& LookUp(CInfobase& infobase, ItemKind kind, const tagTAVID& id) {
  if (const auto* known = infobase.Names().Find(kind, id)) return *known;
  char name[TAV_NAME_SIZE] = "";
  CNameIDCache::Item item{.kind = kind, .id = id, .name = {}};
  // The item is added only after this call has returned, so a lookup that throws leaves no
  // incomplete entry in the cache.
  ReadById(infobase, item, name);
  item.name = name;
  return infobase.Names().Add(std::move(item));
}

const CNameIDCache::Item& LookUp(CInfobase& infobase, ItemKind kind, const char* name) {
  if (const auto* known = infobase.Names().Find(kind, name)) return *known;
  // The name is the caller's spelling, not one read from the server. The flag records this, so
  // that GetItemName doesn't return it as the item's name.
  CNameIDCache::Item item{.kind = kind, .id = {}, .name = name, .isNameExact = false};
  ReadByName(infobase, item, name);
  return infobase.Names().Add(std::move(item));
}

int32_t GetItemId(tagTAV* infobase, ItemKind kind, const char* name, tagTAVID* id) {
  return Call([&] { *id = LookUp(Get(infobase), kind, name).id; });
}

int32_t GetItemName(tagTAV* infobase, ItemKind kind, const tagTAVID* id, char* name) {
  return Call([&] {
    CInfobase& open = Get(infobase);
    const auto* known = open.Names().Find(kind, *id);
    // An entry that was cached by name must go first, because LookUp would find it again and
    // return the caller's spelling. Without it, LookUp reads the name from the server by ID.
    // `known` must not be used after the removal.
    if (known && !known->isNameExact) open.Names().Remove(kind, *id);
    CopyName(LookUp(open, kind, *id).name, name);
  });
}

int32_t RemoveItem(tagTAV* infobase, ItemKind kind, const char* name) {
  return Call([&] {
    CInfobase& open = Get(infobase);
    open.NeedRight(TAV_RIGHT_WRITE);
    // The client gives only a name, but the cache and the event need the ID, so the server call
    // returns it here. The event carries a pointer to this local variable, which is valid only
    // until the function ends.
    tagTAVID id = {};
    open.Change(&SrvTable::Srv_RemoveItem, FamilyOf(kind).serverKind, name, &id);
    open.Names().Remove(kind, id);
    open.BroadcastEvent(FamilyOf(kind).event + TAV_EVENT_REMOVED, reinterpret_cast<uintptr_t>(&id));
  });
}

int32_t RenameItem(tagTAV* infobase, ItemKind kind, const char* oldName, const char* newName) {
  return Call([&] {
    CInfobase& open = Get(infobase);
    open.NeedRight(TAV_RIGHT_WRITE);
    open.Change(&SrvTable::Srv_RenameItem, FamilyOf(kind).serverKind, oldName, newName);
    open.Names().Rename(kind, oldName, newName);
    // The event passes on the client's own strings without copying them, so listeners can't rely
    // on these pointers after the call.
    open.BroadcastEvent(FamilyOf(kind).event + TAV_EVENT_RENAMED, reinterpret_cast<uintptr_t>(oldName),
                        reinterpret_cast<uintptr_t>(newName));
  });
}

int32_t CreateIterator(tagTAV* infobase, uint32_t kind, const char* scope, const char* pattern,
                       tagTAVITERATOR** iterator) {
  // `kind` is an SRV_ list constant, not an ItemKind. `scope` and `pattern` become std::string
  // objects and must not be null; a list without a scope takes "". The store keeps ownership of
  // the iterator, and the client gives it back with Tav_DestroyIterator.
  return Call([&] { *iterator = &Get(infobase).iterators.Create(Get(infobase), {kind, scope, pattern}); });
}

int32_t ReadParaRecords(tagTAV* infobase, ItemKind kind, const tagTAVID* id, tagTAVSTYLE* style,
                        tagTAVPARA* para, tagTAVCHARA* format) {
  return Call([&] {
    // `kind` must be kLevel or kParaStyle, since only these store ParaSettings. The settings are
    // copied, so the following lines don't depend on the cache entry.
    const auto settings = LookUp(Get(infobase), kind, *id).GetSettings<ParaSettings>();
    CopyRecord(settings.style, style, 3);
    CopyRecord(settings.para, para, 4);
    CopyRecord(settings.format, format, 5);
  });
}

}  // namespace manager
