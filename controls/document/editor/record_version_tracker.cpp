/*
 * Finds the latest edit whose record no longer has the version that the edit left behind. Edits
 * enter through `Note`, or through `AddWrittenEdit` if they still have to be saved, and
 * `UpdateAfterSave` then moves them to the saved version. Call `BeginCommand` before the edits of
 * a command, since `RevertCommand` goes by the command number.
 */
#include "controls/document/editor/record_version_tracker.h"

#include <algorithm>

namespace document {

void RecordVersionTracker::Note(const Record& record) {
  const auto [edited, isNew] = edited_.try_emplace(record.id);
  if (!isNew) KeepPreviousEdit(edited);
  // The old flag is read before the entry is overwritten, so a record with an unsaved edit stays
  // unsaved when it is noted again.
  edited->second = {record.version, command_, number_, edited->second.isUnsaved};
  if (!edited->second.isUnsaved) forgettable_.insert(record.id);
}

void RecordVersionTracker::AddWrittenEdit(const Record& record) {
  Note(record);
  edited_.at(record.id).isUnsaved = true;
}

void RecordVersionTracker::RemoveEdits(const tagTAVID& id) {
  const auto edited = edited_.find(id);
  if (edited == edited_.end()) return;
  // The removed entry is kept too, so that reverting the command restores it.
  KeepPreviousEdit(edited);
  edited_.erase(edited);
}

void RecordVersionTracker::KeepPreviousEdit(Edits::const_iterator edited) {
  if (edited->second.command != command_) previousEdits_.insert(*edited);
}

std::optional<uint32_t> RecordVersionTracker::GetVersionAfterEdit(const tagTAVID& id) const {
  const auto edited = edited_.find(id);
  return edited == edited_.end() ? std::nullopt : std::optional(edited->second.version);
}

void RecordVersionTracker::ForgetSavedEdits() {
  for (const tagTAVID& id : std::exchange(forgettable_, {})) {
    const auto edited = edited_.find(id);
    // `AddWrittenEdit` sets the flag after `Note` has listed the record, so the flag must be
    // checked again here.
    if (edited != edited_.end() && !edited->second.isUnsaved) edited_.erase(edited);
  }
  previousEdits_.clear();
  lastOutdatedEdit_ = 0;
}

void RecordVersionTracker::BeginCommand() {
  ++command_;
  previousEdits_.clear();
}

void RecordVersionTracker::RevertCommand() {
  std::erase_if(edited_, [this](const auto& edited) { return edited.second.command == command_; });
  edited_.merge(previousEdits_);
}

void RecordVersionTracker::TrackOutdatedEdit(const Record& record) {
  const auto edited = edited_.find(record.id);
  if (edited != edited_.end() && record.version != edited->second.version)
    lastOutdatedEdit_ = std::max(lastOutdatedEdit_, edited->second.number);
}

// Unlike `TrackOutdatedEdit`, this needs no version to compare and leaves the entry in place.
void RecordVersionTracker::MarkEditOutdated(const tagTAVID& id) {
  const auto edited = edited_.find(id);
  if (edited != edited_.end()) lastOutdatedEdit_ = std::max(lastOutdatedEdit_, edited->second.number);
}

void RecordVersionTracker::UpdateAfterSave(const VersionLookup& findVersion) {
  std::optional<uint32_t> saved;
  for (auto& [id, edited] : edited_) {
    if (!std::exchange(edited.isUnsaved, false)) continue;
    forgettable_.insert(id);
    if (!saved) saved = findVersion(id);
    // The saved version replaces the one noted at writing. Otherwise the window's own save would
    // make the edit look outdated.
    edited.version = saved.value_or(edited.version);
  }
}

uint64_t RecordVersionTracker::FindLastOutdatedEdit(const VersionLookup& findVersion) {
  uint64_t last = std::exchange(lastOutdatedEdit_, 0);
  for (auto at = edited_.begin(); at != edited_.end();) {
    // A record without a version equals no number, so its edit counts as outdated. Erasing the
    // entry keeps later calls from reporting it again. The result is 0 if nothing is outdated.
    if (findVersion(at->first) == at->second.version) {
      ++at;
      continue;
    }
    last = std::max(last, at->second.number);
    at = edited_.erase(at);
  }
  return last;
}

}  // namespace document
