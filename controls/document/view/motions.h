// The ways of the caret through the text. With `extend` the anchor stays. Each leaves the caret in view.
#pragma once

#include "controls/document/view/view.h"

namespace document {

enum class Way { kBack, kForward };

// False when the text ended before.
bool MoveByCharacters(View& view, Way way, uint32_t count, bool extend);
void MoveByWord(View& view, Way way, bool extend);
void MoveByCell(View& view, Way way, bool extend);
void MoveByLines(View& view, Way way, uint32_t count, bool extend);
void MoveByPage(View& view, Way way, bool extend);
void MoveToEndOfLine(View& view, Way way, bool extend);
void MoveToEndOfParagraph(View& view, Way way, bool extend);
void MoveToEndOfText(View& view, Way way, bool extend);
// These two throw when there is no link.
void MoveToEndOfLink(View& view, Way way, bool extend);
// Over any number of records. It may throw out of `beforeRecord`; then the caret has stayed.
void MoveToNextLink(View& view, Way way, const std::function<void()>& beforeRecord);

// The whole stretch of a field that the caret touches; false when it touches none.
bool SelectField(View& view, const tagTAVID& field);
// The word that holds the character, or else the last one before it.
void SelectWord(View& view, Position character);
// Selects, and brings the caret into view when it is not wholly there.
void SelectAndShow(View& view, Position anchor, Position caret);

// The first character from there on that shows, and the last one before it that does.
Position ShownFrom(LoadedRecords& records, Position position);
std::optional<Position> ShownBefore(LoadedRecords& records, Position position);
// The caret, or for whoever has scrolled away from it, a place in view that lies in its column.
Position StartAtGoal(View& view);

// The characters around one that have the same link as it.
Stretch LinkAround(const Record& record, uint32_t offset);
// How far a page key scrolls.
int64_t PageStep(int32_t extent);

}  // namespace document
