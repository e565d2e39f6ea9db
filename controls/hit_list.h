// The hit list (class "Brixa HitList") is a table of the records that a query found, with the words around
// the hits. In its header, users can sort and resize the columns. Scrolling also changes which line is the
// current one. controls/controls_library_startup.h describes rules that apply to all functions.
#pragma once

#include "controls/controls_library_startup.h"

inline constexpr char kHitListClass[] = "Brixa HitList";

// The positions of the scroll bar range from 0 to this value.
inline constexpr int32_t HITLIST_SCROLL_RANGE = 32767;

// ---- Notifications ----

// Notifications for the event handler (CONTROLEVENTPROC). The comments describe its parameters `first` and
// `second`.
enum : uint32_t {
  HITLIST_EVENT_SETFOCUS = 1,
  HITLIST_EVENT_KILLFOCUS = 2,
  HITLIST_EVENT_CLICK = 3,      // mouse button pressed: current record, MK_ flags
  HITLIST_EVENT_ACTIVATE = 4,   // double click: as for a click; Enter: current record, repeat count
  HITLIST_EVENT_VRANGE = 5,     // 0, HITLIST_SCROLL_RANGE; or 0, 0 if all lines fit into the window
  HITLIST_EVENT_VPOSITION = 7,  // the position of the scroll bar
  HITLIST_EVENT_KEYDOWN = 8,    // uint32_t* key, which the host can change; 1 if Shift is held
  HITLIST_EVENT_CHAR = 9,       // uint32_t* character, which the host can change
  HITLIST_EVENT_KEYUP = 10,     // uint32_t* key, 1 if Shift is held
  HITLIST_EVENT_SORTED = 11,    // const tagHITLISTSORTKEY*, number of keys
  HITLIST_EVENT_WORK = 12,      // 1 repeatedly during sorting, then 0; return nonzero to cancel the sorting
};

// `proc` can be null. A new handler is immediately notified of the range and position of the scroll bar.
ZRCTRL_EXPORT void HitList_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user);
// Copies the handler to `proc` and its user value to `user`. Either parameter can be null. Also returns the
// user value.
ZRCTRL_EXPORT void* HitList_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user);
// Returns 1 if `window` is an existing hit list window, otherwise 0.
ZRCTRL_EXPORT int32_t HitList_Validate(ZWND window);
// Does nothing.
ZRCTRL_EXPORT void HitList_Dump(ZWND window);

// ---- The page ----

// Copies a page description to the buffer. The description tells the manager which data the hit list needs
// for its current columns, context lines and order. The host must create the page with this description.
// Returns the length of the description plus 1, or 0 if it doesn't fit into the buffer. Stored columns can
// contain fields that no longer exist. The description leaves out such fields only if the window already has
// a page, so set a page before you set stored columns.
ZRCTRL_EXPORT uint32_t HitList_GetBinderPageDescriptionA(ZWND window, uint32_t size, char* buffer);
// Shows a page from its start, with the infobase's wallpaper. The host must have created the page with the
// description from `HitList_GetBinderPageDescriptionA`. If `page` is null, or if the page is removed later,
// the window becomes empty.
ZRCTRL_EXPORT int32_t HitList_SetBinderPage(ZWND window, tagTAVPAGE* page);
ZRCTRL_EXPORT tagTAVPAGE* HitList_GetBinderPage(ZWND window);
// Reads the page again.
ZRCTRL_EXPORT void HitList_Refresh(ZWND window);

ZRCTRL_EXPORT uint32_t HitList_GetCurrentRecord(ZWND window);
// Returns ZRCTRL_NO_DATA if there is no such record.
ZRCTRL_EXPORT int32_t HitList_SetCurrentRecord(ZWND window, uint32_t recordIndex);
// Returns which of the record's hits is the first one in the current line, counted from 1. Returns 0 if the
// line doesn't show the words around a hit.
ZRCTRL_EXPORT uint32_t HitList_GetCurrentHit(ZWND window);
// A host that has its own scroll bar calls this function when the user scrolls. The parameters are a
// desk::SB_ code and the position of the thumb.
ZRCTRL_EXPORT void HitList_VScroll(ZWND window, uint32_t scrollCode, int32_t position);

// ---- Columns, context lines and order. If the page rejects a change, the old setting remains. ----

// Kinds of columns, as stored in infobases. To add one, extend `SearchHitRows`, which fills the columns and
// contains their titles, `HitListWindow`, which paints them, `CHitListLayout` in the reader, which lets users
// choose them, and `kColumnKinds`, which contains their names in flat files.
enum : uint32_t {
  HITLIST_COLUMN_RELEVANCE = 0,
  HITLIST_COLUMN_HEADING = 1,    // all headings above the record
  HITLIST_COLUMN_PARTITION = 2,  // makes each row a partition (such as a chapter) that contains hits
  HITLIST_COLUMN_FIELD = 3,  // first value of the field in the record; empty if the field no longer exists
};

struct tagHITLISTCOLUMN {
  uint32_t size;  // stored, but not used
  int32_t width;  // 0 to 32767 pixels
  uint32_t kind;
  tagTAVID field;
};

struct tagHITLISTSORTKEY {
  uint32_t size;
  // The field by which records are sorted. A key without a field ends the list of keys. If the first key has
  // no field, records are in the same order as in the infobase.
  tagTAVID field;
  uint32_t used;  // always 1
  uint32_t ascending;
};
static_assert(sizeof(tagHITLISTCOLUMN) == 28 && sizeof(tagHITLISTSORTKEY) == 28);

// By default, there are no columns. Columns of an unknown kind are left out. The last column is resized to
// fill the window.
ZRCTRL_EXPORT int32_t HitList_SetColumns(ZWND window, uint32_t columnCount, const tagHITLISTCOLUMN* columns);
// Returns the number of columns, and copies at most `capacity` of them.
ZRCTRL_EXPORT uint32_t HitList_GetColumns(ZWND window, uint32_t capacity, tagHITLISTCOLUMN* columns);
// `widths` contains one value for each column.
ZRCTRL_EXPORT void HitList_SetColumnWidths(ZWND window, const int32_t* widths);
ZRCTRL_EXPORT void HitList_GetColumnWidths(ZWND window, uint32_t capacity, int32_t* widths);

// Sets how many words are shown around each hit, on a separate line. 0, the default, hides these lines.
ZRCTRL_EXPORT void HitList_SetKwic(ZWND window, uint32_t words);
ZRCTRL_EXPORT uint32_t HitList_GetKwic(ZWND window);

// Sorts the records, and makes the first row the current one. Without keys, the records are sorted by
// relevance. If they are sorted by fields, only the first `maxRecords` in the new order are kept, 1000 by
// default. If the user clicks a column title, however, all records are kept.
ZRCTRL_EXPORT int32_t HitList_SetSorting(ZWND window, int32_t maxRecords, int32_t keyCount,
                                         const tagHITLISTSORTKEY* keys);
// Each pointer can be null. `keys` must have room for all keys.
ZRCTRL_EXPORT void HitList_GetSorting(ZWND window, int32_t* maxRecords, int32_t* keyCount,
                                      tagHITLISTSORTKEY* keys);

// ---- Appearance ----

ZRCTRL_EXPORT void HitList_SetShowSelection(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t HitList_GetShowSelection(ZWND window);
// Returns nonzero if the header was shown before. It is shown by default.
ZRCTRL_EXPORT int32_t HitList_SetShowHeader(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t HitList_GetShowHeader(ZWND window);
// In this mode, the relevance is shown as a number, otherwise as a bar.
inline constexpr int32_t HITLIST_RANK_NUMBER = 1;
ZRCTRL_EXPORT void HitList_SetRankDisplay(ZWND window, int32_t displayMode);
ZRCTRL_EXPORT int32_t HitList_GetRankDisplay(ZWND window);
// Sets whether dates, times and numbers are displayed in the format that is defined for their field. By
// default, they are displayed as they are stored.
ZRCTRL_EXPORT void HitList_SetApplyPictureString(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t HitList_GetApplyPictureString(ZWND window);

// The remaining functions work like the ones with corresponding names in controls/contents.h. The column
// titles aren't printed.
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
