// The part of `TextConverterBase` that converts paragraphs, runs and notes. Characters and marks are in
// text_character_conversion.cpp, fields in field_conversion.cpp.
#include "filters/word/conversion/text_converter_base.h"

#include <algorithm>
#include <utility>

#include "filters/kit/style_and_object_name_generator.h"

namespace word {
namespace {

constexpr uint32_t kDeepestStory = 8;

template <typename Item>
size_t IndexFrom(const std::vector<Item>& items, uint32_t position, uint32_t Item::*member) {
  return std::ranges::lower_bound(items, position, {}, member) - items.begin();
}

}  // namespace

TextConverterBase::TextConverterBase(Import& import, Range range, StoryContext context)
    : import_(import),
      document_(import.document),
      text_(document_.text),
      out_(import.out),
      range_(range),
      context_(std::move(context)),
      position_(range.begin),
      nextBookmark_(IndexFrom(document_.bookmarks, range.begin, &Bookmark::position)),
      nextNote_(IndexFrom(document_.notes, range.begin, &Note::reference)),
      isRecordEmpty_(context_.depth == 0),
      noteMark_(context_.noteMark) {}

void TextConverterBase::SendStoryToWriter() {
  RunAndClose([&] { SendContent(); }, [&] { FinishStory(); });
}

void TextConverterBase::SendContent() {
  for (; position_ < range_.end; ++position_) {
    Load();
    const char16_t character = text_[position_];
    if (!IsTextVisible()) {
      if (character == kCellMark) ProcessCellMark();
      continue;
    }
    // A page break or text box at the start of a paragraph must be sent before the paragraph's level and
    // number.
    if (character != kPageBreak && character != kDrawing) {
      if (!isParagraphOpen_) OpenParagraph();
      if (!std::exchange(isNumbered_, true)) WriteNumber();
      if (!isRunShown_) SendRunFormat();
      SendBookmarks(position_);
      SendNotes();
      if (!dropCap_.empty()) Write(std::exchange(dropCap_, {}));
    }
    if (character >= '0' || (character >= ' ' && !run_.run.isSpecial)) {
      WritePlainText();
    } else if (!ProcessVersionSpecificMark(character)) {
      ProcessVersionIndependentMark(character);
    }
  }
  if (!range_.IsEmpty()) SendBookmarks(range_.end - 1);
  if (!anchors_.empty()) CloseParagraph();
}

void TextConverterBase::FinishStory() {
  CloseSpans();
  if (table_) table_->Close();
  out_.Flush();
}

// Updates everything that depends on the current position: the section, link, paragraph, table and run.
void TextConverterBase::Load() {
  const PositionTable& sections = document_.sections;
  while (context_.depth == 0 && nextSection_ < sections.Count() &&
         sections.GetPosition(nextSection_) <= position_)
    EnterSection(nextSection_++);
  if (linkEnd_ && position_ >= *linkEnd_) EndLink();
  if (position_ >= paragraph_.end) {
    paragraph_ = document_.GetParagraphAt(position_);
    paragraphBegin_ = position_;
    runEnd_ = 0;
    isNumbered_ = isParagraphOpen_;  // if the previous paragraph mark was deleted, the paragraph continues
    hasCountedField_ = false;
    // The end of a deleted paragraph is deleted, too. However, if the deletion began at the end of the
    // previous paragraph, that mark was deleted instead.
    if (HasOnlyDeletedText(position_, paragraph_))
      HideTextBefore(isParagraphOpen_ ? paragraph_.end - 1 : paragraph_.end);
    if (paragraph_.pap.isInTable && !table_ && !context_.isInTable && position_ >= looseEnd_) TryBeginTable();
    if (paragraph_.pap.isDropCap) DeferDropCap();
  }
  if (position_ >= runEnd_) {
    run_ = document_.GetCharactersAt(position_, paragraph_, &runEnd_);
    runEnd_ = std::min(runEnd_, paragraph_.end);
    isRunShown_ = false;
  }
}

void TextConverterBase::TryBeginTable() {
  Row first = ReadRow(document_, {position_, range_.end});
  if (!first.isComplete) {
    looseEnd_ = first.end;
    return;
  }
  // The paragraph mark before the table may be hidden or deleted, so the previous paragraph may still be
  // open.
  if (hasText_)
    EndParagraph();
  else
    CloseParagraph();
  isRecordEmpty_ = false;
  table_ = BeginTable(std::move(first));
}

// Keeps a large first letter (drop cap) for the start of the next paragraph. Word stores the letter as a
// separate paragraph, which would split the first word.
void TextConverterBase::DeferDropCap() {
  const uint32_t mark = paragraph_.end - 1;
  if (paragraph_.end >= range_.end || text_[mark] != kParagraphMark) return;
  std::u16string letters;
  for (uint32_t position = position_; position < mark; ++position) letters += text_[position];
  const Chp format = document_.GetCharactersAt(position_, paragraph_);
  if (position_ < hiddenEnd_ || format.run.isSpecial || format.run.isDeleted ||
      std::ranges::any_of(letters, [](char16_t letter) { return letter <= ' '; }))
    return;
  dropCap_ += letters;
  HideTextBefore(paragraph_.end);
}

bool TextConverterBase::IsTextVisible() const {
  return position_ >= hiddenEnd_ && (import_.options.revisions || !run_.run.isDeleted) &&
         !paragraph_.pap.isRowEnd && !(table_ && table_->IsInMergedCell());
}

// This is necessary only for documents from LibreOffice. It marks deleted text, but neither the end of the
// paragraph nor fields. It only marks the results of links and of unknown fields, because these results are
// ordinary text.
bool TextConverterBase::HasOnlyDeletedText(uint32_t begin, const Paragraph& paragraph) const {
  if (!document_.isFromLibreOffice || import_.options.revisions) return false;
  enum : uint8_t { kUnknown = 1, kHyperlink = 88 };
  bool hasText = false;
  for (uint32_t position = begin; position + 1 < paragraph.end;) {
    const char16_t character = text_[position];
    if (character == kFieldBegin) {
      const Field field = document_.GetFieldAt(position);
      const std::optional<uint8_t> type = document_.GetFieldTypeAt(position);
      const bool hasTextResult = type == kUnknown || type == kHyperlink;
      position = std::max(position, hasTextResult ? field.separator : field.end);
    } else if (character != kFieldSeparator && character != kFieldEnd) {
      uint32_t end;
      if (!document_.GetCharactersAt(position, paragraph, &end).run.isDeleted) return false;
      hasText = true;
      position = end;
      continue;
    }
    ++position;
  }
  return hasText;
}

char16_t TextConverterBase::PeekCharacter(uint32_t distance) const {
  const uint32_t position = position_ + distance;
  if (position >= range_.end) return 0;
  const char16_t character = text_[position];
  const bool isDeletedMark = character < ' ' && !import_.options.revisions &&
                             document_.GetCharactersAt(position, paragraph_).run.isDeleted;
  return isDeletedMark ? 0 : character;
}

// ---- Paragraphs

void TextConverterBase::OpenParagraph() {
  const Style& style = *paragraph_.style;
  // An empty heading doesn't get a level, because it would be a blank line in the table of contents. Such an
  // empty heading also remains if a heading ends with a page break.
  const bool isBlank = text_[position_] == kParagraphMark;
  const Style* const level =
      import_.options.headingsAreLevels ? document_.FindHeadingStyle(paragraph_.heading) : nullptr;
  const bool hasLevel = level && isRecordEmpty_ && !isBlank && Apply(TF_APPLY_LEVEL, level->name);
  if (import_.options.headingsAreLevels && document_.IsHeadingStyle(style)) {
    isStyleDirect_ = !hasLevel || level != &style;
  } else {
    isStyleDirect_ = paragraph_.istd && !Apply(TF_PARA_STYLE, style.name);
  }
  hasOtherLevel_ = hasLevel && level != &style;
  isParagraphOpen_ = true;
  isRecordEmpty_ = isRunShown_ = false;
  setFormats_ = 0;
  SendParagraphFormat();
}

bool TextConverterBase::Apply(TFCODE code, const std::string& name) {
  constexpr int32_t kNoSuchName = 5;  // the infobase manager's error code for an undefined name
  if (name.empty() || import_.unknownNames.contains({code, name})) return false;
  const int32_t answer = out_.Send(code, name.c_str());
  if (answer == kNoSuchName || answer == TFERR_NOT_DEFINED) import_.unknownNames.emplace(code, name);
  return answer == 0;
}

bool TextConverterBase::IsNeighbor(uint32_t position) const {
  return position >= range_.begin && position < range_.end &&
         text_[std::min(position, paragraph_.end - 1)] == kParagraphMark;
}

bool TextConverterBase::IsNeighborWithSameStyle(uint32_t position) const {
  return IsNeighbor(position) && document_.GetParagraphAt(position).istd == paragraph_.istd;
}

bool TextConverterBase::SharesBox(uint32_t position) const {
  const auto isLine = [](const Border& border) { return border.kind == Border::kLine; };
  if (std::ranges::none_of(paragraph_.pap.borders, isLine) || !IsNeighbor(position)) return false;
  Pap own = document_.GetParagraphAt(paragraphBegin_).pap, other = document_.GetParagraphAt(position).pap;
  own.mask = other.mask = Pap::kBox | Pap::kIndents;
  return own.isInTable == other.isInTable && own.ilfo == other.ilfo && own.ilvl == other.ilvl &&
         flt::FltShareBorderBox(ConvertPap(std::move(own), document_.generation),
                                ConvertPap(std::move(other), document_.generation));
}

void TextConverterBase::SendParagraphFormat() {
  Pap pap = paragraph_.pap;
  if (isStyleDirect_) pap.mask |= paragraph_.style->pap.mask;
  // Word puts the page number into a frame of its own, whose position becomes the alignment of the text.
  if (context_.isInHeader && pap.frameAlignment && !pap.jc)
    pap.Set(Pap::kAlignment, &Pap::jc, pap.frameAlignment);
  const bool sharesBoxAbove = SharesBox(paragraphBegin_ - 1), sharesBoxBelow = SharesBox(paragraph_.end);
  if (sharesBoxAbove || sharesBoxBelow) pap.mask |= Pap::kBox;
  const tagTAVBORDER between = ConvertBorder(pap.borderBetween);
  const bool joins = pap.omitsSpaceWithinStyle;
  const bool hasSpaceAbove = pap.dyaBefore, hasSpaceBelow = pap.dyaAfter;
  flt::CFltPara format = ConvertPap(std::move(pap), document_.generation);
  if (joins)
    format.removeSpacing(hasSpaceAbove && IsNeighborWithSameStyle(paragraphBegin_ - 1),
                         hasSpaceBelow && IsNeighborWithSameStyle(paragraph_.end));
  format.joinBorders(sharesBoxAbove, sharesBoxBelow, between);
  // LibreOffice writes the alignment of every paragraph, even if the style has the same one. Formats that
  // have already been sent for this paragraph must be sent again, because they can only be replaced. Under
  // the level of another style, all formats are sent, because they may undo formats of this level.
  const uint32_t replaced = format.mask & setFormats_;
  if (!isStyleDirect_ && !hasOtherLevel_ && !import_.options.noStyleDefinitions)
    format.RemoveInherited(ConvertPap(paragraph_.style->pap, document_.generation));
  format.mask |= replaced;
  setFormats_ |= format.mask;
  out_.Send(TF_PARAFORMAT, &format);
}

void TextConverterBase::WriteEarlyNumber(uint8_t level) {
  if (!level) return import_.numbers.EndList();
  const std::optional<LegacyParagraphNumbering::Number> number =
      import_.numbers.Count(paragraph_, level, run_);
  if (!number) return;
  WriteNumberText(number->text, number->chp);
  if (!number->tab) return;
  SendCharacterFormat(run_);
  out_.Send(TF_TAB);
  paragraph_.pap.AddTab({*number->tab});
  SendParagraphFormat();
}

bool TextConverterBase::KeepsNextParagraph() const {
  return import_.options.noEmptyRecords && !paragraph_.heading && PeekCharacter(1) == kParagraphMark;
}

void TextConverterBase::CloseParagraph() {
  CloseSpans();
  if (!anchors_.empty()) SendObjectsAnchoredInParagraph();
  isParagraphOpen_ = hasText_ = false;
}

void TextConverterBase::EndParagraph() {
  CloseParagraph();
  out_.Send(TF_END_PARA);
  out_.CountParagraph();
  SendStatus();
}

void TextConverterBase::EndRecord() {
  CloseParagraph();
  out_.Send(TF_RECORD_NEW);
  isRecordEmpty_ = context_.depth == 0 && !table_;
  out_.CountParagraph();
  SendStatus();
}

void TextConverterBase::SendStatus() {
  if (context_.depth) return out_.SendStatus();
  out_.SendStatus(kPercentBeforeText +
                  static_cast<uint32_t>(uint64_t{100 - kPercentBeforeText} * position_ / range_.end));
}

void TextConverterBase::ProcessCellMark() {
  if (!paragraph_.pap.isInTable && document_.hasFormats) return;
  if (!table_) {
    if (!IsTextVisible()) return;
    const bool isLoose = paragraph_.pap.isInTable && !context_.isInTable;
    if (!isLoose || !ProcessVersionSpecificMark(kParagraphMark)) EndParagraph();
    return;
  }
  if (position_ + 1 != paragraph_.end) return;  // Ignores cell marks inside a paragraph, as `ReadRow` does.
  CloseParagraph();
  if (!paragraph_.pap.isRowEnd) {
    table_->EndCell();
  } else if (!table_->EndRow()) {
    std::exchange(table_, nullptr)->Close();
    return EndLastRow();
  }
  SendStatus();
}

// ---- Runs

void TextConverterBase::SendRunFormat() {
  isRunShown_ = true;
  SendCharacterStyle(document_.FindCharacterStyle(run_.run.istd));
  SendCharacterFormat(run_);
  if (!import_.options.revisions) return;
  SendRevisionField(kDeletedField, run_.run.isDeleted, &isDeletionOpen_);
  SendRevisionField(kInsertedField, run_.run.isInserted, &isInsertionOpen_);
}

void TextConverterBase::SendCharacterStyle(const Style* style) {
  if (style == characterStyle_) return;
  if (characterStyle_ && !isCharacterStyleDirect_)
    out_.Send(TF_END_CHAR_STYLE, characterStyle_->name.c_str());
  characterStyle_ = style;
  isCharacterStyleDirect_ =
      style && (flt::IsListLabelStyle(style->name) || !Apply(TF_CHAR_STYLE, style->name));
}

void TextConverterBase::SendRevisionField(const char* field, bool isMarked, bool* isOpen) {
  if (isMarked && !*isOpen) *isOpen = Apply(TF_FIELD, field);
  if (!isMarked && std::exchange(*isOpen, false)) out_.Send(TF_END_FIELD, field);
}

void TextConverterBase::SendCharacterFormat(const Chp& chp, const Font* font) {
  constexpr int32_t kPoint = 20;
  Chp shown = chp;
  if (isStyleDirect_) shown.mask |= paragraph_.style->chp.mask;
  if (characterStyle_ && isCharacterStyleDirect_) shown.mask |= characterStyle_->chp.mask;
  // White text in a colored text box would be invisible, because only the text of the box is imported.
  constexpr uint32_t kWhite = 0xFFFFFF, kNone = TAVCOLOR_SPECIAL;
  const bool isShaded = shown.highlight != kNone || shown.shading != kNone || paragraph_.pap.shading != kNone;
  if (context_.isInTextBox && shown.color == kWhite && !isShaded && !table_ && !context_.isInTable)
    shown.Set(Chp::kColor, &Chp::color, TAVCOLOR_SPECIAL);
  if (document_.GetForeignCharacterSet(shown)) shown.mask |= Chp::kFont;
  flt::CFltChar format = ConvertChp(shown, document_.fonts, document_.generation);
  if (shown.iss) format.fontSize -= format.fontSize % kPoint;
  if (font) SetFont(*font, &format);
  foreignSet_ = 0;
  out_.Send(TF_CHARFORMAT, &format);
}

// Ends the open link, character style and revision fields. The next run begins the style and the fields again
// if they continue.
void TextConverterBase::CloseSpans() {
  EndLink();
  SendCharacterStyle(nullptr);
  SendRevisionField(kDeletedField, false, &isDeletionOpen_);
  SendRevisionField(kInsertedField, false, &isInsertionOpen_);
  isRunShown_ = false;
}

// Sends the bookmarks up to this position. Bookmarks in hidden text are sent with the next text that is
// shown.
void TextConverterBase::SendBookmarks(uint32_t endPosition) {
  const std::vector<Bookmark>& bookmarks = document_.bookmarks;
  for (; nextBookmark_ < bookmarks.size() && bookmarks[nextBookmark_].position <= endPosition;
       ++nextBookmark_)
    out_.Send(TF_JUMPDEST, bookmarks[nextBookmark_].name.c_str());
}

// ---- Nested stories

std::unique_ptr<TextConverterBase> TextConverterBase::MakeNestedStory(Range range,
                                                                      StoryContext context) const {
  context.depth = context_.depth + 1;
  if (context.depth > kDeepestStory || (!range.IsEmpty() && !import_.sentStories.insert(range.begin).second))
    return nullptr;
  return MakeStory(range, std::move(context));
}

void TextConverterBase::SendNotes() {
  const std::vector<Note>& notes = document_.notes;
  for (; nextNote_ < notes.size() && notes[nextNote_].reference <= position_; ++nextNote_)
    if (notes[nextNote_].reference == position_) SendNote(notes[nextNote_]);
}

// Sends the note as a popup link. The text of the link is usually the run with the reference. However, a
// number that Word generates is a single character, which may share its run with other text. In this case,
// the link contains only this character.
void TextConverterBase::SendNote(const Note& note) {
  const std::unique_ptr<TextConverterBase> story =
      MakeNestedStory(note.text, {.isInNote = true, .noteMark = note.mark});
  if (!story) return;
  EndLink();
  noteMark_ = note.mark;
  const FLTPOPUPLINK popup;
  out_.Send(TF_POPUP_LINK, &popup);
  linkEnd_ = text_[position_] < ' ' ? position_ + 1 : runEnd_;
  RunAndClose(
      [&] {
        story->SendStoryToWriter();
        if (story->isParagraphOpen_) story->SendParagraphFormat();
      },
      [&] { out_.Send(TF_START_LINK_TEXT); });
}

TextConverterBase::HeaderContent TextConverterBase::GetHeaderContent(size_t index) const {
  const Range range = document_.GetStoryRange(kHeaders, document_.headers, index);
  if (document_.HasWords(range)) return HeaderContent::kText;
  return document_.HasText(range) || (import_.options.pictures && document_.HasLogo(range))
             ? HeaderContent::kPicture
             : HeaderContent::kNothing;
}

bool TextConverterBase::SendHeader(size_t index, bool isFooter, uint32_t mode) {
  const Range range = document_.GetStoryRange(kHeaders, document_.headers, index);
  const std::unique_ptr<TextConverterBase> story = GetHeaderContent(index) != HeaderContent::kNothing
                                                       ? MakeNestedStory(range, {.isInHeader = true})
                                                       : nullptr;
  if (!story || out_.Send(isFooter ? TF_FOOTER : TF_HEADER, nullptr, mode) != 0) return false;
  RunAndClose([&] { story->SendStoryToWriter(); },
              [&] { out_.Send(isFooter ? TF_END_FOOTER : TF_END_HEADER); });
  return true;
}

void TextConverterBase::ProcessObjectAnchor() {
  if (!run_.run.isSpecial) return;
  if (hasText_)
    anchors_.push_back(position_);
  else
    SendAnchoredObjects(position_);
}

void TextConverterBase::SendObjectsAnchoredInParagraph() {
  const bool isHeading = paragraph_.heading && context_.depth == 0 && !table_;
  pendingBreak_ = isHeading ? TF_RECORD_NEW : TF_END_PARA;
  for (const uint32_t anchor : std::exchange(anchors_, {})) SendAnchoredObjects(anchor);
  pendingBreak_.reset();
}

void TextConverterBase::SendAnchoredObjects(uint32_t position) {
  for (const Range box : document_.GetTextBoxesAt(position)) SendInOwnParagraphs(box);
}

void TextConverterBase::SendInOwnParagraphs(Range range) {
  StoryContext context = context_;
  context.isInTable |= table_ != nullptr;
  context.isInTextBox = true;
  const std::unique_ptr<TextConverterBase> story =
      document_.HasText(range) ? MakeNestedStory(range, std::move(context)) : nullptr;
  if (story) RunInOwnParagraphs([&] { story->SendStoryToWriter(); });
}

}  // namespace word
