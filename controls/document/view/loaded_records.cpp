/*
 * Gives a window its records by page index, reading each one only when it is asked for. `Get`
 * looks in `loaded_` first and otherwise goes through `GetRecordCopy` to the page, then keeps the
 * result under that index. Records that drop out of the page go to `departed_`, from where unsaved
 * ones can return once the page contains them again. The insertion and removal handlers shift the
 * keys of `loaded_`, so they must run in the same order as the changes to the page.
 */
#include "controls/document/view/loaded_records.h"

#include "controls/document/view/record_reader.h"
#include "controls/errors/exceptions_and_error_codes.h"

namespace document {

tagTAVCOUNT GetPageCounts(tagTAVPAGE* page) {
  tagTAVCOUNT counts{.size = sizeof counts};
  controls::Check(Tav_GetCount(page, &counts));
  return counts;
}

std::string GetPageDescription(tagTAVPAGE* page) {
  // The first call only asks for the length, and the extra character leaves room for the
  // terminator. Returning through `c_str` cuts the string at that terminator.
  std::string description(Tav_GetPageDescriptionA(page, nullptr, 0) + 1, 0);
  Tav_GetPageDescriptionA(page, description.data(), static_cast<uint32_t>(description.size()));
  return description.c_str();
}

void LoadedRecords::ShowSingleRecord(Record record) {
  page_ = nullptr;
  count_ = 0;
  loaded_.clear();
  departed_.clear();
  CountExternalChange();
  loaded_[0] = MakeLoadedRecord(std::move(record));
}

void LoadedRecords::ShowPage(tagTAVPAGE* page) {
  // Counting comes first because it can throw, and nothing may have changed by then.
  count_ = GetPageCounts(page).view;
  page_ = page;
  loaded_.clear();
  departed_.clear();
  CountExternalChange();
}

void LoadedRecords::ReloadRecords() {
  count_ = GetPageCounts(page_).view;
  // `loaded_` is emptied before the loop, so unsaved records can later be put back under their new
  // indexes. The others are freed with the temporary map.
  for (auto& [index, record] : std::exchange(loaded_, {}))
    if (record->IsDirty()) KeepRemovedRecord(index, std::move(record));
  CountExternalChange(kReload);
  MoveDirtyRecordsBackToPage();
}

void LoadedRecords::UpdateRecordCount() {
  count_ = GetPageCounts(page_).view;
  MoveDirtyRecordsBackToPage();
}

void LoadedRecords::KeepRemovedRecord(uint32_t index, std::unique_ptr<LoadedRecord> record) {
  record->formerIndex = index;
  departed_.push_back(std::move(record));
}

// Moves records with unsaved changes from `departed_` back to `loaded_` if the page contains them, so that
// they are shown instead of their stored versions.
void LoadedRecords::MoveDirtyRecordsBackToPage() {
  for (std::unique_ptr<LoadedRecord>& record : departed_) {
    uint32_t index = 0;
    int32_t flag = 0;
    // A nonzero `flag` counts as not found, so the record stays in `departed_` and `index` isn't
    // used.
    if (!record->IsDirty() || Tav_FindRecordByID(page_, &record->layout.Text().id, &index, &flag) != TAV_OK ||
        flag != 0) {
      continue;
    }
    // `ResetLayout` only visits `loaded_`, so the lines of a departed record may still have an old
    // width.
    record->layout.Reset(textArea_);
    loaded_[index] = std::move(record);
  }
  // The records moved above have left null pointers behind.
  std::erase(departed_, nullptr);
}

LoadedRecord& LoadedRecords::SetRecord(uint32_t index, Record record) {
  LoadedRecord* const loaded = Find(index);
  if (!loaded) return *(loaded_[index] = MakeLoadedRecord(std::move(record)));
  loaded->layout.SetText(std::move(record));
  return *loaded;
}

std::vector<LoadedRecord*> LoadedRecords::GetDirtyRecords() {
  std::vector<LoadedRecord*> dirty;
  for (const auto& [index, record] : loaded_)
    if (record->IsDirty()) dirty.push_back(record.get());
  for (const auto& record : departed_)
    if (record->IsDirty()) dirty.push_back(record.get());
  return dirty;
}

std::unique_ptr<LoadedRecord> LoadedRecords::MakeLoadedRecord(Record record) const {
  return std::make_unique<LoadedRecord>(RecordLayout(typesetter_, std::move(record), textArea_));
}

LoadedRecord* LoadedRecords::Find(uint32_t index) {
  const auto found = loaded_.find(index);
  return found == loaded_.end() ? nullptr : found->second.get();
}

Record LoadedRecords::GetRecordCopy(uint32_t index) {
  if (const LoadedRecord* record = Find(index)) return record->layout.Text();
  if (!isReadable_) throw common::CException(ZRCTRL_REFUSED, "");
  // This also supplies the one empty record of an empty page, where `Count` is 1 but `count_` is
  // 0.
  if (index >= count_) return Record::MakeEmpty();
  isReading_ = true;
  Record record = ReadPageRecord(page_, index);
  isReading_ = false;
  return record;
}

LoadedRecord& LoadedRecords::Get(uint32_t index) {
  if (LoadedRecord* record = Find(index)) return *record;
  // Read the record before accessing `loaded_`, because reading can cause events that change its indexes.
  std::unique_ptr<LoadedRecord> record = MakeLoadedRecord(GetRecordCopy(index));
  // If an event during reading has already loaded this index, `try_emplace` keeps that record and
  // drops the new one.
  return *loaded_.try_emplace(index, std::move(record)).first->second;
}

Position LoadedRecords::ClampPosition(Position position) {
  // `Count` is at least 1, so the subtraction can't wrap. With 5 records, the last of them 30
  // long, record 9 and offset 40 become record 4 and offset 29.
  const uint32_t record = std::min(position.record, Count() - 1);
  return {record, std::min(position.offset, Text(record).Length() - 1)};
}

void LoadedRecords::ResetLayout(TextAreaWidth area) {
  textArea_ = area;
  for (const auto& [index, record] : loaded_) record->layout.Reset(area);
}

void LoadedRecords::FreeUnusedRecords(const std::function<bool(uint32_t)>& isNeeded) {
  std::erase_if(departed_, [](const auto& record) { return !record->IsDirty(); });
  std::erase_if(loaded_,
                [&](const auto& entry) { return !entry.second->IsDirty() && !isNeeded(entry.first); });
}

void LoadedRecords::RenumberRecords(uint32_t firstIndex, int64_t offset) {
  // Shifted entries are collected in a separate map, so that a new key can't meet one that is
  // still to be moved. With `firstIndex` 3 and `offset` 2, keys 3 and 5 become 5 and 7, while key
  // 1 stays.
  decltype(loaded_) moved;
  for (auto at = loaded_.lower_bound(firstIndex); at != loaded_.end(); at = loaded_.erase(at))
    moved.emplace(static_cast<uint32_t>(at->first + offset), std::move(at->second));
  loaded_.merge(moved);
}

void LoadedRecords::OnRecordsInserted(uint32_t first, uint32_t recordCount) {
  if (count_ == 0) OnRecordsRemoved(0, 1);  // removes the empty record that represented the empty page
  RenumberRecords(first, recordCount);
  count_ += recordCount;
}

void LoadedRecords::OnRecordsRemoved(uint32_t first, uint32_t recordCount) {
  // Comparing the distance from `first` avoids an overflow of `first + recordCount`. All removed
  // records get `first` as their former index, where the gap closes: removing two at 4 sends 4 and
  // 5 to `departed_`, and 6 becomes 4.
  for (auto at = loaded_.lower_bound(first); at != loaded_.end() && at->first - first < recordCount;
       at = loaded_.erase(at))
    KeepRemovedRecord(first, std::move(at->second));
  RenumberRecords(first, -int64_t{recordCount});
  count_ -= std::min(recordCount, count_);
}

}  // namespace document
