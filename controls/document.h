// The document window, class "Brixa Document": it shows the records of a page, or one token stream.
//
// Every function takes the window first. Those that return int32_t give 0 or a code whose text
// `ZrCtrl_GetErrorA` has, unless they say otherwise. A place in the text is a record's index in the page and
// an offset in that record; every paragraph's end, tab, object and generated field counts as one character.
// Lengths are twips in formats, and the window's logical pixels elsewhere.
#pragma once

#include <cstdint>

#include "controls/zrctrl.h"

inline constexpr char kDocumentClass[] = "Brixa Document";

// As a record: the last one. As an offset: the record's end.
inline constexpr uint32_t DOCUMENT_END = 0xFFFFFFFF;
// What a getter of the selection answers when the selection differs on it.
inline constexpr int32_t DOCUMENT_MIXED = -1;
// Positions of both scroll bars run from 0 to this.
inline constexpr int32_t DOCUMENT_SCROLL_RANGE = 16384;

// Messages of its own. The first parameter: 0 a line back, 1 a line on, 2 a page back, 3 a page on.
enum : uint32_t { DOCUMENT_WM_VSCROLL = 1025, DOCUMENT_WM_HSCROLL = 1026 };

// ---- Notifications ----

enum : uint32_t {
  DOCUMENT_EVENT_SETFOCUS = 1,
  DOCUMENT_EVENT_KILLFOCUS = 2,
  DOCUMENT_EVENT_CLICK = 3,        // const tagDOCUMENTLINKCLICK* or null, the mouse's key flags
  DOCUMENT_EVENT_DOUBLECLICK = 4,  // the same
  DOCUMENT_EVENT_VRANGE = 5,       // 0, DOCUMENT_SCROLL_RANGE
  DOCUMENT_EVENT_HPOSITION = 7,    // the position of the scroll bar
  DOCUMENT_EVENT_HRANGE = 8,       // 0, DOCUMENT_SCROLL_RANGE
  DOCUMENT_EVENT_VPOSITION = 10,   // the position of the scroll bar
  DOCUMENT_EVENT_HORIGIN = 11,     // the new origin
  DOCUMENT_EVENT_VORIGIN = 12,     // the new origin, signed
  DOCUMENT_EVENT_KEYDOWN = 13,     // tagDOCUMENTKEY*, whose key the host takes by a 0, 1 with Shift
  DOCUMENT_EVENT_TYPED = 14,       // const char*, count; ZRCTRL_REFUSED keeps them out of the text
  DOCUMENT_EVENT_KEYUP = 15,       // const tagDOCUMENTKEY*, 1 with Shift
  DOCUMENT_EVENT_SELECTED = 16,    // a selection was made with the mouse
  DOCUMENT_EVENT_CURSOR = 17,      // DOCUMENT_CURSOR_; a host that sets the cursor itself answers nonzero
  DOCUMENT_EVENT_ERROR = 18,       // a failure's code that no caller hears of, 1 when the text is read-only
  DOCUMENT_EVENT_HITLINK = 19,     // const tagDOCUMENTLINKCLICK* whose text holds hits, 1 forward or 0 back
  DOCUMENT_EVENT_ZOOM = 20,        // the new percentage
  DOCUMENT_EVENT_WORK = 21         // a percentage, DOCUMENT_WORK_; nonzero cancels
};

// A change, a copy or a search for a link that takes several records reports after each of them. The host may
// handle paint messages meanwhile, but must leave this window alone. Work that is cancelled goes back to
// where it began, and then answers ZRCTRL_CANCELLED without an error text.
enum : uint32_t {
  DOCUMENT_WORK_CHANGING,
  DOCUMENT_WORK_COPYING,
  DOCUMENT_WORK_SEEKING,
  DOCUMENT_WORK_BACK,
  DOCUMENT_WORK_DONE
};

enum : uint32_t { DOCUMENT_CURSOR_OTHER, DOCUMENT_CURSOR_TEXT, DOCUMENT_CURSOR_OBJECT, DOCUMENT_CURSOR_LINK };

// What it is handed lasts for the call. It may call the window's functions, and may destroy the window.
using DOCUMENTEVENTPROC = CONTROLEVENTPROC;

enum : uint32_t { DOCUMENT_CLICK_LINK = 0, DOCUMENT_CLICK_NOTE = 1, DOCUMENT_CLICK_PICTURE = 2 };

struct tagDOCUMENTLINKCLICK {
  const tagTAVLINKA* link;
  ZRECT rect;     // of the link's text or area, or the note's paragraph, in the window
  uint32_t kind;  // DOCUMENT_CLICK_
};

struct tagDOCUMENTKEY {
  uint32_t key;
  uint32_t down;
  int32_t repeat;
  uint32_t flags;  // the high half of the message's key data
};

// Null: none. A new handler hears both scroll ranges, positions and origins at once.
ZRCTRL_EXPORT void Document_SetEventHandler(ZWND window, DOCUMENTEVENTPROC proc, void* user);
ZRCTRL_EXPORT void Document_GetEventHandler(ZWND window, DOCUMENTEVENTPROC* proc, void** user);
// Does nothing.
ZRCTRL_EXPORT void Document_Dump(ZWND window);

// ---- What is shown ----

// The records that a view mode asks its page for.
enum : uint32_t {
  DOCUMENT_VIEW_ALL = 1,
  DOCUMENT_VIEW_HITS = 2,
  DOCUMENT_VIEW_TAGGED = 3,
  DOCUMENT_VIEW_HITPARTS = 4,
  DOCUMENT_VIEW_RECONCILED = 5,
  DOCUMENT_VIEW_CHECKED = 6,  // the branches checked in the contents
  DOCUMENT_VIEW_HITS_SORTED = 7,
  DOCUMENT_VIEW_HITPARTS_SORTED = 8
};

// Gives a window without a page the styles and objects of an infobase, and an empty text. Null unbinds.
ZRCTRL_EXPORT int32_t Document_SetInfobase(ZWND window, tagTAV* infobase);
ZRCTRL_EXPORT tagTAV* Document_GetInfobase(ZWND window);
// Shows a page from its start. Null unbinds; so do a failure and the page's removal. Closing an infobase
// tells nobody: unbind or destroy its windows first.
ZRCTRL_EXPORT int32_t Document_SetBinderPage(ZWND window, tagTAVPAGE* page);
ZRCTRL_EXPORT tagTAVPAGE* Document_GetBinderPage(ZWND window);
// The description that a page needs for the present view mode. Copies what fits, and returns the size of the
// whole with its closing zero.
ZRCTRL_EXPORT uint32_t Document_GetBinderPageDescriptionA(ZWND window, uint32_t size, char* buffer);
// 0 until one is set.
ZRCTRL_EXPORT uint32_t Document_GetViewRecords(ZWND window);
// Changes the page's description and keeps the place. Without a page, or on a failure, the mode stays.
ZRCTRL_EXPORT int32_t Document_SetViewRecords(ZWND window, uint32_t mode);
// Takes in what others have saved. When the caret's record then no longer belongs to the records of the mode,
// all are shown. A failure gives the manager's own code.
ZRCTRL_EXPORT int32_t Document_Refresh(ZWND window);
// For the host's idle time; `count` numbers the calls since the last message. 1 while there is more to do.
ZRCTRL_EXPORT int32_t Document_Idle(ZWND window, uint32_t count);
// 0 without a page. An empty page shows one empty record.
ZRCTRL_EXPORT uint32_t Document_GetRecordCount(ZWND window);
// A failure gives the manager's own code.
ZRCTRL_EXPORT int32_t Document_GetRecordID(ZWND window, uint32_t index, tagTAVID* id);
ZRCTRL_EXPORT int32_t Document_FindRecordByID(ZWND window, const tagTAVID* id, uint32_t* index,
                                              int32_t* flag);
// 1 when the record at the selection's start has changes that are not written.
ZRCTRL_EXPORT int32_t Document_IsRecordDirty(ZWND window);

// Shows one record's stored text. Text that is damaged shows its error.
ZRCTRL_EXPORT int32_t Document_SetTxr(ZWND window, tagTAVREAD* reader);
// Writes the first loaded record as stored text.
ZRCTRL_EXPORT int32_t Document_GetTxr(ZWND window, tagTAVWRITE* writer);
// Sends the selection as tokens, every run with all its attributes. 1 when `proc` stopped it.
ZRCTRL_EXPORT int32_t Document_GetSelectionTxr(ZWND window, TXRPROC proc, void* user);

// ---- How it is shown ----

// 10 to 500; 0 asks for the default, 120. Returns the former zoom.
ZRCTRL_EXPORT uint32_t Document_SetZoom(ZWND window, uint32_t percent);
ZRCTRL_EXPORT uint32_t Document_GetZoom(ZWND window);
// The space left and right of the text. Returns the former one.
ZRCTRL_EXPORT int32_t Document_SetMargin(ZWND window, int32_t margin);
ZRCTRL_EXPORT int32_t Document_GetMargin(ZWND window);
// Twips. A window with more room than that has the text as a column in its middle; 0, as at first, lets it
// fill every window.
ZRCTRL_EXPORT void Document_SetMostTextWidth(ZWND window, int32_t twips);

// Switches. A getter gives 0 or 1; a setter with a result gives -1 when the switch was on, else 0.
ZRCTRL_EXPORT int32_t Document_SetShowHidden(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_GetShowHidden(ZWND window);
ZRCTRL_EXPORT int32_t Document_SetShowCodes(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_GetShowCodes(ZWND window);
ZRCTRL_EXPORT int32_t Document_SetShowField(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_GetShowField(ZWND window);
ZRCTRL_EXPORT int32_t Document_SetShowLink(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_GetShowLink(ZWND window);
ZRCTRL_EXPORT int32_t Document_SetShowHighlighter(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_GetShowHighlighter(ZWND window);
ZRCTRL_EXPORT void Document_SetShowSelection(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_GetShowSelection(ZWND window);
ZRCTRL_EXPORT void Document_SetReadOnly(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_GetReadOnly(ZWND window);
// While updating is off the window keeps its last picture, and has no caret.
ZRCTRL_EXPORT int32_t Document_SetUpdate(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_GetUpdate(ZWND window);
// Paints the whole window now, also while updating is off.
ZRCTRL_EXPORT void Document_Update(ZWND window);
// Objects that scrolling uncovers for the first time wait for idle time. Returns the former setting, 0 or 1.
ZRCTRL_EXPORT int32_t Document_SetPaintObjectsInIdle(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_GetPaintObjectsInIdle(ZWND window);
// No screen needs a palette: this only repaints.
ZRCTRL_EXPORT void Document_SetPalette(ZWND window, void* palette);

// Bit 0 of the options: the wallpaper does not scroll. Setting returns the former options.
ZRCTRL_EXPORT uint32_t Document_SetWallpaperOptions(ZWND window, uint32_t options);
ZRCTRL_EXPORT uint32_t Document_GetWallpaperOptions(ZWND window);
// An object of the class "Brixa Objects". 1 when it can't be shown; the old wallpaper then stays.
ZRCTRL_EXPORT int32_t Document_SetWallpaperObjectNameA(ZWND window, const char* name);
// 1 when the wallpaper is no object. The buffer has TAV_NAME_SIZE bytes.
ZRCTRL_EXPORT int32_t Document_GetWallpaperObjectNameA(ZWND window, char* name);
// A picture that stays the caller's, and the size of its tiles; null for none. Returns the former one.
ZRCTRL_EXPORT const desk::Picture* Document_SetWallpaperBitmap(ZWND window, const desk::Picture* bitmap,
                                                               int32_t width, int32_t height);
ZRCTRL_EXPORT const desk::Picture* Document_GetWallpaperBitmap(ZWND window);

// ---- Scrolling ----

// Codes 4 and 5 go to the thumb's position; 0 to 3 are posted as DOCUMENT_WM_HSCROLL or _VSCROLL.
ZRCTRL_EXPORT void Document_HScroll(ZWND window, uint32_t code, int32_t position);
ZRCTRL_EXPORT void Document_VScroll(ZWND window, uint32_t code, int32_t position);
ZRCTRL_EXPORT int32_t Document_GetHOrigin(ZWND window);
// With several records only its changes tell something.
ZRCTRL_EXPORT int32_t Document_GetVOrigin(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetTopVisibleRecord(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetBottomVisibleRecord(ZWND window);

// A view and a selection, by the IDs of their records, so that they outlast changes of the page.
struct tagDOCUMENTVIEWPOS {
  tagTAVID topRecord;
  int32_t horizontalOrigin;
  int32_t topDistance;  // from the top of that record to the top of the view
  tagTAVID caretRecord;
  uint32_t caretOffset;
  tagTAVID anchorRecord;
  uint32_t anchorOffset;
};
static_assert(sizeof(tagDOCUMENTVIEWPOS) == 64);

ZRCTRL_EXPORT int32_t Document_GetViewPos(ZWND window, tagDOCUMENTVIEWPOS* position);
// An end whose record is gone moves to the other end, or to the top record; with all gone nothing moves.
ZRCTRL_EXPORT int32_t Document_SetViewPos(ZWND window, const tagDOCUMENTVIEWPOS* position);

// ---- Moving the caret. With `extend` the anchor stays. ----

// 4 when the text ended before.
ZRCTRL_EXPORT int32_t Document_CharLeft(ZWND window, uint32_t count, int32_t extend);
ZRCTRL_EXPORT int32_t Document_CharRight(ZWND window, uint32_t count, int32_t extend);
ZRCTRL_EXPORT int32_t Document_WordLeft(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_WordRight(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_CellLeft(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_CellRight(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_LineUp(ZWND window, uint32_t count, int32_t extend);
ZRCTRL_EXPORT int32_t Document_LineDown(ZWND window, uint32_t count, int32_t extend);
ZRCTRL_EXPORT int32_t Document_StartOfLine(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_EndOfLine(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_StartOfParagraph(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_EndOfParagraph(ZWND window, int32_t extend);
// These two fail when the caret touches no link.
ZRCTRL_EXPORT int32_t Document_StartOfLink(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_EndOfLink(ZWND window, int32_t extend);
// All of a field that the caret touches, within its record. 0 when it touches none.
ZRCTRL_EXPORT int32_t Document_SelectField(ZWND window, const tagTAVID* field);
ZRCTRL_EXPORT int32_t Document_PageUp(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_PageDown(ZWND window, int32_t extend);
// To the start and the end of the whole text.
ZRCTRL_EXPORT int32_t Document_StartOfView(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_EndOfView(ZWND window, int32_t extend);

// ---- Hits, links and marks. Those that move the caret fail with 1 when there is no such place. ----

// To a record's hit, counted from 1, or else to the record's start.
ZRCTRL_EXPORT int32_t Document_GotoRecordHit(ZWND window, uint32_t record, uint32_t hit);
ZRCTRL_EXPORT int32_t Document_FirstHit(ZWND window);
// Behind the last hit.
ZRCTRL_EXPORT int32_t Document_LastHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_NextHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_PrevHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsNextHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsPrevHit(ZWND window);
// To the first record of a partition with hits.
ZRCTRL_EXPORT int32_t Document_FirstPartitionHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_LastPartitionHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_NextPartitionHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_PrevPartitionHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsNextPartitionHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsPrevPartitionHit(ZWND window);
// To the start of the next link, behind the previous one.
ZRCTRL_EXPORT int32_t Document_NextLink(ZWND window);
ZRCTRL_EXPORT int32_t Document_PrevLink(ZWND window);
ZRCTRL_EXPORT int32_t Document_FirstDestination(ZWND window, const tagTAVID* destination);
ZRCTRL_EXPORT int32_t Document_FirstBookmark(ZWND window, const tagTAVID* bookmark);

// ---- The selection ----

// Places beyond the text become its end. Brings the caret into view.
ZRCTRL_EXPORT int32_t Document_SetSelection(ZWND window, uint32_t caretRecord, uint32_t caretOffset,
                                            uint32_t anchorRecord, uint32_t anchorOffset);
ZRCTRL_EXPORT uint32_t Document_GetCaretRecord(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetCaretPos(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetAnchorRecord(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetAnchorPos(ZWND window);
// 1 or 0.
ZRCTRL_EXPORT int32_t Document_IsSelection(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsSelObject(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsSelWithinPara(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsSelWithinCell(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsSelWithinTable(ZWND window);
// The bounds of a range in the window, as far as its records are in view.
ZRCTRL_EXPORT int32_t Document_GetRect(ZWND window, uint32_t firstRecord, uint32_t firstOffset,
                                       uint32_t secondRecord, uint32_t secondOffset, ZRECT* rect);

// What holds at the selection's start. With a result: 1 there is one, 0 there is none, or DOCUMENT_MIXED.
// "Overrides" are what the text says itself; a "format" is what it shows, with the mask bits of the members
// that are the same throughout the selection.
ZRCTRL_EXPORT int32_t Document_GetCharStyle(ZWND window, tagTAVID* style);
ZRCTRL_EXPORT void Document_GetCharOverrides(ZWND window, tagTAVCHARA* format);
ZRCTRL_EXPORT void Document_GetCharFormat(ZWND window, tagTAVCHARA* format);
ZRCTRL_EXPORT int32_t Document_GetParaStyle(ZWND window, tagTAVID* style);
ZRCTRL_EXPORT void Document_GetParaOverrides(ZWND window, tagTAVPARA* format);
ZRCTRL_EXPORT void Document_GetParaFormat(ZWND window, tagTAVPARA* format);
ZRCTRL_EXPORT int32_t Document_GetHighlighter(ZWND window, tagTAVID* highlighter);
ZRCTRL_EXPORT int32_t Document_GetHeading(ZWND window);
// 1 also for no level; DOCUMENT_MIXED for several records.
ZRCTRL_EXPORT int32_t Document_GetLevel(ZWND window, tagTAVID* level);
ZRCTRL_EXPORT int32_t Document_GetTagRecordState(ZWND window);
// Without one the ID is left alone.
ZRCTRL_EXPORT int32_t Document_GetDestination(ZWND window, tagTAVID* destination);
ZRCTRL_EXPORT int32_t Document_GetBookmark(ZWND window, tagTAVID* bookmark);

// Returns nonzero to go on.
using DOCUMENTIDPROC = int32_t (*)(void* user, const tagTAVID* id);
// Every stretch of a field that touches the selection, and every group of every selected record.
ZRCTRL_EXPORT int32_t Document_GetFields(ZWND window, DOCUMENTIDPROC proc, void* user);
ZRCTRL_EXPORT int32_t Document_GetGroups(ZWND window, DOCUMENTIDPROC proc, void* user);
// Those at the selection's start. Copying returns their number.
ZRCTRL_EXPORT uint32_t Document_GetCaretFieldCount(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetCaretFields(ZWND window, tagTAVID* fields, uint32_t capacity);
ZRCTRL_EXPORT uint32_t Document_GetCaretGroupCount(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetCaretGroups(ZWND window, tagTAVID* groups, uint32_t capacity);

// The link that the caret touches: 1, 0 or DOCUMENT_MIXED. The type's buffer has TAV_NAME_SIZE bytes.
ZRCTRL_EXPORT int32_t Document_GetLinkTypeA(ZWND window, char* type);
ZRCTRL_EXPORT int32_t Document_GetLinkStyle(ZWND window, tagTAVID* style);
// The record, its data and its content lie one behind the other. Nothing is copied when they don't fit.
ZRCTRL_EXPORT int32_t Document_GetLink(ZWND window, tagTAVLINKA* buffer, uint32_t size);
// 0 when there is none.
ZRCTRL_EXPORT uint32_t Document_GetLinkSize(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetNoteSize(ZWND window);
// 0, or a failure when the paragraph has no note or the buffer is too small.
ZRCTRL_EXPORT int32_t Document_GetNote(ZWND window, tagTAVLINKA* buffer, uint32_t size);

// ---- The table that holds the selection. Outside a table all answer 0 and write nothing. ----

ZRCTRL_EXPORT uint32_t Document_GetTableCols(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetTableRows(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetTableHeaderCols(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetTableHeaderRows(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetCaretCol(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetCaretRow(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetAnchorCol(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetAnchorRow(ZWND window);
// For each place of the caret's row, or column: 1 when it is merged with the next. Returns how many it wrote.
ZRCTRL_EXPORT uint32_t Document_GetTableMergedCols(ZWND window, int32_t* flags, uint32_t capacity);
ZRCTRL_EXPORT uint32_t Document_GetTableMergedRows(ZWND window, int32_t* flags, uint32_t capacity);
// The further places that the caret's cell covers. Where the text can't be edited they fail with 1.
ZRCTRL_EXPORT int32_t Document_GetCellMergeRight(ZWND window);
ZRCTRL_EXPORT int32_t Document_GetCellMergeDown(ZWND window);
// The columns of the caret's table as they are shown, in twips. Outside a table it fails.
ZRCTRL_EXPORT int32_t Document_GetTableWidths(ZWND window, int32_t* widths, uint32_t capacity);
// 1 in a table.
ZRCTRL_EXPORT int32_t Document_GetTableFormat(ZWND window, tagTAVTABLE* format);
ZRCTRL_EXPORT int32_t Document_GetCellFormat(ZWND window, tagTAVCELL* format);
// 1, 0 or DOCUMENT_MIXED.
ZRCTRL_EXPORT int32_t Document_GetHeaderCol(ZWND window);
ZRCTRL_EXPORT int32_t Document_GetHeaderRow(ZWND window);

// ---- The selected object. When the selection is not exactly one object all answer 0. ----

// Its format, ID and natural size in twips; each may be null. Returns 1.
ZRCTRL_EXPORT int32_t Document_GetPicture(ZWND window, tagTAVXPICTURE* picture, tagTAVID* id,
                                          int32_t* naturalWidth, int32_t* naturalHeight);
ZRCTRL_EXPORT int32_t Document_ExecuteVerb(ZWND window, int32_t verb);
// The handler's verbs, and its pages for a property sheet (uikit/base/obj.h).
ZRCTRL_EXPORT int32_t Document_EnumVerbsA(ZWND window, void (*proc)(void* user, const char* verb),
                                          void* user);
ZRCTRL_EXPORT int32_t Document_AddPages(ZWND window, int32_t (*proc)(void* page, void* user), void* user);

// ---- Kept for editing and printing ----

// Returns the former number. With 0, as at first, nothing can be undone.
ZRCTRL_EXPORT uint32_t Document_SetUndoLevels(ZWND window, uint32_t levels);
ZRCTRL_EXPORT uint32_t Document_GetUndoLevels(ZWND window);

struct tagDOCUMENTPRINTOPTIONS {
  uint32_t options;  // 1: hits are bold and underlined; the contents and the hit list take it too
  uint32_t path;     // the headings above each record
  uint32_t highlighters;
  uint32_t links;
  uint32_t fields;
  uint32_t hidden;
  uint32_t pageBreaks;
  uint32_t notes;
  uint32_t popups;
  int32_t pathFontSize;  // points
  char pathFontName[32];
  uint32_t columns;  // 1 to 5; only the functions with "Ex" take and give it
  uint32_t unused;
  uint32_t reserved;  // kept
};
static_assert(sizeof(tagDOCUMENTPRINTOPTIONS) == 84);

ZRCTRL_EXPORT void Document_SetPrintOptions(ZWND window, const tagDOCUMENTPRINTOPTIONS* options);
ZRCTRL_EXPORT void Document_GetPrintOptions(ZWND window, tagDOCUMENTPRINTOPTIONS* options);
ZRCTRL_EXPORT void Document_SetPrintOptionsEx(ZWND window, const tagDOCUMENTPRINTOPTIONS* options);
ZRCTRL_EXPORT void Document_GetPrintOptionsEx(ZWND window, tagDOCUMENTPRINTOPTIONS* options);
ZRCTRL_EXPORT void Document_SetPageMargins(ZWND window, const tagPAGEMARGINS* margins);
ZRCTRL_EXPORT void Document_GetPageMargins(ZWND window, tagPAGEMARGINS* margins);

// Prints the text between two places on pages of their own, with the window's options and margins and the
// infobase's header and footer. A table that the range reaches into is printed whole. The host has begun the
// job and ends it. When `progress`, which may be null, stops it, the answer is 0 and the page stays open, as
// it does after a failure. It fails when the window goes meanwhile, or records enter or leave its page.
ZRCTRL_EXPORT int32_t Document_Print(ZWND window, ZDC printer, uint32_t firstPage, uint32_t firstRecord,
                                     uint32_t firstOffset, uint32_t lastRecord, uint32_t lastOffset,
                                     PRINTPROGRESSPROC progress, void* user);

// Print the window's text at the top, or the bottom, of what its margins leave of a page that has been
// started, and give the rectangle that it takes. Its fields show the number, and what they ask of the page,
// which may be null.
ZRCTRL_EXPORT int32_t Document_PrintHeader(ZWND window, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber,
                                           ZRECT* rect);
ZRCTRL_EXPORT int32_t Document_PrintFooter(ZWND window, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber,
                                           ZRECT* rect);
