#include "manager/items.h"

#include "manager/text.h"

namespace manager {
namespace {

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
  const SrvTable& srv = infobase.srv;
  const uint32_t kind = FamilyOf(item.kind).serverKind;
  const tagTAVID* id = &item.id;
  switch (item.kind) {
    case ItemKind::kField: {
      FieldSettings s = EmptyFieldSettings();
      infobase.Ask(srv.Srv_ReadField, infobase.handle, id, name, &s.type, &s.indexOptions, &s.format,
                   &s.flags);
      return item.SetSettings(s);
    }
    case ItemKind::kHighlighter:
    case ItemKind::kLinkStyle:
    case ItemKind::kCharStyle: {
      tagTAVCHARA format;
      TAV_INIT(format);
      infobase.Ask(srv.Srv_ReadStyle, infobase.handle, kind, id, name, &format);
      return item.SetSettings(format);
    }
    case ItemKind::kLevel: {
      ParaSettings s = EmptyParaSettings();
      infobase.Ask(srv.Srv_ReadLevel, infobase.handle, id, name, &s.depth, &s.style, &s.para, &s.format);
      return item.SetSettings(s);
    }
    case ItemKind::kParaStyle: {
      ParaSettings s = EmptyParaSettings();
      infobase.Ask(srv.Srv_ReadParaStyle, infobase.handle, id, name, &s.style, &s.para, &s.format);
      return item.SetSettings(s);
    }
    default:
      infobase.Ask(srv.Srv_GetItemName, infobase.handle, kind, id, name);
  }
}

void ReadByName(CInfobase& infobase, CNameIDCache::Item& item, const char* name) {
  const SrvTable& srv = infobase.srv;
  const uint32_t kind = FamilyOf(item.kind).serverKind;
  tagTAVID* id = &item.id;
  switch (item.kind) {
    case ItemKind::kField: {
      FieldSettings s = EmptyFieldSettings();
      infobase.Ask(srv.Srv_ReadFieldName, infobase.handle, name, id, &s.type, &s.indexOptions, &s.format,
                   &s.flags);
      return item.SetSettings(s);
    }
    case ItemKind::kHighlighter:
    case ItemKind::kLinkStyle:
    case ItemKind::kCharStyle: {
      tagTAVCHARA format;
      TAV_INIT(format);
      infobase.Ask(srv.Srv_ReadStyleName, infobase.handle, kind, name, id, &format);
      return item.SetSettings(format);
    }
    case ItemKind::kLevel: {
      ParaSettings s = EmptyParaSettings();
      infobase.Ask(srv.Srv_ReadLevelName, infobase.handle, name, id, &s.depth, &s.style, &s.para, &s.format);
      return item.SetSettings(s);
    }
    case ItemKind::kParaStyle: {
      ParaSettings s = EmptyParaSettings();
      infobase.Ask(srv.Srv_ReadParaStyleName, infobase.handle, name, id, &s.style, &s.para, &s.format);
      return item.SetSettings(s);
    }
    default:
      infobase.Ask(srv.Srv_GetItemID, infobase.handle, kind, name, id);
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
  ReadById(infobase, item, name);
  item.name = name;
  return infobase.Names().Add(std::move(item));
}

const CNameIDCache::Item& LookUp(CInfobase& infobase, ItemKind kind, const char* name) {
  if (const auto* known = infobase.Names().Find(kind, name)) return *known;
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
    if (known && !known->isNameExact) open.Names().Remove(kind, *id);
    CopyName(LookUp(open, kind, *id).name, name);
  });
}

int32_t RemoveItem(tagTAV* infobase, ItemKind kind, const char* name) {
  return Call([&] {
    CInfobase& open = Get(infobase);
    open.NeedRight(TAV_RIGHT_WRITE);
    tagTAVID id = {};
    open.Change(open.srv.Srv_RemoveItem, open.handle, FamilyOf(kind).serverKind, name, &id);
    open.Names().Remove(kind, id);
    open.BroadcastEvent(FamilyOf(kind).event + TAV_EVENT_REMOVED, reinterpret_cast<uintptr_t>(&id));
  });
}

int32_t RenameItem(tagTAV* infobase, ItemKind kind, const char* oldName, const char* newName) {
  return Call([&] {
    CInfobase& open = Get(infobase);
    open.NeedRight(TAV_RIGHT_WRITE);
    open.Change(open.srv.Srv_RenameItem, open.handle, FamilyOf(kind).serverKind, oldName, newName);
    open.Names().Rename(kind, oldName, newName);
    open.BroadcastEvent(FamilyOf(kind).event + TAV_EVENT_RENAMED, reinterpret_cast<uintptr_t>(oldName),
                        reinterpret_cast<uintptr_t>(newName));
  });
}

int32_t CreateIterator(tagTAV* infobase, uint32_t kind, const char* scope, const char* pattern,
                       tagTAVITERATOR** iterator) {
  return Call([&] { *iterator = &Get(infobase).iterators.Create(Get(infobase), {kind, scope, pattern}); });
}

int32_t ReadParaRecords(tagTAV* infobase, ItemKind kind, const tagTAVID* id, tagTAVSTYLE* style,
                        tagTAVPARA* para, tagTAVCHARA* format) {
  return Call([&] {
    const auto settings = LookUp(Get(infobase), kind, *id).GetSettings<ParaSettings>();
    CopyRecord(settings.style, style, 3);
    CopyRecord(settings.para, para, 4);
    CopyRecord(settings.format, format, 5);
  });
}

}  // namespace manager
