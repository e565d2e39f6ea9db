#include "controls/document/view/loaded_records.h"

#include "controls/document/view/reading.h"
#include "controls/errors/errors.h"

namespace document {

tagTAVCOUNT CountsOf(tagTAVPAGE* page) {
  tagTAVCOUNT counts{.size = sizeof counts};
  controls::Check(Tav_GetCount(page, &counts));
  return counts;
}

void LoadedRecords::Show(Record record) {
  page_ = nullptr;
  count_ = 0;
  loaded_.clear();
  loaded_[0] = Make(std::move(record));
}

void LoadedRecords::Show(tagTAVPAGE* page) {
  count_ = CountsOf(page).view;
  page_ = page;
  loaded_.clear();
}

void LoadedRecords::Recount() {
  count_ = CountsOf(page_).view;
}

std::unique_ptr<LoadedRecord> LoadedRecords::Make(Record record) const {
  return std::make_unique<LoadedRecord>(RecordLayout(typesetter_, std::move(record), text_width_));
}

LoadedRecord* LoadedRecords::Find(uint32_t index) {
  const auto found = loaded_.find(index);
  return found == loaded_.end() ? nullptr : found->second.get();
}

Record LoadedRecords::Peek(uint32_t index) {
  if (const LoadedRecord* record = Find(index)) return record->layout.Text();
  if (index >= count_) return Record::Empty();
  is_reading_ = true;
  Record record = ReadPageRecord(page_, index);
  is_reading_ = false;
  return record;
}

LoadedRecord& LoadedRecords::Get(uint32_t index) {
  if (LoadedRecord* record = Find(index)) return *record;
  // Reading may bring news of the page, which renumbers what is loaded.
  std::unique_ptr<LoadedRecord> record = Make(Peek(index));
  return *loaded_.try_emplace(index, std::move(record)).first->second;
}

Position LoadedRecords::Clamped(Position position) {
  const uint32_t record = std::min(position.record, Count() - 1);
  return {record, std::min(position.offset, Text(record).Length() - 1)};
}

void LoadedRecords::ResetLayout(int64_t text_width) {
  text_width_ = text_width;
  for (const auto& [index, record] : loaded_) record->layout.Reset(text_width);
}

void LoadedRecords::Prune(const std::function<bool(uint32_t)>& is_wanted) {
  departed_.clear();
  std::erase_if(loaded_,
                [&](const auto& entry) { return !entry.second->IsDirty() && !is_wanted(entry.first); });
}

void LoadedRecords::Renumber(uint32_t from, int64_t by) {
  decltype(loaded_) moved;
  for (auto at = loaded_.lower_bound(from); at != loaded_.end(); at = loaded_.erase(at))
    moved.emplace(static_cast<uint32_t>(at->first + by), std::move(at->second));
  loaded_.merge(moved);
}

void LoadedRecords::Inserted(uint32_t first, uint32_t count) {
  if (count_ == 0) Removed(0, 1);  // the empty one that stood in
  Renumber(first, count);
  count_ += count;
}

void LoadedRecords::Removed(uint32_t first, uint32_t count) {
  for (auto at = loaded_.lower_bound(first); at != loaded_.end() && at->first - first < count;
       at = loaded_.erase(at))
    departed_.push_back(std::move(at->second));
  Renumber(first, -int64_t{count});
  count_ -= std::min(count, count_);
}

}  // namespace document
