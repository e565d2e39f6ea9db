// Remembers the records that were last cut from an infobase. If they are pasted into the same infobase, they
// keep their IDs. This is important for readers' notes, which use the IDs to find their records in the next
// edition.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "controls/document/editor/editor.h"

namespace document {

class CutRecords {
 public:
  void Add(const Record& record);
  // Completes a cut. From now on, `RestoreIds` uses these records, in all windows.
  void SaveAsLastCut(Editor& editor) &&;
  // Gives each record the ID of the record with the same text in the last cut, or no ID if there is none.
  static void RestoreIds(Editor& editor, Fragment& fragment);

 private:
  // Returns the path of the infobase, or an empty string if pasted records can't keep their IDs. That is the
  // case if the window shows only some of the records, and in a shadow (a reader's changes to a published
  // infobase), because the next edition would move the records back to their old positions.
  static std::string GetInfobasePath(Editor& editor);
  static CutRecords& Last();

  std::string infobase_;
  // IDs of the records by the hash of their text, in the order of the records.
  std::map<size_t, std::vector<tagTAVID>> ids_;
};

}  // namespace document
