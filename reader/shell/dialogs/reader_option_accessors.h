// Describes each option of the frame and the views by two functions, which get and set its value as an
// integer. The Options dialog and the code that handles requests from extensions contain tables of these
// options.
#pragma once

#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/infobase_view_api.h"

namespace reader::shell {

// Holds plain function pointers, to which lambdas without captures convert, so settings and tables
// of them can be constexpr. Switches travel as 0 or 1. The frame's settings ignore `view`, but
// take it so that all entries can be called alike.
struct Setting {
  int32_t (*get)(ZWND view);
  void (*set)(ZWND view, int32_t value);
};

// The lambdas adapt functions that use bool or other types to the int32_t signature; a pointer to
// such a function wouldn't convert to the type in Setting by itself.
template <auto Get, auto Set>
constexpr Setting kViewSetting{[](ZWND view) -> int32_t { return Get(view); },
                               [](ZWND view, int32_t value) { Set(view, value); }};

// Writes the preference and does nothing else, so a setting with a visible effect needs its own
// setter. This is why kStatusBar borrows only the getter and calls Frame_ShowStatusBar.
template <bool tagFRAMEPREF::*Member>
constexpr Setting kFrameSetting{
    [](ZWND) -> int32_t { return GetFrameState().settings.preferences.*Member; },
    [](ZWND, int32_t value) { GetFrameState().settings.preferences.*Member = value; }};

// The control and direction are template arguments because a capture would prevent the conversion
// to a function pointer. The window of the control is looked up on each call, so no handle is kept
// that could become stale.
template <int32_t Control, bool Vertical>
constexpr Setting kScrollBarSetting{
    [](ZWND view) -> int32_t {
      return TavView_IsScrollBarVisible(view, TavView_GetHwnd(view, Control), Vertical);
    },
    [](ZWND view, int32_t show) {
      TavView_ShowScrollBar(view, TavView_GetHwnd(view, Control), Vertical, show);
    }};

template <auto Member>
constexpr Setting kPrintSetting{[](ZWND view) -> int32_t { return TavView_GetPrintOptions(view).*Member; },
                                [](ZWND view, int32_t value) {
                                  // The print options can only be set as a whole here, so the
                                  // current ones are read first and one member is replaced.
                                  // Starting from an empty structure would reset the others.
                                  tagDOCUMENTPRINTOPTIONS options = TavView_GetPrintOptions(view);
                                  options.*Member = value;
                                  TavView_SetPrintOptions(view, options);
                                }};

// Ignores whether the tabs are visible and returns only their position. The initial value is the
// result if the call doesn't store a style.
inline int32_t GetTabStyle(ZWND view) {
  int32_t style = kTabsAtBottom;
  TavView_IsTabCtlVisible(view, &style);
  return style;
}

// clang-format off
constexpr Setting kStatusBar{kFrameSetting<&tagFRAMEPREF::showStatusBar>.get, [](ZWND, int32_t show) { Frame_ShowStatusBar(show); }};
constexpr Setting kRecentFiles{[](ZWND) { return GetFrameState().settings.recentFiles.GetSize(); },
                               [](ZWND, int32_t size) { GetFrameState().settings.recentFiles.SetSize(size); }};
// One call sets both visibility and position, so this setter passes the current position along.
// Hiding tabs at the top and showing them again therefore asks for the top again, provided the
// view reports its style while they are hidden.
constexpr Setting kTabs{[](ZWND view) -> int32_t { return TavView_IsTabCtlVisible(view, nullptr); },
                        [](ZWND view, int32_t show) { TavView_ShowTabCtl(view, show, GetTabStyle(view)); }};
// The counterpart of kTabs: it passes the current visibility, so changing the position of hidden
// tabs doesn't show them.
constexpr Setting kTabStyle{GetTabStyle,
                            [](ZWND view, int32_t style) { TavView_ShowTabCtl(view, kTabs.get(view), style); }};

// These pairs pass values through without checking a range. Special values are left to the caller;
// the Options dialog, for example, wraps the getter of kObjectZoom to display 0 as 100.
constexpr Setting
    kZoom = kViewSetting<TavView_GetZoom, TavView_SetZoom>,
    kUnits = kViewSetting<TavView_GetUnits, TavView_SetUnits>,
    kShowCurrentQuery = kViewSetting<TavView_GetShowCurrentQuery, TavView_SetShowCurrentQuery>,
    kViewAfterQuery = kViewSetting<TavView_GetViewAfterQuery, TavView_SetViewAfterQuery>,
    kShadowCaption = kViewSetting<TavView_GetShadowCaption, TavView_SetShadowCaption>,
    kAutoOpenPopups = kViewSetting<TavView_GetAutoOpenPopups, TavView_SetAutoOpenPopups>,
    kRuler = kViewSetting<TavView_IsRulerVisible, TavView_ShowRuler>,
    kSyncDocument = kViewSetting<TavView_GetSyncDocumentToContents, TavView_SetSyncDocumentToContents>,
    kSingleClickLinks = kViewSetting<TavView_GetSingleClickLinks, TavView_SetSingleClickLinks>,
    kHiddenText = kViewSetting<TavView_IsHiddenTextVisible, TavView_ShowHiddenText>,
    kCodes = kViewSetting<TavView_AreCodesVisible, TavView_ShowCodes>,
    kUndoLevels = kViewSetting<TavView_GetUndoLevels, TavView_SetUndoLevels>,
    kSyncContents = kViewSetting<TavView_GetSyncContentsToDocument, TavView_SetSyncContentsToDocument>,
    kExpandableBranches = kViewSetting<TavView_AreExpandableBranchesVisible, TavView_ShowExpandableBranches>,
    kCheckedBranches = kViewSetting<TavView_AreCheckedBranchesVisible, TavView_ShowCheckedBranches>,
    kHeadingsWithHits = kViewSetting<TavView_AreHeadingsWithHitsVisible, TavView_ShowHeadingsWithHits>,
    kQueryResults = kViewSetting<TavView_AreQueryResultsVisible, TavView_ShowQueryResults>,
    kSingleClickExpand = kViewSetting<TavView_GetSingleClickExpand, TavView_SetSingleClickExpand>,
    kContentsKwic = kViewSetting<TavView_GetContentsKwic, TavView_SetContentsKwic>,
    kContentsImages = kViewSetting<TavView_GetContentsImageID, TavView_SetContentsImageID>,
    kHitListHeader = kViewSetting<TavView_IsHitListHeaderVisible, TavView_ShowHitListHeader>,
    kHitListKwic = kViewSetting<TavView_GetHitListKwic, TavView_SetHitListKwic>,
    kRankDisplay = kViewSetting<TavView_GetHitListRankDisplay, TavView_SetHitListRankDisplay>,
    kApplyPictureString = kViewSetting<TavView_GetHitlistApplyPictureString, TavView_SetApplyPictureString>,
    kObjectFit = kViewSetting<TavView_GetObjectFitToWindow, TavView_SetObjectFitToWindow>,
    kObjectZoom = kViewSetting<TavView_GetObjectZoom, TavView_SetObjectZoom>;
// clang-format on

}  // namespace reader::shell
