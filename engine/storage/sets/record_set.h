// Sets of record positions.
#pragma once

#include <algorithm>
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
  uint32_t added = 0;  // to the last of the parts behind

  Place() = default;
  explicit Place(const CTumbler& position) : Place(position.Parts()) {}  // refers to the position
  explicit Place(std::span<const uint32_t> parts);
  CTumbler Position() const;

  // The places that follow this one directly, if their records exist: the last part counts up.
  Place Plus(uint32_t count) const {
    Place place = *this;
    if (restCount) {
      place.added += count;
    } else {
      place.key += Step() * count;
    }
    return place;
  }
  uint64_t Step() const { return static_cast<uint32_t>(key) ? 1 : uint64_t{1} << 32; }

  // How many of the `count` places that begin here lie before another one.
  uint32_t CountBefore(const Place& other, uint32_t count) const {
    if (restCount) return CountDeepBefore(other, count);
    uint64_t limit = other.key + (other.restCount != 0);
    if (limit <= key) return 0;
    uint64_t before = static_cast<uint32_t>(key) ? limit - key : (limit - key + UINT32_MAX) >> 32;
    return static_cast<uint32_t>(std::min<uint64_t>(before, count));
  }

 private:
  uint32_t CountDeepBefore(const Place& other, uint32_t count) const;
};
inline bool operator<(const Place& a, const Place& b) {
  return a.key < b.key || (a.key == b.key && a.CountBefore(b, 1) != 0);
}
inline int Compare(const Place& a, const Place& b) {
  if (a.key != b.key) return a.key < b.key ? -1 : 1;
  return !(a.restCount | b.restCount) ? 0 : a < b ? -1 : b < a;
}
inline bool operator==(const Place& a, const Place& b) {
  return Compare(a, b) == 0;
}

// A plain set in increasing order. It is kept as runs of records whose last part counts up by one, so that
// the records of a level or of a common word take little room and are passed over at once.
class Set : public CBasicSet {
 public:
  Set() = default;
  Set(std::initializer_list<CTumbler> positions);

  // The stored form is described in set_coding.h. Bytes that cannot be a set throw code 1.
  static Set Decode(common::Bytes stored);
  std::vector<uint8_t> Encode() const;

  // Both return whether the set has changed. Only adding behind the last member is cheap; see COpenSet.
  bool Add(const CTumbler& position);
  bool Remove(const CTumbler& position);

  bool Empty() const { return count_ == 0; }
  size_t GetMemory() const;  // in bytes, about
  bool Contains(const CTumbler& position) const { return FindTumbler(position).order == 0; }
  CTumbler At(uint32_t n) const;
  // The ordinal of the first member that is not before the position; GetCount() when there is none.
  uint32_t LowerBound(const CTumbler& position) const;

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

  // Runs whose positions differ in their last part only, and by less than 65,536, make a group. A run ends
  // where the next one begins.
  struct Group {
    uint64_t key;    // of the first member
    uint32_t rest;   // 0, or where `rests_` holds the number of parts behind the second, and these
    uint32_t first;  // its ordinal
    uint32_t run;
  };
  struct Run {  // how far its first member lies behind that of the group
    uint16_t places, members;
  };
  static constexpr uint32_t kGroupSpan = 65536;

  Place PlaceOf(const Group& group) const;
  size_t RunsEnd(size_t group) const {
    return group + 1 < groups_.size() ? groups_[group + 1].run : runs_.size();
  }
  uint32_t MembersEnd(size_t group) const {
    return group + 1 < groups_.size() ? groups_[group + 1].first : count_;
  }
  Place Last() const;  // of a set that is not empty
  void AppendGroups(const Set& from, size_t begin,
                    size_t end);  // whose first run does not go on with the last
  void CombineAround(const Place& place, Set (*combine)(const Set&, const Set&));

  std::vector<Group> groups_;
  std::vector<Run> runs_;
  std::vector<uint32_t> rests_;
  uint32_t count_ = 0;
};

// Walks a set forwards. The set outlives it and does not change meanwhile.
class SetCursor {
 public:
  explicit SetCursor(const Set& set) : set_(&set) { Enter(0); }

  bool AtEnd() const { return left_ == 0; }
  uint32_t Ordinal() const { return ordinal_; }
  CTumbler Position() const { return place_.Position(); }
  const Place& At() const { return place_; }
  uint32_t RunLeft() const { return left_; }  // members of this run from here on
  uint32_t RunBefore(const Place& place) const { return left_ ? place_.CountBefore(place, left_) : 0; }

  void Next() { Skip(1); }
  void Skip(uint32_t count) {  // at most RunLeft()
    if (count == left_) {
      NextRun();
    } else {
      left_ -= count;
      ordinal_ += count;
      place_ = place_.Plus(count);
    }
  }
  void SkipTo(const Place& place) {  // the first member from here on that is not before it
    if (AtEnd() || !(place_ < place)) return;
    const uint32_t before = RunBefore(place);
    before < left_ ? Skip(before) : SkipForward(place);
  }
  void SkipTo(const CTumbler& position) { SkipTo(Place(position)); }
  void SkipToOrdinal(uint32_t ordinal);  // forwards only

 private:
  void SkipForward(const Place& place);
  void Enter(size_t group);  // at its first run
  void NextRun() { run_ + 1 != runsEnd_ ? Load(run_ + 1) : Enter(group_ + 1); }
  void Load(const Set::Run* run) {  // of this group
    run_ = run;
    ordinal_ = first_ + run->members;
    left_ = (run + 1 != runsEnd_ ? first_ + run[1].members : membersEnd_) - ordinal_;
    place_ = base_.Plus(run->places);
  }

  const Set* set_;
  size_t group_ = 0;
  Place base_;  // its first member
  uint32_t first_ = 0, membersEnd_ = 0;
  const Set::Run *run_ = nullptr, *runsEnd_ = nullptr;
  uint32_t left_ = 0;
  uint32_t ordinal_ = 0;
  Place place_;
};

// Builds a set from its first member to its last, each greater than the one before.
class SetWriter {
 public:
  explicit SetWriter(Set& set);  // appends to what the set holds

  // The record, with `count` - 1 more that follow it directly.
  void Append(const Place& place, uint32_t count = 1) {
    if (place.restCount) {
      AppendDeep(place);
    } else {
      if (place.key != next_) StartRun(place);
      next_ = place.key + place.Step() * count;
    }
    set_->count_ += count;
  }
  void Append(const CTumbler& position) { Append(Place(position)); }

 private:
  static constexpr uint64_t kNone = UINT64_MAX;

  void StartRun(const Place& place) {  // of one or two parts
    const bool isTop = static_cast<uint32_t>(place.key | base_) == 0;
    const bool isSibling = static_cast<uint32_t>(base_) != 0 && (place.key ^ base_) >> 32 == 0;
    const uint64_t places = (place.key - base_) >> (isTop ? 32 : 0);
    if ((isTop || isSibling) && places < Set::kGroupSpan)
      AddRun(static_cast<uint32_t>(places));
    else
      StartGroup(place);
  }
  void AppendDeep(const Place& place);
  void StartGroup(const Place& place);
  void AddRun(uint32_t places) {
    set_->runs_.push_back(
        {static_cast<uint16_t>(places), static_cast<uint16_t>(set_->count_ - set_->groups_.back().first)});
  }

  Set* set_;
  // The keys with which the last group begins and its last run goes on, unless it has more than two parts.
  uint64_t base_ = kNone, next_ = kNone;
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
