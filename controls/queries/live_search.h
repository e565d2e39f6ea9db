// Searches while the user is typing. The engine has no thread of its own, and rejects other queries while one
// is running. Each search is therefore a single call that also handles the events of the window, and is
// canceled as soon as an event makes its result useless. Between searches, other code can use the engine. The
// binder keeps its previous query until `CommitQuery` is called.
#pragma once

#include <chrono>
#include <exception>
#include <functional>
#include <optional>
#include <string>

#include "manager/tav.h"

namespace controls {

class LiveSearch {
 public:
  struct SearchResult {
    uint32_t hits = 0;     // 0 if the query contains an error
    tagTAVID partition{};  // if set, `hits` counts the sections of this level instead of records
    std::string fault;
  };

  class Owner {
   public:
    virtual tagTAVBINDER* SearchedBinder() = 0;
    virtual std::string ServerText() = 0;
    // Must call `Run` after this delay. A new request replaces an earlier one that is still waiting.
    virtual void ScheduleSearch(std::chrono::milliseconds delay) = 0;
    // Called every 20 ms during a search to handle the events of the window. It may call any function of this
    // class. `OnSearchStopped` is called when the search is over.
    virtual void ProcessWindowEvents() = 0;
    virtual void OnSearchStopped() = 0;
    // Called when a search has finished. The binder's query map belongs to this search only until this
    // function returns.
    virtual void OnSearchFinished(const SearchResult& result) = 0;

   protected:
    ~Owner() = default;
  };

  // `options` is passed to Tav_ChangeQueryExA.
  LiveSearch(Owner& owner, uint32_t options) : owner_(owner), options_(options) {}

  // Call this when the text has changed. Discards the result and the callback that is waiting for it, and
  // searches again after a short pause.
  void OnQueryChanged();
  // Searches, unless there already is a result for the current text. This function and the following ones
  // throw if the engine fails.
  void Run();

  // `CallWhenFound` calls the callback as soon as there is a result, and `CallWhenStopped` as soon as no
  // search is running. This can happen immediately. `CallWhenStopped` cancels a running search, and takes
  // precedence over `CallWhenFound`.
  void CallWhenFound(std::function<void(const SearchResult&)> callback);
  void CallWhenStopped(std::function<void()> callback);

  // Runs the current text as the binder's new query. Returns false if the text changes during this search, or
  // if the search is canceled.
  bool CommitQuery();

  bool HasResult() const { return result_.has_value(); }

 private:
  enum class Purpose { kPreviewing, kCommitting };

  bool Search(Purpose purpose);
  int32_t OnSearchProgress(uint32_t code, uintptr_t value);
  void StoreResult(uint32_t hits);
  void ContinueAfterSearch();

  Owner& owner_;
  const uint32_t options_;
  std::optional<SearchResult> result_;
  std::function<void(const SearchResult&)> whenFound_;
  std::function<void()> whenStopped_;

  // State of the current search
  bool isRunning_ = false, isOutdated_ = false, isAnswered_ = false, hasHandledEvents_ = false;
  Purpose purpose_ = Purpose::kPreviewing;
  tagTAVID partition_{};
  std::chrono::steady_clock::time_point eventsDue_;
  std::exception_ptr failure_;
};

}  // namespace controls
