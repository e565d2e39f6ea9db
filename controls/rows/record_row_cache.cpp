/*
 * Keeps the rows of a page and renews them when the page changes. Two listeners, one on the bound
 * page and one on a page of all records, report changes, which collect in `pendingChange_`.
 * `Update` takes that value, discards the old rows and reads the record count. `GetRow` then fills
 * the map one record at a time, and `MoveByLines` uses it to find out where each row ends.
 */
#include "controls/rows/record_row_cache.h"

#include <algorithm>
#include <utility>

#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/errors/infobase_busy_check.h"
#include "controls/errors/strings.enu.h"
#include "controls/rows/record_and_heading_lookup.h"

namespace controls {
namespace {

constexpr size_t kMaxCachedRows = 256;

}  // namespace

void RecordRowCache::BindPage(tagTAVPAGE* page) {
  pageWatch_.Stop();
  allRecordsWatch_.Stop();
  count_ = 0;
  rows_.clear();
  // Reports the loss of the old page. The second call below follows only if the new page has been
  // attached, so a failure in between leaves a consistent, detached object.
  OnBound();
  MarkStale(Change::kReset);
  if (!page) return;

  GetPageCounts(page);  // throws if the page can't be used
  allRecordsWatch_.WatchNewPage(Tav_GetPageBinder(page), "[include:[universe]]");
  pageWatch_.WatchPage(page);
  areRowsWithheld_ = !ShowsImmediately();
  OnBound();
}

void RecordRowCache::OnPageEvent(uint32_t event, uint32_t count) {
  if (event == TAV_PAGE_DESTROYED) return BindPage(nullptr);
  MarkStale(event == TAV_PAGE_REBUILT && count == 0 ? GetQueryChange() : Change::kRows);
}

void RecordRowCache::UpdatePageDescription(ProgressCallback progress) {
  if (!Page()) return;
  const auto reportProgress = [](void* user, uint32_t, uintptr_t) -> int32_t {
    constexpr int32_t kContinue = 0, kCancel = -1;
    return (*static_cast<ProgressCallback*>(user))() ? kContinue : kCancel;
  };
  // Without a callback, the manager gets null, because calling an empty `std::function` would
  // throw.
  Check(Tav_ChangePageExA(Page(), Description().c_str(), progress ? +reportProgress : nullptr, &progress));
}

void RecordRowCache::MarkStale(Change change) {
  pendingChange_ = std::max(pendingChange_, change);
  areRowsWithheld_ = false;
  if (listener_) listener_();
}

RecordRowCache::Change RecordRowCache::Update() {
  // While the infobase can't be read, the change stays pending and the old rows stay usable. A
  // later call returns the change.
  if (pendingChange_ == Change::kNone || (Infobase() && !CanReadInfobase(Infobase()))) return Change::kNone;
  const Change change = std::exchange(pendingChange_, Change::kNone);
  rows_.clear();
  count_ = 0;
  if (Page() && !areRowsWithheld_) Guarded([&] { count_ = GetPageCounts(Page()).view; });
  return change;
}

Row RecordRowCache::ReadRowOrError(uint32_t record) {
  Row row;
  std::string text;
  try {
    if (Page()) row = Read(record);
  } catch (const common::CException& failure) {
    // `Read` threw before `row` was assigned, so the ID is still missing.
    if (Page()) Tav_GetRecordID(Page(), record, &row.id);
    // There is no message if the record has just been deleted. The page will soon report this, and the row
    // then disappears.
    if (failure.GetCode() == ZRCTRL_BEING_SAVED)
      text = failure.GetText();
    else if (failure.GetCode() != ZRCTRL_NO_DATA)
      text = Ctl_Text(msg::kUnreadableRecord, {failure.GetText()});
    // With a signed `char`, bytes from 0x80 up would be negative and would be replaced too.
    std::ranges::replace_if(
        text, [](uint8_t character) { return character < ' '; }, ' ');
  }
  // Each row needs at least one line, or `MoveByLines` would count down from 0.
  if (row.lines.empty()) row.lines.push_back(MakeTextLine(text));
  return row;
}

std::shared_ptr<const Row> RecordRowCache::GetRow(uint32_t record) {
  if (const auto cached = rows_.find(record); cached != rows_.end()) return cached->second;
  auto row = std::make_shared<const Row>(ReadRowOrError(record));
  if (rows_.size() >= kMaxCachedRows) {
    const int64_t toFirst = int64_t{record} - rows_.begin()->first,
                  toLast = int64_t{rows_.rbegin()->first} - record;
    // The row farther away is removed. If 10 to 265 are cached and 9 is requested, the distances
    // are -1 and 256, so 265 goes. A caller that still holds it keeps it alive.
    rows_.erase(toFirst > toLast ? rows_.begin() : std::prev(rows_.end()));
  }
  return rows_[record] = row;
}

int32_t RecordRowCache::MoveByLines(LinePosition* position, int32_t lineCount) {
  int32_t moved = 0;
  for (; moved < lineCount && position->record < count_; ++moved) {
    if (position->line + 1 < GetRow(position->record)->lines.size()) {
      ++position->line;
    } else if (position->record + 1 < count_) {
      *position = {position->record + 1, 0};
    } else {
      break;
    }
  }
  for (; moved > lineCount && *position != LinePosition(); --moved) {
    // From {4, 0}, with three lines in record 3, `line` becomes 3 here and 2 below.
    if (position->line == 0) position->line = static_cast<uint32_t>(GetRow(--position->record)->lines.size());
    --position->line;
  }
  return moved;
}

}  // namespace controls
