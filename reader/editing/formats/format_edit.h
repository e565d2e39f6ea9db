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
  uint32_t members;

  // For a definition.
  void MergeInto(Format* stored) const { CopyMembers(format, members, stored); }
};

template <class Format>
class FormatEdit {
 public:
  // What `given` lacks differs in a selection, or is unspecified in a definition.
  explicit FormatEdit(const Format& given, bool unspecifiedAllowed = false)
      : kept_(given), now_(given), unspecifiedAllowed_(unspecifiedAllowed) {}

  const Format& Kept() const { return kept_; }
  const Format& Now() const { return now_; }
  bool Gives(uint32_t members) const { return (now_.mask & members) == members; }
  // Whether a control may stand for "no value".
  bool MayLack(uint32_t members) const { return unspecifiedAllowed_ || (kept_.mask & members) != members; }
  bool AllowsUnspecified() const { return unspecifiedAllowed_; }

  // The user has given these; the caller writes their values.
  Format& Give(uint32_t members) {
    changed_ |= members;
    now_.mask |= members;
    return now_;
  }
  // They are as they were.
  void Revert(uint32_t members) {
    CopyMembers(kept_, members, &now_);
    changed_ &= ~members;
  }
  // The user has emptied their control. They become unspecified where that is allowed, else as they were.
  void Withdraw(uint32_t members) {
    Revert(members);
    if (!unspecifiedAllowed_) return;
    changed_ |= members & kept_.mask;
    now_.mask &= ~members;
  }

  bool HasChanges() const { return changed_ != 0; }
  FormatChange<Format> Change() const {
    FormatChange<Format> change{now_, changed_};
    change.format.mask &= changed_;
    return change;
  }
  void Applied() {
    kept_ = now_;
    changed_ = 0;
  }
  // Somebody else has changed what is stored. The user's changes stay.
  void Rebase(const Format& stored) {
    kept_ = stored;
    CopyMembers(stored, ~changed_, &now_);
  }

 private:
  Format kept_;
  Format now_;
  uint32_t changed_ = 0;
  bool unspecifiedAllowed_;
};

}  // namespace reader
