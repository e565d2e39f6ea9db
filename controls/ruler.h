// The ruler, class "Brixa Ruler": a scale above a document window, its buddy, on which the user drags the
// indents, width and tabs of a paragraph and the columns of a table. The host gives it the formats at the
// caret, and fetches what has changed when it hears of it. See controls/zrctrl.h for what all functions have
// in common. Those that set something answer 1 when that changed it, else 0.
#pragma once

#include "controls/zrctrl.h"

inline constexpr char kRulerClass[] = "Brixa Ruler";

// They come when a drag has ended. The handler may call the ruler's functions, and may destroy it.
enum : uint32_t {
  RULER_EVENT_PARAFORMAT = 1,
  RULER_EVENT_TABLEFORMAT = 2,
};
using RULEREVENTPROC = int32_t (*)(void* user, uint32_t code);

// Null: none, and no user's value either.
ZRCTRL_EXPORT void Ruler_SetEventHandler(ZWND window, RULEREVENTPROC proc, void* user);
ZRCTRL_EXPORT void Ruler_GetEventHandler(ZWND window, RULEREVENTPROC* proc, void** user);

// A guide follows each drag across this window, whose client area begins at the ruler's left edge.
ZRCTRL_EXPORT int32_t Ruler_SetBuddyWnd(ZWND window, ZWND buddy);
ZRCTRL_EXPORT ZWND Ruler_GetBuddyWnd(ZWND window);
// The pixels by which the buddy is scrolled. Always answers 1.
ZRCTRL_EXPORT int32_t Ruler_HScroll(ZWND window, int32_t scrolled);
// Percent, at first 120. Less than 10 is ignored.
ZRCTRL_EXPORT int32_t Ruler_SetZoom(ZWND window, int32_t percent);
ZRCTRL_EXPORT int32_t Ruler_GetZoom(ZWND window);
// 0 to 6, as uikit::LengthUnit numbers them: inch, centimetre, point, twip, pica, cicero, didot.
ZRCTRL_EXPORT int32_t Ruler_SetUnits(ZWND window, int32_t unit);
ZRCTRL_EXPORT int32_t Ruler_GetUnits(ZWND window);
// As Document_SetMostTextWidth.
ZRCTRL_EXPORT int32_t Ruler_SetMostTextWidth(ZWND window, int32_t twips);
// The height that the host is to give it.
ZRCTRL_EXPORT int32_t Ruler_GetHeight(ZWND window);
// It then takes no clicks. Getting answers -1 or 0.
ZRCTRL_EXPORT void Ruler_SetReadOnly(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Ruler_GetReadOnly(ZWND window);
// 1 during a drag.
ZRCTRL_EXPORT int32_t Ruler_IsTracking(ZWND window);

// Setting takes indents, width and tabs; the marks of those that the mask lacks are grey. Getting writes only
// what the user has changed since the last time, and the mask says which that is.
ZRCTRL_EXPORT int32_t Ruler_SetParaFormat(ZWND window, const tagTAVPARA* format);
ZRCTRL_EXPORT void Ruler_GetParaFormat(ZWND window, tagTAVPARA* format);
// The same for gap, indents, alignment and column widths.
ZRCTRL_EXPORT int32_t Ruler_SetTableFormat(ZWND window, const tagTAVTABLE* format);
ZRCTRL_EXPORT void Ruler_GetTableFormat(ZWND window, tagTAVTABLE* format);

// The columns of the table at the caret, of which TAVTABLE_MAX_COLUMNS are shown; 0 outside a table.
ZRCTRL_EXPORT int32_t Ruler_SetTableCols(ZWND window, int32_t count);
ZRCTRL_EXPORT int32_t Ruler_GetTableCols(ZWND window);
// The caret's, from 0.
ZRCTRL_EXPORT int32_t Ruler_SetTableCol(ZWND window, int32_t column);
ZRCTRL_EXPORT int32_t Ruler_GetTableCol(ZWND window);
// So many columns do not scroll.
ZRCTRL_EXPORT int32_t Ruler_SetHeaderCols(ZWND window, int32_t count);
ZRCTRL_EXPORT int32_t Ruler_GetHeaderCols(ZWND window);
// One flag for each column: in the caret's row it is merged into the one before. Getting returns their
// number.
ZRCTRL_EXPORT int32_t Ruler_SetTableMergedCols(ZWND window, const int32_t* merged, int32_t count);
ZRCTRL_EXPORT int32_t Ruler_GetTableMergedCols(ZWND window, int32_t* merged);
