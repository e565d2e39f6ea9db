/*
 * Lets a hit list be controlled through plain functions that take a window handle instead of an
 * object. A function wraps its work in a lambda, and CallControl or GetFromControl runs it on the
 * HitListWindow that belongs to the handle. CallControl serves calls that need a status code or no
 * result, and GetFromControl passes on a value read from the control. Settings that concern the
 * records, such as columns and sort keys, end up in the control's Table(), and the rest goes to
 * the window object. No state is kept here.
 */
#include <algorithm>

#include "controls/navigation/hit_list_window.h"

using controls::CallControl;
using controls::GetFromControl;
using HitList = controls::HitListWindow;

// The new handler is told the scroll range and position before this function returns, so `user`
// must already be usable when it is passed.
void HitList_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user) {
  CallControl<HitList>(window, [&](HitList& h) { h.SetEventHandler(proc, user); });
}

void* HitList_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.GetEventHandler(proc, user); });
}

// Only looks the control up and runs nothing on it. Returns 1 if a live hit list belongs to the
// window, and 0 if not.
int32_t HitList_Validate(ZWND window) {
  return controls::FindLiveControl(window, HitList::kClass) != nullptr;
}

void HitList_Dump(ZWND) {}

int32_t HitList_SetBinderPage(ZWND window, tagTAVPAGE* page) {
  return CallControl<HitList>(window, [&](HitList& h) { h.SetBinderPage(page); });
}

tagTAVPAGE* HitList_GetBinderPage(ZWND window) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.GetBinderPage(); });
}

// Returns the size that the text needs, including its terminating zero. With a null buffer or a
// size of 0 nothing is written, so a caller can ask for the size first. A text of 11 characters
// gives 12, while a buffer of 11 bytes is too small for it, stays untouched and gives 0.
uint32_t HitList_GetBinderPageDescriptionA(ZWND window, uint32_t size, char* buffer) {
  // The return type is spelled out because 0 and text.size() + 1 have different types, so it
  // couldn't be deduced.
  return GetFromControl<HitList>(window, [&](HitList& h) -> uint32_t {
    const std::string text = h.Table().Description();
    if (buffer && size > 0) {
      if (text.size() >= size) return 0;
      // copy() returns the number of characters copied, which is the index where the zero belongs.
      // The check above keeps this index inside the buffer.
      buffer[text.copy(buffer, size)] = 0;
    }
    return text.size() + 1;
  });
}

uint32_t HitList_GetCurrentHit(ZWND window) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.GetCurrentHit(); });
}

int32_t HitList_SetColumns(ZWND window, uint32_t count, const tagHITLISTCOLUMN* columns) {
  return CallControl<HitList>(window, [&](HitList& h) { h.SetColumns({columns, count}); });
}

// Returns the number of columns in the list, even if fewer were copied. With 5 columns and a
// capacity of 3, it copies 3 and returns 5. A null array only asks for the number.
uint32_t HitList_GetColumns(ZWND window, uint32_t capacity, tagHITLISTCOLUMN* columns) {
  return GetFromControl<HitList>(window, [&](HitList& h) {
    const auto count = static_cast<uint32_t>(h.Table().Columns().size());
    if (columns) std::copy_n(h.Table().Columns().begin(), std::min(count, capacity), columns);
    return count;
  });
}

// No length is passed, so `widths` must hold at least as many entries as the list has columns.
void HitList_SetColumnWidths(ZWND window, const int32_t* widths) {
  CallControl<HitList>(window, [&](HitList& h) { h.SetColumnWidths(widths); });
}

// Entries beyond the last column are left as they are. HitList_GetColumns tells how many columns
// there are.
void HitList_GetColumnWidths(ZWND window, uint32_t capacity, int32_t* widths) {
  CallControl<HitList>(window, [&](HitList& h) {
    for (size_t i = 0; i < capacity && i < h.Table().Columns().size(); ++i)
      widths[i] = h.Table().Columns()[i].width;
  });
}

void HitList_SetKwic(ZWND window, uint32_t words) {
  CallControl<HitList>(window, [&](HitList& h) { h.SetContextWords(words); });
}

uint32_t HitList_GetKwic(ZWND window) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.Table().ContextWords(); });
}

int32_t HitList_SetSorting(ZWND window, int32_t kept, int32_t count, const tagHITLISTSORTKEY* keys) {
  return CallControl<HitList>(window, [&](HitList& h) {
    // The keys are copied into a vector. A negative count is treated as 0, because the end of the
    // range would otherwise lie before its start. With a count of 0, `keys` may be null.
    h.SetSorting(kept, {keys, keys + std::max(count, 0)});
  });
}

// Each pointer may be null if its value isn't wanted. `keys` has no capacity, so a caller must
// first ask for the count and then provide room for that many keys.
void HitList_GetSorting(ZWND window, int32_t* kept, int32_t* count, tagHITLISTSORTKEY* keys) {
  CallControl<HitList>(window, [&](HitList& h) {
    if (kept) *kept = h.Table().MaxRecords();
    if (count) *count = static_cast<int32_t>(h.Table().Keys().size());
    if (keys) std::ranges::copy(h.Table().Keys(), keys);
  });
}

// Returns the previous setting, as -1 for a visible header and 0 for a hidden one.
int32_t HitList_SetShowHeader(ZWND window, int32_t on) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.SetShowHeader(on) ? -1 : 0; });
}

int32_t HitList_GetShowHeader(ZWND window) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.GetShowHeader(); });
}

// With HITLIST_RANK_NUMBER the relevance is painted as a number, with other modes as a bar.
void HitList_SetRankDisplay(ZWND window, int32_t mode) {
  CallControl<HitList>(window, [&](HitList& h) { h.SetRankDisplay(mode); });
}

int32_t HitList_GetRankDisplay(ZWND window) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.GetRankDisplay(); });
}

void HitList_SetApplyPictureString(ZWND window, int32_t on) {
  CallControl<HitList>(window, [&](HitList& h) { h.Table().SetAppliesFieldFormats(on); });
}

int32_t HitList_GetApplyPictureString(ZWND window) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.Table().AppliesFieldFormats(); });
}

void HitList_Refresh(ZWND window) {
  CallControl<HitList>(window, [&](HitList& h) { h.Refresh(); });
}

uint32_t HitList_GetCurrentRecord(ZWND window) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.GetCurrentRecord(); });
}

int32_t HitList_SetCurrentRecord(ZWND window, uint32_t index) {
  return CallControl<HitList>(window, [&](HitList& h) { return h.SetCurrentRecord(index); });
}

// `position` matters only for the codes of the scroll box, SB_THUMBPOSITION and SB_THUMBTRACK.
void HitList_VScroll(ZWND window, uint32_t code, int32_t position) {
  CallControl<HitList>(window, [&](HitList& h) { h.VScroll(code, position); });
}

void HitList_SetShowSelection(ZWND window, int32_t on) {
  CallControl<HitList>(window, [&](HitList& h) { h.SetShowSelection(on); });
}

int32_t HitList_GetShowSelection(ZWND window) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.GetShowSelection(); });
}

void HitList_SetZoom(ZWND window, int32_t percent) {
  CallControl<HitList>(window, [&](HitList& h) { h.SetZoom(percent); });
}

int32_t HitList_GetZoom(ZWND window) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.Zoom(); });
}

void HitList_SetPalette(ZWND window, void*) {
  desk::Wnd_Invalidate(window);
}

int32_t HitList_SetWallpaperObjectNameA(ZWND window, const char* name) {
  return CallControl<HitList>(window, [&](HitList& h) { return h.SetWallpaperObjectName(name); });
}

int32_t HitList_GetWallpaperObjectNameA(ZWND window, char* name) {
  return CallControl<HitList>(window, [&](HitList& h) { return h.GetWallpaperObjectName(name); });
}

const desk::Picture* HitList_SetWallpaperBitmap(ZWND window, const desk::Picture* bitmap, int32_t width,
                                                int32_t height) {
  return GetFromControl<HitList>(window, [&](HitList& h) {
    return h.SetWallpaperBitmap(bitmap, {width, height});
  });
}

const desk::Picture* HitList_GetWallpaperBitmap(ZWND window) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.GetWallpaperBitmap(); });
}

uint32_t HitList_SetWallpaperOptions(ZWND window, uint32_t options) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.SetWallpaperOptions(options); });
}

uint32_t HitList_GetWallpaperOptions(ZWND window) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.GetWallpaperOptions(); });
}

// `margins` must not be null. Negative margins are stored as 0.
void HitList_SetPageMargins(ZWND window, const tagPAGEMARGINS* margins) {
  CallControl<HitList>(window, [&](HitList& h) { h.SetPageMargins(*margins); });
}

void HitList_GetPageMargins(ZWND window, tagPAGEMARGINS* margins) {
  CallControl<HitList>(window, [&](HitList& h) { *margins = h.GetPageMargins(); });
}

void HitList_SetPrintOptions(ZWND window, uint32_t options) {
  CallControl<HitList>(window, [&](HitList& h) { h.SetPrintOptions(options); });
}

uint32_t HitList_GetPrintOptions(ZWND window) {
  return GetFromControl<HitList>(window, [&](HitList& h) { return h.GetPrintOptions(); });
}

int32_t HitList_Print(ZWND window, ZDC printer, uint32_t firstPage, uint32_t first, uint32_t last,
                      PRINTPROGRESSPROC progress, void* user) {
  return CallControl<HitList>(window,
                              [&](HitList& h) { h.Print(printer, firstPage, first, last, progress, user); });
}
