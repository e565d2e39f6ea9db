// Text with all that it says, for another document window:
//
//   ID of the infobase in which it was copied (16 bytes)
//   the length of the tokens (32 bits), and the tokens (token_stream.h)
//   the definitions that they name (copied_definitions.h)
#pragma once

#include <string>

#include "controls/document/editor/editor.h"
#include "controls/document/exchange/cut_records.h"

namespace document {

struct CopiedText {
  std::string plain;      // UTF-8
  std::string formatted;  // empty without an infobase
  CutRecords cutRecords;
};

// The selection, which must not be empty.
CopiedText Copy(Editor& editor);

// In the place of the selection. Damaged data is refused before anything changes.
void PasteFormatted(Editor& editor, std::string_view data);
// Throws when characters had to be left out. The selection stays when nothing would take its place.
void PastePlain(Editor& editor, std::string_view utf8);

}  // namespace document
