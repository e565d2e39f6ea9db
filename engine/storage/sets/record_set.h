// Sets of record positions.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <vector>

#include "common/bytes.h"
#include "engine/storage/encoding/tumbler.h"
#include "engine/storage/sets/position_bitmap.h"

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
struct SearchResult {
  int order;
  uint32_t ordinal;
  friend bool operator==(const SearchResult&, const SearchResult&) = default;
};

// Every answer of the system: records in an order of its own, counted from 0. Once built it is only read, so
// that any number of readers can share it.
class CBasicSet {
 public:
  virtual ~CBasicSet() = default;

  virtual SetType GetType(SetType purpose = SetType::Any) const = 0;
  virtual uint32_t GetCount() const = 0;
  virtual uint32_t GetCount(const CTumbler& from, const CTumbler& to) const = 0;  // from <= member < to
  virtual bool ReadAt(uint32_t ordinal, CTumbler& position) const = 0;            // false past the end
  virtual SearchResult FindTumbler(const CTumbler& position) const = 0;
  virtual SearchResult FindExactTumbler(const CTumbler& position) const { return FindTumbler(position); }
  virtual uint32_t GetWeight(uint32_t) const { return 0; }
  virtual std::unique_ptr<CBasicSet> Duplicate() const = 0;
  // The members in the order of their positions; lives as long as this set.
  virtual const Set& GetOrderedSet() const = 0;
};

// A member, as sets compare it. Most positions have one or two parts: both stand in one word, the first above
// the second, which is 0 when missing and one more than its value otherwise. The parts behind stand apart.
struct PackedPosition {
  uint64_t key = 0;
  const uint32_t* furtherParts = nullptr;
  uint32_t furtherPartCount = 0;
  uint32_t increment = 0;  // to the last of the parts behind

  PackedPosition() = default;
  explicit PackedPosition(const CTumbler& position)
      : PackedPosition(position.Parts()) {}  // refers to the position
  explicit PackedPosition(std::span<const uint32_t> parts);
  CTumbler Unpack() const;

  // The places that follow this one directly, if their records exist: the last part counts up.
  PackedPosition Plus(uint32_t count) const {
    PackedPosition place = *this;
    if (furtherPartCount) {
      place.increment += count;
    } else {
      place.key += Step() * count;
    }
    return place;
  }
  uint64_t Step() const { return static_cast<uint32_t>(key) ? 1 : uint64_t{1} << 32; }

  // How many of the `count` places that begin here lie before another one.
  uint32_t CountBefore(const PackedPosition& other, uint32_t count) const {
    if (furtherPartCount) return CountFurtherPartsBefore(other, count);
    uint64_t limit = other.key + (other.furtherPartCount != 0);
    if (limit <= key) return 0;
    uint64_t before = static_cast<uint32_t>(key) ? limit - key : (limit - key + UINT32_MAX) >> 32;
    return static_cast<uint32_t>(std::min<uint64_t>(before, count));
  }

 private:
  uint32_t CountFurtherPartsBefore(const PackedPosition& other, uint32_t count) const;
};
inline bool operator<(const PackedPosition& a, const PackedPosition& b) {
  return a.key < b.key || (a.key == b.key && a.CountBefore(b, 1) != 0);
}
inline int Compare(const PackedPosition& a, const PackedPosition& b) {
  if (a.key != b.key) return a.key < b.key ? -1 : 1;
  return !(a.furtherPartCount | b.furtherPartCount) ? 0 : a < b ? -1 : b < a;
}
inline bool operator==(const PackedPosition& a, const PackedPosition& b) {
  return Compare(a, b) == 0;
}

// A plain set in increasing order. It is kept as runs of records whose last part counts up by one, so that
// the records of a level take little room and are passed over at once. Where a common word has very many
// runs, each place is a bit instead.
class Set : public CBasicSet {
 public:
  Set() = default;
  Set(std::initializer_list<CTumbler> positions);

  // The stored form is described in set_coding.h. Bytes that cannot be a set throw TAV_FAILED.
  static Set Decode(common::Bytes stored);
  // The same piece by piece: `read` gives the next one, valid until it is called again, and none at the end.
  static Set Decode(const std::function<common::Bytes()>& readNextChunk);
  std::vector<uint8_t> Encode() const;

  // Both return whether the set has changed. Only adding behind the last member is cheap; see COpenSet.
  bool Add(const CTumbler& position);
  bool Remove(const CTumbler& position);

  bool Empty() const { return count_ == 0; }
  size_t GetMemory() const;  // in bytes, about
  bool Contains(const CTumbler& position) const { return FindTumbler(position).order == 0; }
  CTumbler At(uint32_t ordinal) const;
  // The ordinal of the first member that is not before the position; GetCount() when there is none.
  uint32_t LowerBound(const CTumbler& position) const;

  SetType GetType(SetType = SetType::Any) const override { return SetType::Plain; }
  uint32_t GetCount() const override { return count_; }
  uint32_t GetCount(const CTumbler& from, const CTumbler& to) const override;
  bool ReadAt(uint32_t ordinal, CTumbler& position) const override;
  SearchResult FindTumbler(const CTumbler& position) const override;
  std::unique_ptr<CBasicSet> Duplicate() const override { return std::make_unique<Set>(*this); }
  const Set& GetOrderedSet() const override { return *this; }

  friend bool operator==(const Set& a, const Set& b);

 private:
  friend class SetCursor;
  friend class SetWriter;

  // Runs whose positions differ in their last part only, and by less than 65,536, make a group. A run ends
  // where the next one begins.
  struct Group {
    uint64_t key;           // of the first member
    uint32_t furtherParts;  // 0, or where `rests_` holds the number of parts behind the second, and these
    uint32_t first;         // its ordinal
    uint32_t run;
    // 0, or the number of the map that it has in place of runs. Its last run may go on behind that.
    uint32_t bitmap;
  };
  struct Run {  // how far its first member lies behind that of the group
    uint16_t places, members;
  };
  static constexpr uint32_t kGroupSpan = PositionBitmap::kBitCount;
  // Few enough that records inserted one after another, which leave room between them, make maps: then a view
  // that grows record by record is copied quickly.
  static constexpr size_t kMaxRuns = 1000;

  PackedPosition GetFirstPosition(const Group& group) const;
  size_t GetRunsEnd(size_t group) const {
    return group + 1 < groups_.size() ? groups_[group + 1].run : runs_.size();
  }
  uint32_t GetMembersEnd(size_t group) const {
    return group + 1 < groups_.size() ? groups_[group + 1].first : count_;
  }
  const PositionBitmap& GetBitmap(const Group& group) const { return *bitmaps_[group.bitmap - 1]; }
  PackedPosition Last() const;  // of a set that is not empty
  // Their first run does not go on with the last one here.
  void AppendGroups(const Set& from, size_t begin, size_t end);
  bool AddToBitmap(const PackedPosition& position);  // false: it has to be done otherwise
  // The place lies before all members of the group, which would have to make room for it.
  bool HasRoomBefore(size_t group, const PackedPosition& position) const;
  void AddOrRemove(const PackedPosition& position, bool add);

  std::vector<Group> groups_;
  std::vector<Run> runs_;
  std::vector<uint32_t> furtherParts_;
  std::vector<std::shared_ptr<PositionBitmap>> bitmaps_;  // shared with copies of the set; see SetWriter
  uint32_t count_ = 0;
};

// Walks a set forwards. The set outlives it and does not change meanwhile.
class SetCursor {
 public:
  explicit SetCursor(const Set& set) : set_(&set) { EnterGroup(0); }

  bool AtEnd() const { return leftInRun_ == 0; }
  uint32_t Ordinal() const { return ordinal_; }
  CTumbler Position() const { return place_.Unpack(); }
  const PackedPosition& GetPackedPosition() const { return place_; }
  uint32_t CountLeftInRun() const { return leftInRun_; }  // members of this run from here on
  uint32_t CountInRunBefore(const PackedPosition& position) const {
    return leftInRun_ ? place_.CountBefore(position, leftInRun_) : 0;
  }

  void Next() { Skip(1); }
  void Skip(uint32_t count) {  // at most RunLeft()
    if (count == leftInRun_) {
      GoToNextRun();
    } else {
      leftInRun_ -= count;
      ordinal_ += count;
      place_ = place_.Plus(count);
    }
  }
  void SkipTo(const PackedPosition& position) {  // the first member from here on that is not before it
    if (AtEnd() || !(place_ < position)) return;
    const uint32_t before = CountInRunBefore(position);
    before < leftInRun_ ? Skip(before) : SkipForward(position);
  }
  void SkipTo(const CTumbler& position) { SkipTo(PackedPosition(position)); }
  void SkipToOrdinal(uint32_t ordinal);  // forwards only

  // Where members are dense, many of them can be taken at once. Null: it does not stand in a map.
  const PositionBitmap* GetBitmap() const { return bitmap_; }
  const PackedPosition& GetBitmapStart() const { return base_; }
  uint32_t GetBitmapEnd() const;  // from there on the members are elsewhere
  uint32_t GetBitmapIndex() const {
    return base_.furtherPartCount ? place_.increment - base_.increment
                                  : static_cast<uint32_t>((place_.key - base_.key) / base_.Step());
  }
  void SkipToBitmapIndex(uint32_t index);  // to the first member that does not lie before it

 private:
  void SkipForward(const PackedPosition& position);
  void EnterGroup(size_t group);  // at its first run
  void GoToNextRun() {
    if (bitmap_)
      ordinal_ + leftInRun_ == membersEnd_
          ? EnterGroup(group_ + 1)
          : LoadRunFromBitmap(bitmap_->FindMember(bitmapRunEnd_), ordinal_ + leftInRun_);
    else
      run_ + 1 != runsEnd_ ? Load(run_ + 1) : EnterGroup(group_ + 1);
  }
  void Load(const Set::Run* run) {  // of this group
    run_ = run;
    ordinal_ = first_ + run->members;
    leftInRun_ = (run + 1 != runsEnd_ ? first_ + run[1].members : membersEnd_) - ordinal_;
    place_ = base_.Plus(run->places);
  }
  void LoadRunFromBitmap(uint32_t member, uint32_t ordinal) {  // of this group
    ordinal_ = ordinal;
    bitmapRunEnd_ = bitmap_->FindGap(member);
    leftInRun_ = bitmapRunEnd_ == Set::kGroupSpan ? membersEnd_ - ordinal : bitmapRunEnd_ - member;
    place_ = base_.Plus(member);
  }

  const Set* set_;
  size_t group_ = 0;
  PackedPosition base_;  // its first member
  uint32_t first_ = 0, membersEnd_ = 0;
  const Set::Run *run_ = nullptr, *runsEnd_ = nullptr;
  const PositionBitmap* bitmap_ = nullptr;  // in place of runs
  uint32_t bitmapRunEnd_ = 0;
  uint32_t leftInRun_ = 0;
  uint32_t ordinal_ = 0;
  PackedPosition place_;
};

// Builds a set from its first member to its last, each greater than the one before. The set is not copied
// while there is a writer.
class SetWriter {
 public:
  explicit SetWriter(Set& set);  // appends to what the set holds

  // The record, with `count` - 1 more that follow it directly.
  void Append(const PackedPosition& position, uint32_t count = 1) {
    if (position.furtherPartCount) {
      AppendWithFurtherParts(position, count);
    } else {
      if (position.key != next_) StartRun(position);
      next_ = position.key + position.Step() * count;
      if (bitmap_) MarkInBitmap(position, count);
    }
    set_->count_ += count;
  }
  void Append(const CTumbler& position) { Append(PackedPosition(position)); }
  // Those of the places that begin here whose bits are set.
  void AppendBits(const PackedPosition& firstPosition, uint64_t bits);

  // Where members are dense, those that follow the last one can be had at once. How far they may lie behind
  // it; 0: not at all.
  uint32_t GetRoomInBitmap() const {
    return bitmap_ && base_ != kNone ? Set::kGroupSpan - std::min(GetNextBitmapIndex(), Set::kGroupSpan) : 0;
  }
  // `feed` gets a function that takes how far a member lies behind what is the last one now, and how many
  // count up from there.
  template <class Feed>
  void AppendToBitmap(Feed&& addMembers) {
    const uint32_t last = GetNextBitmapIndex() - 1;
    uint32_t newLast = last, members = 0;
    addMembers([&](uint32_t behind, uint32_t count) {
      count == 1 ? bitmap_->Mark(last + behind) : bitmap_->Mark(last + behind, count);
      newLast = last + behind + count - 1;
      members += count;
    });
    bitmap_->Count(newLast);
    next_ += (newLast - last) * Step();
    set_->count_ += members;
  }

 private:
  static constexpr uint64_t kNone = UINT64_MAX;

  uint64_t Step() const { return static_cast<uint32_t>(base_) ? 1 : uint64_t{1} << 32; }  // of the map
  uint32_t GetNextBitmapIndex() const { return static_cast<uint32_t>((next_ - base_) / Step()); }

  void StartRun(const PackedPosition& position) {  // of one or two parts
    const uint64_t places = GetDistanceFromBase(position);
    if (places >= Set::kGroupSpan) return StartGroup(position);
    AddRunOrBitmap(static_cast<uint32_t>(places));
  }
  void AddRunOrBitmap(uint32_t distance) {
    if (!bitmap_ && set_->runs_.size() - set_->groups_.back().run == Set::kMaxRuns) ConvertRunsToBitmap();
    if (!bitmap_) AddRun(distance);
  }
  uint64_t GetDistanceFromBase(
      const PackedPosition& position) const {  // kNone: it can't be in the same group
    if (static_cast<uint32_t>(position.key | base_) == 0) return (position.key - base_) >> 32;
    return static_cast<uint32_t>(base_) != 0 && (position.key ^ base_) >> 32 == 0 ? position.key - base_
                                                                                  : kNone;
  }
  void ConvertRunsToBitmap();  // of the last group
  void MarkInBitmap(const PackedPosition& position, uint32_t count) {
    const uint64_t places = (position.key - base_) / Step();
    if (places >= Set::kGroupSpan) return;  // its last run goes on
    const auto first = static_cast<uint32_t>(places);
    bitmap_->Mark(first, count);
    bitmap_->Count(first + std::min(count, Set::kGroupSpan - first) - 1);
  }
  void AppendWithFurtherParts(const PackedPosition& position, uint32_t count);
  void StartGroup(const PackedPosition& position);
  void AddRun(uint32_t distance) {
    set_->runs_.push_back(
        {static_cast<uint16_t>(distance), static_cast<uint16_t>(set_->count_ - set_->groups_.back().first)});
  }

  Set* set_;
  // The keys with which the last group begins and its last run goes on, unless it has more than two parts.
  uint64_t base_ = kNone, next_ = kNone;
  PositionBitmap* bitmap_ = nullptr;  // of the last group
};

Set Union(const Set& a, const Set& b);
Set Union(std::vector<const Set*> sets);
Set Intersection(const Set& a, const Set& b);
Set Intersection(std::vector<const Set*> sets);
Set SymmetricDifference(const Set& a, const Set& b);  // members of exactly one of them
Set Difference(const Set& a, const Set& b);           // members of a that b lacks
// Base without the removed members and with the added ones; what is both added and removed is a member.
Set Merge(const Set& base, const Set& added, const Set& removed);

Set SelectRange(const Set& set, const CTumbler& from, const CTumbler& to);  // from <= member < to
// Without the descendants that lie in the range; a member equal to `from` stays.
Set RemoveRange(const Set& set, const CTumbler& from, const CTumbler& to);
Set Slice(const Set& set, uint32_t first, uint32_t count);

bool Intersects(const Set& a, const Set& b);
bool IsSubset(const Set& subset, const Set& set);

}  // namespace storage
