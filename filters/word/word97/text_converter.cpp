#include "filters/word/word97/text_converter.h"

#include <algorithm>

#include "filters/word/word.enu.h"
#include "filters/word/word97/table_converter.h"

namespace word::modern {

std::unique_ptr<TextConverterBase> TextConverter97::MakeStory(Range range, StoryContext context) const {
  return std::make_unique<TextConverter97>(import_, lists_, range, std::move(context));
}

std::unique_ptr<TableConverterBase> TextConverter97::BeginTable(Row first) {
  return std::make_unique<TableConverter97>(document_, std::move(first), range_.end);
}

// In the table of headers, the first stories contain the separators between text and notes. They are followed
// by six stories for each section. In each section, the headers of odd pages come first. A document can still
// contain old headers for even pages and for the first page, which Word no longer shows, so these are left
// out. An infobase has only one header. It is the first one with text, because a title page often has a
// section of its own, whose header contains only a logo.
void TextConverter97::SendHeaders() {
  constexpr size_t kOrder[] = {1, 0, 4}, kFooterOrder[] = {3, 2, 5}, kStories = std::size(kIsFooter);
  const auto hasText = [&](size_t index) { return GetHeaderContent(index) == HeaderContent::kText; };
  const auto isFilled = [&](size_t index) {
    return index + 1 < document_.headers.Count() && GetHeaderContent(index) != HeaderContent::kNothing;
  };
  const auto isShown = [&](size_t section, size_t story) {
    if (story == 1 || story == 3) return true;
    if (story < 4) return GetDocument().hasEvenPages;
    return section < document_.sections.Count() && GetDocument().HasTitlePage(section);
  };
  for (const bool isFooter : {false, true}) {
    std::vector<size_t> found;  // the header of each section that has one
    for (size_t section = 0; (section + 1) * kStories < document_.headers.Count(); ++section) {
      for (const size_t story : isFooter ? kFooterOrder : kOrder) {
        const size_t index = (section + 1) * kStories + story;
        if (!isShown(section, story) || !isFilled(index)) continue;
        found.push_back(index);
        break;
      }
    }
    std::ranges::stable_partition(found, hasText);
    for (const size_t index : found)
      if (SendHeader(index, isFooter, FLTDEF_KEEP)) break;
  }
}

bool TextConverter97::ProcessVersionSpecificMark(char16_t mark) {
  const bool isSpecial = run_.run.isSpecial;
  switch (mark) {
    case kPageBreak:
      if (EndsPage(position_)) SendPageBreak();
      hasCountedField_ = false;
      [[fallthrough]];
    case kParagraphMark:
      Break();
      return true;
    case kColumnBreak:
      if (!isSpecial) Break();
      return !isSpecial;
    case 15:  // 15 and 16 are dates, like the characters from 22 on, but only in special runs
    case 16:
      return !isSpecial;
    case kFieldBegin:
      return !isSpecial && document_.hasFormats;
    case 17:
    case 18:
    case '*' ... '/':
      out_.LogOnce(msg::kUnsupportedCharacter, mark);
      return true;
    default:
      return false;
  }
}

void TextConverter97::SendAnchoredObjects(uint32_t position) {
  const ParsedDocument97::AnchoredShapes anchored = GetDocument().GetShapesAt(position);
  const auto& [shapes, width, height] = anchored;
  const auto isEmpty = [&](const Shape& shape) {
    return !shape.picture && shape.lettering.empty() && GetDocument().GetText(shape).IsEmpty();
  };
  // A drawing directly after a field's separator is inline with the text, like a picture.
  const bool isInline = position > 0 && text_[position - 1] == kFieldSeparator;
  if (isInline && import_.options.pictures && std::ranges::all_of(shapes, isEmpty))
    out_.Log(msg::kUnsupportedPicture);
  for (const Shape& shape : shapes) {
    const std::optional<StoredPicture> stored = GetDocument().GetShapePicture(shape);
    // A floating formula or logo is stored twice: in the text box of the shape, and as the picture of the
    // shape. In documents from LibreOffice, only the second one can be read.
    const size_t placedBefore = import_.objects.GetPlacedCount();
    if (!stored || !document_.isFromLibreOffice) SendInOwnParagraphs(GetDocument().GetText(shape));
    if (import_.objects.GetPlacedCount() > placedBefore) continue;
    if (context_.isInHeader && !anchored.IsLogo(shape)) continue;
    if (!shape.lettering.empty()) RunInOwnParagraphs([&] { Write(shape.lettering); });
    if (!stored || !import_.options.pictures) continue;
    if (const std::optional<EmbeddedObjectImporter::Picture> picture = import_.objects.ReadPicture(*stored)) {
      RunInOwnParagraphs([&] {
        import_.objects.PlaceAnchoredPicture(*picture, static_cast<int32_t>(width * shape.width),
                                             static_cast<int32_t>(height * shape.height));
      });
    }
  }
}

bool TextConverter97::EndNestedCell() {
  const Pap& pap = paragraph_.pap;
  if (pap.isNestedRowEnd) {
    EndParagraph();
  } else if (pap.isNestedCellEnd && !document_.GetParagraphAt(position_ + 1).pap.isNestedRowEnd) {
    if (hasText_) {
      out_.Send(TF_TAB);
    } else {
      CloseParagraph();
      ++tabs_;
    }
  }
  return pap.isNestedRowEnd || pap.isNestedCellEnd;
}

// Ends the last row of a table. No code is necessary to end a paragraph here, because the text after a table
// always begins a new one.
void TextConverter97::EndLastRow() {
  tableEnd_ = position_ + 1;
  if (!StartsNewRecord()) return out_.CountParagraph();
  Break();
}

bool TextConverter97::StartsNewRecord() const {
  return !context_.isInNote && (!KeepsNextParagraph() || IsPageBreakNext());
}

uint32_t TextConverter97::FindNextParagraph() const {
  uint32_t begin = position_ + 1;
  while (begin < range_.end && begin >= paragraph_.end) {
    const Paragraph next = document_.GetParagraphAt(begin);
    const auto isDeleted = [&](uint32_t position) {
      return !import_.options.revisions && document_.GetCharactersAt(position, next).run.isDeleted;
    };
    if (!HasOnlyDeletedText(begin, next) && !(isDeleted(begin) && isDeleted(next.end - 1))) break;
    begin = next.end;
  }
  return begin;
}

bool TextConverter97::IsPageBreakNext() const {
  const bool endsPage = text_[position_] == kPageBreak && EndsPage(position_);
  if (context_.depth > 0 || IsInTable() || endsPage || position_ + 1 != paragraph_.end) return false;
  const uint32_t next = FindNextParagraph();
  return next < range_.end && document_.GetParagraphAt(next).pap.startsPage;
}

void TextConverter97::SendPageBreak() {
  CloseParagraph();
  tableEnd_.reset();  // a blank line would move to the top of the next page
  out_.Send(TF_PAGE_BREAK);
}

void TextConverter97::Break() {
  if (EndNestedCell()) return;
  if (!StartsNewRecord()) return EndParagraph();
  const char16_t next = PeekCharacter(1);
  const bool isBreakNext = next == kPageBreak && EndsPage(position_ + 1);
  // A record can have only one page break. So if an empty page follows, it becomes a record of its own.
  const bool isEmptyPageNext = isBreakNext && text_[position_] == kPageBreak && EndsPage(position_);
  if ((next == kPageBreak || next == kColumnBreak) && !isEmptyPageNext) HideTextBefore(position_ + 2);
  if ((isBreakNext && !isEmptyPageNext) || IsPageBreakNext()) SendPageBreak();
  if (FindNextParagraph() < range_.end) {
    // An empty paragraph between a table and the end of its record isn't displayed. So a blank line needs a
    // character, unless Word hides the line.
    if (position_ == tableEnd_ && !hasText_ && !run_.Is(Chp::kHidden)) Write(u" ");
    return EndRecord();
  }
  CloseParagraph();
}

void TextConverter97::WriteNumber() {
  constexpr uint16_t kOldStyleList = 2047;
  for (; tabs_; --tabs_) out_.Send(TF_TAB);
  const Pap& pap = paragraph_.pap;
  if (pap.ilfo == 0) return WriteEarlyNumber(0);
  if (pap.ilfo == kOldStyleList) {
    if (pap.ilvl == LegacyParagraphNumbering::kBulleted)
      WriteEarlyNumber(LegacyParagraphNumbering::kNumbered);
  } else if (const std::optional<ListNumbering::Number> number = lists_.Count(pap.ilfo, pap.ilvl)) {
    WriteListNumber(*number);
  } else {
    out_.LogOnce(msg::kDamagedNumbering, pap.ilfo);
  }
}

void TextConverter97::WriteListNumber(const ListNumbering::Number& number) {
  const ListNumbering::Level& level = *number.level;
  if (!level.paragraph.empty()) {
    Paragraph own;
    GetDocument().ApplyToParagraph(level.paragraph, &own, nullptr);
    const Pap& style = paragraph_.style->pap;
    Pap& pap = paragraph_.pap;
    // If the paragraph's list doesn't come from its style, the indents of the list take precedence over those
    // of the style.
    const bool isOwnList = pap.ilfo != style.ilfo || pap.ilvl != style.ilvl;
    constexpr uint32_t kListIndents = Pap::kLeftIndent | Pap::kFirstIndent;
    const uint32_t styled =
        (style.mask & ~kListIndents) | (isOwnList ? 0 : style.indentsOverList & kListIndents);
    pap.Merge(own.pap, own.pap.mask & ~(pap.mask | styled));
    SendParagraphFormat();
  }
  if (number.text.empty()) {
    // Without a number, the text begins where it would begin after the tab.
    if (level.follower != ListNumbering::kTabFollows || paragraph_.pap.dxaLeft1 >= 0) return;
    paragraph_.pap.Set(Pap::kFirstIndent, &Pap::dxaLeft1, 0);
    return SendParagraphFormat();
  }
  Chp chp = run_;
  document_.ApplyToCharacters(level.characters, &chp);
  WriteNumberText(number.text, chp);
  if (level.follower == ListNumbering::kTabFollows) {
    out_.Send(TF_TAB);
  } else if (level.follower == ListNumbering::kBlankFollows) {
    out_.Write(' ');
  } else if (level.follower != ListNumbering::kNothingFollows) {
    out_.LogOnce(msg::kDamagedNumbering, paragraph_.pap.ilfo);
  }
}

// Determines the type of a field from its keyword. This is necessary for index entries and similar fields,
// because Word doesn't include them in its tables of fields.
uint8_t TextConverter97::GuessFieldType(const Field& field) {
  constexpr std::pair<std::string_view, uint8_t> kKeywords[] = {
      {"", 0},       {"XE", 4},  {"EX", 4},  {"E", 4},        {"TC", 9},     {"TE", 9},
      {"INHALT", 9}, {"RD", 11}, {"TA", 74}, {"PRIVATE", 77}, {"PRIVE", 77}, {"PRIVATESPA", 77}};
  constexpr size_t kMaxKeyword = 80;
  const std::string keyword = ReadInstruction(field).keyword.substr(0, kMaxKeyword);
  for (const auto& [known, type] : kKeywords)
    if (keyword == known) return type;
  out_.Log(msg::kUnknownField, {keyword});
  return 0;
}

FieldAction TextConverter97::GetFieldAction(uint8_t type) const {
  enum : uint8_t {
    kUnknown = 1,
    kSet = 6,
    kReferencedDocument = 11,
    kLink = 56,
    kSymbolField = 57,
    kNoteReference = 72,
    kHyperlink = 88
  };
  switch (type) {
    // LibreOffice uses this type for the fields of add-ins, such as the citations of reference managers.
    case kUnknown:
      return document_.isFromLibreOffice ? FieldAction::kShowResult : GetCommonFieldAction(type);
    case kSet:
    case kReferencedDocument:
      return FieldAction::kDrop;
    case kLink:
      return FieldAction::kEmbed;
    case kSymbolField:
      return FieldAction::kSymbolAndResult;
    case kNoteReference:
      return FieldAction::kReference;
    case kHyperlink:
      return FieldAction::kHyperlink;
    case 86:
    case 87:
      return FieldAction::kUnsupported;
    default:
      return GetCommonFieldAction(type);
  }
}

void TextConverter97::FailUnclosedField(std::optional<uint8_t> type) const {
  out_.Fail(TFERR_GENERAL, type ? msg::kDamagedField : msg::kDamagedFieldNumber, {0});
}

}  // namespace word::modern
