// Functions that visit the members of several sets at the same time, run by run.
#pragma once

#include "engine/storage/record_sets/record_set.h"

namespace storage {

// To skip members quickly, pass this to the following functions instead of a function that visits them.
struct SkipMembers {
  void operator()(const SetCursor&, uint32_t) const {}
};

template <class Take>
void VisitRemaining(SetCursor& set, Take&& visit) {
  while (!set.AtEnd()) {
    visit(set, set.CountRemainingInRun());
    set.Skip(set.CountRemainingInRun());
  }
}

template <class Take>
constexpr bool kSkipsMembers = std::is_same_v<std::remove_cvref_t<Take>, SkipMembers>;

// Visits the members in the current run of `set` that are before the next member of `other`.
template <class Take>
void VisitMembersBefore(const SetCursor& other, SetCursor& set, Take&& visit) {
  const uint32_t before = set.CountInRunBefore(other.GetPackedPosition());
  visit(set, before);
  if constexpr (kSkipsMembers<Take>) {
    set.SkipTo(other.GetPackedPosition());
  } else {
    set.Skip(before);
  }
}

// Visits the next members that are in only one of two sets, or the next ones that are in both. Neither cursor
// may be at the end.
template <class InA, class InB, class InBoth>
void VisitNext(SetCursor& a, SetCursor& b, InA&& inA, InB&& inB, InBoth&& inBoth) {
  const int order = Compare(a.GetPackedPosition(), b.GetPackedPosition());
  if (order < 0) {
    VisitMembersBefore(b, a, inA);
  } else if (order > 0) {
    VisitMembersBefore(a, b, inB);
  } else {
    const uint32_t both = std::min(a.CountRemainingInRun(), b.CountRemainingInRun());
    inBoth(a, b, both);
    a.Skip(both);
    b.Skip(both);
  }
}

// Visits the remaining members of two sets in increasing order. Calls `inA` and `inB` for members that are in
// only one set, and `inBoth` for members of both. The arguments are the cursor, or both cursors, and the
// number of consecutive members to process, starting at the cursor.
template <class InA, class InB, class InBoth>
void VisitBoth(SetCursor& a, SetCursor& b, InA&& inA, InB&& inB, InBoth&& inBoth) {
  while (!a.AtEnd() && !b.AtEnd()) VisitNext(a, b, inA, inB, inBoth);
  if constexpr (!kSkipsMembers<InA>) VisitRemaining(a, inA);
  if constexpr (!kSkipsMembers<InB>) VisitRemaining(b, inB);
}

// Visits the members that all sets have in common. There must be at least one cursor. When `visit` is called,
// all cursors are on the same member. The argument is the number of consecutive members to process, starting
// with this one.
template <class Take>
void VisitIntersection(std::span<SetCursor> cursors, Take&& visit) {
  // Look up the members of the smallest set in all others.
  SetCursor& lead = *std::ranges::min_element(cursors, {}, &SetCursor::GetSetSize);
  while (!lead.AtEnd()) {
    uint32_t shared = lead.CountRemainingInRun();
    for (SetCursor& other : cursors) {
      if (&other == &lead) continue;
      other.SkipTo(lead.GetPackedPosition());
      if (other.AtEnd()) return;
      if (other.GetPackedPosition() != lead.GetPackedPosition()) {
        lead.SkipTo(other.GetPackedPosition());
        shared = 0;
        break;
      }
      shared = std::min(shared, other.CountRemainingInRun());
    }
    if (!shared) continue;
    visit(shared);
    for (SetCursor& cursor : cursors) cursor.Skip(shared);
  }
}

}  // namespace storage
