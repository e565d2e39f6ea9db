// A set that supports frequent changes to single records.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/storage/record_sets/record_set.h"

namespace storage {

// Records after the last member are appended immediately. Other changes are collected. They are applied
// together when the set is read, or when they need more memory than the set.
class COpenSet {
 public:
  explicit COpenSet(Set set = {}) : set_(std::make_shared<Set>(std::move(set))) {}

  void Add(const CTumbler& position) { AddChange(position, true); }
  void Remove(const CTumbler& position) { AddChange(position, false); }

  bool Contains(const CTumbler& position) const;

  // Returns the current set. Later changes don't affect the returned object.
  std::shared_ptr<const Set> GetSet();

  // Changes since the last call to `StartTransactionLevel` can be undone. Each level stores the previous
  // state of every record that it has changed.
  void StartTransactionLevel() { undo_.emplace_back(); }
  void CommitTransactionLevel();  // makes the changes a part of the enclosing level, if there is one
  void RollbackTransactionLevel();

 private:
  // For each position, specifies whether it is a member. The parts of the position are stored like the
  // characters of a string, because strings have the same order as positions.
  using Changes = std::map<std::u32string, bool>;

  // The state of the changed records before a level was started.
  struct Undo {
    Changes before;
    // Records that weren't members, and were added in increasing order. They are stored in a Set, which needs
    // little memory, because a level can add millions of them.
    Set absent;

    // Stores the previous state of a record, unless it is already stored.
    void Note(const CTumbler& position, bool wasMember);
  };

  void AddChange(const CTumbler& position, bool isMember);
  void AddPendingChange(std::u32string parts, bool isMember);

  std::shared_ptr<Set> set_;
  Changes changes_;
  std::vector<Undo> undo_;
};

}  // namespace storage
