#include "controls/navigation/contents_window.h"

#include <cmath>
#include <limits>

#include "controls/navigation/strings.enu.h"
#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"

namespace controls {

using namespace desk;

namespace {

constexpr RowWindow::Traits kTraits = {CONTENTS_EVENT_VPOSITION, CONTENTS_EVENT_KEYDOWN, CONTENTS_EVENT_CHAR,
                                       CONTENTS_EVENT_KEYUP,     kContentsWallpaper,     AccessRole::kTree,
                                       msg::kContentsName,       msg::kEmptyContents};
constexpr uint32_t kMostHitsShown = 999;
constexpr std::string_view kManyHits = ">999";

desk::Check BoxOf(const Line& line) {
  using desk::Check;
  return line.checked == Checked::kYes      ? Check::kOn
         : line.checked == Checked::kPartly ? Check::kPartly
                                            : Check::kOff;
}

std::string BetweenDots(const MarkedText& context) {
  return std::string(kDots) + context.text + std::string(kDots);
}

Picture WithoutColor(const Picture& picture, ZCOLOR transparent) {
  if (transparent == kNoColor) return picture;
  std::vector<uint32_t> pixels = picture.Pixels();
  const uint32_t opaque =
      0xFF000000 | RedOf(transparent) << 16 | GreenOf(transparent) << 8 | BlueOf(transparent);
  std::ranges::replace(pixels, opaque, 0u);
  return Picture::FromPixels(picture.Size(), pixels);
}

}  // namespace

ContentsWindow::ContentsWindow(ZWND window) : RowWindow(window, kTraits, std::make_unique<ContentsRows>()) {
  Wnd_SetTips(window, [window](ZPOINT point) {
    return Ask<ContentsWindow>(window, [&](ContentsWindow& contents) { return contents.TipAt(point); });
  });
}

intptr_t ContentsWindow::Handle(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  switch (message) {
    case WM_HSCROLL:
      Wnd_SetFocus(Window());
      HScroll(LowWord(wparam), ScrollPositionOf(wparam));
      return 0;
    case WM_LBUTTONDOWN:
      OnButtonDown(PointOf(lparam));
      return 0;
    case WM_LBUTTONDBLCLK:
      OnDoubleClick(PointOf(lparam), wparam);
      return 0;
    case WM_LBUTTONUP:
      if (!View().IsEmpty()) Notify(kClickEvent, GetCurrentRecord(), wparam);
      return 0;
    case WM_GETTEXTLENGTH:
      return View().IsEmpty() ? 0 : std::ssize(View().Current().value()->marked.text);
    case WM_GETTEXT:
      return CopyText(wparam, reinterpret_cast<char*>(lparam));
  }
  return RowWindow::Handle(message, wparam, lparam);
}

// The answer counts the NUL too.
intptr_t ContentsWindow::CopyText(size_t size, char* buffer) {
  const std::optional<ShownLine> line = View().Current();
  if (size == 0) return 0;
  const size_t length = line ? (*line)->marked.text.copy(buffer, size - 1) : 0;
  buffer[length] = 0;
  return line ? static_cast<intptr_t>(length) + 1 : 0;
}

// ---- The tree ----

void ContentsWindow::SetOptions(const ContentsOptions& options) {
  const ContentsOptions before = Tree().Options();
  Tree().SetOptions(options);
  if (options.hitCounts != before.hitCounts || options.arrows != before.arrows ||
      options.checkBoxes != before.checkBoxes) {
    ScrollSidewaysTo(0);
  }
  Show();
}

void ContentsWindow::SetHeadingDepth(uint32_t depth) {
  ContentsOptions options = Tree().Options();
  options.depth = depth;
  SetOptions(options);
}

int32_t ContentsWindow::GetPlusMinusState() {
  const std::optional<ShownLine> line = View().Current();
  return line ? (*line)->branch : CONTENTS_NO_CHILDREN;
}

void ContentsWindow::AddChildren(bool allLevels) {
  if (View().IsEmpty() ||
      (Tree().Options().arrows && !allLevels && GetPlusMinusState() != CONTENTS_COLLAPSED))
    return;
  Tree().Open(GetCurrentRecord(), allLevels);
  Show();
}

void ContentsWindow::RemoveChildren() {
  if (View().IsEmpty() || (Tree().Options().arrows && GetPlusMinusState() != CONTENTS_EXPANDED)) return;
  Tree().Close(GetCurrentRecord());
  Show();
}

void ContentsWindow::ToggleBranch() {
  GetPlusMinusState() == CONTENTS_COLLAPSED ? AddChildren(false) : RemoveChildren();
}

int32_t ContentsWindow::ExpandToRecord(const tagTAVID& record) {
  if (View().IsEmpty()) return ZRCTRL_NO_DATA;
  Tree().OpenTo(record);
  Show();
  return ZRCTRL_OK;
}

void ContentsWindow::ToggleCheck() {
  const std::optional<ShownLine> line = View().Current();
  if (!line || (*line)->isContext) return;
  Tree().SetChecked(line->place.record, (*line)->checked != Checked::kYes);
  Show();
}

void ContentsWindow::SetAllCheckedBranches(bool on) {
  Tree().SetChecked(ContentsRows::kAllBranches, on);
  Show();
}

// ---- Mouse and keys ----

void ContentsWindow::OnButtonDown(ZPOINT point) {
  if (!SelectAt(point)) return;
  const Columns columns = ColumnsOnScreen(*View().Current().value());
  if (point.x >= columns.box && point.x < columns.text) {
    ToggleCheck();
  } else if (point.x < columns.box && Tree().Options().arrows && opensAtOneClick_) {
    ToggleBranch();
  }
}

void ContentsWindow::OnDoubleClick(ZPOINT point, uintptr_t keys) {
  const std::optional<ShownLine> line = View().Current();
  if (!line || !LineAt(point)) return;
  if (Tree().Options().arrows && !(*line)->isContext && point.x < ColumnsOnScreen(**line).box)
    return ToggleBranch();
  Notify(kActivateEvent, line->place.record, keys);
}

bool ContentsWindow::OnKey(uint32_t key, uint32_t modifiers) {
  const bool control = modifiers & kWithCtrl;
  // No character comes with Ctrl. The star lies above the 8 or the plus, as the keyboard has it.
  const bool star = key == VK_MULTIPLY || ((modifiers & kWithShift) && (key == '8' || key == VK_OEM_PLUS));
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
      if (key == VK_HOME || !control) HScroll(key == VK_HOME ? SB_TOP : SB_BOTTOM, 0);
      RowWindow::OnKey(key, modifiers);
      return true;
  }
  return RowWindow::OnKey(key, modifiers);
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
    return character == ' ';
  }
  return true;
}

// ---- Scrolling sideways ----

void ContentsWindow::HScroll(uint32_t code, int32_t position) {
  const int64_t line = Measures().Zoomed(kPixelsPerInch / 2), page = ListArea().Width() * 9 / 10;
  if (code == SB_LINEUP || code == SB_LINEDOWN)
    ScrollSidewaysTo(sideways_ + (code == SB_LINEUP ? -line : line));
  if (code == SB_PAGEUP || code == SB_PAGEDOWN)
    ScrollSidewaysTo(sideways_ + (code == SB_PAGEUP ? -page : page));
  if (code == SB_THUMBPOSITION || code == SB_THUMBTRACK) ScrollSidewaysTo(position);
  if (code == SB_TOP || code == SB_BOTTOM) ScrollSidewaysTo(code == SB_TOP ? 0 : sidewaysRange_);
}

void ContentsWindow::ScrollSidewaysTo(int64_t pixels) {
  const auto position = static_cast<int32_t>(std::clamp<int64_t>(pixels, 0, sidewaysRange_));
  if (std::exchange(sideways_, position) == position) return;
  Wnd_Invalidate(Window());
  Wnd_SetScrollPosition(Window(), Bar::kHorizontal, position);
  Notify(CONTENTS_EVENT_HPOSITION, position);
  if (position == 0) FitScrollBars();
}

// As far as the longest line in view reaches. Shorter ones that come into view do not pull the text back.
void ContentsWindow::FitScrollBars() {
  RowWindow::FitScrollBars();
  const LineMeasures measures = Measures();
  const int32_t width = ListArea().Width();
  int32_t beyond = 0;
  for (const ShownLine& line : View().Lines(View().Height() + 1))
    beyond = std::max(beyond, RightOf(*line, measures) + measures.margin - width);
  const int32_t range = std::min(sideways_ + beyond, kScrollRange);
  Wnd_SetScrollRange(Window(), Bar::kHorizontal, {0, range, width});
  if (std::exchange(sidewaysRange_, range) != range) Notify(CONTENTS_EVENT_HRANGE, 0, range);
}

void ContentsWindow::ReportScrollBars() {
  ReportRange();
  Notify(CONTENTS_EVENT_HPOSITION, sideways_);
  Notify(CONTENTS_EVENT_HRANGE, 0, sidewaysRange_);
  ReportPosition();
}

// ---- The look ----

void ContentsWindow::SetImage(const Picture* picture, ZCOLOR transparent) {
  if (picture && picture->Size().width < 2) Fail(ZRCTRL_FAILED, msg::kNoContentsPictures);
  arrows_ = picture ? WithoutColor(*picture, transparent) : Picture();
  Wnd_Invalidate(Window());
  FitScrollBars();
}

ContentsWindow::Columns ContentsWindow::ColumnsOf(const Line& line, const LineMeasures& measures,
                                                  int32_t left) const {
  const ContentsOptions& options = Tree().Options();
  const int32_t step = measures.Zoomed(Style_Metric(Metric::kBranchWidth));
  const int32_t count = static_cast<int32_t>(std::ceil(measures.font.WithBold(true).Width(kManyHits)));
  const int32_t arrow =
      std::max(step, arrows_ ? measures.Zoomed(arrows_.Size().width / 2) + measures.margin : 0);
  const int32_t box = measures.Zoomed(Style_Metric(Metric::kCheckBoxSize)) + 2 * measures.margin;

  Columns columns;
  columns.count = left + static_cast<int32_t>(line.depth - 1) * step;
  columns.arrow = columns.count + (options.hitCounts ? measures.margin + count : 0);
  columns.box = columns.arrow + (options.arrows ? arrow : 0);
  columns.text = columns.box + (options.checkBoxes ? box : 0);
  return columns;
}

MarkedText ContentsWindow::ContextThatFits(const Line& line, const LineMeasures& measures,
                                           int32_t width) const {
  const double left = ColumnsOf(line, measures, 0).text + measures.margin;
  return BeginNearHit(line.marked, measures.font, width - left - 2 * measures.font.Width(kDots));
}

int32_t ContentsWindow::RightOf(const Line& line, const LineMeasures& measures) const {
  const std::string text =
      line.isContext ? BetweenDots(ContextThatFits(line, measures, ListArea().Width())) : line.marked.text;
  return ColumnsOf(line, measures, -sideways_).text + measures.margin +
         static_cast<int32_t>(std::ceil(measures.font.Width(text)));
}

void ContentsWindow::PaintArrow(const LinePainter& painter, const ZRECT& rect, bool open) const {
  if (!arrows_) return Style_DrawBranch(painter.surface, rect, open, painter.state);
  const double width = arrows_.Size().width / 2, height = arrows_.Size().height;
  const double scale = std::min(painter.measures.zoom / 100.0, rect.Height() / height);
  const double left = rect.left + (rect.Width() - width * scale) / 2;
  const double top = rect.top + (rect.Height() - height * scale) / 2;
  Draw_Picture(painter.surface, arrows_, {left, top, left + width * scale, top + height * scale},
               {.ink = painter.ink, .source = {open ? width : 0, 0, open ? 2 * width : width, height}});
}

void ContentsWindow::PaintLine(const LinePainter& painter, const Line& line) const {
  const LineMeasures& measures = painter.measures;
  const Columns columns = ColumnsOf(line, measures, painter.rect.left - (painter.onPaper ? 0 : sideways_));
  const auto part = [&](int32_t left, int32_t right) {
    return ZRECT{left, painter.rect.top, right, painter.rect.bottom};
  };
  // Whoever has scrolled to the rest of a line sees it run on.
  const double right = painter.onPaper ? painter.rect.right
                       : sideways_ > 0 ? std::numeric_limits<double>::infinity()
                                       : painter.rect.right - measures.margin;
  if (line.isContext) {
    painter.Context(columns.text + measures.margin, ContextThatFits(line, measures, painter.rect.Width()),
                    right);
    return;
  }
  if (line.hitCount > 0) {
    const std::string count =
        line.hitCount > kMostHitsShown ? std::string(kManyHits) : std::to_string(line.hitCount);
    const Font bold = measures.font.WithBold(true);
    Draw_Text(painter.surface, bold, {columns.arrow - bold.Width(count), painter.Baseline()}, count,
              painter.dimInk);
  }
  if (line.branch != CONTENTS_NO_CHILDREN) {
    PaintArrow(painter, part(columns.arrow, columns.box), line.branch == CONTENTS_EXPANDED);
  }
  if (columns.box < columns.text) {
    Style_DrawCheckBox(painter.surface, part(columns.box + measures.margin, columns.text - measures.margin),
                       BoxOf(line), painter.state);
  }
  painter.Heading(columns.text + measures.margin, line.marked, right);
}

AccessItem ContentsWindow::Describe(const Line& line) const {
  AccessItem item = {line.marked.text};
  if (line.hitCount > 0) item.name += ", " + std::to_string(line.hitCount);
  if (line.branch != CONTENTS_NO_CHILDREN) item.expanded = line.branch == CONTENTS_EXPANDED;
  if (Tree().Options().checkBoxes && !line.isContext) item.check = BoxOf(line);
  return item;
}

std::optional<Tip> ContentsWindow::TipAt(ZPOINT point) {
  const std::optional<int32_t> index = LineAt(point);
  if (!index) return std::nullopt;
  const ShownLine line = View().Lines(*index + 1).back();
  const LineMeasures measures = Measures();
  const int32_t left = ColumnsOnScreen(*line).text + measures.margin;
  const ZRECT rect = RectOfLine(*index);
  const std::string text = line->isContext ? BetweenDots(line->marked) : line->marked.text;
  if (left + measures.font.Width(text) <= rect.right - measures.margin) return std::nullopt;
  return Tip{text, rect,
             ZPOINT{left, rect.top + static_cast<int32_t>(
                                         std::lround((rect.Height() - measures.font.Height()) / 2))}};
}

}  // namespace controls
