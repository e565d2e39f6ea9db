// The hit list, class "Brixa HitList": the records that a query found, as a table with a header that sorts
// and sizes its columns, and with the words around the hits. Scrolling moves the current line. See
// controls/zrctrl.h for what all functions have in common.
#pragma once

#include "controls/zrctrl.h"

inline constexpr char kHitListClass[] = "Brixa HitList";

// Positions of the scroll bar run from 0 to this.
inline constexpr int32_t HITLIST_SCROLL_RANGE = 32767;

// ---- Notifications ----

enum : uint32_t {
  HITLIST_EVENT_SETFOCUS = 1,
  HITLIST_EVENT_KILLFOCUS = 2,
  HITLIST_EVENT_CLICK = 3,      // the button went down: the current record, the mouse's key flags
  HITLIST_EVENT_ACTIVATE = 4,   // a double click, as above; or Enter: the current record, the repeat count
  HITLIST_EVENT_VRANGE = 5,     // 0, HITLIST_SCROLL_RANGE; 0, 0 while all lines fit
  HITLIST_EVENT_VPOSITION = 7,  // the position of the scroll bar
  HITLIST_EVENT_KEYDOWN = 8,  // uint32_t* key, which the host may change before the window acts; 1 with Shift
  HITLIST_EVENT_CHAR = 9,     // uint32_t* character
  HITLIST_EVENT_KEYUP = 10,   // uint32_t* key, 1 with Shift
  HITLIST_EVENT_SORTED = 11,  // const tagHITLISTSORTKEY*, their number
  HITLIST_EVENT_WORK = 12,    // 1 again and again while it sorts, then 0; nonzero leaves the old order
};

// Null: none. A new handler hears the scroll range and position at once.
ZRCTRL_EXPORT void HitList_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user);
// Returns the user's value too.
ZRCTRL_EXPORT void* HitList_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user);
// 1 for a live window of this class.
ZRCTRL_EXPORT int32_t HitList_Validate(ZWND window);
// Does nothing.
ZRCTRL_EXPORT void HitList_Dump(ZWND window);

// ---- The page ----

// The description with which a page must be made for the present columns, context lines and order. Returns
// its length plus 1; 0 when it does not fit a buffer that is given. Only a window that has a page can leave
// out the fields that are gone: bind first, and set stored columns afterwards.
ZRCTRL_EXPORT uint32_t HitList_GetBinderPageDescriptionA(ZWND window, uint32_t size, char* buffer);
// Shows such a page from its start, with the infobase's wallpaper. Null unbinds; so does the page's end.
ZRCTRL_EXPORT int32_t HitList_SetBinderPage(ZWND window, tagTAVPAGE* page);
ZRCTRL_EXPORT tagTAVPAGE* HitList_GetBinderPage(ZWND window);
// Reads the page again.
ZRCTRL_EXPORT void HitList_Refresh(ZWND window);

ZRCTRL_EXPORT uint32_t HitList_GetCurrentRecord(ZWND window);
// ZRCTRL_NO_DATA when there is no such record.
ZRCTRL_EXPORT int32_t HitList_SetCurrentRecord(ZWND window, uint32_t index);
// The first hit of the current context line, counted from 1 through its record; 0 on any other line.
ZRCTRL_EXPORT uint32_t HitList_GetCurrentHit(ZWND window);
// For a host with a scroll bar of its own: a desk::SB_ code and the thumb's position.
ZRCTRL_EXPORT void HitList_VScroll(ZWND window, uint32_t code, int32_t position);

// ---- Columns, context lines and order. When the page refuses a change, the setting stays as it was. ----

// As infobases store them. `HitRows` fills a column, `HitListWindow` paints it, the reader's `CHitListLayout`
// offers it, and `kColumnKinds` names it in flat files.
enum : uint32_t {
  HITLIST_COLUMN_RELEVANCE = 0,
  HITLIST_COLUMN_HEADING = 1,    // all headings above the record
  HITLIST_COLUMN_PARTITION = 2,  // the rows are then the headings of the query's partition
  HITLIST_COLUMN_FIELD = 3,      // its first value in the record; empty when the field is gone
};

struct tagHITLISTCOLUMN {
  uint32_t size;  // only kept
  int32_t width;  // 0 to 32767 pixels
  uint32_t kind;
  tagTAVID field;
};

struct tagHITLISTSORTKEY {
  uint32_t size;
  tagTAVID field;  // none ends the keys; as the first one it asks for the order of the infobase
  uint32_t used;   // 1
  uint32_t ascending;
};
static_assert(sizeof(tagHITLISTCOLUMN) == 28 && sizeof(tagHITLISTSORTKEY) == 28);

// There are none at first. Columns of other kinds are left out. The last one is made to fill the window.
ZRCTRL_EXPORT int32_t HitList_SetColumns(ZWND window, uint32_t count, const tagHITLISTCOLUMN* columns);
// Returns their number, and copies at most `capacity`.
ZRCTRL_EXPORT uint32_t HitList_GetColumns(ZWND window, uint32_t capacity, tagHITLISTCOLUMN* columns);
// One width for each column.
ZRCTRL_EXPORT void HitList_SetColumnWidths(ZWND window, const int32_t* widths);
ZRCTRL_EXPORT void HitList_GetColumnWidths(ZWND window, uint32_t capacity, int32_t* widths);

// So many words around each hit make a context line; 0, as at first, shows none.
ZRCTRL_EXPORT void HitList_SetKwic(ZWND window, uint32_t words);
ZRCTRL_EXPORT uint32_t HitList_GetKwic(ZWND window);

// Without keys the order is by relevance. Sorting by fields keeps only the first `kept` records, at first
// 1000; a click on a title keeps all. The first row becomes current.
ZRCTRL_EXPORT int32_t HitList_SetSorting(ZWND window, int32_t maxRecords, int32_t count,
                                         const tagHITLISTSORTKEY* keys);
// Each may be null; `keys` must have room for all.
ZRCTRL_EXPORT void HitList_GetSorting(ZWND window, int32_t* maxRecords, int32_t* count,
                                      tagHITLISTSORTKEY* keys);

// ---- The look ----

ZRCTRL_EXPORT void HitList_SetShowSelection(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t HitList_GetShowSelection(ZWND window);
// Returns nonzero when it was shown before, as it is at first.
ZRCTRL_EXPORT int32_t HitList_SetShowHeader(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t HitList_GetShowHeader(ZWND window);
// Relevance is a number with this mode, and a bar with any other.
inline constexpr int32_t HITLIST_RANK_NUMBER = 1;
ZRCTRL_EXPORT void HitList_SetRankDisplay(ZWND window, int32_t mode);
ZRCTRL_EXPORT int32_t HitList_GetRankDisplay(ZWND window);
// Whether dates, times and numbers are shown by their field's picture; at first they are as stored.
ZRCTRL_EXPORT void HitList_SetApplyPictureString(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t HitList_GetApplyPictureString(ZWND window);

// These, and those of printing, are as their namesakes in controls/contents.h. The header is not printed.
ZRCTRL_EXPORT void HitList_SetZoom(ZWND window, int32_t percent);
ZRCTRL_EXPORT int32_t HitList_GetZoom(ZWND window);
ZRCTRL_EXPORT void HitList_SetPalette(ZWND window, void* palette);
ZRCTRL_EXPORT uint32_t HitList_SetWallpaperOptions(ZWND window, uint32_t options);
ZRCTRL_EXPORT uint32_t HitList_GetWallpaperOptions(ZWND window);
ZRCTRL_EXPORT int32_t HitList_SetWallpaperObjectNameA(ZWND window, const char* name);
ZRCTRL_EXPORT int32_t HitList_GetWallpaperObjectNameA(ZWND window, char* name);
ZRCTRL_EXPORT const desk::Picture* HitList_SetWallpaperBitmap(ZWND window, const desk::Picture* bitmap,
                                                              int32_t width, int32_t height);
ZRCTRL_EXPORT const desk::Picture* HitList_GetWallpaperBitmap(ZWND window);

ZRCTRL_EXPORT void HitList_SetPageMargins(ZWND window, const tagPAGEMARGINS* margins);
ZRCTRL_EXPORT void HitList_GetPageMargins(ZWND window, tagPAGEMARGINS* margins);
ZRCTRL_EXPORT void HitList_SetPrintOptions(ZWND window, uint32_t options);
ZRCTRL_EXPORT uint32_t HitList_GetPrintOptions(ZWND window);
ZRCTRL_EXPORT int32_t HitList_Print(ZWND window, ZDC printer, uint32_t firstPage, uint32_t firstRecord,
                                    uint32_t lastRecord, PRINTPROGRESSPROC progress, void* user);
