// Ranges of records, such as the text under each heading of a level.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "engine/storage/record_sets/record_set.h"

namespace storage {

// Specifies how many records in a section are in a range: none of them (None), all of them in the same range
// (Whole), or only some of them or in different ranges (Part).
enum class RANGECONTAINED : uint8_t { None = 0, Whole = 1, Part = 2 };

// Returns the end of the range that starts with this record. The infobase provides this function.
using FindRangeEnd = std::function<CTumbler(const CTumbler& start)>;

// Ranges of positions in increasing order, which don't overlap. A range includes its start but not its end,
// so the next range can start where this one ends. When the object is used as a CBasicSet, its members are
// the starts of the ranges.
class CRangeSet : public CBasicSet {
 public:
  CRangeSet() = default;

  // Creates a range from each break to the next one. A break is a record at which the previous range ends,
  // such as a heading. The last range ends after all records.
  static CRangeSet FromBreaks(const Set& breaks);
  // Creates a range for each record in `level`. The range ends at the first break after the record.
  static CRangeSet FromLevel(const Set& level, const Set& breaks);

  // Appends a range after the last one. Empty ranges are ignored.
  void Append(const PackedPosition& start, const PackedPosition& end);
  void Append(const CTumbler& start, const CTumbler& end) {
    Append(PackedPosition(start), PackedPosition(end));
  }
  void Add(const CTumbler& from, const CTumbler& to);     // merges the new range with ranges that it touches
  void Remove(const CTumbler& from, const CTumbler& to);  // shortens or divides ranges if necessary
  // `AddBoundary` updates the ranges when a record becomes a boundary, such as a new heading, and
  // `RemoveBoundary` when it no longer is one. If `startsRange` is true, a new range starts with the record,
  // even within another range. Otherwise, the record only ends the range that contains it.
  void AddBoundary(const CTumbler& position, bool startsRange, const FindRangeEnd& findRangeEnd);
  void RemoveBoundary(const CTumbler& position, const FindRangeEnd& findRangeEnd);

  const Set& Starts() const { return starts_; }
  const Set& Ends() const { return ends_; }  // one end for each start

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
  // Finds the range that contains the position. If there is one, `order` is 0 in the result.
  SearchResult FindTumbler(const CTumbler& position) const override;
  // Finds the range that starts at the position. If there is one, `order` is 0 in the result.
  SearchResult FindExactTumbler(const CTumbler& position) const override;
  std::unique_ptr<CBasicSet> Duplicate() const override { return std::make_unique<CRangeSet>(*this); }
  const Set& GetOrderedSet() const override { return starts_; }

  friend bool operator==(const CRangeSet& a, const CRangeSet& b) {
    return a.starts_ == b.starts_ && a.ends_ == b.ends_;
  }

 private:
  // Replaces the ranges from `first` to `end`, excluding `end`.
  void Replace(uint32_t first, uint32_t end, const CRangeSet& ranges);
  uint32_t FindFirstRangeEndingAfter(const CTumbler& position) const;

  Set starts_, ends_;
};

CRangeSet RangesWithHits(const CRangeSet& ranges, const Set& hits);  // ranges that contain a hit
// Returns the ranges in `a` that don't start within a range in `b`.
CRangeSet Difference(const CRangeSet& a, const CRangeSet& b);

Set Intersect(const Set& set, const CRangeSet& ranges);  // records of the set that are in a range
Set GetStartsOfRangesWithHits(const CRangeSet& ranges, const Set& hits);
Set GetStartsOfRangesWithoutHits(const CRangeSet& ranges, const Set& hits);

}  // namespace storage
