// Several sets passed in one walk, run by run.
#pragma once

#include "engine/storage/sets/record_set.h"

namespace storage {

// In place of a function: these members are of no interest and are skipped quickly.
struct Skipped {
  void operator()(const SetCursor&, uint32_t) const {}
};

template <class Take>
void WalkRest(SetCursor& set, Take&& take) {
  while (!set.AtEnd()) {
    take(set, set.RunLeft());
    set.Skip(set.RunLeft());
  }
}

template <class Take>
constexpr bool kSkips = std::is_same_v<std::remove_cvref_t<Take>, Skipped>;

// The members of a run that lie before another set's next one.
template <class Take>
void PassUpTo(const SetCursor& other, SetCursor& set, Take&& take) {
  const uint32_t before = set.RunBefore(other.At());
  take(set, before);
  if constexpr (kSkips<Take>) {
    set.SkipTo(other.At());
  } else {
    set.Skip(before);
  }
}

// What comes next in sets that are not at their ends.
template <class InA, class InB, class InBoth>
void StepTogether(SetCursor& a, SetCursor& b, InA&& inA, InB&& inB, InBoth&& inBoth) {
  const int order = Compare(a.At(), b.At());
  if (order < 0) {
    PassUpTo(b, a, inA);
  } else if (order > 0) {
    PassUpTo(a, b, inB);
  } else {
    const uint32_t both = std::min(a.RunLeft(), b.RunLeft());
    inBoth(a, b, both);
    a.Skip(both);
    b.Skip(both);
  }
}

// Takes, in order, all members from where the cursors stand. Each call gets a cursor and how many members of
// its run from there on are meant; `inBoth` gets both cursors.
template <class InA, class InB, class InBoth>
void WalkTogether(SetCursor& a, SetCursor& b, InA&& inA, InB&& inB, InBoth&& inBoth) {
  while (!a.AtEnd() && !b.AtEnd()) StepTogether(a, b, inA, inB, inBoth);
  if constexpr (!kSkips<InA>) WalkRest(a, inA);
  if constexpr (!kSkips<InB>) WalkRest(b, inB);
}

// The members that all cursors meet; there must be a cursor. At each call all of them stand on the
// same member; `take` gets how many members of their runs from there on are meant.
template <class Take>
void WalkShared(std::span<SetCursor> cursors, Take&& take) {
  SetCursor& lead = cursors[0];
  while (!lead.AtEnd()) {
    uint32_t shared = lead.RunLeft();
    for (SetCursor& other : cursors.subspan(1)) {
      other.SkipTo(lead.At());
      if (other.AtEnd()) return;
      if (other.At() != lead.At()) {
        lead.SkipTo(other.At());
        shared = 0;
        break;
      }
      shared = std::min(shared, other.RunLeft());
    }
    if (!shared) continue;
    take(shared);
    for (SetCursor& cursor : cursors) cursor.Skip(shared);
  }
}

}  // namespace storage
