// A format while a page edits it. The record that was given is kept, and the members that the user changes
// are noted: nothing else is ever written, and nothing is read back from the text that shows it.
#pragma once

#include "reader/editing/formats/members.h"

namespace reader {

template <class Format>
struct FormatChange {
  // For a selection: its mask has only the members that the user has given.
  Format format;
  // Those, and the ones that the user has made unspecified.
  uint32_t changedMembers;

  // For a definition.
  void MergeInto(Format* stored) const { CopyMembers(format, changedMembers, stored); }
};

template <class Format>
class FormatEdit {
 public:
  // What `given` lacks differs in a selection, or is unspecified in a definition.
  explicit FormatEdit(const Format& original, bool unspecifiedAllowed = false)
      : original_(original), current_(original), unspecifiedAllowed_(unspecifiedAllowed) {}

  const Format& Original() const { return original_; }
  const Format& Current() const { return current_; }
  bool HasValues(uint32_t members) const { return (current_.mask & members) == members; }
  // Whether a control may stand for "no value".
  bool CanBeUnspecified(uint32_t members) const {
    return unspecifiedAllowed_ || (original_.mask & members) != members;
  }
  bool AllowsUnspecified() const { return unspecifiedAllowed_; }

  // The user has given these; the caller writes their values.
  Format& Modify(uint32_t members) {
    changedMembers_ |= members;
    current_.mask |= members;
    return current_;
  }
  // They are as they were.
  void Revert(uint32_t members) {
    CopyMembers(original_, members, &current_);
    changedMembers_ &= ~members;
  }
  // The user has emptied their control. They become unspecified where that is allowed, else as they were.
  void Clear(uint32_t members) {
    Revert(members);
    if (!unspecifiedAllowed_) return;
    changedMembers_ |= members & original_.mask;
    current_.mask &= ~members;
  }

  bool HasChanges() const { return changedMembers_ != 0; }
  FormatChange<Format> GetChange() const {
    FormatChange<Format> change{current_, changedMembers_};
    change.format.mask &= changedMembers_;
    return change;
  }
  void MarkApplied() {
    original_ = current_;
    changedMembers_ = 0;
  }
  // Somebody else has changed what is stored. The user's changes stay.
  void Rebase(const Format& stored) {
    original_ = stored;
    CopyMembers(stored, ~changedMembers_, &current_);
  }

 private:
  Format original_;
  Format current_;
  uint32_t changedMembers_ = 0;
  bool unspecifiedAllowed_;
};

}  // namespace reader
