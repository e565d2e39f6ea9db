// Sets of record positions.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <vector>

#include "common/bytes.h"
#include "engine/storage/encoding/tumbler.h"

namespace storage {

class Set;

// What kind of set this is, or what it is to serve as: a set with hits also serves as a plain one.
enum class SetType : uint8_t {
  Any = 0,
  Plain = 1,
  Range = 2,
  Smart = 3,
  RankedRanges = 4,
  RankedRecords = 5
};

// Where a position lies among the members: 0 at a member, 1 before the member that the ordinal names, -1
// behind all members, of which it then names the last (0xFFFFFFFF when there are none).
struct Found {
  int order;
  uint32_t ordinal;
  friend bool operator==(const Found&, const Found&) = default;
};

// Every answer of the system: records in an order of its own, counted from 0. Once built it is only read, so
// that any number of readers can share it.
class CBasicSet {
 public:
  virtual ~CBasicSet() = default;

  virtual SetType GetType(SetType purpose = SetType::Any) const = 0;
  virtual uint32_t GetCount() const = 0;
  virtual uint32_t GetCount(const CTumbler& from, const CTumbler& to) const = 0;  // from <= member < to
  virtual bool ReadAt(uint32_t n, CTumbler& position) const = 0;                  // false past the end
  virtual Found FindTumbler(const CTumbler& position) const = 0;
  virtual Found FindExactTumbler(const CTumbler& position) const { return FindTumbler(position); }
  virtual uint32_t GetWeight(uint32_t) const { return 0; }
  virtual std::unique_ptr<CBasicSet> Duplicate() const = 0;
  // The members in the order of their positions; lives as long as this set.
  virtual const Set& GetOrderedSet() const = 0;
};

// A member, as sets compare it. Most positions have one or two parts: both stand in one word, the first above
// the second, which is 0 when missing and one more than its value otherwise. The parts behind stand apart.
struct Place {
  uint64_t key = 0;
  const uint32_t* rest = nullptr;
  uint32_t restCount = 0;
  uint32_t lastAdded = 0;  // what the last of these parts is greater than stands there

  Place() = default;
  explicit Place(const CTumbler& position);  // refers to the position
  CTumbler Position() const;
};
int Compare(const Place& a, const Place& b);

// A plain set in increasing order. It is kept as runs of records whose last part counts up by one, so that
// the records of a level or of a common word take little room and are passed over at once.
//
// Stored, it is a stream of numbers; see set_coding.cpp.
class Set : public CBasicSet {
 public:
  Set() = default;
  Set(std::initializer_list<CTumbler> positions);

  // Bytes that cannot be a set throw code 1.
  static Set Decode(common::Bytes stored);
  std::vector<uint8_t> Encode() const;

  // Both return whether the set has changed. Adding behind the last member is cheap; see also COpenSet.
  bool Add(const CTumbler& position);
  bool Remove(const CTumbler& position);

  bool Empty() const { return count_ == 0; }
  bool Contains(const CTumbler& position) const { return FindTumbler(position).order == 0; }
  CTumbler At(uint32_t n) const;
  // The ordinal of the first member that is not before the position; GetCount() when there is none.
  uint32_t LowerBound(const CTumbler& position) const;
  uint32_t GreatestDepth() const;  // parts of the deepest member

  SetType GetType(SetType = SetType::Any) const override { return SetType::Plain; }
  uint32_t GetCount() const override { return count_; }
  uint32_t GetCount(const CTumbler& from, const CTumbler& to) const override;
  bool ReadAt(uint32_t n, CTumbler& position) const override;
  Found FindTumbler(const CTumbler& position) const override;
  std::unique_ptr<CBasicSet> Duplicate() const override { return std::make_unique<Set>(*this); }
  const Set& GetOrderedSet() const override { return *this; }

  friend bool operator==(const Set& a, const Set& b);

 private:
  friend class SetCursor;
  friend class SetWriter;

  struct Run {
    uint64_t key;
    uint32_t first;  // ordinal of the first member; the run ends where the next one begins
    uint32_t rest;   // 0, or where in `rests_` the parts behind the second stand, their number before them
  };

  std::vector<Run> runs_;
  std::vector<uint32_t> rests_;
  uint32_t count_ = 0;
};

// Walks a set forwards. The set outlives it and does not change meanwhile.
class SetCursor {
 public:
  explicit SetCursor(const Set& set);

  bool AtEnd() const { return left_ == 0; }
  uint32_t Ordinal() const { return ordinal_; }
  CTumbler Position() const { return place_.Position(); }
  const Place& At() const { return place_; }
  uint32_t RunLeft() const { return left_; }  // members of this run from here on

  void Next() { Skip(1); }
  void Skip(uint32_t count);        // at most RunLeft()
  void SkipTo(const Place& place);  // the first member from here on that is not before it
  void SkipTo(const CTumbler& position) { SkipTo(Place(position)); }
  void SkipToOrdinal(uint32_t ordinal);          // forwards only
  uint32_t RunBefore(const Place& place) const;  // members of this run from here on that lie before it

 private:
  void Load();

  const Set* set_;
  uint32_t run_ = 0;
  uint32_t left_ = 0;
  uint32_t ordinal_ = 0;
  Place place_;
};

// Builds a set from its first member to its last.
class SetWriter {
 public:
  explicit SetWriter(Set& set) : set_(&set) {}  // appends to what the set holds

  void Append(const Place& place, uint32_t count = 1);  // with `count` - 1 members that follow it by one each
  void Append(const CTumbler& position) { Append(Place(position)); }
  void Append(SetCursor& from, uint32_t count);  // at most the rest of its run; moves the cursor on
  void AppendRest(SetCursor& from);

 private:
  Set* set_;
  uint64_t next_ = 0;  // the key that would carry on the last run
};

Set Union(const Set& a, const Set& b);
Set Union(std::vector<const Set*> sets);
Set Intersection(const Set& a, const Set& b);
Set Intersection(std::vector<const Set*> sets);
Set Disjoint(const Set& a, const Set& b);    // members of exactly one of them
Set Difference(const Set& a, const Set& b);  // members of a that b lacks
// Base without the removed members and with the added ones; what is both added and removed is a member.
Set Merge(const Set& base, const Set& added, const Set& removed);

Set InRange(const Set& set, const CTumbler& from, const CTumbler& to);  // from <= member < to
// Without the descendants that lie in the range; a member equal to `from` stays.
Set NotInRange(const Set& set, const CTumbler& from, const CTumbler& to);
Set Slice(const Set& set, uint32_t first, uint32_t count);

bool Intersects(const Set& a, const Set& b);
bool IsSubset(const Set& part, const Set& whole);

}  // namespace storage
