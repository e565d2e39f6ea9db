/*
 * Edits the list of tab stops in a paragraph format. The stops in edit_ are the master copy: Store
 * changes them and rebuilds the list box, whose entries carry the exact positions as data. Typing
 * a position or clicking an alignment or leader only records pendingPosition_. SetTabStopAt turns
 * this into a tab stop when the user clicks Set, selects another entry after such a click, or
 * applies the page.
 */
#include "reader/editing/format_dialog_pages/tab_stop_page.h"

#include "common/ascii_case.h"
#include "reader/editing/format_dialog_pages/pages.enu.h"
#include "reader/editing/format_preview/format_sample_window.h"
#include "reader/editing/formats/spin_box_steps.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {
namespace {

using namespace desk;
using namespace uikit;

constexpr int kPosition = 175, kStops = 186, kSet = 159, kClear = 160, kClearAll = 161, kSample = 237;
// ReadCustomControl tests both radio groups as one range, so these IDs must remain consecutive.
// The same is true of kSet to kClearAll.
constexpr int kLeft = 218, kCentered = 219, kRight = 220, kDecimal = 221, kNoLeader = 222, kLastLeader = 226;
// A tab stop stores its alignment in the low four bits of `kind` and its leader above them.
// Decimal (3) with the second leader button (1) is 3 | 1 << 4 = 19.
constexpr int kLeaderShift = 4, kAlignmentBits = 0xF;

}  // namespace

void TabStopPage::ShowCustomControls() {
  // SetTabStopAt subtracts the first ID of a group from the checked one, so each group needs a
  // checked button even if there are no tab stops.
  Dlg_SetCheckedRadio(Window(), kLeft, kDecimal, kLeft);
  Dlg_SetCheckedRadio(Window(), kNoLeader, kLastLeader, kNoLeader);
  AddTool(kPosition, common::FormatPrintf(GetString(msg::kTabPositionTip),
                                          {GetString(msg::kCenterTab), GetString(msg::kRightTab)}));
  ListTabStops(0);
}

std::string TabStopPage::FormatTabPosition(int32_t position) const {
  if (position == kTabAtCenter) return GetString(msg::kCenterTab);
  return position == kTabAtRightMargin ? GetString(msg::kRightTab) : TwipsToLocalString(position, unit_);
}

// The entries have the same order as GetTabStops, because other methods use the index of an entry
// as an index into the tab stops.
void TabStopPage::ListTabStops(int selectedIndex) {
  List_Clear(Window(), kStops);
  for (const tagTAVTAB& stop : GetTabStops(Current()))
    List_Add(Window(), kStops, FormatTabPosition(stop.position), stop.position);
  List_Select(Window(), kStops, selectedIndex);
  ShowSelectedTabStop();
}

void TabStopPage::ShowSelectedTabStop() {
  const int selected = List_SelectedIndex(Window(), kStops);
  Dlg_SetText(Window(), kPosition, List_Text(Window(), kStops, selected));
  pendingPosition_ = 0;
  EnableButtons();
  if (selected == kNoItem) return;
  const uint8_t kind = GetTabStops(Current())[selected].kind;
  const int alignment = kLeft + (kind & kAlignmentBits), leader = kNoLeader + (kind >> kLeaderShift);
  // A stored kind can have no matching button. Alignment 4, for example, would give 222, which
  // belongs to the leader group. In this case, the buttons stay as they are.
  if (alignment <= kDecimal) Dlg_SetCheckedRadio(Window(), kLeft, kDecimal, alignment);
  if (leader <= kLastLeader) Dlg_SetCheckedRadio(Window(), kNoLeader, kLastLeader, leader);
}

void TabStopPage::EnableButtons() {
  Dlg_Enable(Window(), kSet, GetEnteredTabPosition() > 0);
  Dlg_Enable(Window(), kClear, List_SelectedIndex(Window(), kStops) != kNoItem);
  // If the tab stops are unspecified, the list can be empty, but the button still has a use: it
  // specifies that there are none.
  Dlg_Enable(Window(), kClearAll, List_Count(Window(), kStops) > 0 || !edit_.HasValues(TAVPARA_TABS));
}

void TabStopPage::UpdateFromTyping() {
  // This must come first, because GetEnteredTabPosition prefers the selected entry to the text and
  // would otherwise return the position of the old selection.
  List_Select(Window(), kStops, List_Find(Window(), kStops, Dlg_Text(Window(), kPosition)));
  const int32_t position = GetEnteredTabPosition();
  // The same position can be typed in another notation than the list displays, so search by value,
  // too.
  List_SelectData(Window(), kStops, position);
  if (position >= kTabAtCenter)
    Dlg_SetCheckedRadio(Window(), kLeft, kDecimal, position == kTabAtCenter ? kCentered : kRight);
  pendingPosition_ = std::max(position, 0);
  // Enables Apply although edit_ doesn't contain the typed position yet.
  SetChanged(pendingPosition_ != 0 || edit_.HasChanges());
  EnableButtons();
}

// Returns the position of the tab stop that the user has selected or typed. The list displays rounded
// positions, but for a selected entry, this function returns the exact one. A result below 1 means that the
// input is invalid.
int32_t TabStopPage::GetEnteredTabPosition() const {
  if (const std::optional<intptr_t> exact = List_SelectedData(Window(), kStops))
    return static_cast<int32_t>(*exact);
  const std::string text = Dlg_Text(Window(), kPosition);
  for (const int32_t named : {kTabAtCenter, kTabAtRightMargin}) {
    if (common::EqualIgnoringAsciiCase(text, FormatTabPosition(named))) return named;
  }
  // A number above kMaxWidth is reduced to it. UpdateFromTyping relies on this limit being below
  // kTabAtCenter to recognize the named positions.
  return std::min(LocalStringToTwips(text, unit_), kMaxWidth);
}

bool TabStopPage::SetTabStopAt(int32_t position) {
  const int kind = (Dlg_CheckedRadio(Window(), kLeft, kDecimal) - kLeft) |
                   (Dlg_CheckedRadio(Window(), kNoLeader, kLastLeader) - kNoLeader) << kLeaderShift;
  const tagTAVTAB stop{position, static_cast<uint8_t>(kind)};
  std::vector<tagTAVTAB> stops = GetTabStops(Current());
  const SetTabStopResult setting = SetTabStop(&stops, stop);
  if (setting == SetTabStopResult::kTooMany) {
    SMessageBox(Window(), GetString(msg::kTooManyTabs), GetString(msg::kTabs), kIconWarning,
                {TAVPARA_MAX_TABS});
    return false;
  }
  // The index is searched for, because the new stop needn't be the last one in the vector.
  if (setting == SetTabStopResult::kSet)
    Store(stops,
          static_cast<int>(std::ranges::find(stops, stop.position, &tagTAVTAB::position) - stops.begin()));
  pendingPosition_ = 0;
  return true;
}

void TabStopPage::Store(const std::vector<tagTAVTAB>& stops, int selected) {
  SetTabStops(stops, &edit_.ModifyMembers(TAVPARA_TABS));
  ListTabStops(selected);
}

// Called when the user selects another tab stop in the list. If the user has clicked a new alignment or
// leader for the previously selected tab stop, this change is applied now. A position that the user has typed
// without clicking Set is discarded.
bool TabStopPage::SetPendingTabStop() {
  // Remember the selection as a position, because SetTabStopAt rebuilds the list and selects the
  // stop that it has changed.
  const std::optional<intptr_t> chosen = List_SelectedData(Window(), kStops);
  const bool isClicked =
      pendingPosition_ != 0 && List_FindData(Window(), kStops, pendingPosition_) != kNoItem;
  if (isClicked) SetTabStopAt(pendingPosition_);
  if (chosen) List_SelectData(Window(), kStops, *chosen);
  ShowSelectedTabStop();
  return isClicked;
}

bool TabStopPage::ReadCustomControl(int id, int code) {
  // This path and the one for radio buttons end with false. Otherwise, the base class would call
  // SetChanged with edit_.HasChanges(), which doesn't include the pending position.
  if (id == kPosition && code == kChanged) UpdateFromTyping();
  if (id == kStops && code == kSelectionChanged) return SetPendingTabStop();
  if (id >= kLeft && id <= kLastLeader && code == kClicked &&
      List_SelectedIndex(Window(), kStops) != kNoItem) {
    pendingPosition_ = GetEnteredTabPosition();
    SetChanged(true);
  }
  if (code != kClicked || id < kSet || id > kClearAll) return false;
  // Move the focus first, because the button can become disabled.
  Dlg_FocusControl(Window(), kPosition);
  if (id == kSet) {
    SetTabStopAt(GetEnteredTabPosition());
    Dlg_SelectText(Window(), kPosition);
  } else if (id == kClear) {
    std::vector<tagTAVTAB> stops = GetTabStops(Current());
    stops.erase(stops.begin() + List_SelectedIndex(Window(), kStops));
    Store(stops, kNoItem);
  } else {
    // An empty vector specifies that there are no tab stops, which differs from leaving the member
    // unspecified.
    Store({}, kNoItem);
  }
  return true;
}

bool TabStopPage::OnApply() {
  // Must precede the base class, which returns at once if edit_ has no changes. If there are too
  // many tab stops, nothing is applied and the dialog stays open.
  if (pendingPosition_ != 0) {
    if (!SetTabStopAt(pendingPosition_)) return false;
    ShowSample();
  }
  return FormatPageBase::OnApply();
}

void TabStopPage::ShowSample() {
  constexpr int kLines = 10;
  constexpr char kLineBreak = '\v';
  constexpr uint32_t kBorderBits =
      TAVPARA_LEFTBORDER | TAVPARA_TOPBORDER | TAVPARA_RIGHTBORDER | TAVPARA_BOTTOMBORDER | TAVPARA_SHADE;
  // Borders and shading are removed from a copy, so the edited format keeps them.
  tagTAVPARA format = Current();
  format.mask &= ~kBorderBits;
  std::string text;
  // The lines begin with 0 to 9 tabs, so line n shows where the nth tab leads.
  for (int tabs = 0; tabs < kLines; ++tabs)
    text += common::FormatPrintf(GetString(msg::kRepeatedTab), {std::string(tabs, '\t'), tabs}) + kLineBreak;
  const ZWND sample = GetControl(kSample);
  Preview_BeginUpdate(sample);
  Document_SetZoom(sample, 55);
  Preview_WriteText(sample, text, nullptr, &format);
  Preview_EndUpdate(sample);
}

}  // namespace reader
