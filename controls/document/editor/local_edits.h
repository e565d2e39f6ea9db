// At which version this window has left each record that it has changed. One with another version by now has
// been overtaken by others.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>

#include "controls/document/text/record.h"

namespace document {

class LocalEdits {
 public:
  // Edits have rising numbers, by which the steps of Undo name them.
  void BeginEdit() { ++number_; }
  uint64_t EditNumber() const { return number_; }
  void Note(const Record& record);
  // The same for a record that has been written just now.
  void AddWrittenEdit(const Record& record);
  // This window has destroyed it.
  void RemoveEdits(const tagTAVID& id);
  // Nothing when this window has not changed the record.
  std::optional<uint32_t> VersionOf(const tagTAVID& id) const;
  // All but what the next save gives another version.
  void ForgetSavedEdits();

  void BeginCommand();
  // Leaves all as it was when the running command began.
  void RevertCommand();

  // Call this for a locked record before changing it: its new version would hide that others have changed it.
  void TrackOutdatedEdit(const Record& record);
  // The greatest number that was noted so; or 0.
  uint64_t LastTrackedOutdatedEdit() const { return lastOutdatedEdit_; }
  using VersionLookup = std::function<std::optional<uint32_t>(const tagTAVID& id)>;
  // Call this right after a save. It has given one version to all that was written: a new one, when others
  // have saved meanwhile. Where `versionNow` has nothing, the former ones stay.
  void UpdateAfterSave(const VersionLookup& findVersion);
  // The greatest number of a record that others have changed or deleted since this window did; or 0.
  uint64_t FindLastOutdatedEdit(const VersionLookup& findVersion);

 private:
  struct Edited {
    uint32_t version;
    uint32_t command;
    uint64_t number;
    bool isUnsaved;  // written since the last save
  };
  using Edits = std::map<tagTAVID, Edited>;
  void KeepPreviousEdit(Edits::const_iterator edited);

  Edits edited_;
  Edits previousEdits_;             // those of older commands that the last one has replaced
  std::set<tagTAVID> forgettable_;  // has all that are saved, and may have others
  uint32_t command_ = 0;
  uint64_t number_ = 1;
  uint64_t lastOutdatedEdit_ = 0;  // the last edit of this window that others had overtaken when it was noted
};

}  // namespace document
