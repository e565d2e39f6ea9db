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
  // The last cut is that of these, which any window may paste.
  void Keep(Editor& editor) &&;
  // Gives each record the ID of the one in the last cut that reads alike, or none.
  static void Name(Editor& editor, Fragment& fragment);

 private:
  // Where the infobase lies. Empty in a shadow, where the next edition would move all back to its old place,
  // and while only some records are shown.
  static std::string PlaceOf(Editor& editor);
  static CutRecords& Last();

  std::string infobase_;
  std::map<size_t, std::vector<tagTAVID>> ids_;  // by their words, in their order
};

}  // namespace document
