// Several sets passed in one walk, run by run.
#pragma once

#include "engine/storage/sets/record_set.h"

namespace storage {

// In place of a function: these members are of no interest and are skipped quickly.
struct SkipMembers {
  void operator()(const SetCursor&, uint32_t) const {}
};

template <class Take>
void VisitRemaining(SetCursor& set, Take&& visit) {
  while (!set.AtEnd()) {
    visit(set, set.CountLeftInRun());
    set.Skip(set.CountLeftInRun());
  }
}

template <class Take>
constexpr bool kSkipsMembers = std::is_same_v<std::remove_cvref_t<Take>, SkipMembers>;

// The members of a run that lie before another set's next one.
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

// What comes next in sets that are not at their ends.
template <class InA, class InB, class InBoth>
void VisitNext(SetCursor& a, SetCursor& b, InA&& inA, InB&& inB, InBoth&& inBoth) {
  const int order = Compare(a.GetPackedPosition(), b.GetPackedPosition());
  if (order < 0) {
    VisitMembersBefore(b, a, inA);
  } else if (order > 0) {
    VisitMembersBefore(a, b, inB);
  } else {
    const uint32_t both = std::min(a.CountLeftInRun(), b.CountLeftInRun());
    inBoth(a, b, both);
    a.Skip(both);
    b.Skip(both);
  }
}

// Takes, in order, all members from where the cursors stand. Each call gets a cursor and how many members of
// its run from there on are meant; `inBoth` gets both cursors.
template <class InA, class InB, class InBoth>
void VisitBoth(SetCursor& a, SetCursor& b, InA&& inA, InB&& inB, InBoth&& inBoth) {
  while (!a.AtEnd() && !b.AtEnd()) VisitNext(a, b, inA, inB, inBoth);
  if constexpr (!kSkipsMembers<InA>) VisitRemaining(a, inA);
  if constexpr (!kSkipsMembers<InB>) VisitRemaining(b, inB);
}

// The members that all cursors meet; there must be a cursor. At each call all of them stand on the
// same member; `take` gets how many members of their runs from there on are meant.
template <class Take>
void VisitIntersection(std::span<SetCursor> cursors, Take&& visit) {
  SetCursor& lead = cursors[0];
  while (!lead.AtEnd()) {
    uint32_t shared = lead.CountLeftInRun();
    for (SetCursor& other : cursors.subspan(1)) {
      other.SkipTo(lead.GetPackedPosition());
      if (other.AtEnd()) return;
      if (other.GetPackedPosition() != lead.GetPackedPosition()) {
        lead.SkipTo(other.GetPackedPosition());
        shared = 0;
        break;
      }
      shared = std::min(shared, other.CountLeftInRun());
    }
    if (!shared) continue;
    visit(shared);
    for (SetCursor& cursor : cursors) cursor.Skip(shared);
  }
}

}  // namespace storage
