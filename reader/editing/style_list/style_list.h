// A control that lists the styles and levels of an infobase, and updates itself when they change. It is a
// drop-down list or an open list. In a dialog, it is declared like this:
//
//   custom 186 class="Brixa Style List" style=0x8000 grow
//
// It sends WM_COMMAND to its parent with the codes desk::kSelectionChanged, desk::kDoubleClicked, and the two
// codes below. lparam is a child window of the control. To create the control in code, pass a desk::Font* or
// null as the creation parameter.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace reader {

inline constexpr char kStyleListClass[] = "Brixa Style List";
// Window styles. kStyleListOpen creates a list that is always open. With kStyleListCompact, a drop-down list
// can get narrower than its text.
constexpr uint32_t kStyleListOpen = 0x8000, kStyleListCompact = 0x4000;
// Notification codes. The user has chosen an entry from a drop-down list, or has closed the list without
// choosing one.
constexpr int kStyleListChosen = 9, kStyleListDismissed = 10;

enum StyleKind : uint32_t {
  kAnyStyleKind = 0,
  kCharStyleKind = 1,
  kParaStyleKind = 2,
  kLevelKind = 4,
  kLinkStyleKind = 8,
};

bool StyleList_Initialize();
void StyleList_Terminate();

// Fills the list with the styles of `infobase`, and removes the selection and the marks that
// `StyleList_SetApplied` has set. The same happens whenever styles may have been added, deleted or renamed.
// To prevent this, set `ignoreChanges` to true. Before the infobase is closed, pass null or destroy the list.
void StyleList_SetInfobase(ZWND list, tagTAV* infobase, bool ignoreChanges = false);
// Specifies which kinds of styles the list contains, and whether it is sorted. By default, it contains all
// kinds except link styles, and is sorted. If the list already contains exactly these kinds, this function
// has no effect, and `sorted` is ignored.
void StyleList_SetFilter(ZWND list, uint32_t kinds, bool sorted);

// Returns false if nothing is selected. If `id` receives a zero ID, the user has selected "no style" of this
// kind. `kind` and `name` can be null.
bool StyleList_GetCurSel(ZWND list, tagTAVID* id, StyleKind* kind = nullptr, std::string* name = nullptr);
// Selects an entry, or the first one if `id` is null. If the list doesn't contain the entry,
// `StyleList_SetCurSel` and `StyleList_SetApplied` return false and change nothing.
bool StyleList_SetCurSel(ZWND list, const tagTAVID* id, StyleKind kind);
// Marks an entry as the applied style of its kind, instead of the one that was marked before.
bool StyleList_SetApplied(ZWND list, const tagTAVID& id, StyleKind kind);
// Reports whether the list contains a style with this name. Ignores case.
bool StyleList_StyleExists(ZWND list, std::string_view name);

}  // namespace reader
