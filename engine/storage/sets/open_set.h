// A set that changes record by record.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/storage/sets/record_set.h"

namespace storage {

// Records that arrive in order are appended at once; other changes wait and are merged in one pass when the
// set is asked for, or when they take more room than the set would.
class COpenSet {
 public:
  explicit COpenSet(Set set = {}) : set_(std::make_shared<Set>(std::move(set))) {}

  void Add(const CTumbler& position) { AddChange(position, true); }
  void Remove(const CTumbler& position) { AddChange(position, false); }

  bool Contains(const CTumbler& position) const;

  // Shared with whoever still reads it: later changes do not show there.
  std::shared_ptr<const Set> GetSet();

  // Changes made since the last StartLevel can be undone. A level remembers each record that it has changed.
  void StartLevel() { undo_.emplace_back(); }
  void CommitLevel();  // its changes become those of the level around it, if there is one
  void RollbackLevel();

 private:
  // For each position whether it is a member. The parts of a position sort as characters do.
  using Changes = std::map<std::u32string, bool>;

  // What the records were before a level changed them.
  struct Undo {
    Changes before;
    Set absent;  // those that came in order: a level may add millions

    void Note(const CTumbler& position, bool wasMember);  // unless something is known of it
  };

  void AddChange(const CTumbler& position, bool isMember);
  void AddPendingChange(std::u32string parts, bool isMember);

  std::shared_ptr<Set> set_;
  Changes changes_;
  std::vector<Undo> undo_;
};

}  // namespace storage
