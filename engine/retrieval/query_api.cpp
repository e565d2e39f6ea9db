// The functions of engine/engine_interface.h that run queries.
#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/index_update_before_queries.h"
#include "engine/retrieval/binder_and_page_handles.h"
#include "engine/retrieval/process_query.h"
#include "language/enu/strings.h"

using common::CException;
using engine::CInfobase;
using engine::RunForReading;
using retrieval::CBinder;
using retrieval::CProcessQuery;
using retrieval::Get;
using retrieval::GetInfobase;
using retrieval::OpenBinders;
using retrieval::WatchedQuery;

namespace {

// Constructing std::string from a null pointer is undefined, so a null text from the client
// becomes an empty one.
std::string ToString(const char* text) {
  return text ? text : "";
}

// Lets code that knows only the engine::PageService interface work with pages. It holds no state,
// so one shared instance is enough.
class PageService final : public engine::PageService {
 public:
  CInfobase& GetInfobase(tagSRVPAGE& page) override { return *retrieval::GetInfobase(&page); }
  const storage::CBasicSet& GetVisibleRecords(tagSRVPAGE& page) override {
    return retrieval::GetUpToDate(page).GetVisibleRecords();
  }
  // The index refers to the set that GetVisibleRecords returns, which comes from GetUpToDate and
  // not from a plain Get.
  uint32_t GetIndexOfNewRecord(tagSRVPAGE& page, const storage::CTumbler& position,
                               const STAVID& after) override {
    return Get(page).GetBinder().GetIndexOfNewRecord(GetVisibleRecords(page), position, after);
  }
};

// The initializer runs for its side effect: it installs the service during static initialization.
// The constant itself is never read.
[[maybe_unused]] const bool registered = [] {
  // Never deleted, because other threads may still use it when the process exits.
  engine::GetServiceRegistry().pages = new PageService;
  return true;
}();

// The check isn't tied to one binder: a query that runs for another binder also leads to a
// refusal.
void CheckNoQueryRuns() {
  if (CProcessQuery::IsAnyQueryRunning()) CException::Throw(TAV_REFUSED, msg::kRefusedDuringQuery);
}

// Evaluates a query and asks the client whether to apply it. Returns whether it was applied. If not, the
// binder keeps the results, because the client usually requests the same query next.
bool EvaluateWithClient(CBinder& binder, const std::string& text, TavQueryProc proc, void* user) {
  // Must come first and live until the function returns, because every step below works on
  // `binder.query`.
  const WatchedQuery watched(binder, proc, user);
  if (!binder.query->Update(text)) return false;
  int32_t answer;
  // The answer 1 repeats the question without evaluating again. With the answers 1, 1, 0, the
  // client is called three times, and then the query is applied. Any answer except 0 and 1 rejects
  // the query.
  do {
    answer = binder.query->CallClient(TAV_QUERY_DONE, binder.query->GetHitCount());
  } while (answer == 1);
  if (answer == 0) return binder.query->Apply();
  // Take the result while the query still exists; `watched` ends when this function returns.
  binder.RememberTriedQuery(binder.query->TakeResult());
  return false;
}

// Returns the query of a binder for the next step. Fails if there is none or if it can't release
// the lock, and refuses while it is busy. The reference is valid only until `binder.query` is
// reset.
CProcessQuery& GetStepwiseQuery(CBinder& binder) {
  if (!binder.query || !binder.query->CanReleaseLock()) CException::Throw(TAV_FAILED, msg::kInvalidData);
  if (binder.query->IsBusy()) CException::Throw(TAV_REFUSED, msg::kRefusedDuringQuery);
  return *binder.query;
}

}  // namespace

int32_t Srv_CreateBinder(tagSRVTAV* infobaseHandle, const char* query, uint32_t pageCount,
                         const char* const* descriptions, SrvPageEventProc proc, void* user,
                         tagSRVPAGE** pages, tagSRVBINDER** binder, uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    if (!binder || (pageCount != 0 && (!descriptions || !pages)))
      CException::Throw(TAV_FAILED, msg::kInvalidData);
    infobase.CheckEditionNotReplaced();
    engine::UpdateIndexForQuery(infobase);
    // The binder joins the open binders only after its query and pages are complete. If a step
    // before that throws, no open binder is left behind and the output parameters stay unwritten.
    const auto newBinder = std::make_shared<CBinder>(infobase, proc, user);
    newBinder->SetNewQuery(ToString(query));
    for (uint32_t i = 0; i < pageCount; ++i) newBinder->AddPage(ToString(descriptions[i]));
    // This list owns the binder. The client receives plain pointers, which don't keep it alive.
    infobase.Get<OpenBinders>().binders.push_front(newBinder);
    // Fills the array from its end: with three pages, the first one in GetPages goes to pages[2]
    // and the last one to pages[0]. This matches the order of `descriptions` only if GetPages
    // lists the newest page first.
    for (uint32_t i = pageCount; const auto& page : newBinder->GetPages()) pages[--i] = page.get();
    *binder = newBinder.get();
  });
}

void Srv_DestroyBinder(tagSRVBINDER* binder) {
  RunForReading(GetInfobase(binder), nullptr, nullptr, [&](CInfobase& infobase) {
    // A stepwise query must be ended with Srv_EndAsyncQuery before its binder can be destroyed.
    if (Get(*binder).query) CException::Throw(TAV_REFUSED, msg::kRefusedDuringQuery);
    infobase.Get<OpenBinders>().binders.remove_if([&](const auto& open) { return open.get() == binder; });
  });
}

int32_t Srv_ChangeQuery(tagSRVBINDER* binder, const char* query, TavQueryProc proc, void* user,
                        uint32_t* changeVersion, char* error) {
  return Srv_ChangeQueryEx(binder, query, 0, proc, user, changeVersion, error);
}

int32_t Srv_ChangeQueryEx(tagSRVBINDER* binder, const char* query, uint32_t flags, TavQueryProc proc,
                          void* user, uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(binder), changeVersion, error, [&](CInfobase& infobase) {
    CheckNoQueryRuns();
    // Shares ownership, so that the binder outlives the client's callbacks even if it is removed
    // from the open binders meanwhile.
    const auto open = Get(*binder).shared_from_this();
    infobase.CheckEditionNotReplaced();
    engine::UpdateIndexForQuery(infobase);
    open->countsPartitions = flags != 0;
    // Without a callback there is nobody to ask, so the query is set directly. With one, a
    // rejected query is reported as canceled.
    if (!proc) return open->SetNewQuery(ToString(query));
    if (!EvaluateWithClient(*open, ToString(query), proc, user))
      CException::Throw(TAV_FAILED, msg::kCanceled);
  });
}

int32_t Srv_EnumQueryMap(tagSRVBINDER* binder, TavQueryMapProc proc, void* user, uint32_t* changeVersion,
                         char* error) {
  return RunForReading(GetInfobase(binder), changeVersion, error, [&](CInfobase&) {
    if (!proc) CException::Throw(TAV_FAILED, msg::kInvalidData);
    const auto open = Get(*binder).shared_from_this();
    // While a query is in progress, its tree takes precedence over that of the binder's current
    // query.
    const retrieval::CQueryTree* tree = open->query ? open->query->GetTree() : open->GetTree();
    if (!tree) return;
    // Collect all nodes before the first callback, because the client may change the query in a callback.
    // This would delete the tree.
    struct Node {
      uint32_t kind, children;
      std::string text;
      uint32_t hits;
    };
    std::vector<Node> nodes;
    tree->Map(open->searchedInfobase,
              [&](uint32_t kind, uint32_t children, const std::string& text, uint32_t hits) {
                nodes.push_back({kind, children, text, hits});
                return true;
              });
    // A query error is passed on as an additional last node of kind 0, without children or hits.
    if (!tree->GetError().empty()) nodes.push_back({0, 0, tree->GetError(), 0});
    // The text pointers are valid only during the callback. If the client stops early by returning
    // 0, the call still succeeds.
    for (const auto& [kind, children, text, hits] : nodes)
      if (!proc(user, kind, children, text.c_str(), hits)) return;
  });
}

int32_t Srv_BeginAsyncQuery(tagSRVBINDER* binder, const char* query, TavQueryProc proc, void* user,
                            uint32_t* changeVersion, char* error) {
  return Srv_BeginAsyncQueryEx(binder, query, 0, proc, user, changeVersion, error);
}

int32_t Srv_BeginAsyncQueryEx(tagSRVBINDER* binder, const char* query, uint32_t flags, TavQueryProc proc,
                              void* user, uint32_t* changeVersion, char* error) {
  const int32_t result = RunForReading(GetInfobase(binder), changeVersion, error, [&](CInfobase& infobase) {
    CBinder& open = Get(*binder);
    if (open.query) CException::Throw(TAV_REFUSED, msg::kRefusedDuringQuery);
    // During the evaluation, other threads can use the engine and change the data that the query reads.
    // Therefore, such queries are allowed only in content sessions, or if the infobase is read-only.
    if (!infobase.GetSession().IsContentSession() && infobase.CanWrite())
      CException::Throw(TAV_FAILED, msg::kCannotStartThread);
    infobase.CheckEditionNotReplaced();
    engine::UpdateIndexForQuery(infobase);
    open.countsPartitions = flags != 0;
    open.query = std::make_unique<CProcessQuery>(open, proc, user, true);
  });
  // Don't end the query here: after a refusal, `binder.query` belongs to an earlier call that is
  // still in progress.
  if (result != TAV_OK) return result;
  const int32_t updated = Srv_UpdateAsyncQuery(binder, query, changeVersion, error);
  // Null is passed for both outputs, so that this cleanup can't overwrite the error of the failed
  // update.
  if (updated != TAV_OK) Srv_EndAsyncQuery(binder, 1, nullptr, nullptr);
  return updated;
}

int32_t Srv_UpdateAsyncQuery(tagSRVBINDER* binder, const char* query, uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(binder), changeVersion, error, [&](CInfobase&) {
    const auto open = Get(*binder).shared_from_this();
    CProcessQuery& running = GetStepwiseQuery(*open);
    // The client's answer is ignored here, unlike in EvaluateWithClient, because Srv_EndAsyncQuery
    // decides whether to apply the results.
    if (running.Update(ToString(query))) running.CallClient(TAV_QUERY_DONE, running.GetHitCount());
  });
}

int32_t Srv_EndAsyncQuery(tagSRVBINDER* binder, int32_t cancel, uint32_t* changeVersion, char* error) {
  return RunForReading(GetInfobase(binder), changeVersion, error, [&](CInfobase&) {
    const auto open = Get(*binder).shared_from_this();
    CProcessQuery& running = GetStepwiseQuery(*open);
    try {
      if (!cancel) running.Apply();
    } catch (const CException& failure) {
      // After TAV_CHANGED the query is kept, so the client can update it and end it again. After
      // other errors it is deleted, and the binder can start a new one.
      if (failure.GetCode() != TAV_CHANGED) open->query = nullptr;
      throw;
    }
    // This deletes the object behind `running`, so nothing may use that reference afterwards.
    open->query = nullptr;
  });
}
