/*
 * Looks up, renames and removes the named items of an infobase and reads their settings, with a
 * cache in front of the server. A lookup goes through GetItem, which tries the cache first, then
 * lets ReadItem fetch the item together with its settings, and stores the result. A change checks
 * the right, calls the server, adjusts the cache and sends the event last. The functions for
 * clients run in RunApiCall, which turns an exception into a result code.
 */
#include "manager/named_item_reading_and_writing.h"

#include "manager/name_copying_to_client_buffer.h"

namespace manager {
namespace {

// GetItemFamily uses the ItemKind value as an index, so the rows must stay in the order of that
// enumeration. A row without a third value keeps the default TAV_RIGHT_WRITE.
constexpr ItemFamily kFamilies[] = {
    {SRV_FIELD, TAV_EVENT_FIELD},
    {SRV_HIGHLIGHTER, TAV_EVENT_HIGHLIGHTER, TAV_RIGHT_WRITE | TAV_RIGHT_HIGHLIGHTERS},
    {SRV_LINK_STYLE, TAV_EVENT_LINK_STYLE},
    {SRV_CHAR_STYLE, TAV_EVENT_CHAR_STYLE},
    {SRV_LEVEL, TAV_EVENT_LEVEL},
    {SRV_PARA_STYLE, TAV_EVENT_PARA_STYLE},
    {SRV_GROUP, TAV_EVENT_GROUP},
    {SRV_BOOKMARK, TAV_EVENT_BOOKMARK, TAV_RIGHT_WRITE | TAV_RIGHT_BOOKMARKS},
    {SRV_DESTINATION, TAV_EVENT_DESTINATION},
    {SRV_OBJECTS, TAV_EVENT_OBJECT},
};

// Reads an item from the server. `key` is either the item's ID or its name, and `otherKey` receives the other
// one. The remaining parameters are the server functions that look up this key. Which one is called depends
// on the kind of item; `plainItem` is for items without settings.
void ReadItem(CInfobase& infobase, CNameIDCache::Item& item, auto key, auto otherKey, auto field, auto style,
              auto level, auto paraStyle, auto plainItem) {
  const uint32_t kind = GetItemFamily(item.kind).serverKind;
  switch (item.kind) {
    case ItemKind::kField: {
      FieldSettings s = {};
      TAV_INIT(s.format);
      infobase.CallServer(field, key, otherKey, &s.type, &s.indexOptions, &s.format, &s.flags);
      return item.SetSettings(s);
    }
    case ItemKind::kHighlighter:
    case ItemKind::kLinkStyle:
    case ItemKind::kCharStyle: {
      tagTAVCHARA format;
      TAV_INIT(format);
      // The three kinds of styles share one server function, which tells them apart by `kind`.
      infobase.CallServer(style, kind, key, otherKey, &format);
      return item.SetSettings(format);
    }
    case ItemKind::kLevel: {
      ParaSettings s = MakeEmptyParaSettings();
      infobase.CallServer(level, key, otherKey, &s.depth, &s.style, &s.para, &s.format);
      return item.SetSettings(s);
    }
    case ItemKind::kParaStyle: {
      ParaSettings s = MakeEmptyParaSettings();
      infobase.CallServer(paraStyle, key, otherKey, &s.style, &s.para, &s.format);
      return item.SetSettings(s);
    }
    default:
      infobase.CallServer(plainItem, kind, key, otherKey);
  }
}

}  // namespace

const ItemFamily& GetItemFamily(ItemKind kind) {
  return kFamilies[static_cast<int>(kind)];
}

const ItemFamily* FindItemFamily(uint32_t event) {
  // Only the exact event of a family matches. When an item is removed, the sender adds
  // TAV_EVENT_REMOVED to it, and that sum isn't found here.
  const auto found = std::ranges::find(kFamilies, event, &ItemFamily::event);
  return found == std::end(kFamilies) ? nullptr : found;
}

ParaSettings MakeEmptyParaSettings() {
  ParaSettings settings = {};
  TAV_INIT(settings.style);
  TAV_INIT(settings.para);
  TAV_INIT(settings.format);
  return settings;
}

// The result refers to an entry of the cache, which may drop entries when others are added, so
// copy what you need before the next lookup. If the server call throws, nothing is cached.
const CNameIDCache::Item& GetItem(CInfobase& infobase, ItemKind kind, const tagTAVID& id) {
  if (const auto* known = infobase.GetNameCache().Find(kind, id)) return *known;
  char name[TAV_NAME_SIZE] = "";
  CNameIDCache::Item item{.kind = kind, .id = id, .name = {}};
  ReadItem(infobase, item, &id, name, &SrvTable::Srv_ReadField, &SrvTable::Srv_ReadStyle,
           &SrvTable::Srv_ReadLevel, &SrvTable::Srv_ReadParaStyle, &SrvTable::Srv_GetItemName);
  item.name = name;
  return infobase.GetNameCache().Add(std::move(item));
}

const CNameIDCache::Item& GetItem(CInfobase& infobase, ItemKind kind, const char* name) {
  if (const auto* known = infobase.GetNameCache().Find(kind, name)) return *known;
  // The server ignores case, so the caller's spelling may differ from the stored one. The flag
  // keeps GetItemName from handing out this name.
  CNameIDCache::Item item{.kind = kind, .id = {}, .name = name, .isNameExact = false};
  ReadItem(infobase, item, name, &item.id, &SrvTable::Srv_ReadFieldName, &SrvTable::Srv_ReadStyleName,
           &SrvTable::Srv_ReadLevelName, &SrvTable::Srv_ReadParaStyleName, &SrvTable::Srv_GetItemID);
  return infobase.GetNameCache().Add(std::move(item));
}

int32_t GetItemId(tagTAV* infobase, ItemKind kind, const char* name, tagTAVID* id) {
  return RunApiCall([&] { *id = GetItem(Get(infobase), kind, name).id; });
}

int32_t GetItemName(tagTAV* infobase, ItemKind kind, const tagTAVID* id, char* name) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    const auto* known = open.GetNameCache().Find(kind, *id);
    // After a lookup of "APPLES" the cache holds that spelling. Removing the entry makes GetItem
    // ask the server, which returns the stored "Apples". `known` must not be used after this.
    if (known && !known->isNameExact) open.GetNameCache().Remove(kind, *id);
    CopyName(GetItem(open, kind, *id).name, name);
  });
}

int32_t RemoveItem(tagTAV* infobase, ItemKind kind, const char* name) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    open.RequireRight(GetItemFamily(kind).sufficientRights);
    tagTAVID id = {};
    // The server returns the ID of the item it removed. The cache is cleared by this ID because it
    // may hold the item under another spelling.
    open.CallServerMarkingErrors(&SrvTable::Srv_RemoveItem, GetItemFamily(kind).serverKind, name, &id);
    open.GetNameCache().Remove(kind, id);
    open.BroadcastEvent(GetItemFamily(kind).event + TAV_EVENT_REMOVED, reinterpret_cast<uintptr_t>(&id));
  });
}

int32_t RenameItem(tagTAV* infobase, ItemKind kind, const char* oldName, const char* newName) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    open.RequireRight(GetItemFamily(kind).sufficientRights);
    const auto* known = open.GetNameCache().Find(kind, oldName);
    // This must be decided before the cache entry is renamed. With "Title" cached as exact,
    // renaming "title" to "Title" changes nothing and sends no event. If the stored spelling is
    // unknown, a change is assumed.
    const bool changes = !known || !known->isNameExact || known->name != newName;
    open.CallServerMarkingErrors(&SrvTable::Srv_RenameItem, GetItemFamily(kind).serverKind, oldName, newName);
    // Reload the lists before the event is sent, because its handlers may close the infobase.
    if (kind == ItemKind::kLevel) open.iterators.ReloadTerms();
    if (!changes) return;
    open.GetNameCache().Rename(kind, oldName, newName);
    open.BroadcastEvent(GetItemFamily(kind).event + TAV_EVENT_RENAMED, reinterpret_cast<uintptr_t>(oldName),
                        reinterpret_cast<uintptr_t>(newName));
  });
}

int32_t CreateIterator(tagTAV* infobase, uint32_t kind, const char* scope, const char* pattern,
                       tagTAVITERATOR** iterator) {
  return RunApiCall([&] {
    *iterator = &Get(infobase).iterators.Create(Get(infobase), {kind, scope, pattern});
  });
}

int32_t ReadParaFormats(tagTAV* infobase, ItemKind kind, const tagTAVID* id, tagTAVSTYLE* style,
                        tagTAVPARA* para, tagTAVCHARA* format) {
  return RunApiCall([&] {
    const auto settings = GetItem(Get(infobase), kind, *id).GetSettings<ParaSettings>();
    // The numbers are argument positions for the error message, counted without `kind`: infobase
    // 1, ID 2, style 3.
    CopyRecord(settings.style, style, 3);
    CopyRecord(settings.para, para, 4);
    CopyRecord(settings.format, format, 5);
  });
}

}  // namespace manager
