// Between Unicode and the bytes of a run, which mean what its character set says.
#pragma once

#include <string>

#include "controls/document/view/view.h"
#include "platform/desk/character_set.h"

namespace document {

// Of what is typed next.
const desk::CharacterSet& GetTypingCharacterSet(View& view);
// Nothing when the set lacks it, and for what is no text.
std::optional<char> EncodeCharacter(char32_t code, const desk::CharacterSet& characterSet);

struct EncodedText {
  std::string text;
  bool isComplete = true;
};
// Every end of a line becomes a line break. A character that the set lacks gets its nearest form, if it has
// one.
EncodedText EncodeUtf8(std::string_view utf8, const desk::CharacterSet& characterSet);

// Whether byte 160 is a blank that does not break.
bool HasHardSpace(const CharLook& look);
// Bytes that are to be typed, with kHardSpace for each that is one there.
std::string MarkHardSpaces(View& view, std::string text);

// Appends the selected part as UTF-8, without what is hidden. A table that is whole has a tab behind each
// cell, and its rows as lines.
void AppendPlainText(Typesetter& typesetter, const Record& record, const SelectedPart& part,
                     std::string& out);

}  // namespace document
