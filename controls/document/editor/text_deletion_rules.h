// Decides what stays when text is deleted, and what new text takes over from the text that it replaces. This
// is the same whether the user types over a selection, or deletes the text first and then types or pastes the
// new text without moving the caret:
//
//   The new text looks like the first deleted character, and is in the same fields and the same link. If a
//   field or a link was deleted as a whole together with words after it, the new text isn't part of it. If a
//   link is cut as a whole, it is moved, so the new text isn't part of it either.
//
//   If a word was typed directly before the deleted text, it takes over the fields and the link, too. Many
//   users correct a value by typing the new one before the old one.
//
//   Destinations, bookmarks and empty fields stay if a part of their paragraph is left, or if new text
//   replaces it. If the text is cut, it takes them along. Destinations and bookmarks are before the new text.
//   At the end of a paragraph, new text always comes after them. Otherwise, they would move on while the user
//   continues to write.
//
//   If the user deletes a field value together with blanks or punctuation around it, the new text is still in
//   the field.
//
// Text that is inserted where there is an empty field becomes the value of this field. There are three
// exceptions: text that continues a word, because searches would no longer find this word, text that replaces
// other words, and whole paragraphs.
#pragma once

#include <vector>

#include "controls/document/editor/editor.h"

namespace document {

enum class DeletionKind { kDelete, kCut, kReplace };

// Returns the marks that are moved to `to` when the text from `from` to `to` is deleted.
std::vector<Mark> GetRemainingMarks(LoadedRecords& records, Position from, Position to, DeletionKind kind);
// If a deletion joins the words before `first` and after `next`, moves the empty fields between them after
// the new word, because searches would otherwise not find it. `end` contains the remaining marks. The rest of
// the word is added there, and its length is returned. If nothing has to be moved, returns 0.
uint32_t MoveEmptyFieldsAfterWord(const TextLocation& first, const TextLocation& next, Paragraph& end);
// Returns what new text takes over from the text from `from` to `to`, which is about to be deleted. If the
// user deletes one character at a time, this includes the characters that were deleted before. `markCount` is
// the number of remaining marks. If the deleted text begins with a paragraph end, it has no attributes for
// new text. In this case, new text looks like the text before it, as it always does.
DeletedText DescribeDeletedText(DocumentViewModel& view, Position from, Position to, DeletionKind kind,
                                size_t markCount);

// If there is an empty field at the caret to which new text belongs, puts `run` into this field. `run`
// contains the attributes of the new text, and `first` and `last` are its first and its last character.
void PutIntoEmptyField(Editor& editor, char first, char last, Run& run);
// Decides which of the marks at the caret stay before the new text, and which empty fields the text replaces.
void SetMarksAtNewText(Editor& editor, Replacement& insertion);
// Adds the fields of `source` to the attributes. Also adds its link if the attributes don't contain a link.
void AddFieldsAndLink(Run& run, const Run& source);
// Removes the link and its style from the attributes.
void RemoveLink(Run& run);
// Adds pasted text to the fields and the link around the caret, or to those of the text that it replaces. If
// a part of the pasted text has a link of its own, it keeps this link. Whole paragraphs aren't added to a
// link. If `isMoved` is true and a part of the text was in the same field before, only this part is in it
// now.
void AddToSurroundings(Editor& editor, Fragment& pasted, bool isMoved);

}  // namespace document
