// Functions that insert text or objects in place of the selection, and functions that delete text.
#pragma once

#include "controls/document/editor/editor.h"
#include "controls/document/editor/text_deletion_rules.h"

namespace document {

// Control characters in typed text, in addition to kTab, kLineBreak and kEndMark.
constexpr char kRecordBreak = 12;
constexpr char kPageBreak = 13;

// Returns the attributes of the next typed character.
Run GetTypingRun(DocumentViewModel& view);
// Returns whether text that is inserted now goes into a table cell.
bool IsInsertingInCell(DocumentViewModel& view);

// Deletes the selected text as a separate undo step. Selected cells are only emptied, unless the whole table
// is selected. `newText` is the fragment that replaces the text, if it is already known. Destinations and
// bookmarks that it contains don't stay in the text.
void DeleteSelection(Editor& editor, DeletionKind kind, const Fragment& newText = {});
// Deletes characters next to the caret, each as a separate undo step. If text is selected, deleting it counts
// as the first character.
void DeleteCharacters(Editor& editor, uint32_t count, bool forward);
// If the last edit has deleted whole records directly before the record with the caret, returns the level of
// the first one. An empty record doesn't count, because users often remove one with the Backspace key.
std::optional<tagTAVID> FindLevelOfDeletedRecords(Editor& editor);

// Inserts characters, tabs, hard spaces and breaks with the attributes from `GetTypingRun`. Other control
// characters are left out.
void InsertText(Editor& editor, std::string_view text, UndoKind undoKind = UndoKind::kTyping);
// Inserts the object in place of the selection. `picture` is the object's format, or null for the default
// format.
void InsertObject(Editor& editor, const tagTAVID& id, const tagTAVXPICTURE* picture, UndoKind undoKind);
void InsertGeneratedField(Editor& editor, uint8_t fieldKind);
// Inserts a fragment in place of the selection. The fragment must suit the caret's position: only paragraphs
// in a table cell, and only one record if the window shows no page. `isMoved` specifies whether the text was
// cut, and not copied.
void InsertFragment(Editor& editor, Fragment fragment, UndoKind undoKind, bool isMoved);

}  // namespace document
