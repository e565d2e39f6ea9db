/*
 * Keeps sorted, non-overlapping ranges as two parallel sets, where the same ordinal in `starts_`
 * and `ends_` belongs to one range. The editing methods search for the affected ordinals, build
 * the new ranges in a small CRangeSet and pass both to Replace, which changes the two sets alike.
 * The free functions at the end combine ranges with hits or with other ranges. Those that look for
 * hits share WalkRangesWithHits, which moves its cursors forward in a single pass.
 */
#include "engine/storage/record_sets/range_set.h"

namespace storage {
namespace {

// Calls `found` for each range that contains a hit. The arguments are cursors for the start of the range, its
// end and the first hit in it. `found` can move the last cursor forward to other hits in the range.
template <class Take>
void WalkRangesWithHits(const CRangeSet& ranges, const Set& hits, Take&& found) {
  SetCursor start(ranges.Starts()), end(ranges.Ends()), at(hits);
  while (!start.AtEnd()) {
    at.SkipTo(start.GetPackedPosition());
    if (at.AtEnd()) return;
    if (at.GetPackedPosition() < end.GetPackedPosition()) {
      found(start, end, at);
      start.Next();
      end.Next();
      continue;
    }
    end.SkipTo(at.GetPackedPosition());  // the first range that ends at the hit or after it; a range doesn't
                                         // contain its end
    if (!end.AtEnd() && end.GetPackedPosition() == at.GetPackedPosition()) end.Next();
    // `start` and `end` must stay on the same ordinal. For ranges 2-4 and 4-6 and a hit at 4,
    // `end` moves from 4 to 6 because the first range excludes 4, and `start` follows to the
    // second range.
    start.SkipToOrdinal(end.Ordinal());
  }
}

}  // namespace

CRangeSet CRangeSet::FromBreaks(const Set& breaks) {
  CRangeSet ranges;
  if (breaks.Empty()) return ranges;
  ranges.starts_ = breaks;
  // Each break except the first also ends the range before it: breaks 5 and 9 give the ends 9 and
  // AfterAllRecords, so both sets have equally many members.
  ranges.ends_ = Slice(breaks, 1, breaks.GetCount());
  ranges.ends_.Add(CTumbler::AfterAllRecords());
  return ranges;
}

CRangeSet CRangeSet::FromLevel(const Set& level, const Set& breaks) {
  CRangeSet ranges;
  if (breaks.Empty()) return ranges;
  SetWriter starts(ranges.starts_), ends(ranges.ends_);
  SetCursor end(breaks);
  for (SetCursor start(level); !start.AtEnd();) {
    end.SkipTo(start.GetPackedPosition());
    // The record is usually a break itself, and it must not end its own range.
    if (!end.AtEnd() && end.GetPackedPosition() == start.GetPackedPosition()) end.Next();
    starts.Append(start.GetPackedPosition());
    if (end.AtEnd()) {
      ends.Append(CTumbler::AfterAllRecords());
      // This range reaches behind all records, so any further record of the level would lie within
      // it.
      break;
    }
    ends.Append(end.GetPackedPosition());
    start.Next();
    // Skips records of the level that aren't breaks and lie in the range just written. Otherwise,
    // the ranges would overlap.
    start.SkipTo(end.GetPackedPosition());
  }
  return ranges;
}

void CRangeSet::Append(const PackedPosition& start, const PackedPosition& end) {
  // Remove relies on this test: it passes pieces that may be empty or reversed and expects them to
  // vanish.
  if (!(start < end)) return;
  SetWriter(starts_).Append(start);
  SetWriter(ends_).Append(end);
}

// Returns GetCount() if no range ends after the position. An end equal to the position doesn't
// count, because the range excludes it, so the next ordinal is returned.
uint32_t CRangeSet::FindFirstRangeEndingAfter(const CTumbler& position) const {
  SearchResult end = ends_.FindTumbler(position);
  return end.order < 0 ? GetCount() : end.ordinal + (end.order == 0);
}

// If `first` equals `end`, nothing is removed and `ranges` is inserted there. The new ranges must
// fit between their neighbours without sharing a start or an end with them, because a union would
// drop the duplicate and the two sets would no longer match.
void CRangeSet::Replace(uint32_t first, uint32_t end, const CRangeSet& ranges) {
  auto replace = [&](Set& own, const Set& other) {
    Set before = Slice(own, 0, first), behind = Slice(own, end, own.GetCount());
    own = Union({&before, &other, &behind});
  };
  replace(starts_, ranges.starts_);
  replace(ends_, ranges.ends_);
}

void CRangeSet::Add(const CTumbler& from, const CTumbler& to) {
  if (!(from < to)) return;
  // Ranges that merely touch the new one count too: `first` is the first range that ends at `from`
  // or later, and `last` is the number of ranges that start at `to` or earlier. Adding 4-6 to 2-4
  // and 6-8 gives 0 and 2, so all three become 2-8.
  uint32_t first = ends_.LowerBound(from);
  uint32_t last = starts_.LowerBound(to) + starts_.Contains(to);
  CRangeSet joined;
  if (first < last) {
    joined.Append(std::min(from, starts_.At(first)), std::max(to, ends_.At(last - 1)));
  } else {
    joined.Append(from, to);
  }
  Replace(first, std::max(first, last), joined);
}

void CRangeSet::Remove(const CTumbler& from, const CTumbler& to) {
  uint32_t first = FindFirstRangeEndingAfter(from), last = starts_.LowerBound(to);
  // An empty section has to be refused here. Removing 4-4 from 2-8 would otherwise divide it into
  // 2-4 and 4-8.
  if (!(from < to) || first >= last) return;
  CRangeSet kept;
  kept.Append(starts_.At(first), from);
  kept.Append(to, ends_.At(last - 1));
  Replace(first, last, kept);
}

void CRangeSet::AddBoundary(const CTumbler& position, bool startsRange, const FindRangeEnd& findRangeEnd) {
  uint32_t range = FindFirstRangeEndingAfter(position);
  // Nothing changes behind the last range or where a boundary already exists.
  if (range == GetCount() || starts_.Contains(position) || ends_.Contains(position)) return;
  CTumbler start = starts_.At(range), end = ends_.At(range);
  CRangeSet changed;
  // The position is strictly inside the range. Without `startsRange`, the records from the
  // position to the old end are then in no range.
  if (start < position) {
    changed.Append(start, position);
    if (startsRange) changed.Append(position, end);
    Replace(range, range + 1, changed);
  } else if (startsRange) {
    // The position is in a gap before `range`, so the new range must stop where that one starts,
    // even if `findRangeEnd` returns a later record.
    changed.Append(position, std::min(findRangeEnd(position), start));
    Replace(range, range, changed);
  }
}

void CRangeSet::RemoveBoundary(const CTumbler& position, const FindRangeEnd& findRangeEnd) {
  SearchResult start = starts_.FindTumbler(position), end = ends_.FindTumbler(position);
  CRangeSet changed;
  // One range ends here and the next one starts here, so they are joined: removing 9 from 5-9 and
  // 9-12 leaves 5-12.
  if (start.order == 0 && end.order == 0) {
    changed.Append(starts_.At(end.ordinal), ends_.At(start.ordinal));
    Replace(end.ordinal, start.ordinal + 1, changed);
  } else if (start.order == 0) {
    // `changed` is empty, so the range is deleted.
    Replace(start.ordinal, start.ordinal + 1, changed);
  } else if (end.order == 0) {
    // The range lost its end and grows to the next one, but not into the range that follows.
    CTumbler first = starts_.At(end.ordinal), last = findRangeEnd(first);
    if (end.ordinal + 1 < GetCount()) last = std::min(last, starts_.At(end.ordinal + 1));
    changed.Append(first, last);
    Replace(end.ordinal, end.ordinal + 1, changed);
  }
}

RANGECONTAINED CRangeSet::RangeIn(const CTumbler& from, const CTumbler& to) const {
  uint32_t range = FindFirstRangeEndingAfter(from);
  if (range == GetCount() || to <= starts_.At(range)) return RANGECONTAINED::None;
  // Two ranges that touch don't add up: for 2-4 and 4-6, the section 3-5 is Part.
  return starts_.At(range) <= from && to <= ends_.At(range) ? RANGECONTAINED::Whole : RANGECONTAINED::Part;
}

SearchResult CRangeSet::FindTumbler(const CTumbler& position) const {
  uint32_t range = FindFirstRangeEndingAfter(position);
  // The order -1 means that the position is behind all ranges, and the ordinal is that of the last
  // one. Without ranges, it wraps to 0xFFFFFFFF.
  if (range == GetCount()) return {-1, range - 1};
  return {starts_.At(range) <= position ? 0 : 1, range};
}

SearchResult CRangeSet::FindExactTumbler(const CTumbler& position) const {
  SearchResult found = FindTumbler(position);
  // For a position inside a range but not at its start, the ordinal remains that of the containing
  // range.
  if (found.order == 0 && starts_.At(found.ordinal) != position) found.order = 1;
  return found;
}

CRangeSet RangesWithHits(const CRangeSet& ranges, const Set& hits) {
  CRangeSet result;
  WalkRangesWithHits(ranges, hits, [&](const SetCursor& start, const SetCursor& end, const SetCursor&) {
    result.Append(start.GetPackedPosition(), end.GetPackedPosition());
  });
  return result;
}

CRangeSet Difference(const CRangeSet& a, const CRangeSet& b) {
  CRangeSet result;
  // Just the start of each range in `a` is tested. A range that starts before one in `b` and runs
  // into it is kept whole.
  for (SetCursor start(a.Starts()), end(a.Ends()); !start.AtEnd(); start.Next(), end.Next())
    if (!b.Contains(start.Position())) result.Append(start.GetPackedPosition(), end.GetPackedPosition());
  return result;
}

Set Intersect(const Set& set, const CRangeSet& ranges) {
  Set result;
  SetWriter out(result);
  WalkRangesWithHits(ranges, set, [&](const SetCursor&, const SetCursor& end, SetCursor& at) {
    // Copies whole runs of consecutive records instead of single ones, until the next hit is
    // outside the range. This also moves the walk's own cursor, so these hits aren't visited
    // again.
    while (uint32_t inside = at.CountInRunBefore(end.GetPackedPosition())) {
      out.Append(at.GetPackedPosition(), inside);
      at.Skip(inside);
    }
  });
  return result;
}

Set GetStartsOfRangesWithHits(const CRangeSet& ranges, const Set& hits) {
  // Returning by value copies the starts before the temporary CRangeSet is destroyed.
  return RangesWithHits(ranges, hits).Starts();
}
Set GetStartsOfRangesWithoutHits(const CRangeSet& ranges, const Set& hits) {
  return Difference(ranges.Starts(), GetStartsOfRangesWithHits(ranges, hits));
}

}  // namespace storage
