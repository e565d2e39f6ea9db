// Removes overrides when the user chooses another level or paragraph style. Overrides are styles and formats
// that the text itself specifies. They take precedence over the formats of the level or paragraph style.
// Overrides that apply to the whole text are removed, so that the new level or style takes effect. Overrides
// that apply only to parts of the text, such as a word in italics, are kept. So are fonts for Greek text,
// symbols and the like.
#pragma once

#include "controls/document/text/formatted_record_text.h"

namespace document {

// Prepares a paragraph for a new paragraph style. Removes the character style and the character formats that
// are the same in the whole text, even if the end mark of the paragraph has different ones.
ParagraphPtr RemoveUniformOverrides(const ParagraphPtr& paragraph);
// Prepares a record for a new level. Removes the character style and the character formats that are the same
// in the whole text, even if the end mark of the record has different ones. Also removes the paragraph style
// and the paragraph formats that are the same in all paragraphs.
Record RemoveUniformOverrides(const Record& record);

// Returns whether the format sets a font whose character set isn't Windows-1252. If this font were removed or
// replaced, Greek text, for example, would be displayed with other letters.
constexpr bool HasForeignCharacterSet(const tagTAVCHARA& format) {
  constexpr uint8_t kAnsiSet = 1;
  return (format.mask & TAVCHAR_FONT) && format.charSet > kAnsiSet;
}

// Applies `change` to the attributes of each run, and returns the changed paragraph. If nothing has changed,
// returns the original pointer.
ParagraphPtr ChangeCharAttributes(const ParagraphPtr& paragraph,
                                  const std::function<void(CharAttributes&)>& change);
// Like `ChangeCharAttributes`, but for the attributes of the paragraph itself.
ParagraphPtr ChangeParaAttributes(const ParagraphPtr& paragraph,
                                  const std::function<void(ParaAttributes&)>& change);

}  // namespace document
