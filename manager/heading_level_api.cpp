// Functions for levels. A level is the rank of a heading, such as "Chapter". Levels determine which records
// are below which headings.
#include "engine/heading_list_types.h"
#include "manager/displayed_heading_list_api.h"
#include "manager/named_item_reading_and_writing.h"

using namespace manager;

namespace {

// Must be called after a change to the levels, because other records may have become headings.
void OnLevelsChanged(CInfobase& infobase) {
  // Cached levels store their depth, and Tav_GetLevelByDepth looks them up by it. One added or
  // removed level can shift the others, so the whole kind is dropped instead of a single entry.
  infobase.GetNameCache().RemoveAllOf(ItemKind::kLevel);
  infobase.OnRecordsChanged();
}

}  // namespace

int32_t Tav_AddLevelA(tagTAV* infobase, const char* name, const char* before, const tagTAVSTYLE* style,
                      const tagTAVPARA* para, const tagTAVCHARA* format, const tagTAVID* wantedId,
                      tagTAVID* id) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    CheckParaFormats(style, para, format, 4);
    // The depth starts as 0 and is only a placeholder. The server works out the real depth and
    // writes it through the last pointer of the call below.
    AddItem(open, ItemKind::kLevel, name, wantedId, id, ParaSettings{*format, 0, *para, *style},
            [&](const tagTAVID* requestedId, tagTAVID* newId, ParaSettings& settings) {
              open.CallServerMarkingErrors(&SrvTable::Srv_AddLevel, name, before, style, para, format,
                                           requestedId, newId, &settings.depth);
              // This runs only after the server has accepted the level. If the call above throws,
              // the caches keep their content, which is still correct.
              OnLevelsChanged(open);
            });
  });
}

int32_t Tav_RemoveLevelA(tagTAV* infobase, const char* name) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    open.RequireRight(TAV_RIGHT_WRITE);
    GetItem(open, ItemKind::kLevel, name);
    tagTAVID id = {};
    // The server looks the level up by name and fills in its ID, which the event below needs.
    open.CallServerMarkingErrors(&SrvTable::Srv_RemoveItem, static_cast<uint32_t>(SRV_LEVEL), name, &id);
    OnLevelsChanged(open);
    // The caches were cleared before this, so a handler that reads levels gets the new state. The
    // event passes the address of a local variable. Handlers must therefore copy the ID if they
    // need it after they return.
    open.BroadcastEvent(TAV_EVENT_LEVEL + TAV_EVENT_REMOVED, reinterpret_cast<uintptr_t>(&id));
  });
}

int32_t Tav_RenameLevelA(tagTAV* infobase, const char* oldName, const char* newName) {
  return RenameItem(infobase, ItemKind::kLevel, oldName, newName);
}

int32_t Tav_CreateLevelIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_LEVEL, "", mask, iterator);
}

int32_t Tav_ReadLevelA(tagTAV* infobase, const tagTAVID* id, tagTAVSTYLE* style, tagTAVPARA* para,
                       tagTAVCHARA* format) {
  return ReadParaFormats(infobase, ItemKind::kLevel, id, style, para, format);
}

int32_t Tav_WriteLevelA(tagTAV* infobase, const tagTAVID* id, const tagTAVSTYLE* style,
                        const tagTAVPARA* para, const tagTAVCHARA* format) {
  return WriteParaFormats(&SrvTable::Srv_WriteLevel, infobase, ItemKind::kLevel, id, style, para, format);
}

int32_t Tav_GetLevelIDA(tagTAV* infobase, const char* name, tagTAVID* id) {
  return GetItemId(infobase, ItemKind::kLevel, name, id);
}

int32_t Tav_GetLevelNameA(tagTAV* infobase, const tagTAVID* id, char* name) {
  return GetItemName(infobase, ItemKind::kLevel, id, name);
}

// Takes the depth from the item's settings, where Tav_AddLevelA and Tav_GetLevelByDepth store it.
int32_t Tav_GetLevelDepth(tagTAV* infobase, const tagTAVID* id, uint32_t* depth) {
  return RunApiCall(
      [&] { *depth = GetItem(Get(infobase), ItemKind::kLevel, *id).GetSettings<ParaSettings>().depth; });
}

// Looks for the level in the name cache first. If it isn't there, asks the server for the complete
// level and caches it, so that the next request for the same depth needs no server call.
int32_t Tav_GetLevelByDepth(tagTAV* infobase, uint32_t depth, tagTAVID* id) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    const auto* known = open.GetNameCache().FindLevelAt(depth);
    if (!known) {
      ParaSettings settings = MakeEmptyParaSettings();
      // The server call takes the depth as input and fills in only the name, ID and formats. The
      // depth must be set here, or the cached item couldn't be found by it later.
      settings.depth = depth;
      char name[TAV_NAME_SIZE] = "";
      CNameIDCache::Item item{.kind = ItemKind::kLevel, .id = {}, .name = {}};
      open.CallServer(&SrvTable::Srv_ReadLevelDepth, depth, name, &item.id, &settings.style, &settings.para,
                      &settings.format);
      item.name = name;
      item.SetSettings(settings);
      // The cache is fetched again instead of being kept from above, because the server call may
      // have returned a new change version. Entries of the older version are then removed before
      // this one is added, not together with it.
      known = &open.GetNameCache().Add(std::move(item));
    }
    *id = known->id;
  });
}

// Clients can't pass a mask for children, so the fixed mask "*" is used. The path takes the place
// that the level has in Tav_CreateHeadingIteratorA.
int32_t Tav_CreateChildrenIteratorA(tagTAV* infobase, const char* path, tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_CHILDREN, path, "*", iterator);
}

int32_t Tav_CreateHeadingIteratorA(tagTAV* infobase, const char* level, const char* mask,
                                   tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_HEADINGS, level, mask, iterator);
}

int32_t Tav_CreateWrittenChildrenIteratorA(tagTAV* infobase, const char* path, tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_WRITTEN_CHILDREN, path, "*", iterator);
}

int32_t Tav_CreateWrittenHeadingIteratorA(tagTAV* infobase, const char* level, const char* mask,
                                          tagTAVITERATOR** iterator) {
  return CreateIterator(infobase, SRV_WRITTEN_HEADINGS, level, mask, iterator);
}
