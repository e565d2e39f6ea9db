// Keeps track of a format while the user edits it on a dialog page, and of the members that the user has
// changed. Only these members are written later. Their values come from the controls on the page, never from
// the sample text that displays the format.
#pragma once

#include "reader/editing/formats/format_structs.h"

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
  void ApplyTo(Format* storedFormat) const { CopyMembers(format, changedMembers, storedFormat); }
};

template <class Format>
class FormatChangeTracker {
 public:
  // `original` is the format before editing. Its mask lacks a member if the selected text has several values
  // for it, or if a style doesn't specify it. `unspecifiedAllowed` is true if the user may clear members.
  explicit FormatChangeTracker(const Format& original, bool unspecifiedAllowed = false)
      : original_(original), current_(original), unspecifiedAllowed_(unspecifiedAllowed) {}

  const Format& Original() const { return original_; }
  const Format& Current() const { return current_; }
  bool HasValues(uint32_t memberMask) const { return (current_.mask & memberMask) == memberMask; }
  // Reports whether the control for these members must offer a state without a value, such as the third state
  // of a check box.
  bool CanBeUnspecified(uint32_t memberMask) const {
    return unspecifiedAllowed_ || (original_.mask & memberMask) != memberMask;
  }
  bool AllowsUnspecifiedMembers() const { return unspecifiedAllowed_; }

  // Marks these members as changed by the user. The caller then writes their new values to the returned
  // format.
  Format& ModifyMembers(uint32_t memberMask) {
    changedMembers_ |= memberMask;
    current_.mask |= memberMask;
    return current_;
  }
  // Restores the original values of these members.
  void RevertMembers(uint32_t memberMask) {
    CopyMembers(original_, memberMask, &current_);
    changedMembers_ &= ~memberMask;
  }
  // Call this when the user has cleared the control for these members. They become unspecified if this is
  // allowed. Otherwise, they get their original values back.
  void Clear(uint32_t memberMask) {
    RevertMembers(memberMask);
    if (!unspecifiedAllowed_) return;
    changedMembers_ |= memberMask & original_.mask;
    current_.mask &= ~memberMask;
  }

  bool HasChanges() const { return changedMembers_ != 0; }
  FormatChange<Format> GetChange() const {
    FormatChange<Format> change{current_, changedMembers_};
    change.format.mask &= changedMembers_;
    return change;
  }
  void MarkChangesApplied() {
    original_ = current_;
    changedMembers_ = 0;
  }
  // Call this if the stored format has been changed by somebody else. Only the members that the user hasn't
  // changed are updated.
  void UpdateOriginalFormat(const Format& storedFormat) {
    original_ = storedFormat;
    CopyMembers(storedFormat, ~changedMembers_, &current_);
  }

 private:
  Format original_;
  Format current_;
  uint32_t changedMembers_ = 0;
  bool unspecifiedAllowed_;
};

}  // namespace reader
