// The contents window (class "Brixa Contents") shows the table of contents of an infobase as a tree, with
// check boxes, hit counts, and the words around the hits. The lines come from a page, which is a list of
// records. Opening or closing a heading adds records to this list or removes them, so the indexes of the
// records below the heading change. Scrolling also changes which line is the current one.
// controls/controls_library_startup.h describes rules that apply to all functions.
#pragma once

#include "controls/controls_library_startup.h"

inline constexpr char kContentsClass[] = "Brixa Contents";

// The positions of both scroll bars range from 0 to at most this value.
inline constexpr int32_t CONTENTS_SCROLL_RANGE = 32767;
inline constexpr uint32_t CONTENTS_ALL_LEVELS = 0xFFFFFFFF;

// ---- Notifications ----

// Notifications for the event handler. The comments describe the two values of each notification.
enum : uint32_t {
  CONTENTS_EVENT_SETFOCUS = 1,
  CONTENTS_EVENT_KILLFOCUS = 2,
  CONTENTS_EVENT_CLICK = 3,       // mouse button released: current record, MK_ flags
  CONTENTS_EVENT_ACTIVATE = 4,    // double click: as for a click; Enter: current record, repeat count
  CONTENTS_EVENT_VRANGE = 5,      // 0, CONTENTS_SCROLL_RANGE; or 0, 0 if all lines fit into the window
  CONTENTS_EVENT_HPOSITION = 7,   // the position of the scroll bar
  CONTENTS_EVENT_HRANGE = 8,      // 0, pixels by which the lines in view can be scrolled
  CONTENTS_EVENT_VPOSITION = 10,  // the position of the scroll bar
  CONTENTS_EVENT_KEYDOWN = 11,    // uint32_t* key, which the host can change; 1 if Shift is held
  CONTENTS_EVENT_CHAR = 12,       // uint32_t* character, which the host can change
  CONTENTS_EVENT_KEYUP = 13,      // uint32_t* key, 1 if Shift is held
  CONTENTS_EVENT_WHEEL = 14,      // scrolled with the mouse wheel, which doesn't move the focus here
};

// `proc` can be null. A new handler is immediately notified of the ranges and positions of both scroll bars.
ZRCTRL_EXPORT void Contents_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user);
// Copies the handler to `proc` and its user value to `user`. Either parameter can be null. Also returns the
// user value.
ZRCTRL_EXPORT void* Contents_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user);
// Returns 1 if `window` is an existing contents window, otherwise 0.
ZRCTRL_EXPORT int32_t Contents_Validate(ZWND window);
// Does nothing.
ZRCTRL_EXPORT void Contents_Dump(ZWND window);

// ---- The page ----

// Copies the page description for the current options to the buffer, or as much of it as fits. This text
// specifies what a page contains, and the host must create the page with it. Returns the length of the whole
// description plus 1.
ZRCTRL_EXPORT uint32_t Contents_GetBinderPageDescriptionA(ZWND window, uint32_t size, char* buffer);
// Shows a page from its start, with the infobase's wallpaper. The host must have created the page with the
// description from `Contents_GetBinderPageDescriptionA`. If `page` is null, or if the page is removed later,
// the window becomes empty.
ZRCTRL_EXPORT int32_t Contents_SetBinderPage(ZWND window, tagTAVPAGE* page);
ZRCTRL_EXPORT tagTAVPAGE* Contents_GetBinderPage(ZWND window);
// Reads the page again. Call this after changing its description.
ZRCTRL_EXPORT void Contents_Refresh(ZWND window);

// These options determine what the tree shows. Changing one of them changes the description of the page,
// opens all headings down to the depth that `Contents_SetHeadingDepth` has set, and closes all others. If the
// page rejects the description, the option isn't changed. By default, only the arrows ("plus and minus") are
// shown, and the heading depth is 1.
ZRCTRL_EXPORT int32_t Contents_SetShowQueryResults(ZWND window, int32_t on);  // hit counts
ZRCTRL_EXPORT int32_t Contents_GetShowQueryResults(ZWND window);
ZRCTRL_EXPORT int32_t Contents_SetShowPlusMinus(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Contents_GetShowPlusMinus(ZWND window);
// Showing check boxes fails if the infobase isn't in the current format, because older formats don't support
// them.
ZRCTRL_EXPORT int32_t Contents_SetShowCheckedBranches(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Contents_GetShowCheckedBranches(ZWND window);
ZRCTRL_EXPORT int32_t Contents_SetShowHeadingsWithHits(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Contents_GetShowHeadingsWithHits(ZWND window);
// Sets how many words are shown around each hit, on a separate line. 0 hides these lines.
ZRCTRL_EXPORT int32_t Contents_SetKwic(ZWND window, uint32_t words);
ZRCTRL_EXPORT uint32_t Contents_GetKwic(ZWND window);
// Opens headings down to this depth and closes all others, even if the depth hasn't changed.
ZRCTRL_EXPORT int32_t Contents_SetHeadingDepth(ZWND window, uint32_t depth);
ZRCTRL_EXPORT uint32_t Contents_GetHeadingDepth(ZWND window);

// ---- The tree ----

enum : int32_t { CONTENTS_NO_CHILDREN = 0, CONTENTS_COLLAPSED = 1, CONTENTS_EXPANDED = 2 };

ZRCTRL_EXPORT uint32_t Contents_GetCurrentRecord(ZWND window);
// If `recordIndex` is too large, the last record becomes the current one. Returns ZRCTRL_NO_DATA if the page
// has no records.
ZRCTRL_EXPORT int32_t Contents_SetCurrentRecord(ZWND window, uint32_t recordIndex);
// Returns the state of the current line: CONTENTS_NO_CHILDREN, CONTENTS_COLLAPSED or CONTENTS_EXPANDED.
ZRCTRL_EXPORT int32_t Contents_GetPlusMinusState(ZWND window);
// The first function opens the current heading by one level, or completely if `allLevels` is nonzero. The
// second one closes it.
ZRCTRL_EXPORT int32_t Contents_AddChildren(ZWND window, int32_t allLevels);
ZRCTRL_EXPORT int32_t Contents_RemoveChildren(ZWND window);
// Opens all headings to which a record in the infobase belongs. If the record itself is a heading, it is
// opened, too. The current record remains the same.
ZRCTRL_EXPORT int32_t Contents_ExpandToRecord(ZWND window, const tagTAVID* record);
ZRCTRL_EXPORT int32_t Contents_SetAllCheckedBranches(ZWND window, int32_t isChecked);
// A host that has its own scroll bars calls these functions when the user scrolls. The parameters are a
// desk::SB_ code and the position of the thumb.
ZRCTRL_EXPORT void Contents_VScroll(ZWND window, uint32_t scrollCode, int32_t position);
ZRCTRL_EXPORT void Contents_HScroll(ZWND window, uint32_t scrollCode, int32_t position);

// ---- Appearance ----

ZRCTRL_EXPORT void Contents_SetShowSelection(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Contents_GetShowSelection(ZWND window);
// Sets whether a single click on an arrow opens or closes the heading. A double click always does.
ZRCTRL_EXPORT void Contents_SetSingleClickExpand(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Contents_GetSingleClickExpand(ZWND window);
// Sets the zoom, from 10 to 500 percent. 0 selects the default, which is 120.
ZRCTRL_EXPORT void Contents_SetZoom(ZWND window, int32_t percent);
ZRCTRL_EXPORT int32_t Contents_GetZoom(ZWND window);
// Replaces the arrows with a picture. Its left half is shown for closed headings, and its right half for open
// ones. If `picture` is null, the arrows are shown again. The picture is copied without the pixels in the
// color `transparent`, which can be desk::kNoColor. Returns 1 if this was successful, otherwise 0.
ZRCTRL_EXPORT int32_t Contents_SetImage(ZWND window, const desk::Picture* picture, ZCOLOR transparent);
// Only repaints the window, because no screen needs palettes anymore.
ZRCTRL_EXPORT void Contents_SetPalette(ZWND window, void* palette);

// `options` is 0 or WALLPAPER_FIXED. The setter returns the previous options.
ZRCTRL_EXPORT uint32_t Contents_SetWallpaperOptions(ZWND window, uint32_t options);
ZRCTRL_EXPORT uint32_t Contents_GetWallpaperOptions(ZWND window);
// Selects an object of the class "Brixa Objects" as the wallpaper. If it can't be displayed, returns 1 and
// keeps the old wallpaper.
ZRCTRL_EXPORT int32_t Contents_SetWallpaperObjectNameA(ZWND window, const char* name);
// Returns 1 if the wallpaper isn't an object. The buffer must have TAV_NAME_SIZE bytes.
ZRCTRL_EXPORT int32_t Contents_GetWallpaperObjectNameA(ZWND window, char* name);
// Selects a picture as the wallpaper, and sets the size to which each tile is scaled. Null removes the
// wallpaper. The caller still owns the picture. Returns the previous picture.
ZRCTRL_EXPORT const desk::Picture* Contents_SetWallpaperBitmap(ZWND window, const desk::Picture* bitmap,
                                                               int32_t width, int32_t height);
ZRCTRL_EXPORT const desk::Picture* Contents_GetWallpaperBitmap(ZWND window);

// ---- Printing ----

ZRCTRL_EXPORT void Contents_SetPageMargins(ZWND window, const tagPAGEMARGINS* margins);
ZRCTRL_EXPORT void Contents_GetPageMargins(ZWND window, tagPAGEMARGINS* margins);
// If bit 0 of the options is set, hits are printed bold and underlined.
ZRCTRL_EXPORT void Contents_SetPrintOptions(ZWND window, uint32_t options);
ZRCTRL_EXPORT uint32_t Contents_GetPrintOptions(ZWND window);
// Prints the records from `firstRecord` to `lastRecord`, starting on a new page, with the header and footer
// of the infobase. The host must begin and end the print job. If `progress`, which can be null, stops the
// printing, the function returns 0 and doesn't finish the last page.
ZRCTRL_EXPORT int32_t Contents_Print(ZWND window, ZDC printer, uint32_t firstPage, uint32_t firstRecord,
                                     uint32_t lastRecord, PRINTPROGRESSPROC progress, void* user);

// ---- Saving the state of the tree while the page is used for something else ----

// An entry in a list of check boxes. It applies to a heading and everything below it, unless a later entry in
// the list applies to one of the subheadings.
struct tagTOCCHECK {
  tagTAVID heading;  // empty for the whole infobase
  uint32_t checked;
};

// The saved state of the tree in a contents window. Before saving, the caller must initialize all members
// with 0, and then set `contents`, `page` and `description`. When the state is no longer needed, the caller
// must release `expanded` and `checked` with `free`.
struct tagTocInfo {
  ZWND contents;
  tagTAVPAGE* page;
  const char* description;  // the page's description when the state was saved

  // For use by the caller. The library ignores these members.
  ZWND document;
  tagTAVPAGE* documentPage;
  const char* documentDescription;
  int32_t showedSelection;
  uint32_t documentMode;
  uint32_t interactive;

  // The saved state.
  tagTAVID* expanded;
  uint32_t expandedCount;
  tagTAVID* checked;
  uint32_t checkedCount;
  // The complete state of all check boxes. This includes headings that aren't in the page, and text between a
  // heading and its first subheading. The array is part of the memory block `checked`, so it must not be
  // released separately.
  const tagTOCCHECK* changes;
  uint32_t changeCount;
  uint32_t currentRecord;
  uint32_t headingDepth;
  int32_t tag;  // last value that was passed to Contents_TagCurrentBranches

  // Used by the library while it reads the page.
  tagTAVID* found;
  uint32_t foundCount;
  struct {
    tagTAVID record, previous;
    uint32_t depth, previousDepth;
    int32_t branch;
    bool checked, partly, failed;
  } reading;
};

// These functions, and all below except Contents_TagCurrentBranches, return 1 if they were successful, and 0
// after a failure. Saving opens headings if only a part of the text below them is checked. Restoring ignores
// headings that no longer exist.
ZRCTRL_EXPORT int32_t Contents_SaveToc(tagTocInfo* info);
ZRCTRL_EXPORT int32_t Contents_RestoreToc(tagTocInfo* info);
// These two functions save and restore only the check boxes, and don't open or close any headings.
ZRCTRL_EXPORT int32_t Contents_SaveCheckBoxes(tagTocInfo* info);
ZRCTRL_EXPORT int32_t Contents_RestoreCheckBoxes(tagTocInfo* info);

// The first function stores the open headings of the page in `expanded`, and the second one stores the
// checked headings in `checked`.
ZRCTRL_EXPORT int32_t Contents_StoreAllExpandedNodes(tagTocInfo* info);
ZRCTRL_EXPORT int32_t Contents_StoreAllCheckedNodes(tagTocInfo* info);
// If only a part of the text below a heading is checked, opens this heading. Repeats this until no such
// heading is closed.
ZRCTRL_EXPORT int32_t Contents_ExpandAllCheckedNodes(tagTocInfo* info);
// Checks all headings in the page and everything below them, or clears their check boxes if `tag` is 0.
// Always returns 0.
ZRCTRL_EXPORT int32_t Contents_TagCurrentBranches(tagTocInfo* info, int32_t tag);
// Opens all headings, and then checks those in `checked` and everything below them.
ZRCTRL_EXPORT int32_t Contents_TagFromTocInfo(tagTocInfo* info);
// Opens and closes headings until exactly those in `expanded` are open.
ZRCTRL_EXPORT int32_t Contents_ExpandFromTocInfo(tagTocInfo* info);

// Callbacks for Tav_ReadPageRecordsA, which get a tagTocInfo as their context. They only collect headings.
// The first function adds open headings to `expanded`, and the second one adds checked headings to `checked`.
// The other three add headings to `found`: closed headings that are partly checked, all headings, and
// headings at the top level. If there isn't enough memory, the callbacks stop the reading.
ZRCTRL_EXPORT int TxrProcStoreAllExpandedNodes(void* info, uint32_t token, uintptr_t a, uintptr_t b);
ZRCTRL_EXPORT int TxrProcStoreAllCheckedNodes(void* info, uint32_t token, uintptr_t a, uintptr_t b);
ZRCTRL_EXPORT int TxrProcExpandAllCheckedNodes(void* info, uint32_t token, uintptr_t a, uintptr_t b);
ZRCTRL_EXPORT int TxrProcStoreCurrentNodes(void* info, uint32_t token, uintptr_t a, uintptr_t b);
ZRCTRL_EXPORT int StoreAllTopLevelRecords(void* info, uint32_t token, uintptr_t a, uintptr_t b);
