// Converts text between Unicode and the character sets of document text. In document text, each character is
// a byte, and its meaning depends on the font.
#pragma once

#include <string>

#include "controls/document/view/document_view_model.h"
#include "platform/desk/font_character_set.h"

namespace document {

// Returns the byte for the character, or nothing for control characters and for characters that the set
// doesn't contain.
std::optional<char> EncodeCharacter(char32_t code, const desk::FontCharacterSet& characterSet);

struct EncodedText {
  std::string text;
  size_t missingCount = 0;  // number of characters that were left out
  bool hasAccents = true;   // no letter lost its accent
};
// Replaces each line ending (CR, LF or both) with kLineBreak. A character that is missing in the set is
// replaced with the most similar one, or left out if there is none.
EncodedText EncodeUtf8(std::string_view utf8, const desk::FontCharacterSet& characterSet);

struct TextWithFont {
  EncodedText encoded;
  std::optional<tagTAVCHARA> newFormat;  // to be set before inserting the text; nothing if the font can stay
};
// Encodes text for the font at the caret. If the font lacks some of the characters, its character set is
// replaced with Windows-1252 or with one that the paragraph already uses, if that contains more of them.
// Otherwise, users couldn't type umlauts after a Greek quotation, for example.
TextWithFont EncodeForCaret(DocumentViewModel& view, std::string_view utf8);

// Prepares bytes for typing by converting nonbreaking spaces to kHardSpace.
std::string MarkHardSpaces(DocumentViewModel& view, std::string text);

// Appends the selected part of a record as UTF-8, without hidden text. Each row of a table becomes a line. If
// the table is selected together with other text, each cell is followed by a tab. If only cells are selected,
// there are tabs only between them. Merged cells are followed by further empty cells. If the table has only
// one column, its text keeps all lines.
void AppendPlainText(Typesetter& typesetter, const Record& record, const SelectedPart& part,
                     std::string& out);

}  // namespace document
