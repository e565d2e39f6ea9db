// The styles and levels of an infobase, as a list that drops down or stands open, and keeps itself current:
//
//   custom 186 class="Brixa Style List" style=0x8000 grow
//
// It reports to its parent with WM_COMMAND: desk::kSelectionChanged, desk::kDoubleClicked and the two codes
// below. The window in lparam is a child of the style list. The creation parameter is a desk::Font* or null.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace reader {

inline constexpr char kStyleListClass[] = "Brixa Style List";
// Window styles.
constexpr uint32_t kStyleListOpen = 0x8000, kStyleListCompact = 0x4000;
// The user has chosen an entry of a list that drops down, or has closed it without.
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

// Lists anew, which drops the selection and the marks; so does every change of the infobase's styles, unless
// `noEvents`. Give it null, or destroy it, before the infobase is closed.
void StyleList_SetInfobase(ZWND list, tagTAV* infobase, bool ignoreChanges = false);
// At first all kinds but link styles, sorted. With the kinds that it has already, nothing changes.
void StyleList_SetFilter(ZWND list, uint32_t kinds, bool sorted);

// A zero ID is "no style" of its kind. `kind` and `name` may be null. False when nothing is selected.
bool StyleList_GetCurSel(ZWND list, tagTAVID* id, StyleKind* kind = nullptr, std::string* name = nullptr);
// A null ID selects the first entry. These two change nothing and answer false when there is no such entry.
bool StyleList_SetCurSel(ZWND list, const tagTAVID* id, StyleKind kind);
// Marks it as applied, in place of the one of its kind that was.
bool StyleList_SetApplied(ZWND list, const tagTAVID& id, StyleKind kind);
// Without regard to case.
bool StyleList_StyleExists(ZWND list, std::string_view name);

}  // namespace reader
