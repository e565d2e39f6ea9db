/*
 * Keeps a set in two layers: a shared base set, and a sorted map of pending changes that overrides
 * it. A change that alters the current state is noted in the innermost open level, then appended
 * to the base or left pending. `GetSet` merges both layers into a new base. Commit and rollback
 * need an open level.
 */
#include "engine/storage/record_sets/open_set.h"

namespace storage {
namespace {

CTumbler ToPosition(const std::u32string& parts) {
  CTumbler position;
  for (char32_t part : parts) position.Tumble(part);
  return position;
}

std::u32string ToParts(const CTumbler& position) {
  return {position.Parts().begin(), position.Parts().end()};
}

}  // namespace

void COpenSet::Undo::Note(const CTumbler& position, bool wasMember) {
  const int order = absent.FindTumbler(position).order;
  if (order == 0 || before.contains(ToParts(position))) return;
  // A negative order means that the position is after the last one in `absent`, so it can be
  // appended there.
  if (order < 0 && !wasMember)
    absent.Add(position);
  else
    before.emplace(ToParts(position), wasMember);
}

void COpenSet::AddChange(const CTumbler& position, bool isMember) {
  std::u32string parts = ToParts(position);
  auto change = changes_.find(parts);
  SearchResult found{0, 0};
  if (change == changes_.end()) found = set_->FindTumbler(position);
  bool before = change != changes_.end() ? change->second : found.order == 0;
  if (before == isMember) return;

  if (!undo_.empty()) undo_.back().Note(position, before);
  // Here a negative order implies an addition, since removing a non-member has returned above. If
  // a caller still holds the set, appending would change what it sees, so the change stays
  // pending.
  if (found.order < 0 && set_.use_count() == 1) {
    set_->Add(position);
  } else {
    AddPendingChange(std::move(parts), isMember);
  }
}

void COpenSet::AddPendingChange(std::u32string parts, bool isMember) {
  constexpr size_t kFew = 2000, kRoomOfChange = sizeof(Changes::value_type) + 4 * sizeof(void*);
  changes_.insert_or_assign(std::move(parts), isMember);
  if (changes_.size() > kFew + set_->GetMemory() / kRoomOfChange) GetSet();
}

bool COpenSet::Contains(const CTumbler& position) const {
  const auto change = changes_.find(ToParts(position));
  return change != changes_.end() ? change->second : set_->Contains(position);
}

std::shared_ptr<const Set> COpenSet::GetSet() {
  if (!changes_.empty()) {
    Set added, removed;
    SetWriter addedOut(added), removedOut(removed);
    // The map is sorted, so both writers get increasing positions. Entries can repeat the state of
    // the base: removing member 5 and adding it again leaves 5 in `added`.
    for (const auto& [parts, member] : changes_) (member ? addedOut : removedOut).Append(ToPosition(parts));
    set_ = std::make_shared<Set>(storage::Merge(*set_, added, removed));
    changes_.clear();
  }
  return set_;
}

void COpenSet::CommitTransactionLevel() {
  const Undo done = std::move(undo_.back());
  undo_.pop_back();
  if (undo_.empty()) return;
  // `Note` skips records that the enclosing level has already stored. If that level removed member
  // 5 and this one added it again, the older state, true, is kept.
  for (const auto& [parts, member] : done.before) undo_.back().Note(ToPosition(parts), member);
  for (SetCursor at(done.absent); !at.AtEnd(); at.Next()) undo_.back().Note(at.Position(), false);
}

void COpenSet::RollbackTransactionLevel() {
  const Undo undone = std::move(undo_.back());
  undo_.pop_back();
  // Bypassing `AddChange` keeps these restorations out of the enclosing level's undo data.
  for (const auto& [parts, member] : undone.before) AddPendingChange(parts, member);
  for (SetCursor at(undone.absent); !at.AtEnd(); at.Next()) AddPendingChange(ToParts(at.Position()), false);
}

}  // namespace storage
