#include "controls/queries/live_search.h"

#include <utility>

#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/queries/query_tree_diagram.h"

namespace controls {
namespace {

using std::chrono::steady_clock;

constexpr std::chrono::milliseconds kTypingPause{150}, kEventInterval{20};
constexpr int32_t kContinue = 0, kAccept = 0, kCancel = -1;

}  // namespace

void LiveSearch::OnQueryChanged() {
  result_.reset();
  whenFound_ = nullptr;
  isOutdated_ = true;
  owner_.ScheduleSearch(kTypingPause);
}

void LiveSearch::Run() {
  if (isRunning_) return;
  if (!result_) Search(Purpose::kPreviewing);
  ContinueAfterSearch();
}

void LiveSearch::CallWhenFound(std::function<void(const SearchResult&)> callback) {
  if (whenStopped_) return;
  whenFound_ = std::move(callback);
  Run();
}

void LiveSearch::CallWhenStopped(std::function<void()> callback) {
  whenFound_ = nullptr;
  whenStopped_ = std::move(callback);
  isOutdated_ = true;
  if (!isRunning_) ContinueAfterSearch();
}

bool LiveSearch::CommitQuery() {
  const bool isCommitted = Search(Purpose::kCommitting);
  if (!isCommitted) ContinueAfterSearch();
  whenFound_ = nullptr;
  return isCommitted;
}

// Calls the callbacks that had to wait for the end of a search. If there is no result yet, the next search is
// scheduled.
void LiveSearch::ContinueAfterSearch() {
  if (!result_) owner_.ScheduleSearch(whenFound_ ? std::chrono::milliseconds(0) : kTypingPause);
  if (whenStopped_) return std::exchange(whenStopped_, nullptr)();
  if (result_ && whenFound_) std::exchange(whenFound_, nullptr)(SearchResult(*result_));
}

bool LiveSearch::Search(Purpose purpose) {
  const std::string text = owner_.ServerText();
  purpose_ = purpose;
  partition_ = {};
  isOutdated_ = isAnswered_ = hasHandledEvents_ = false;
  eventsDue_ = steady_clock::now() + kEventInterval;
  const auto progress = [](void* user, uint32_t code, uintptr_t value) {
    LiveSearch& self = *static_cast<LiveSearch*>(user);
    try {
      return self.OnSearchProgress(code, value);
    } catch (...) {
      self.failure_ = std::current_exception();
      return kCancel;
    }
  };

  isRunning_ = true;
  const int32_t result = Tav_ChangeQueryExA(owner_.SearchedBinder(), text.c_str(), options_, progress, this);
  isRunning_ = false;
  if (hasHandledEvents_) owner_.OnSearchStopped();
  if (failure_) std::rethrow_exception(std::exchange(failure_, nullptr));
  // If our callback cancels a search, the engine returns the same code as after a failure. The code is
  // therefore only checked if the search wasn't canceled.
  if (!isOutdated_ && !(isAnswered_ && purpose == Purpose::kPreviewing)) Check(result);
  return result == TAV_OK;
}

int32_t LiveSearch::OnSearchProgress(uint32_t code, uintptr_t value) {
  if (isOutdated_) return kCancel;
  if (code == TAV_QUERY_DONE) {
    isAnswered_ = true;
    if (purpose_ == Purpose::kCommitting) return kAccept;
    StoreResult(static_cast<uint32_t>(value));
    return kCancel;
  }
  if (code == TAV_QUERY_PARTITION)
    partition_ = value ? *reinterpret_cast<const tagTAVID*>(value) : tagTAVID{};
  if (steady_clock::now() >= eventsDue_) {
    hasHandledEvents_ = true;
    owner_.ProcessWindowEvents();
    eventsDue_ = steady_clock::now() + kEventInterval;
  }
  return isOutdated_ ? kCancel : kContinue;
}

void LiveSearch::StoreResult(uint32_t hits) {
  SearchResult found{hits, partition_};
  if (const std::string fault = FindQueryFault(owner_.SearchedBinder()); !fault.empty())
    found = {0, partition_, fault};
  owner_.OnSearchFinished(found);
  result_ = std::move(found);
}

}  // namespace controls
