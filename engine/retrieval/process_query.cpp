/*
 * Runs queries and page building under the control of a client callback, which may cancel the work
 * or change the data it reads. An evaluation remembers the infobase's revision, and its result
 * counts only as long as this revision is current. After each progress call, the state is checked
 * again, and an exception ends work that was canceled or has become outdated. `Update` prepares a
 * result, which then goes either to the binder through `Apply` or back to the caller through
 * `TakeResult`.
 */
#include "engine/retrieval/process_query.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "common/exception.h"
#include "engine/model/global_engine_lock.h"
#include "engine/model/session.h"

namespace retrieval {
namespace {

constexpr uint32_t kPagesInSlice = 2;
constexpr uint32_t kMaxAttemptsWithoutLock = 3;
constexpr int32_t kCancel = -1;  // returned by a client that wants to cancel

uint32_t queryCount = 0;  // number of CProcessQuery objects; protected by the server lock

// Restores the earlier value instead of clearing the flag, because uses are nested: when
// `Evaluate` returns to `Apply`, the query must still be busy. This also works if an exception is
// thrown.
class Busy {
 public:
  explicit Busy(bool& flag) : flag_(flag), before_(std::exchange(flag, true)) {}
  ~Busy() { flag_ = before_; }
  Busy(const Busy&) = delete;
  Busy& operator=(const Busy&) = delete;

 private:
  bool& flag_;
  const bool before_;
};

bool IsOpen(const CBinder& binder) {
  if (binder.infobase.IsClosed()) return false;
  const auto& open = binder.infobase.Get<OpenBinders>().binders;
  return std::ranges::find(open, &binder, &std::shared_ptr<CBinder>::get) != open.end();
}

// Must be called after the client's callback, which may have changed or closed the infobase. In that case,
// throws an exception that cancels or restarts the work before it uses outdated data.
void CheckIsCurrent(const CBinder& binder, uint64_t revision) {
  if (!IsOpen(binder)) ThrowCanceled();
  if (revision != binder.searchedInfobase.GetRevision())
    throw common::CException(TAV_CHANGED, "The query has to begin again.");
}

}  // namespace

CProcessQuery::CProcessQuery(CBinder& binder, TavQueryProc proc, void* user, bool canReleaseLock)
    : QueryProgress(kPagesInSlice),
      binder_(binder),
      proc_(proc),
      user_(user),
      canReleaseLock_(canReleaseLock) {
  ++queryCount;
}
CProcessQuery::~CProcessQuery() {
  --queryCount;
}
bool CProcessQuery::IsAnyQueryRunning() {
  return queryCount != 0;
}

bool CProcessQuery::Update(const std::string& queryText) {
  isCanceled_ = !TryUpdateQuery(queryText);
  return !isCanceled_;
}

bool CProcessQuery::TryUpdateQuery(const std::string& queryText) {
  std::unique_ptr<CQueryTree> tree = CreateQueryTree(binder_.searchedInfobase, queryText);
  text_ = queryText;
  const bool isSame = tree_ && tree_->IsLimitedToSelectedBranches() == tree->IsLimitedToSelectedBranches() &&
                      tree_->Compare(*tree);
  const bool isPartitionSame = isSame && tree_->GetPartitionId() == tree->GetPartitionId();
  // The old tree and result are kept if the new text means the same. Only its error message may
  // differ, and the client is told about that.
  if (isPartitionSame && IsResultCurrent()) {
    if (tree_->GetError() != tree->GetError()) {
      tree_->SetError(tree->GetError());
      CallClient(TAV_QUERY_PARTIAL);
    }
    return ReportPartitionChange();
  }
  if (isSame && !isPartitionSame && CallClient(TAV_QUERY_PARTITION) == kCancel) return false;
  // Sets found in all branches don't fit a query limited to the selected ones, or the reverse.
  // They have to be transferred before the old tree is replaced.
  if (tree_ && tree_->IsLimitedToSelectedBranches() == tree->IsLimitedToSelectedBranches())
    tree->TransferSets(*tree_);
  tree_ = std::move(tree);
  return Evaluate() && ReportPartitionChange();
}

bool CProcessQuery::Evaluate() {
  const Busy busy(isBusy_);
  // Stays increased if an exception ends the evaluation. After three such attempts, the fourth
  // keeps the lock during callbacks, so that other threads can't interrupt it again.
  ++attempts_;
  result_ = {};
  universe_ = binder_.GetUniverse(tree_->IsLimitedToSelectedBranches());
  revision_ = binder_.searchedInfobase.GetRevision();
  result_ = binder_.Evaluate(*tree_, universe_, this);
  attempts_ = 0;
  if (result_.isCanceled) result_ = {};
  return result_.hits != nullptr;
}

QueryResult CProcessQuery::RunWithProgress(const std::function<QueryResult(QueryProgress*)>& evaluate) {
  const Busy busy(isBusy_);
  // `ReportProgress` compares with this revision, so an older value would end the work at the
  // first callback.
  revision_ = binder_.searchedInfobase.GetRevision();
  return evaluate(this);
}

TriedQuery CProcessQuery::TakeResult() {
  if (!IsResultCurrent()) return {};
  tree_->RememberFoundRecords();
  return {std::move(tree_), std::move(universe_), std::move(result_), revision_, binder_.countsPartitions};
}

bool CProcessQuery::ReportPartitionChange() {
  if (partition_ == tree_->GetPartitionId()) return true;
  // Stored before the call because the client gets the address of this member.
  partition_ = tree_->GetPartitionId();
  return CallClient(TAV_QUERY_PARTITION, reinterpret_cast<uintptr_t>(&partition_)) != kCancel;
}

bool CProcessQuery::Apply() {
  const Busy busy(isBusy_);
  // The infobase may have changed since `Update`, so an outdated result is evaluated again before
  // it is applied.
  if (!isCanceled_ && !IsResultCurrent()) isCanceled_ = !Evaluate();
  if (isCanceled_) return false;
  binder_.SetQueryChange(text_, result_, std::move(tree_));
  return true;
}

void CProcessQuery::TimeSlice() {
  ReportProgress(TAV_QUERY_WORKING);
}
void CProcessQuery::Results() {
  ReportProgress(TAV_QUERY_PARTIAL);
}

void CProcessQuery::ReportProgress(uint32_t progressCode) {
  // Don't call `TimeSlice` while the client's callback runs, and while other threads use the engine.
  const TimeShared off(binder_.searchedInfobase, nullptr);
  int32_t answer;
  if (canReleaseLock_ && attempts_ <= kMaxAttemptsWithoutLock) {
    engine::ServerUnlock unlocked;
    if (!binder_.infobase.GetSession().IsContentSession()) std::this_thread::yield();
    answer = CallClient(progressCode);
    if (answer != kCancel) unlocked.Seize();
  } else {
    answer = CallClient(progressCode);
  }
  if (answer == kCancel) ThrowCanceled();
  CheckIsCurrent(binder_, revision_);
}

PageWork::PageWork(CBinder& binder, TavQueryProc proc, void* user)
    : ShareTime(kPagesInSlice), binder_(binder), proc_(proc), user_(user) {}

void PageWork::TimeSlice() {
  const TimeShared off(binder_.searchedInfobase, nullptr);
  const uint64_t revision = binder_.searchedInfobase.GetRevision();
  // The revision doesn't cover everything a callback can change, so changes to the binder are
  // counted separately. They are compared only after `CheckIsCurrent` has found that the binder is
  // still open.
  const uint32_t changes = binder_.GetChangeCount();
  if (proc_(user_, TAV_QUERY_WORKING, 0) == kCancel) ThrowCanceled();
  CheckIsCurrent(binder_, revision);
  if (changes != binder_.GetChangeCount())
    throw common::CException(TAV_CHANGED, "The page has to be built again.");
}

}  // namespace retrieval
