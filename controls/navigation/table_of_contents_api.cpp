/*
 * Exposes the table of contents to a host as plain functions that take a window handle. Almost all
 * of them wrap one operation in a lambda, which CallControl or GetFromControl runs on the
 * ContentsWindow behind the handle: the first yields a status code, the second the value that the
 * lambda returns. Simple display options share SetOption and GetOption, which pick a field of
 * ContentsOptions by member pointer. No state is kept here; it all belongs to the window object.
 */
#include "controls/navigation/contents_window.h"

using controls::CallControl;
using controls::ContentsOptions;
using controls::GetFromControl;
using Contents = controls::ContentsWindow;

namespace {

// Value is deduced from the member pointer alone, because type_identity_t excludes the last
// parameter from deduction. The argument is then converted to the field's type instead of having
// to match it exactly. The change goes through the window's own SetOption, not straight into the
// field.
template <class Value>
int32_t SetOption(ZWND window, Value ContentsOptions::*option, std::type_identity_t<Value> value) {
  return CallControl<Contents>(window, [&](Contents& c) { c.SetOption(option, value); });
}

template <class Value>
Value GetOption(ZWND window, Value ContentsOptions::*option) {
  return GetFromControl<Contents>(window, [&](Contents& c) { return c.Tree().Options().*option; });
}

}  // namespace

void Contents_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user) {
  CallControl<Contents>(window, [&](Contents& c) { c.SetEventHandler(proc, user); });
}

void* Contents_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user) {
  return GetFromControl<Contents>(window, [&](Contents& c) { return c.GetEventHandler(proc, user); });
}

// Only looks the window up and runs nothing on it, so the result is a plain 1 or 0 and not a
// status code.
int32_t Contents_Validate(ZWND window) {
  return controls::FindLiveControl(window, Contents::kClass) != nullptr;
}

void Contents_Dump(ZWND) {}

int32_t Contents_SetBinderPage(ZWND window, tagTAVPAGE* page) {
  return CallControl<Contents>(window, [&](Contents& c) { c.SetBinderPage(page); });
}

tagTAVPAGE* Contents_GetBinderPage(ZWND window) {
  return GetFromControl<Contents>(window, [&](Contents& c) { return c.GetBinderPage(); });
}

uint32_t Contents_GetBinderPageDescriptionA(ZWND window, uint32_t size, char* buffer) {
  return GetFromControl<Contents>(window, [&](Contents& c) {
    const std::string text = c.Tree().Description();
    // Copies at most size - 1 characters and puts the terminator right behind them. With size 4,
    // the text "Index" becomes "Ind".
    if (buffer && size > 0) buffer[text.copy(buffer, size - 1)] = 0;
    // The full length including the terminator, even if less was copied: 6 for "Index". A host can
    // pass a null buffer to learn the size, and a result above size means that the text was cut.
    return static_cast<uint32_t>(text.size() + 1);
  });
}

// Any nonzero value counts as on, here and in the three similar setters below.
int32_t Contents_SetShowQueryResults(ZWND window, int32_t on) {
  return SetOption(window, &ContentsOptions::hitCounts, on != 0);
}

int32_t Contents_GetShowQueryResults(ZWND window) {
  return GetOption(window, &ContentsOptions::hitCounts);
}

int32_t Contents_SetShowPlusMinus(ZWND window, int32_t on) {
  return SetOption(window, &ContentsOptions::arrows, on != 0);
}

int32_t Contents_GetShowPlusMinus(ZWND window) {
  return GetOption(window, &ContentsOptions::arrows);
}

int32_t Contents_SetShowCheckedBranches(ZWND window, int32_t on) {
  return SetOption(window, &ContentsOptions::checkBoxes, on != 0);
}

int32_t Contents_GetShowCheckedBranches(ZWND window) {
  return GetOption(window, &ContentsOptions::checkBoxes);
}

int32_t Contents_SetShowHeadingsWithHits(ZWND window, int32_t on) {
  return SetOption(window, &ContentsOptions::onlyWithHits, on != 0);
}

int32_t Contents_GetShowHeadingsWithHits(ZWND window) {
  return GetOption(window, &ContentsOptions::onlyWithHits);
}

int32_t Contents_SetKwic(ZWND window, uint32_t words) {
  return SetOption(window, &ContentsOptions::contextWords, words);
}

uint32_t Contents_GetKwic(ZWND window) {
  return GetOption(window, &ContentsOptions::contextWords);
}

// Setting the depth has a method of its own, but the getter reads ContentsOptions::depth directly.
// A change to SetHeadingDepth must therefore keep that field current.
int32_t Contents_SetHeadingDepth(ZWND window, uint32_t depth) {
  return CallControl<Contents>(window, [&](Contents& c) { c.SetHeadingDepth(depth); });
}

uint32_t Contents_GetHeadingDepth(ZWND window) {
  return GetOption(window, &ContentsOptions::depth);
}

int32_t Contents_GetPlusMinusState(ZWND window) {
  return GetFromControl<Contents>(window, [&](Contents& c) { return c.GetExpansionState(); });
}

int32_t Contents_AddChildren(ZWND window, int32_t all) {
  return CallControl<Contents>(window, [&](Contents& c) { c.AddChildren(all); });
}

int32_t Contents_RemoveChildren(ZWND window) {
  return CallControl<Contents>(window, [&](Contents& c) { c.RemoveChildren(); });
}

// The lambda returns a value here, so the outcome of the expansion itself can reach the host. The
// record is dereferenced and must not be null.
int32_t Contents_ExpandToRecord(ZWND window, const tagTAVID* record) {
  return CallControl<Contents>(window, [&](Contents& c) { return c.ExpandToRecord(*record); });
}

int32_t Contents_SetAllCheckedBranches(ZWND window, int32_t on) {
  return CallControl<Contents>(window, [&](Contents& c) { c.SetAllCheckedBranches(on); });
}

void Contents_HScroll(ZWND window, uint32_t code, int32_t position) {
  CallControl<Contents>(window, [&](Contents& c) { c.HScroll(code, position); });
}

void Contents_SetSingleClickExpand(ZWND window, int32_t on) {
  // Only the lowest bit counts, unlike in the display options: 2 means off and 3 means on.
  CallControl<Contents>(window, [&](Contents& c) { c.SetSingleClickExpand(on & 1); });
}

int32_t Contents_GetSingleClickExpand(ZWND window) {
  return GetFromControl<Contents>(window, [&](Contents& c) { return c.GetSingleClickExpand(); });
}

int32_t Contents_SetImage(ZWND window, const desk::Picture* picture, ZCOLOR transparent) {
  // Turns the status code into a truth value: 1 if the call succeeded, 0 for any other status.
  return CallControl<Contents>(window, [&](Contents& c) { c.SetImage(picture, transparent); }) == ZRCTRL_OK;
}

void Contents_Refresh(ZWND window) {
  CallControl<Contents>(window, [&](Contents& c) { c.Refresh(); });
}

uint32_t Contents_GetCurrentRecord(ZWND window) {
  return GetFromControl<Contents>(window, [&](Contents& c) { return c.GetCurrentRecord(); });
}

int32_t Contents_SetCurrentRecord(ZWND window, uint32_t index) {
  return CallControl<Contents>(window, [&](Contents& c) { return c.SetCurrentRecord(index); });
}

void Contents_VScroll(ZWND window, uint32_t code, int32_t position) {
  CallControl<Contents>(window, [&](Contents& c) { c.VScroll(code, position); });
}

void Contents_SetShowSelection(ZWND window, int32_t on) {
  // The number converts to bool, so any nonzero value shows the selection.
  CallControl<Contents>(window, [&](Contents& c) { c.SetShowSelection(on); });
}

int32_t Contents_GetShowSelection(ZWND window) {
  return GetFromControl<Contents>(window, [&](Contents& c) { return c.GetShowSelection(); });
}

void Contents_SetZoom(ZWND window, int32_t percent) {
  CallControl<Contents>(window, [&](Contents& c) { c.SetZoom(percent); });
}

int32_t Contents_GetZoom(ZWND window) {
  return GetFromControl<Contents>(window, [&](Contents& c) { return c.Zoom(); });
}

// The palette is ignored. The call just requests a repaint, without involving the ContentsWindow
// object.
void Contents_SetPalette(ZWND window, void*) {
  desk::Wnd_Invalidate(window);
}

int32_t Contents_SetWallpaperObjectNameA(ZWND window, const char* name) {
  return CallControl<Contents>(window, [&](Contents& c) { return c.SetWallpaperObjectName(name); });
}

int32_t Contents_GetWallpaperObjectNameA(ZWND window, char* name) {
  return CallControl<Contents>(window, [&](Contents& c) { return c.GetWallpaperObjectName(name); });
}

const desk::Picture* Contents_SetWallpaperBitmap(ZWND window, const desk::Picture* bitmap, int32_t width,
                                                 int32_t height) {
  // GetFromControl is used although this changes the window, because the result is a picture
  // pointer and not a status code. Width and height together form the tile size.
  return GetFromControl<Contents>(window, [&](Contents& c) {
    return c.SetWallpaperBitmap(bitmap, {width, height});
  });
}

const desk::Picture* Contents_GetWallpaperBitmap(ZWND window) {
  return GetFromControl<Contents>(window, [&](Contents& c) { return c.GetWallpaperBitmap(); });
}

uint32_t Contents_SetWallpaperOptions(ZWND window, uint32_t options) {
  // Returns the options that were in force before, so a host can restore them later by passing the
  // result back.
  return GetFromControl<Contents>(window, [&](Contents& c) { return c.SetWallpaperOptions(options); });
}

uint32_t Contents_GetWallpaperOptions(ZWND window) {
  return GetFromControl<Contents>(window, [&](Contents& c) { return c.GetWallpaperOptions(); });
}

void Contents_SetPageMargins(ZWND window, const tagPAGEMARGINS* margins) {
  CallControl<Contents>(window, [&](Contents& c) { c.SetPageMargins(*margins); });
}

void Contents_GetPageMargins(ZWND window, tagPAGEMARGINS* margins) {
  // The margins travel through the pointer, which leaves the return value of the lambda unused.
  // The structure is written only when the lambda runs.
  CallControl<Contents>(window, [&](Contents& c) { *margins = c.GetPageMargins(); });
}

void Contents_SetPrintOptions(ZWND window, uint32_t options) {
  // Only bit 0 is kept, so setting 3 reads back as 1.
  CallControl<Contents>(window, [&](Contents& c) { c.SetPrintOptions(options); });
}

uint32_t Contents_GetPrintOptions(ZWND window) {
  return GetFromControl<Contents>(window, [&](Contents& c) { return c.GetPrintOptions(); });
}

int32_t Contents_Print(ZWND window, ZDC printer, uint32_t firstPage, uint32_t first, uint32_t last,
                       PRINTPROGRESSPROC progress, void* user) {
  // Both ends of the record range are printed, and Print swaps them if they are reversed. For
  // records 10 to 14 of a longer page, progress receives 25, 50, 75 and 100, and is not called
  // after the last record. Print returns nothing, so the status does not tell whether progress
  // stopped the job early.
  return CallControl<Contents>(
      window, [&](Contents& c) { c.Print(printer, firstPage, first, last, progress, user); });
}
