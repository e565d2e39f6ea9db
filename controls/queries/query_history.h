// The history of a query dialog. Each time the user accepts the dialog, the texts and check boxes in it are
// added to the history.
#pragma once

#include <string>
#include <vector>

namespace controls {

struct ControlState {
  int id;
  std::string text;  // for a text field
  bool isChecked;    // for a check box or radio button
};
using Snapshot = std::vector<ControlState>;

}  // namespace controls

struct tagQUERYHISTORY {
  std::vector<controls::Snapshot> snapshots;  // the oldest first
};

namespace controls {

// The position of an open dialog in its history. It starts after the newest entry. `history` may be null.
class HistoryCursor {
 public:
  explicit HistoryCursor(tagQUERYHISTORY* history) : history_(history), position_(Count()) {}

  bool HasPrevious() const { return position_ > 0; }
  bool HasNext() const { return position_ + 1 < Count(); }
  // These two functions return the previous or the next entry, or null if there is none.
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
