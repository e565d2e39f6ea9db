// Stores the version that each record had after this window last changed it. If a record has another version
// now, another user has changed it since.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>

#include "controls/document/text/formatted_record_text.h"

namespace document {

class RecordVersionTracker {
 public:
  // Begins a new edit. Edits are numbered in ascending order, and each undo step stores the number of its
  // last edit.
  void BeginEdit() { ++number_; }
  uint64_t EditNumber() const { return number_; }
  // Call this when this window has changed the record in memory.
  void Note(const Record& record);
  // Call this when this window has written the changed record to the infobase.
  void AddWrittenEdit(const Record& record);
  // Call this when this window has deleted the record.
  void RemoveEdits(const tagTAVID& id);
  // Returns the version that the record had after this window last changed it. Returns nothing if this window
  // hasn't changed it.
  std::optional<uint32_t> GetVersionAfterEdit(const tagTAVID& id) const;
  // Forgets all edits, except those in records that have been written, but not saved yet. `UpdateAfterSave`
  // still needs these, because the next save gives the records a new version.
  void ForgetSavedEdits();

  void BeginCommand();
  // Restores the state from before the running command. Call this if the command has failed.
  void RevertCommand();

  // Call this for a locked record before changing it. If another user has changed the record since this
  // window last edited it, this function remembers the number of this window's edit. Afterward, the other
  // user's change can't be detected anymore, because the new edit replaces the version that is stored for the
  // record.
  void TrackOutdatedEdit(const Record& record);
  // Call this when another window has written the record. Until the next save, its version doesn't show that.
  void MarkEditOutdated(const tagTAVID& id);
  // Returns the highest edit number that the two functions above have remembered, or 0.
  uint64_t LastTrackedOutdatedEdit() const { return lastOutdatedEdit_; }
  using VersionLookup = std::function<std::optional<uint32_t>(const tagTAVID& id)>;
  // Call this right after a save. The save gives all written records the same version. If other users have
  // saved since the records were written, this is a new version. If `findVersion` returns nothing, the old
  // versions are kept.
  void UpdateAfterSave(const VersionLookup& findVersion);
  // Finds this window's edits in records that another user has changed or deleted since. Returns the highest
  // edit number among them, or 0 if there are none.
  uint64_t FindLastOutdatedEdit(const VersionLookup& findVersion);

 private:
  struct Edited {
    uint32_t version;
    uint32_t command;
    uint64_t number;
    bool isUnsaved;  // written to the infobase, but not saved yet
  };
  using Edits = std::map<tagTAVID, Edited>;
  void KeepPreviousEdit(Edits::const_iterator edited);

  Edits edited_;
  // Earlier edits of the records that the running command has changed. `RevertCommand` restores them.
  Edits previousEdits_;
  // IDs of the records whose edits `ForgetSavedEdits` removes, unless `isUnsaved` is set.
  std::set<tagTAVID> forgettable_;
  uint32_t command_ = 0;
  uint64_t number_ = 1;
  uint64_t lastOutdatedEdit_ = 0;  // see `LastTrackedOutdatedEdit`
};

}  // namespace document
