#include "controls/document/view/viewport.h"

#include <cmath>

namespace document {
namespace {

// Width of a page in inches. The text can be scrolled horizontally over two such pages and their margins.
constexpr int64_t kPageInches = 11;

}  // namespace

TextAreaWidth Viewport::GetTextAreaWidth() const {
  const int64_t availableWidth = std::max<int64_t>(size_.width - 2 * int64_t{margin_}, 0);
  const int64_t width =
      maxTextWidth_ ? std::min(availableWidth, typesetter_.ToDeviceUnits(maxTextWidth_)) : availableWidth;
  return {width, (availableWidth - width) / 2};
}

int64_t Viewport::HorizontalRange() const {
  const int64_t extent =
      2 * (kPageInches * typesetter_.GetSettings().resolution + margin_) + GetTextAreaWidth().margin;
  return std::max<int64_t>(extent - size_.width, 0);
}

int64_t Viewport::HiddenWidthAtRight() {
  int64_t right = 0;
  for (const Visible& record : VisibleRecords()) {
    for (const LayoutBlock& block :
         records_.GetLayout(record.index).GetBlocksBetween(-record.top, size_.height - record.top))
      right = std::max(right, block.Right(typesetter_));
  }
  return std::max<int64_t>(TextLeft() + right + margin_ - size_.width, 0);
}

std::vector<Viewport::Visible> Viewport::VisibleRecords() {
  std::vector<Visible> visible;
  Visible next{top_, -distance_};
  do {
    visible.push_back(next);
    next.top += records_.GetLayout(next.index++).MeasureHeightUpTo(Height() - next.top);
  } while (next.top < Height() && next.index < records_.Count());
  return visible;
}

Viewport::Visible Viewport::FindRecordAt(int64_t y) {
  const std::vector<Visible> visible = VisibleRecords();
  return *(std::ranges::upper_bound(visible.begin() + 1, visible.end(), y, {}, &Visible::top) - 1);
}

std::optional<int64_t> Viewport::FindTopOfRecord(uint32_t index) {
  const std::vector<Visible> visible = VisibleRecords();
  if (index < visible.front().index || index > visible.back().index) return std::nullopt;
  return visible[index - visible.front().index].top;
}

std::optional<int64_t> Viewport::FindTopNearView(uint32_t index) {
  if (index + 1 == top_) return -distance_ - records_.GetLayout(index).Height();
  const Visible last = VisibleRecords().back();
  RecordLayout& layout = records_.GetLayout(last.index);
  if (index == last.index + 1 && layout.IsComplete()) return last.top + layout.Height();
  return FindTopOfRecord(index);
}

bool Viewport::ShowsFrozenHeaders() {
  for (const Visible& record : VisibleRecords()) {
    const Box view = GetViewInRecord(record.top);
    for (const LayoutBlock& block :
         records_.GetLayout(record.index).GetBlocksBetween(view.top, view.bottom)) {
      const HeaderShift shift =
          block.table ? block.table->GetFrozenShift(view.MovedBy(0, -block.top)) : HeaderShift{};
      if (shift.x || shift.y) return true;
    }
  }
  return false;
}

// Returns the height of a record. If the record ends with a table, this includes the empty line after the
// table, so that a user who types there can see the text.
int64_t Viewport::GetBottom(uint32_t index) {
  RecordLayout& layout = records_.GetLayout(index);
  const int64_t height = layout.MeasureHeightUpTo(0);
  return layout.IsComplete() ? std::max(height, layout.FindLine(layout.Text().Length()).Bottom()) : height;
}

// Corrects the position of the view after a movement, so that the top record is the one at the top edge of
// the view, and the view doesn't extend beyond the end of the text.
void Viewport::ClampToText() {
  for (;;) {
    while (distance_ < 0 && top_ > 0) {
      const int64_t height = records_.GetLayout(--top_).Height();
      distance_ += height;
      topOrigin_ -= height;
    }
    distance_ = std::max<int64_t>(distance_, 0);
    while (top_ + 1 < records_.Count()) {
      const int64_t height = records_.GetLayout(top_).MeasureHeightUpTo(distance_ + 1);
      if (height > distance_) break;
      ++top_;
      distance_ -= height;
      topOrigin_ += height;
    }
    const Visible last = VisibleRecords().back();
    const int64_t empty = Height() - last.top - GetBottom(last.index);
    if (empty <= 0 || (top_ == 0 && distance_ == 0)) return;
    distance_ -= empty;
  }
}

bool Viewport::ScrollBy(int64_t dx, int64_t dy) {
  const int64_t left = left_, origin = VerticalOrigin();
  MoveLeftTo(left_ + dx);
  if (dy) MoveTo(top_, distance_ + dy);
  return left != left_ || origin != VerticalOrigin();
}

int64_t Viewport::LimitPageScroll(int64_t dy) {
  const bool isDown = dy > 0;
  const Visible record = FindRecordAt(isDown ? Height() - 1 : 0);
  RecordLayout& layout = records_.GetLayout(record.index);
  const LineBox nearest = layout.FindLineAt(0, (isDown ? Height() - 1 : 0) - record.top);
  std::vector<int64_t> columns{0};
  Box headers;  // the table headers that are frozen or will be frozen after scrolling, without their shift
  int64_t edge = isDown ? Height() : 0;  // where the text that can be read now ends or starts
  if (const TableLayout* const table = nearest.table) {
    columns.assign(table->columnEdges.begin(), table->columnEdges.end() - 1);
    const int64_t tableTop = record.top + nearest.tableTop;
    if (GetFrozenHeight(nearest)) headers = table->HeaderBox().MovedBy(0, tableTop);
    const int64_t shift = table->GetFrozenShift(GetViewInRecord(tableTop)).y;
    if (!isDown && shift) edge = std::max<int64_t>(headers.bottom + shift, 0);
  }

  int64_t next = edge;  // where the text that can't be read yet starts, or ends when scrolling up
  for (const int64_t x : columns) {
    const LineBox line = layout.FindLineAt(x, (isDown ? edge - 1 : edge) - record.top);
    const int64_t textTop = record.top + line.top + line.line->above;
    const int64_t textBottom = record.top + line.Bottom() - line.line->below;
    // Don't stop at a picture that almost fills the view. Otherwise, the view would hardly move.
    const int64_t step = isDown ? textTop - headers.Height() : Height() - textBottom;
    if (textTop >= edge || textBottom <= edge || step < (Height() - headers.Height()) / 4) continue;
    next = isDown ? std::min(next, textTop) : std::max(next, textBottom);
  }
  if (!isDown) return std::max(dy, next - Height());
  // The headers cover text only after they have reached the top of the view.
  return std::min(dy, std::max(next - headers.Height(), headers.top));
}

void Viewport::MoveTo(uint32_t record, int64_t distance) {
  const std::optional<int64_t> top = FindTopNearView(record);
  if (!top) return JumpToRecord(record, distance);
  topOrigin_ = VerticalOrigin() + *top;
  top_ = record;
  distance_ = distance;
  anchor_.reset();
  ClampToText();
}

void Viewport::JumpToRecord(uint32_t record, int64_t distance) {
  top_ = std::min(record, records_.Count() - 1);
  distance_ = distance;
  anchor_.reset();
  ClampToText();
  topOrigin_ = 0;
  ++jumpCount_;
}

void Viewport::RevealPosition(Position position, Band band) {
  const LineBox line = records_.GetLayout(position.record).FindLine(position.offset);
  const double x = GetCaretX(line.GetPlacedCharacters(typesetter_), position.offset);
  const int64_t left = left_;
  ScrollHorizontallyTo(line, x);
  // Scrolling may have frozen header columns, which may now cover the position. In this case, scroll again.
  if (line.table && left_ != left) ScrollHorizontallyTo(line, x);

  int64_t bandTop = size_.height * int64_t{band.top} / 100;
  const int64_t bandBottom = size_.height - size_.height * int64_t{band.bottom} / 100;
  const std::optional<int64_t> recordTop = FindTopNearView(position.record);
  int64_t top = line.top;
  if (line.table && line.cell->row >= line.table->table->HeaderRows()) {
    bandTop = std::max(bandTop, GetFrozenHeight(line));
  } else if (line.table && recordTop && band.bottom == 0) {
    top += line.table->GetFrozenShift(GetViewInRecord(*recordTop + line.tableTop)).y;
  }
  const bool isAbove = recordTop ? *recordTop + top < bandTop : position.record < top_;
  if (!isAbove && recordTop && *recordTop + top + line.line->height <= bandBottom) return;
  MoveTo(position.record, line.top - (isAbove ? bandTop : std::max(bandTop, bandBottom - line.line->height)));
}

void Viewport::ScrollHorizontallyTo(const LineBox& line, double x) {
  int64_t bandLeft = margin_ / 2;
  const int64_t bandRight = size_.width - margin_ / 2;
  if (bandRight <= bandLeft) return;
  if (const int64_t shift = line.table ? line.table->GetFrozenShift(GetViewInRecord(0)).x : 0) {
    if (line.cell->column < line.table->table->HeaderColumns()) return MoveLeftTo(0);
    bandLeft = std::min(TextLeft() + line.table->HeaderBox().right + shift, bandRight - 1);
  }
  const int64_t position = TextLeft() + std::llround(x);
  if (position < bandLeft || position > bandRight) MoveLeftTo(left_ + position - (bandLeft + bandRight) / 2);
}

int64_t Viewport::GetFrozenHeight(const LineBox& line) const {
  return line.table && line.table->CanFreezeHeaderRows(Height()) ? line.table->HeaderBox().Height() : 0;
}

Viewport::Anchor Viewport::GetAnchor() {
  if (anchor_) return *anchor_;
  if (distance_ == 0) return {};
  RecordLayout& layout = records_.GetLayout(top_);
  LineBox line = layout.FindLineAt(0, distance_);
  int64_t top = distance_;
  if (const TableLayout* const table = line.table) {
    if (distance_ > line.tableTop + table->HeaderBox().top) top += GetFrozenHeight(line);
    layout.MeasureHeightUpTo(top + 1);
    if (top >= line.tableTop + table->rowEdges.back()) {
      // Only the headers of the table are still in view, so use the text below it.
      line = layout.FindLineAt(0, line.tableTop + table->height);
      top = distance_;
    } else {
      // In a row with cells of different heights, use the cell that has text at this position.
      line = layout.FindLineAt(0, top);
      for (const int64_t x : table->columnEdges) {
        const LineBox other = layout.FindLineAt(x, top);
        if (other.top > line.top && other.top <= top) line = other;
      }
    }
  }
  return {line.Start(), typesetter_.ToTwips(top - line.top)};
}

void Viewport::Restore(const Anchor& anchor) {
  int64_t distance = 0;
  if (anchor.offset) {
    const LineBox line = records_.GetLayout(top_).FindLine(*anchor.offset);
    const int64_t below = std::llround(typesetter_.ToExactDeviceUnits(anchor.below));
    distance = line.top + (line.table ? below : std::min(below, line.line->height - 1));
    if (line.table && line.cell->row >= line.table->table->HeaderRows()) distance -= GetFrozenHeight(line);
  }
  const uint32_t top = top_;
  JumpToRecord(top, distance);
  if (top_ == top) anchor_ = anchor;
  MoveLeftTo(left_);
}

}  // namespace document
