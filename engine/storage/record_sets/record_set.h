// Sets of records. Each record is represented by its position.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/encoding/tumbler.h"
#include "engine/storage/record_sets/position_bitmap.h"

namespace storage {

class Set;

// The type of a set. `GetType` also receives the type that the caller needs, because a set with hits (Smart)
// can also be used as a Plain one.
enum class SetType : uint8_t {
  Any = 0,
  Plain = 1,
  Range = 2,
  Smart = 3,
  RankedRanges = 4,
  RankedRecords = 5
};

// The result of a search for a position. If the set contains it, `order` is 0 and `ordinal` is its index.
// Otherwise, `order` is 1 and `ordinal` is the index of the next member. If there is no next member, `order`
// is -1 and `ordinal` is the index of the last member, or 0xFFFFFFFF if the set is empty.
struct SearchResult {
  int order;
  uint32_t ordinal;
  friend bool operator==(const SearchResult&, const SearchResult&) = default;
};

// The base class of all sets, such as query results. A set contains records in a certain order, with indexes
// that start at 0. A finished set never changes again, so any number of readers can share it.
class CBasicSet {
 public:
  virtual ~CBasicSet() = default;

  virtual SetType GetType(SetType purpose = SetType::Any) const = 0;
  virtual uint32_t GetCount() const = 0;
  virtual uint32_t GetCount(const CTumbler& from, const CTumbler& to) const = 0;  // from <= member < to
  virtual bool ReadAt(uint32_t ordinal, CTumbler& position) const = 0;  // false if there is no such member
  virtual SearchResult FindTumbler(const CTumbler& position) const = 0;
  virtual SearchResult FindExactTumbler(const CTumbler& position) const { return FindTumbler(position); }
  virtual uint32_t GetWeight(uint32_t) const { return 0; }
  virtual std::unique_ptr<CBasicSet> Duplicate() const = 0;
  // Returns the same records sorted by position. The result is valid as long as this set exists.
  virtual const Set& GetOrderedSet() const = 0;
};

// A position in a form that can be compared quickly. `key` contains the first part in its upper 32 bits, and
// the second part plus 1 in its lower 32 bits, or 0 if there is no second part. Only a few positions have
// further parts, which are stored separately.
struct PackedPosition {
  uint64_t key = 0;
  const uint32_t* furtherParts = nullptr;
  uint32_t furtherPartCount = 0;
  uint32_t increment = 0;  // number that is added to the last of the further parts

  PackedPosition() = default;
  // The new object refers to the parts of `position`, so `position` must outlive it.
  explicit PackedPosition(const CTumbler& position) : PackedPosition(position.Parts()) {}
  explicit PackedPosition(std::span<const uint32_t> parts);
  CTumbler Unpack() const;

  // Returns the position whose last part is greater by `count`.
  PackedPosition AdvanceBy(uint32_t count) const {
    PackedPosition result = *this;
    if (furtherPartCount) {
      result.increment += count;
    } else {
      result.key += Step() * count;
    }
    return result;
  }
  uint64_t Step() const { return static_cast<uint32_t>(key) ? 1 : uint64_t{1} << 32; }

  // Returns how many of `positionCount` consecutive positions are before `other`. The first of them is this
  // position, and the last part increases by 1 from each position to the next.
  uint32_t CountPositionsBefore(const PackedPosition& other, uint32_t positionCount) const {
    if (furtherPartCount) return CountPositionsBeforeByFurtherParts(other, positionCount);
    uint64_t limit = other.key + (other.furtherPartCount != 0);
    if (limit <= key) return 0;
    uint64_t before = static_cast<uint32_t>(key) ? limit - key : (limit - key + UINT32_MAX) >> 32;
    return static_cast<uint32_t>(std::min<uint64_t>(before, positionCount));
  }

 private:
  uint32_t CountPositionsBeforeByFurtherParts(const PackedPosition& other, uint32_t positionCount) const;
};
inline bool operator<(const PackedPosition& a, const PackedPosition& b) {
  return a.key < b.key || (a.key == b.key && a.CountPositionsBefore(b, 1) != 0);
}
inline int Compare(const PackedPosition& a, const PackedPosition& b) {
  if (a.key != b.key) return a.key < b.key ? -1 : 1;
  return !(a.furtherPartCount | b.furtherPartCount) ? 0 : a < b ? -1 : b < a;
}
inline bool operator==(const PackedPosition& a, const PackedPosition& b) {
  return Compare(a, b) == 0;
}

// A set of records, sorted by position. Internally, it consists of runs: records whose positions differ only
// in the last part, which increases by 1 from each record to the next. A run needs little memory and can be
// skipped in one step. If there are very many short runs, as for a common word, a bitmap is used instead.
class Set : public CBasicSet {
 public:
  Set() = default;
  Set(std::initializer_list<CTumbler> positions);

  // Reads a stored set. Its format is described in set_encoding.h. Throws TAV_FAILED if the bytes can't be a
  // set.
  static Set Decode(common::Bytes stored);
  // Reads a stored set in chunks. `readNextChunk` returns the next chunk, or an empty one at the end. Each
  // chunk must remain valid until `readNextChunk` is called again.
  static Set Decode(const std::function<common::Bytes()>& readNextChunk);
  std::vector<uint8_t> Encode() const;

  // `Add` and `Remove` return true if the set has changed. `Add` is only fast for records after the last one.
  // For many other changes, use COpenSet.
  bool Add(const CTumbler& position);
  bool Remove(const CTumbler& position);

  bool Empty() const { return count_ == 0; }
  size_t GetMemory() const;  // approximate size in bytes
  bool Contains(const CTumbler& position) const { return FindTumbler(position).order == 0; }
  CTumbler At(uint32_t ordinal) const;
  // Returns the index of the first member that isn't before the position, or GetCount() if there is none.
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

  // A group of runs. A run is a sequence of consecutive positions. The first positions of all runs in a group
  // differ only in their last part, by less than 65,536. The length of a run isn't stored, because it follows
  // from the index at which the next run starts.
  struct Group {
    uint64_t key;  // key of the first member; see PackedPosition
    // 0, or the index in `furtherParts_` at which the number of further parts and the parts themselves are
    // stored.
    uint32_t furtherParts;
    uint32_t first;  // index of the first member in the set
    uint32_t run;
    // 0, or the number (counted from 1) of the bitmap that the group uses instead of runs. The group's last
    // run can continue after the end of the bitmap.
    uint32_t bitmap;
  };
  // The start of a run, relative to the first member of the group: `offset` is the difference between the
  // last parts of the positions, and `ordinal` the difference between the indexes in the set.
  struct Run {
    uint16_t offset, ordinal;
  };
  static constexpr uint32_t kGroupSpan = PositionBitmap::kBitCount;
  // Maximum number of runs in a group. If there are more, a bitmap replaces them. The limit is low enough
  // that a long sequence of inserted records, whose positions have gaps, also gets a bitmap. Copies of a set
  // share its bitmaps, so the record set for an open view can be copied quickly each time a record is added.
  static constexpr size_t kMaxRuns = 1000;

  PackedPosition GetFirstPosition(const Group& group) const;
  size_t GetRunsEnd(size_t group) const {
    return group + 1 < groups_.size() ? groups_[group + 1].run : runs_.size();
  }
  uint32_t GetMembersEnd(size_t group) const {
    return group + 1 < groups_.size() ? groups_[group + 1].first : count_;
  }
  const PositionBitmap& GetBitmap(const Group& group) const { return *bitmaps_[group.bitmap - 1]; }
  PackedPosition Last() const;  // the set must not be empty
  // Appends groups from another set. They must not directly continue the last run in this set.
  void AppendGroups(const Set& from, size_t begin, size_t end);
  bool AddToBitmap(const PackedPosition& position);  // returns false if only `AddOrRemove` can add it
  // Returns true if `position`, which is before all members of the group, can be added to the group without
  // making it too long.
  bool HasRoomBefore(size_t group, const PackedPosition& position) const;
  void AddOrRemove(const PackedPosition& position, bool isAdded);

  std::vector<Group> groups_;
  std::vector<Run> runs_;
  std::vector<uint32_t> furtherParts_;
  // Shared with copies of the set, and copied before a change.
  std::vector<std::shared_ptr<PositionBitmap>> bitmaps_;
  uint32_t count_ = 0;
};

// Iterates over a set in increasing order. The set must not change or be destroyed while the cursor is in
// use.
class SetCursor {
 public:
  explicit SetCursor(const Set& set) : set_(&set) { EnterGroup(0); }

  uint32_t GetSetSize() const { return set_->GetCount(); }
  bool AtEnd() const { return leftInRun_ == 0; }
  uint32_t Ordinal() const { return ordinal_; }
  CTumbler Position() const { return position_.Unpack(); }
  const PackedPosition& GetPackedPosition() const { return position_; }
  uint32_t CountRemainingInRun() const {
    return leftInRun_;
  }  // number of members from here to the end of the run
  uint32_t CountInRunBefore(const PackedPosition& position) const {
    return leftInRun_ ? position_.CountPositionsBefore(position, leftInRun_) : 0;
  }

  void Next() { Skip(1); }
  void Skip(uint32_t memberCount) {  // `memberCount` must not be greater than CountRemainingInRun()
    if (memberCount == leftInRun_) {
      GoToNextRun();
    } else {
      leftInRun_ -= memberCount;
      ordinal_ += memberCount;
      position_ = position_.AdvanceBy(memberCount);
    }
  }
  // Moves forward to the first member that isn't before the position.
  void SkipTo(const PackedPosition& position) {
    if (AtEnd() || !(position_ < position)) return;
    const uint32_t before = CountInRunBefore(position);
    if (before < leftInRun_)
      Skip(before);
    else
      SkipForward(position);
  }
  void SkipTo(const CTumbler& position) { SkipTo(PackedPosition(position)); }
  void SkipToOrdinal(uint32_t ordinal);  // can only move forward

  // Returns the bitmap if the cursor is in a dense part of the set, or null otherwise. With a bitmap, many
  // members can be read at once.
  const PositionBitmap* GetBitmap() const { return bitmap_; }
  const PackedPosition& GetBitmapStart() const { return base_; }
  uint32_t GetBitmapEnd() const;  // bitmap index where the next group starts, at most the bitmap size
  uint32_t GetBitmapIndex() const {
    return base_.furtherPartCount ? position_.increment - base_.increment
                                  : static_cast<uint32_t>((position_.key - base_.key) / base_.Step());
  }
  void SkipToBitmapIndex(uint32_t index);  // moves to the first member at or after this index

 private:
  void SkipForward(const PackedPosition& position);
  void EnterGroup(size_t group);  // moves to the first run of the group
  void GoToNextRun() {
    if (bitmap_) {
      if (ordinal_ + leftInRun_ == membersEnd_)
        EnterGroup(group_ + 1);
      else
        LoadRunFromBitmap(bitmap_->FindMember(bitmapRunEnd_), ordinal_ + leftInRun_);
    } else {
      if (run_ + 1 != runsEnd_)
        Load(run_ + 1);
      else
        EnterGroup(group_ + 1);
    }
  }
  void Load(const Set::Run* run) {  // `run` must be in the current group
    run_ = run;
    ordinal_ = first_ + run->ordinal;
    leftInRun_ = (run + 1 != runsEnd_ ? first_ + run[1].ordinal : membersEnd_) - ordinal_;
    position_ = base_.AdvanceBy(run->offset);
  }
  // `member` is an index in the bitmap of the current group.
  void LoadRunFromBitmap(uint32_t member, uint32_t ordinal) {
    ordinal_ = ordinal;
    bitmapRunEnd_ = bitmap_->FindNonMember(member);
    leftInRun_ = bitmapRunEnd_ == Set::kGroupSpan ? membersEnd_ - ordinal : bitmapRunEnd_ - member;
    position_ = base_.AdvanceBy(member);
  }

  const Set* set_;
  size_t group_ = 0;
  PackedPosition base_;  // position of the first member in the group
  uint32_t first_ = 0, membersEnd_ = 0;
  const Set::Run *run_ = nullptr, *runsEnd_ = nullptr;
  const PositionBitmap* bitmap_ = nullptr;  // null if the group uses runs
  uint32_t bitmapRunEnd_ = 0;
  uint32_t leftInRun_ = 0;
  uint32_t ordinal_ = 0;
  PackedPosition position_;
};

// Appends records to a set in increasing order. The set must not be copied while a writer exists.
class SetWriter {
 public:
  explicit SetWriter(Set& set);  // keeps the existing members of the set

  // Appends `count` members. `position` is the first one, and the last part increases by 1 from each member
  // to the next.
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
  // Appends up to 64 consecutive positions, beginning with `firstPosition`: those whose bits are set. The
  // lowest bit stands for the first position.
  void AppendBits(const PackedPosition& firstPosition, uint64_t bits);

  // Returns the maximum distance from the current last member at which `AppendToBitmap` can append members.
  // Returns 0 if it can't be used, because the set isn't dense here.
  uint32_t GetRoomInBitmap() const {
    return bitmap_ && base_ != kNone ? Set::kGroupSpan - std::min(GetNextBitmapIndex(), Set::kGroupSpan) : 0;
  }
  // Appends many members at once. Calls `addMembers` with a function that appends a run of members. This
  // function's arguments are the start of the run, as the distance from the member that was the last one when
  // `AppendToBitmap` was called, and the number of members in the run.
  template <class Feed>
  void AppendToBitmap(Feed&& addMembers) {
    const uint32_t last = GetNextBitmapIndex() - 1;
    uint32_t newLast = last, members = 0;
    addMembers([&](uint32_t behind, uint32_t count) {
      if (count == 1)
        bitmap_->Mark(last + behind);
      else
        bitmap_->Mark(last + behind, count);
      newLast = last + behind + count - 1;
      members += count;
    });
    bitmap_->Count(newLast);
    next_ += (newLast - last) * Step();
    set_->count_ += members;
  }

 private:
  static constexpr uint64_t kNone = UINT64_MAX;

  // Difference between the keys of consecutive positions.
  uint64_t Step() const { return static_cast<uint32_t>(base_) ? 1 : uint64_t{1} << 32; }
  uint32_t GetNextBitmapIndex() const { return static_cast<uint32_t>((next_ - base_) / Step()); }

  void StartRun(const PackedPosition& position) {  // `position` must have one or two parts
    const uint64_t offset = GetDistanceFromBase(position);
    if (offset >= Set::kGroupSpan) return StartGroup(position);
    AddRunOrBitmap(static_cast<uint32_t>(offset));
  }
  void AddRunOrBitmap(uint32_t distance) {
    if (!bitmap_ && set_->runs_.size() - set_->groups_.back().run == Set::kMaxRuns) ConvertRunsToBitmap();
    if (!bitmap_) AddRun(distance);
  }
  // Returns the distance of the position from the first member in the last group, or kNone if the position
  // can't be in this group.
  uint64_t GetDistanceFromBase(const PackedPosition& position) const {
    if (static_cast<uint32_t>(position.key | base_) == 0) return (position.key - base_) >> 32;
    return static_cast<uint32_t>(base_) != 0 && (position.key ^ base_) >> 32 == 0 ? position.key - base_
                                                                                  : kNone;
  }
  void ConvertRunsToBitmap();  // converts the last group
  void MarkInBitmap(const PackedPosition& position, uint32_t count) {
    const uint64_t offset = (position.key - base_) / Step();
    if (offset >= Set::kGroupSpan) return;  // the last run continues after the end of the bitmap
    const auto first = static_cast<uint32_t>(offset);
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
  // The key of the first member in the last group, and the key that would continue the last run. Both are
  // kNone if their positions have more than two parts.
  uint64_t base_ = kNone, next_ = kNone;
  PositionBitmap* bitmap_ = nullptr;  // bitmap of the last group, or null
};

Set Union(const Set& a, const Set& b);
Set Union(std::vector<const Set*> sets);
Set Intersection(const Set& a, const Set& b);
Set Intersection(std::vector<const Set*> sets);
Set SymmetricDifference(const Set& a, const Set& b);  // members of exactly one of the sets
Set Difference(const Set& a, const Set& b);           // members of `a` that aren't in `b`
// Removes members from `base` and then adds others. The result also contains members that are in both `added`
// and `removed`.
Set Merge(const Set& base, const Set& added, const Set& removed);

Set SelectRange(const Set& set, const CTumbler& from, const CTumbler& to);  // from <= member < to
// Removes the members for which from < member < to.
Set RemoveRange(const Set& set, const CTumbler& from, const CTumbler& to);
Set Slice(const Set& set, uint32_t first, uint32_t count);

bool Intersects(const Set& a, const Set& b);
bool IsSubset(const Set& subset, const Set& set);

}  // namespace storage
