// Changing and copying the text of a document window. See controls/document.h for places and results.
//
// A change needs the right to write; without a page the right for notes will do, and without an infobase none
// is needed. A read-only window refuses all of them. A refusal, also because another user has locked or
// changed a record, leaves the text as it was. Changed records are written when `Document_Flush` is called,
// in idle time, and before the window loses the focus or lets go of them. A window without a page is dirty
// until `Document_GetTxr` has taken its text.
#pragma once

#include "controls/document.h"
#include "controls/ole_request.h"

// Writes every changed record, up to the first that fails. Does nothing without a page.
ZRCTRL_EXPORT int32_t Document_Flush(ZWND window);

// A save ends all locks. When another user changes, deletes or locks a record after that, while a change made
// here is not written yet, the two are in conflict: the window keeps its text, and every flush fails.
//
// 1 when a write has met such a record, with as much of the beginning of its text as fits; else 0.
ZRCTRL_EXPORT int32_t Document_GetConflictA(ZWND window, char* excerpt, uint32_t size);
// Ends that conflict; there may be further ones. What the other user did stays. With `keep` this window's
// text becomes a new record beside it, else it is given up.
ZRCTRL_EXPORT int32_t Document_SettleConflict(ZWND window, int32_t keepOwnText);

// ---- Undo. A save, a replacement and a change made elsewhere in the page empty the list. ----

inline constexpr uint32_t DOCUMENT_UNDO_NAME_SIZE = 256;

// 1 or 0.
ZRCTRL_EXPORT int32_t Document_CanUndo(ZWND window);
// The newest step. One that fails stays in the list. Of what is typed character by character, a step is all
// up to the end of a paragraph or record, a move of the caret or a pause.
ZRCTRL_EXPORT int32_t Document_Undo(ZWND window);
// All steps of the newest command: typing over a selection, for one, deletes it first. Characters that are
// deleted one after the other are one command too. The levels count commands, and cut none in two; typing
// counts as one until the caret is moved.
ZRCTRL_EXPORT int32_t Document_UndoCommand(ZWND window);
// All that is changed until it is off is one command.
ZRCTRL_EXPORT int32_t Document_JoinCommands(ZWND window, int32_t on);
// What would be undone, for a menu. Fails when there is nothing.
ZRCTRL_EXPORT int32_t Document_GetUndoTypeA(ZWND window, char* name);

// ---- Inserting in the place of the selection, and deleting ----

enum : uint32_t {
  DOCUMENT_BREAK_LINE = 1,
  DOCUMENT_BREAK_PARAGRAPH = 2,
  DOCUMENT_BREAK_RECORD = 3,
  DOCUMENT_BREAK_PAGE = 4  // a record break too; without a page both end the paragraph
};

// With length 0 up to the closing zero. 9 is a tab; 11, 14, 12 and 13 are the four breaks in their order.
// Other characters below the blank are left out.
ZRCTRL_EXPORT int32_t Document_InsertA(ZWND window, const char* text, uint32_t length);
ZRCTRL_EXPORT int32_t Document_InsertBreak(ZWND window, uint32_t kind);
// An object that the infobase has, and a new embedded one. A null format asks for the natural size, or for as
// much of it as fits on usual paper.
ZRCTRL_EXPORT int32_t Document_InsertPicture(ZWND window, const tagTAVID* object,
                                             const tagTAVXPICTURE* picture);
ZRCTRL_EXPORT int32_t Document_InsertObject(ZWND window, const tagOLEREQUEST* request,
                                            const tagTAVXPICTURE* picture);
// 1 page number, 2 date, 3 time, 4 title, 5 location, 6 author, 7 revision date, 8 query.
ZRCTRL_EXPORT int32_t Document_InsertGenerate(ZWND window, uint32_t kind);
// So many characters behind or before the caret; a selection counts as the first. 4 when the text ends.
ZRCTRL_EXPORT int32_t Document_Delete(ZWND window, uint32_t count, int32_t forward);
// The format of the selected object.
ZRCTRL_EXPORT int32_t Document_SetPicture(ZWND window, const tagTAVXPICTURE* picture);
// Of the selected object, or else of all linked objects of the infobase. Unlike the others it answers 1 when
// it has run, and 0 with an error text.
ZRCTRL_EXPORT int32_t Document_UpdateLinks(ZWND window);

// ---- The clipboard ----

// For desk::Clip_RegisterFormat: text with all its formats, and the definitions that it names.
inline constexpr char kDocumentClipboardFormat[] = "Brixa Document Format";

// Both need the right to copy, and do nothing without a selection.
ZRCTRL_EXPORT int32_t Document_Copy(ZWND window);
ZRCTRL_EXPORT int32_t Document_Cut(ZWND window);
// Format 0 is the best that there is. `embed` asks for a copy of an object, 0 for a link to it. Characters
// that can't be stored are left out of plain text, and the failure says so; the selection stays when none is
// left.
ZRCTRL_EXPORT int32_t Document_CanPaste(ZWND window, uint32_t format, int32_t isEmbedded);
ZRCTRL_EXPORT int32_t Document_Paste(ZWND window, uint32_t format, int32_t isEmbedded);

// ---- The selected characters, or without any those that are typed next ----
// A null or zero ID takes a style away. Of a format the members in its mask count.

ZRCTRL_EXPORT int32_t Document_SetCharStyle(ZWND window, const tagTAVID* style);
ZRCTRL_EXPORT int32_t Document_SetCharFormat(ZWND window, const tagTAVCHARA* format);
// The right for highlighters will do.
ZRCTRL_EXPORT int32_t Document_SetHighlighter(ZWND window, const tagTAVID* highlighter);
// They become the only heading text of their record, which must have a level.
ZRCTRL_EXPORT int32_t Document_SetHeading(ZWND window);
// Null takes all fields away.
ZRCTRL_EXPORT int32_t Document_AddFields(ZWND window, const tagTAVID* fields, uint32_t count);
ZRCTRL_EXPORT int32_t Document_RemoveFields(ZWND window, const tagTAVID* fields, uint32_t count);
// Both may be null. A link that can't be stored is refused.
ZRCTRL_EXPORT int32_t Document_SetLink(ZWND window, const tagTAVLINKA* link, const tagTAVID* style);

// ---- A place for a link or a note, which finds its words again whatever others do to their record ----

struct tagDOCUMENTPLACE;
// `kind` is DOCUMENT_CLICK_LINK or DOCUMENT_CLICK_NOTE. The place of `held`, or null when the caret does not
// touch that; without `held` it is what is selected, or for a note the caret's paragraph.
ZRCTRL_EXPORT tagDOCUMENTPLACE* Document_KeepPlace(ZWND window, uint32_t kind,
                                                   const tagTAVLINKA* expectedLink);
ZRCTRL_EXPORT void Document_FreePlace(tagDOCUMENTPLACE* place);
// Locks its records and selects it, for a note as a caret. ZRCTRL_NO_DATA when its words are gone or have got
// another link or note since, or when the page lacks their record.
ZRCTRL_EXPORT int32_t Document_SelectPlace(ZWND window, const tagDOCUMENTPLACE* place);
// Stores text as a record of its own, beside the one that the place was in.
ZRCTRL_EXPORT int32_t Document_AddRecordBeside(ZWND window, const tagDOCUMENTPLACE* place, tagTAVREAD* text);

// ---- The first selected character, or the one behind the caret. A zero ID takes the mark away. ----

ZRCTRL_EXPORT int32_t Document_SetDestination(ZWND window, const tagTAVID* destination);
// The right for bookmarks will do.
ZRCTRL_EXPORT int32_t Document_SetBookmark(ZWND window, const tagTAVID* bookmark);
// The same for one that takes over from `former`, which the host removes afterwards. It can't be undone, and
// nor can the last change of either record or anything older.
ZRCTRL_EXPORT int32_t Document_MoveBookmark(ZWND window, const tagTAVID* bookmark,
                                            const tagTAVID* oldBookmark);

// ---- The paragraphs and records that the selection touches ----

ZRCTRL_EXPORT int32_t Document_SetParaStyle(ZWND window, const tagTAVID* style);
ZRCTRL_EXPORT int32_t Document_SetParaFormat(ZWND window, const tagTAVPARA* format);
// `change` gets the format that each of them shows, and leaves a mask of what it has changed. It may be asked
// again about the same one.
ZRCTRL_EXPORT int32_t Document_ChangeParaFormat(ZWND window, void (*change)(void* user, tagTAVPARA* format),
                                                void* user);
// Null takes it away. The right for notes will do.
ZRCTRL_EXPORT int32_t Document_SetNote(ZWND window, const tagTAVLINKA* note);
ZRCTRL_EXPORT int32_t Document_SetLevel(ZWND window, const tagTAVID* level);
ZRCTRL_EXPORT int32_t Document_AddGroups(ZWND window, const tagTAVID* groups, uint32_t count);
ZRCTRL_EXPORT int32_t Document_RemoveGroups(ZWND window, const tagTAVID* groups, uint32_t count);
// Tags are no part of the text: they need no right, and a read-only window sets them too.
ZRCTRL_EXPORT int32_t Document_SetTagRecord(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_ClearAllTagRecords(ZWND window);

// ---- Tables, of at most 32 columns ----

ZRCTRL_EXPORT int32_t Document_InsertTable(ZWND window, uint32_t columns, uint32_t rows);
// With a format of its own, which the same undo takes back.
ZRCTRL_EXPORT int32_t Document_InsertFormattedTable(ZWND window, uint32_t columns, uint32_t rows,
                                                    const tagTAVTABLE* format);
// Before the selected ones; with count 0 as many as are selected.
ZRCTRL_EXPORT int32_t Document_InsertCols(ZWND window, uint32_t count);
ZRCTRL_EXPORT int32_t Document_InsertRows(ZWND window, uint32_t count);
ZRCTRL_EXPORT int32_t Document_DeleteCols(ZWND window);
ZRCTRL_EXPORT int32_t Document_DeleteRows(ZWND window);
// Only the first cell keeps its text.
ZRCTRL_EXPORT int32_t Document_MergeCells(ZWND window);
ZRCTRL_EXPORT int32_t Document_SplitCells(ZWND window);
ZRCTRL_EXPORT int32_t Document_SetTableFormat(ZWND window, const tagTAVTABLE* format);
ZRCTRL_EXPORT int32_t Document_SetCellFormat(ZWND window, const tagTAVCELL* format);
// As with paragraphs.
ZRCTRL_EXPORT int32_t Document_ChangeCellFormat(ZWND window, void (*change)(void* user, tagTAVCELL* format),
                                                void* user);
// For the selected cells.
ZRCTRL_EXPORT int32_t Document_SetHeaderCol(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_SetHeaderRow(ZWND window, int32_t on);

// ---- Searching forward from the caret ----
// Both answer 4 at the end of the text. `found`, which may be null, is 1 when they stop with something
// selected. Callbacks may handle messages, and may destroy the window.

inline constexpr uint32_t DOCUMENT_MAX_FIND_TEXT = 127;

enum : uint32_t {
  DOCUMENT_FIND = 1,
  DOCUMENT_REPLACE = 2,  // first replaces what the last call has selected, unless the caret has moved since
  DOCUMENT_REPLACE_ALL = 3
};

// Asked at every new record; nonzero stops, and then DOCUMENT_REPLACE_ALL has replaced nothing. May be null.
using DOCUMENTSTOPPROC = int32_t (*)(void* user);

struct tagDOCUMENTFINDA {
  const char* find;
  const char* replacement;
  int32_t matchCase;  // without it the replacement takes on the capitals of the hit
  int32_t wholeWord;
  uint32_t mode;
  DOCUMENTSTOPPROC stop;
  void* user;
};

struct tagDOCUMENTSPELLA {
  char* word;  // the correction for DOCUMENT_REPLACE; receives the rejected word
  uint32_t wordSize;
  uint32_t unused;
  int32_t skipDigits;  // passes over words with a digit
  uint32_t mode;
  int32_t (*isCorrect)(void* user, const char* word);
  const char* (*replacementFor)(void* user, const char* word);  // to put in without asking, or null
  DOCUMENTSTOPPROC stop;
  void* user;
};

ZRCTRL_EXPORT int32_t Document_FindReplaceA(ZWND window, const tagDOCUMENTFINDA* find, int32_t* found);
// How many percent of the text behind the caret the running search has passed. While it takes back what it
// has replaced, they become less.
ZRCTRL_EXPORT uint32_t Document_GetSearchProgress(ZWND window);
// How many hits the last search has replaced.
ZRCTRL_EXPORT uint32_t Document_GetReplacements(ZWND window);
ZRCTRL_EXPORT int32_t Document_SpellCheckA(ZWND window, const tagDOCUMENTSPELLA* spell, int32_t* found);
