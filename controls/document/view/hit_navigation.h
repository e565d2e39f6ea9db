// Moves the caret to search hits, destinations and bookmarks, and to partitions with hits. A partition is a
// heading with everything below it. Functions that move the caret throw if there is nothing to go to.
#pragma once

#include "controls/document/view/caret_movement.h"

namespace document {

// A link or note, and the range of text to which it belongs.
struct LinkOccurrence {
  LinkPtr link;
  uint32_t record = 0;
  CharacterRange stretch;
  bool isNote = false;
};

// Consecutive words that are highlighted as a hit, or a link whose popup text contains hits.
struct HitLocation {
  uint32_t record = 0;
  CharacterRange stretch;

  bool operator==(const HitLocation&) const = default;
};
// Returns the hit that contains the caret, or that ends directly before it. Returns nothing if text is
// selected.
std::optional<HitLocation> FindCurrentHit(DocumentViewModel& view);

// If the hit is in the popup text of a link or note, the following functions return this link or note, so
// that the caller can open it. `GoToFirstOrLastHit` moves the caret to the start of the first hit for
// kForward, and to the end of the last hit for kBack. If the hit is in a popup text, the caret is always
// placed before the link or note.
std::optional<LinkOccurrence> GoToFirstOrLastHit(DocumentViewModel& view, MoveDirection direction);
std::optional<LinkOccurrence> GoToNextOrPreviousHit(DocumentViewModel& view, MoveDirection direction);
bool HasNextOrPreviousHit(DocumentViewModel& view, MoveDirection direction);
// Moves the caret to a hit in a record. Hits are numbered from 1: first those in the text, and then those in
// the popup texts of links and notes. If there is no such hit, moves to the start of the record.
std::optional<LinkOccurrence> GoToRecordHit(DocumentViewModel& view, uint32_t record, uint32_t hitNumber);

void GoToFirstOrLastPartition(DocumentViewModel& view, MoveDirection direction);
void GoToNextOrPreviousPartition(DocumentViewModel& view, MoveDirection direction);
bool HasNextOrPreviousPartition(DocumentViewModel& view, MoveDirection direction);

// Moves the caret to the first occurrence of a destination or bookmark.
void GoToMark(DocumentViewModel& view, Mark::Kind markKind, const tagTAVID& id);

}  // namespace document
