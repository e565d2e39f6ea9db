#include "controls/lists/list_model.h"

#include <algorithm>

#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/lists/strings.enu.h"
#include "platform/code_page.h"

namespace controls {
namespace {

// A buffer for an entry that an iterator writes. It has one more byte than iterators may use, so that the
// text always ends with a zero.
struct Entry {
  char text[TAV_NAME_SIZE + 1] = "";
};

}  // namespace

void ListModel::SetIterator(tagVLISTBOXITERATOR* iterator) {
  iterator_ = iterator;
  cache_.clear();
  Entry last, first;
  if (!iterator || iterator->Last(iterator, 0, last.text) != TAV_OK) return;
  if (iterator->First(iterator, 0, first.text) != TAV_OK) Fail(ZRCTRL_FAILED, msg::kCannotReadFirstEntry);
  first_ = first.text;
  last_ = last.text;
  const auto upper = [](char c) { return platform::ToUpper(c); };
  const auto differing = std::ranges::mismatch(first_, last_, {}, upper, upper);
  commonPrefix_ = static_cast<size_t>(differing.in1 - first_.begin());
  RestartAt(first.text, 0);
}

void ListModel::SetRowCount(int32_t rows) {
  rows_ = std::max(rows, 1);
  if (!IsEmpty()) FillPage();
}

std::vector<std::string_view> ListModel::GetVisibleEntries() const {
  std::vector<std::string_view> lines;
  for (auto at = cache_.find(top_); at != cache_.end() && at->first <= top_ + rows_; ++at)
    lines.push_back(at->second);
  return lines;
}

std::string_view ListModel::SelectedEntry() const {
  const auto found = cache_.find(selected_);
  return found == cache_.end() ? std::string_view() : found->second;
}

void ListModel::Move(int32_t entryCount) {
  if (IsEmpty()) return;
  selected_ = FetchNearestEntry(selected_ + entryCount);
  FillPage();
}

void ListModel::ScrollWithSelection(int32_t entryCount) {
  if (IsEmpty()) return;
  const int32_t row = SelectedRow();
  selected_ = FetchNearestEntry(selected_ + entryCount);
  top_ = selected_ - row;
  FillPage();
}

void ListModel::MoveToFirst() {
  if (IsEmpty()) return;
  Entry entry;
  if (iterator_->First(iterator_, 0, entry.text) != TAV_OK) Fail(ZRCTRL_FAILED, msg::kCannotReadFirstEntry);
  RestartAt(entry.text, 0);
}

void ListModel::MoveToLast() {
  if (IsEmpty()) return;
  Entry entry;
  if (iterator_->Last(iterator_, 0, entry.text) != TAV_OK) Fail(ZRCTRL_FAILED, msg::kCannotReadLastEntry);
  RestartAt(entry.text, rows_ - 1);
}

void ListModel::MoveTo(const std::string& text, int32_t row) {
  if (IsEmpty()) return;
  Entry entry;
  const int32_t result = iterator_->Find(iterator_, text.c_str(), entry.text);
  if (result == TAV_OK) return RestartAt(entry.text, row);
  if (result == TAV_END_OF_DATA || platform::CompareNoCase(text, last_) > 0)
    MoveToLast();
  else
    MoveToFirst();
}

void ListModel::RestartAt(const char* entry, int32_t row) {
  cache_ = {{0, entry}};
  iteratorPosition_ = selected_ = 0;
  top_ = -row;
  FillPage();
}

// The iterator is moved one entry at a time, even across entries that are already in the cache. Searching for
// the text of an entry wouldn't work, because several entries can have the same text.
int64_t ListModel::FetchNearestEntry(int64_t entryNumber) {
  while (!cache_.contains(entryNumber)) {
    const bool isDown = entryNumber > iteratorPosition_;
    Entry entry;
    const int32_t result = (isDown ? iterator_->Next : iterator_->Prev)(iterator_, 0, entry.text);
    if (result == TAV_END_OF_DATA) return iteratorPosition_;
    if (result != TAV_OK)
      Fail(ZRCTRL_FAILED, isDown ? msg::kCannotReadNextEntry : msg::kCannotReadPreviousEntry);
    iteratorPosition_ += isDown ? 1 : -1;
    cache_[iteratorPosition_] = entry.text;
  }
  return entryNumber;
}

void ListModel::FillPage() {
  top_ = FetchNearestEntry(std::clamp(top_, selected_ - rows_ + 1, selected_));
  top_ = FetchNearestEntry(std::min(top_, FetchNearestEntry(top_ + rows_) - rows_ + 1));
  // Drops the cached entries that are no longer needed. The remaining ones are consecutive and include the
  // position of the iterator.
  const int64_t first = std::min(top_, iteratorPosition_), last = std::max(top_ + rows_, iteratorPosition_);
  std::erase_if(cache_, [&](const auto& entry) { return entry.first < first || entry.first > last; });
}

int32_t ListModel::GetLetter(std::string_view entry) const {
  return commonPrefix_ < entry.size() ? static_cast<uint8_t>(platform::ToUpper(entry[commonPrefix_])) : ' ';
}

ListModel::Alphabet ListModel::GetLetterRange() const {
  if (IsEmpty()) return {};
  const int32_t first = std::min(GetLetter(first_), GetLetter(last_));
  const int32_t last = std::max({GetLetter(first_), GetLetter(last_), first + 1});
  return {first, last, std::clamp(GetLetter(SelectedEntry()), first, last)};
}

std::string ListModel::GetPrefixForLetter(int32_t letter) const {
  return std::string(SelectedEntry().substr(0, commonPrefix_)) + static_cast<char>(letter);
}

}  // namespace controls
