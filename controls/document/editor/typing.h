// Inserting at the caret, in the place of the selection, and deleting.
#pragma once

#include "controls/document/editor/editor.h"

namespace document {

// In typed text, beside kTab, kLineBreak and kEndMark.
constexpr char kRecordBreak = 12;
constexpr char kPageBreak = 13;

// What the next typed character is like.
Run GetTypingRun(View& view);
// Whether what is inserted now goes into a cell.
bool IsInsertingInCell(View& view);

// With a step of its own. Cells are emptied, unless they are the whole table.
void DeleteSelection(Editor& editor);
// The selection counts as the first. Each character is a step.
void DeleteCharacters(Editor& editor, uint32_t count, bool forward);

// Characters, tabs, hard spaces and breaks, in the typing format. Other control characters are left out.
void InsertText(Editor& editor, std::string_view text, UndoKind kind = UndoKind::kTyping);
// The format may be null.
void InsertObject(Editor& editor, const tagTAVID& id, const tagTAVXPICTURE* picture, UndoKind kind);
void InsertGeneratedField(Editor& editor, uint8_t kind);
// It must be fit for the place: paragraphs alone for a cell, and one record without a page.
void InsertFragment(Editor& editor, Fragment fragment, UndoKind kind);

}  // namespace document
