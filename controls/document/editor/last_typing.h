// What has been typed into a record since somebody began there. What is typed above other text is new: the
// record's ID and the paragraph's note stay with the other text.
#pragma once

#include "controls/document/view/view.h"

namespace document {

class LastTyping {
 public:
  explicit LastTyping(const View& view) : view_(view) {}

  // Remembers the record's text before typing begins there. Only the last record is kept.
  void Note(const Record& before);
  // Whether the text from `from` up to `to`, which begins a paragraph or the record, has all been typed since
  // then, and stands above what did so before.
  bool IsNewTextAbove(const Record& record, uint32_t from, uint32_t to) const;
  // The same for a paragraph that already had its note then.
  bool IsNewTextAboveNote(const Record& record, const TextLocation& location) const;

 private:
  bool IsSameRecord(const Record& record) const;

  const View& view_;
  Record before_;
  uint64_t textsShown_ = 0;
};

}  // namespace document
