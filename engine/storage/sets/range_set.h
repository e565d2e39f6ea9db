// Ranges of records: how the records of an infobase fall under the headings of a level.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "engine/storage/sets/record_set.h"

namespace storage {

// How a span of records lies among the ranges.
enum class RANGECONTAINED : uint8_t { None = 0, Whole = 1, Part = 2 };

// Where the range of a record ends, as the infobase knows it.
using FindRangeEnd = std::function<CTumbler(const CTumbler& start)>;

// Ranges in increasing order without overlap. Each holds the positions from its start up to, not including,
// its end, which may be the start of the next. As a set, its members are the ranges, each read as its start.
class CRangeSet : public CBasicSet {
 public:
  CRangeSet() = default;

  // One range for each break, up to the next one; the last ends behind all records.
  static CRangeSet FromBreaks(const Set& breaks);
  // One range for each record of a level, up to the first break behind it.
  static CRangeSet FromLevel(const Set& level, const Set& breaks);

  void Append(const PackedPosition& start,
              const PackedPosition& end);  // behind the last one; an empty range is left out
  void Append(const CTumbler& start, const CTumbler& end) {
    Append(PackedPosition(start), PackedPosition(end));
  }
  void Add(const CTumbler& from, const CTumbler& to);     // joins what it touches
  void Remove(const CTumbler& from, const CTumbler& to);  // cuts ranges where it must
  // A record comes into the level, or leaves it. `split`: it begins a range of its own, within another's too;
  // otherwise it only ends the range in which it lies.
  void AddBoundary(const CTumbler& position, bool startsRange, const FindRangeEnd& findRangeEnd);
  void RemoveBoundary(const CTumbler& position, const FindRangeEnd& findRangeEnd);

  const Set& Starts() const { return starts_; }
  const Set& Ends() const { return ends_; }  // one for each start

  bool Contains(const CTumbler& position) const { return FindTumbler(position).order == 0; }
  RANGECONTAINED RangeIn(const CTumbler& from, const CTumbler& to) const;

  SetType GetType(SetType = SetType::Any) const override { return SetType::Range; }
  uint32_t GetCount() const override { return starts_.GetCount(); }
  uint32_t GetCount(const CTumbler& from, const CTumbler& to) const override {
    return starts_.GetCount(from, to);
  }
  bool ReadAt(uint32_t ordinal, CTumbler& position) const override {
    return starts_.ReadAt(ordinal, position);
  }
  // 0 when the position lies in the range that the ordinal names.
  SearchResult FindTumbler(const CTumbler& position) const override;
  // 0 only at the start of a range.
  SearchResult FindExactTumbler(const CTumbler& position) const override;
  std::unique_ptr<CBasicSet> Duplicate() const override { return std::make_unique<CRangeSet>(*this); }
  const Set& GetOrderedSet() const override { return starts_; }

  friend bool operator==(const CRangeSet& a, const CRangeSet& b) {
    return a.starts_ == b.starts_ && a.ends_ == b.ends_;
  }

 private:
  // The ranges from `first` up to, not including, `last` give way to these.
  void Replace(uint32_t first, uint32_t end, const CRangeSet& ranges);
  uint32_t FindFirstEndingAfter(const CTumbler& position) const;

  Set starts_, ends_;
};

CRangeSet RangesWithHits(const CRangeSet& ranges, const Set& hits);  // the ranges that hold a member
CRangeSet Difference(const CRangeSet& a, const CRangeSet& b);  // without ranges that begin inside one of b

Set Intersect(const Set& set, const CRangeSet& ranges);  // the members that lie in some range
Set GetStartsOfRangesWithHits(const CRangeSet& ranges, const Set& hits);
Set GetStartsOfRangesWithoutHits(const CRangeSet& ranges, const Set& hits);

}  // namespace storage
