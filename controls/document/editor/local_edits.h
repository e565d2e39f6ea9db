// Stores the version that each record had after this window last changed it. If a record has another version
// now, another user has changed it since.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>

#include "controls/document/text/record.h"

namespace document {

class LocalEdits {
 public:
  // Edits are numbered in ascending order. Each undo step stores the number of its last edit.
  void BeginEdit() { ++number_; }
  uint64_t EditNumber() const { return number_; }
  void Note(const Record& record);
  // Like `Note`, for a record that has just been written to the infobase.
  void AddWrittenEdit(const Record& record);
  // Call this when this window has deleted the record.
  void RemoveEdits(const tagTAVID& id);
  // Returns nothing if this window hasn't changed the record.
  std::optional<uint32_t> VersionOf(const tagTAVID& id) const;
  // Forgets all edits, except those in records that will get another version with the next save.
  void ForgetSavedEdits();

  void BeginCommand();
  // Restores the state from before the running command.
  void RevertCommand();

  // Call this for a locked record before changing it. Afterwards, the record's new version would hide that
  // another user has changed it.
  void TrackOutdatedEdit(const Record& record);
  // Returns the highest number among the edits that `TrackOutdatedEdit` has found to be outdated, or 0.
  uint64_t LastTrackedOutdatedEdit() const { return lastOutdatedEdit_; }
  using VersionLookup = std::function<std::optional<uint32_t>(const tagTAVID& id)>;
  // Call this right after a save, which gives the same version to all written records. It is a new version if
  // other users have saved in the meantime. If `findVersion` returns nothing, the old versions are kept.
  void UpdateAfterSave(const VersionLookup& findVersion);
  // Returns the highest number among the edits whose records another user has changed or deleted since, or 0.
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
  // Earlier edits of the records that the running command has changed, for `RevertCommand`.
  Edits previousEdits_;
  // IDs of all records whose edits are saved, and possibly of some others.
  std::set<tagTAVID> forgettable_;
  uint32_t command_ = 0;
  uint64_t number_ = 1;
  uint64_t lastOutdatedEdit_ = 0;  // see `LastTrackedOutdatedEdit`
};

}  // namespace document
