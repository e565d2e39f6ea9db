/*
 * Keeps a set current while single records change. Change either appends to the set itself or
 * notes the new state in `changes_`, which overrules the set until GetSet merges it. CommitLevel
 * and RollbackLevel need an open level.
 */
#include "engine/storage/sets/open_set.h"

namespace storage {
namespace {

CTumbler PositionOf(const std::u32string& parts) {
  CTumbler position;
  for (char32_t part : parts) position.Tumble(part);
  return position;
}

}  // namespace

void COpenSet::Change(const CTumbler& position, bool member) {
  std::u32string parts(position.Parts().begin(), position.Parts().end());
  auto change = changes_.find(parts);
  Found found{0, 0};
  if (change == changes_.end()) found = set_->FindTumbler(position);
  bool before = change != changes_.end() ? change->second : found.order == 0;
  if (before == member) return;

  if (!undo_.empty()) undo_.back().try_emplace(parts, before);
  // A shared set has to stay as its readers saw it. A position with a waiting change keeps order 0
  // here, so it is never appended.
  if (found.order < 0 && set_.use_count() == 1) {
    set_->Add(position);
  } else if (change != changes_.end()) {
    change->second = member;
  } else {
    changes_.emplace(std::move(parts), member);
  }
}

std::shared_ptr<const Set> COpenSet::GetSet() {
  if (!changes_.empty()) {
    Set added, removed;
    SetWriter addedOut(added), removedOut(removed);
    for (const auto& [parts, member] : changes_) (member ? addedOut : removedOut).Append(PositionOf(parts));
    set_ = std::make_shared<Set>(storage::Merge(*set_, added, removed));
    changes_.clear();
  }
  return set_;
}

void COpenSet::CommitLevel() {
  Changes done = std::move(undo_.back());
  undo_.pop_back();
  if (!undo_.empty()) undo_.back().merge(done);  // what the level around has noted is older and stays
}

void COpenSet::RollbackLevel() {
  Changes undone = std::move(undo_.back());
  undo_.pop_back();
  // The set may hold the position by now, so its old state is noted as a change that overrules it.
  for (auto& [parts, member] : undone) changes_.insert_or_assign(parts, member);
}

}  // namespace storage
