// The functions of engine/engine_interface.h that read pages.
//
// A page provides four lists of records:
//    - the view, which is what the page shows
//    - the partitions of the view, such as chapters
//    - the hits
//    - the partitions with hits
//
// Some of these functions convert a position in one list to a position in another.
#include <cstring>

#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/global_engine_lock.h"
#include "engine/model/global_engine_state.h"
#include "engine/model/headings.h"
#include "engine/model/records.h"
#include "engine/retrieval/binder_and_page_handles.h"
#include "engine/retrieval/record_and_heading_sets.h"
#include "engine/retrieval/search_result_record_sets.h"
#include "language/enu/strings.h"

using common::CException;
using engine::CInfobase;
using engine::RunForChanging;
using engine::RunForReading;
using retrieval::AnySetPtr;
using retrieval::CBinder;
using retrieval::CPage;
using retrieval::Get;
using retrieval::GetInfobase;
using retrieval::GetUpToDate;
using retrieval::PageSets;
using storage::CBasicSet;
using storage::CTumbler;
using storage::SearchResult;
using storage::Set;

namespace {

// Reports whether these records are still consecutive in the infobase. Another user may have inserted records
// between them, which the page doesn't show until it is refreshed. Only pages that show all records are
// checked.
bool AreConsecutive(const CPage& page, const Set& records) {
  const uint32_t count = records.GetCount();
  // A single record has no neighbours to check, and the order of a sorted page says nothing about
  // the order in the infobase.
  if (count == 1 || page.GetDescription().isSorted ||
      !page.GetDescription().IncludesRecordKinds(retrieval::kAllRecords))
    return true;
  const retrieval::SetPtr all = GetEffectiveUniverseSet(page.GetBinder().searchedInfobase);
  // The set must not be empty, or the index of the last record would wrap around.
  const SearchResult first = all->FindTumbler(records.At(0)), last = all->FindTumbler(records.At(count - 1));
  // Three records at the ordinals 10 to 12 pass, since 12 - 10 + 1 is 3. If someone has inserted a
  // record between them, the last one is at 13 and the check fails.
  return first.order == 0 && last.order == 0 && last.ordinal - first.ordinal + 1 == count;
}

// Clients pass this index to mean the root of the table of contents. It can't be a real index,
// because a 32-bit count allows at most UINT32_MAX - 1.
constexpr uint32_t kRootIndex = UINT32_MAX;

// Throws if the index is behind the end, so callers don't have to check it themselves.
CTumbler ReadAt(const CBasicSet& set, uint32_t index) {
  CTumbler position;
  if (!set.ReadAt(index, position)) CException::Throw(TAV_END_OF_DATA, msg::kEndOfData);
  return position;
}
// Reduces `count` if there are fewer records from index `first` to the end.
uint32_t LimitCount(const CBasicSet& set, uint32_t first, uint32_t count) {
  // With 10 records, a request for 5 from index 8 is reduced to 2. The comparison comes first,
  // because the subtraction would wrap around for an index behind the end.
  return first < set.GetCount() ? std::min(count, set.GetCount() - first) : 0;
}
// Used where a bad start index has to be an error, while LimitCount would quietly turn the request
// into an empty one.
void CheckIndex(const CBasicSet& set, uint32_t index) {
  if (index >= set.GetCount()) CException::Throw(TAV_END_OF_DATA, msg::kEndOfData);
}

// Clients may pass null for results that they don't need.
template <class Value, class Given>
void SetOutput(Value* to, Given value) {
  if (to) *to = static_cast<Value>(value);
}

// Reports where a position is in the view, or the nearest record if it isn't there. A flag of 0
// means an exact match, a negative one that the reported record lies before the position, and a
// positive one that it lies behind.
void OutputPosition(const CPage& page, const CTumbler& position, uint32_t* index, int32_t* flag) {
  const SearchResult found = page.GetVisibleRecords().FindTumbler(position);
  const bool isEmpty = page.GetVisibleRecords().GetCount() == 0;
  // In an empty view there is no nearest record, so the fixed pair 0 and 1 is reported.
  SetOutput(index, isEmpty ? 0 : found.ordinal);
  SetOutput(flag, isEmpty ? 1 : found.order);
}

// Gives the place of a position in a list, counted from 1. Between two entries, the earlier one is
// reported.
void Locate(const CBasicSet& list, const CTumbler& position, uint32_t& ordinal, uint32_t& flag) {
  enum : uint32_t { kBefore, kThere, kBetween };
  const SearchResult found = list.FindTumbler(position);
  // The search may return either neighbour. For entries at 10 and 20 and the position 15, it finds
  // 20 at ordinal 1 with a positive order, or 10 at ordinal 0 with a negative one. Both branches
  // then give 1 and kBetween.
  if (found.order > 0 && found.ordinal > 0) {
    ordinal = found.ordinal;
    flag = kBetween;
  } else {
    ordinal = found.ordinal + 1;  // wraps around to 0 if the list is empty
    // A positive order is left here only for ordinal 0, which means that the position lies before
    // the first entry.
    flag = found.order == 0 ? kThere : found.order > 0 ? kBefore : kBetween;
  }
}

CTumbler GetHeading(const CPage& page, uint32_t index) {
  return index == kRootIndex ? retrieval::kRoot : ReadAt(page.GetVisibleRecords(), index);
}

// Replaces the headings that one clause of the description contributes to the page. The change is
// made in a copy of the page's sets, which UpdatePage then takes over as a whole.
void ShowInclude(CPage& page, size_t clause, AnySetPtr include) {
  CBinder& binder = page.GetBinder();
  PageSets sets = page.GetSets();
  page.ReplaceHeadings(sets, clause, std::move(include), binder.GetHits().partition);
  sets.deletedHeadings = nullptr;
  binder.UpdatePage(page, std::move(sets));
}

// Lets other users edit the infobase again, unless this user has locked or changed any records.
void EndUnusedEdit(CInfobase& infobase) {
  if (infobase.GetFileTransaction().GetAccess() != storage::kOpenForEditing) return;
  // Access belongs to the whole infobase, so a lock in any page of any binder keeps it open for
  // editing.
  for (engine::Binder* binder : infobase.GetBinders())
    for (const auto& page : static_cast<CBinder*>(binder)->GetPages())
      if (!page->GetLockedRecords().Empty()) return;
  // Giving up the access is optional. If there are unsaved changes or the switch fails, the
  // infobase stays as it is, and the client's call still succeeds.
  try {
    infobase.CheckIsSaved();
    infobase.ChangeAccess(storage::kOpenForReading);
  } catch (const CException&) {
  }
}

}  // namespace

// Creates a page in the binder and returns a plain pointer to it. The binder keeps the page until
// Srv_RemovePage is called, so the client must not delete it.
int32_t Srv_AddPage(tagSRVBINDER* binder, const char* description, tagSRVPAGE** page, uint32_t* changeVersion,
                    char* error) {
  return RunForReading(GetInfobase(binder), changeVersion, error, [&](CInfobase&) {
    // Checked before the page is created, because the client couldn't refer to a page without
    // receiving its handle.
    if (!page) CException::Throw(TAV_FAILED, msg::kInvalidData);
    *page = Get(*binder).AddPage(description ? description : "").get();
  });
}

int32_t Srv_ChangePage(tagSRVPAGE* page, const char* description, uint32_t* changeVersion, char* error) {
  return Srv_ChangePageEx(page, description, nullptr, nullptr, changeVersion, error);
}

int32_t Srv_ChangePageEx(tagSRVPAGE* page, const char* description, TavQueryProc proc, void* user,
                         uint32_t* changeVersion, char* error) {
  std::shared_ptr<CPage> changed;  // keeps the page if the client removes it in a callback
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase&) {
    // RunForReading may call this function again if another user saves in the meantime. By then, a
    // callback may have removed the page, so the handle is read only the first time.
    if (!changed) changed = Get(*page).shared_from_this();
    try {
      changed->GetBinder().ChangePage(*changed, description ? description : "", proc, user);
    } catch (const CException& failure) {
      // The code for canceling is internal to retrieval. Clients receive an ordinary failure with
      // a message instead.
      if (failure.GetCode() != retrieval::kCanceled) throw;
      CException::Throw(TAV_FAILED, msg::kCanceled);
    }
  });
}

int32_t Srv_RemovePage(tagSRVPAGE* page, uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error,
                       [&](CInfobase&) { Get(*page).GetBinder().RemovePage(Get(*page)); });
}

int32_t Srv_GetPageDescription(tagSRVPAGE* page, char* buffer, uint32_t size, uint32_t* changeVersion,
                               char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase&) {
    if (!buffer || size == 0) CException::Throw(TAV_FAILED, msg::kInvalidData);
    // Copies at most size - 1 characters and puts the terminator behind them. With a size of 5, a
    // text of 8 characters is cut to 4, and the zero goes to buffer[4].
    buffer[Get(*page).GetDescription().text.copy(buffer, size - 1)] = 0;
  });
}

// ---- Converting positions.

int32_t Srv_FindLocation(tagSRVPAGE* page, uint32_t list, uint32_t ordinal, uint32_t* index, int32_t* flag,
                         uint32_t* changeVersion, char* error) {
  // The values are indexes into the array of lists below, so both must keep the same order.
  enum : uint32_t { kPartitions, kPartitionHits, kHits, kPartitionHitsInHits };
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase&) {
    const CPage& shown = GetUpToDate(*page);
    const CBinder& binder = shown.GetBinder();
    const CBasicSet& hits = binder.GetHitList(shown);
    const CBasicSet* const lists[] = {shown.GetSets().partitions.get(), &binder.GetPartitionHitList(shown),
                                      &hits, &binder.GetPartitionHitList(shown)};
    // Ordinals count from 1, as in Srv_GetLocation. Without the check for 0, the subtraction below
    // would wrap around.
    if (list >= std::size(lists) || ordinal == 0) CException::Throw(TAV_END_OF_DATA, msg::kEndOfData);
    CTumbler position = ReadAt(*lists[list], ordinal - 1);
    // Moves from the heading of a partition to its first hit, which is the first one at or behind
    // the heading.
    if (list == kPartitionHitsInHits && hits.GetCount() != 0) {
      // A negative order means that the hit found lies before the heading, so the next one is
      // taken. If there is none, the last hit has to do.
      const SearchResult found = hits.FindTumbler(position);
      position = ReadAt(
          hits, found.order < 0 && found.ordinal + 1 < hits.GetCount() ? found.ordinal + 1 : found.ordinal);
    }
    // The record may not be in the view. The client then gets its nearest neighbour and a flag
    // other than 0.
    OutputPosition(shown, position, index, flag);
  });
}

// Does the reverse of Srv_FindLocation: it takes a record of the view and reports its place in the
// lists of hits, partitions and partitions with hits.
int32_t Srv_GetLocation(tagSRVPAGE* page, uint32_t index, tagTAVLOCATION* location, uint32_t* changeVersion,
                        char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase&) {
    if (!location) CException::Throw(TAV_FAILED, msg::kInvalidData);
    const CPage& shown = GetUpToDate(*page);
    const CTumbler position = ReadAt(shown.GetVisibleRecords(), index);
    Locate(shown.GetBinder().GetHitList(shown), position, location->hit, location->hitFlag);
    Locate(*shown.GetSets().partitions, position, location->partition, location->partitionFlag);
    Locate(shown.GetBinder().GetPartitionHitList(shown), position, location->partitionHit,
           location->partitionHitFlag);
  });
}

int32_t Srv_GetRecordID(tagSRVPAGE* page, uint32_t index, tagTAVID* id, uint32_t* changeVersion,
                        char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase& infobase) {
    // The index is checked even if the client passes no place for the ID, because the record is
    // looked up first.
    SetOutput(id, engine::GetRecord(infobase, ReadAt(GetUpToDate(*page).GetVisibleRecords(), index)).id);
  });
}

int32_t Srv_FindRecordByID(tagSRVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* flag,
                           uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase& infobase) {
    // Both values are needed for the correction below, even if the client asks for only one of
    // them, so they are collected in local variables.
    uint32_t place = 0;
    int32_t order = 0;
    OutputPosition(GetUpToDate(*page), engine::GetRecord(infobase, id ? *id : STAVID{}).position, &place,
                   &order);
    // If the record isn't in the page, report its position in relation to the record before it, if there is
    // one.
    const bool follows = order > 0 && place > 0;
    // If the search finds index 5 behind the record, the client gets 4 and -1. Before the first
    // record of the view there is nothing to step back to, so 0 and 1 stay.
    SetOutput(index, place - follows);
    SetOutput(flag, follows ? -1 : order);
  });
}

// Finds a record of one page in another. Only the infobase of the first page is opened, and the
// position is used unchanged, so both pages must belong to the same infobase.
int32_t Srv_MapRecord(tagSRVPAGE* page, uint32_t index, tagSRVPAGE* other, uint32_t* otherIndex,
                      int32_t* flag, uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase&) {
    if (!other) CException::Throw(TAV_FAILED, msg::kInvalidData);
    OutputPosition(GetUpToDate(*other), ReadAt(GetUpToDate(*page).GetVisibleRecords(), index), otherIndex,
                   flag);
  });
}

int32_t Srv_GetCount(tagSRVPAGE* page, tagTAVCOUNT* count, uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase&) {
    if (!count) CException::Throw(TAV_FAILED, msg::kInvalidData);
    // The page is brought up to date before anything is counted, so that the counts match what it
    // shows.
    const CPage& shown = GetUpToDate(*page);
    const CBinder& binder = shown.GetBinder();
    const bool hasSelection = binder.GetSelectedBranches().GetCount() != 0;
    count->view = shown.GetVisibleRecords().GetCount();
    count->hits = binder.GetHitList(shown).GetCount();
    count->partition = shown.GetSets().partitions->GetCount();
    count->partitionHits = binder.GetPartitionHitList(shown).GetCount();
    count->tagged = shown.GetTaggedRecords().GetCount();
    // Without selected branches, report 0 instead of the size of the universe.
    count->selected = hasSelection ? binder.GetUniverse(true)->GetCount() : 0;
    count->reconciled = binder.GetReconciledRecords()->GetCount();
    count->reconcileNeeded = binder.GetRecordsToReconcile()->GetCount();
  });
}

// The partition level belongs to the hits of the binder, so all pages of a binder report the same
// one.
int32_t Srv_GetPagePartition(tagSRVPAGE* page, tagTAVID* partition, uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error,
                       [&](CInfobase&) { SetOutput(partition, Get(*page).GetBinder().GetHits().partition); });
}

int32_t Srv_GetPagePartitionRange(tagSRVPAGE* page, const tagTAVID* record, uint32_t* first, uint32_t* count,
                                  uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase&) {
    const CPage& shown = GetUpToDate(*page);
    const auto branch = shown.GetBinder().searchedInfobase.GetBranch(record ? *record : STAVID{});
    const Set& view = shown.GetVisibleRecords().GetOrderedSet();
    // Both ends of the branch are looked up as lower bounds, and the end is exclusive. If they are
    // at 4 and 9, the client gets the first index 4 and the count 5. A branch without visible
    // records gives a count of 0.
    const uint32_t from = view.LowerBound(branch.from);
    const bool isBehind = from == view.GetCount();
    SetOutput(first, isBehind ? 0 : from);
    SetOutput(count, isBehind ? 0 : view.LowerBound(branch.to) - from);
  });
}

// Passes the headings above a record to the client one after the other. The pointers given to the
// callback are valid only during the call, since they refer to local data.
int32_t Srv_EnumParents(tagSRVPAGE* page, const tagTAVID* record, TavParentProc proc, void* user,
                        uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase& infobase) {
    if (!record || !proc) CException::Throw(TAV_FAILED, msg::kInvalidData);
    CTumbler position;
    try {
      position = engine::GetRecord(infobase, *record).position;
    } catch (const CException& failure) {
      // A missing record is reported as TAV_EXISTS here, with the original message. Other failures
      // are passed on unchanged.
      if (failure.GetCode() != TAV_NOT_FOUND) throw;
      throw CException(TAV_EXISTS, failure.GetText());
    }
    // Collect all headings before the first callback. If another user saves while they are read, this
    // function starts again, and the client would receive some headings twice.
    std::vector<std::pair<storage::CBHeading, std::string>> parents;
    infobase.Get<engine::Headings>().VisitParents(
        position, [&](const storage::CBHeading& heading, const std::string& text) {
          parents.emplace_back(heading, text);
          return 1;
        });
    for (const auto& [heading, text] : parents)
      if (!proc(user, &heading.level, &heading.record, text.c_str(), static_cast<uint32_t>(text.size())))
        return;
  });
}

// ---- Reading

int32_t Srv_ReadPageRecords(tagSRVPAGE* page, uint32_t first, uint32_t count, uint32_t,
                            SrvRecordTextProc proc, void* user, uint32_t* changeVersion, char* error) {
  // Hold the lock until all records have been read, so that other threads have to wait. If another user saves
  // in the meantime, only the record that is being read at that moment is read again.
  const engine::ServerScope lock;
  // This has to be checked here, because the lines below use the page outside RunForReading, which
  // would otherwise report the error.
  if (!page || !proc) return common::SetErrorString(error, SRV_ERROR_SIZE, TAV_FAILED, msg::kInvalidData);
  // `proc` may close the page, the binder and the infobase, so keep them in memory.
  const std::shared_ptr<CInfobase> infobase = GetInfobase(page)->shared_from_this();
  const std::shared_ptr<CBinder> binder = Get(*page).GetBinder().shared_from_this();
  const std::shared_ptr<CPage> shown = Get(*page).shared_from_this();
  // Checks the start and limits the count once, before the client receives anything. A count of 0
  // succeeds even if the start is behind the end.
  int32_t result = RunForReading(infobase.get(), changeVersion, error, [&](CInfobase&) {
    if (count == 0) return;
    shown->UpdateContents();
    CheckIndex(shown->GetVisibleRecords(), first);
    count = LimitCount(shown->GetVisibleRecords(), first, count);
  });
  // After each callback, check whether the client has closed the infobase. The shared pointers
  // keep the object in memory, but it can't be read any more.
  for (uint32_t i = first; result == TAV_OK && count > 0 && !infobase->IsClosed(); --count, ++i) {
    CPage::Record record;
    // Each record is read in a call of its own, and the callback runs after it. If reading has to
    // be repeated, the client therefore doesn't receive a record twice.
    result = RunForReading(infobase.get(), changeVersion, error, [&](CInfobase&) {
      shown->UpdateContents();
      record = shown->ReadRecord(i);
    });
    if (result != TAV_OK) break;
    // The text belongs to a variable of this iteration, so the client has to copy what it wants to
    // keep. Stopping early leaves the result at TAV_OK.
    if (!proc(user, &record.id, record.text.data(), static_cast<uint32_t>(record.text.size()))) break;
  }
  return result;
}

int32_t Srv_LogPageRecords(tagSRVPAGE* page, uint32_t kind, uint32_t first, uint32_t count,
                           uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase& infobase) {
    const CPage& shown = GetUpToDate(*page);
    // Comes before the check for log drivers, so that a wrong index is reported whether or not
    // anything is logged.
    CheckIndex(shown.GetVisibleRecords(), first);
    if (engine::GetLogDrivers().empty()) return;
    count = LimitCount(shown.GetVisibleRecords(), first, count);
    // The sum can't overflow, because LimitCount keeps it within the number of visible records.
    for (uint32_t i = first; i < first + count; ++i)
      infobase.LogRecord(kind, engine::GetRecord(infobase, ReadAt(shown.GetVisibleRecords(), i)).id,
                         shown.GetDescription().text);
  });
}

// ---- Tagging and locking.

int32_t Srv_LockPageRecords(tagSRVPAGE* page, uint32_t first, uint32_t count, uint32_t* changeVersion,
                            char* error) {
  // Zero for both arguments releases all locks of the page.
  if (first == 0 && count == 0) {
    return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase& infobase) {
      // The locks must be cleared first, because EndUnusedEdit does nothing while any page still
      // has some.
      Get(*page).SetLockedRecords({});
      EndUnusedEdit(infobase);
    });
  }
  // Carries the reason for the failure out of the call, because the refresh has to wait until the
  // attempt to change the infobase has ended.
  bool isOutdated = false;
  const int32_t result = RunForChanging(GetInfobase(page), changeVersion, error, [&](CInfobase& infobase) {
    CPage& shown = GetUpToDate(*page);
    const uint32_t lockCount = LimitCount(shown.GetVisibleRecords(), first, count);
    // A range behind the end, or a count of 0 with another start, locks nothing and succeeds.
    if (lockCount == 0) return;
    Set records;
    for (uint32_t i = 0; i < lockCount; ++i) records.Add(ReadAt(shown.GetVisibleRecords(), first + i));
    // Other windows of the same user may have locked some of these records. The page itself is
    // skipped, so it can lock its own records again.
    for (engine::Binder* binder : infobase.GetBinders())
      for (const auto& other : static_cast<CBinder*>(binder)->GetPages())
        if (other.get() != &shown && Intersects(other->GetLockedRecords(), records))
          CException::Throw(TAV_FAILED, msg::kLockedInOtherWindow);
    LockRecords(infobase, records, 0, lockCount);
    isOutdated = !AreConsecutive(shown, records);
    // Throwing here skips SetLockedRecords, so the page doesn't list records as locked that no
    // longer form a continuous range.
    if (isOutdated) CException::Throw(TAV_FAILED, msg::kNoLongerNeighbours);
    if (lockCount > 1) return shown.SetLockedRecords(Union(shown.GetLockedRecords(), records));
    Set locked = shown.GetLockedRecords();
    locked.Add(records.At(0));
    shown.SetLockedRecords(std::move(locked));
  });
  // Show the inserted records, so that the user sees why locking failed. The client still gets the
  // error of the first call, since the outcome of the refresh is ignored.
  if (isOutdated)
    RunForReading(GetInfobase(page), nullptr, nullptr, [](CInfobase& open) { open.RefreshBinders(); });
  return result;
}

int32_t Srv_TagRecord(tagSRVPAGE* page, int32_t tag, uint32_t first, uint32_t count, uint32_t* changeVersion,
                      char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase&) {
    CPage& shown = GetUpToDate(*page);
    CheckIndex(shown.GetVisibleRecords(), first);
    Set records;
    // The count is computed once, before `first` starts to move. From index 8 of 10 records, a
    // count of 5 tags the records at 8 and 9.
    for (uint32_t left = LimitCount(shown.GetVisibleRecords(), first, count); left > 0; --left, ++first)
      records.Add(ReadAt(shown.GetVisibleRecords(), first));
    // Existing tags outside the range stay as they are. Tagging a tagged record, or untagging an
    // untagged one, changes nothing.
    shown.SetTaggedRecords(tag ? Union(shown.GetTaggedRecords(), records)
                               : Difference(shown.GetTaggedRecords(), records));
  });
}

int32_t Srv_TagChildren(tagSRVPAGE* page, uint32_t index, int32_t tag, uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase& infobase) {
    // Keeps the binder and the page in memory while the client is notified below.
    const auto binder = Get(*page).GetBinder().shared_from_this();
    const auto shown = GetUpToDate(*page).shared_from_this();
    for (const auto& other : binder->GetPages())
      if (other->GetDescription().IncludesRecordKinds(retrieval::kTocTagged)) other->ClearChangedRecords();
    // The client is told to redraw the whole page, but only if the selection has really changed.
    if (binder->SelectBranch(GetHeading(*shown, index), tag != 0))
      binder->NotifyClient(*shown, TAV_PAGE_CHANGED, 0, shown->GetVisibleRecords().GetCount());
    infobase.GetSetCache().Flush();
  });
}

// ---- The table of contents.

int32_t Srv_AddChildren(tagSRVPAGE* page, uint32_t index, uint32_t depth, uint32_t* changeVersion,
                        char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase&) {
    CPage& shown = GetUpToDate(*page);
    CBinder& binder = shown.GetBinder();
    // The same number selects the clause in the description and its headings in the sets of the
    // page.
    const size_t clause = shown.GetDescription().FindTocClause();
    const AnySetPtr headings = shown.GetSets().includes[clause];
    const CTumbler heading = GetHeading(shown, index);
    // The record may be visible because of another clause. It isn't an entry of the table of
    // contents then, so there is nothing to expand.
    if (index != kRootIndex && headings->FindExactTumbler(heading).order != 0) return;
    if (index != kRootIndex) binder.searchedInfobase.GetBranchEnd(heading);  // throws if it isn't a heading
    const CBasicSet& hits = *binder.GetHits().records;
    // Show only headings with hits if the clause asks for this. Without any hits, the filter is
    // left off, since it would hide all children.
    const bool isFiltered = shown.GetDescription().includes[clause].IncludesRecordKinds(retrieval::kHitToc) &&
                            hits.GetCount() != 0;
    uint32_t added;
    // Any depth other than 0 has the same effect, because only the difference from 0 is passed on.
    ShowInclude(shown, clause,
                ChildrenAdd(binder.searchedInfobase, headings, index == kRootIndex ? CTumbler() : heading,
                            depth != 0, isFiltered ? &hits.GetOrderedSet() : nullptr, added));
  });
}

int32_t Srv_RemoveChildren(tagSRVPAGE* page, uint32_t index, uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(page), changeVersion, error, [&](CInfobase&) {
    CPage& shown = GetUpToDate(*page);
    const size_t clause = shown.GetDescription().FindTocClause();
    // A reference is enough here, because the new headings are computed before ShowInclude
    // replaces the old ones.
    const AnySetPtr& headings = shown.GetSets().includes[clause];
    // Closing the root leaves the clause without headings. Any other index must be that of a
    // visible record, or GetHeading throws.
    ShowInclude(shown, clause,
                index == kRootIndex
                    ? std::make_shared<const Set>()
                    : ChildrenRemove(shown.GetBinder().searchedInfobase, headings, GetHeading(shown, index)));
  });
}
