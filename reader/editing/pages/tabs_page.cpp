/*
 * Edits the tab stops of paragraphs with a list, a position field, and radio buttons for alignment
 * and leader. Store writes the stops to the edited format, and ListStops rebuilds the list from
 * it, so entry n of the list must be stop n. Typing a position or clicking a radio button stores
 * nothing yet, but leaves the position in due_. SetStop combines a position with the radio
 * buttons, and is called by the set button, by a change of selection and by OnApply.
 */
#include "reader/editing/pages/tabs_page.h"

#include "common/ascii.h"
#include "reader/editing/formats/measures.h"
#include "reader/editing/pages/pages.enu.h"
#include "reader/editing/samples/sample_window.h"
#include "uikit/dialog/window_tools.h"

namespace reader {
namespace {

using namespace desk;
using namespace uikit;

constexpr int kPosition = 175, kStops = 186, kSet = 159, kClear = 160, kClearAll = 161, kSample = 237;
constexpr int kLeft = 218, kCentered = 219, kRight = 220, kDecimal = 221, kNoLeader = 222, kLastLeader = 226;
// A stop's kind packs both radio groups as offsets from their first IDs. Centered (1) with the
// third leader (2) is 0x21: 1 in the low four bits, 2 above them.
constexpr int kLeaderShift = 4, kAlignmentBits = 0xF;

}  // namespace

void TabsPage::ShowOthers() {
  // These defaults must come before ListStops, which replaces them with the values of the first
  // stop if there is one.
  Dlg_SetRadio(Window(), kLeft, kDecimal, kLeft);
  Dlg_SetRadio(Window(), kNoLeader, kLastLeader, kNoLeader);
  AddTool(kPosition, common::FormatPrintf(String(msg::kTabPositionTip),
                                          {String(msg::kCenterTab), String(msg::kRightTab)}));
  ListStops(0);
}

std::string TabsPage::TextOf(int32_t position) const {
  if (position == kTabAtCenter) return String(msg::kCenterTab);
  return position == kTabAtRightMargin ? String(msg::kRightTab) : ttoa(position, unit_);
}

void TabsPage::ListStops(int selected) {
  List_Clear(Window(), kStops);
  for (const tagTAVTAB& stop : TabStopsOf(Now()))
    List_Add(Window(), kStops, TextOf(stop.position), stop.position);
  List_Select(Window(), kStops, selected);
  ShowSelectedStop();
}

void TabsPage::ShowSelectedStop() {
  const int selected = List_Selection(Window(), kStops);
  Dlg_SetText(Window(), kPosition, List_Text(Window(), kStops, selected));
  due_ = 0;
  EnableButtons();
  if (selected == kNoItem) return;
  const uint8_t kind = TabStopsOf(Now())[selected].kind;
  const int alignment = kLeft + (kind & kAlignmentBits), leader = kNoLeader + (kind >> kLeaderShift);
  // The four bits can hold offsets up to 15, more than there are buttons. For such a value the
  // group stays as it was.
  if (alignment <= kDecimal) Dlg_SetRadio(Window(), kLeft, kDecimal, alignment);
  if (leader <= kLastLeader) Dlg_SetRadio(Window(), kNoLeader, kLastLeader, leader);
}

void TabsPage::EnableButtons() {
  Dlg_Enable(Window(), kSet, WantedPosition() > 0);
  Dlg_Enable(Window(), kClear, List_Selection(Window(), kStops) != kNoItem);
  // Even with an empty list, clearing all has an effect while the edit doesn't give the tabs yet.
  Dlg_Enable(Window(), kClearAll, List_Count(Window(), kStops) > 0 || !edit_.Gives(TAVPARA_TABS));
}

void TabsPage::FollowTyping() {
  List_Select(Window(), kStops, List_Find(Window(), kStops, Dlg_Text(Window(), kPosition)));
  const int32_t position = WantedPosition();
  // The text can be written differently from the entry but mean the same position, so the list is
  // searched again by exact position.
  List_SelectData(Window(), kStops, position);
  if (position >= kTabAtCenter)
    Dlg_SetRadio(Window(), kLeft, kDecimal, position == kTabAtCenter ? kCentered : kRight);
  due_ = std::max(position, 0);
  SetChanged(due_ != 0 || edit_.HasChanges());
  EnableButtons();
}

// The text of an entry is rounded, and stands for its exact position. Below 1 for what is none.
int32_t TabsPage::WantedPosition() const {
  if (const std::optional<intptr_t> exact = List_SelectedData(Window(), kStops))
    return static_cast<int32_t>(*exact);
  const std::string text = Dlg_Text(Window(), kPosition);
  for (const int32_t named : {kTabAtCenter, kTabAtRightMargin}) {
    if (common::EqualIgnoringCase(text, TextOf(named))) return named;
  }
  return std::min(atot(text, unit_), kGreatestWidth);
}

bool TabsPage::SetStop(int32_t position) {
  const int kind = (Dlg_Radio(Window(), kLeft, kDecimal) - kLeft) |
                   (Dlg_Radio(Window(), kNoLeader, kLastLeader) - kNoLeader) << kLeaderShift;
  const tagTAVTAB stop{position, static_cast<uint8_t>(kind)};
  std::vector<tagTAVTAB> stops = TabStopsOf(Now());
  const TabSetting setting = SetTabStop(&stops, stop);
  if (setting == TabSetting::kTooMany) {
    SMessageBox(Window(), String(msg::kTooManyTabs), String(msg::kTabs), kIconWarning, {TAVPARA_MAX_TABS});
    return false;
  }
  // The index is looked up because SetTabStop decides where the new stop goes. With any other
  // result nothing is stored, and the call still counts as a success.
  if (setting == TabSetting::kSet)
    Store(stops,
          static_cast<int>(std::ranges::find(stops, stop.position, &tagTAVTAB::position) - stops.begin()));
  due_ = 0;
  return true;
}

void TabsPage::Store(const std::vector<tagTAVTAB>& stops, int selected) {
  PutTabStops(stops, &edit_.Give(TAVPARA_TABS));
  ListStops(selected);
}

// The stop that was selected before keeps what was clicked for it. A position that was only typed is dropped.
bool TabsPage::SelectAnother() {
  // SetStop rebuilds the list and its selection, so the user's choice is saved first and restored
  // by position. SetStop must also run before ShowSelectedStop, while the radio buttons still show
  // what was clicked for the old stop.
  const std::optional<intptr_t> chosen = List_SelectedData(Window(), kStops);
  const bool isClicked = due_ != 0 && List_FindData(Window(), kStops, due_) != kNoItem;
  if (isClicked) SetStop(due_);
  if (chosen) List_SelectData(Window(), kStops, *chosen);
  ShowSelectedStop();
  return isClicked;
}

bool TabsPage::TakeOther(int id, int code) {
  if (id == kPosition && code == kChanged) FollowTyping();
  if (id == kStops && code == kSelectionChanged) return SelectAnother();
  if (id >= kLeft && id <= kLastLeader && code == kClicked && List_Selection(Window(), kStops) != kNoItem) {
    due_ = WantedPosition();
    SetChanged(true);
  }
  if (code != kClicked || id < kSet || id > kClearAll) return false;
  // Before the button may turn grey under the focus.
  Dlg_Focus(Window(), kPosition);
  if (id == kSet) {
    SetStop(WantedPosition());
    Dlg_SelectText(Window(), kPosition);
  } else if (id == kClear) {
    std::vector<tagTAVTAB> stops = TabStopsOf(Now());
    // This needs a selected entry; EnableButtons disables the button without one.
    stops.erase(stops.begin() + List_Selection(Window(), kStops));
    Store(stops, kNoItem);
  } else {
    Store({}, kNoItem);
  }
  return true;
}

bool TabsPage::OnApply() {
  if (due_ != 0) {
    // If there is no room for the stop, the page isn't applied and due_ is kept.
    if (!SetStop(due_)) return false;
    ShowSample();
  }
  return FormatPage::OnApply();
}

void TabsPage::ShowSample() {
  constexpr int kLines = 10;
  constexpr char kLineBreak = '\v';
  constexpr uint32_t kBorderBits =
      TAVPARA_LEFTBORDER | TAVPARA_TOPBORDER | TAVPARA_RIGHTBORDER | TAVPARA_BOTTOMBORDER | TAVPARA_SHADE;
  tagTAVPARA format = Now();
  // The bits are cleared in a copy, so the sample shows the tabs without borders or shading while
  // the edited format keeps them.
  format.mask &= ~kBorderBits;
  std::string text;
  for (int tabs = 0; tabs < kLines; ++tabs)
    text += common::FormatPrintf(String(msg::kRepeatedTab), {std::string(tabs, '\t'), tabs}) + kLineBreak;
  const ZWND sample = Item(kSample);
  Preview_BeginUpdate(sample);
  Document_SetZoom(sample, 55);
  Preview_Write(sample, text, nullptr, &format);
  Preview_EndUpdate(sample);
}

}  // namespace reader
