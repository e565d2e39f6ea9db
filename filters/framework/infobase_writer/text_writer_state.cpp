#include "filters/framework/infobase_writer/text_writer_state.h"

#include "filters/kit/character_and_paragraph_formats.h"

namespace framework::infobase {
namespace {

// Returns the mask bits of all attributes that have a value other than zero.
uint32_t FindSetMembers(const tagTAVCHARA& format) {
  const bool set[] = {
      format.bold != 0,      format.italic != 0,    format.underline != 0,
      format.strikeout != 0, format.hidden != 0,    format.attribute6 != 0,
      format.outline != 0,   format.shadow != 0,    format.fontName[0] || format.fontFamily || format.charSet,
      format.fontSize != 0,  format.textColor != 0, format.backColor != 0,
      format.offset != 0};
  uint32_t mask = 0;
  for (size_t bit = 0; bit < std::size(set); ++bit) mask |= uint32_t{set[bit]} << bit;
  return mask;
}

}  // namespace

bool TextWriterState::ExcludesCodeClass(uint32_t codeClass) const {
  switch (kind) {
    case Kind::kPageLayout:
      return codeClass & TFEXCLUDE_HEADER;
    case Kind::kInformation:
      return codeClass & TFEXCLUDE_INFORMATION;
    case Kind::kRecords:
      return codeClass & TFEXCLUDE_TOP;
    default:
      return codeClass & TFEXCLUDE_POPUP;
  }
}

void TextWriterState::ChangeAttributes(const tagTAVCHARA& changes) {
  flt::FltMergeCharAttr(&attributes, &changes);
  attributes.mask &= ~(FindSetMembers(changes) & ~changes.mask);
  sink->WriteToken(TXR_CHARFORMAT, ToInteger(&attributes));
}

void TextWriterState::EndHighlighter() {
  if (highlighter) sink->WriteToken(TXR_HIGHLIGHTER, 0, ToInteger(&*highlighter));
  highlighter.reset();
}

void TextWriterState::EndLink() {
  if (std::exchange(hasLink, false)) sink->WriteToken(TXR_LINK);
}

void TextWriterState::EndCharStyle() {
  if (std::exchange(hasCharStyle, false)) sink->WriteToken(TXR_CHAR_STYLE);
}

void TextWriterState::EndSpans() {
  EndHighlighter();
  EndLink();
  EndCharStyle();
}

}  // namespace framework::infobase
