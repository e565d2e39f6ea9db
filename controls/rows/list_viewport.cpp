#include "controls/rows/list_viewport.h"

#include <algorithm>

namespace controls {

void ListViewport::ApplyPageChanges() {
  const RecordRowCache::Change change = rows_.Update();
  if (change == RecordRowCache::Change::kNone) return;
  if (rows_.Count() == 0) {
    current_ = {};
    currentId_ = {};
    state_ = {state_.layout + 1};
    return;
  }
  // If the page no longer shows the record, the manager returns the index of the one before it.
  LinePosition position;
  int32_t missing = 0;
  if (change == RecordRowCache::Change::kReset || IsNone(currentId_) ||
      Tav_FindRecordByID(rows_.Page(), &currentId_, &position.record, &missing) != TAV_OK) {
    position = {};
  } else if (!missing) {
    position.line = current_.line;
  }
  SetCurrentLine(position);
  FitToHeight();
}

void ListViewport::SetCurrentLine(LinePosition position) {
  position.record = std::min(position.record, rows_.Count() - 1);
  const std::shared_ptr<const Row> row = rows_.GetRow(position.record);
  current_ = {position.record, std::min(position.line, static_cast<uint32_t>(row->lines.size()) - 1)};
  currentId_ = row->id;
}

// Scrolls so that there is no empty space above the first line. There is none below the last line either,
// unless the page has too few lines to fill the window.
void ListViewport::FitToHeight() {
  LinePosition below = current_, above = current_;
  const int32_t linesBelow = rows_.MoveByLines(&below, std::max(height_ - 1 - state_.current, 0));
  state_.current = -rows_.MoveByLines(&above, -(height_ - 1 - linesBelow));
  if (above == LinePosition()) state_.scrolled = 0;
  ++state_.layout;
}

ListViewport::State ListViewport::GetState() {
  ApplyPageChanges();
  return state_;
}

void ListViewport::SetHeight(int32_t lines) {
  height_ = std::max(lines, 1);
  if (!IsEmpty()) FitToHeight();
}

bool ListViewport::IsEmpty() {
  ApplyPageChanges();
  return rows_.Count() == 0;
}

bool ListViewport::ShowsAllLines() {
  ApplyPageChanges();
  LinePosition first;
  return rows_.Count() <= static_cast<uint32_t>(height_) && rows_.MoveByLines(&first, height_) < height_;
}

uint32_t ListViewport::CurrentRecord() {
  ApplyPageChanges();
  return current_.record;
}

std::optional<VisibleLine> ListViewport::Current() {
  if (IsEmpty()) return std::nullopt;
  SetCurrentLine(current_);  // the row may have been read again and have fewer lines now
  return VisibleLine{current_, rows_.GetRow(current_.record)};
}

std::vector<VisibleLine> ListViewport::GetVisibleLines(int32_t count) {
  std::vector<VisibleLine> lines;
  if (IsEmpty()) return lines;
  LinePosition position = current_;
  rows_.MoveByLines(&position, -state_.current);
  for (bool more = count > 0; more; more = std::ssize(lines) < count && rows_.MoveByLines(&position, 1)) {
    std::shared_ptr<const Row> row = rows_.GetRow(position.record);
    if (position.line < row->lines.size()) lines.push_back({position, std::move(row)});
  }
  return lines;
}

void ListViewport::MoveByLines(int32_t lineCount) {
  if (IsEmpty()) return;
  LinePosition position = current_;
  const int32_t wanted = state_.current + rows_.MoveByLines(&position, lineCount);
  SetCurrentLine(position);
  state_.current = std::clamp(wanted, 0, height_ - 1);
  state_.scrolled += wanted - state_.current;
}

void ListViewport::GoTo(uint32_t recordIndex) {
  if (IsEmpty()) return;
  const LinePosition wanted = {std::min(recordIndex, rows_.Count() - 1), 0};
  const std::vector<VisibleLine> shown = GetVisibleLines(height_);
  if (const auto line = std::ranges::find(shown, wanted, &VisibleLine::position); line != shown.end()) {
    return MoveByLines(static_cast<int32_t>(line - shown.begin()) - state_.current);
  }
  SetCurrentLine(wanted);
  // For the last record, the view scrolls as far as possible, so that all of its lines are visible. The
  // scroll bar can't go any further to reveal them.
  if (wanted.record + 1 == rows_.Count()) state_.current = 0;
  FitToHeight();
}

int32_t ListViewport::GetScrollPosition(int32_t range) {
  ApplyPageChanges();
  return rows_.Count() > 1 ? static_cast<int32_t>(int64_t{current_.record} * range / (rows_.Count() - 1)) : 0;
}

void ListViewport::SetScrollPosition(int32_t position, int32_t range) {
  if (IsEmpty()) return;
  const auto record =
      static_cast<uint32_t>(int64_t{std::clamp(position, 0, range)} * (rows_.Count() - 1) / range);
  // If the user only clicks the scroll box, the current record must stay the same. The calculation above may
  // return the record before it, because both conversions round down.
  if (record != current_.record && position != GetScrollPosition(range)) GoTo(record);
}

}  // namespace controls
