/*
 * Turns the records of a bound page into rows, which are read on demand and kept in a small map.
 * Most page events only raise `pending_` and call the listener; `Update` later drops the kept rows
 * and counts again. In between, `count_` and `rows_` stay as they were. `Step` learns the length
 * of a row from `At`, which reads a missing one through `ReadOrExplain`. After `Bind`, there are
 * no records to step through until `Update` has run.
 */
#include "controls/rows/page_rows.h"

#include <algorithm>
#include <utility>

#include "controls/errors/answering.h"
#include "controls/errors/errors.h"
#include "controls/errors/strings.enu.h"
#include "controls/rows/manager_calls.h"

namespace controls {
namespace {

constexpr size_t kMostRowsKept = 256;

}  // namespace

void PageRows::Bind(tagTAVPAGE* page) {
  shown_.Stop();
  all_.Stop();
  count_ = 0;
  rows_.clear();
  OnBound();
  MarkStale(Change::kStartAnew);
  if (!page) return;

  CountOf(page);  // a page that is of no use fails here
  all_.WatchNew(Tav_GetPageBinder(page), "[include:[universe]]");
  shown_.Watch(page);
  // Set only now, because the `MarkStale` above clears it.
  withheld_ = !ShowsAtOnce();
  OnBound();
}

void PageRows::OnPageEvent(uint32_t event, uint32_t count) {
  if (event == TAV_PAGE_DESTROYED) return Bind(nullptr);
  MarkStale(event == TAV_PAGE_REBUILT && count == 0 ? HasOtherQuery() : Change::kRows);
}

void PageRows::Describe(Follower follower) {
  if (!Page()) return;
  const auto follow = [](void* user, uint32_t, uintptr_t) -> int32_t {
    constexpr int32_t kGoOn = 0, kGiveUp = -1;
    return (*static_cast<Follower*>(user))() ? kGoOn : kGiveUp;
  };
  Check(Tav_ChangePageExA(Page(), Description().c_str(), follower ? +follow : nullptr, &follower));
}

void PageRows::MarkStale(Change change) {
  // The greater change wins, so a later `kRows` can't hide a pending `kStartAnew`.
  pending_ = std::max(pending_, change);
  withheld_ = false;
  if (listener_) listener_();
}

PageRows::Change PageRows::Update() {
  if (pending_ == Change::kNone || (Infobase() && !IsAnswering(Infobase()))) return Change::kNone;
  const Change change = std::exchange(pending_, Change::kNone);
  rows_.clear();
  count_ = 0;
  if (Page() && !withheld_) Guarded([&] { count_ = CountOf(Page()).view; });
  return change;
}

Row PageRows::ReadOrExplain(uint32_t record) {
  Row row;
  std::string text;
  try {
    if (Page()) row = Read(record);
  } catch (const common::CException& failure) {
    if (Page()) Tav_GetRecordID(Page(), record, &row.id);
    // A record that has just gone is no news: the event is on its way.
    if (failure.GetCode() == ZRCTRL_BEING_SAVED)
      text = failure.GetText();
    else if (failure.GetCode() != ZRCTRL_NO_DATA)
      text = Ctl_Text(msg::kUnreadableRecord, {failure.GetText()});
    std::ranges::replace_if(
        text, [](uint8_t character) { return character < ' '; }, ' ');
  }
  if (row.lines.empty()) row.lines.push_back(LineThatSays(text));
  return row;
}

std::shared_ptr<const Row> PageRows::At(uint32_t record) {
  if (const auto kept = rows_.find(record); kept != rows_.end()) return kept->second;
  auto row = std::make_shared<const Row>(ReadOrExplain(record));
  if (rows_.size() >= kMostRowsKept) {
    // Signed, since a record outside the kept range gives a negative distance. With 100 to 355
    // kept, 356 gives 256 and -1, so 100 goes.
    const int64_t toFirst = int64_t{record} - rows_.begin()->first,
                  toLast = int64_t{rows_.rbegin()->first} - record;
    rows_.erase(toFirst > toLast ? rows_.begin() : std::prev(rows_.end()));
  }
  return rows_[record] = row;
}

// With a row of two lines and one of a single line, 5 lines from the start lead over {0, 1} to {1,
// 0} and give 2. From there, -5 lines lead back to the start and give -2.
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
