// The contents window, class "Brixa Contents": the headings of a page as a tree, with check boxes, hit counts
// and the words around hits. The tree is the page's own; records are counted as the page counts them now.
// Scrolling moves the current line. See controls/zrctrl.h for what all functions have in common.
#pragma once

#include "controls/zrctrl.h"

inline constexpr char kContentsClass[] = "Brixa Contents";

// Positions of both scroll bars run from 0 to at most this.
inline constexpr int32_t CONTENTS_SCROLL_RANGE = 32767;
inline constexpr uint32_t CONTENTS_ALL_LEVELS = 0xFFFFFFFF;

// ---- Notifications ----

enum : uint32_t {
  CONTENTS_EVENT_SETFOCUS = 1,
  CONTENTS_EVENT_KILLFOCUS = 2,
  CONTENTS_EVENT_CLICK = 3,       // the button went up: the current record, the mouse's key flags
  CONTENTS_EVENT_ACTIVATE = 4,    // a double click, as above; or Enter: the current record, the repeat count
  CONTENTS_EVENT_VRANGE = 5,      // 0, CONTENTS_SCROLL_RANGE; 0, 0 while all lines fit
  CONTENTS_EVENT_HPOSITION = 7,   // the position of the scroll bar
  CONTENTS_EVENT_HRANGE = 8,      // 0, the pixels by which the lines in view can be scrolled
  CONTENTS_EVENT_VPOSITION = 10,  // the position of the scroll bar
  CONTENTS_EVENT_KEYDOWN =
      11,                     // uint32_t* key, which the host may change before the window acts; 1 with Shift
  CONTENTS_EVENT_CHAR = 12,   // uint32_t* character, likewise
  CONTENTS_EVENT_KEYUP = 13,  // uint32_t* key, 1 with Shift
};

// Null: none. A new handler hears both scroll ranges and positions at once.
ZRCTRL_EXPORT void Contents_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user);
// Returns the user's value too.
ZRCTRL_EXPORT void* Contents_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user);
// 1 for a live window of this class.
ZRCTRL_EXPORT int32_t Contents_Validate(ZWND window);
// Does nothing.
ZRCTRL_EXPORT void Contents_Dump(ZWND window);

// ---- The page ----

// The description with which a page must be made for the present options. Returns its length plus 1, and
// copies what fits.
ZRCTRL_EXPORT uint32_t Contents_GetBinderPageDescriptionA(ZWND window, uint32_t size, char* buffer);
// Shows such a page from its start, with the infobase's wallpaper. Null unbinds; so does the page's end.
ZRCTRL_EXPORT int32_t Contents_SetBinderPage(ZWND window, tagTAVPAGE* page);
ZRCTRL_EXPORT tagTAVPAGE* Contents_GetBinderPage(ZWND window);
// Reads the page again, for a host that has given it another description.
ZRCTRL_EXPORT void Contents_Refresh(ZWND window);

// A change of these gives the page a new description, which folds the tree back to the heading depth. When
// the page refuses it, the setting stays as it was. At first only the arrows ("plus and minus") are shown,
// for depth 1.
ZRCTRL_EXPORT int32_t Contents_SetShowQueryResults(ZWND window, int32_t on);  // hit counts
ZRCTRL_EXPORT int32_t Contents_GetShowQueryResults(ZWND window);
ZRCTRL_EXPORT int32_t Contents_SetShowPlusMinus(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Contents_GetShowPlusMinus(ZWND window);
// Infobases of an older format have none.
ZRCTRL_EXPORT int32_t Contents_SetShowCheckedBranches(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Contents_GetShowCheckedBranches(ZWND window);
ZRCTRL_EXPORT int32_t Contents_SetShowHeadingsWithHits(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Contents_GetShowHeadingsWithHits(ZWND window);
// So many words around each hit make a context line; 0 shows none.
ZRCTRL_EXPORT int32_t Contents_SetKwic(ZWND window, uint32_t words);
ZRCTRL_EXPORT uint32_t Contents_GetKwic(ZWND window);
// Folds the tree to it also when it is the same as before.
ZRCTRL_EXPORT int32_t Contents_SetHeadingDepth(ZWND window, uint32_t depth);
ZRCTRL_EXPORT uint32_t Contents_GetHeadingDepth(ZWND window);

// ---- The tree ----

enum : int32_t { CONTENTS_NO_CHILDREN = 0, CONTENTS_COLLAPSED = 1, CONTENTS_EXPANDED = 2 };

ZRCTRL_EXPORT uint32_t Contents_GetCurrentRecord(ZWND window);
// ZRCTRL_NO_DATA when the page has no records. An index behind the last one means that.
ZRCTRL_EXPORT int32_t Contents_SetCurrentRecord(ZWND window, uint32_t index);
// Of the current line: one of the three above.
ZRCTRL_EXPORT int32_t Contents_GetPlusMinusState(ZWND window);
// Opens the current heading by one level, or with `all` wholly; and closes it.
ZRCTRL_EXPORT int32_t Contents_AddChildren(ZWND window, int32_t allLevels);
ZRCTRL_EXPORT int32_t Contents_RemoveChildren(ZWND window);
// Opens the headings above any record of the infobase, and the record itself. The current record stays the
// same one.
ZRCTRL_EXPORT int32_t Contents_ExpandToRecord(ZWND window, const tagTAVID* record);
ZRCTRL_EXPORT int32_t Contents_SetAllCheckedBranches(ZWND window, int32_t on);
// For a host with scroll bars of its own: a desk::SB_ code and the thumb's position.
ZRCTRL_EXPORT void Contents_VScroll(ZWND window, uint32_t code, int32_t position);
ZRCTRL_EXPORT void Contents_HScroll(ZWND window, uint32_t code, int32_t position);

// ---- The look ----

ZRCTRL_EXPORT void Contents_SetShowSelection(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Contents_GetShowSelection(ZWND window);
// Whether one click on an arrow opens and closes; a double click always does.
ZRCTRL_EXPORT void Contents_SetSingleClickExpand(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Contents_GetSingleClickExpand(ZWND window);
// 10 to 500 percent; 0 means 120.
ZRCTRL_EXPORT void Contents_SetZoom(ZWND window, int32_t percent);
ZRCTRL_EXPORT int32_t Contents_GetZoom(ZWND window);
// Two pictures side by side, closed and open, in place of the arrows; null brings those back. The picture is
// copied, and its pixels of the `transparent` colour (desk::kNoColor: none) are left out. 1 on success, else
// 0.
ZRCTRL_EXPORT int32_t Contents_SetImage(ZWND window, const desk::Picture* picture, ZCOLOR transparent);
// No screen needs a palette: this only repaints.
ZRCTRL_EXPORT void Contents_SetPalette(ZWND window, void* palette);

// Setting returns the former options.
ZRCTRL_EXPORT uint32_t Contents_SetWallpaperOptions(ZWND window, uint32_t options);
ZRCTRL_EXPORT uint32_t Contents_GetWallpaperOptions(ZWND window);
// An object of the class "Brixa Objects". 1 when it can't be shown; the old wallpaper then stays.
ZRCTRL_EXPORT int32_t Contents_SetWallpaperObjectNameA(ZWND window, const char* name);
// 1 when the wallpaper is no object. The buffer has TAV_NAME_SIZE bytes.
ZRCTRL_EXPORT int32_t Contents_GetWallpaperObjectNameA(ZWND window, char* name);
// A picture that stays the caller's, and the size of its tiles; null for none. Returns the former one.
ZRCTRL_EXPORT const desk::Picture* Contents_SetWallpaperBitmap(ZWND window, const desk::Picture* bitmap,
                                                               int32_t width, int32_t height);
ZRCTRL_EXPORT const desk::Picture* Contents_GetWallpaperBitmap(ZWND window);

// ---- Printing ----

ZRCTRL_EXPORT void Contents_SetPageMargins(ZWND window, const tagPAGEMARGINS* margins);
ZRCTRL_EXPORT void Contents_GetPageMargins(ZWND window, tagPAGEMARGINS* margins);
// Bit 0: hit words are printed bold and underlined.
ZRCTRL_EXPORT void Contents_SetPrintOptions(ZWND window, uint32_t options);
ZRCTRL_EXPORT uint32_t Contents_GetPrintOptions(ZWND window);
// Prints the records from one index to the other on pages of their own, with the infobase's header and
// footer. The host has begun the job and ends it. When `progress`, which may be null, stops it, the answer is
// 0 and the page stays open.
ZRCTRL_EXPORT int32_t Contents_Print(ZWND window, ZDC printer, uint32_t firstPage, uint32_t firstRecord,
                                     uint32_t lastRecord, PRINTPROGRESSPROC progress, void* user);

// ---- Keeping the tree while the page serves for something else ----

// From this heading on, records are checked, or are not.
struct tagTOCCHECK {
  tagTAVID heading;  // none: the whole infobase
  uint32_t checked;
};

// It begins all zero. The caller sets `contents`, `page` and `description`, and in the end frees `expanded`
// and `checked` with `free`.
struct tagTocInfo {
  ZWND contents;
  tagTAVPAGE* page;
  const char* description;  // that the page had at the time of saving

  // The caller's own.
  ZWND document;
  tagTAVPAGE* documentPage;
  const char* documentDescription;
  int32_t showedSelection;
  uint32_t documentMode;
  uint32_t interactive;

  // What is saved.
  tagTAVID* expanded;
  uint32_t expandedCount;
  tagTAVID* checked;
  uint32_t checkedCount;
  // All checks exactly, also of headings that the page leaves out and of text above the first child of a
  // heading. They lie in the memory of `checked`.
  const tagTOCCHECK* changes;
  uint32_t changeCount;
  uint32_t currentRecord;
  uint32_t headingDepth;
  int32_t tag;  // as last given to Contents_TagCurrentBranches

  // The library's, while it reads the page.
  tagTAVID* found;
  uint32_t foundCount;
  struct {
    tagTAVID record, previous;
    uint32_t depth, previousDepth;
    int32_t branch;
    bool checked, partly, failed;
  } reading;
};

// These two, and those below but for Contents_TagCurrentBranches, answer 1 on success and 0 on failure.
// Saving opens the headings that are partly checked. Restoring passes over headings that are gone.
ZRCTRL_EXPORT int32_t Contents_SaveToc(tagTocInfo* info);
ZRCTRL_EXPORT int32_t Contents_RestoreToc(tagTocInfo* info);
// The checks alone; the tree stays as it is.
ZRCTRL_EXPORT int32_t Contents_SaveChecks(tagTocInfo* info);
ZRCTRL_EXPORT int32_t Contents_RestoreChecks(tagTocInfo* info);

// Fill `expanded` and `checked` from the headings that the page shows.
ZRCTRL_EXPORT int32_t Contents_StoreAllExpandedNodes(tagTocInfo* info);
ZRCTRL_EXPORT int32_t Contents_StoreAllCheckedNodes(tagTocInfo* info);
// Opens partly checked headings until none is closed.
ZRCTRL_EXPORT int32_t Contents_ExpandAllCheckedNodes(tagTocInfo* info);
// Checks or clears the branches of all headings that the page shows. Answers 0.
ZRCTRL_EXPORT int32_t Contents_TagCurrentBranches(tagTocInfo* info, int32_t tag);
// Shows all levels and checks the branches of `checked`.
ZRCTRL_EXPORT int32_t Contents_TagFromTocInfo(tagTocInfo* info);
// Opens and closes headings until those of `expanded` are open, and no others.
ZRCTRL_EXPORT int32_t Contents_ExpandFromTocInfo(tagTocInfo* info);

// For Tav_ReadPageRecordsA, with a tagTocInfo as their context. They only collect headings: the open ones
// into `expanded`, the checked ones into `checked`; into `found` those that are partly checked and closed,
// all, and those of the top level. They stop when memory runs out.
ZRCTRL_EXPORT int TxrProcStoreAllExpandedNodes(void* info, uint32_t token, uintptr_t a, uintptr_t b);
ZRCTRL_EXPORT int TxrProcStoreAllCheckedNodes(void* info, uint32_t token, uintptr_t a, uintptr_t b);
ZRCTRL_EXPORT int TxrProcExpandAllCheckedNodes(void* info, uint32_t token, uintptr_t a, uintptr_t b);
ZRCTRL_EXPORT int TxrProcStoreCurrentNodes(void* info, uint32_t token, uintptr_t a, uintptr_t b);
ZRCTRL_EXPORT int StoreAllTopLevelRecords(void* info, uint32_t token, uintptr_t a, uintptr_t b);
