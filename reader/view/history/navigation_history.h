// The positions that were shown in a view: its history, and the list for Go Back and Go Forward. These
// classes don't use windows. Each entry contains functions that show its position again. Such a function may
// add further entries to the same list, which can remove its own entry. The entry is then freed after the
// function has returned.
#pragma once

#include <cstddef>
#include <deque>
#include <memory>

#include "uikit/extension/kx.h"

namespace reader {

constexpr size_t kMaxTrailLength = 100;

class History {
 public:
  using Entry = std::shared_ptr<tagKXHISTORYNODEA>;

  // Takes ownership of the node.
  void Add(tagKXHISTORYNODEA* node);
  // Starts with the oldest entry.
  const std::deque<Entry>& GetEntries() const { return entries_; }
  // Calls the function of this entry, which shows its position again, and returns the result. The entry
  // becomes the newest one, even if the function fails.
  int32_t GoToEntry(Entry entry);

 private:
  std::deque<Entry> entries_;
};

class BackForwardList {
 public:
  static constexpr int32_t kMoved = 0, kNoEntry = 1;

  // Adds an entry at the current position, and removes all entries that Go Forward could have reached. Takes
  // ownership of the node.
  void Add(tagKXBACKTRACKNODE* node);
  bool CanGoBack() const { return Previous() != nullptr; }
  bool CanGoForward() const { return Next() != nullptr; }
  // These functions return kMoved, kNoEntry, or another value from the entry's callback function. The current
  // position changes only if the result is kMoved.
  int32_t GoBack();
  int32_t GoForward();

 private:
  using Entry = std::shared_ptr<tagKXBACKTRACKNODE>;

  Entry Previous() const;
  Entry Next() const;
  void MoveTo(const Entry& entry, size_t newPosition);

  std::deque<Entry> entries_;
  size_t position_ = 0;  // Go Forward can reach the entries from this index on
};

struct NavigationHistory {
  History history;
  BackForwardList backTrack;
};

}  // namespace reader
