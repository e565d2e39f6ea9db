/*
 * Runs the window that shows the table of contents as a tree, whose lines are headings or the
 * words around hits. Messages, keys and characters either change the tree and then update the
 * display, move the text sideways, or send a notification. GetColumns alone works out where the
 * parts of a line lie, so that clicks, painting, tips and the scroll range agree. On screen,
 * `horizontalOffset_` is subtracted from the x-coordinates, and UpdateScrollBars derives
 * `horizontalRange_` from the lines in view.
 */
#include "controls/navigation/contents_window.h"

#include <cmath>
#include <limits>

#include "controls/errors/infobase_busy_check.h"
#include "controls/navigation/strings.enu.h"
#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"

namespace controls {

using namespace desk;

namespace {

constexpr ListWindowBase::Traits kTraits = {
    CONTENTS_EVENT_VPOSITION, CONTENTS_EVENT_KEYDOWN, CONTENTS_EVENT_CHAR, CONTENTS_EVENT_KEYUP,
    kContentsWallpaper,       AccessRole::kTree,      msg::kContentsName,  msg::kEmptyContents};
// The two constants belong together: 999 hits are painted as 999 and 1000 hits as >999. GetColumns
// reserves the width of the second one in bold, so no count may be wider.
constexpr uint32_t kMaxHitsShown = 999;
constexpr std::string_view kManyHits = ">999";

desk::Check GetCheckState(const ContentsOrHitLine& line) {
  using desk::Check;
  return line.checked == CheckState::kYes      ? Check::kOn
         : line.checked == CheckState::kPartly ? Check::kPartly
                                               : Check::kOff;
}

std::string AddDots(const MarkedText& context) {
  return std::string(kDots) + context.text + std::string(kDots);
}

// Clears the pixels that match the transparent color exactly; similar shades stay. For red 255,
// green 0 and blue 255, the value to look for is 0xFFFF00FF, and each match becomes 0, whose alpha
// byte is zero.
Picture MakeTransparent(const Picture& picture, ZCOLOR transparent) {
  if (transparent == kNoColor) return picture;
  std::vector<uint32_t> pixels = picture.Pixels();
  const uint32_t opaque =
      0xFF000000 | GetRed(transparent) << 16 | GetGreen(transparent) << 8 | GetBlue(transparent);
  std::ranges::replace(pixels, opaque, 0u);
  return Picture::FromPixels(picture.Size(), pixels);
}

}  // namespace

ContentsWindow::ContentsWindow(ZWND window)
    : ListWindowBase(window, kTraits, std::make_unique<TableOfContentsRows>()) {
  Wnd_SetTipProvider(window, [window](ZPOINT point) {
    return GetFromControl<ContentsWindow>(window,
                                          [&](ContentsWindow& contents) { return contents.TipAt(point); });
  });
}

intptr_t ContentsWindow::HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  switch (message) {
    case WM_HSCROLL:
      Wnd_SetFocus(Window());
      HScroll(LowWord(wparam), GetScrollPosition(wparam));
      return 0;
    case WM_LBUTTONDOWN:
      OnButtonDown(GetPointParam(lparam));
      return 0;
    case WM_LBUTTONDBLCLK:
      OnDoubleClick(GetPointParam(lparam), wparam);
      return 0;
    case WM_LBUTTONUP:
      if (!View().IsEmpty()) Notify(kClickEvent, GetCurrentRecord(), wparam);
      return 0;
    case WM_MOUSEWHEEL:
      // Leaves the switch instead of returning, so that the base class still handles the wheel
      // after the notification.
      if (!(wparam & (MK_CONTROL | MK_SHIFT))) Notify(CONTENTS_EVENT_WHEEL);
      break;
    case WM_GETTEXTLENGTH:
      return View().IsEmpty() ? 0 : std::ssize(View().Current().value()->marked.text);
    case WM_GETTEXT:
      return CopyText(wparam, reinterpret_cast<char*>(lparam));
  }
  return ListWindowBase::HandleMessage(message, wparam, lparam);
}

// Copies the text of the current line into the buffer for WM_GETTEXT. Returns the number of bytes written,
// including the terminating zero, or 0 if there is no line.
intptr_t ContentsWindow::CopyText(size_t size, char* buffer) {
  const std::optional<VisibleLine> line = View().Current();
  // Must come before `size - 1`, which would wrap around for 0 and let the copy overrun the
  // buffer. With a size of 5, a text of 10 characters gives 4 characters and a zero, and the
  // result is 5.
  if (size == 0) return 0;
  const size_t length = line ? (*line)->marked.text.copy(buffer, size - 1) : 0;
  buffer[length] = 0;
  return line ? static_cast<intptr_t>(length) + 1 : 0;
}

// ---- The tree ----

void ContentsWindow::OnPageChanged() {
  if (Infobase() && CanReadInfobase(Infobase())) Guarded([&] { Tree().SkipEmptyLevels(); });
}

void ContentsWindow::SetOptions(const ContentsOptions& options) {
  const ContentsOptions before = Tree().Options();
  Tree().SetOptions(options);
  // These options add or remove columns and so shift the text, which is why the window returns to
  // the left edge. A new depth alone doesn't cause this.
  if (options.hitCounts != before.hitCounts || options.arrows != before.arrows ||
      options.checkBoxes != before.checkBoxes) {
    ScrollHorizontallyTo(0);
  }
  UpdateDisplay();
}

void ContentsWindow::SetHeadingDepth(uint32_t depth) {
  ContentsOptions options = Tree().Options();
  options.depth = depth;
  SetOptions(options);
}

int32_t ContentsWindow::GetExpansionState() {
  const std::optional<VisibleLine> line = View().Current();
  return line ? (*line)->branch : CONTENTS_NO_CHILDREN;
}

// With arrows shown, opening one level works only on a collapsed heading. A request for all levels
// skips that test, since an expanded heading can still have collapsed ones below it.
void ContentsWindow::AddChildren(bool allLevels) {
  if (View().IsEmpty() ||
      (Tree().Options().arrows && !allLevels && GetExpansionState() != CONTENTS_COLLAPSED))
    return;
  Tree().Open(GetCurrentRecord(), allLevels);
  UpdateDisplay();
}

void ContentsWindow::RemoveChildren() {
  if (View().IsEmpty() || (Tree().Options().arrows && GetExpansionState() != CONTENTS_EXPANDED)) return;
  Tree().Close(GetCurrentRecord());
  UpdateDisplay();
}

// A heading without children goes to RemoveChildren, which ignores it while arrows are shown. The
// mouse handlers call this only with arrows on.
void ContentsWindow::ToggleBranch() {
  if (GetExpansionState() == CONTENTS_COLLAPSED)
    AddChildren(false);
  else
    RemoveChildren();
}

int32_t ContentsWindow::ExpandToRecord(const tagTAVID& record) {
  if (View().IsEmpty()) return ZRCTRL_NO_DATA;
  Tree().ExpandToRecord(record);
  UpdateDisplay();
  return ZRCTRL_OK;
}

// A partly checked heading becomes fully checked, because only kYes leads to clearing. Words
// around a hit can't be checked, so their lines are left alone.
void ContentsWindow::ToggleCheck() {
  const std::optional<VisibleLine> line = View().Current();
  if (!line || (*line)->isContext) return;
  Tree().SetChecked(line->position.record, (*line)->checked != CheckState::kYes);
  UpdateDisplay();
}

void ContentsWindow::SetAllCheckedBranches(bool on) {
  Tree().SetChecked(TableOfContentsRows::kAllBranches, on);
  UpdateDisplay();
}

// ---- Mouse and keys ----

void ContentsWindow::OnButtonDown(ZPOINT point) {
  // Has to come first: it makes the clicked line the current one, and both the columns and the
  // toggles below work on the current line.
  if (!SelectLineAt(point)) return;
  const Columns columns = GetScreenColumns(*View().Current().value());
  // If check boxes are off, `box` equals `text` and this range is empty. With `box` at 82 and
  // `text` at 103, x from 82 to 102 toggles the check.
  if (point.x >= columns.box && point.x < columns.text) {
    ToggleCheck();
  } else if (point.x < columns.box && Tree().Options().arrows && expandsOnSingleClick_) {
    ToggleBranch();
  }
}

void ContentsWindow::OnDoubleClick(ZPOINT point, uintptr_t keys) {
  const std::optional<VisibleLine> line = View().Current();
  if (!line || !FindLineAt(point)) return;
  if (Tree().Options().arrows && !(*line)->isContext && point.x < GetScreenColumns(**line).box)
    return ToggleBranch();
  Notify(kActivateEvent, line->position.record, keys);
}

bool ContentsWindow::OnKey(uint32_t key, uint32_t modifiers) {
  const bool control = modifiers & kCtrlModifier;
  // Ctrl+* does the same as the character 0: it shows all levels. It must be handled here because no
  // character is sent while Ctrl is held. Depending on the keyboard layout, * is Shift+8 or Shift+Plus.
  const bool star =
      key == VK_MULTIPLY || ((modifiers & kShiftModifier) && (key == '8' || key == VK_OEM_PLUS));
  if (star && control) return OnCharacter('0');
  switch (key) {
    case VK_SPACE:
      if (Tree().Options().checkBoxes) ToggleCheck();
      return true;
    case VK_LEFT:
      HScroll(control ? SB_PAGEUP : SB_LINEUP, 0);
      return true;
    case VK_RIGHT:
      HScroll(control ? SB_PAGEDOWN : SB_LINEDOWN, 0);
      return true;
    case VK_HOME:
    case VK_END:
      // Home moves to the left edge with or without Ctrl, but Ctrl+End leaves the horizontal
      // position alone. The base class then gets the key as well.
      if (key == VK_HOME || !control) HScroll(key == VK_HOME ? SB_TOP : SB_BOTTOM, 0);
      ListWindowBase::OnKey(key, modifiers);
      return true;
  }
  return ListWindowBase::OnKey(key, modifiers);
}

bool ContentsWindow::OnCharacter(uint32_t character) {
  if (character == '+' || character == '*') {
    AddChildren(character == '*');
  } else if (character == '-') {
    RemoveChildren();
  } else if ((character >= '0' && character <= '9') || character == 'a' || character == 'A') {
    const WaitCursor cursor;
    SetHeadingDepth(character >= '1' && character <= '9' ? character - '0' : CONTENTS_ALL_LEVELS);
  } else {
    // OnKey has already handled the space bar, so its character only counts as used.
    return character == ' ';
  }
  return true;
}

// ---- Horizontal scrolling ----

void ContentsWindow::HScroll(uint32_t code, int32_t position) {
  // A page is nine tenths of the width, so 500 pixels give 450 and some text stays in view. The
  // 64-bit type keeps the sums below from overflowing before they are clamped.
  const int64_t line = Measures().ApplyZoom(kPixelsPerInch / 2), page = ListArea().Width() * 9 / 10;
  if (code == SB_LINEUP || code == SB_LINEDOWN)
    ScrollHorizontallyTo(horizontalOffset_ + (code == SB_LINEUP ? -line : line));
  if (code == SB_PAGEUP || code == SB_PAGEDOWN)
    ScrollHorizontallyTo(horizontalOffset_ + (code == SB_PAGEUP ? -page : page));
  if (code == SB_THUMBPOSITION || code == SB_THUMBTRACK) ScrollHorizontallyTo(position);
  if (code == SB_TOP || code == SB_BOTTOM) ScrollHorizontallyTo(code == SB_TOP ? 0 : horizontalRange_);
}

void ContentsWindow::ScrollHorizontallyTo(int64_t pixels) {
  const auto position = static_cast<int32_t>(std::clamp<int64_t>(pixels, 0, horizontalRange_));
  if (std::exchange(horizontalOffset_, position) == position) return;
  Wnd_Invalidate(Window());
  Wnd_SetScrollPosition(Window(), Bar::kHorizontal, position);
  Notify(CONTENTS_EVENT_HPOSITION, position);
  // While the window is scrolled, the range doesn't drop below the offset, even if the lines in
  // view are short. At 0 it can shrink to what they need.
  if (position == 0) UpdateScrollBars();
}

// Sets the horizontal range so that the user can scroll to the end of the longest line in view. If only
// shorter lines remain in view after vertical scrolling, the horizontal position stays the same.
void ContentsWindow::UpdateScrollBars() {
  ListWindowBase::UpdateScrollBars();
  const LineMeasures measures = Measures();
  const int32_t width = ListArea().Width();
  int32_t beyond = 0;
  // GetRightEdge has the offset already subtracted, so it is added back below. With a width of
  // 400, an offset of 100, a text that ends at 450 and a margin of 5, 55 pixels are still hidden
  // and the range is 155.
  for (const VisibleLine& line : View().GetVisibleLines(View().Height() + 1))
    beyond = std::max(beyond, GetRightEdge(*line, measures) + measures.margin - width);
  const int32_t range = std::min(horizontalOffset_ + beyond, kScrollRange);
  Wnd_SetScrollRange(Window(), Bar::kHorizontal, {0, range, width});
  if (std::exchange(horizontalRange_, range) != range) Notify(CONTENTS_EVENT_HRANGE, 0, range);
}

void ContentsWindow::ReportScrollBars() {
  ReportRange();
  Notify(CONTENTS_EVENT_HPOSITION, horizontalOffset_);
  Notify(CONTENTS_EVENT_HRANGE, 0, horizontalRange_);
  ReportPosition();
}

// ---- Painting ----

void ContentsWindow::SetImage(const Picture* picture, ZCOLOR transparent) {
  // The picture holds two arrows side by side, collapsed on the left and expanded on the right, so
  // each half needs at least one pixel.
  if (picture && picture->Size().width < 2) Fail(ZRCTRL_FAILED, msg::kNoContentsPictures);
  arrows_ = picture ? MakeTransparent(*picture, transparent) : Picture();
  Wnd_Invalidate(Window());
  UpdateScrollBars();
}

// Each column starts where the one before it ends, and a part that is switched off adds nothing.
// With `left` 0, depth 3, a step of 16, a margin of 4, 30 pixels for the count, 16 for the arrow
// and 21 for the box, the results are 32, 66, 82 and 103.
ContentsWindow::Columns ContentsWindow::GetColumns(const ContentsOrHitLine& line,
                                                   const LineMeasures& measures, int32_t left) const {
  const ContentsOptions& options = Tree().Options();
  const int32_t step = measures.ApplyZoom(Style_Metric(Metric::kBranchWidth));
  const int32_t count = static_cast<int32_t>(std::ceil(measures.font.WithBold(true).Width(kManyHits)));
  const int32_t arrow =
      std::max(step, arrows_ ? measures.ApplyZoom(arrows_.Size().width / 2) + measures.margin : 0);
  const int32_t box = measures.ApplyZoom(Style_Metric(Metric::kCheckBoxSize)) + 2 * measures.margin;

  Columns columns;
  columns.count = left + static_cast<int32_t>(line.depth - 1) * step;
  columns.arrow = columns.count + (options.hitCounts ? measures.margin + count : 0);
  columns.box = columns.arrow + (options.arrows ? arrow : 0);
  columns.text = columns.box + (options.checkBoxes ? box : 0);
  return columns;
}

MarkedText ContentsWindow::TrimContext(const ContentsOrHitLine& line, const LineMeasures& measures,
                                       int32_t maxWidth) const {
  // A `left` of 0 ignores the horizontal offset, so the same words are dropped however far the
  // window is scrolled. The dots are subtracted twice because PaintContext adds them at both ends.
  const double left = GetColumns(line, measures, 0).text + measures.margin;
  return TrimBeforeHit(line.marked, measures.font, maxWidth - left - 2 * measures.font.Width(kDots));
}

// Headings are measured in full although PaintLine may shorten them, because the scroll range must
// reach the end that appears after scrolling.
int32_t ContentsWindow::GetRightEdge(const ContentsOrHitLine& line, const LineMeasures& measures) const {
  const std::string text =
      line.isContext ? AddDots(TrimContext(line, measures, ListArea().Width())) : line.marked.text;
  return GetColumns(line, measures, -horizontalOffset_).text + measures.margin +
         static_cast<int32_t>(std::ceil(measures.font.Width(text)));
}

void ContentsWindow::PaintArrow(const HeadingAndHitPainter& painter, const ZRECT& rect, bool isOpen) const {
  if (!arrows_) return Style_DrawBranch(painter.surface, rect, isOpen, painter.state);
  const double width = arrows_.Size().width / 2, height = arrows_.Size().height;
  // The zoom applies until the picture would be taller than the line. At zoom 150, a picture 16
  // pixels high in a line of 20 is limited from 1.5 to 1.25, which makes it 20 high.
  const double scale = std::min(painter.measures.zoom / 100.0, rect.Height() / height);
  const double left = rect.left + (rect.Width() - width * scale) / 2;
  const double top = rect.top + (rect.Height() - height * scale) / 2;
  Draw_Picture(painter.surface, arrows_, {left, top, left + width * scale, top + height * scale},
               {.textColor = painter.textColor,
                .source = {isOpen ? width : 0, 0, isOpen ? 2 * width : width, height}});
}

void ContentsWindow::PaintLine(const HeadingAndHitPainter& painter, const ContentsOrHitLine& line) const {
  const LineMeasures& measures = painter.measures;
  const Columns columns =
      GetColumns(line, measures, painter.rect.left - (painter.isOnPaper ? 0 : horizontalOffset_));
  const auto part = [&](int32_t left, int32_t right) {
    return ZRECT{left, painter.rect.top, right, painter.rect.bottom};
  };
  // Headings that are too long end with dots. After the user has scrolled to the right to read the rest, they
  // are painted in full.
  const double right = painter.isOnPaper       ? painter.rect.right
                       : horizontalOffset_ > 0 ? std::numeric_limits<double>::infinity()
                                               : painter.rect.right - measures.margin;
  if (line.isContext) {
    painter.PaintContext(columns.text + measures.margin, TrimContext(line, measures, painter.rect.Width()),
                         right);
    return;
  }
  if (line.hitCount > 0) {
    const std::string count =
        line.hitCount > kMaxHitsShown ? std::string(kManyHits) : std::to_string(line.hitCount);
    const Font bold = measures.font.WithBold(true);
    // The count ends where the arrow column begins, so numbers of different lengths are aligned on
    // the right.
    Draw_Text(painter.surface, bold, {columns.arrow - bold.Width(count), painter.Baseline()}, count,
              painter.dimmedColor);
  }
  if (line.branch != CONTENTS_NO_CHILDREN) {
    PaintArrow(painter, part(columns.arrow, columns.box), line.branch == CONTENTS_EXPANDED);
  }
  if (columns.box < columns.text) {
    Style_DrawCheckBox(painter.surface, part(columns.box + measures.margin, columns.text - measures.margin),
                       GetCheckState(line), painter.state);
  }
  painter.PaintHeading(columns.text + measures.margin, line.marked, right);
}

// Gives the exact number of hits even where the window paints >999, such as "Index, 1500".
// `expanded` and `check` are set only for lines that have children or a check box, so that no
// false state is reported.
AccessItem ContentsWindow::Describe(const ContentsOrHitLine& line) const {
  AccessItem item = {line.marked.text};
  if (line.hitCount > 0) item.name += ", " + std::to_string(line.hitCount);
  if (line.branch != CONTENTS_NO_CHILDREN) item.expanded = line.branch == CONTENTS_EXPANDED;
  if (Tree().Options().checkBoxes && !line.isContext) item.check = GetCheckState(line);
  return item;
}

std::optional<Tip> ContentsWindow::TipAt(ZPOINT point) {
  const std::optional<int32_t> index = FindLineAt(point);
  if (!index) return std::nullopt;
  const VisibleLine line = View().GetVisibleLines(*index + 1).back();
  const LineMeasures measures = Measures();
  const int32_t left = GetScreenColumns(*line).text + measures.margin;
  const ZRECT rect = GetLineRect(*index);
  const std::string text = line->isContext ? AddDots(line->marked) : line->marked.text;
  // A tip appears only if the text runs past the right margin. Words around a hit are measured
  // untrimmed, so a line that TrimContext has shortened can get one too.
  if (left + measures.font.Width(text) <= rect.right - measures.margin) return std::nullopt;
  return Tip{text, rect,
             ZPOINT{left, rect.top + static_cast<int32_t>(
                                         std::lround((rect.Height() - measures.font.Height()) / 2))}};
}

}  // namespace controls
