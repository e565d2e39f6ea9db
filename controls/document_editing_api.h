// Functions that change, copy and search the text in a document window. controls/document.h describes
// positions and return values.
//
// Changes require the right to write. If the window shows a single text instead of a page, the right to add
// notes is sufficient, and without an infobase, no right is needed. A read-only window rejects all changes.
// If a change fails, for example because another user has locked or changed a record, the text stays as it
// was. Changed records are written when `Document_Flush` is called, in idle time, and before the window loses
// the focus or unloads the records. A single text is regarded as changed until `Document_GetTxr` has read it.
#pragma once

#include "controls/document.h"
#include "controls/ole_object_insertion_options.h"

// Writes all changed records, but stops at the first failure. Does nothing without a page.
ZRCTRL_EXPORT int32_t Document_Flush(ZWND window);

// Saving an infobase releases all locks. If another user then changes, deletes or locks a record that has
// unwritten changes in this window, there is a conflict: the window keeps its version of the record, and
// `Document_Flush` always fails.
//
// Returns 1 if writing has failed because of a conflict, and copies the start of this window's version of the
// record, as much as fits into the buffer. Otherwise, returns 0.
ZRCTRL_EXPORT int32_t Document_GetConflictA(ZWND window, char* excerpt, uint32_t size);
// Resolves the conflict that `Document_GetConflictA` has reported. There may be further conflicts. The other
// user's changes are kept. If `keepOwnText` is nonzero, this window's version of the record becomes a new
// record next to the other user's version. If it is 0, this window's version is discarded.
ZRCTRL_EXPORT int32_t Document_SettleConflict(ZWND window, int32_t keepOwnText);

// ---- Undo ----

inline constexpr uint32_t DOCUMENT_UNDO_NAME_SIZE = 256;

// Returns 1 if there is a change that can be undone, otherwise 0. The list of these changes is cleared by
// searches that replace text and by the spelling check. If the page contains only some of the records, it is
// also cleared by queries, saves and changes in other windows. If another user or another window edits text
// that a change in the list has affected, this change and all older ones are removed.
ZRCTRL_EXPORT int32_t Document_CanUndo(ZWND window);
// Undoes the newest step. If that fails, the step remains in the list. Typed characters belong to one step
// until the paragraph or the record ends, the caret is moved, or the user pauses.
ZRCTRL_EXPORT int32_t Document_Undo(ZWND window);
// Undoes all steps of the newest command. For example, typing over a selection consists of two steps:
// deleting the selection, and inserting the new text. Characters that are deleted one after another also
// belong to one command.
//
// `Document_SetUndoLevels` limits the number of commands, and never removes only a part of one. For this
// limit, typing counts as one command until the caret is moved.
ZRCTRL_EXPORT int32_t Document_UndoCommand(ZWND window);
// If `on` is nonzero, all following changes belong to the same command, until this function is called with 0.
ZRCTRL_EXPORT int32_t Document_JoinCommands(ZWND window, int32_t on);
// Returns the name of the change that would be undone next, for a menu. Fails if there is none.
ZRCTRL_EXPORT int32_t Document_GetUndoTypeA(ZWND window, char* name);

// ---- Inserting, which replaces the selection, and deleting ----

// If the window shows a single text instead of a page, record breaks and page breaks only end the paragraph.
enum : uint32_t {
  DOCUMENT_BREAK_LINE = 1,
  DOCUMENT_BREAK_PARAGRAPH = 2,
  DOCUMENT_BREAK_RECORD = 3,
  DOCUMENT_BREAK_PAGE = 4  // also starts a new record
};

// If `length` is 0, the text ends with a zero byte. Character 9 is a tab, and 11, 14, 12 and 13 are the four
// breaks in the order above. Other characters below 32 are left out.
ZRCTRL_EXPORT int32_t Document_InsertA(ZWND window, const char* text, uint32_t length);
ZRCTRL_EXPORT int32_t Document_InsertBreak(ZWND window, uint32_t breakKind);
// These functions insert an existing object from the infobase, or a new embedded object. If `picture` is
// null, the object has its natural size, but isn't wider than the text on a normal page.
ZRCTRL_EXPORT int32_t Document_InsertPicture(ZWND window, const tagTAVID* object,
                                             const tagTAVXPICTURE* picture);
ZRCTRL_EXPORT int32_t Document_InsertObject(ZWND window, const tagOLEREQUEST* request,
                                            const tagTAVXPICTURE* picture);
// Limits the height of objects that are inserted in their natural size, in twips. 0, the default, means no
// limit. Users can make these objects larger later.
ZRCTRL_EXPORT void Document_SetMaxNewPictureHeight(ZWND window, int32_t twips);
// `fieldKind`: 1 page number, 2 date, 3 time, 4 title, 5 location, 6 author, 7 revision date, 8 query.
ZRCTRL_EXPORT int32_t Document_InsertGenerate(ZWND window, uint32_t fieldKind);
// Deletes characters after or before the caret. If text is selected, deleting it counts as the first
// character. Returns ZRCTRL_NO_DATA if the text ends before `characterCount` characters are deleted, or if
// deleting the next one would move text into the table below it.
ZRCTRL_EXPORT int32_t Document_Delete(ZWND window, uint32_t characterCount, int32_t forward);
// Returns 1 if the last change has deleted whole records and the caret is still where they were, at the start
// of the next record. Returns 0 if this change can't be undone. `level` receives the level of the first
// deleted record; zeros if it wasn't a heading.
ZRCTRL_EXPORT int32_t Document_FollowsDeletedRecords(ZWND window, tagTAVID* level);
// Sets the format of the selected object.
ZRCTRL_EXPORT int32_t Document_SetPicture(ZWND window, const tagTAVXPICTURE* picture);
// Updates the selected object, or all linked objects in the infobase if none is selected. Unlike other
// functions, it returns 1 if it was successful, and 0 after setting an error text.
ZRCTRL_EXPORT int32_t Document_UpdateLinks(ZWND window);

// ---- The clipboard ----

// Name of the clipboard format for formatted text, which desk::Clip_RegisterFormat converts to a number. The
// data also contains the definitions (such as styles) that the text uses.
inline constexpr char kDocumentClipboardFormat[] = "Brixa Document Format";

// These two functions require the right to copy, and do nothing if there is no selection.
ZRCTRL_EXPORT int32_t Document_Copy(ZWND window);
ZRCTRL_EXPORT int32_t Document_Cut(ZWND window);
// Format 0 selects the best format on the clipboard. If the clipboard contains an object, `isEmbedded`
// specifies whether a copy of the object (1) or a link to it (0) is inserted. If plain text contains
// characters that can't be stored, they are left out, and the function reports a failure. If no characters
// remain, the selection isn't deleted.
ZRCTRL_EXPORT int32_t Document_CanPaste(ZWND window, uint32_t format, int32_t isEmbedded);
ZRCTRL_EXPORT int32_t Document_Paste(ZWND window, uint32_t format, int32_t isEmbedded);

// ---- Attributes of the selected characters, or else of the text that is typed next ----
// If an ID is null or zero, the style is removed. Only the members that are selected in the mask of a format
// are changed.

ZRCTRL_EXPORT int32_t Document_SetCharStyle(ZWND window, const tagTAVID* style);
ZRCTRL_EXPORT int32_t Document_SetCharFormat(ZWND window, const tagTAVCHARA* format);
// The right to use highlighters is sufficient. If the selection begins or ends inside a word, this also
// changes the rest of the word.
ZRCTRL_EXPORT int32_t Document_SetHighlighter(ZWND window, const tagTAVID* highlighter);
// Makes the selected text the heading of its record, which must have a level. Other text in the record is
// then no longer part of the heading.
ZRCTRL_EXPORT int32_t Document_SetHeading(ZWND window);
// If `fields` is null, `Document_AddFields` removes all fields.
ZRCTRL_EXPORT int32_t Document_AddFields(ZWND window, const tagTAVID* fields, uint32_t fieldCount);
ZRCTRL_EXPORT int32_t Document_RemoveFields(ZWND window, const tagTAVID* fields, uint32_t fieldCount);
// If `link` is null, the link is removed. `style` can also be null. Fails if the link can't be stored.
ZRCTRL_EXPORT int32_t Document_SetLink(ZWND window, const tagTAVLINKA* link, const tagTAVID* style);

// ---- Remembering where to set a link or a note, for example while a dialog is open ----

// A range of text that can be found again even if others change its record.
struct tagDOCUMENTPLACE;
// `kind` is DOCUMENT_CLICK_LINK or DOCUMENT_CLICK_NOTE. Remembers the text of `expectedLink`, which is the
// link or note at the caret. Returns null if the caret doesn't touch it. If `expectedLink` is null, remembers
// the selected text, or for a note the caret's paragraph.
ZRCTRL_EXPORT tagDOCUMENTPLACE* Document_KeepPlace(ZWND window, uint32_t kind,
                                                   const tagTAVLINKA* expectedLink);
ZRCTRL_EXPORT void Document_FreePlace(tagDOCUMENTPLACE* place);
// Finds the remembered text, locks its records and selects it. For a note, only puts the caret at the start
// of its paragraph. Returns ZRCTRL_NO_DATA if the text has been deleted, has a different link or note now, or
// isn't in the page.
ZRCTRL_EXPORT int32_t Document_SelectPlace(ZWND window, const tagDOCUMENTPLACE* place);
// Stores `text` as a new record, below the one that contained the remembered text. If that record was
// deleted, the new one takes its position.
ZRCTRL_EXPORT int32_t Document_AddRecordBeside(ZWND window, const tagDOCUMENTPLACE* place, tagTAVREAD* text);

// ---- Marks of the first selected character, or of the one after the caret. A zero ID removes the mark. ----

ZRCTRL_EXPORT int32_t Document_SetDestination(ZWND window, const tagTAVID* destination);
// The right to set bookmarks is sufficient.
ZRCTRL_EXPORT int32_t Document_SetBookmark(ZWND window, const tagTAVID* bookmark);
// Sets a bookmark that replaces `oldBookmark`, which the host must delete afterward. This change can't be
// undone. For each of the two records with these bookmarks, the last change to the record and all older
// changes can no longer be undone either.
ZRCTRL_EXPORT int32_t Document_MoveBookmark(ZWND window, const tagTAVID* bookmark,
                                            const tagTAVID* oldBookmark);

// ---- Attributes of the selected paragraphs and records ----

ZRCTRL_EXPORT int32_t Document_SetParaStyle(ZWND window, const tagTAVID* style);
ZRCTRL_EXPORT int32_t Document_SetParaFormat(ZWND window, const tagTAVPARA* format);
// Calls `change` for each selected paragraph, and passes it the format in which the paragraph is displayed.
// `change` modifies the format, and sets its mask to the members that it has modified. It may be called
// several times for the same paragraph.
ZRCTRL_EXPORT int32_t Document_ChangeParaFormat(ZWND window, void (*change)(void* user, tagTAVPARA* format),
                                                void* user);
// If `note` is null, the note is removed. The right to add notes is sufficient.
ZRCTRL_EXPORT int32_t Document_SetNote(ZWND window, const tagTAVLINKA* note);
ZRCTRL_EXPORT int32_t Document_SetLevel(ZWND window, const tagTAVID* level);
ZRCTRL_EXPORT int32_t Document_AddGroups(ZWND window, const tagTAVID* groups, uint32_t groupCount);
ZRCTRL_EXPORT int32_t Document_RemoveGroups(ZWND window, const tagTAVID* groups, uint32_t groupCount);
// Tags aren't part of the text. So they need no right, and can be set even in a read-only window.
ZRCTRL_EXPORT int32_t Document_SetTagRecord(ZWND window, int32_t isTagged);
ZRCTRL_EXPORT int32_t Document_ClearAllTagRecords(ZWND window);

// ---- Tables, which can have up to 32 columns ----

ZRCTRL_EXPORT int32_t Document_InsertTable(ZWND window, uint32_t columns, uint32_t rows);
// Inserts a table and sets its format as a single change, so both are undone together.
ZRCTRL_EXPORT int32_t Document_InsertFormattedTable(ZWND window, uint32_t columns, uint32_t rows,
                                                    const tagTAVTABLE* format);
// These functions insert columns or rows before the selected ones. If the count is 0, they insert as many as
// are selected.
ZRCTRL_EXPORT int32_t Document_InsertCols(ZWND window, uint32_t columnCount);
ZRCTRL_EXPORT int32_t Document_InsertRows(ZWND window, uint32_t rowCount);
ZRCTRL_EXPORT int32_t Document_DeleteCols(ZWND window);
ZRCTRL_EXPORT int32_t Document_DeleteRows(ZWND window);
// Only the text of the first cell is kept.
ZRCTRL_EXPORT int32_t Document_MergeCells(ZWND window);
ZRCTRL_EXPORT int32_t Document_SplitCells(ZWND window);
ZRCTRL_EXPORT int32_t Document_SetTableFormat(ZWND window, const tagTAVTABLE* format);
ZRCTRL_EXPORT int32_t Document_SetCellFormat(ZWND window, const tagTAVCELL* format);
// Works like `Document_ChangeParaFormat`.
ZRCTRL_EXPORT int32_t Document_ChangeCellFormat(ZWND window, void (*change)(void* user, tagTAVCELL* format),
                                                void* user);
// These functions turn the selected cells into header cells, or into normal cells.
ZRCTRL_EXPORT int32_t Document_SetHeaderCol(ZWND window, int32_t isHeader);
ZRCTRL_EXPORT int32_t Document_SetHeaderRow(ZWND window, int32_t isHeader);

// ---- Searching forward from the caret ----
// Both search functions return ZRCTRL_NO_DATA at the end of the text. `found`, which can be null, is 1 if
// text was found and selected. Callbacks can handle messages, and can even destroy the window.

inline constexpr uint32_t DOCUMENT_MAX_FIND_TEXT = 127;

enum : uint32_t {
  DOCUMENT_FIND = 1,
  DOCUMENT_REPLACE = 2,  // first replaces the last match, unless the caret was moved since
  DOCUMENT_REPLACE_ALL = 3
};

// Called each time the search reaches another record. If it returns nonzero, the search stops, and
// DOCUMENT_REPLACE_ALL undoes its replacements. Can be null.
using DOCUMENTSTOPPROC = int32_t (*)(void* user);

struct tagDOCUMENTFINDA {
  const char* find;
  const char* replacement;
  int32_t matchCase;  // if 0, the replacement is capitalized like the text that it replaces
  int32_t wholeWord;
  uint32_t mode;
  DOCUMENTSTOPPROC stop;
  void* user;
};

struct tagDOCUMENTSPELLA {
  char* word;  // in: the correction for DOCUMENT_REPLACE; out: the misspelled word
  uint32_t wordSize;
  uint32_t unused;
  int32_t skipDigits;  // ignores words that contain a digit
  uint32_t mode;
  int32_t (*isCorrect)(void* user, const char* word);
  const char* (*replacementFor)(void* user, const char* word);  // correction to use without asking, or null
  DOCUMENTSTOPPROC stop;
  void* user;
};

ZRCTRL_EXPORT int32_t Document_FindReplaceA(ZWND window, const tagDOCUMENTFINDA* find, int32_t* found);
// Returns how much of the text after the caret the running search has covered, in percent. The value
// decreases while the search undoes its replacements.
ZRCTRL_EXPORT uint32_t Document_GetSearchProgress(ZWND window);
// Returns how many matches the last search replaced.
ZRCTRL_EXPORT uint32_t Document_GetReplacements(ZWND window);
ZRCTRL_EXPORT int32_t Document_SpellCheckA(ZWND window, const tagDOCUMENTSPELLA* spell, int32_t* found);
// When a search replaces text, the caret offset in `position` is corrected, so that the caret stays between
// the same characters. `position` must remain valid until this function is called with null.
ZRCTRL_EXPORT void Document_TrackPosition(ZWND window, tagDOCUMENTVIEWPOS* position);
