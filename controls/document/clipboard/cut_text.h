// Text that was cut. As long as the record from which it was cut hasn't changed, it can be put back exactly
// where it was. If it is pasted somewhere else, its records keep their IDs. This is important for readers'
// notes, which use the IDs to find their records in the next edition.
#pragma once

#include "controls/document/editor/editor.h"

namespace document {

struct Cut {
  UndoSteps::Step deletion;               // undo step of the cut
  Record record;                          // the record with the caret, as the cut left it
  ZWND window = nullptr;                  // the window in which the text was cut
  std::weak_ptr<tagTAV* const> infobase;  // see `InfobaseConnection::GetTrackedInfobase`
  std::string infobasePath;               // empty if pasted records can't keep their IDs
  std::string formattedText;              // what was copied to the clipboard

  // Returns whether the infobase no longer contains the text.
  bool IsMissing() const { return deletion.cutText->isMissing; }
};

// Returns the path of the infobase, or an empty string if pasted records can't keep their IDs. That is the
// case if the window shows only some of the records, and in a shadow (a reader's changes to a published
// infobase), because the next edition would move the records back to their old positions.
std::string GetPathForMovedRecords(Editor& editor);
// Gives the pasted records the IDs that they had before the cut.
void RestoreRecordIds(const Cut& cut, Fragment& pasted);
// Puts the text back where it was, even if it consists of records between which the page hides others.
// `recordIndex` is the current index of `cut.record`. If anything in this record has changed since the cut,
// does nothing and returns false.
bool PutBack(Editor& editor, const Cut& cut, uint32_t recordIndex);

}  // namespace document
