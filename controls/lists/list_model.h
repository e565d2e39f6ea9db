// The entries of a list box that are in view, and the selected one. An iterator reads the list, so neither
// the length of the list nor the position of an entry in it is known. Entries are therefore numbered relative
// to the entry that was selected by the last jump, for example to the end of the list. This entry has the
// number 0, the next one 1, and the previous one -1. The functions throw if the iterator fails.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "controls/list_box_and_combo_box.h"

namespace controls {

class ListModel {
 public:
  void SetIterator(tagVLISTBOXITERATOR* iterator);
  tagVLISTBOXITERATOR* Iterator() const { return iterator_; }
  bool IsEmpty() const { return cache_.empty(); }

  // The number of lines that fit completely into the window, at least 1.
  void SetRowCount(int32_t rows);
  int32_t RowCount() const { return rows_; }
  // Returns the entries in view from top to bottom. Includes one more than fit completely, because the last
  // line may be partly visible.
  std::vector<std::string_view> GetVisibleEntries() const;
  int32_t SelectedRow() const { return static_cast<int32_t>(selected_ - top_); }
  std::string_view SelectedEntry() const;

  // These functions move the selection, but not beyond the ends of the list, and scroll the list so that the
  // selection stays in view.
  void Move(int32_t entryCount);
  void ScrollWithSelection(
      int32_t entryCount);  // also scrolls by `entryCount` entries, so that the selection keeps its row
  void MoveToFirst();
  void MoveToLast();
  // Selects the first entry at or after the text, and scrolls it to the row `row`, or as close to it as
  // possible without leaving empty rows.
  void MoveTo(const std::string& text, int32_t row);

  // The range and the position of the scroll bar. Because the length of the list is unknown, the scroll bar
  // represents the alphabet. Its values are character codes of the first letter after the prefix that all
  // entries have in common.
  struct Alphabet {
    int32_t first, last, selected;
  };
  Alphabet GetLetterRange() const;
  std::string GetPrefixForLetter(int32_t letter) const;

 private:
  void RestartAt(const char* entry, int32_t row);
  // Returns `entryNumber`, or the number of the closest existing entry if the list ends before it. Also reads
  // all entries up to the returned one into the cache.
  int64_t FetchNearestEntry(int64_t entryNumber);
  void FillPage();
  int32_t GetLetter(std::string_view entry) const;

  tagVLISTBOXITERATOR* iterator_ = nullptr;
  std::map<int64_t, std::string> cache_;
  int64_t iteratorPosition_ = 0, top_ = 0, selected_ = 0;
  int32_t rows_ = 1;
  std::string first_, last_;
  size_t commonPrefix_ = 0;
};

}  // namespace controls
