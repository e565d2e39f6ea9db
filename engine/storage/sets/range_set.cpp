/*
 * Keeps ranges as two sets, starts and ends, where equal ordinals make a pair and the end itself
 * lies outside. Edits find the ordinals they touch, build the new ranges aside and let Replace
 * swap them into both sets, so that the pairs hold. Lookups search the ends first, since only the
 * first range that ends behind a position can contain it. Ranges and hits are matched by cursors
 * that move forward together.
 */
#include "engine/storage/sets/range_set.h"

namespace storage {
namespace {

// Visits the ranges that hold a member: `found` gets the members, standing on the first one in the range, and
// the range's end, and may move the members on within it.
template <class Take>
void WalkRangesWithHits(const CRangeSet& ranges, const Set& hits, Take&& found) {
  SetCursor start(ranges.Starts()), end(ranges.Ends()), at(hits);
  while (!start.AtEnd()) {
    at.SkipTo(start.At());
    if (at.AtEnd()) return;
    if (at.At() < end.At()) {
      found(start, end, at);
      start.Next();
      end.Next();
      continue;
    }
    end.SkipTo(at.At());  // the first range that reaches beyond the member
    if (!end.AtEnd() && end.At() == at.At()) end.Next();
    // Pairs the start with its end again: with ranges 2-5 and 7-9 and a member 5, the end moves on
    // to 9 and the start to 7.
    start.SkipToOrdinal(end.Ordinal());
  }
}

}  // namespace

CRangeSet CRangeSet::FromBreaks(const Set& breaks) {
  CRangeSet ranges;
  if (breaks.Empty()) return ranges;
  ranges.starts_ = breaks;
  // Each break ends the range before it: 4 and 9 give 4-9 and 9-End.
  ranges.ends_ = Slice(breaks, 1, breaks.GetCount());
  ranges.ends_.Add(CTumbler::End());
  return ranges;
}

CRangeSet CRangeSet::FromLevel(const Set& level, const Set& breaks) {
  CRangeSet ranges;
  if (breaks.Empty()) return ranges;
  SetWriter starts(ranges.starts_), ends(ranges.ends_);
  SetCursor end(breaks);
  for (SetCursor start(level); !start.AtEnd();) {
    end.SkipTo(start.At());
    // A break at the start itself can't end the range. Level 2, 3, 8 with breaks 2, 6, 8 gives 2-6
    // and 8-End; 3 is passed over, as it lies in the first range.
    if (!end.AtEnd() && end.At() == start.At()) end.Next();
    starts.Append(start.At());
    if (end.AtEnd()) {
      ends.Append(CTumbler::End());
      break;
    }
    ends.Append(end.At());
    start.Next();
    start.SkipTo(end.At());
  }
  return ranges;
}

void CRangeSet::Append(const Place& start, const Place& end) {
  // Remove relies on empty and reversed ranges being dropped here.
  if (!(start < end)) return;
  SetWriter(starts_).Append(start);
  SetWriter(ends_).Append(end);
}

uint32_t CRangeSet::FirstEndingBehind(const CTumbler& position) const {
  Found end = ends_.FindTumbler(position);
  // A position equal to an end is already outside that range: with ends 5 and 9, position 5 gives
  // range 1.
  return end.order < 0 ? GetCount() : end.ordinal + (end.order == 0);
}

void CRangeSet::Replace(uint32_t first, uint32_t last, const CRangeSet& ranges) {
  auto replace = [&](Set& own, const Set& other) {
    Set before = Slice(own, 0, first), behind = Slice(own, last, own.GetCount());
    own = Union({&before, &other, &behind});
  };
  replace(starts_, ranges.starts_);
  replace(ends_, ranges.ends_);
}

void CRangeSet::Add(const CTumbler& from, const CTumbler& to) {
  if (!(from < to)) return;
  uint32_t first = ends_.LowerBound(from);
  // Ranges that only touch are joined too: adding 5-8 to 2-5 and 8-9 leaves 2-9.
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
  uint32_t first = FirstEndingBehind(from), last = starts_.LowerBound(to);
  if (!(from < to) || first >= last) return;
  CRangeSet kept;
  // Cutting 4-6 out of 2-9 keeps 2-4 and 6-9; cutting 1-4 keeps just 4-9, as the first piece is
  // reversed.
  kept.Append(starts_.At(first), from);
  kept.Append(to, ends_.At(last - 1));
  Replace(first, last, kept);
}

void CRangeSet::AddBoundary(const CTumbler& position, bool split, const RangeEndOf& endOf) {
  uint32_t range = FirstEndingBehind(position);
  if (range == GetCount() || starts_.Contains(position) || ends_.Contains(position)) return;
  CTumbler start = starts_.At(range), end = ends_.At(range);
  CRangeSet changed;
  if (start < position) {
    changed.Append(start, position);
    // Without a split, what lay behind the position is given up.
    if (split) changed.Append(position, end);
    Replace(range, range + 1, changed);
  } else if (split) {
    // The new range may not run into the next one.
    changed.Append(position, std::min(endOf(position), start));
    Replace(range, range, changed);
  }
}

void CRangeSet::RemoveBoundary(const CTumbler& position, const RangeEndOf& endOf) {
  Found start = starts_.FindTumbler(position), end = ends_.FindTumbler(position);
  CRangeSet changed;
  if (start.order == 0 && end.order == 0) {
    // The position parted two touching ranges, which become one.
    changed.Append(starts_.At(end.ordinal), ends_.At(start.ordinal));
    Replace(end.ordinal, start.ordinal + 1, changed);
  } else if (start.order == 0) {
    Replace(start.ordinal, start.ordinal + 1, changed);
  } else if (end.order == 0) {
    // The range has lost its end and gets the one that belongs to its start, but stops where the
    // next range begins.
    CTumbler first = starts_.At(end.ordinal), last = endOf(first);
    if (end.ordinal + 1 < GetCount()) last = std::min(last, starts_.At(end.ordinal + 1));
    changed.Append(first, last);
    Replace(end.ordinal, end.ordinal + 1, changed);
  }
}

RANGECONTAINED CRangeSet::RangeIn(const CTumbler& from, const CTumbler& to) const {
  uint32_t range = FirstEndingBehind(from);
  if (range == GetCount() || to <= starts_.At(range)) return RANGECONTAINED::None;
  // Just one range is looked at, so 4-6 over the touching ranges 2-5 and 5-9 is a Part.
  return starts_.At(range) <= from && to <= ends_.At(range) ? RANGECONTAINED::Whole : RANGECONTAINED::Part;
}

Found CRangeSet::FindTumbler(const CTumbler& position) const {
  uint32_t range = FirstEndingBehind(position);
  if (range == GetCount()) return {-1, range - 1};
  return {starts_.At(range) <= position ? 0 : 1, range};
}

Found CRangeSet::FindExactTumbler(const CTumbler& position) const {
  Found found = FindTumbler(position);
  if (found.order == 0 && starts_.At(found.ordinal) != position) found.order = 1;
  return found;
}

CRangeSet WithHits(const CRangeSet& ranges, const Set& hits) {
  CRangeSet result;
  WalkRangesWithHits(ranges, hits, [&](const SetCursor& start, const SetCursor& end, const SetCursor&) {
    result.Append(start.At(), end.At());
  });
  return result;
}

CRangeSet Difference(const CRangeSet& a, const CRangeSet& b) {
  CRangeSet result;
  // Ranges are kept or dropped whole, judged by their starts alone.
  for (SetCursor start(a.Starts()), end(a.Ends()); !start.AtEnd(); start.Next(), end.Next())
    if (!b.Contains(start.Position())) result.Append(start.At(), end.At());
  return result;
}

Set Within(const Set& set, const CRangeSet& ranges) {
  Set result;
  SetWriter out(result);
  WalkRangesWithHits(ranges, set, [&](const SetCursor&, const SetCursor& end, SetCursor& at) {
    // Leaves the cursor on the first member past the range, from where the walk goes on.
    while (uint32_t inside = at.RunBefore(end.At())) {
      out.Append(at.At(), inside);
      at.Skip(inside);
    }
  });
  return result;
}

Set StartsWithHits(const CRangeSet& ranges, const Set& hits) {
  return WithHits(ranges, hits).Starts();
}
Set StartsWithoutHits(const CRangeSet& ranges, const Set& hits) {
  // Starts can stand for their ranges, as no two ranges share one.
  return Difference(ranges.Starts(), StartsWithHits(ranges, hits));
}

}  // namespace storage
