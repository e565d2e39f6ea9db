// Keeps track of a format while the user edits it on a page, and of the members that the user has changed.
// Only these members are written later. Their values come from the controls of the page, never from the
// sample text that displays the format.
#pragma once

#include "reader/editing/formats/members.h"

namespace reader {

template <class Format>
struct FormatChange {
  // The new values. To change selected text, apply this format directly: its mask only contains members to
  // which the user has given a value.
  Format format;
  // All members that the user has changed. These also include members that the user has cleared, so that they
  // are now unspecified.
  uint32_t changedMembers;

  // Writes the changes to the stored format of a style, highlighter or field.
  void MergeInto(Format* stored) const { CopyMembers(format, changedMembers, stored); }
};

template <class Format>
class FormatEdit {
 public:
  // If the mask of `original` lacks a member, the selected text contains different values or, in a style, the
  // member is unspecified. `unspecifiedAllowed` is true if the user may clear members.
  explicit FormatEdit(const Format& original, bool unspecifiedAllowed = false)
      : original_(original), current_(original), unspecifiedAllowed_(unspecifiedAllowed) {}

  const Format& Original() const { return original_; }
  const Format& Current() const { return current_; }
  bool HasValues(uint32_t members) const { return (current_.mask & members) == members; }
  // Reports whether the control for these members must offer a state without a value, such as the third state
  // of a check box.
  bool CanBeUnspecified(uint32_t members) const {
    return unspecifiedAllowed_ || (original_.mask & members) != members;
  }
  bool AllowsUnspecified() const { return unspecifiedAllowed_; }

  // Marks these members as changed by the user. The caller then writes their new values to the returned
  // format.
  Format& Modify(uint32_t members) {
    changedMembers_ |= members;
    current_.mask |= members;
    return current_;
  }
  // Restores the original values of these members.
  void Revert(uint32_t members) {
    CopyMembers(original_, members, &current_);
    changedMembers_ &= ~members;
  }
  // Call this when the user has cleared the control for these members. They become unspecified if this is
  // allowed. Otherwise, they get their original values back.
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
  // Call this if the stored format has been changed by somebody else. Only the members that the user hasn't
  // changed are updated.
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
