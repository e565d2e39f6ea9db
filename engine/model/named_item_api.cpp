// Entry points for all kinds of named items.
#include <charconv>
#include <cstring>

#include "common/exception.h"
#include "engine/heading_list_types.h"
#include "engine/model/field_definition_cache.h"
#include "engine/model/fields_and_bookmarks.h"
#include "engine/model/heading_level_change_restrictions.h"
#include "engine/model/heading_levels.h"
#include "engine/model/heading_text_lists.h"
#include "engine/model/index_update_before_queries.h"
#include "engine/model/name_and_id_validation.h"
#include "engine/model/name_and_search_word_lists.h"
#include "engine/model/style_and_property_storage.h"
#include "engine/model/table_of_contents.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "language/enu/strings.h"

using common::CException;
using engine::CInfobase;
using engine::HeadingTextForm;
using engine::ListRequest;
using engine::RequireId;
using engine::RequireName;
using engine::RunForChanging;
using engine::RunForReading;

namespace {

// Specifies how a kind of item is stored: either as a field of a certain class, or as a certain kind of
// resource. The other member is 0. For levels and unknown kinds, both members are 0.
struct StorageType {
  uint16_t fieldClass = 0;
  uint16_t resourceKind = 0;
};

// Callers test `fieldClass` first, then `resourceKind`, and handle SRV_LEVEL themselves, because
// levels end up in the default case.
StorageType GetStorageType(uint32_t kind) {
  switch (kind) {
    case SRV_HIGHLIGHTER:
      return {.fieldClass = engine::kHighlighterClass};
    case SRV_CHAR_STYLE:
      return {.resourceKind = engine::kCharStyles};
    case SRV_LINK_STYLE:
      return {.resourceKind = engine::kLinkStyles};
    case SRV_PARA_STYLE:
      return {.resourceKind = engine::kParaStyles};
    case SRV_FIELD:
      return {.fieldClass = engine::kFieldClass};
    case SRV_GROUP:
      return {.fieldClass = engine::kGroupClass};
    case SRV_BOOKMARK:
      return {.fieldClass = engine::kBookmarkClass};
    case SRV_DESTINATION:
      return {.fieldClass = engine::kDestinationClass};
    default:
      return {};
  }
}

// Returns the field class of groups, bookmarks or destinations. Throws if `kind` is something else.
uint16_t GetMarkClass(uint32_t kind) {
  // This must be checked here, because GetStorageType also returns a field class for fields and
  // highlighters, which would then pass as marks.
  if (kind != SRV_GROUP && kind != SRV_BOOKMARK && kind != SRV_DESTINATION)
    CException::Throw(TAV_FAILED, msg::kInvalidData);
  return GetStorageType(kind).fieldClass;
}

// Also finds the owner of a term list: List passes the classes of fields and highlighters. The
// class selects the word in the error message, too.
STAVID GetMark(CInfobase& infobase, uint16_t fieldClass, std::string_view name) {
  const auto id = engine::FindFieldId(infobase, name, fieldClass);
  if (!id) engine::ThrowNotFound(engine::GetFieldClassMessage(fieldClass), name);
  return *id;
}

// `owner` has the form "<kind> <number>:<number>:<number>:<number>". The last four numbers are the ID of the
// owner. Some clients write large numbers as negative ones.
void ListProperties(CInfobase& infobase, std::string_view owner, const ListRequest& request) {
  uint32_t kind = 0;
  STAVID id{};
  const char* at = owner.data();
  const char* const end = at + owner.size();
  // For example, "1 5:0:7:-1" gives kind 1 and the ID 5, 0, 7, 4294967295. The numbers are read as
  // 64-bit integers, so that both -1 and 4294967295 are accepted, and the cast maps both to the
  // same 32 bits.
  for (uint32_t* word : {&kind, &id.serial, &id.second, &id.replicaLow, &id.replicaHigh}) {
    int64_t number = 0;
    const auto [next, problem] = std::from_chars(at, end, number);
    // Only the kind must be a number. If one of the others is missing, from_chars leaves `number`
    // at 0, and so that part of the ID is 0. Kind 0 therefore needs no ID at all.
    if (problem != std::errc() && word == &kind) CException::Throw(TAV_FAILED, msg::kInvalidData);
    *word = static_cast<uint32_t>(number);
    // Skips one separator, whichever character it is. At the end of the text, `at` stays there, so
    // that the remaining rounds read nothing.
    at = next == end ? end : next + 1;
  }
  if (kind > 1) CException::Throw(TAV_FAILED, msg::kInvalidData);
  if (kind == 0) return engine::ListResources(infobase, engine::kInfobaseProperties, "", request);
  engine::ListResources(infobase, engine::kObjectProperties, engine::SrvMgr_ConstructPropertyTypeName(id),
                        request);
}

void List(CInfobase& infobase, uint32_t kind, const std::string& scope, const ListRequest& request) {
  // Kinds that are stored as fields or resources are finished after these lines and ignore
  // `scope`. For the kinds in the switch, it names the owner, such as a level, a heading or a
  // field, or a type of object.
  const StorageType storageType = GetStorageType(kind);
  if (storageType.fieldClass) return engine::ListFields(infobase, storageType.fieldClass, request);
  if (storageType.resourceKind) return engine::ListResources(infobase, storageType.resourceKind, "", request);
  switch (kind) {
    case SRV_LEVEL:
      return engine::ListLevelNames(infobase, request);
    case SRV_FIELD_TERMS:
      return engine::ListFieldTerms(infobase, GetMark(infobase, engine::kFieldClass, scope), request);
    case SRV_WORDS:
      return engine::ListTextTerms(infobase, infobase.GetTextField(), request);
    case SRV_OBJECTS:
      return engine::ListResources(infobase, engine::kObjects, scope, request);
    case SRV_HIGHLIGHTER_TERMS:
      return engine::ListTextTerms(infobase, GetMark(infobase, engine::kHighlighterClass, scope), request);
    case SRV_PROPERTIES:
      return ListProperties(infobase, scope, request);
    case SRV_CHILDREN:
    case SRV_WRITTEN_CHILDREN:
      // Both kinds list the same headings and differ only in the form of the text.
      return engine::ListChildHeadings(
          infobase, engine::FindHeadingId(infobase, scope),
          kind == SRV_CHILDREN ? HeadingTextForm::kNormalized : HeadingTextForm::kOriginal, request);
    case SRV_HEADINGS:
      // Taking the headings from the terms of the level is possible only without a pattern.
      // Srv_Iterate has already replaced the pattern "*" with an empty one, so that it gets here
      // as well.
      if (request.pattern.empty() && engine::HasIndexedHeadings(infobase))
        return engine::ListTextTerms(infobase, engine::GetLevelId(infobase, scope), request);
      return engine::ListHeadings(infobase, engine::GetLevelId(infobase, scope), request.pattern,
                                  HeadingTextForm::kNormalized, request);
    case SRV_WRITTEN_HEADINGS:
      return engine::ListHeadings(infobase, engine::GetLevelId(infobase, scope), request.pattern,
                                  HeadingTextForm::kOriginal, request);
    default:
      CException::Throw(TAV_FAILED, msg::kInvalidData);
  }
}

// A string_view must not be constructed from a null pointer, so an omitted argument becomes an
// empty text.
std::string_view OrEmpty(const char* text) {
  return text ? text : "";
}

// Passes the names of a list to the client. Names that the client has received can't be taken back.
// Therefore, if others save in the meantime, the list is not started again. Instead, the client gets the
// error TAV_CHANGED.
struct NameReceiver {
  SrvNameProc proc;
  void* user;
  const CInfobase* infobase = nullptr;
  uint32_t version = 0;  // version of the infobase when the list was started
  bool hasNames = false;

  // Stands between the list and the client: Srv_Iterate puts this function and its NameReceiver
  // into the request, and the client's own function and context are called from here.
  static int32_t Receive(void* context, uint32_t flags, const char* name) {
    auto& [proc, user, infobase, version, hasNames] = *static_cast<NameReceiver*>(context);
    // Is set before the client is called, because from then on the client may have the name,
    // whatever happens during the call.
    hasNames = true;
    if (proc(user, flags, name) == 0) return 0;
    // The comparison follows the client's call, so that a save during that call is noticed before
    // the next name is passed. A client that has stopped the list with 0 gets no error, because it
    // doesn't need the rest.
    if (engine::GetChangeVersion(*infobase) != version)
      CException::Throw(TAV_CHANGED, msg::kStampOutOfDate, {infobase->GetPath()});
    return 1;
  }
};

}  // namespace

// ---- Groups, bookmarks and destinations.

int32_t Srv_AddItem(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, const tagTAVID*, tagTAVID* id,
                    uint32_t* changeVersion, char* error) {
  STAVID added{};
  // Checks the kind in a call that only reads, so that a wrong kind is reported before a change is
  // started. GetMarkClass is called again below, where its result is needed.
  int32_t result = RunForReading(infobaseHandle, nullptr, error, [&](CInfobase&) { GetMarkClass(kind); });
  if (result == TAV_OK)
    result = RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
      added = engine::DefineField(infobase, {.name = RequireName(name), .fieldClass = GetMarkClass(kind)});
    });
  // `added` may already be set when a later step of the change fails. The client then gets an ID
  // of zeros instead of one that doesn't exist. Srv_GetItemID and Srv_RemoveItem, in contrast,
  // leave `id` untouched after an error.
  if (id) *id = result == TAV_OK ? added : STAVID{};
  return result;
}

int32_t Srv_GetItemID(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, tagTAVID* id,
                      uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    const STAVID found = GetMark(infobase, GetMarkClass(kind), RequireName(name));
    if (id) *id = found;
  });
}

int32_t Srv_GetItemName(tagSRVTAV* infobaseHandle, uint32_t, const tagTAVID* id, char* name,
                        uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    // The kind is ignored, because the ID alone is enough to find the definition. RequireId comes
    // first, so that `*id` can be used for the error message.
    const storage::CBField* field = infobase.Get<engine::FieldDefinitions>().Find(RequireId(id));
    if (!field) engine::ThrowNotFound(msg::kFieldWord, *id);
    engine::CopyName(storage::GetName(*field, infobase.GetNameLanguage()), name);
  });
}

// ---- All kinds of named items.

int32_t Srv_RenameItem(tagSRVTAV* infobaseHandle, uint32_t kind, const char* oldName, const char* newName,
                       uint32_t* changeVersion, char* error) {
  // A missing name counts as a change, because strcmp must not get a null pointer. RequireName
  // deals with it later.
  const bool changes = !oldName || !newName || std::strcmp(oldName, newName) != 0;
  // Whether levels can be renamed here is asked in a call that only reads, so that a refusal
  // returns before a change is started. Renaming a level to the name that it already has skips
  // this question.
  if (kind == SRV_LEVEL && changes)
    if (const int32_t refused = RunForReading(infobaseHandle, nullptr, error, engine::ThrowIfShadow))
      return refused;
  return RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    const StorageType storageType = GetStorageType(kind);
    if (storageType.fieldClass)
      engine::RenameField(infobase, RequireName(oldName), storageType.fieldClass, RequireName(newName));
    else if (storageType.resourceKind)
      engine::RenameResource(infobase, {storageType.resourceKind, "", RequireName(oldName)},
                             RequireName(newName));
    else if (kind == SRV_LEVEL)
      engine::RenameLevel(infobase, RequireName(oldName), RequireName(newName));
  });
}

int32_t Srv_RemoveItem(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, tagTAVID* id,
                       uint32_t* changeVersion, char* error) {
  STAVID removed{};
  // The same steps are used for all kinds. Only the function that runs them differs, see below. A
  // kind that matches no branch leaves `removed` at zero.
  const auto remove = [&](CInfobase& infobase) {
    const StorageType storageType = GetStorageType(kind);
    if (storageType.fieldClass) {
      removed = engine::DeleteField(infobase, RequireName(name), storageType.fieldClass);
    } else if (storageType.resourceKind) {
      removed = engine::RemoveResource(infobase, {storageType.resourceKind, "", RequireName(name)});
    } else if (kind == SRV_LEVEL) {
      // The ID must be looked up first, because the name can't be found any more after the level
      // was deleted.
      removed = engine::GetLevelId(infobase, RequireName(name));
      engine::DeleteLevel(infobase, removed);
    }
  };
  const int32_t result = kind == SRV_LEVEL
                             ? engine::RunForChangingLevels(infobaseHandle, changeVersion, error, remove)
                             : RunForChanging(infobaseHandle, changeVersion, error, remove);
  if (id && result == TAV_OK) *id = removed;
  return result;
}

int32_t Srv_Iterate(tagSRVTAV* infobaseHandle, uint32_t kind, const char* scope, const char* pattern,
                    const char* start, uint32_t before, int32_t forward, SrvNameProc proc, void* user,
                    uint32_t* changeVersion, char* error) {
  // Lives outside the lambda expression, so that `hasNames` keeps its value if RunForReading runs
  // the lambda expression more than once.
  NameReceiver receiver{proc, user};
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) -> int32_t {
    if (!proc) CException::Throw(TAV_FAILED, msg::kInvalidData);
    // This is a repeated run, and the client already has names from the previous one. Starting
    // again would pass them twice. If no name was passed yet, the list simply starts again with
    // the new version.
    if (receiver.hasNames)
      return common::SetErrorString(error, SRV_ERROR_SIZE, TAV_CHANGED, msg::kStampOutOfDate,
                                    {infobase.GetPath()});
    receiver.infobase = &infobase;
    receiver.version = engine::GetChangeVersion(infobase);
    // The views point to the client's strings and are used only during this call. The request
    // leads to NameReceiver, not directly to `proc`.
    ListRequest request{.start = OrEmpty(start),
                        .pattern = OrEmpty(pattern),
                        .entriesBeforeStart = before,
                        .forward = forward != 0,
                        .proc = NameReceiver::Receive,
                        .user = &receiver};
    if (request.pattern == "*") request.pattern = {};
    List(infobase, kind, std::string(OrEmpty(scope)), request);
    return TAV_OK;
  });
}

int32_t Srv_Find(tagSRVPAGE* page, uint32_t kind, const tagTAVID* id, uint32_t* index, int32_t* missing,
                 uint32_t* changeVersion, char* error) {
  engine::PageService* pages = engine::GetServiceRegistry().pages;
  CInfobase* open = page && pages ? &pages->GetInfobase(*page) : nullptr;
  return RunForReading(open, changeVersion, error, [&](CInfobase& infobase) {
    storage::Set records;
    // `records` stays empty if the ID is unknown, and also if nothing is marked. Both cases lead
    // to the same error below.
    if (infobase.Get<engine::FieldDefinitions>().Find(RequireId(id))) {
      // Must precede MergeSet, because the set is read from the index, which may lack recent
      // changes.
      engine::UpdateIndexForQuery(infobase);
      records = storage::MergeSet(infobase.GetWorkingTransaction(),
                                  storage::CBContainer::KeyForId(storage::NextId(*id)));
    }
    if (records.Empty())
      engine::ThrowNotFound(kind == SRV_DESTINATION ? msg::kDestinationWord : msg::kBookmarkWord, *id);

    storage::CTumbler position;
    storage::SearchResult found{};
    // Looks for the first marked record that is visible on the page. If there is none, the place
    // of the first marked record is kept. For example, if records 20, 35 and 50 are marked and 35
    // is visible but 20 is not, the result is the place of 35. If none of them is visible, it is
    // the place found for 20.
    for (uint32_t i = 0; records.ReadAt(i, position); ++i) {
      const storage::SearchResult place = pages->GetVisibleRecords(*page).FindTumbler(position);
      if (i == 0 || place.order == 0) found = place;
      if (place.order == 0) break;
    }
    if (index) *index = found.ordinal;
    // This is 0 if the record itself is visible, otherwise the nonzero order from the search.
    if (missing) *missing = found.order;
  });
}
