// What a query dialog held each time it was accepted.
#pragma once

#include <string>
#include <vector>

namespace controls {

struct ControlState {
  int id;
  std::string text;  // of a field
  bool isChecked;    // of a check box or radio button
};
using Snapshot = std::vector<ControlState>;

}  // namespace controls

struct tagQUERYHISTORY {
  std::vector<controls::Snapshot> snapshots;  // the oldest first
};

namespace controls {

// One dialog's place in a history, which may be null. It starts behind the newest entry.
class HistoryCursor {
 public:
  explicit HistoryCursor(tagQUERYHISTORY* history) : history_(history), position_(Count()) {}

  bool HasPrevious() const { return position_ > 0; }
  bool HasNext() const { return position_ + 1 < Count(); }
  // Null at that end.
  const Snapshot* MoveToPrevious() { return HasPrevious() ? &history_->snapshots[--position_] : nullptr; }
  const Snapshot* Next() { return HasNext() ? &history_->snapshots[++position_] : nullptr; }

  void Append(Snapshot snapshot) {
    if (history_) history_->snapshots.push_back(std::move(snapshot));
  }

 private:
  size_t Count() const { return history_ ? history_->snapshots.size() : 0; }

  tagQUERYHISTORY* history_;
  size_t position_;
};

}  // namespace controls
