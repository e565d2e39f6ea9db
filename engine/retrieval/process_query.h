// A query whose client is regularly asked whether to continue. The client can also try several query texts
// before it applies one of them to the binder.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/retrieval/binder.h"

namespace retrieval {

class CProcessQuery final : public QueryProgress {
 public:
  // If `canReleaseLock` is set, other threads can use the engine during the evaluation. If they repeatedly
  // change the data that the query reads, they have to wait until the query is finished.
  CProcessQuery(CBinder& binder, TavQueryProc proc, void* user, bool canReleaseLock);
  ~CProcessQuery() override;

  // Reports whether an object of this class exists anywhere in the process.
  static bool IsAnyQueryRunning();

  bool CanReleaseLock() const { return canReleaseLock_; }
  // Reports whether the query is being evaluated or applied. During that time, it can't be changed or ended.
  bool IsBusy() const { return isBusy_; }
  // Evaluates a new text of the query, unless it means the same as the last one. Returns false if the client
  // has canceled the query.
  bool Update(const std::string& queryText);
  const CQueryTree* GetTree() const { return tree_.get(); }
  uint32_t GetHitCount() const { return tree_->GetHitCount(); }
  int32_t CallClient(uint32_t eventCode, uintptr_t value = 0) const {
    return proc_ ? proc_(user_, eventCode, value) : 0;
  }

  // Calls `evaluate` for the query that the binder already has. As with `Update`, the client is informed of
  // the progress and can cancel it.
  QueryResult RunWithProgress(const std::function<QueryResult(QueryProgress*)>& evaluate);
  // Call this if the client doesn't apply the results of the last text. Returns these results, which the
  // binder may reuse later.
  TriedQuery TakeResult();

  // Applies the results of the last text to the binder. Returns false if the client has canceled the query.
  // After a successful call, this function must not be called again. If it has thrown an exception, the call
  // can be repeated.
  bool Apply();

 private:
  bool TryUpdateQuery(const std::string& queryText);
  void TimeSlice() override;
  void Results() override;
  void ReportProgress(uint32_t progressCode);
  bool IsResultCurrent() const { return result_.hits && revision_ == binder_.searchedInfobase.GetRevision(); }
  bool Evaluate();
  bool ReportPartitionChange();

  CBinder& binder_;
  const TavQueryProc proc_;
  void* const user_;
  const bool canReleaseLock_;
  bool isBusy_ = false;
  bool isCanceled_ = false;
  uint32_t attempts_ = 0;  // number of evaluations since the last one that was completed

  std::string text_;
  std::unique_ptr<CQueryTree> tree_;
  SetPtr universe_;
  QueryResult result_;
  uint64_t revision_ = 0;  // revision of the infobase when the evaluation began
  STAVID partition_{};     // level that was last reported to the client
};

// Creates `binder.query` for a query that is evaluated within a single call, and deletes it afterwards.
class WatchedQuery {
 public:
  WatchedQuery(CBinder& binder, TavQueryProc proc, void* user) : binder_(binder) {
    binder.query = std::make_unique<CProcessQuery>(binder, proc, user, false);
  }
  ~WatchedQuery() { binder_.query = nullptr; }
  WatchedQuery(const WatchedQuery&) = delete;
  WatchedQuery& operator=(const WatchedQuery&) = delete;

 private:
  CBinder& binder_;
};

// Regularly asks the client whether to continue while a binder's pages are being built. If the client changes
// the pages or the infobase in the meantime, they are built again.
class PageWork final : public storage::ShareTime {
 public:
  PageWork(CBinder& binder, TavQueryProc proc, void* user);

 private:
  void TimeSlice() override;

  CBinder& binder_;
  const TavQueryProc proc_;
  void* const user_;
};

}  // namespace retrieval
