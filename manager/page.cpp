/*
 * Keeps each page's cached text and results in step with the server, and implements the `Tav_`
 * functions for pages. An API function runs inside `RunApiCall`, which turns exceptions into
 * results, gets the page through `Get`, and then answers from the cache or calls the server.
 * Record text lives in one cache shared by all pages, while small results are kept in the page.
 * Both are dropped when the infobase's version changes, when an event arrives, or after a call
 * that changes the page. Since callbacks may close a page that is still in use, closing only marks
 * it, and destroys it later.
 */
#include "manager/page.h"

#include "language/enu/strings.h"
#include "manager/binder.h"
#include "manager/infobase.h"

namespace manager {
namespace {

// If an event reports at least this many changed records, the whole cache of the page is cleared. Otherwise,
// only these records are removed from it.
constexpr uint32_t kMaxSingleRecords = 256;

}  // namespace

CPage::CPage(CBinder& binder, tagSRVPAGE* handle, const char* description)
    : binder(binder), infobase(binder.infobase), handle(handle), description(description) {}

// The shared cache uses the page's address as its key. Entries left behind could be found by a new
// page that happens to get the same address.
CPage::~CPage() {
  CSystem::Get().records->Clear(this);
}

// A closed page stays in memory until its destruction is due, so its handle can still be resolved
// and has to be rejected by the flag.
CPage& Get(tagTAVPAGE* page) {
  auto& open = GetObjectFromHandle<CPage>(page);
  if (open.isClosed) common::CException::Throw(TAV_FAILED, msg::kInvalidArgument, {1});
  return open;
}

// Outside callbacks the server is called first. If it fails, the exception leaves the page open
// and usable. Inside a callback the server may still be working with the page, so the call is put
// off.
void CPage::Remove(CPage& page) {
  CSystem& system = CSystem::Get();
  const auto removeOnServer = [&page] { page.CallServer(&SrvTable::Srv_RemovePage); };
  if (!system.IsNested()) {
    removeOnServer();
  } else {
    system.RunLater(removeOnServer);
  }
  // Must be set before the handlers are notified, so that a handler which uses or removes the page
  // again gets an error instead of starting a second removal.
  page.isClosed = true;
  page.OnEvent(TAV_PAGE_DESTROYED, 0, 0);
  // The page leaves its binder at once but is destroyed later, because functions further up the
  // call stack may still use it. The postponed server call also refers to it.
  system.DestroyLater(TakeFromList(page.binder.pages, page));
}

void CPage::ChangeDescription(const char* newDescription, TavQueryProc progress, void* user) {
  // The entry is null if the server doesn't provide this function. The change then runs without
  // progress reports.
  if (progress && infobase.srv.Srv_ChangePageEx) {
    // Lives on the stack, which is enough because progress is reported during the call below.
    CBinder::Progress report{&binder, progress, user};
    CallServer(&SrvTable::Srv_ChangePageEx, newDescription, TavQueryProc{&CBinder::Progress::OnProgress},
               static_cast<void*>(&report));
  } else {
    CallServer(&SrvTable::Srv_ChangePage, newDescription);
  }
  // Reached only if the server has accepted the change. After a failure, the old description and
  // the caches stay valid.
  description = newDescription;
  ClearRecordCache();
  ClearCachedResults();
}

RecordText CPage::Find(uint32_t index) {
  // Version changes aren't announced to each page; they are noticed here, on the next access.
  if (textVersion_ != infobase.GetVersion()) ClearRecordCache();
  return CSystem::Get().records->Find(this, index);
}

void CPage::Add(uint32_t index, RecordText recordText) {
  // Clearing before adding keeps texts of two versions from mixing. It also raises the change
  // count, which a running read can notice.
  if (textVersion_ != infobase.GetVersion()) ClearRecordCache();
  CSystem::Get().records->Add(this, index, std::move(recordText));
}

void CPage::ClearRecordCache() {
  ++changeCount_;
  textVersion_ = infobase.GetVersion();
  CSystem::Get().records->Clear(this);
}

// With 255 records the entries are removed one by one; with 256 the whole page is cleared. A count
// such as 0xFFFFFFFF, meaning up to the end, therefore doesn't reach `Remove`.
void CPage::RemoveCachedRecords(uint32_t first, uint32_t count) {
  if (count >= kMaxSingleRecords) return ClearRecordCache();
  ++changeCount_;
  CSystem::Get().records->Remove(this, first, count);
}

// Empties the results if they belong to an older version. Call it again after a server call
// instead of relying on an earlier check, because the version may have changed during the call.
CPage::CachedResults& CPage::GetCachedResults() {
  if (cachedResults_.version != infobase.GetVersion()) cachedResults_ = {};
  cachedResults_.version = infobase.GetVersion();
  return cachedResults_;
}

void CPage::OnEvent(uint32_t event, uint32_t first, uint32_t count) {
  // The caches are cleaned before the handlers run, since a handler may read the page right away.
  // Only a change event limits the damage to a range; for other events the text of the whole page
  // goes.
  ClearCachedResults();
  if (event == TAV_PAGE_CHANGED) {
    RemoveCachedRecords(first, count);
  } else {
    ClearRecordCache();
  }
  NotifyHandlers(event, first, count);
}

void CPage::NotifyHandlers(uint32_t event, uint32_t first, uint32_t count) {
  handlers.ForEach([&](const CPageEventHandler& handler) {
    handler.proc(handler.user, event, first, count);
    // Stops as soon as a handler has closed the page. The destroyed event is an exception:
    // `isClosed` is already true when it is sent, and without this test just the first handler
    // would hear of it.
    return event == TAV_PAGE_DESTROYED || !isClosed;
  });
}

}  // namespace manager

using namespace manager;

int32_t Tav_AddPageA(tagTAVBINDER* binder, const char* description, tagTAVPAGE** page) {
  return RunApiCall([&] { *page = &Get(binder).AddPage(description); });
}

int32_t Tav_ChangePageA(tagTAVPAGE* page, const char* description) {
  return Tav_ChangePageExA(page, description, nullptr, nullptr);
}

int32_t Tav_ChangePageExA(tagTAVPAGE* page, const char* description, TavQueryProc progress, void* user) {
  return RunApiCall([&] { Get(page).ChangeDescription(description, progress, user); });
}

int32_t Tav_RemovePage(tagTAVPAGE* page) {
  return RunApiCall([&] { CPage::Remove(Get(page)); });
}

tagTAV* Tav_GetBinderPageTav(tagTAVPAGE* page) {
  // A null page gives null without an error. A closed page raises one, and the default is
  // returned.
  return RunApiCallWithDefault<tagTAV*>(nullptr, [&] { return page ? &Get(page).infobase : nullptr; });
}

tagTAVBINDER* Tav_GetPageBinder(tagTAVPAGE* page) {
  return RunApiCallWithDefault<tagTAVBINDER*>(nullptr, [&] { return page ? &Get(page).binder : nullptr; });
}

uint32_t Tav_GetPageDescriptionA(tagTAVPAGE* page, char* buffer, uint32_t size) {
  return RunApiCallWithDefault(0u, [&]() -> uint32_t {
    if (!page) return 0;
    const std::string& description = Get(page).description;
    // `copy` returns the number of characters copied, which is where the terminator belongs.
    // "[hits]" in a buffer of 4 becomes "[hi", and the function still returns 6, so clients can
    // ask for the length with a null buffer first. Testing for size 0 keeps `size - 1` from
    // wrapping around.
    if (buffer && size > 0) buffer[description.copy(buffer, size - 1)] = 0;
    return static_cast<uint32_t>(description.size());
  });
}

int32_t Tav_GetCount(tagTAVPAGE* page, tagTAVCOUNT* count) {
  return RunApiCall([&] {
    CPage& open = Get(page);
    if (const auto& known = open.GetCachedResults().count) {
      *count = *known;
      return;
    }
    open.CallServer(&SrvTable::Srv_GetCount, count);
    // If the server call fails, it throws before this line and nothing is cached.
    open.GetCachedResults().count = *count;
  });
}

int32_t Tav_GetLocation(tagTAVPAGE* page, uint32_t index, tagTAVLOCATION* location) {
  return RunApiCall([&] {
    CPage& open = Get(page);
    // Only the last index is remembered. Asking for 3, 4 and 3 again calls the server three times.
    if (const auto& known = open.GetCachedResults().location; known && known->first == index) {
      *location = known->second;
      return;
    }
    open.CallServer(&SrvTable::Srv_GetLocation, index, location);
    open.GetCachedResults().location = {index, *location};
  });
}

int32_t Tav_FindLocation(tagTAVPAGE* page, uint32_t list, uint32_t ordinal, uint32_t* index, int32_t* flag) {
  return RunApiCall([&] { Get(page).CallServer(&SrvTable::Srv_FindLocation, list, ordinal, index, flag); });
}

int32_t Tav_GetRecordID(tagTAVPAGE* page, uint32_t index, tagTAVID* id) {
  return RunApiCall([&] {
    CPage& open = Get(page);
    if (const auto& known = open.GetCachedResults().recordId; known && known->first == index) {
      *id = known->second;
      return;
    }
    open.CallServer(&SrvTable::Srv_GetRecordID, index, id);
    open.GetCachedResults().recordId = {index, *id};
  });
}

int32_t Tav_FindRecordByID(tagTAVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* flag) {
  return RunApiCall([&] {
    CPage& open = Get(page);
    // A reference to the page's own member, so it also shows the result that is stored below.
    const auto& known = open.GetCachedResults().search;
    if (!known || known->id != *id) {
      // The server fills a local result, so a failed call changes neither the previous search nor
      // the client's variables.
      CPage::CachedResults::Search search{*id, 0, 0};
      open.CallServer(&SrvTable::Srv_FindRecordByID, id, &search.index, &search.flag);
      open.GetCachedResults().search = search;
    }
    *index = known->index;
    *flag = known->flag;
  });
}

int32_t Tav_MapRecord(tagTAVPAGE* page, uint32_t index, tagTAVPAGE* otherPage, uint32_t* otherIndex,
                      int32_t* flag) {
  return RunApiCall([&] {
    // `Get` also checks the second page, so a closed one is rejected before the server sees its
    // handle.
    Get(page).CallServer(&SrvTable::Srv_MapRecord, index, Get(otherPage).handle, otherIndex, flag);
  });
}

int32_t Tav_EnumParentsA(tagTAVPAGE* page, const tagTAVID* record, TavParentProc proc, void* user) {
  return RunApiCall([&] { Get(page).CallServer(&SrvTable::Srv_EnumParents, record, proc, user); });
}

int32_t Tav_GetPagePartition(tagTAVPAGE* page, tagTAVID* level) {
  return RunApiCall([&] {
    CPage& open = Get(page);
    if (const auto& known = open.GetCachedResults().partition) {
      *level = *known;
      return;
    }
    open.CallServer(&SrvTable::Srv_GetPagePartition, level);
    open.GetCachedResults().partition = *level;
  });
}

int32_t Tav_GetPagePartitionRange(tagTAVPAGE* page, const tagTAVID* record, uint32_t* first,
                                  uint32_t* count) {
  return RunApiCall(
      [&] { Get(page).CallServer(&SrvTable::Srv_GetPagePartitionRange, record, first, count); });
}

int32_t Tav_AddChildren(tagTAVPAGE* page, uint32_t index, uint32_t depth) {
  return RunApiCall([&] {
    CPage& open = Get(page);
    open.CallServer(&SrvTable::Srv_AddChildren, index, depth);
    // The change isn't confined to a known range of indexes, so everything cached for the page
    // goes. This happens after the call, because a failed one changes nothing.
    open.ClearRecordCache();
    open.ClearCachedResults();
  });
}

int32_t Tav_RemoveChildren(tagTAVPAGE* page, uint32_t index) {
  return RunApiCall([&] {
    CPage& open = Get(page);
    open.CallServer(&SrvTable::Srv_RemoveChildren, index);
    open.ClearRecordCache();
    open.ClearCachedResults();
  });
}

// All pages of a binder share the selected branches, so the caches of all these pages must be cleared.
int32_t Tav_TagChildren(tagTAVPAGE* page, uint32_t index, int32_t tag) {
  return RunApiCall([&] {
    CPage& open = Get(page);
    open.CallServer(&SrvTable::Srv_TagChildren, index, tag);
    open.binder.ClearPageCaches();
  });
}

int32_t Tav_TagRecord(tagTAVPAGE* page, int32_t tag, uint32_t first, uint32_t count) {
  return RunApiCall([&] {
    CPage& open = Get(page);
    open.CallServer(&SrvTable::Srv_TagRecord, tag, first, count);
    // Tags affect known records, so the text of the others can stay.
    open.RemoveCachedRecords(first, count);
    open.ClearCachedResults();
  });
}

int32_t Tav_LockPageRecords(tagTAVPAGE* page, uint32_t first, uint32_t count) {
  return RunApiCall([&] {
    CPage& open = Get(page);
    open.infobase.RequireRight(kEditRights);
    open.CallServer(&SrvTable::Srv_LockPageRecords, first, count);
    // Passing 0 for both values releases the locks. The flag makes the infobase count as modified,
    // and is set only after the server has agreed.
    open.hasLocks = first != 0 || count != 0;
  });
}

int32_t Tav_RegPageEventHandler(tagTAVPAGE* page, TavPageEventProc proc, void* user,
                                tagTAVPAGEEVENT** handler) {
  return RunApiCall([&] {
    CPage& open = Get(page);
    *handler = &open.handlers.Add(std::make_unique<CPageEventHandler>(open, proc, user));
  });
}

void Tav_UnregPageEventHandler(tagTAVPAGEEVENT* handler) {
  RunApiCall([&] {
    auto& registered = GetObjectFromHandle<CPageEventHandler>(handler);
    // The handler knows its page, so clients pass only the handler. Pages aren't checked for being
    // closed here, which lets a handler be removed while its page is closing.
    registered.page.handlers.Remove(registered);
  });
}
