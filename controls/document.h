// The document window (class "Brixa Document") displays the text of an infobase. It shows either a page,
// which is a list of records such as the results of a query, or a single text.
//
// The first parameter of every function is the window. Functions that return int32_t return 0 or an error
// code unless their comment says otherwise. After an error, `ZrCtrl_GetErrorA` returns the error text. A
// position in the text consists of the index of a record in the page, and an offset in that record. The end
// of a paragraph, a tab, an object and a generated field count as one character each. Lengths in formats are
// in twips, and all other lengths in logical pixels of the window.
#pragma once

#include <cstdint>

#include "controls/controls_library_startup.h"

inline constexpr char kDocumentClass[] = "Brixa Document";

// As the index of a record, this stands for the last record. As an offset, it stands for the end of the
// record.
inline constexpr uint32_t DOCUMENT_END = 0xFFFFFFFF;
// Returned by functions that describe the selection if parts of the selected text differ in the requested
// attribute.
inline constexpr int32_t DOCUMENT_MIXED = -1;
// The positions of both scroll bars range from 0 to this value.
inline constexpr int32_t DOCUMENT_SCROLL_RANGE = 16384;

// Messages that scroll the window. `wparam` is 0 for a line back, 1 for a line forward, 2 for a page back,
// and 3 for a page forward.
enum : uint32_t { DOCUMENT_WM_VSCROLL = 1025, DOCUMENT_WM_HSCROLL = 1026 };

// ---- Notifications ----

// Notifications for the event handler. The comments describe the two values of each notification.
enum : uint32_t {
  DOCUMENT_EVENT_SETFOCUS = 1,
  DOCUMENT_EVENT_KILLFOCUS = 2,
  DOCUMENT_EVENT_CLICK = 3,        // const tagDOCUMENTLINKCLICK* (null outside links and notes), MK_ flags
  DOCUMENT_EVENT_DOUBLECLICK = 4,  // same values as for DOCUMENT_EVENT_CLICK
  DOCUMENT_EVENT_VRANGE = 5,       // 0, DOCUMENT_SCROLL_RANGE
  DOCUMENT_EVENT_HPOSITION = 7,    // position of the scroll bar
  DOCUMENT_EVENT_HRANGE = 8,       // 0, DOCUMENT_SCROLL_RANGE
  DOCUMENT_EVENT_VPOSITION = 10,   // position of the scroll bar
  DOCUMENT_EVENT_HORIGIN = 11,     // pixels by which the text is scrolled
  DOCUMENT_EVENT_VORIGIN = 12,     // the value that Document_GetVOrigin returns
  DOCUMENT_EVENT_KEYDOWN = 13,     // tagDOCUMENTKEY*, 1 if Shift is held; set `key` to 0 if you handle it
  DOCUMENT_EVENT_TYPED = 14,       // const char*, length; return ZRCTRL_REFUSED to keep it out of the text
  DOCUMENT_EVENT_KEYUP = 15,       // const tagDOCUMENTKEY*, 1 if Shift is held
  DOCUMENT_EVENT_SELECTED = 16,    // the user has selected text with the mouse
  DOCUMENT_EVENT_CURSOR = 17,      // DOCUMENT_CURSOR_; return nonzero if the host sets the cursor itself
  DOCUMENT_EVENT_ERROR = 18,       // handling a window message has failed: error code, 1 if the text is
                                   // read-only
  // The caret has reached a link or note whose popup text contains a search hit. The values are a const
  // tagDOCUMENTLINKCLICK*, and the direction in which the caret was moving: 1 for forward or 0 for back.
  DOCUMENT_EVENT_HITLINK = 19,
  DOCUMENT_EVENT_ZOOM = 20,  // new zoom in percent
  DOCUMENT_EVENT_WORK = 21   // percentage, DOCUMENT_WORK_; return nonzero to cancel
};

// What the window is doing, for DOCUMENT_EVENT_WORK. The window reports this after each record while a
// command changes or copies several records, or searches them for a link. During this notification, the host
// can handle paint messages, but must not call any functions for this window. If the host cancels the
// command, the window returns to its previous state, and the command returns ZRCTRL_CANCELLED without an
// error text.
enum : uint32_t {
  DOCUMENT_WORK_CHANGING,
  DOCUMENT_WORK_COPYING,
  DOCUMENT_WORK_SEEKING,
  DOCUMENT_WORK_BACK,
  DOCUMENT_WORK_DONE
};

enum : uint32_t { DOCUMENT_CURSOR_OTHER, DOCUMENT_CURSOR_TEXT, DOCUMENT_CURSOR_OBJECT, DOCUMENT_CURSOR_LINK };

// Pointers that the event handler gets are valid only until it returns. The handler can call the window's
// functions, and can even destroy the window.
using DOCUMENTEVENTPROC = CONTROLEVENTPROC;

enum : uint32_t { DOCUMENT_CLICK_LINK = 0, DOCUMENT_CLICK_NOTE = 1, DOCUMENT_CLICK_PICTURE = 2 };

struct tagDOCUMENTLINKCLICK {
  const tagTAVLINKA* link;
  // Rectangle in the window that contains the text of the link, or the clicked area in a picture. For a note,
  // this is the rectangle of its paragraph.
  ZRECT rect;
  uint32_t kind;  // DOCUMENT_CLICK_
};

struct tagDOCUMENTKEY {
  uint32_t key;
  uint32_t down;
  int32_t repeat;
  uint32_t flags;  // high word of the message's `lparam`
};

// `proc` can be null. A new handler is immediately notified of the ranges, positions and origins of both
// scroll bars.
ZRCTRL_EXPORT void Document_SetEventHandler(ZWND window, DOCUMENTEVENTPROC proc, void* user);
ZRCTRL_EXPORT void Document_GetEventHandler(ZWND window, DOCUMENTEVENTPROC* proc, void** user);
// Does nothing.
ZRCTRL_EXPORT void Document_Dump(ZWND window);

// ---- Infobase, page and records ----

// View modes. They determine which records the page contains.
enum : uint32_t {
  DOCUMENT_VIEW_ALL = 1,
  DOCUMENT_VIEW_HITS = 2,
  DOCUMENT_VIEW_TAGGED = 3,
  DOCUMENT_VIEW_HITPARTS = 4,
  DOCUMENT_VIEW_RECONCILED = 5,
  DOCUMENT_VIEW_CHECKED = 6,  // branches that are checked in the table of contents
  DOCUMENT_VIEW_HITS_SORTED = 7,
  DOCUMENT_VIEW_HITPARTS_SORTED = 8
};

// Shows an empty text that doesn't belong to a page, but can use the styles and objects of the infobase. If
// `infobase` is null, the window no longer uses any infobase.
ZRCTRL_EXPORT int32_t Document_SetInfobase(ZWND window, tagTAV* infobase);
ZRCTRL_EXPORT tagTAV* Document_GetInfobase(ZWND window);
// Shows a page from its start. Changed records are written first. If they can't be written, the function
// returns an error code, and the window keeps its old page. If `page` is null, the window becomes empty in
// any case.
//
// The window also becomes empty if the page can't be displayed, and when the page is removed. The window
// isn't notified when the infobase is closed, so call this with null or destroy the window before that.
ZRCTRL_EXPORT int32_t Document_SetBinderPage(ZWND window, tagTAVPAGE* page);
ZRCTRL_EXPORT tagTAVPAGE* Document_GetBinderPage(ZWND window);
// Copies the description that a page needs for the current view mode, or as much of it as fits into the
// buffer. Returns the size of the whole description, including the terminating zero.
ZRCTRL_EXPORT uint32_t Document_GetBinderPageDescriptionA(ZWND window, uint32_t size, char* buffer);
// Returns 0 if no view mode was set.
ZRCTRL_EXPORT uint32_t Document_GetViewRecords(ZWND window);
// Sets the view mode by changing the description of the page, and keeps the position in the text. Without a
// page, or after a failure, the mode isn't changed.
ZRCTRL_EXPORT int32_t Document_SetViewRecords(ZWND window, uint32_t viewMode);
// Loads the changes that other users have saved. If the record with the caret is then no longer in the page,
// all records are shown. After a failure, returns a TAV_ code instead of a ZRCTRL_ code.
ZRCTRL_EXPORT int32_t Document_Refresh(ZWND window);
// Call this when the host is idle. `callCount` is the number of these calls since the host last processed a
// message. Returns 1 if there is more to do.
ZRCTRL_EXPORT int32_t Document_Idle(ZWND window, uint32_t callCount);
// Returns 0 without a page, and 1 for an empty page, which is displayed as one empty record.
ZRCTRL_EXPORT uint32_t Document_GetRecordCount(ZWND window);
// If the ID can't be read, returns a TAV_ code instead of a ZRCTRL_ code.
ZRCTRL_EXPORT int32_t Document_GetRecordID(ZWND window, uint32_t recordIndex, tagTAVID* id);
ZRCTRL_EXPORT int32_t Document_FindRecordByID(ZWND window, const tagTAVID* id, uint32_t* recordIndex,
                                              int32_t* flag);
// Returns 1 if the first selected record has changes that haven't been written yet.
ZRCTRL_EXPORT int32_t Document_IsRecordDirty(ZWND window);

// Shows the stored text of one record. If the text is damaged, an error message is displayed instead.
ZRCTRL_EXPORT int32_t Document_SetTxr(ZWND window, tagTAVREAD* reader);
// Writes the text in the format in which records are stored. If the window shows a page, writes only one
// record: the first one that is currently in memory.
ZRCTRL_EXPORT int32_t Document_GetTxr(ZWND window, tagTAVWRITE* writer);
// Passes the selected text to `proc` as tokens, with all attributes for each piece of text. Returns 1 if
// `proc` has stopped this by returning 0.
ZRCTRL_EXPORT int32_t Document_GetSelectionTxr(ZWND window, TXRPROC proc, void* user);

// ---- Display options ----

// Sets the zoom, from 10 to 500 percent. 0 selects the default, which is 120. Returns the previous zoom.
ZRCTRL_EXPORT uint32_t Document_SetZoom(ZWND window, uint32_t percent);
ZRCTRL_EXPORT uint32_t Document_GetZoom(ZWND window);
// Sets the space to the left and right of the text. Returns the previous value.
ZRCTRL_EXPORT int32_t Document_SetMargin(ZWND window, int32_t margin);
ZRCTRL_EXPORT int32_t Document_GetMargin(ZWND window);
// Sets the maximum width of the text in twips. In a wider window, the text is centered. With 0, the default,
// the text always fills the window.
ZRCTRL_EXPORT void Document_SetMostTextWidth(ZWND window, int32_t twips);

// Options that are on or off. Getters return 0 or 1. Setters with a return value return -1 if the option was
// on before, otherwise 0.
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
// While updating is off, the window isn't repainted, and has no caret.
ZRCTRL_EXPORT int32_t Document_SetUpdate(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_GetUpdate(ZWND window);
// Repaints the whole window immediately, even while updating is off.
ZRCTRL_EXPORT void Document_Update(ZWND window);
// Sets whether objects that become visible for the first time during scrolling are painted later, when the
// host is idle. Returns the previous setting, 0 or 1.
ZRCTRL_EXPORT int32_t Document_SetPaintObjectsInIdle(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Document_GetPaintObjectsInIdle(ZWND window);
// Only repaints the window, because no screen needs palettes anymore.
ZRCTRL_EXPORT void Document_SetPalette(ZWND window, void* palette);

// If bit 0 of the options is set, the wallpaper doesn't scroll. The setter returns the previous options.
ZRCTRL_EXPORT uint32_t Document_SetWallpaperOptions(ZWND window, uint32_t options);
ZRCTRL_EXPORT uint32_t Document_GetWallpaperOptions(ZWND window);
// Selects an object of the class "Brixa Objects" as the wallpaper. If it can't be displayed, returns 1 and
// keeps the old wallpaper.
ZRCTRL_EXPORT int32_t Document_SetWallpaperObjectNameA(ZWND window, const char* name);
// Returns 1 if the wallpaper isn't an object. The buffer must have TAV_NAME_SIZE bytes.
ZRCTRL_EXPORT int32_t Document_GetWallpaperObjectNameA(ZWND window, char* name);
// Selects a picture as the wallpaper, and sets the size to which each tile is scaled. Null removes the
// wallpaper. The caller still owns the picture. Returns the previous picture.
ZRCTRL_EXPORT const desk::Picture* Document_SetWallpaperBitmap(ZWND window, const desk::Picture* bitmap,
                                                               int32_t width, int32_t height);
ZRCTRL_EXPORT const desk::Picture* Document_GetWallpaperBitmap(ZWND window);

// ---- Scrolling ----

// `code` is a desk::SB_ constant. SB_THUMBPOSITION and SB_THUMBTRACK scroll to `position`. The codes for
// scrolling by a line or page are posted to the window as DOCUMENT_WM_HSCROLL or DOCUMENT_WM_VSCROLL.
ZRCTRL_EXPORT void Document_HScroll(ZWND window, uint32_t code, int32_t position);
ZRCTRL_EXPORT void Document_VScroll(ZWND window, uint32_t code, int32_t position);
ZRCTRL_EXPORT int32_t Document_GetHOrigin(ZWND window);
// Returns how far the view is scrolled vertically. If there are several records, the value has no fixed
// starting point, so only the difference between two return values is meaningful.
ZRCTRL_EXPORT int32_t Document_GetVOrigin(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetTopVisibleRecord(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetBottomVisibleRecord(ZWND window);

// Scroll position and selection of a document window. Records are identified by their IDs, so the values stay
// valid when the page changes.
struct tagDOCUMENTVIEWPOS {
  tagTAVID topRecord;
  int32_t horizontalOrigin;
  int32_t topDistance;  // from the top of `topRecord` to the top of the view
  tagTAVID caretRecord;
  uint32_t caretOffset;
  tagTAVID anchorRecord;
  uint32_t anchorOffset;
};
static_assert(sizeof(tagDOCUMENTVIEWPOS) == 64);

ZRCTRL_EXPORT int32_t Document_GetViewPos(ZWND window, tagDOCUMENTVIEWPOS* position);
// If the record at one end of the selection no longer exists, nothing is selected, and the caret moves to the
// other end. If neither record exists, the caret moves to the top record. If that record doesn't exist
// either, nothing changes.
ZRCTRL_EXPORT int32_t Document_SetViewPos(ZWND window, const tagDOCUMENTVIEWPOS* position);

// Like `tagDOCUMENTVIEWPOS`, but also identifies the first line below any frozen table headers by its text.
// It can therefore be found again after the zoom or the width of the window has changed.
struct tagDOCUMENTSAVEDVIEW {
  tagDOCUMENTVIEWPOS position;
  int32_t startsInsideRecord;  // 0 if the view starts at the top of a record; the next two values are then 0
  uint32_t lineOffset;         // offset of this line in `topRecord`
  double lineDistance;         // in twips, from the top of this line to the top of the text below the headers
};

ZRCTRL_EXPORT int32_t Document_SaveView(ZWND window, tagDOCUMENTSAVEDVIEW* view);
// Like `Document_SetViewPos`, but returns to the same line even if its distance from the top of its record
// has changed.
ZRCTRL_EXPORT int32_t Document_RestoreView(ZWND window, const tagDOCUMENTSAVEDVIEW* view);

// ---- Moving the caret. If `extend` is nonzero, the anchor stays, so the selection is extended. ----

// These two functions return ZRCTRL_NO_DATA if the caret has reached the start or end of the text before it
// has moved by `characterCount` characters.
ZRCTRL_EXPORT int32_t Document_CharLeft(ZWND window, uint32_t characterCount, int32_t extend);
ZRCTRL_EXPORT int32_t Document_CharRight(ZWND window, uint32_t characterCount, int32_t extend);
// If `extend` is nonzero, `Document_WordRight` first stops at the end of the line, paragraph or cell.
ZRCTRL_EXPORT int32_t Document_WordLeft(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_WordRight(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_CellLeft(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_CellRight(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_LineUp(ZWND window, uint32_t lineCount, int32_t extend);
ZRCTRL_EXPORT int32_t Document_LineDown(ZWND window, uint32_t lineCount, int32_t extend);
ZRCTRL_EXPORT int32_t Document_StartOfLine(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_EndOfLine(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_StartOfParagraph(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_EndOfParagraph(ZWND window, int32_t extend);
// These two functions fail if the caret doesn't touch a link.
ZRCTRL_EXPORT int32_t Document_StartOfLink(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_EndOfLink(ZWND window, int32_t extend);
// Selects the word that the caret touches, without brackets and quotation marks around it. Returns 0 if there
// is none.
ZRCTRL_EXPORT int32_t Document_SelectWord(ZWND window);
// Selects all text around the caret that belongs to this field, within one record. Returns 0 if there is
// none.
ZRCTRL_EXPORT int32_t Document_SelectField(ZWND window, const tagTAVID* field);
ZRCTRL_EXPORT int32_t Document_PageUp(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_PageDown(ZWND window, int32_t extend);
// These two functions move the caret to the start and the end of the whole text.
ZRCTRL_EXPORT int32_t Document_StartOfView(ZWND window, int32_t extend);
ZRCTRL_EXPORT int32_t Document_EndOfView(ZWND window, int32_t extend);

// ---- Hits, links and marks. Functions that move the caret return 1 if there is no such position. ----

// Moves the caret to the hit with this number in the record, counted from 1. If there is no such hit, moves
// the caret to the start of the record.
ZRCTRL_EXPORT int32_t Document_GotoRecordHit(ZWND window, uint32_t record, uint32_t hitNumber);
ZRCTRL_EXPORT int32_t Document_FirstHit(ZWND window);
// Moves the caret to the end of the last hit.
ZRCTRL_EXPORT int32_t Document_LastHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_NextHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_PrevHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsNextHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsPrevHit(ZWND window);
// These functions look for partitions that contain hits, and move the caret to the first record of the
// partition. A partition is a heading with everything below it.
ZRCTRL_EXPORT int32_t Document_FirstPartitionHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_LastPartitionHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_NextPartitionHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_PrevPartitionHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsNextPartitionHit(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsPrevPartitionHit(ZWND window);
// These functions move the caret to the start of the next link, or to the end of the previous one.
ZRCTRL_EXPORT int32_t Document_NextLink(ZWND window);
ZRCTRL_EXPORT int32_t Document_PrevLink(ZWND window);
ZRCTRL_EXPORT int32_t Document_FirstDestination(ZWND window, const tagTAVID* destination);
ZRCTRL_EXPORT int32_t Document_FirstBookmark(ZWND window, const tagTAVID* bookmark);

// ---- The selection ----

// Positions after the end of the text are replaced with the end. Scrolls the caret into view.
ZRCTRL_EXPORT int32_t Document_SetSelection(ZWND window, uint32_t caretRecord, uint32_t caretOffset,
                                            uint32_t anchorRecord, uint32_t anchorOffset);
ZRCTRL_EXPORT uint32_t Document_GetCaretRecord(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetCaretPos(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetAnchorRecord(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetAnchorPos(ZWND window);
// These functions return 1 or 0.
ZRCTRL_EXPORT int32_t Document_IsSelection(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsSelObject(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsSelWithinPara(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsSelWithinCell(ZWND window);
ZRCTRL_EXPORT int32_t Document_IsSelWithinTable(ZWND window);
// Copies the rectangle around a range of text to `rect`, in window coordinates. Records that are out of view
// are ignored.
ZRCTRL_EXPORT int32_t Document_GetRect(ZWND window, uint32_t firstRecord, uint32_t firstOffset,
                                       uint32_t secondRecord, uint32_t secondOffset, ZRECT* rect);

// These functions describe the text at the start of the selection. Functions with a return value return 1 if
// the text has the attribute, 0 if it doesn't, or DOCUMENT_MIXED if parts of the selected text differ.
//
// "Overrides" are formats that are applied directly to the text. A "format" is the format in which the text
// is displayed, and its mask contains the members that are the same in the whole selection.
ZRCTRL_EXPORT int32_t Document_GetCharStyle(ZWND window, tagTAVID* style);
ZRCTRL_EXPORT void Document_GetCharOverrides(ZWND window, tagTAVCHARA* format);
ZRCTRL_EXPORT void Document_GetCharFormat(ZWND window, tagTAVCHARA* format);
ZRCTRL_EXPORT int32_t Document_GetParaStyle(ZWND window, tagTAVID* style);
ZRCTRL_EXPORT void Document_GetParaOverrides(ZWND window, tagTAVPARA* format);
ZRCTRL_EXPORT void Document_GetParaFormat(ZWND window, tagTAVPARA* format);
ZRCTRL_EXPORT int32_t Document_GetHighlighter(ZWND window, tagTAVID* highlighter);
ZRCTRL_EXPORT int32_t Document_GetHeading(ZWND window);
// Copies the level of the first selected record, or an empty ID if the record has none. Returns 1 in both
// cases, or DOCUMENT_MIXED if several records are selected.
ZRCTRL_EXPORT int32_t Document_GetLevel(ZWND window, tagTAVID* level);
ZRCTRL_EXPORT int32_t Document_GetTagRecordState(ZWND window);
// If there is no destination or bookmark, these functions don't change the ID.
ZRCTRL_EXPORT int32_t Document_GetDestination(ZWND window, tagTAVID* destination);
ZRCTRL_EXPORT int32_t Document_GetBookmark(ZWND window, tagTAVID* bookmark);

// Returns nonzero to continue.
using DOCUMENTIDPROC = int32_t (*)(void* user, const tagTAVID* id);
// The first function calls `proc` for each field that is applied to the selected text. If the field is
// applied to several separate parts of the text, `proc` is called for each of them. The second function calls
// `proc` for each group of each selected record.
ZRCTRL_EXPORT int32_t Document_GetFields(ZWND window, DOCUMENTIDPROC proc, void* user);
ZRCTRL_EXPORT int32_t Document_GetGroups(ZWND window, DOCUMENTIDPROC proc, void* user);
// These functions return the fields and groups at the start of the selection. The functions that copy IDs
// return the number of copied IDs.
ZRCTRL_EXPORT uint32_t Document_GetCaretFieldCount(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetCaretFields(ZWND window, tagTAVID* fields, uint32_t capacity);
ZRCTRL_EXPORT uint32_t Document_GetCaretGroupCount(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetCaretGroups(ZWND window, tagTAVID* groups, uint32_t capacity);

// These functions describe the link that the caret touches. They return 1 if there is a link or a link style,
// 0 if there is none, or DOCUMENT_MIXED if parts of the selected text have different ones. The buffer for the
// type must have TAV_NAME_SIZE bytes.
ZRCTRL_EXPORT int32_t Document_GetLinkTypeA(ZWND window, char* type);
ZRCTRL_EXPORT int32_t Document_GetLinkStyle(ZWND window, tagTAVID* style);
// Copies the link, its data and its content into the buffer. Copies nothing if the buffer is too small.
ZRCTRL_EXPORT int32_t Document_GetLink(ZWND window, tagTAVLINKA* buffer, uint32_t size);
// These functions return the buffer sizes that Document_GetLink and Document_GetNote need, or 0 if there is
// no link or note.
ZRCTRL_EXPORT uint32_t Document_GetLinkSize(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetNoteSize(ZWND window);
// Returns 0, or an error code if the paragraph has no note or the buffer is too small.
ZRCTRL_EXPORT int32_t Document_GetNote(ZWND window, tagTAVLINKA* buffer, uint32_t size);

// ---- The table that contains the selection. Outside tables, all functions return 0 and write nothing. ----

ZRCTRL_EXPORT uint32_t Document_GetTableCols(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetTableRows(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetTableHeaderCols(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetTableHeaderRows(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetCaretCol(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetCaretRow(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetAnchorCol(ZWND window);
ZRCTRL_EXPORT uint32_t Document_GetAnchorRow(ZWND window);
// The first function writes one flag for each column of the table. The flag is 1 if the cell in this column
// and the caret's row also covers the next column. The second function does the same for the rows in the
// caret's column. Both return the number of flags written.
ZRCTRL_EXPORT uint32_t Document_GetTableMergedCols(ZWND window, int32_t* flags, uint32_t capacity);
ZRCTRL_EXPORT uint32_t Document_GetTableMergedRows(ZWND window, int32_t* flags, uint32_t capacity);
// These functions return how many additional columns or rows the caret's cell spans. If the text can't be
// edited, they return ZRCTRL_FAILED, which can't be distinguished from 1 additional column or row.
ZRCTRL_EXPORT int32_t Document_GetCellMergeRight(ZWND window);
ZRCTRL_EXPORT int32_t Document_GetCellMergeDown(ZWND window);
// Copies the displayed widths of the columns in the caret's table to `widths`, in twips. Unlike the other
// functions in this section, returns an error code outside tables.
ZRCTRL_EXPORT int32_t Document_GetTableWidths(ZWND window, int32_t* widths, uint32_t capacity);
// These two functions return 1 in a table.
ZRCTRL_EXPORT int32_t Document_GetTableFormat(ZWND window, tagTAVTABLE* format);
ZRCTRL_EXPORT int32_t Document_GetCellFormat(ZWND window, tagTAVCELL* format);
// These functions return 1 for header cells, 0 for other cells, or DOCUMENT_MIXED if both are selected.
ZRCTRL_EXPORT int32_t Document_GetHeaderCol(ZWND window);
ZRCTRL_EXPORT int32_t Document_GetHeaderRow(ZWND window);

// ---- The selected object. All functions return 0 unless exactly one object is selected. ----

// Returns 1, and copies the object's format, ID and natural size in twips to the parameters, which can be
// null.
ZRCTRL_EXPORT int32_t Document_GetPicture(ZWND window, tagTAVXPICTURE* picture, tagTAVID* id,
                                          int32_t* naturalWidth, int32_t* naturalHeight);
ZRCTRL_EXPORT int32_t Document_ExecuteVerb(ZWND window, int32_t verb);
// These functions list the verbs of the object's handler, and its pages for a property sheet. See
// uikit/base/obj.h.
ZRCTRL_EXPORT int32_t Document_EnumVerbsA(ZWND window, void (*proc)(void* user, const char* verb),
                                          void* user);
ZRCTRL_EXPORT int32_t Document_AddPages(ZWND window, int32_t (*proc)(void* page, void* user), void* user);

// ---- Settings for undo and printing ----

// Sets how many commands can be undone, and returns the previous number. With 0, the default, nothing can be
// undone.
ZRCTRL_EXPORT uint32_t Document_SetUndoLevels(ZWND window, uint32_t levels);
ZRCTRL_EXPORT uint32_t Document_GetUndoLevels(ZWND window);

struct tagDOCUMENTPRINTOPTIONS {
  uint32_t options;  // 1: hits are printed bold and underlined, also in the table of contents and the hit
                     // list
  uint32_t path;     // whether to print each record's path, such as "Part 1 / Chapter 2", above the record
  uint32_t highlighters;
  uint32_t links;
  uint32_t fields;
  uint32_t hidden;
  uint32_t pageBreaks;
  uint32_t notes;
  uint32_t popups;
  int32_t pathFontSize;  // points
  char pathFontName[32];
  uint32_t columns;  // 1 to 5; only used by the functions whose names end with "Ex"
  uint32_t unused;
  uint32_t reserved;  // stored, but not used
};
static_assert(sizeof(tagDOCUMENTPRINTOPTIONS) == 84);

ZRCTRL_EXPORT void Document_SetPrintOptions(ZWND window, const tagDOCUMENTPRINTOPTIONS* options);
ZRCTRL_EXPORT void Document_GetPrintOptions(ZWND window, tagDOCUMENTPRINTOPTIONS* options);
ZRCTRL_EXPORT void Document_SetPrintOptionsEx(ZWND window, const tagDOCUMENTPRINTOPTIONS* options);
ZRCTRL_EXPORT void Document_GetPrintOptionsEx(ZWND window, tagDOCUMENTPRINTOPTIONS* options);
ZRCTRL_EXPORT void Document_SetPageMargins(ZWND window, const tagPAGEMARGINS* margins);
ZRCTRL_EXPORT void Document_GetPageMargins(ZWND window, tagPAGEMARGINS* margins);

// Prints the text between two positions, starting on a new page, with the options and margins of the window,
// and the header and footer of the infobase. Tables that are only partly in the range are printed completely.
// The host must begin and end the print job. If `progress`, which can be null, stops the printing, the
// function returns 0 and doesn't finish the last page. After a failure, the last page isn't finished either.
// Printing fails if the window is destroyed in the meantime, or if records are added to its page or removed
// from it.
ZRCTRL_EXPORT int32_t Document_Print(ZWND window, ZDC printer, uint32_t firstPage, uint32_t firstRecord,
                                     uint32_t firstOffset, uint32_t lastRecord, uint32_t lastOffset,
                                     PRINTPROGRESSPROC progress, void* user);

// These functions print the text of the window as a header or footer on a page that was already started. The
// text is placed at the top or bottom of the area inside the window's margins, and `rect` receives its
// position. Generated fields in the text show the page number and information about `page`, which can be
// null.
ZRCTRL_EXPORT int32_t Document_PrintHeader(ZWND window, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber,
                                           ZRECT* rect);
ZRCTRL_EXPORT int32_t Document_PrintFooter(ZWND window, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber,
                                           ZRECT* rect);
