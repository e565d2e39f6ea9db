// The records that have last been cut out of an infobase. Pasted there again they keep their IDs, by which
// the notes of readers find them in the next edition.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "controls/document/editor/editor.h"

namespace document {

class CutRecords {
 public:
  void Add(const Record& record);
  // Ends a cut. From now on `Name` looks among these records, in any window.
  void SaveAsLastCut(Editor& editor) &&;
  // Gives each record the ID of the one in the last cut that reads alike, or none.
  static void RestoreIds(Editor& editor, Fragment& fragment);

 private:
  // The infobase's path. Empty where no IDs are kept: while only some records are shown, and in a shadow,
  // where the next edition would move the records back to their old places.
  static std::string GetInfobasePath(Editor& editor);
  static CutRecords& Last();

  std::string infobase_;
  std::map<size_t, std::vector<tagTAVID>> ids_;  // by the hash of their text, in order
};

}  // namespace document
