/*
 * Turns text, formats, styles, tabs and table codes into WordPerfect output, one paragraph at a
 * time. While a paragraph is open, `Run` and its callers collect encoded bytes in
 * `paragraphText_`, and `changes_` records at which offsets a format, tab or line end belongs.
 * `WriteParagraph` then merges the two into the open table cell or `output_`. The `...InForce_`
 * members describe what the codes written so far have set, so whatever adds or skips codes must
 * keep them in step. `FinishStory` has to come last, because it writes the paragraph and the table
 * that are still held back.
 */
#include "filters/wordperfect/writing/text_writer.h"

#include <utility>

namespace wp {
namespace {

constexpr size_t kMaxOpenStyles = 255;
// No format has these values. They ensure that the next format is written in any case.
constexpr uint32_t kUnknownAlignment = UINT32_MAX;
constexpr int32_t kUnknownIndent = INT32_MIN;

flt::CFltChar WithoutAttributes(flt::CFltChar format) {
  // Clears the same members that `kSwitchedAttributes` lists and keeps font, size and color, so
  // that `FinishLine` writes only the codes that end pairs.
  format.bold = format.italic = format.underline = format.strikeout = format.outline = format.shadow = 0;
  format.offset = 0;
  return format;
}

}  // namespace

// `normal` is a reference to the caller's pointer, so that pointer must outlive this object. A
// later change to it takes effect with the next line that is written.
TextWriter::TextWriter(DocumentEncoderBase& encoder, const Style* const& normal)
    : encoder_(encoder),
      normal_(normal),
      charactersInForce_(MakeFullCharacterFormat()),
      paragraphInForce_(MakeFullParagraphFormat()) {
  charactersInForce_.fontSize = encoder.traits.initialFontSize;
}

// ---- Content and formats

ByteWriter& TextWriter::Run() {
  // These flags must be cleared before the pending mark is written. That goes through `Text`,
  // which would otherwise hold the same mark back again.
  isMarkExpected_ = isLeadingMarkExpected_ = false;
  if (pendingMark_) WritePendingNoteMark();
  lastCharacter_ = 0;
  // The flag is true once `changes_` has an entry for the current attributes. Two calls in a row
  // thus share one entry, and whatever changes the attributes must set the flag to false.
  if (!std::exchange(isAttributeChangePending_, true))
    changes_.push_back({paragraphText_.Size(), std::nullopt, attributes_});
  hasContent_ = lineHasContent_ = true;
  return paragraphText_;
}

// The text must have at least one character, because its last one is remembered for the next
// `IsNoteMark`.
void TextWriter::Text(std::string_view text) {
  // Version 5 doesn't support hidden text, so leave it out.
  if (encoder_.traits.version == Version::k5 && CurrentCharacterFormat().hidden) return;
  // Holds the text back instead of writing it. If `EndLink` comes next, it is dropped; if other
  // content or the end of the paragraph comes first, it is written after all, with the attributes
  // saved here.
  if (isMarkExpected_ && (hasLink_ ? text == encoder_.traits.linkText : IsNoteMark(text))) {
    isMarkExpected_ = false;
    pendingMark_ = {std::string(text), attributes_};
    return;
  }
  // This must be determined before `Run`, which clears the flag. Tables are excluded because their
  // text goes into cells, while `GetNoteText` looks for the mark in `output_`.
  const std::string_view leadingMark =
      isLeadingMarkExpected_ && !table_ ? flt::GetLeadingNoteMark(text) : std::string_view();
  ByteWriter& out = Run();
  lastCharacter_ = text.back();
  const uint8_t characterSet = attributes_.direct.mask & TAVCHAR_FONT ? attributes_.direct.charSet : 0;
  if (!leadingMark.empty()) {
    const size_t begin = out.Size();
    // The mark is encoded separately from the rest, so that its size is known in encoded bytes,
    // which can differ from the number of characters.
    encoder_.Text(out, leadingMark, characterSet);
    leadingMark_ = {std::string(leadingMark), begin, out.Size() - begin};
    isLeadingMarkInParagraph_ = true;
    text.remove_prefix(leadingMark.size());
  }
  encoder_.Text(out, text, characterSet);
}

// Call this after `FinishStory`, when the offset refers to `output_`. For example, if a mark of 1
// byte follows 4 bytes of codes, the result is bytes 0 to 3, the code for the number, and
// everything from byte 5 on.
ByteWriter TextWriter::GetNoteText(std::string_view mark) const {
  if (mark.empty() || mark != leadingMark_.text) return output_;
  const std::string_view text = output_;
  return ByteWriter()
      .Append(text.substr(0, leadingMark_.offset))
      .Append(encoder_.GetNoteNumber())
      .Append(text.substr(leadingMark_.offset + leadingMark_.size));
}

// Later styles override earlier ones, and the direct format overrides them all. The mask contains
// only what these set; the level and the paragraph style don't count here.
flt::CFltChar TextWriter::CurrentCharacterFormat() const {
  flt::CFltChar format;
  for (const Style* style : attributes_.styles) format.Merge(style->characters);
  format.Merge(attributes_.direct);
  return format;
}

bool TextWriter::IsSuperscript() const {
  const flt::CFltChar format = CurrentCharacterFormat();
  return format.mask & TAVCHAR_OFFSET && format.offset < 0;
}

void TextWriter::WritePendingNoteMark() {
  // The mark is removed from the member first, because `Text` calls `Run`, which would otherwise
  // come back here without end.
  const auto [text, look] = *std::exchange(pendingMark_, std::nullopt);
  const TextAttributes current = std::exchange(attributes_, look);
  // Cleared before the text so that the mark gets an entry with its own look, and again afterwards
  // so that the next text gets one with the current attributes.
  isAttributeChangePending_ = false;
  Text(text);
  attributes_ = current;
  isAttributeChangePending_ = false;
}

void TextWriter::AddTab() {
  // Must be read before `Run`, which sets it. The offset is taken after `Run`, because a pending
  // mark may still be added in front of the tab.
  const bool isAfterText = lineHasContent_;
  const size_t offset = Run().Size();
  changes_.push_back({.offset = offset, .tab = ++lineTabs_, .isAfterText = isAfterText});
  // Text before the first tab of the paragraph's first line, as in "1.", a tab and a sentence,
  // makes the paragraph a candidate for a hanging indent.
  if (lineTabs_ == 1 && isAfterText)
    hasHangingText_ |=
        std::ranges::none_of(changes_, [](const Change& change) { return change.lineEnd.has_value(); });
}

ByteWriter& TextWriter::GetNoteMarkOutput() {
  changes_.push_back({paragraphText_.Size(), std::nullopt, attributes_});
  // Only this entry loses the offset, since the generated mark is raised already. `attributes_`
  // keeps it, and the cleared flag makes the next text record it again.
  changes_.back().attributes.direct.setOffset(0);
  isAttributeChangePending_ = false;
  hasContent_ = lineHasContent_ = true;
  return paragraphText_;
}

void TextWriter::BeginRecord(const Style* level) {
  EndLink();
  // The first record ends a paragraph only if there is content before it; later ones do so even if
  // the record before was empty. This must happen before `level_` changes, because the held
  // paragraph is written with its old level.
  if (std::exchange(hasRecord_, true) || hasContent_) EndParagraph();
  level_ = level;
  paragraphStyle_ = nullptr;
  paragraph_.mask = 0;
  attributes_ = {};
  isAttributeChangePending_ = false;
}

void TextWriter::EndParagraph() {
  WriteParagraph(Break::kParagraph);
}

void TextWriter::EndLine(Break kind) {
  changes_.push_back({paragraphText_.Size(), kind == Break::kPage && table_ ? Break::kLine : kind});
  hasContent_ = true;
  // `FinishLine` will close all styles and attributes at this point, so the next text needs a new
  // entry even if its format is the same.
  isAttributeChangePending_ = lineHasContent_ = false;
  lineTabs_ = 0;
}

void TextWriter::SetCharacterFormat(const tagTAVCHARA& format) {
  attributes_.direct = format;
  isAttributeChangePending_ = false;
}

void TextWriter::ApplyStyle(const Style& style) {
  if (style.IsParagraphStyle()) {
    // Only the pointer is kept, so the style must outlive its use here. Inside an inner note it is
    // ignored, because it would restyle the whole surrounding paragraph.
    if (outerFormats_.empty()) (style.kind == Style::kLevel ? level_ : paragraphStyle_) = &style;
    return;
  }
  // A style that is already open moves to the innermost position instead of being opened twice.
  // Beyond the limit it is ignored, and ending it later has no effect.
  EndStyle(style);
  if (attributes_.styles.size() < kMaxOpenStyles) attributes_.styles.push_back(&style);
}

void TextWriter::EndStyle(const Style& style) {
  std::erase(attributes_.styles, &style);
  isAttributeChangePending_ = false;
}

void TextWriter::BeginLink(std::string_view destination, const Style* style) {
  EndLink();
  encoder_.BeginLink(Run(), destination);
  // Must follow `Run`, which clears `isMarkExpected_`.
  hasLink_ = isMarkExpected_ = true;
  linkStyle_ = style;
  if (style) ApplyStyle(*style);
}

void TextWriter::EndLink() {
  isMarkExpected_ = false;
  // This comes before the check for a link, because the link of a note doesn't set `hasLink_` but
  // its mark must be dropped too.
  pendingMark_.reset();
  if (!std::exchange(hasLink_, false)) return;
  if (linkStyle_) EndStyle(*linkStyle_);
  encoder_.EndLink(paragraphText_);
}

void TextWriter::BeginInnerNote() {
  // The blank is written first, so that it still has the format of the outer text.
  encoder_.Text(Run(), " ");
  outerFormats_.emplace_back(std::exchange(attributes_, {}), paragraph_);
  isAttributeChangePending_ = false;
}

bool TextWriter::EndInnerNote() {
  if (outerFormats_.empty()) return false;
  std::tie(attributes_, paragraph_) = std::move(outerFormats_.back());
  outerFormats_.pop_back();
  isAttributeChangePending_ = false;
  encoder_.Text(Run(), " ");
  return true;
}

void TextWriter::Insert(const TextWriter& story) {
  if (hasContent_) {
    // `EndParagraph` forgets the style and format of the paragraph, but its remaining part needs
    // them after the insertion.
    const auto format = std::pair(paragraphStyle_, paragraph_);
    EndParagraph();
    std::tie(paragraphStyle_, paragraph_) = format;
  }
  ByteWriter& out = CurrentOutput();
  // The codes of the story are only differences, so the formats that apply here must not carry
  // over into it.
  WriteFormatChanges(out, MakeFullParagraphFormat());
  WriteFormatChanges(out, MakeFullCharacterFormat());
  encoder_.EndLine(out.Append(story.output_), Break::kParagraph);
  // The inserted codes decide what applies from here on. With the old values, the next differences
  // would be computed from the wrong state.
  charactersInForce_ = story.charactersInForce_;
  paragraphInForce_ = story.paragraphInForce_;
  paragraphStyleInForce_ = story.paragraphStyleInForce_;
  hasBeenAligned_ |= story.hasBeenAligned_;
  wasStyled_ = story.wasStyled_;
}

void TextWriter::FinishStory() {
  EndLink();
  if (table_) EndTable(nullptr);
  // Codes from `GetCodeOutput` don't count as content, but they must not get lost either.
  if (hasContent_ || paragraphText_.Size() > 0) WriteParagraph(std::nullopt);
}

// ---- Paragraphs

void TextWriter::WriteParagraph(std::optional<Break> end) {
  // This adds to `paragraphText_` and `changes_`, so it must happen before the view below is
  // taken.
  if (pendingMark_) WritePendingNoteMark();
  ByteWriter& out = CurrentOutput();
  BeginLine(out, true);
  // Without indents, a tab replaces the indent of the first line: a left indent of 720 and a first
  // indent of 360 lead to a tab stop at 1080.
  if (!encoder_.traits.hasIndents && hasContent_ && paragraphInForce_.firstIndent > 0)
    encoder_.WriteTab(out, {paragraphInForce_.leftIndent + paragraphInForce_.firstIndent});
  const std::string_view held = paragraphText_;
  size_t written = 0;
  const auto copyUpTo = [&](size_t end) {
    // Converts the offset of the mark from the paragraph to the output. If 5 held bytes are
    // written, the output has 60 bytes and the mark is at 8, it ends up at 63. A mark exactly at
    // `end` must wait, because codes may still be written before it.
    if (isLeadingMarkInParagraph_ && end > leadingMark_.offset) {
      leadingMark_.offset += out.Size() - written;
      isLeadingMarkInParagraph_ = false;
    }
    out.Append(held.substr(written, end - written));
    written = end;
  };
  // Entries are in ascending order of their offsets, because each was added at the end of the text
  // at that time. Those with equal offsets keep their order of arrival.
  for (const Change& change : changes_) {
    copyUpTo(change.offset);
    if (change.lineEnd) {
      FinishLine(out, change.lineEnd);
      BeginLine(out, false);
    } else if (change.tab) {
      WriteTab(out, change);
    } else {
      WriteAttributes(out, change.attributes);
    }
  }
  copyUpTo(held.size());
  FinishLine(out, end);

  // The level and the character attributes stay for the next paragraph of the record, while the
  // paragraph's style and own format end here.
  paragraphText_.Clear();
  changes_.clear();
  hasContent_ = isAttributeChangePending_ = lineHasContent_ = hasHangingText_ = false;
  lastCharacter_ = 0;
  lineTabs_ = 0;
  paragraphStyle_ = nullptr;
  paragraph_.mask = 0;
}

flt::CFltPara TextWriter::GetStyleFormat() const {
  const Style* const base = level_ ? level_ : normal_;
  flt::CFltPara format = MakeFullParagraphFormat(base ? &base->paragraph : nullptr);
  if (paragraphStyle_) format.Merge(paragraphStyle_->paragraph);
  return format;
}

// Begins a line. Writes the formats of the style before the paragraph's own formats. Otherwise, readers
// wouldn't notice if the paragraph itself changes a value from the style back to the default.
//
// If a style replaces all formats, its end restores the earlier ones, but some readers ignore this.
// Therefore, the default formats are written before and after such a style, which has the same result in all
// readers.
void TextWriter::BeginLine(ByteWriter& out, bool isFirst) {
  const Style* const base = level_ ? level_ : normal_;
  flt::CFltPara wanted = GetStyleFormat();
  paragraphCharacters_ = MakeFullCharacterFormat(base ? &base->characters : nullptr);
  if (paragraphStyle_) paragraphCharacters_.Merge(paragraphStyle_->characters);
  const bool isReplaced = encoder_.traits.stylesReplaceFormats && (level_ || paragraphStyle_);
  if (std::exchange(wasStyled_, isReplaced) || isReplaced) {
    WriteFormatChanges(out, MakeFullParagraphFormat());
    WriteFormatChanges(out, MakeFullCharacterFormat());
  }
  encoder_.BeginParagraphStyles(out, level_, paragraphStyle_);
  const Style* const style = paragraphStyle_ ? paragraphStyle_ : base;
  // After the defaults were written above, the formats of the style must follow even if the style
  // is the same as before.
  if (std::exchange(paragraphStyleInForce_, style) != style || isReplaced) {
    WriteFormatChanges(out, paragraphCharacters_);
    WriteFormatChanges(out, wanted);
  }
  if (paragraph_.mask) wanted.Merge(paragraph_);
  if (!isFirst) wanted.firstIndent = 0;
  hangingIndent_.reset();
  // Later lines have a first indent of 0, so only the first one gets here. Without indents, the
  // margin moves to where the first line begins: a left indent of 720 and a first indent of -360
  // give a margin of 360 and a hanging indent of 720.
  if (wanted.firstIndent < 0 && hasHangingText_) {
    hangingIndent_ = wanted.leftIndent;
    if (!encoder_.traits.hasIndents) wanted.leftIndent = std::max(wanted.leftIndent + wanted.firstIndent, 0);
  }
  WriteFormatChanges(out, wanted);
}

// Writes a tab. The tab stop to which it leads can't always be determined, because the width of the text
// before it isn't known here. But text rarely extends beyond a tab stop at the center or the right edge. For
// example, if the third tab stop is at the center, the third tab in the line is assumed to lead there.
void TextWriter::WriteTab(ByteWriter& out, const Change& tab) {
  const flt::CFltPara& format = paragraphInForce_;
  const bool isFirst = tab.tab == 1;
  if (tab.tab <= std::min<size_t>(format.tabCount, TAVPARA_MAX_TABS) &&
      format.tabs[tab.tab - 1].position >= kTabInMiddle)
    return encoder_.WriteTab(out, format.tabs[tab.tab - 1]);
  // Without text before the tab, its start is known exactly, so the tab stop can be calculated.
  if (isFirst && !tab.isAfterText)
    return encoder_.WriteTab(out, {FindNextTabStop(format, format.leftIndent + format.firstIndent)});
  if (!isFirst || !hangingIndent_) return encoder_.WriteTab(out, {});
  if (encoder_.traits.hasIndents)
    encoder_.WriteTab(out, {*hangingIndent_});
  else
    encoder_.WriteHangingIndent(out, *hangingIndent_);
}

// Ends the line. First turns off attributes such as bold. They are pairs of codes, and a pair can't extend
// into the next line.
void TextWriter::FinishLine(ByteWriter& out, std::optional<Break> end) {
  // Styles are closed before the attributes are compared, so that these codes aren't written
  // inside a style.
  EndStylesFrom(out, 0);
  if (GetAttributeBits(charactersInForce_) != 0)
    WriteFormatChanges(out, WithoutAttributes(charactersInForce_));
  encoder_.EndParagraphStyles(out, level_, paragraphStyle_, end);
  // No format has this indent, so the next `BeginLine` finds a difference and writes the indents
  // again.
  if (!encoder_.traits.hasIndents && (paragraphInForce_.leftIndent || paragraphInForce_.rightIndent))
    paragraphInForce_.leftIndent = kUnknownIndent;
}

void TextWriter::WriteAttributes(ByteWriter& out, const TextAttributes& attributes) {
  // Styles can only be closed from the innermost outwards. If A, B and C are open and A and C are
  // wanted, only A is kept: C and B end, and C begins again.
  const size_t kept = std::ranges::mismatch(stylesInForce_, attributes.styles).in1 - stylesInForce_.begin();
  EndStylesFrom(out, kept);
  flt::CFltChar wanted = paragraphCharacters_;
  for (const Style* style : attributes.styles) wanted.Merge(style->characters);
  for (size_t i = kept; i < attributes.styles.size(); ++i)
    encoder_.BeginStyle(out, *stylesInForce_.emplace_back(attributes.styles[i]));
  // Like in `BeginLine`, the formats of the styles come before the direct ones.
  if (kept < attributes.styles.size()) WriteFormatChanges(out, wanted);
  if (attributes.direct.mask) wanted.Merge(attributes.direct);
  // WordPerfect reduces the size of superscripts and subscripts itself, so the size must be increased here.
  if (wanted.offset != 0) wanted.fontSize = (wanted.fontSize * 100 + kScriptPercent - 1) / kScriptPercent;
  WriteFormatChanges(out, wanted);
}

void TextWriter::EndStylesFrom(ByteWriter& out, size_t firstIndex) {
  for (; stylesInForce_.size() > firstIndex; stylesInForce_.pop_back())
    encoder_.EndStyle(out, *stylesInForce_.back());
}

void TextWriter::WriteFormatChanges(ByteWriter& out, const flt::CFltChar& target) {
  if (const uint32_t which = FindDifferences(charactersInForce_, target))
    encoder_.WriteFormatChanges(out, charactersInForce_, target, which);
  // Assigned even without a visible difference, because members that `FindDifferences` ignores may
  // have changed.
  charactersInForce_ = target;
}

void TextWriter::WriteFormatChanges(ByteWriter& out, const flt::CFltPara& target) {
  const uint32_t which = FindDifferences(paragraphInForce_, target);
  if (!which) return;
  encoder_.WriteParagraphFormat(out, target, which, paragraphCharacters_.fontSize);
  paragraphInForce_ = target;
  hasBeenAligned_ |= target.alignment != kLeft;
}

common::PictureSize TextWriter::GetPictureSpace() {
  flt::CFltPara format = GetStyleFormat();
  format.Merge(paragraph_);
  const int32_t width = table_ ? table_->GetCellTextWidth() : ToTwips(kPageWidth - 2 * kPageMargin);
  return {common::GetMaxPictureWidth(format, width), ToTwips(kPageHeight - 2 * kPageMargin)};
}

// ---- Tables

int32_t TextWriter::ProcessTableCode(const flt::Code& code) {
  // Only the outermost table becomes a real one. Tables in its cells are merely counted, so that
  // the right `TF_END_TABLE` ends the outer table.
  if (innerTables_ > 0 || (code.code == TF_BEGIN_TABLE && table_)) {
    ProcessInnerTableCode(code.code);
    return 0;
  }
  if (code.code == TF_BEGIN_TABLE) {
    // Must precede the creation of the table, after which `CurrentOutput` leads into a cell.
    if (hasContent_) EndParagraph();
    // The limit keeps the column count within a byte: 0 gives 1 column, and 300 gives 255.
    table_.emplace(code.DataAs<tagTAVTABLE>(),
                   static_cast<uint8_t>(std::min<uint32_t>(code.number & FLTTABLE_COLUMNS, 254) + 1));
    EndCell();
    return 0;
  }
  if (!table_) return TFERR_REFUSED;
  switch (code.code) {
    case TF_END_TABLE:
      EndTable(code.DataAs<tagTAVTABLE>());
      return 0;
    case TF_BEGIN_ROW:
      table_->isFramedByBegins = true;
      EndCell();
      table_->EndRow();
      return 0;
    case TF_ROWBRK:
    case TF_COLBRK:
      if (table_->isFramedByBegins) return TFERR_NOT_HANDLED;
      // Opens a cell even if nothing was written, so that two breaks in a row produce an empty
      // cell.
      table_->OpenCell();
      EndCell();
      if (code.code == TF_ROWBRK) table_->EndRow();
      return 0;
    default:
      if (code.code == TF_BEGIN_CELL) EndCell();
      Cell& cell = table_->OpenCell();
      if (code.data) cell.format = *code.DataAs<tagTAVCELL>();
      if (code.number) cell.spans = flt::CellAttributes::Unpack(code.number);
      return 0;
  }
}

// Ends the current cell. An alignment ends with its cell, so it must be written again for the next one.
void TextWriter::EndCell() {
  if (table_->HasOpenCell() || hasContent_) WriteParagraph(std::nullopt);
  table_->EndCell();
  if (hasBeenAligned_) paragraphInForce_.alignment = kUnknownAlignment;
}

void TextWriter::EndTable(const tagTAVTABLE* format) {
  EndCell();
  table_->SetFormat(format);
  ByteWriter separator;
  encoder_.EndLine(separator, Break::kParagraph);
  // Goes to `output_` directly, because `CurrentOutput` leads into a cell until the table is
  // reset. A table without rows leaves nothing behind.
  if (const Grid grid = table_->MakeGrid(separator); !grid.rows.empty()) encoder_.WriteTable(output_, grid);
  table_.reset();
}

void TextWriter::ProcessInnerTableCode(TFCODE code) {
  if (code == TF_BEGIN_TABLE) ++innerTables_;
  if (code == TF_END_TABLE) --innerTables_;
  // Codes without content before them leave no empty lines. A row with the cells "a" and "b"
  // becomes "a", a tab and "b", and the next row or the end of the table ends the paragraph.
  if (!hasContent_ || code == TF_CELLFORMAT) return;
  if (code == TF_BEGIN_CELL || code == TF_COLBRK)
    AddTab();
  else
    EndParagraph();
}

}  // namespace wp
