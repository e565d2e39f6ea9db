// Clipboard format for copying formatted text from one document window to another:
//
//   ID of the infobase from which the text was copied (16 bytes)
//   length of the tokens (32 bits), and the tokens (formatted_text_serialization.h)
//   definitions to which the tokens refer (style_and_field_serialization.h)
#pragma once

#include <string>

#include "controls/document/clipboard/cut_text.h"
#include "controls/document/editor/text_insertion_and_deletion.h"

namespace document {

struct CopiedText {
  std::string plain;      // UTF-8
  std::string formatted;  // empty if the window has no infobase
};

// Copies the selection, which must not be empty.
CopiedText Copy(Editor& editor);

// Replaces the selection with formatted text. Rejects damaged data before changing anything. Set
// `isFromOpenInfobase` to true only if the text was copied from this infobase since it was opened. `cut` is
// null if the text was copied.
void PasteFormattedText(Editor& editor, std::string_view data, bool isFromOpenInfobase, const Cut* cut);
// Replaces the selection with plain text. If the font's character set doesn't contain some of the characters,
// or their accents, throws after inserting the rest. If no text can be inserted, throws and keeps the
// selection.
void PastePlainText(Editor& editor, std::string_view utf8);

}  // namespace document
