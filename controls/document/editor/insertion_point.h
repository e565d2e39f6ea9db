// The position where several new paragraphs or records are inserted.
//
// If the selection was deleted there, the text before it and the text after it are now joined. For the new
// text, this class goes back to both parts as they were before: each of them keeps its level, groups, note,
// paragraph format and record ID.
#pragma once

#include "controls/document/editor/editor.h"

namespace document {

// Returns the undo step of the last edit if this edit has deleted text at the caret. Returns nothing if the
// positions may be outdated, because other users or windows have changed the infobase since.
std::optional<UndoSteps::Step> FindDeletionAtCaret(Editor& editor);

class InsertionPoint {
 public:
  // `deletion` is the result of `FindDeletionAtCaret`, or empty if the new text belongs between the two parts
  // of the paragraph that contains the caret now.
  InsertionPoint(Editor& editor, const std::optional<UndoSteps::Step>& deletion);

  // Returns the level of the text after the new text.
  tagTAVID GetLevelAfter() const;
  // Adds a record end to pasted records if the text next to them has another level. Otherwise, a heading
  // would become normal text, or normal text a heading.
  void SeparateLevels(Fragment& fragment);
  // Inserts the fragment, which must contain the end of a paragraph or record.
  void Insert(UndoKind undoKind, Fragment fragment);

 private:
  bool HasTextBefore() const { return from_.offset > 0; }
  bool HasTextAfter() const { return to_.offset + 1 < records_.back().Length(); }
  bool IsInOneRecord() const { return records_.size() == 1; }
  void KeepParagraphBefore(Replacement& replacement);
  void KeepRecords(Replacement& replacement);

  Editor& editor_;
  const Position caret_;
  const bool isInCell_;
  // The record that contains the text before the new text, and the one that contains the text after it. Only
  // one if both are the same.
  std::vector<Record> records_;
  Position from_, to_;        // end of the text before the new text, and start of the text after it
  bool replacesEnd_ = false;  // the paragraph end before the caret becomes a record end
  bool addsEnd_ = false;      // the new text ends with a record of its own
};

}  // namespace document
