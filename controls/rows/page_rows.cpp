#include "controls/rows/page_rows.h"

#include <algorithm>
#include <utility>

#include "controls/errors/errors.h"
#include "controls/rows/manager_calls.h"

namespace controls {
namespace {

constexpr size_t kMostRowsKept = 256;

}  // namespace

PageRows::~PageRows() {
  if (handler_) Tav_UnregPageEventHandler(handler_);
}

void PageRows::Bind(tagTAVPAGE* page) {
  if (handler_) Tav_UnregPageEventHandler(std::exchange(handler_, nullptr));
  page_ = nullptr;
  count_ = 0;
  rows_.clear();
  OnBound();
  MarkStale(Change::kStartAnew);
  if (!page) return;

  CountOf(page);  // a page that is of no use fails here
  Check(Tav_RegPageEventHandler(page, OnPageEvent, this, &handler_));
  page_ = page;
  withheld_ = !ShowsAtOnce();
  OnBound();
}

void PageRows::OnPageEvent(void* user, uint32_t event, uint32_t, uint32_t) {
  auto& rows = *static_cast<PageRows*>(user);
  Guarded([&] {
    if (event == TAV_PAGE_DESTROYED) return rows.Bind(nullptr);
    rows.MarkStale(event == TAV_PAGE_REBUILT ? rows.Rebuilt() : Change::kRows);
  });
}

void PageRows::Describe() {
  if (page_) Check(Tav_ChangePageA(page_, Description().c_str()));
}

void PageRows::MarkStale(Change change) {
  pending_ = std::max(pending_, change);
  withheld_ = false;
  if (listener_) listener_();
}

PageRows::Change PageRows::Update() {
  const Change change = std::exchange(pending_, Change::kNone);
  if (change == Change::kNone) return change;
  rows_.clear();
  count_ = 0;
  if (page_ && !withheld_) Guarded([&] { count_ = CountOf(page_).view; });
  return change;
}

Row PageRows::ReadOrExplain(uint32_t record) {
  Row row;
  std::string text;
  try {
    if (page_) row = Read(record);
  } catch (const common::CException& failure) {
    if (page_) Tav_GetRecordID(page_, record, &row.id);
    // A record that has just gone is no news: the event is on its way.
    if (failure.GetCode() != ZRCTRL_NO_DATA) text = Ctl_Text(kUnreadableRecordText, {failure.GetText()});
    std::ranges::replace_if(text, [](uint8_t character) { return character < ' '; }, ' ');
  }
  if (row.lines.empty()) row.lines.push_back(LineThatSays(text));
  return row;
}

std::shared_ptr<const Row> PageRows::At(uint32_t record) {
  if (const auto kept = rows_.find(record); kept != rows_.end()) return kept->second;
  auto row = std::make_shared<const Row>(ReadOrExplain(record));
  if (rows_.size() >= kMostRowsKept) {
    const int64_t toFirst = int64_t{record} - rows_.begin()->first, toLast = int64_t{rows_.rbegin()->first} - record;
    rows_.erase(toFirst > toLast ? rows_.begin() : std::prev(rows_.end()));
  }
  return rows_[record] = row;
}

int32_t PageRows::Step(Place* place, int32_t lines) {
  int32_t moved = 0;
  for (; moved < lines && place->record < count_; ++moved) {
    if (place->line + 1 < At(place->record)->lines.size()) {
      ++place->line;
    } else if (place->record + 1 < count_) {
      *place = {place->record + 1, 0};
    } else {
      break;
    }
  }
  for (; moved > lines && *place != Place(); --moved) {
    if (place->line == 0) place->line = static_cast<uint32_t>(At(--place->record)->lines.size());
    --place->line;
  }
  return moved;
}

}  // namespace controls
