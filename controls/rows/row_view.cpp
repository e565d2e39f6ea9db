#include "controls/rows/row_view.h"

#include <algorithm>

namespace controls {

void RowView::Sync() {
  const PageRows::Change change = rows_.Update();
  if (change == PageRows::Change::kNone) return;
  if (rows_.Count() == 0) {
    current_ = {};
    currentId_ = {};
    state_ = {state_.layout + 1};
    return;
  }
  // For a record that the page no longer shows, the manager names the one before it.
  Place place;
  int32_t missing = 0;
  if (change == PageRows::Change::kStartAnew || IsNone(currentId_) ||
      Tav_FindRecordByID(rows_.Page(), &currentId_, &place.record, &missing) != TAV_OK) {
    place = {};
  } else if (!missing) {
    place.line = current_.line;
  }
  SetCurrent(place);
  Fit();
}

void RowView::SetCurrent(Place place) {
  place.record = std::min(place.record, rows_.Count() - 1);
  const std::shared_ptr<const Row> row = rows_.At(place.record);
  current_ = {place.record, std::min(place.line, static_cast<uint32_t>(row->lines.size()) - 1)};
  currentId_ = row->id;
}

// No room stays empty above the first line, nor below the last while there are lines to fill it.
void RowView::Fit() {
  Place below = current_, above = current_;
  const int32_t linesBelow = rows_.Step(&below, std::max(height_ - 1 - state_.current, 0));
  state_.current = -rows_.Step(&above, -(height_ - 1 - linesBelow));
  if (above == Place()) state_.scrolled = 0;
  ++state_.layout;
}

RowView::State RowView::GetState() {
  Sync();
  return state_;
}

void RowView::SetHeight(int32_t lines) {
  height_ = std::max(lines, 1);
  if (!IsEmpty()) Fit();
}

bool RowView::IsEmpty() {
  Sync();
  return rows_.Count() == 0;
}

bool RowView::ShowsAll() {
  Sync();
  Place first;
  return rows_.Count() <= static_cast<uint32_t>(height_) && rows_.Step(&first, height_) < height_;
}

uint32_t RowView::CurrentRecord() {
  Sync();
  return current_.record;
}

std::optional<ShownLine> RowView::Current() {
  if (IsEmpty()) return std::nullopt;
  SetCurrent(current_);  // its row may have been read again since
  return ShownLine{current_, rows_.At(current_.record)};
}

std::vector<ShownLine> RowView::Lines(int32_t count) {
  std::vector<ShownLine> lines;
  if (IsEmpty()) return lines;
  Place place = current_;
  rows_.Step(&place, -state_.current);
  for (bool more = count > 0; more; more = std::ssize(lines) < count && rows_.Step(&place, 1)) {
    std::shared_ptr<const Row> row = rows_.At(place.record);
    if (place.line < row->lines.size()) lines.push_back({place, std::move(row)});
  }
  return lines;
}

void RowView::MoveBy(int32_t lines) {
  if (IsEmpty()) return;
  Place place = current_;
  const int32_t wanted = state_.current + rows_.Step(&place, lines);
  SetCurrent(place);
  state_.current = std::clamp(wanted, 0, height_ - 1);
  state_.scrolled += wanted - state_.current;
}

void RowView::GoTo(uint32_t record) {
  if (IsEmpty()) return;
  const Place wanted = {std::min(record, rows_.Count() - 1), 0};
  const std::vector<ShownLine> shown = Lines(height_);
  if (const auto line = std::ranges::find(shown, wanted, &ShownLine::place); line != shown.end()) {
    return MoveBy(static_cast<int32_t>(line - shown.begin()) - state_.current);
  }
  SetCurrent(wanted);
  // The last record is shown whole, since no thumb goes further.
  if (wanted.record + 1 == rows_.Count()) state_.current = 0;
  Fit();
}

int32_t RowView::Position(int32_t range) {
  Sync();
  return rows_.Count() > 1 ? static_cast<int32_t>(int64_t{current_.record} * range / (rows_.Count() - 1)) : 0;
}

void RowView::GoToPosition(int32_t position, int32_t range) {
  if (IsEmpty()) return;
  const auto record =
      static_cast<uint32_t>(int64_t{std::clamp(position, 0, range)} * (rows_.Count() - 1) / range);
  // A thumb that is only taken hold of names the record before, since both directions round down.
  if (record != current_.record && position != Position(range)) GoTo(record);
}

}  // namespace controls
