#include "manager/binder.h"

#include <algorithm>

#include "manager/infobase.h"

namespace manager {
namespace {

constexpr int32_t kCancel = -1;

// The server calls this function when one of the binder's pages has changed.
void SrvPageEvent(void* user, tagSRVPAGE* page, uint32_t event, uint32_t first, uint32_t count) {
  RunApiCall([&] {
    auto& binder = *static_cast<CBinder*>(user);
    if (binder.isClosed) return;
    const auto found =
        std::ranges::find_if(binder.pages, [&](const auto& candidate) { return candidate->handle == page; });
    if (found != binder.pages.end()) (*found)->OnEvent(event, first, count);
  });
}

}  // namespace

CBinder& CBinder::Create(CInfobase& infobase, const char* query, uint32_t pageCount,
                         const char* const* descriptions, tagTAVPAGE** pages) {
  auto binder = std::make_unique<CBinder>(infobase, query);
  std::vector<tagSRVPAGE*> handles(pageCount);
  infobase.CallServer(&SrvTable::Srv_CreateBinder, binder->query_.c_str(), pageCount, descriptions,
                      SrvPageEvent, static_cast<void*>(binder.get()), handles.data(), &binder->handle);
  for (uint32_t i = 0; i < pageCount; ++i) pages[i] = &binder->AddPage(handles[i], descriptions[i]);
  return *infobase.binders.emplace_back(std::move(binder));
}

void CBinder::MarkClosed() {
  isClosed = true;
  std::vector<CPage*> open;
  for (const auto& page : pages) open.push_back(page.get());
  for (CPage* page : open) {
    if (page->isClosed) continue;
    page->isClosed = true;
    // While the manager is being stopped, don't call the event handlers, because the clients that registered
    // them may no longer exist.
    if (CSystem::Get().IsStarted()) page->OnEvent(TAV_PAGE_DESTROYED, 0, 0);
  }
}

void CBinder::Destroy(CBinder& binder) {
  CSystem& system = CSystem::Get();
  binder.MarkClosed();
  std::shared_ptr<CBinder> closed = TakeFromList(binder.infobase.binders, binder);
  system.RunLater([closed] { closed->DestroyOnServer(); });
  system.DestroyLater(closed);
}

void CBinder::DestroyOnServer() {
  CancelAsyncQuery();
  infobase.srv.Srv_DestroyBinder(handle);
}

void CBinder::CancelAsyncQuery() {
  if (!isAsync_) return;
  isAsync_ = false;
  char error[SRV_ERROR_SIZE] = "";
  infobase.TryCallServer(infobase.srv.Srv_EndAsyncQuery, error, handle, 1);
}

CPage& CBinder::AddPage(tagSRVPAGE* page, const char* description) {
  return *pages.emplace_back(std::make_unique<CPage>(*this, page, description));
}

CPage& CBinder::AddPage(const char* description) {
  tagSRVPAGE* page = nullptr;
  infobase.CallServer(infobase.srv.Srv_AddPage, handle, description, &page);
  return AddPage(page, description);
}

void CBinder::ClearPageCaches() {
  for (const auto& page : pages) {
    page->ClearRecordCache();
    page->ClearCachedResults();
  }
}

int32_t CBinder::Progress::OnProgress(void* context, uint32_t code, uintptr_t value) {
  auto& progress = *static_cast<Progress*>(context);
  const CBinder& binder = *progress.binder;
  if (binder.isClosed || binder.infobase.isClosed) return kCancel;
  const int32_t answer = progress.proc(progress.user, code, value);
  if (answer == kCancel && code != TAV_QUERY_DONE) progress.isCanceled = true;
  return binder.isClosed || binder.infobase.isClosed ? kCancel : answer;
}

// Stores the new query text before the server runs the query. During the query, the server already reports
// changes to the pages, and event handlers that call `GetQuery` must get the new text. If the query fails,
// the previous text is restored, and the pages keep their previous results.
void CBinder::ChangeQuery(const char* query, uint32_t options, TavQueryProc progress, void* user) {
  if (!query) query = "";
  if (!progress && !*query && query_.empty() && hasQuerySucceeded_) return;

  Progress report{this, progress, user};
  const TavQueryProc proc = progress ? &Progress::OnProgress : nullptr;
  std::string text = query;
  std::swap(text, query_);
  hasQuerySucceeded_ = false;
  const SrvTable& srv = infobase.srv;
  try {
    if (srv.Srv_ChangeQueryEx) {
      infobase.CallServer(srv.Srv_ChangeQueryEx, handle, query, options, proc, static_cast<void*>(&report));
    } else {
      infobase.CallServer(srv.Srv_ChangeQuery, handle, query, proc, static_cast<void*>(&report));
    }
  } catch (...) {
    std::swap(text, query_);
    throw;
  }
  hasQuerySucceeded_ = true;
  for (const auto& page : pages) page->ClearCachedResults();
}

// If an asynchronous query is already running, the server rejects the new one, and the first one continues.
void CBinder::BeginAsyncQuery(const char* query, uint32_t options, TavQueryProc progress, void* user) {
  const bool wasAsync = isAsync_;
  std::string formerQuery = std::exchange(asyncQuery_, query);
  const Progress formerProgress = std::exchange(asyncProgress_, {this, progress, user});
  const TavQueryProc proc = progress ? &Progress::OnProgress : nullptr;
  const SrvTable& srv = infobase.srv;
  isAsync_ = true;
  try {
    if (srv.Srv_BeginAsyncQueryEx) {
      infobase.CallServerMarkingErrors(srv.Srv_BeginAsyncQueryEx, handle, query, options, proc,
                                       static_cast<void*>(&asyncProgress_));
    } else {
      infobase.CallServerMarkingErrors(srv.Srv_BeginAsyncQuery, handle, query, proc,
                                       static_cast<void*>(&asyncProgress_));
    }
  } catch (...) {
    if (!wasAsync) {
      CancelAsyncQuery();
    } else {
      asyncQuery_ = std::move(formerQuery);
      asyncProgress_ = formerProgress;
    }
    throw;
  }
}

void CBinder::UpdateAsyncQuery(const char* query) {
  asyncQuery_ = query;
  asyncProgress_.isCanceled = false;
  infobase.CallServerMarkingErrors(infobase.srv.Srv_UpdateAsyncQuery, handle, query);
}

// While an asynchronous query is open, the client can change its text several times. If the client canceled
// the evaluation of the latest text by returning -1 from its progress function, the server keeps the results
// of the previous query. The binder then also keeps the text of that query.
void CBinder::EndAsyncQuery(bool cancel) {
  infobase.CallServerMarkingErrors(infobase.srv.Srv_EndAsyncQuery, handle, static_cast<int32_t>(cancel));
  isAsync_ = false;
  if (cancel || asyncProgress_.isCanceled) return;
  query_ = asyncQuery_;
  hasQuerySucceeded_ = true;
  for (const auto& page : pages) page->ClearCachedResults();
}

}  // namespace manager

using namespace manager;

int32_t Tav_CreateBinderA(tagTAV* infobase, const char* query, uint32_t pageCount,
                          const char* const* descriptions, tagTAVPAGE** pages, tagTAVBINDER** binder) {
  return RunApiCall(
      [&] { *binder = &CBinder::Create(Get(infobase), query, pageCount, descriptions, pages); });
}

void Tav_DestroyBinder(tagTAVBINDER* binder) {
  RunApiCall([&] { CBinder::Destroy(Get(binder)); });
}

int32_t Tav_ChangeQueryA(tagTAVBINDER* binder, const char* query, TavQueryProc progress, void* user) {
  return Tav_ChangeQueryExA(binder, query, 0, progress, user);
}

int32_t Tav_ChangeQueryExA(tagTAVBINDER* binder, const char* query, uint32_t options, TavQueryProc progress,
                           void* user) {
  return RunApiCall([&] { Get(binder).ChangeQuery(query, options, progress, user); });
}

int32_t Tav_EnumQueryMapA(tagTAVBINDER* binder, TavQueryMapProc proc, void* user) {
  return RunApiCall([&] {
    CInfobase& infobase = Get(binder).infobase;
    infobase.CallServer(infobase.srv.Srv_EnumQueryMap, Get(binder).handle, proc, user);
  });
}

int32_t Tav_BeginAsyncQueryA(tagTAVBINDER* binder, const char* query, TavQueryProc progress, void* user) {
  return Tav_BeginAsyncQueryExA(binder, query, 0, progress, user);
}

int32_t Tav_BeginAsyncQueryExA(tagTAVBINDER* binder, const char* query, uint32_t options,
                               TavQueryProc progress, void* user) {
  return RunApiCall([&] { Get(binder).BeginAsyncQuery(query, options, progress, user); });
}

int32_t Tav_UpdateAsyncQueryA(tagTAVBINDER* binder, const char* query) {
  return RunApiCall([&] { Get(binder).UpdateAsyncQuery(query); });
}

int32_t Tav_EndAsyncQuery(tagTAVBINDER* binder, int32_t cancel) {
  return RunApiCall([&] { Get(binder).EndAsyncQuery(cancel != 0); });
}

tagTAV* Tav_GetBinderTav(tagTAVBINDER* binder) {
  return RunApiCallWithDefault<tagTAV*>(nullptr, [&] { return binder ? &Get(binder).infobase : nullptr; });
}

const char* Tav_GetBinderQueryA(tagTAVBINDER* binder) {
  return RunApiCallWithDefault("", [&] { return binder ? Get(binder).GetQuery().c_str() : ""; });
}
