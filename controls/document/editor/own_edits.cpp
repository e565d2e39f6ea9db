/*
 * Remembers the version that each record had after its last edit here, so that a different version
 * later reveals an edit that has been overtaken. `BeginCommand` starts a new group of edits, and
 * `TakeBackCommand` removes that group and brings back the entries it replaced. Written edits stay
 * marked as unsaved until `NoteSave`, and `Forget` spares them.
 */
#include "controls/document/editor/own_edits.h"

#include <algorithm>

namespace document {

void OwnEdits::Note(const Record& record) {
  const auto [edited, isNew] = edited_.try_emplace(record.id);
  if (!isNew) KeepFormer(edited);
  edited->second = {record.version, command_, number_, edited->second.isUnsaved};
  if (!edited->second.isUnsaved) forgettable_.insert(record.id);
}

void OwnEdits::NoteWritten(const Record& record) {
  Note(record);
  edited_.at(record.id).isUnsaved = true;
}

void OwnEdits::Drop(const tagTAVID& id) {
  const auto edited = edited_.find(id);
  if (edited == edited_.end()) return;
  KeepFormer(edited);
  edited_.erase(edited);
}

void OwnEdits::KeepFormer(Edits::const_iterator edited) {
  // If command 5 notes a record twice that command 3 had edited, the first call keeps the entry of
  // command 3. The second finds command 5 and keeps nothing.
  if (edited->second.command != command_) former_.insert(*edited);
}

std::optional<uint32_t> OwnEdits::VersionOf(const tagTAVID& id) const {
  const auto edited = edited_.find(id);
  return edited == edited_.end() ? std::nullopt : std::optional(edited->second.version);
}

void OwnEdits::Forget() {
  for (const tagTAVID& id : std::exchange(forgettable_, {})) {
    const auto edited = edited_.find(id);
    // An entry may have become unsaved after it was listed. It stays, and `NoteSave` lists it
    // again.
    if (edited != edited_.end() && !edited->second.isUnsaved) edited_.erase(edited);
  }
  former_.clear();
  overtaken_ = 0;
}

void OwnEdits::BeginCommand() {
  ++command_;
  former_.clear();
}

void OwnEdits::TakeBackCommand() {
  std::erase_if(edited_, [this](const auto& edited) { return edited.second.command == command_; });
  // The entries of the command must be erased first, because `merge` doesn't replace an entry with
  // the same ID.
  edited_.merge(former_);
}

void OwnEdits::NoteOvertaken(const Record& record) {
  const auto edited = edited_.find(record.id);
  if (edited != edited_.end() && record.version != edited->second.version)
    overtaken_ = std::max(overtaken_, edited->second.number);
}

void OwnEdits::NoteSave(const Versions& versionNow) {
  std::optional<uint32_t> saved;
  for (auto& [id, edited] : edited_) {
    if (!std::exchange(edited.isUnsaved, false)) continue;
    forgettable_.insert(id);
    // One successful lookup serves all remaining entries. Until then, an entry whose record has no
    // version keeps its old one.
    if (!saved) saved = versionNow(id);
    edited.version = saved.value_or(edited.version);
  }
}

uint64_t OwnEdits::LastOvertaken(const Versions& versionNow) {
  uint64_t last = std::exchange(overtaken_, 0);
  for (auto at = edited_.begin(); at != edited_.end();) {
    if (versionNow(at->first) == at->second.version) {
      ++at;
      continue;
    }
    last = std::max(last, at->second.number);
    at = edited_.erase(at);
  }
  return last;
}

}  // namespace document
