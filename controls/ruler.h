// The ruler (class "Brixa Ruler") is a scale above a document window, which is called its buddy. Users drag
// marks on it to change the indents, width and tabs of a paragraph, or the columns of a table. The host sets
// the formats at the caret, and reads the changes when it is notified. controls/controls_library_startup.h
// describes rules that apply to all functions. Setters with a return value return 1 if something has changed,
// otherwise 0.
#pragma once

#include "controls/controls_library_startup.h"

inline constexpr char kRulerClass[] = "Brixa Ruler";

// Notifications that are sent at the end of a drag. The handler can call the functions of the ruler, and can
// even destroy it.
enum : uint32_t {
  RULER_EVENT_PARAFORMAT = 1,
  RULER_EVENT_TABLEFORMAT = 2,
};
using RULEREVENTPROC = int32_t (*)(void* user, uint32_t code);

// `proc` can be null. In that case, the user value is also removed.
ZRCTRL_EXPORT void Ruler_SetEventHandler(ZWND window, RULEREVENTPROC proc, void* user);
ZRCTRL_EXPORT void Ruler_GetEventHandler(ZWND window, RULEREVENTPROC* proc, void** user);

// Sets the document window in which a guide line is displayed during a drag. The left edges of the ruler's
// and this window's client areas must be at the same position.
ZRCTRL_EXPORT int32_t Ruler_SetBuddyWnd(ZWND window, ZWND buddy);
ZRCTRL_EXPORT ZWND Ruler_GetBuddyWnd(ZWND window);
// `scrolled` is the horizontal scroll position of the document window in pixels. The ruler scrolls to the
// same position. Always returns 1.
ZRCTRL_EXPORT int32_t Ruler_HScroll(ZWND window, int32_t scrolled);
// Sets the zoom in percent. The default is 120. Values below 10 are ignored.
ZRCTRL_EXPORT int32_t Ruler_SetZoom(ZWND window, int32_t percent);
ZRCTRL_EXPORT int32_t Ruler_GetZoom(ZWND window);
// The unit is a value from 0 to 6, as in uikit::LengthUnit: inch, centimeter, point, twip, pica, cicero,
// didot.
ZRCTRL_EXPORT int32_t Ruler_SetUnits(ZWND window, int32_t unit);
ZRCTRL_EXPORT int32_t Ruler_GetUnits(ZWND window);
// Sets the maximum width of the text. Pass the same value as to Document_SetMostTextWidth.
ZRCTRL_EXPORT int32_t Ruler_SetMostTextWidth(ZWND window, int32_t twips);
// Returns the height that the host must set for the ruler.
ZRCTRL_EXPORT int32_t Ruler_GetHeight(ZWND window);
// A read-only ruler ignores clicks. The getter returns -1 if the ruler is read-only, otherwise 0.
ZRCTRL_EXPORT void Ruler_SetReadOnly(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Ruler_GetReadOnly(ZWND window);
// Returns 1 while the user drags a mark.
ZRCTRL_EXPORT int32_t Ruler_IsTracking(ZWND window);

// The setter uses the indents, the width and the tabs. If one of these members isn't in the mask, its marks
// are gray. The getter only writes what the user has changed since the last call, and selects these members
// in the mask.
ZRCTRL_EXPORT int32_t Ruler_SetParaFormat(ZWND window, const tagTAVPARA* format);
ZRCTRL_EXPORT void Ruler_GetParaFormat(ZWND window, tagTAVPARA* format);
// These functions do the same for the gap, indents, alignment and column widths of a table.
ZRCTRL_EXPORT int32_t Ruler_SetTableFormat(ZWND window, const tagTAVTABLE* format);
ZRCTRL_EXPORT void Ruler_GetTableFormat(ZWND window, tagTAVTABLE* format);

// Sets the number of columns in the table that contains the caret, or 0 outside tables. At most
// TAVTABLE_MAX_COLUMNS are displayed.
ZRCTRL_EXPORT int32_t Ruler_SetTableCols(ZWND window, int32_t count);
ZRCTRL_EXPORT int32_t Ruler_GetTableCols(ZWND window);
// Sets the index of the caret's column, starting with 0.
ZRCTRL_EXPORT int32_t Ruler_SetTableCol(ZWND window, int32_t column);
ZRCTRL_EXPORT int32_t Ruler_GetTableCol(ZWND window);
// Sets how many columns are header columns, which don't scroll.
ZRCTRL_EXPORT int32_t Ruler_SetHeaderCols(ZWND window, int32_t columnCount);
ZRCTRL_EXPORT int32_t Ruler_GetHeaderCols(ZWND window);
// Sets which columns are merged with the previous column in the caret's row. `merged` contains a flag for
// each column. The getter returns the number of flags.
ZRCTRL_EXPORT int32_t Ruler_SetTableMergedCols(ZWND window, const int32_t* merged, int32_t columnCount);
ZRCTRL_EXPORT int32_t Ruler_GetTableMergedCols(ZWND window, int32_t* merged);
