// Functions that read and change the named items in an infobase, such as fields, styles and levels. Items
// that have been read are cached.
#pragma once

#include "language/enu/strings.h"
#include "manager/infobase.h"

namespace manager {

struct ItemFamily {
  uint32_t serverKind;  // SRV_ constant, which also identifies the list of these items
  uint32_t event;       // TAV_EVENT_ constant
  // Each of these rights is sufficient to add, change and remove such items.
  uint32_t sufficientRights = TAV_RIGHT_WRITE;
};
const ItemFamily& GetItemFamily(ItemKind kind);
const ItemFamily* FindItemFamily(uint32_t event);  // null if the event isn't about an item

// Returns empty settings in which the size members are set, so that the server can fill them in.
ParaSettings MakeEmptyParaSettings();

// Return an item. If it isn't in the cache, request it from the server. Throw an exception if there is no
// such item.
const CNameIDCache::Item& GetItem(CInfobase& infobase, ItemKind kind, const tagTAVID& id);
const CNameIDCache::Item& GetItem(CInfobase& infobase, ItemKind kind, const char* name);

int32_t GetItemId(tagTAV* infobase, ItemKind kind, const char* name, tagTAVID* id);
int32_t GetItemName(tagTAV* infobase, ItemKind kind, const tagTAVID* id, char* name);
int32_t RemoveItem(tagTAV* infobase, ItemKind kind, const char* name);
int32_t RenameItem(tagTAV* infobase, ItemKind kind, const char* oldName, const char* newName);
int32_t CreateIterator(tagTAV* infobase, uint32_t kind, const char* scope, const char* pattern,
                       tagTAVITERATOR** iterator);

inline void CheckArgument(bool isValid, uint32_t argumentIndex) {
  if (!isValid) common::CException::Throw(TAV_FAILED, msg::kInvalidArgument, {argumentIndex});
}

// Copies a structure to the caller's structure `to`, unless this pointer is null. Throws an exception if the
// caller hasn't set the size in `to`.
template <class Record>
void CopyRecord(const Record& from, Record* to, uint32_t argumentIndex) {
  if (!to) return;
  CheckArgument(to->size == sizeof *to, argumentIndex);
  *to = from;
}

// Checks the three structures that contain the settings of a level or paragraph style. Throws an exception if
// one of them is missing, or if the mask in `para` or `format` doesn't include every member.
inline void CheckParaFormats(const tagTAVSTYLE* style, const tagTAVPARA* para, const tagTAVCHARA* format,
                             uint32_t firstArgument) {
  CheckArgument(style && style->size == sizeof *style, firstArgument);
  CheckArgument(para && para->size == sizeof *para && para->mask == 0xFFFFFFFF, firstArgument + 1);
  CheckArgument(format && format->size == sizeof *format && format->mask == 0xFFFFFFFF, firstArgument + 2);
}

struct NoSettings {};

// Adds an item to the infobase and to the cache. `callServer` must call the server function that adds this
// kind of item. The parameters of `callServer` are the requested ID, a pointer for the new item's ID, and the
// settings.
template <class Settings, class CallFunction>
void AddItem(CInfobase& infobase, ItemKind kind, const char* name, const tagTAVID* requestedId, tagTAVID* id,
             Settings settings, CallFunction callServer) {
  infobase.RequireRight(GetItemFamily(kind).sufficientRights);
  const tagTAVID requested = IdOrNone(requestedId);
  CNameIDCache::Item item{.kind = kind, .id = {}, .name = name};
  callServer(&requested, &item.id, settings);
  if (id) *id = item.id;
  if constexpr (!std::is_empty_v<Settings>) item.SetSettings(settings);
  infobase.GetNameCache().Add(std::move(item));
  infobase.BroadcastEvent(GetItemFamily(kind).event + TAV_EVENT_ADDED, reinterpret_cast<uintptr_t>(name));
}

// Changes the settings of an item. `callServer` sends the new settings to the server, and `update` stores
// them in the cache.
template <class Settings, class CallFunction, class Update>
void WriteItem(CInfobase& infobase, ItemKind kind, const tagTAVID* id, CallFunction callServer,
               Update update) {
  infobase.RequireRight(GetItemFamily(kind).sufficientRights);
  callServer();
  if (CNameIDCache::Item* item = infobase.GetNameCache().Find(kind, *id)) {
    auto settings = item->GetSettings<Settings>();
    update(settings);
    item->SetSettings(settings);
  }
  infobase.BroadcastEvent(GetItemFamily(kind).event + TAV_EVENT_WRITTEN, reinterpret_cast<uintptr_t>(id));
}

// Reads the settings of a level or paragraph style. Each of the last three parameters may be null.
int32_t ReadParaFormats(tagTAV* infobase, ItemKind kind, const tagTAVID* id, tagTAVSTYLE* style,
                        tagTAVPARA* para, tagTAVCHARA* format);

template <class Entry>
int32_t WriteParaFormats(Entry SrvTable::*entry, tagTAV* infobase, ItemKind kind, const tagTAVID* id,
                         const tagTAVSTYLE* style, const tagTAVPARA* para, const tagTAVCHARA* format) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    CheckParaFormats(style, para, format, 4);
    WriteItem<ParaSettings>(
        open, kind, id, [&] { open.CallServerMarkingErrors(entry, id, style, para, format); },
        [&](ParaSettings& settings) {
          settings = {*format, settings.depth, *para, *style};
        });
  });
}

}  // namespace manager
