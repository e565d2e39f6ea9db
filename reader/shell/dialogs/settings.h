// Every switch and number of the frame and of a view in one form, for the tables behind the Options dialog
// and the extensions' records.
#pragma once

#include "reader/shell/frame/frame_state.h"
#include "reader/shell/tav_view.h"

namespace reader::shell {

// The common shape of an option: a caller with a table of these can copy, compare and restore
// values without knowing their types. Both members must be callable without state, since a
// function pointer has no room for captured variables.
struct Setting {
  int32_t (*get)(ZWND view);
  void (*set)(ZWND view, int32_t value);
};

// Takes the two functions as template arguments, which gives every pair its own lambdas. The
// return value converts to int32_t, so true becomes 1, and the setter's argument converts back to
// whatever type `Set` expects.
template <auto Get, auto Set>
constexpr Setting kOfView{[](ZWND view) -> int32_t { return Get(view); },
                          [](ZWND view, int32_t value) { Set(view, value); }};

// Reaches the preference through a pointer to member, so only bool members of tagFRAMEPREF fit.
// Any value other than 0 is stored as true. Nothing is redrawn by the assignment itself.
template <bool tagFRAMEPREF::*Member>
constexpr Setting kOfFrame{[](ZWND) -> int32_t { return TheFrame().settings.preferences.*Member; },
                           [](ZWND, int32_t value) { TheFrame().settings.preferences.*Member = value; }};

// `Control` selects the pane and `Vertical` the bar, so the two bars of one pane are two separate
// settings. The getter and the setter must resolve the same pane, or a saved value would be
// applied elsewhere.
template <int32_t Control, bool Vertical>
constexpr Setting kScrollBar{[](ZWND view) -> int32_t {
                               return TavView_IsScrollBarVisible(view, TavView_GetHwnd(view, Control),
                                                                 Vertical);
                             },
                             [](ZWND view, int32_t show) {
                               TavView_ShowScrollBar(view, TavView_GetHwnd(view, Control), Vertical, show);
                             }};

template <auto Member>
constexpr Setting kOfPrinting{[](ZWND view) -> int32_t { return TavView_GetPrintOptions(view).*Member; },
                              [](ZWND view, int32_t value) {
                                // Changes a copy and hands it back, because the view's options are
                                // reached only through the two calls. Several print settings
                                // changed in a row each start from the result of the one before,
                                // so none is lost.
                                tagDOCUMENTPRINTOPTIONS options = TavView_GetPrintOptions(view);
                                options.*Member = value;
                                TavView_SetPrintOptions(view, options);
                              }};

// Supplies the half of the tab state that kTabs has to preserve. kTabsAtBottom stands if the view
// leaves `style` untouched.
inline int32_t TabStyleOf(ZWND view) {
  int32_t style = kTabsAtBottom;
  TavView_IsTabCtlVisible(view, &style);
  return style;
}

// clang-format off
constexpr Setting kStatusBar{kOfFrame<&tagFRAMEPREF::showStatusBar>.get, [](ZWND, int32_t show) { Frame_ShowStatusBar(show); }};
// The value is the length of the list, not its content; the setter hands the new length to the
// list itself.
constexpr Setting kRecentFiles{[](ZWND) { return TheFrame().settings.recentFiles.GetSize(); },
                               [](ZWND, int32_t size) { TheFrame().settings.recentFiles.SetSize(size); }};
// A null pointer asks for the visibility alone. The setter has to name a position as well, so it
// reads the current one first; a fixed position here would move the tabs whenever they are
// switched on or off.
constexpr Setting kTabs{[](ZWND view) -> int32_t { return TavView_IsTabCtlVisible(view, nullptr); },
                        [](ZWND view, int32_t show) { TavView_ShowTabCtl(view, show, TabStyleOf(view)); }};
// Uses the getter of kTabs, which must therefore be defined above. A new position for hidden tabs
// is passed on with a visibility of 0.
constexpr Setting kTabStyle{TabStyleOf,
                            [](ZWND view, int32_t style) { TavView_ShowTabCtl(view, kTabs.get(view), style); }};

// Getter and setter must belong to the same property, which the compiler can't check: a mismatched
// pair would compile and then write one option's value into another.
constexpr Setting
    kZoom = kOfView<TavView_GetZoom, TavView_SetZoom>,
    kUnits = kOfView<TavView_GetUnits, TavView_SetUnits>,
    kShowCurrentQuery = kOfView<TavView_GetShowCurrentQuery, TavView_SetShowCurrentQuery>,
    kViewAfterQuery = kOfView<TavView_GetViewAfterQuery, TavView_SetViewAfterQuery>,
    kShadowCaption = kOfView<TavView_GetShadowCaption, TavView_SetShadowCaption>,
    kAutoOpenPopups = kOfView<TavView_GetAutoOpenPopups, TavView_SetAutoOpenPopups>,
    kRuler = kOfView<TavView_IsRulerVisible, TavView_ShowRuler>,
    kSyncDocument = kOfView<TavView_GetSyncDocumentToContents, TavView_SetSyncDocumentToContents>,
    kSingleClickLinks = kOfView<TavView_GetSingleClickLinks, TavView_SetSingleClickLinks>,
    kHiddenText = kOfView<TavView_IsHiddenTextVisible, TavView_ShowHiddenText>,
    kCodes = kOfView<TavView_AreCodesVisible, TavView_ShowCodes>,
    kUndoLevels = kOfView<TavView_GetUndoLevels, TavView_SetUndoLevels>,
    kSyncContents = kOfView<TavView_GetSyncContentsToDocument, TavView_SetSyncContentsToDocument>,
    kExpandableBranches = kOfView<TavView_AreExpandableBranchesVisible, TavView_ShowExpandableBranches>,
    kCheckedBranches = kOfView<TavView_AreCheckedBranchesVisible, TavView_ShowCheckedBranches>,
    kHeadingsWithHits = kOfView<TavView_AreHeadingsWithHitsVisible, TavView_ShowHeadingsWithHits>,
    kQueryResults = kOfView<TavView_AreQueryResultsVisible, TavView_ShowQueryResults>,
    kSingleClickExpand = kOfView<TavView_GetSingleClickExpand, TavView_SetSingleClickExpand>,
    kContentsKwic = kOfView<TavView_GetContentsKwic, TavView_SetContentsKwic>,
    kContentsImages = kOfView<TavView_GetContentsImageID, TavView_SetContentsImageID>,
    kHitListHeader = kOfView<TavView_IsHitListHeaderVisible, TavView_ShowHitListHeader>,
    kHitListKwic = kOfView<TavView_GetHitListKwic, TavView_SetHitListKwic>,
    kRankDisplay = kOfView<TavView_GetHitListRankDisplay, TavView_SetHitListRankDisplay>,
    kApplyPictureString = kOfView<TavView_GetHitlistApplyPictureString, TavView_SetApplyPictureString>,
    kObjectFit = kOfView<TavView_GetObjectFitToWindow, TavView_SetObjectFitToWindow>,
    kObjectZoom = kOfView<TavView_GetObjectZoom, TavView_SetObjectZoom>;
// clang-format on

}  // namespace reader::shell
