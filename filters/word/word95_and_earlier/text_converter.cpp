/*
 * Supplies the steps of text conversion that depend on the Word version: marks, fields, headers
 * and tables. Marks that can end a paragraph lead to Break, which chooses between ending the
 * paragraph and ending the whole record. The counter nextHeader_ runs on across sections, so
 * EnterSection relies on being called once per section, in document order.
 */
#include "filters/word/word95_and_earlier/text_converter.h"

#include "common/exception.h"
#include "filters/word/word95_and_earlier/table_converter.h"

namespace word::early {

std::unique_ptr<TextConverterBase> TextConverter27::MakeStory(Range range, StoryContext context) const {
  return std::make_unique<TextConverter27>(import_, range, std::move(context));
}

std::unique_ptr<TableConverterBase> TextConverter27::BeginTable(Row first) {
  return std::make_unique<TableConverter27>(document_, std::move(first), range_.end);
}

void TextConverter27::EnterSection(size_t index) {
  const Section section = GetDocument().ReadSection(index);
  import_.numbers.SetSectionOutline(section.outline);
  // Only headers whose bit is set have a story. For the bits 000101, kinds 0 and 2 take the next
  // two stories, and the following section continues after them.
  for (size_t kind = 0; kind < std::size(kIsFooter); ++kind)
    if (section.headers >> kind & 1) SendHeader(nextHeader_++, kIsFooter[kind], FLTDEF_DEFAULT);
}

bool TextConverter27::ProcessVersionSpecificMark(char16_t mark) {
  const bool isSpecial = run_.run.isSpecial;
  switch (mark) {
    case kParagraphMark:
      Break();
      return true;
    case kLineFeed:
      // Outside special runs, a line feed ends a paragraph in Word 2.0 and is dropped in later
      // versions.
      if (!isSpecial && GetDocument().IsWord2()) Break();
      return !isSpecial;
    case kColumnBreak:
      if (isSpecial) return false;
      [[fallthrough]];
    case kPageBreak:
      // A page break just before a new section ends the paragraph. Elsewhere, a page or column
      // break becomes a space, so that the words around it stay apart.
      if (mark == kPageBreak && StartsSection(position_ + 1)) {
        Break();
      } else if (hasText_) {
        out_.Write(' ');
      }
      return true;
    case '*' ... '/':
      Write({&mark, 1});
      return true;
    default:
      return false;
  }
}

void TextConverter27::Break() {
  if (GetDocument().IsWord2() && position_ + 1 < range_.end) {
    // Word 2.0 writes a line feed or a cell mark after each paragraph mark. If a cell mark follows, it ends
    // the paragraph, so ignore the paragraph mark. A line feed is skipped.
    if (text_[position_ + 1] == kCellMark) return;
    // Step only from another mark onto its line feed. Two line feeds in a row are two breaks.
    if (text_[position_] != kLineFeed && text_[position_ + 1] == kLineFeed) ++position_;
  }
  if (context_.isInNote || KeepsNextParagraph()) return EndParagraph();
  if (context_.depth > 0 && position_ + 1 == range_.end) return CloseParagraph();
  if (PeekCharacter(1) == kPageBreak) {
    // The page break after the paragraph mark is hidden here, so that it isn't converted again as
    // a space.
    HideTextBefore(position_ + 2);
    if (EndsPage(position_ + 1)) out_.Send(TF_PAGE_BREAK);
  } else if (text_[position_] == kPageBreak && EndsPage(position_)) {
    out_.Send(TF_PAGE_BREAK);
  }
  EndRecord();
}

FieldAction TextConverter27::GetFieldAction(uint8_t type) const {
  enum : uint8_t { kReferencedDocument = 11, kDde = 45, kDdeAuto = 46, kLastKnown = 84 };
  if (type == kReferencedDocument || type > kLastKnown) return FieldAction::kUnsupported;
  return type == kDde || type == kDdeAuto ? FieldAction::kDrop : GetCommonFieldAction(type);
}

void TextConverter27::FailUnclosedField(std::optional<uint8_t>) const {
  throw common::DamagedBytes();
}

}  // namespace word::early
