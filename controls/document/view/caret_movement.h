// Moves the caret, and scrolls it into view. If `extend` is true, the anchor stays where it is, so that the
// text up to the new position of the caret is selected.
#pragma once

#include "controls/document/view/document_view_model.h"

namespace document {

enum class MoveDirection { kBack, kForward };

// Returns false if the text ended before the caret was moved by `count` characters.
bool MoveByCharacters(DocumentViewModel& view, MoveDirection direction, uint32_t count, bool extend);
void MoveByWord(DocumentViewModel& view, MoveDirection direction, bool extend);
void MoveByCell(DocumentViewModel& view, MoveDirection direction, bool extend);
void MoveByLines(DocumentViewModel& view, MoveDirection direction, uint32_t count, bool extend);
void MoveByPage(DocumentViewModel& view, MoveDirection direction, bool extend);
void MoveToEndOfLine(DocumentViewModel& view, MoveDirection direction, bool extend);
void MoveToEndOfParagraph(DocumentViewModel& view, MoveDirection direction, bool extend);
void MoveToEndOfText(DocumentViewModel& view, MoveDirection direction, bool extend);
// Throws if there is no link at the caret.
void MoveToEndOfLink(DocumentViewModel& view, MoveDirection direction, bool extend);
// Moves the caret to the next link, which can be in another record. Throws if there is none. Calls
// `beforeRecord` before it continues the search in another record. If `beforeRecord` throws, the caret stays
// where it was.
void MoveToNextLink(DocumentViewModel& view, MoveDirection direction,
                    const std::function<void()>& beforeRecord);

// Selects all text around the caret that belongs to this field. Returns false if the caret isn't in or next
// to such text.
bool SelectField(DocumentViewModel& view, const tagTAVID& field);
// Selects the word that contains the character, or else the last word before it.
void SelectWord(DocumentViewModel& view, Position character);
// Selects the word that the caret touches. If there is none, selects nothing and returns false.
bool SelectWordAtCaret(DocumentViewModel& view);
// Selects text, and scrolls if the caret isn't completely visible.
void SelectAndShow(DocumentViewModel& view, Position anchor, Position caret);

// Returns the first visible character at or after `position`.
Position FindVisiblePositionFrom(LoadedRecords& records, Position position);
// Returns the last visible character before `position`, or nothing if there is none.
std::optional<Position> FindVisiblePositionBefore(LoadedRecords& records, Position position);
// Returns the position from which the caret is moved. Usually, this is the position of the caret. If the user
// has scrolled the caret out of view, returns a position in view that is directly above or below it.
Position GetMovementStart(DocumentViewModel& view);

// Returns the range of characters around `offset` that have the same link as the character there.
CharacterRange FindLinkRange(const Record& record, uint32_t offset);
// Returns how far Page Up and Page Down scroll a view of this size.
int64_t GetPageScrollDistance(int32_t viewSize);

}  // namespace document
