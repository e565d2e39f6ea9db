// The part of the scripted server, an in-memory engine for tests, that manages binders, pages and records.
#include <algorithm>

#include "scripted_model.h"

namespace {

// Returns the end iterator if there is no such record, which Srv_CreateRecord and Srv_CloseRecord
// use as a normal result. The iterator is valid only until a record is inserted or erased.
std::vector<Record>::iterator FindRecord(tagSRVTAV* tav, const tagTAVID& id) {
  return std::find_if(tav->current.records.begin(), tav->current.records.end(),
                      [&](const Record& record) { return record.id == id; });
}

// Only a page described as "[hits]" filters: it shows records whose text contains the query, with
// regard to case. An empty query is found in every text, so the page then shows all records.
bool IsInView(const tagSRVPAGE& page, const Record& record) {
  return page.description != "[hits]" || record.text.find(page.binder->query) != std::string::npos;
}

void FillView(tagSRVPAGE& page) {
  page.view.clear();
  for (const Record& record : page.binder->tav->current.records) {
    if (IsInView(page, record)) page.view.push_back(record.id);
  }
}

// Returns a text that depends on everything that affects a page: the record, the heading above it, the
// binder's query and the page's tags. Tests can therefore notice if any of this is outdated in a cache.
std::string Render(const tagSRVPAGE& page, uint32_t index) {
  // The index must be in the view, because at() throws an exception that Run doesn't convert. The
  // view must also be current, since FindRecord has to find the ID; that's why RecordChanged
  // refills the views after each change.
  tagSRVTAV* tav = page.binder->tav;
  const auto record = FindRecord(tav, page.view.at(index));
  // Goes up to the nearest record with a level, starting with the record itself, so a heading is
  // its own heading. Without one, the first record serves.
  auto heading = record;
  while (heading != tav->current.records.begin() && heading->level == tagTAVID{}) --heading;
  const bool isHit =
      !page.binder->query.empty() && record->text.find(page.binder->query) != std::string::npos;
  // With the heading "Introduction", the text "Some words", the query "words" and a tag, the
  // result is "Introducti/Some words!+". An empty query marks nothing as a hit.
  return heading->text.substr(0, 10) + "/" + record->text + (isHit ? "!" : "") +
         (page.tagged.count(record->id) ? "+" : "");
}

// Notifies all pages except the one in which the client has made the change.
void RecordChanged(tagSRVTAV* tav, tagSRVPAGE* origin, const tagTAVID& id) {
  for (const auto& binder : tav->binders) {
    for (const auto& page : binder->pages) {
      // The old view is needed to see whether the record has come, gone or stayed, and where a
      // removed one was.
      const std::vector<tagTAVID> before = page->view;
      // Must come before the test for the origin: that page gets no event, but its view has to be
      // updated as well.
      FillView(*page);
      if (page.get() == origin) continue;
      const auto was = std::find(before.begin(), before.end(), id);
      const auto is = std::find(page->view.begin(), page->view.end(), id);
      const bool wasThere = was != before.end(), isThere = is != page->view.end();
      if (!wasThere && !isThere) continue;
      // If B is removed from A, B, C, the page gets TAV_PAGE_REMOVED with the old index 1. If a
      // new text makes a record match the query, a "[hits]" page gets TAV_PAGE_INSERTED with the
      // new index, while a page that shows all records gets TAV_PAGE_CHANGED.
      const uint32_t event = !wasThere ? TAV_PAGE_INSERTED : !isThere ? TAV_PAGE_REMOVED : TAV_PAGE_CHANGED;
      const auto place = isThere ? is - page->view.begin() : was - before.begin();
      // proc runs inside the loops over binders and pages, so it must not add or remove any of
      // them.
      binder->proc(binder->user, page.get(), event, static_cast<uint32_t>(place), 1);
    }
  }
}

void SetQuery(tagSRVBINDER* binder, const std::string& query) {
  // Lets a test provoke a wrong query. It throws before anything is assigned, so the binder keeps
  // its old query and pages.
  if (query == "error") throw Failure{TAV_FAILED, "The query is wrong."};
  binder->query = query;
  for (const auto& page : binder->pages) {
    const std::vector<tagTAVID> before = page->view;
    FillView(*page);
    // Even if the same records remain, their text can differ because Render marks hits. Such a
    // page gets TAV_PAGE_CHANGED from index 0 with the largest count, which covers all records; a
    // page with other records gets TAV_PAGE_REBUILT with count 0.
    const bool isRebuilt = page->view != before;
    binder->proc(binder->user, page.get(), isRebuilt ? TAV_PAGE_REBUILT : TAV_PAGE_CHANGED, 0,
                 isRebuilt ? 0 : 0xFFFFFFFF);
  }
}

tagSRVPAGE* AddPage(tagSRVBINDER* binder, const char* description) {
  auto page = std::make_unique<tagSRVPAGE>();
  // Must be set before FillView, which reaches the records and the query through the binder. The
  // returned pointer stays valid when the vector grows, as the vector holds only unique_ptrs.
  page->binder = binder;
  page->description = description;
  FillView(*page);
  return binder->pages.emplace_back(std::move(page)).get();
}

tagTAVID IdAt(const tagSRVPAGE* page, uint32_t index) {
  if (index >= page->view.size()) ThrowEndOfData();
  return page->view[index];
}

// The flag is 1 if the ID is missing. The index is 0 then, as for the first record, so callers
// must test the flag.
void Search(const tagSRVPAGE* page, const tagTAVID& id, uint32_t* index, int32_t* flag) {
  const auto found = std::find(page->view.begin(), page->view.end(), id);
  *index = found == page->view.end() ? 0 : static_cast<uint32_t>(found - page->view.begin());
  *flag = found == page->view.end();
}

// Is called directly by tests and not through Run, so it returns "(end)" for an index past the
// view instead of throwing. It doesn't count as a call either.
std::string RenderRecord(tagSRVPAGE* page, uint32_t index) {
  return index < page->view.size() ? Render(*page, index) : "(end)";
}

}  // namespace

extern "C" SRV_EXPORT RenderProc Scripted_GetRender() {
  return &RenderRecord;
}

// ---- Binders ----

int32_t Srv_CreateBinder(tagSRVTAV* infobaseHandle, const char* query, uint32_t pageCount,
                         const char* const* descriptions, SrvPageEventProc proc, void* user,
                         tagSRVPAGE** pages, tagSRVBINDER** binder, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_CreateBinder", infobaseHandle, changeVersion, error, [&] {
    auto made = std::make_unique<tagSRVBINDER>();
    made->tav = infobaseHandle;
    made->query = query;
    made->proc = proc;
    made->user = user;
    for (uint32_t i = 0; i < pageCount; ++i) pages[i] = AddPage(made.get(), descriptions[i]);
    *binder = infobaseHandle->binders.emplace_back(std::move(made)).get();
  });
}
void Srv_DestroyBinder(tagSRVBINDER* binder) {
  ++script.calls["Srv_DestroyBinder"];
  // Pages are owned by their binder and disappear with it, and so do their entries in
  // script.handles.
  if (binder->isAsync) return;  // can't be destroyed while its query is running
  auto& binders = binder->tav->binders;
  binders.erase(
      std::find_if(binders.begin(), binders.end(), [&](const auto& b) { return b.get() == binder; }));
}
// Counts as Srv_ChangeQueryEx, so a test that wants this call to fail must request it under that
// name. The same goes for Srv_BeginAsyncQuery and its Ex function.
int32_t Srv_ChangeQuery(tagSRVBINDER* binder, const char* query, TavQueryProc proc, void* user,
                        uint32_t* changeVersion, char* error) {
  return Srv_ChangeQueryEx(binder, query, 0, proc, user, changeVersion, error);
}
int32_t Srv_ChangeQueryEx(tagSRVBINDER* binder, const char* query, uint32_t, TavQueryProc proc, void* user,
                          uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_ChangeQueryEx", binder->tav, changeVersion, error, [&] {
    // The two answers differ: during TAV_QUERY_WORKING only -1 cancels, but after TAV_QUERY_DONE
    // every value except 0 does. An answer of 1 therefore continues at first and cancels at the
    // end. Both come before SetQuery, so a canceled call leaves the old query.
    if (proc && (proc(user, TAV_QUERY_WORKING, 0) == -1 || proc(user, TAV_QUERY_DONE, 1) != 0)) {
      throw Failure{TAV_FAILED, "Current operation has been canceled."};
    }
    SetQuery(binder, query);
  });
}
int32_t Srv_EnumQueryMap(tagSRVBINDER* binder, TavQueryMapProc proc, void* user, uint32_t* changeVersion,
                         char* error) {
  return RunOnInfobase("Srv_EnumQueryMap", binder->tav, changeVersion, error,
                       [&] { proc(user, 1, 0, binder->query.c_str(), 3); });
}
int32_t Srv_BeginAsyncQuery(tagSRVBINDER* binder, const char* query, TavQueryProc proc, void* user,
                            uint32_t* changeVersion, char* error) {
  return Srv_BeginAsyncQueryEx(binder, query, 0, proc, user, changeVersion, error);
}
int32_t Srv_BeginAsyncQueryEx(tagSRVBINDER* binder, const char* query, uint32_t, TavQueryProc proc,
                              void* user, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_BeginAsyncQueryEx", binder->tav, changeVersion, error, [&] {
    if (binder->isAsync) throw Failure{TAV_REFUSED, "Another query runs."};
    // Nothing runs in the background. The query is only stored here, Srv_UpdateAsyncQuery may
    // replace it, and the pages change when Srv_EndAsyncQuery calls SetQuery. Until then the
    // binder can't be destroyed.
    binder->isAsync = true;
    binder->isCanceled = false;
    binder->progress = proc;
    binder->progressUser = user;
    binder->asyncQuery = query;
    if (proc) proc(user, TAV_QUERY_DONE, 1);
  });
}
int32_t Srv_UpdateAsyncQuery(tagSRVBINDER* binder, const char* query, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_UpdateAsyncQuery", binder->tav, changeVersion, error, [&] {
    binder->asyncQuery = query;
    if (!binder->progress) return;
    // The latest answer counts: if proc returns -1 now but not at the next update, the query is no
    // longer canceled.
    binder->isCanceled = binder->progress(binder->progressUser, TAV_QUERY_PARTIAL, 0) == -1;
    if (!binder->isCanceled) binder->progress(binder->progressUser, TAV_QUERY_DONE, 1);
  });
}
int32_t Srv_EndAsyncQuery(tagSRVBINDER* binder, int32_t cancel, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_EndAsyncQuery", binder->tav, changeVersion, error, [&] {
    if (!binder->isAsync) throw Failure{TAV_FAILED, "There is no query."};
    // Must come before SetQuery, which throws for a wrong query. The binder would otherwise stay
    // busy and could neither start another query nor be destroyed.
    binder->isAsync = false;
    if (!cancel && !binder->isCanceled) SetQuery(binder, binder->asyncQuery);
  });
}

// ---- Pages ----

int32_t Srv_AddPage(tagSRVBINDER* binder, const char* description, tagSRVPAGE** page, uint32_t* changeVersion,
                    char* error) {
  return RunOnInfobase("Srv_AddPage", binder->tav, changeVersion, error,
                       [&] { *page = AddPage(binder, description); });
}
int32_t Srv_ChangePage(tagSRVPAGE* page, const char* description, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_ChangePage", GetInfobase(page), changeVersion, error, [&] {
    page->description = description;
    FillView(*page);
  });
}
int32_t Srv_ChangePageEx(tagSRVPAGE* page, const char* description, TavQueryProc proc, void* user,
                         uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_ChangePageEx", GetInfobase(page), changeVersion, error, [&] {
    if (proc(user, TAV_QUERY_WORKING, 0) == -1)
      throw Failure{TAV_FAILED, "Current operation has been canceled."};
    // Changes the page only after proc has agreed, so a canceled call leaves the old description
    // and view. The tags stay in both cases, as they belong to IDs and not to positions.
    page->description = description;
    FillView(*page);
  });
}
int32_t Srv_RemovePage(tagSRVPAGE* page, uint32_t* changeVersion, char* error) {
  // The infobase is fetched before the page is destroyed, so the version can still be read after
  // the body has run.
  return RunOnInfobase("Srv_RemovePage", GetInfobase(page), changeVersion, error, [&] {
    auto& pages = page->binder->pages;
    const auto found =
        std::find_if(pages.begin(), pages.end(), [&](const auto& p) { return p.get() == page; });
    pages.erase(found);
  });
}
int32_t Srv_GetPageDescription(tagSRVPAGE*, char*, uint32_t, uint32_t*, char*) {
  return 0;
}
// The ordinal starts at 1: ordinal 3 looks at index 2. Ordinal 0 wraps around to the largest index
// and gives TAV_END_OF_DATA.
int32_t Srv_FindLocation(tagSRVPAGE* page, uint32_t, uint32_t ordinal, uint32_t* index, int32_t* flag,
                         uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_FindLocation", GetInfobase(page), changeVersion, error,
                       [&] { Search(page, IdAt(page, ordinal - 1), index, flag); });
}
int32_t Srv_GetRecordID(tagSRVPAGE* page, uint32_t index, tagTAVID* id, uint32_t* changeVersion,
                        char* error) {
  return RunOnInfobase("Srv_GetRecordID", GetInfobase(page), changeVersion, error,
                       [&] { *id = IdAt(page, index); });
}
int32_t Srv_FindRecordByID(tagSRVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* flag,
                           uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_FindRecordByID", GetInfobase(page), changeVersion, error,
                       [&] { Search(page, *id, index, flag); });
}
// Goes through the ID, as the same record can have different indices. If one page shows A, B, C
// and the other only C, index 2 gives 0, and index 0 gives the flag 1.
int32_t Srv_MapRecord(tagSRVPAGE* page, uint32_t index, tagSRVPAGE* other, uint32_t* otherIndex,
                      int32_t* flag, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_MapRecord", GetInfobase(page), changeVersion, error,
                       [&] { Search(other, IdAt(page, index), otherIndex, flag); });
}
// Does nothing but count the call, fail on request and return the version, like the two functions
// after it.
int32_t Srv_AddChildren(tagSRVPAGE* page, uint32_t, uint32_t, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_AddChildren", GetInfobase(page), changeVersion, error, [] {});
}
int32_t Srv_RemoveChildren(tagSRVPAGE* page, uint32_t, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_RemoveChildren", GetInfobase(page), changeVersion, error, [] {});
}
int32_t Srv_TagChildren(tagSRVPAGE* page, uint32_t, int32_t, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_TagChildren", GetInfobase(page), changeVersion, error, [] {});
}
int32_t Srv_TagRecord(tagSRVPAGE* page, int32_t tag, uint32_t first, uint32_t count, uint32_t* changeVersion,
                      char* error) {
  return RunOnInfobase("Srv_TagRecord", GetInfobase(page), changeVersion, error, [&] {
    // Compares i - first with count because first + count could overflow: 5 + 0xFFFFFFFF would be
    // 4 and tag nothing. Such a count reaches to the end of the view. A first index past the end
    // does nothing and gives no error.
    for (uint32_t i = first; i < page->view.size() && i - first < count; ++i) {
      if (tag) page->tagged.insert(page->view[i]);
      if (!tag) page->tagged.erase(page->view[i]);
    }
  });
}
int32_t Srv_ReadPageRecords(tagSRVPAGE* page, uint32_t first, uint32_t count, uint32_t,
                            SrvRecordTextProc proc, void* user, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_ReadPageRecords", GetInfobase(page), changeVersion, error, [&] {
    // Called only for its exception: a first index past the end gives TAV_END_OF_DATA instead of
    // an empty result.
    IdAt(page, first);
    for (uint32_t i = first; i < page->view.size() && i - first < count; ++i) {
      const tagTAVID id = page->view[i];
      const std::string text = Render(*page, i);
      const size_t half = text.size() / 2;  // the text is sent in two pieces
      // A text of 7 bytes is sent as 3 and 4. The pieces don't end with a zero, so proc must use
      // the count. If it refuses the first, the second isn't sent.
      if (!proc(user, &id, text.data(), static_cast<uint32_t>(half)) ||
          !proc(user, &id, text.data() + half, static_cast<uint32_t>(text.size() - half))) {
        throw Failure{TAV_FAILED, "Current operation has been canceled."};
      }
    }
  });
}
int32_t Srv_LockPageRecords(tagSRVPAGE* page, uint32_t, uint32_t, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_LockPageRecords", GetInfobase(page), changeVersion, error, [] {});
}
int32_t Srv_GetCount(tagSRVPAGE* page, tagTAVCOUNT* count, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_GetCount", GetInfobase(page), changeVersion, error, [&] {
    count->view = static_cast<uint32_t>(page->view.size());
    // Includes tagged records that the current query hides, since FillView doesn't touch the tags.
    count->tagged = static_cast<uint32_t>(page->tagged.size());
  });
}
int32_t Srv_GetLocation(tagSRVPAGE* page, uint32_t index, tagTAVLOCATION* location, uint32_t* changeVersion,
                        char* error) {
  return RunOnInfobase("Srv_GetLocation", GetInfobase(page), changeVersion, error,
                       [&] { location->hit = IdAt(page, index).serial; });
}
int32_t Srv_EnumParents(tagSRVPAGE* page, const tagTAVID* id, TavParentProc proc, void* user,
                        uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_EnumParents", GetInfobase(page), changeVersion, error,
                       [&] { proc(user, id, id, "Parent", 6); });
}
int32_t Srv_GetPagePartition(tagSRVPAGE* page, tagTAVID* partition, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_GetPagePartition", GetInfobase(page), changeVersion, error,
                       [&] { *partition = {}; });
}
int32_t Srv_GetPagePartitionRange(tagSRVPAGE* page, const tagTAVID*, uint32_t* first, uint32_t* count,
                                  uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_GetPagePartitionRange", GetInfobase(page), changeVersion, error,
                       [&] { *first = *count = 0; });
}

// ---- Records ----

static tagSRVRECORD* OpenRecord(tagSRVTAV* tav, tagSRVPAGE* page, bool isNew, const tagTAVID& after,
                                const tagTAVID& id) {
  // Belongs to the infobase until Srv_CloseRecord. The text starts empty even for an existing
  // record, so the client must write all of it again.
  auto* record = new tagSRVRECORD;
  record->tav = tav;
  record->page = page;
  record->isNew = isNew;
  record->predecessor = after;
  record->id = id;
  tav->records.insert(record);
  return record;
}
int32_t Srv_CreateRecord(tagSRVTAV* infobaseHandle, tagSRVPAGE* page, const tagTAVID* after,
                         const tagTAVID* wanted, uint32_t* index, tagSRVRECORD** record,
                         uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_CreateRecord", infobaseHandle, changeVersion, error, [&] {
    // An ID of zeros asks for a new one, which Srv_CloseRecord creates. The record isn't inserted
    // before that call either.
    if (FindRecord(infobaseHandle, *wanted) != infobaseHandle->current.records.end())
      throw Failure{TAV_EXISTS, "The ID is taken."};
    if (page && !script.handles.contains(page)) throw Failure{TAV_FAILED, "There is no such page."};
    *index = 0;
    *record = OpenRecord(infobaseHandle, page, true, *after, *wanted);
  });
}
int32_t Srv_DestroyRecord(tagSRVTAV* infobaseHandle, tagSRVPAGE* page, const tagTAVID* id,
                          uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_DestroyRecord", infobaseHandle, changeVersion, error, [&] {
    const auto record = FindRecord(infobaseHandle, *id);
    if (record == infobaseHandle->current.records.end()) ThrowNotFound();
    const tagTAVID gone = *id;
    infobaseHandle->current.records.erase(record);
    RecordChanged(infobaseHandle, page, gone);
  });
}
int32_t Srv_OpenRecord(tagSRVTAV* infobaseHandle, tagSRVPAGE* page, const tagTAVID* id, tagSRVRECORD** record,
                       uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_OpenRecord", infobaseHandle, changeVersion, error, [&] {
    if (FindRecord(infobaseHandle, *id) == infobaseHandle->current.records.end()) ThrowNotFound();
    *record = OpenRecord(infobaseHandle, page, false, {}, *id);
  });
}
int32_t Srv_CloseRecord(tagSRVRECORD* record, const tagTAVID* level, tagTAVID* id, int32_t keep,
                        char* error) {
  // As in Srv_CloseObject, the handle is gone even if the test makes the call fail.
  const std::unique_ptr<tagSRVRECORD> closed(record);
  tagSRVTAV* tav = record->tav;
  tav->records.erase(record);
  return Run("Srv_CloseRecord", error, [&] {
    // A record with a failed write is dropped without an error, even if the client asks to keep
    // it.
    if (!keep || record->hasFailed) return;
    auto& records = tav->current.records;
    if (record->isNew) {
      const tagTAVID wanted = *id != tagTAVID{} ? *id : record->id;
      // The ID passed to this call takes precedence over the one from Srv_CreateRecord. If the
      // result is all zeros or has been taken in the meantime, a new ID is used, and the client
      // learns it through id.
      record->id = wanted != tagTAVID{} && FindRecord(tav, wanted) == records.end() ? wanted : tav->NewId();
      // Inserts after the predecessor. If that is zero or no longer exists, place is the end and
      // the record is appended.
      auto place = FindRecord(tav, record->predecessor);
      if (place != records.end()) ++place;
      records.insert(place, {record->id, *level, record->text});
    } else {
      Record& old = *FindRecord(tav, record->id);
      // The new value is complete before it is assigned, so old can be read on the right: version
      // 1 becomes 2 and the ID stays.
      old = {old.id, *level, record->text, old.version + 1};
    }
    *id = record->id;
    // Must follow the change, because the views are refilled from the records.
    RecordChanged(tav, record->page, record->id);
  });
}
int32_t Srv_WriteRecord(tagSRVRECORD* record, const void* bytes, uint32_t count, uint32_t* changeVersion,
                        char* error) {
  const int32_t result = RunOnInfobase("Srv_WriteRecord", record->tav, changeVersion, error,
                                       [&] { record->text.append(static_cast<const char*>(bytes), count); });
  // Stays set when later writes succeed, since the text would then lack a piece in the middle.
  record->hasFailed |= result != 0;
  return result;
}
int32_t Srv_GetRecordVersion(tagSRVPAGE* page, const tagTAVID* id, uint32_t* recordVersion,
                             uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_GetRecordVersion", GetInfobase(page), changeVersion, error, [&] {
    const auto record = FindRecord(GetInfobase(page), *id);
    if (record == GetInfobase(page)->current.records.end()) ThrowNotFound();
    *recordVersion = record->version;
  });
}
int32_t Srv_LogRecord(tagSRVTAV* infobaseHandle, uint32_t, const tagTAVID*, uint32_t* changeVersion,
                      char* error) {
  return RunOnInfobase("Srv_LogRecord", infobaseHandle, changeVersion, error, [] {});
}
int32_t Srv_LogPageRecords(tagSRVPAGE* page, uint32_t, uint32_t, uint32_t, uint32_t* changeVersion,
                           char* error) {
  return RunOnInfobase("Srv_LogPageRecords", GetInfobase(page), changeVersion, error, [] {});
}
