/*
 * Runs a scrolling list with one current line, whose contents come from a cache of records.
 * Messages and calls from the host first change view_, and then UpdateDisplay compares its state
 * with displayedState_, repaints what differs and notifies the host. A method that moves the view
 * without calling UpdateDisplay would leave the screen and the scroll bar behind. Derived classes
 * paint and describe single lines, and can reserve a part of the window by overriding ListArea.
 * When the records become stale, the update is posted and runs later.
 */
#include "controls/navigation/list_window_base.h"

#include <utility>

#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"

namespace controls {

using namespace desk;

namespace {

// Posted to the window when its page has changed, so that the scroll bar is updated a moment later. The rows
// can't be read immediately, because the manager's function that changes the page is still running.
constexpr uint32_t kShowMessage = WM_USER + 0x100;

}  // namespace

// view_ is built on *rows_, so the class must declare rows_ before it, because members are
// initialized in the order of their declaration.
ListWindowBase::ListWindowBase(ZWND window, const Traits& traits, std::unique_ptr<RecordRowCache> rows)
    : NavigationWindowBase(window), traits_(traits), rows_(std::move(rows)), view_(*rows_) {
  rows_->SetStaleListener([this] {
    Wnd_Invalidate(Window());
    // However many changes arrive before the message is handled, the flag lets only one be posted.
    if (!std::exchange(isUpdatePosted_, true)) Wnd_Post(Window(), kShowMessage);
  });
  Access_SetDescriber(window, [this] { return DescribeAll(); });
}

intptr_t ListWindowBase::HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  switch (message) {
    case WM_DESTROY:
      // The describer has captured `this`, so it must be gone before the object is.
      Access_SetDescriber(Window(), nullptr);
      rows_->BindPage(nullptr);
      return 0;
    case WM_SIZE:
      OnMeasuresChanged();
      return 0;
    case kShowMessage:
      // Reset first, so that a change during the update below can post a new message.
      isUpdatePosted_ = false;
      if (!rows_->Page() && !IsNone(GetWallpaper().object)) LoadWallpaper(traits_.wallpaper);
      OnPageChanged();
      UpdateDisplay();
      return 0;
    case WM_PAINT:
      Paint(GetPaintSurface(wparam), GetPaintRect(lparam));
      return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      // The selected line looks different with and without the focus, so only this line has to be
      // painted again.
      Wnd_Invalidate(Window(), GetLineRect(displayedState_.current));
      Notify(message == WM_SETFOCUS ? kSetFocusEvent : kKillFocusEvent);
      return 0;
    case WM_GETDLGCODE:
      // Without this answer, a dialog would use the arrow keys to move between its controls.
      return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_KEYDOWN:
    case WM_KEYUP:
    case WM_CHAR:
      if (HandleKey(message, wparam, lparam)) return 0;
      break;
    case WM_RBUTTONDOWN:  // selects the line for the context menu, which opens next
      SelectLineAt(GetPointParam(lparam));
      return 0;
    case WM_VSCROLL:
      Wnd_SetFocus(Window());
      VScroll(LowWord(wparam), GetScrollPosition(wparam));
      return 0;
    case WM_MOUSEWHEEL:
      if (wparam & (MK_CONTROL | MK_SHIFT)) break;
      // Turning the wheel forward counts as positive but means up, while MoveByLines counts
      // downward, hence the minus sign.
      view_.MoveByLines(-wheel_.CountSteps(wparam, Desk_WheelLines()));
      UpdateDisplay();
      return 0;
  }
  return NavigationWindowBase::HandleMessage(message, wparam, lparam);
}

// Returns whether the message is finished. The host receives the address of `key` and may replace
// the key. If it sets VK_UP to 0, OnKey finds no move for 0, but 0 differs from wparam, so the
// original key is swallowed as well.
bool ListWindowBase::HandleKey(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  auto key = static_cast<uint32_t>(wparam);
  const auto changeable = reinterpret_cast<uintptr_t>(&key);
  if (message == WM_CHAR) {
    Notify(traits_.charEvent, changeable);
    return OnCharacter(key) || key != wparam;
  }
  const uint32_t modifiers = Key_Modifiers();
  Notify(message == WM_KEYUP ? traits_.keyUpEvent : traits_.keyDownEvent, changeable,
         (modifiers & kShiftModifier) != 0);
  if (message == WM_KEYUP) return false;
  // This tests the key after the host has seen it, so a key that the host turned into Enter
  // activates the record too. The low word of lparam is the repeat count.
  if (key == VK_RETURN) Notify(kActivateEvent, GetCurrentRecord(), LowWord(lparam));
  return key == VK_RETURN || OnKey(key, modifiers) || key != wparam;
}

bool ListWindowBase::OnKey(uint32_t key, uint32_t modifiers) {
  constexpr struct {
    uint32_t key, needs, code;
  } kMoves[] = {
      {VK_UP, 0, SB_LINEUP},     {VK_DOWN, 0, SB_LINEDOWN},        {VK_PRIOR, 0, SB_PAGEUP},
      {VK_NEXT, 0, SB_PAGEDOWN}, {VK_HOME, kCtrlModifier, SB_TOP}, {VK_END, kCtrlModifier, SB_BOTTOM}};
  for (const auto& move : kMoves) {
    // Modifiers that a move doesn't need are ignored, so Shift+Up works like Up. Home and End
    // without Ctrl are left to the caller.
    if (key != move.key || (modifiers & move.needs) != move.needs) continue;
    VScroll(move.code, 0);
    return true;
  }
  return false;
}

void ListWindowBase::VScroll(uint32_t code, int32_t position) {
  // A page is one line less than the visible height, so that one line stays in view for
  // orientation. With 10 lines it moves by 9, and in a tiny window by at least 1.
  const int32_t page = std::max(view_.Height() - 1, 1);
  if (code == SB_LINEUP || code == SB_LINEDOWN) view_.MoveByLines(code == SB_LINEUP ? -1 : 1);
  if (code == SB_PAGEUP || code == SB_PAGEDOWN) view_.MoveByLines(code == SB_PAGEUP ? -page : page);
  if (code == SB_THUMBPOSITION || code == SB_THUMBTRACK) view_.SetScrollPosition(position, kScrollRange);
  if (code == SB_TOP || code == SB_BOTTOM) view_.GoTo(code == SB_TOP ? 0 : UINT32_MAX);
  UpdateDisplay();
  // If the user releases the scroll box between two records, it moves back to the position of the current
  // record.
  if (code == SB_THUMBPOSITION) ReportPosition();
}

void ListWindowBase::SetEventHandler(CONTROLEVENTPROC proc, void* user) {
  Control::SetEventHandler(proc, user);
  // A new handler has missed the earlier events, so it gets the current range and position at
  // once.
  ReportScrollBars();
}

void ListWindowBase::ReportScrollBars() {
  ReportRange();
  ReportPosition();
}

void ListWindowBase::UpdateScrollBars() {
  // The range doesn't depend on the number of records. It is 0 if all lines fit, and otherwise
  // fixed, with positions scaled to it.
  const int32_t range = view_.ShowsAllLines() ? 0 : kScrollRange;
  if (std::exchange(range_, range) != range) ReportRange();
}

void ListWindowBase::ReportRange() {
  Wnd_SetScrollRange(Window(), Bar::kVertical, {0, range_});
  Notify(kRangeEvent, 0, range_);
}

void ListWindowBase::ReportPosition() {
  const int32_t position = view_.GetScrollPosition(kScrollRange);
  Wnd_SetScrollPosition(Window(), Bar::kVertical, position);
  Notify(traits_.positionEvent, position);
}

void ListWindowBase::SetBinderPage(tagTAVPAGE* page) {
  // An error is held back until the wallpaper and the display match the state after the attempt.
  const int32_t code = Guarded([&] { rows_->BindPage(page); });
  LoadWallpaper(traits_.wallpaper);
  UpdateDisplay();
  CheckLibraryCode(code);
}

void ListWindowBase::Refresh() {
  rows_->MarkStale();
  UpdateDisplay();
}

int32_t ListWindowBase::SetCurrentRecord(uint32_t record) {
  if (view_.IsEmpty()) return ZRCTRL_NO_DATA;
  // If the record is already current, the view stays on its current line within the record.
  if (record != view_.CurrentRecord()) view_.GoTo(record);
  UpdateDisplay();
  return ZRCTRL_OK;
}

void ListWindowBase::SetShowSelection(bool on) {
  if (std::exchange(showsSelection_, on) != on)
    Wnd_Invalidate(Window(), GetLineRect(displayedState_.current));
}

void ListWindowBase::SetPageMargins(const tagPAGEMARGINS& margins) {
  margins_ = {std::max(margins.left, 0), std::max(margins.top, 0), std::max(margins.right, 0),
              std::max(margins.bottom, 0)};
}

void ListWindowBase::OnMeasuresChanged() {
  // Only whole lines count. An area of 205 pixels with lines of 20 has a height of 10.
  view_.SetHeight(ListArea().Height() / Measures().height);
  UpdateDisplay();
}

ZRECT ListWindowBase::GetLineRect(int32_t line) const {
  const ZRECT area = ListArea();
  const int32_t height = Measures().height;
  return ZRECT::FromPositionAndSize({area.left, area.top + line * height}, {area.Width(), height});
}

std::optional<int32_t> ListWindowBase::FindLineAt(ZPOINT point) {
  if (!ListArea().Contains(point)) return std::nullopt;
  const int32_t line = (point.y - ListArea().top) / Measures().height;
  // Asks for just enough lines to include this one. At 65 pixels below the top with lines of 20,
  // `line` is 3; if fewer than 4 lines come back, the point is below the end of the list.
  return line < std::ssize(view_.GetVisibleLines(line + 1)) ? std::optional(line) : std::nullopt;
}

bool ListWindowBase::SelectLineAt(ZPOINT point) {
  Wnd_SetFocus(Window());
  const std::optional<int32_t> line = FindLineAt(point);
  if (!line) return false;
  // Both numbers count from the first visible line, so their difference is the distance to move.
  view_.MoveByLines(*line - view_.GetState().current);
  UpdateDisplay();
  return !view_.IsEmpty();  // UpdateDisplay notifies the host, which may have removed the page
}

void ListWindowBase::UpdateDisplay() {
  // The new state is stored before the host is notified, so that a call it makes in return
  // compares with this state and not with the old one.
  const ListViewport::State now = view_.GetState(), before = std::exchange(displayedState_, now);
  if (now == before) return;
  const int64_t moved = now.scrolled - before.scrolled;
  // Scrolling the pixels is useless if no old line stays visible or the lines themselves have
  // changed. A fixed wallpaper must not move along with the text.
  if (now.layout != before.layout || std::abs(moved) >= view_.Height() ||
      (moved && GetWallpaper().IsFixed())) {
    Wnd_Invalidate(Window());
  } else {
    if (moved) Wnd_Scroll(Window(), 0, static_cast<int32_t>(-moved * Measures().height), ListArea());
    Wnd_Invalidate(Window(), GetLineRect(static_cast<int32_t>(before.current - moved)));
    Wnd_Invalidate(Window(), GetLineRect(now.current));
  }
  if (now.layout != before.layout) OnLinesChanged();
  if (now.layout != before.layout || moved) {
    Wnd_HideTip();
    UpdateScrollBars();
  }
  Access_NotifyInfoChanged(Window());
  ReportPosition();
}

void ListWindowBase::Paint(ZDC surface, const ZRECT& area) {
  const LineMeasures measures = Measures();
  const ListViewport::State state = view_.GetState();
  const ZRECT list = ListArea();
  // The offset in pixels makes the wallpaper scroll together with the lines.
  Wallpaper_Paint(GetWallpaper(), surface, area, HorizontalOffset(), state.scrolled * measures.height);

  // Without a page the list stays blank; the text is for a page that has no lines to show.
  if (rows_->Page() && view_.IsEmpty()) PaintEmptyText(surface);
  const std::vector<VisibleLine> lines =
      view_.GetVisibleLines((area.bottom - list.top + measures.height - 1) / measures.height);
  const uint32_t focus = Wnd_GetFocus() == Window() ? kStateFocused : 0;
  // Starts at the first line that the area touches. The area can begin above the list, for example
  // in a header, which would give a negative index.
  for (int32_t i = std::max((area.top - list.top) / measures.height, 0); i < std::ssize(lines); ++i) {
    HeadingAndHitPainter painter{surface,
                                 measures,
                                 GetLineRect(i),
                                 focus,
                                 GetTextColor(surface, SystemColor::kWindowText),
                                 GetTextColor(surface, SystemColor::kDimText)};
    const bool selected = i == state.current && showsSelection_;
    if (selected) {
      painter.state |= kStateSelected;
      // Dimmed text gets the same color as the rest here, so that it stays readable on the
      // highlight.
      painter.textColor = painter.dimmedColor = Style_ItemTextColor(surface, painter.state);
      Style_DrawItem(surface, painter.rect, painter.state);
    } else if (GetWallpaper()) {
      painter.state |= kStateOnPaper;
    }
    PaintLine(painter, *lines[i]);
    if (selected && focus) Style_DrawFocus(surface, painter.rect, painter.state);
  }
}

void ListWindowBase::PaintEmptyText(ZDC surface) const {
  const LineMeasures measures = Measures();
  const ZRECT box = ListArea().Inflated(-2 * measures.margin, -measures.margin);
  Draw_Label(surface, measures.font, box, Ctl_Text(traits_.emptyText),
             GetTextColor(surface, SystemColor::kDimText), kWrap | kAlignTop);
}

AccessInfo ListWindowBase::DescribeAll() {
  AccessInfo info = {.role = traits_.role, .name = Ctl_Text(traits_.nameText)};
  for (const VisibleLine& line : view_.GetVisibleLines(view_.Height())) {
    info.items.push_back(Describe(*line));
    // The item has already been added, so its line is the number of items minus 1.
    info.items.back().rect = GetLineRect(static_cast<int32_t>(info.items.size()) - 1);
    // The id is made from the record and the line within it, not from the place on the screen, so
    // a line keeps its id when the list scrolls.
    info.items.back().id =
        (uint64_t{line.row->id.serial} << 32) + line.row->id.replicaLow + line.position.line;
  }
  if (!info.items.empty()) info.current = view_.GetState().current;
  // The visible lines don't show how long a list is.
  if (info.role == AccessRole::kList) info.name += ": " + std::to_string(rows_->Count());
  return info;
}

}  // namespace controls
