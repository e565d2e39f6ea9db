// The window of the list box. `ListModel` reads the entries and keeps track of the selection.
#include <algorithm>
#include <cmath>

#include "controls/base/control.h"
#include "controls/base/library_startup.h"
#include "controls/lists/list_model.h"
#include "controls/lists/window_class_registration.h"
#include "platform/desk/accessibility.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/keys.h"

namespace controls {
namespace {

using namespace desk;

constexpr uintptr_t kForgetLettersTimer = 1;
// `kDragInterval` is the time between two moves while the mouse is held above or below the list.
constexpr int32_t kLettersTimeout = 1000, kDragInterval = 50;  // milliseconds
constexpr int32_t kPreferredCharacters = 24, kPreferredLines = 8, kMinLines = 3;

class ListBox : public Control {
 public:
  static constexpr const char* kClass = kVListBoxClass;
  using Control::Control;

  intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  const ListModel& Model() const { return model_; }

  void SetIterator(tagVLISTBOXITERATOR* iterator) {
    ResetSearch();
    // The list must be repainted even if the next line throws, because it is then empty.
    Wnd_Invalidate(Window());
    model_.SetIterator(iterator);
    Show();
  }

  // `Type` calls this for each letter, so it must not clear `typedLetters_`. The entry found is
  // placed in the middle row, for example row 4 of 9. All state is set before the parent is
  // notified, because its handler can call the list box again.
  void SelectString(const std::string& text) {
    if (model_.IsEmpty() || (text == searchedText_ && !isVirtual_)) return;
    model_.MoveTo(text, model_.RowCount() / 2);
    searchedText_ = text;
    isVirtual_ = false;
    ShowAndNotify();
  }

  void VirtualSelect(const std::string& text) {
    // This must come before `isVirtual_` is set, because it clears that flag. It also forgets the
    // last searched text, so the next `SelectString` searches even for the same text.
    ResetSearch();
    model_.MoveTo(text, 0);
    isVirtual_ = true;
    Show();
  }

 private:
  // Adds the padding that the style has around the default font to the height of the list's own
  // font. With an item height of 20 and a default font of 15.2, the padding is 20 - 16 = 4, so a
  // font of 18.5 gives 19 + 4 = 23. The result is at least 1 because other methods divide by it.
  int32_t LineHeight() const {
    const int32_t padding =
        Style_Metric(Metric::kItemHeight) - static_cast<int32_t>(std::ceil(Font().Height()));
    return std::max(1, static_cast<int32_t>(std::ceil(font_.Height())) + std::max(padding, 0));
  }
  ZRECT RowRect(int32_t row) const {
    return {0, row * LineHeight(), Wnd_GetClientRect(Window()).right, (row + 1) * LineHeight()};
  }
  // Used for both painting and tips, so that a tip appears exactly over the text that it
  // completes.
  ZRECT TextRect(int32_t row) const { return RowRect(row).Inflated(-Style_Metric(Metric::kItemMargin), 0); }

  void Create() {
    // Both callbacks keep `this`, so they must not be called after the list box is destroyed.
    Wnd_SetTipProvider(Window(), [this](ZPOINT point) { return TipAt(point); });
    Access_SetDescriber(Window(), [this] { return Describe(); });
    SetFont(Wnd_GetFont(Window()));
  }

  void SetFont(const Font& font) {
    // `LineHeight` reads `font_`, so the new font must be stored before the sizes and the number
    // of rows are calculated.
    font_ = font;
    const auto width = static_cast<int32_t>(font_.AverageWidth() * kPreferredCharacters);
    Wnd_SetPreferredSize(Window(), {width, kPreferredLines * LineHeight()},
                         {width / 2, kMinLines * LineHeight()});
    Resize();
  }

  void Resize() {
    // Only rows that fit completely are counted: a height of 107 with lines of 20 gives 5 rows.
    model_.SetRowCount(Wnd_GetClientRect(Window()).Height() / LineHeight());
    Show();
  }

  // The iterator can't tell how many entries there are, so the scroll bar represents letters
  // instead of entries. Its range goes from the first letter to the last, and its position is the
  // letter of the selected entry. `Scroll` converts a thumb position back into a text to search
  // for.
  void Show() {
    const ListModel::Alphabet alphabet = model_.GetLetterRange();
    Wnd_SetScrollRange(Window(), Bar::kVertical, {alphabet.first, alphabet.last});
    Wnd_SetScrollPosition(Window(), Bar::kVertical, alphabet.selected);
    Wnd_Invalidate(Window());
    Access_NotifyInfoChanged(Window());
  }

  void ShowAndNotify() {
    Show();
    Wnd_NotifyParent(Window(), VLBN_SELCHANGE);
  }

  void ResetSearch() {
    typedLetters_.clear();
    searchedText_.reset();
    isVirtual_ = false;
  }

  // Calls `move`, which moves the selection, and notifies the parent window. Used for every move by the user
  // except typing letters, because it also discards the letters typed so far.
  template <class Move>
  void MoveAndNotify(Move move) {
    if (model_.IsEmpty()) return;
    move();
    // `move` must run first because `Step` still reads `isVirtual_` in it.
    ResetSearch();
    ShowAndNotify();
  }

  // After `VirtualSelect`, a move by 0 entries confirms the entry that was found: `MoveAndNotify`
  // clears `isVirtual_`, so the entry is highlighted and the parent is notified. If the list was
  // scrolled to "brass", Down selects "brass" and not the entry after it.
  void Step(int32_t entries) {
    MoveAndNotify([&] { model_.Move(isVirtual_ ? 0 : entries); });
  }

  void Scroll(uint32_t request, int32_t letter) {
    // A page is one entry less than the number of rows, for example 7 for 8 rows. In a very low
    // window with 0 or 1 rows, it is still 1, so that Page Up and Page Down move the selection.
    const int32_t page = std::max(1, model_.RowCount() - 1);
    if (request == SB_LINEUP || request == SB_LINEDOWN) Step(request == SB_LINEUP ? -1 : 1);
    if (request == SB_PAGEUP || request == SB_PAGEDOWN) Step(request == SB_PAGEUP ? -page : page);
    if (request == SB_TOP) MoveAndNotify([&] { model_.MoveToFirst(); });
    if (request == SB_BOTTOM) MoveAndNotify([&] { model_.MoveToLast(); });
    // `letter` is a position in the range set by `Show`, and is used only for these two requests.
    if (request == SB_THUMBTRACK || request == SB_THUMBPOSITION)
      MoveAndNotify([&] { model_.MoveTo(model_.GetPrefixForLetter(letter), model_.RowCount() / 2); });
  }

  // Translates keys into scroll requests, so that the keyboard and the scroll bar move the
  // selection in the same way. A key in the table counts as handled even if the list is empty.
  // `Field` in the combo box sends its keys here too.
  bool KeyDown(uint32_t key) {
    static constexpr std::pair<uint32_t, uint32_t> kRequests[] = {
        {VK_UP, SB_LINEUP},    {VK_LEFT, SB_LINEUP},   {VK_DOWN, SB_LINEDOWN}, {VK_RIGHT, SB_LINEDOWN},
        {VK_PRIOR, SB_PAGEUP}, {VK_NEXT, SB_PAGEDOWN}, {VK_HOME, SB_TOP},      {VK_END, SB_BOTTOM}};
    const auto found = std::ranges::find(kRequests, key, &std::pair<uint32_t, uint32_t>::first);
    if (found != std::end(kRequests)) Scroll(found->second, 0);
    return found != std::end(kRequests);
  }

  // Searches for all letters typed so far: "b", then "br", then "bra". Backspace removes the last
  // letter, but when none is left, the selection stays. Other control characters are left to the
  // default processing. The parameter is unsigned so that characters above 127 aren't mistaken for
  // control characters.
  bool Type(uint8_t character) {
    if (character < ' ' && character != VK_BACK) return false;
    if (character == VK_BACK && !typedLetters_.empty()) typedLetters_.pop_back();
    if (character != VK_BACK && typedLetters_.size() < TAV_NAME_SIZE)
      typedLetters_ += static_cast<char>(character);
    Wnd_SetTimer(Window(), kForgetLettersTimer, kLettersTimeout);
    // Passes a copy, so that the searched text stays the same even if `typedLetters_` is cleared
    // during the call.
    if (!typedLetters_.empty()) SelectString(std::string(typedLetters_));
    return true;
  }

  // Selects the entry at the point, and follows the mouse until the button is released. While the mouse is
  // above or below the list, the selection keeps moving in that direction.
  void Press(ZPOINT point) {
    // Returns -1 above the list, and at most one row past the last complete one below it. With 5
    // rows of 20 pixels, y = 130 gives min(6, 5) = 5, so from row 4 the selection moves by one
    // entry at each repetition, however far away the mouse is. Negative values need their own case
    // because -5 / 20 is 0, which is the first row.
    const auto rowAt = [&](int32_t y) { return y < 0 ? -1 : std::min(y / LineHeight(), model_.RowCount()); };
    const auto selectAt = [&](ZPOINT at) {
      MoveAndNotify([&] { model_.Move(rowAt(at.y) - model_.SelectedRow()); });
    };
    Wnd_SetFocus(Window());
    selectAt(point);
    Wnd_TrackDrag(Window(),
                  [&](const TrackStep& step) {
                    // The first condition ignores repetitions while the mouse hasn't moved.
                    // Otherwise, holding the button on an incomplete row at the bottom would keep
                    // moving the selection. The second one avoids notifying the parent again while
                    // the mouse stays in the selected row.
                    if (step.point != point && rowAt(step.point.y) != model_.SelectedRow())
                      selectAt(step.point);
                    return true;
                  },
                  {.repeatMilliseconds = kDragInterval});
  }

  void Paint(ZDC surface) const {
    const uint32_t state =
        (Wnd_GetFocus() == Window() ? kStateFocused : 0) | (Wnd_IsEnabled(Window()) ? 0 : kStateDisabled);
    int32_t row = 0;
    for (const std::string_view line : model_.GetVisibleEntries()) {
      const bool isCurrent = row == model_.SelectedRow();
      // After `VirtualSelect`, the current entry isn't highlighted, but it still gets the focus
      // frame if the list has the focus.
      const uint32_t itemState = state | (isCurrent && !isVirtual_ ? kStateSelected : 0);
      Style_DrawItem(surface, RowRect(row), itemState);
      Draw_Label(surface, font_, TextRect(row), line, Style_ItemTextColor(surface, itemState), kEllipsis);
      if (isCurrent && state & kStateFocused) Style_DrawFocus(surface, RowRect(row), itemState);
      ++row;
    }
  }

  std::optional<Tip> TipAt(ZPOINT point) const {
    const std::vector<std::string_view> lines = model_.GetVisibleEntries();
    const int32_t row = point.y / LineHeight();
    // Only text that is too wide for its row gets a tip. The row is checked first because there
    // can be fewer entries than rows.
    if (row < 0 || row >= std::ssize(lines) || font_.Width(lines[row]) <= TextRect(row).Width()) return {};
    return Tip{std::string(lines[row]), RowRect(row), TextRect(row).TopLeft()};
  }

  // The ID is calculated from the text, so an entry keeps it when scrolling moves it to another
  // row. The size of `info.items` before the insertion is the row of the new item.
  AccessInfo Describe() const {
    AccessInfo info{.role = AccessRole::kList, .current = model_.IsEmpty() ? -1 : model_.SelectedRow()};
    for (const std::string_view line : model_.GetVisibleEntries())
      info.items.push_back({.name = std::string(line),
                            .rect = RowRect(static_cast<int32_t>(info.items.size())),
                            .id = std::hash<std::string_view>{}(line)});
    return info;
  }

  ListModel model_;
  Font font_;
  WheelCounter wheel_;
  std::string typedLetters_;  // the letters typed so far; cleared after a second without typing
  // The text that `SelectString` searched for last, or nullopt if the selection has been moved in another way
  // since.
  std::optional<std::string> searchedText_;
  // True from `VirtualSelect` until the next move or search.
  bool isVirtual_ = false;
};

intptr_t ListBox::HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  switch (message) {
    case WM_CREATE:
      Create();
      return 0;
    case WM_SIZE:
      Resize();
      return 0;
    case WM_SETFONT:
      SetFont(*reinterpret_cast<const Font*>(wparam));
      break;
    case WM_PAINT:
      Paint(GetPaintSurface(wparam));
      return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      // Letters typed before a change of focus must not become part of the next search. The
      // repainting shows or removes the focus frame.
      typedLetters_.clear();
      Wnd_Invalidate(Window());
      return Wnd_NotifyParent(Window(), message == WM_SETFOCUS ? VLBN_SETFOCUS : VLBN_KILLFOCUS);
    case WM_TIMER:
      typedLetters_.clear();
      // The timer is stopped after its first tick, and the next typed character starts it again.
      Wnd_KillTimer(Window(), kForgetLettersTimer);
      return 0;
    case WM_GETDLGCODE:
      // Without these flags, a dialog would use the arrow keys to move between its controls.
      return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_KEYDOWN:
      if (KeyDown(static_cast<uint32_t>(wparam))) return 0;
      break;
    case WM_CHAR:
      if (Type(static_cast<uint8_t>(wparam))) return 0;
      break;
    case WM_VSCROLL:
      Scroll(LowWord(wparam), GetScrollPosition(wparam));
      return 0;
    case WM_MOUSEWHEEL:
      // If the wheel hasn't turned far enough for a step, the selection stays and the parent isn't
      // notified.
      if (const int32_t lines = wheel_.CountSteps(wparam, Desk_WheelLines()))
        MoveAndNotify([&] { model_.ScrollWithSelection(-lines); });
      return 0;
    case WM_LBUTTONDOWN:
      Press(GetPointParam(lparam));
      return 0;
    case WM_LBUTTONDBLCLK:
      return model_.IsEmpty() ? 0 : Wnd_NotifyParent(Window(), VLBN_DBLCLK);
  }
  return Wnd_CallDefault(Window(), message, wparam, lparam);
}

}  // namespace

void StartListBox() {
  RegisterControl({ListBox::kClass, ControlProc<ListBox>});
}

}  // namespace controls

using controls::ListBox;

int32_t VListBox_SetIterator(ZWND list, tagVLISTBOXITERATOR* iterator) {
  return controls::CallControl<ListBox>(list, [&](ListBox& box) { box.SetIterator(iterator); });
}

tagVLISTBOXITERATOR* VListBox_GetIterator(ZWND list) {
  return controls::GetFromControl<ListBox>(list, [](ListBox& box) { return box.Model().Iterator(); });
}

uint32_t VListBox_GetString(ZWND list, char* buffer, uint32_t size) {
  // There is no room even for the terminating null, and `size - 1` would wrap around to a huge
  // number.
  if (size == 0) return 0;
  // `copy` doesn't write a terminating null, so one byte is kept for it. With a size of 4, "brass"
  // becomes "bra" and the result is 3.
  const size_t length = controls::GetFromControl<ListBox>(
      list, [&](ListBox& box) { return box.Model().SelectedEntry().copy(buffer, size - 1); });
  buffer[length] = '\0';
  return static_cast<uint32_t>(length);
}

// `text` must not be null, because it is converted to a std::string.
int32_t VListBox_SelectString(ZWND list, const char* text) {
  return controls::CallControl<ListBox>(list, [&](ListBox& box) { box.SelectString(text); });
}

int32_t VListBox_VirtualSelect(ZWND list, const char* text) {
  return controls::CallControl<ListBox>(list, [&](ListBox& box) { box.VirtualSelect(text); });
}
