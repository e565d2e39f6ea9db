// Searching while the user types. The engine has no thread of its own, and while one query runs it refuses
// every other: so a search is one call, in which the window's events are handled, and which is given up when
// they make it useless. No call is open while the user thinks, and the binder keeps its query until one is
// taken.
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
    uint32_t hits = 0;     // none for a faulty query
    tagTAVID partition{};  // the level whose sections are counted in place of records
    std::string fault;
  };

  class Owner {
   public:
    virtual tagTAVBINDER* SearchedBinder() = 0;
    virtual std::string ServerText() = 0;
    // Call `Run` after so long, in place of any time asked for before.
    virtual void RunLater(std::chrono::milliseconds delay) = 0;
    // Every 20 ms of a search. It may call any function here; and when the search is over, `OnStopped`
    // follows.
    virtual void HandleEvents() = 0;
    virtual void OnStopped() = 0;
    // The binder's map is that of this query for as long as this lasts.
    virtual void OnFound(const SearchResult& result) = 0;

   protected:
    ~Owner() = default;
  };

  // `options` are those of Tav_ChangeQueryExA.
  LiveSearch(Owner& owner, uint32_t options) : owner_(owner), options_(options) {}

  // What is found no longer holds, and nothing waits for it any more.
  void OnQueryChanged();
  // Searches unless the newest text has its answer. A failure of the engine is thrown, here and below.
  void Run();

  // These two act at once when they can, else when the running call has returned. The wish to stop
  // outweighs the other.
  void CallWhenFound(std::function<void(const SearchResult&)> callback);
  void CallWhenStopped(std::function<void()> callback);

  // Makes the newest text the binder's query. False when it has changed meanwhile, or the search was stopped.
  bool CommitQuery();

  bool HasResult() const { return result_.has_value(); }

 private:
  enum class Purpose { kPreviewing, kCommitting };

  bool Search(Purpose purpose);
  int32_t Progress(uint32_t code, uintptr_t value);
  void StoreResult(uint32_t hits);
  void ContinueAfterSearch();

  Owner& owner_;
  const uint32_t options_;
  std::optional<SearchResult> result_;
  std::function<void(const SearchResult&)> whenFound_;
  std::function<void()> whenStopped_;

  // Of the running call.
  bool isRunning_ = false, isOutdated_ = false, isAnswered_ = false, hasHandledEvents_ = false;
  Purpose purpose_ = Purpose::kPreviewing;
  tagTAVID partition_{};
  std::chrono::steady_clock::time_point eventsDue_;
  std::exception_ptr failure_;
};

}  // namespace controls
