// A query that its client watches: it is asked now and then whether to go on, and can try one text after the
// other before the binder takes one over.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/retrieval/binder.h"

namespace retrieval {

class CProcessQuery final : public QueryProgress {
 public:
  // `lendsLock`: others may use the engine while this is evaluated. When they keep changing what it reads, it
  // no longer lets them.
  CProcessQuery(CBinder& binder, TavQueryProc proc, void* user, bool canReleaseLock);
  ~CProcessQuery() override;

  static bool IsAnyRunning();  // from construction to destruction, in the whole process

  bool CanReleaseLock() const { return canReleaseLock_; }
  // While it evaluates, or its result is taken over, it can be neither changed nor ended.
  bool IsBusy() const { return isBusy_; }
  // Evaluates the text, unless it asks for the same as the last one. Returns false when the client cancels.
  bool Update(const std::string& text);
  const CQueryTree* GetTree() const { return tree_.get(); }
  uint32_t GetHitCount() const { return tree_->GetHitCount(); }
  int32_t AskClient(uint32_t code, uintptr_t value = 0) const {
    return proc_ ? proc_(user_, code, value) : 0;
  }

  // Runs `ask` for the binder's query. The client hears of it and can cancel it, as with `Update`.
  QueryResult RunWatched(const std::function<QueryResult(QueryProgress*)>& evaluate);
  // What the last text has found, when the client didn't want more than that.
  TriedQuery TakeResult();

  // Gives the result of the last text to the binder, unless the client has cancelled. Once, but again after a
  // failure.
  bool Apply();

 private:
  bool TryUpdate(const std::string& text);
  void TimeSlice() override;
  void Results() override;
  void ReportProgress(uint32_t code);
  bool IsCurrent() const { return result_.hits && revision_ == binder_.searchedInfobase.GetRevision(); }
  bool Evaluate();
  bool ReportPartition();

  CBinder& binder_;
  const TavQueryProc proc_;
  void* const user_;
  const bool canReleaseLock_;
  bool isBusy_ = false;
  bool isCanceled_ = false;
  uint32_t attempts_ = 0;  // since the last one that came to its end

  std::string text_;
  std::unique_ptr<CQueryTree> tree_;
  SetPtr universe_;
  QueryResult result_;
  uint64_t revision_ = 0;  // of the infobase, when the evaluation began
  STAVID partition_{};     // as the client knows it
};

// Gives the binder a query that is evaluated within a single call.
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

// Asks the client, while a binder's pages are built, whether to go on. When it changes them meanwhile, or the
// infobase, they are built again.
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
