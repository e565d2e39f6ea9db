// Walks through the sorted lists of names that a server keeps.
#pragma once

#include <deque>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "manager/handles.h"

namespace manager {

class CInfobase;

// Which list: its kind (SRV_), what it belongs to, and a mask for the names.
struct NameList {
  uint32_t kind;
  std::string scope;
  std::string pattern;
  auto operator<=>(const NameList&) const = default;
};

// Stands on one name and keeps a window of neighbours, so that most moves ask no server. After a change of
// the list it goes on from the name it stands on, even when that is gone.
class CTermIterator : public tagTAVITERATOR {
 public:
  CTermIterator(CInfobase& infobase, NameList list);

  // The name that the move ends on. Throws TAV_END_OF_DATA with msg::kNoMoreData when the list ends before;
  // the iterator then stands on its last name, or going back on its first.
  const std::string& Find(const std::string& start);
  const std::string& First(uint32_t count);
  const std::string& Last(uint32_t count);
  const std::string& Next(uint32_t count);
  const std::string& Prev(uint32_t count);

  void Reload() { mustReload_ = true; }
  bool IsUpToDate() const;

  CInfobase& infobase;
  const NameList list;

 private:
  struct Term {
    std::string name;
    uint32_t flags;  // SRV_NAME_
  };
  enum Direction { kBackward = 0, kForward = 1 };

  size_t GetWindowSize() const;
  bool Step(Direction direction);
  const std::string& GoToEnd(Direction from, uint32_t count);
  const std::string& Move(Direction direction, uint32_t count);
  const std::string& Current() const;
  // Names in the order in which the server delivers them.
  std::vector<Term> Fetch(const std::string& start, uint32_t before, Direction direction);
  std::vector<Term> FetchBeyond(const std::string& name, Direction direction);
  void Replace(std::vector<Term> terms, Direction direction);

  std::deque<Term> window_;        // in list order
  std::optional<size_t> current_;  // none before the first move
  uint32_t version_;               // of the infobase when the window was fetched
  bool mustReload_ = false;
};

// The iterators of an infobase. Those that clients give back are kept for the next who asks for the same
// list.
class IteratorStore {
 public:
  CTermIterator& Create(CInfobase& infobase, NameList list);
  void Release(CTermIterator& iterator);
  void Reload(uint32_t kind);
  // The lists that follow the records' text and levels.
  void ReloadTerms();

  uint32_t Count(CInfobase& infobase, const NameList& list);

 private:
  struct Counted {
    uint32_t version;
    uint32_t count;
  };
  std::vector<std::unique_ptr<CTermIterator>> open_;
  std::list<std::unique_ptr<CTermIterator>> idle_;  // given back last first
  std::map<NameList, Counted> counts_;
};

}  // namespace manager
