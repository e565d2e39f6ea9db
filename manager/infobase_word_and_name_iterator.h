// Iterates over the sorted lists of names that a server provides.
#pragma once

#include <deque>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "manager/opaque_api_handle_types.h"

namespace manager {

class CInfobase;

// Identifies a list by its kind (SRV_ constant), the item to which it belongs, and a pattern for the names.
struct NameList {
  uint32_t kind;
  std::string scope;
  std::string pattern;
  auto operator<=>(const NameList&) const = default;
};

// An iterator points to a name in a list. It keeps some adjacent names in memory (the "window"), so that most
// moves don't require a server call. If the list has changed, the iterator continues from its current name,
// even if that name no longer exists.
class CTermIterator : public tagTAVITERATOR {
 public:
  CTermIterator(CInfobase& infobase, NameList list);

  // These functions move the iterator and return its new name. If the list doesn't contain enough names, they
  // throw an exception with the code TAV_END_OF_DATA. In this case, the iterator stops at the last name, or
  // at the first name when moving backward. Only a failed `Find` leaves it without a position.
  const std::string& Find(const std::string& startName);
  const std::string& First(uint32_t skippedCount);
  const std::string& Last(uint32_t skippedCount);
  const std::string& Next(uint32_t skippedCount);
  const std::string& Prev(uint32_t skippedCount);

  void Reload() { mustReload_ = true; }
  bool IsUpToDate() const;

  CInfobase& infobase;
  const NameList list;

 private:
  struct Term {
    std::string name;
    uint32_t flags;  // SRV_NAME_ flags
  };
  enum Direction { kBackward = 0, kForward = 1 };

  size_t GetWindowSize() const;
  bool Step(Direction direction);
  const std::string& GoToEnd(Direction from, uint32_t count);
  const std::string& Move(Direction direction, uint32_t count);
  const std::string& Current() const;
  // Requests names from the server, beginning with `start` or, if it doesn't exist, with the name that
  // follows it. Up to `countBefore` earlier names are added before the first one. If the direction is
  // kBackward, the result is in reverse order.
  std::vector<Term> FetchTerms(const std::string& start, uint32_t countBefore, Direction direction);
  std::vector<Term> FetchTermsBeyond(const std::string& name, Direction direction);
  void Replace(std::vector<Term> terms, Direction direction);

  std::deque<Term> window_;        // in the order of the list
  std::optional<size_t> current_;  // no value if the iterator has no position, for example before the first
                                   // move
  uint32_t version_;               // change version of the infobase when the window was read
  bool mustReload_ = false;
};

// The iterators of an infobase. When a client destroys an iterator, it is kept and reused for the next client
// that requests the same list.
class IteratorStore {
 public:
  CTermIterator& Create(CInfobase& infobase, NameList list);
  void Release(CTermIterator& iterator);
  void ReloadLists(uint32_t kind);
  // Reloads all lists that depend on the text and the levels of records.
  void ReloadTerms();

  // Returns the number of names in the list.
  uint32_t Count(CInfobase& infobase, const NameList& list);

 private:
  struct Counted {
    uint32_t version;
    uint32_t count;
  };
  std::vector<std::unique_ptr<CTermIterator>> open_;
  std::list<std::unique_ptr<CTermIterator>> idle_;  // the most recently released one first
  std::map<NameList, Counted> counts_;
};

}  // namespace manager
