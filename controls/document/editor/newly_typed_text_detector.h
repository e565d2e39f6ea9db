// Remembers the text of a record before the user began to type in it. This shows which text is new when the
// record or a paragraph is split: the record's ID and the paragraph's note must stay with the old text, even
// if new text was typed above it.
#pragma once

#include "controls/document/view/document_view_model.h"

namespace document {

class NewlyTypedTextDetector {
 public:
  explicit NewlyTypedTextDetector(const DocumentViewModel& view) : view_(view) {}

  // Call this before each change within a record. Remembers the record's text, unless the previous change was
  // in the same record.
  void Note(const Record& before);
  // Returns whether the user has typed all text from `from` to `to` since `Note` remembered the record, and
  // has typed it above old text. `from` must be the start of the record or of a paragraph.
  bool IsNewTextAbove(const Record& record, uint32_t from, uint32_t to) const;
  // Returns whether the user has typed the start of the paragraph, up to `location`, since `Note` remembered
  // the record. The rest of the paragraph must be old text that already had the paragraph's note.
  bool IsNewTextAboveNote(const Record& record, const TextLocation& location) const;

 private:
  bool IsSameRecord(const Record& record) const;

  const DocumentViewModel& view_;
  Record before_;
  uint64_t textsShown_ = 0;
};

}  // namespace document
