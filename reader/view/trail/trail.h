// The places that a view has been at: its history and its back-track list. They know no windows. An entry's
// procedure may add entries to the list that it is in, and so drop itself; it is freed when it has returned.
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

  // The list owns it from now on.
  void Add(tagKXHISTORYNODEA* node);
  // The oldest first.
  const std::deque<Entry>& Entries() const { return entries_; }
  // Goes there again and makes it the newest, whatever its procedure answers; which is the answer.
  int32_t GoToEntry(Entry entry);

 private:
  std::deque<Entry> entries_;
};

class BackTrack {
 public:
  static constexpr int32_t kMoved = 0, kNoEntry = 1;

  // In place of all that could be redone. The list owns it from now on.
  void Add(tagKXBACKTRACKNODE* node);
  bool CanGoBack() const { return Previous() != nullptr; }
  bool CanGoForward() const { return Next() != nullptr; }
  // Any other answer than these two is that of the entry's procedure, and the position stays.
  int32_t GoBack();
  int32_t GoForward();

 private:
  using Entry = std::shared_ptr<tagKXBACKTRACKNODE>;

  Entry Previous() const;
  Entry Next() const;
  void MoveTo(const Entry& entry, size_t newPosition);

  std::deque<Entry> entries_;
  size_t position_ = 0;  // the entries from here on can be redone
};

struct ViewTrail {
  History history;
  BackTrack backTrack;
};

}  // namespace reader
