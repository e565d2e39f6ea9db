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
//   Destinations and bookmarks stay if a part of their paragraph is left, or if new text replaces it. They are
//   before the new text. If the text is cut, it takes them along. At the end of a paragraph, new text always
//   comes after them. Otherwise, they would move on while the user continues to write.
//
//   If the user deletes a field value together with blanks or punctuation around it, the new text is still in
//   the field.
#pragma once

#include <vector>

#include "controls/document/view/document_view_model.h"

namespace document {

enum class DeletionKind { kDelete, kCut, kReplace };

// Returns the marks that are moved to `to` when the text from `from` to `to` is deleted.
std::vector<Mark> GetRemainingMarks(LoadedRecords& records, Position from, Position to, DeletionKind kind);
// Returns what new text takes over from the text from `from` to `to`, which is about to be deleted. If the
// user deletes one character at a time, this includes the characters that were deleted before. `markCount` is
// the number of remaining marks. If the deleted text begins with a paragraph end, it has no attributes for
// new text. In this case, new text looks like the text before it, as it always does.
DeletedText DescribeDeletedText(DocumentViewModel& view, Position from, Position to, DeletionKind kind,
                                size_t markCount);

// Returns how many of the marks at the caret stay before text that is inserted there.
size_t CountMarksBeforeNewText(DocumentViewModel& view);
// Adds the fields of `source` to the attributes. Also adds its link if the attributes don't contain a link.
void AddFieldsAndLink(Run& run, const Run& source);
// Removes the link and its style from the attributes.
void RemoveLink(Run& run);
// Adds pasted text to the fields and the link around the caret, or to those of the text that it replaces. If
// a part of the pasted text has a link of its own, it keeps this link. Whole paragraphs aren't added to a
// link. If `isMoved` is true and a part of the text was in the same field before, only this part is in it
// now.
void AddToSurroundings(DocumentViewModel& view, Fragment& pasted, bool isMoved);

}  // namespace document
