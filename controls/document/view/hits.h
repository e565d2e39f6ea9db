// The ways to hits, partitions, destinations and bookmarks. Those that move throw when there is no such
// place.
#pragma once

#include "controls/document/view/motions.h"

namespace document {

// A link or a note, and the text that it belongs to.
struct LinkOccurrence {
  LinkPtr link;
  uint32_t record = 0;
  CharacterRange stretch;
  bool isNote = false;
};

// A stretch of marked words, or a link whose own text holds hits.
struct HitLocation {
  uint32_t record = 0;
  CharacterRange stretch;

  bool operator==(const HitLocation&) const = default;
};
// The one that the caret is in, or else right behind.
std::optional<HitLocation> FindCurrentHit(View& view);

// These two tell when they have stopped at a link or note whose text holds hits. Going forward, the outermost
// hit is the first one; going back, the caret ends behind the last one.
std::optional<LinkOccurrence> GoToOutermostHit(View& view, MoveDirection direction);
std::optional<LinkOccurrence> GoToNextHit(View& view, MoveDirection direction);
bool HasNextHit(View& view, MoveDirection direction);
// Counted from 1, without those that only a link or note opens; the record's start when it has no such hit.
void GoToRecordHit(View& view, uint32_t record, uint32_t hitNumber);

void GoToOutermostPartition(View& view, MoveDirection direction);
void GoToNextPartition(View& view, MoveDirection direction);
bool HasNextPartition(View& view, MoveDirection direction);

// The first place of a destination or a bookmark.
void GoToMark(View& view, Mark::Kind kind, const tagTAVID& id);

}  // namespace document
