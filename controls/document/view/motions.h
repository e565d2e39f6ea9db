// The ways of the caret through the text. With `extend` the anchor stays. Each leaves the caret in view.
#pragma once

#include "controls/document/view/view.h"

namespace document {

enum class MoveDirection { kBack, kForward };

// False when the text ended before.
bool MoveByCharacters(View& view, MoveDirection direction, uint32_t count, bool extend);
void MoveByWord(View& view, MoveDirection direction, bool extend);
void MoveByCell(View& view, MoveDirection direction, bool extend);
void MoveByLines(View& view, MoveDirection direction, uint32_t count, bool extend);
void MoveByPage(View& view, MoveDirection direction, bool extend);
void MoveToEndOfLine(View& view, MoveDirection direction, bool extend);
void MoveToEndOfParagraph(View& view, MoveDirection direction, bool extend);
void MoveToEndOfText(View& view, MoveDirection direction, bool extend);
// These two throw when there is no link.
void MoveToEndOfLink(View& view, MoveDirection direction, bool extend);
// Over any number of records. It may throw out of `beforeRecord`; then the caret has stayed.
void MoveToNextLink(View& view, MoveDirection direction, const std::function<void()>& beforeRecord);

// The whole stretch of a field that the caret touches; false when it touches none.
bool SelectField(View& view, const tagTAVID& field);
// The word that holds the character, or else the last one before it.
void SelectWord(View& view, Position character);
// Selects, and brings the caret into view when it is not wholly there.
void SelectAndShow(View& view, Position anchor, Position caret);

// The first character from there on that shows, and the last one before it that does.
Position FindVisibleFrom(LoadedRecords& records, Position position);
std::optional<Position> FindVisibleBefore(LoadedRecords& records, Position position);
// The caret, or for whoever has scrolled away from it, a place in view that lies in its column.
Position GetMovementStart(View& view);

// The characters around one that have the same link as it.
CharacterRange FindLinkRange(const Record& record, uint32_t offset);
// How far a page key scrolls.
int64_t GetPageScrollDistance(int32_t viewSize);

}  // namespace document
