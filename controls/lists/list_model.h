// The entries that a list box shows, and which of them is selected. Nobody knows how long the list is or
// where in it an entry stands: entries are numbered from the one that was last jumped to. Failures of the
// iterator are thrown.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "controls/lists.h"

namespace controls {

class ListModel {
 public:
  void SetIterator(tagVLISTBOXITERATOR* iterator);
  tagVLISTBOXITERATOR* Iterator() const { return iterator_; }
  bool IsEmpty() const { return cache_.empty(); }

  // The lines that fit wholly.
  void SetRowCount(int32_t rows);
  int32_t RowCount() const { return rows_; }
  // From the top, with one more than fits.
  std::vector<std::string_view> GetVisibleEntries() const;
  int32_t SelectedRow() const { return static_cast<int32_t>(selected_ - top_); }
  std::string_view SelectedEntry() const;

  // Each goes as far as the list does. The selection stays in view.
  void Move(int32_t count);
  void Scroll(int32_t count);  // the selection keeps its row
  void MoveToFirst();
  void MoveToLast();
  // To the first entry at or after the text, which comes as near to that row as a full page lets it.
  void MoveTo(const std::string& text, int32_t row);

  // A scroll bar runs along the alphabet, by the first letter in which the ends of the list differ.
  struct Alphabet {
    int32_t first, last, selected;
  };
  Alphabet GetAlphabet() const;
  std::string TextAtLetter(int32_t letter) const;

 private:
  void RestartAt(const char* entry, int32_t row);
  // The number of the entry nearest to `wanted` that exists, which is then in the cache.
  int64_t FetchNearest(int64_t number);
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
