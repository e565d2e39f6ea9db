#include "filters/rtf/writing/paragraph_writer.h"

#include <utility>

#include "filters/kit/footnote_mark_detection.h"
#include "platform/code_page.h"
#include "platform/symbol_fonts.h"

namespace rtf {
namespace {

// Attributes that can't be reset for a part of a paragraph. Therefore, they are never written for the whole
// paragraph.
constexpr uint32_t kOnlyInRuns = TAVCHAR_BACKCOLOR | TAVCHAR_OFFSET;

// The initial format in cells if styles are replaced with formats: ten points, black, all other attributes
// off.
flt::CFltChar PlainCellCharacters() {
  flt::CFltChar format;
  format.mask = TAVCHAR_BOLD | TAVCHAR_ITALIC | TAVCHAR_UNDERLINE | TAVCHAR_STRIKEOUT | TAVCHAR_HIDDEN |
                TAVCHAR_OUTLINE | TAVCHAR_SHADOW | TAVCHAR_TEXTCOLOR;
  format.setPoints(200);
  return format;
}

bool IsSymbolFont(const tagTAVCHARA& format) {
  return format.mask & TAVCHAR_FONT && platform::FindSimilarCharacter(format.fontName, ' ');
}

}  // namespace

RtfTextBuffer& ParagraphWriter::Run() {
  isMarkExpected_ = isLeadingMarkExpected_ = false;
  if (pendingMark_) WritePendingNoteMark();
  lastCharacter_ = 0;
  if (table_) table_->GetCellOutput();  // Text begins a new cell if none is open.
  if (!isInRun_) OpenGroup();
  hasContent_ = hasTextInFlatCell_ = true;
  return content_;
}

common::PictureSize ParagraphWriter::GetPictureSpace() {
  const int32_t width = table_ ? table_->GetCellTextWidth() : kLineWidth;
  return {common::GetMaxPictureWidth(GetParagraphFormat(), width), PageSize::OfPaper().GetTextHeight()};
}

void ParagraphWriter::EndParagraph() {
  WriteParagraph().Word("par").EndLine();
}

void ParagraphWriter::BeginRecord(const Style* level) {
  if (std::exchange(hasRecord_, true) || hasContent_)
    EndParagraph();
  else
    ResetParagraph();
  // An infobase may leave fields open at the end of a record. They don't continue in the next record.
  for (const StyleKind kind : {StyleKind::kCharacter, StyleKind::kField, StyleKind::kPen})
    SetStyle(kind, nullptr);
  SetLink({}, nullptr);
  SetStyle(StyleKind::kLevel, level);
  isRecordEmpty_ = true;
}

void ParagraphWriter::Text(std::string_view text) {
  if (isMarkExpected_ && flt::IsNoteMark(text, IsSuperscript(), lastCharacter_)) {
    isMarkExpected_ = false;
    pendingMark_ = {std::string(text), state_};
    return;
  }
  // In a table, the mark may be the text of a cell, so it stays.
  if (std::exchange(isLeadingMarkExpected_, false) && state_.link.empty() && !table_) {
    const std::string_view mark = flt::GetLeadingNoteMark(text);
    if (!mark.empty()) WriteLeadingMark(mark);
    text.remove_prefix(mark.size());
    if (text.empty()) return;
  }
  RtfTextBuffer& out = Run();
  lastCharacter_ = text.back();
  if (!symbolFont_) return void(out.Text(text));
  for (const char byte : text) {
    const char32_t code = platform::FindSimilarCharacter(symbolFont_->fontName, static_cast<uint8_t>(byte));
    if (code >= 0x80) {
      out.Unicode(code);
    } else if (code) {
      out.Text({&byte, 1});
    } else {
      document_.formats.WriteCharacterFormat(out.Open(), *symbolFont_);
      out.Text({&byte, 1}).Close();
    }
  }
}

RtfTextBuffer& ParagraphWriter::GetNoteMarkOutput() {
  const char last = lastCharacter_;
  RtfTextBuffer& out = Run();
  lastCharacter_ = last;
  return out;
}

void ParagraphWriter::EndNoteLink() {
  isMarkExpected_ = false;
  if (pendingMark_ && pendingMark_->text == leadingMark_.text) omittedLines_.push_back(leadingMark_.lines);
  pendingMark_.reset();
}

void ParagraphWriter::WriteLeadingMark(std::string_view mark) {
  CloseGroup();
  const uint64_t begin = content_.EndLine().Size();
  Text(mark);
  CloseGroup();
  leadingMark_ = {std::string(mark), {begin, content_.EndLine().Size()}};
  isLeadingMarkInParagraph_ = true;
}

void ParagraphWriter::WritePendingNoteMark() {
  const PendingMark mark = *std::exchange(pendingMark_, std::nullopt);
  CloseGroup();
  const State state = std::exchange(state_, mark.state);
  Text(mark.text);
  CloseGroup();
  state_ = state;
}

void ParagraphWriter::SetStyle(StyleKind kind, const Style* style) {
  CloseGroup();
  Current(kind) = style;
}

void ParagraphWriter::SetCharacterFormat(const tagTAVCHARA& format) {
  CloseGroup();
  state_.characters = format;
}

void ParagraphWriter::SetLink(std::string instruction, const Style* style) {
  CloseLink();
  state_.link = std::move(instruction);
  Current(StyleKind::kLink) = style;
}

void ParagraphWriter::BeginInnerNote() {
  Run().Text(" ");
  CloseLink();
  outerStates_.push_back(std::exchange(state_, {}));
}

bool ParagraphWriter::EndInnerNote() {
  if (outerStates_.empty()) return false;
  Run().Text(" ");
  CloseLink();
  state_ = outerStates_.back();
  outerStates_.pop_back();
  return true;
}

void ParagraphWriter::FinishStory() {
  while (EndInnerNote()) continue;
  if (table_) EndTable(nullptr);
  if (followsTable_ || hasContent_)
    WriteParagraph();
  else
    out_.MoveFrom(content_);
}

const Style& ParagraphWriter::GetLevel() {
  return Current(StyleKind::kLevel) ? *Current(StyleKind::kLevel) : document_.styles.GetNormalStyle();
}

// Returns the current character style. RTF allows only one, so a field without formats is ignored in favor of
// other styles.
const Style* ParagraphWriter::GetCharacterStyle() {
  if (ExpandsStyles()) return nullptr;
  if (const Style* field = Current(StyleKind::kField); field && field->characters.mask) return field;
  for (const StyleKind kind : {StyleKind::kPen, StyleKind::kCharacter})
    if (Current(kind)) return Current(kind);
  return Current(StyleKind::kLink);
}

flt::CFltPara ParagraphWriter::GetParagraphFormat() {
  const Style* const own = Current(StyleKind::kParagraph);
  flt::CFltPara format = (own ? *own : GetLevel()).paragraph;
  format.Merge(state_.paragraph);
  return format;
}

flt::CFltChar ParagraphWriter::GetParagraphCharacterFormat() {
  flt::CFltChar format = ExpandsStyles() ? PlainCellCharacters() : flt::CFltChar();
  format.Merge(GetLevel().characters);
  if (const Style* style = Current(StyleKind::kParagraph)) format.Merge(style->characters);
  return format;
}

bool ParagraphWriter::IsSuperscript() {
  flt::CFltChar format;
  for (const StyleKind kind : {StyleKind::kCharacter, StyleKind::kField, StyleKind::kPen, StyleKind::kLink})
    if (Current(kind)) format.Merge(Current(kind)->characters);
  format.Merge(state_.characters);
  return format.mask & TAVCHAR_OFFSET && format.offset < 0;
}

// Writes the paragraph without its end mark. The caller must write this mark to the returned section.
RtfTextBuffer& ParagraphWriter::WriteParagraph() {
  if (pendingMark_) WritePendingNoteMark();
  CloseLink();
  const Style* const own = Current(StyleKind::kParagraph);
  const Style& style = own ? *own : GetLevel();
  RtfTextBuffer& out = (table_ ? table_->GetCellOutput() : out_).Word("pard").Word("plain");
  if (table_) out.Word("intbl");
  if (!own || !ExpandsStyles()) out.Word("s", style.number);
  // Only the first paragraph of a record is a heading, even if the record has several paragraphs.
  const size_t outlineNumber =
      std::exchange(isRecordEmpty_, false) && !table_ ? GetLevel().outlineNumber : kBodyText;
  if (outlineNumber != kBodyText || style.outlineNumber != kBodyText) out.Word("outlinelevel", outlineNumber);

  document_.formats.WriteParagraphFormat(out, GetParagraphFormat());
  flt::CFltChar characters = GetParagraphCharacterFormat();
  characters.mask &= ~kOnlyInRuns;
  document_.formats.WriteCharacterFormat(out, characters);
  followsTable_ = false;
  ResetParagraph();
  if (std::exchange(isLeadingMarkInParagraph_, false)) {
    const uint64_t offset = out.EndLine().Size();
    leadingMark_.lines.begin += offset;
    leadingMark_.lines.end += offset;
  }
  return out.MoveFrom(content_, std::exchange(omittedLines_, {}));
}

void ParagraphWriter::OpenGroup() {
  if (!state_.link.empty() && !isLinkOpen_) OpenLink();
  flt::CFltChar format = GetParagraphCharacterFormat();
  uint32_t beyondHead = state_.characters.mask;
  if (format.offset != 0) beyondHead |= format.mask & TAVCHAR_OFFSET;
  if (!(format.backColor & TAVCOLOR_SPECIAL)) beyondHead |= format.mask & TAVCHAR_BACKCOLOR;
  for (const StyleKind kind : {StyleKind::kCharacter, StyleKind::kField, StyleKind::kPen, StyleKind::kLink}) {
    if (!Current(kind)) continue;
    format.Merge(Current(kind)->characters);
    beyondHead |= Current(kind)->characters.mask;
  }
  format.Merge(state_.characters);

  // On many computers, LibreOffice can't display symbol fonts. Therefore, their characters are written as
  // Unicode in the font of the surrounding text.
  symbolFont_.reset();
  if (IsSymbolFont(format)) {
    symbolFont_.emplace().setFont(format.fontName, format.fontFamily, format.charSet);
    flt::CFltChar text = GetParagraphCharacterFormat();
    if (!(text.mask & TAVCHAR_FONT) || IsSymbolFont(text)) text.setFont("Times New Roman", 1, 1);
    format.setFont(text.fontName, text.fontFamily, text.charSet);
    beyondHead |= TAVCHAR_FONT;
  }

  const Style* const style = GetCharacterStyle();
  isInRun_ = true;
  isGroupOpen_ = style || beyondHead;
  if (!isGroupOpen_) return;
  RtfTextBuffer& out = content_.Open();
  if (style) out.Word("cs", style->number);
  document_.formats.WriteCharacterFormat(out, format);
}

void ParagraphWriter::CloseGroup() {
  if (isGroupOpen_) content_.Close();
  isInRun_ = isGroupOpen_ = false;
  symbolFont_.reset();
}

void ParagraphWriter::OpenLink() {
  RtfTextBuffer& out = content_.Open().Word("field").OpenOptionalGroup("fldinst").Open();
  if (const Style* style = Current(StyleKind::kLink)) out.Word("cs", style->number);
  out.Text(state_.link).Close().Close().Open().Word("fldrslt");
  isLinkOpen_ = true;
}

void ParagraphWriter::CloseLink() {
  CloseGroup();
  if (std::exchange(isLinkOpen_, false)) content_.Close().Close();
}

void ParagraphWriter::ResetParagraph() {
  lastCharacter_ = 0;
  hasContent_ = false;
  Current(StyleKind::kParagraph) = nullptr;
  state_.paragraph.mask = 0;
}

// Some senders use codes for the beginning of rows and cells, some use codes for the breaks between them, and
// some use both.
int32_t ParagraphWriter::ProcessTableCode(const flt::Code& code) {
  const bool isInInnerNote = !outerStates_.empty();
  if (state_.flatTables || (code.code == TF_BEGIN_TABLE && (table_ || isInInnerNote))) {
    ProcessFlatTableCode(code.code);
    return 0;
  }
  if (code.code != TF_BEGIN_TABLE && (!table_ || isInInnerNote)) return TFERR_REFUSED;
  switch (code.code) {
    case TF_BEGIN_TABLE:
      BeginTable(code);
      break;
    case TF_END_TABLE:
      EndTable(code.DataAs<tagTAVTABLE>());
      break;
    case TF_BEGIN_ROW:
    case TF_ROWBRK:
      if (code.code == TF_ROWBRK || table_->HasOpenRow()) EndRow();
      if (code.number & FLTCELL_HEADER_ROW) table_->MarkHeaderRow();
      break;
    case TF_COLBRK:
      EndCell();
      break;
    default:
      if (code.code == TF_BEGIN_CELL && table_->HasOpenCell()) EndCell();
      table_->FormatCell(code.DataAs<tagTAVCELL>(), flt::CellAttributes::Unpack(code.number));
  }
  return 0;
}

// Ends the previous paragraph first. Otherwise, its text would become part of the first cell of the table.
// Between two tables, an empty paragraph is written, because they would otherwise become one.
void ParagraphWriter::BeginTable(const flt::Code& code) {
  if (hasContent_ || followsTable_)
    EndParagraph();
  else
    ResetParagraph();
  table_.emplace(document_.scratch, code.DataAs<tagTAVTABLE>(), 1 + (code.number & FLTTABLE_COLUMNS));
}

void ParagraphWriter::ProcessFlatTableCode(TFCODE code) {
  if (code == TF_CELLFORMAT) return;
  if (code == TF_BEGIN_CELL || code == TF_COLBRK) {
    if (code == TF_COLBRK || hasTextInFlatCell_) Run().Word("tab");
  } else if (hasContent_) {
    EndParagraph();
  }
  hasTextInFlatCell_ = false;
  if (code == TF_BEGIN_TABLE) ++state_.flatTables;
  if (code == TF_END_TABLE) --state_.flatTables;
}

void ParagraphWriter::EndCell() {
  WriteParagraph();
  table_->EndCell();
  if (ExpandsStyles()) Current(StyleKind::kCharacter) = nullptr;
}

void ParagraphWriter::EndRow() {
  EndCell();
  table_->EndRow();
}

void ParagraphWriter::EndTable(const tagTAVTABLE* format) {
  if (table_->HasOpenRow()) EndRow();
  table_->Write(out_, document_.formats, format);
  table_.reset();
  followsTable_ = true;
}

}  // namespace rtf
