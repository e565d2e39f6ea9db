/*
 * Writes one story as paragraphs, which have a head with their properties and groups for runs that
 * differ from it. The setters spell out nothing: they close the group or outdate the head, and
 * NeedHead and OpenGroup write the resulting state when it is next needed. So head_ goes from
 * kMissing to kWritten, to kOutdated if the paragraph's format changes, and back to kMissing in
 * ForgetParagraph. A table is collected in table_ until EndTable writes it to out_; a table inside
 * another becomes tabs and paragraphs.
 */
#include "filters/rtf/writing/story.h"

namespace rtf {
namespace {

// A run could not take these back, so the head of its paragraph leaves them to it.
constexpr uint32_t kOnlyInRuns = TAVCHAR_BACKCOLOR | TAVCHAR_OFFSET;

// What a cell without styles starts from: ten points, black, and everything switched off.
flt::CFltChar PlainCellCharacters() {
  flt::CFltChar format;
  // The mask marks these properties as set, so that they count in a merge although they are off.
  format.mask = TAVCHAR_BOLD | TAVCHAR_ITALIC | TAVCHAR_UNDERLINE | TAVCHAR_STRIKEOUT | TAVCHAR_HIDDEN |
                TAVCHAR_OUTLINE | TAVCHAR_SHADOW | TAVCHAR_TEXTCOLOR;
  // In twentieths of a point: 200 / 20 = 10.
  format.setPoints(200);
  return format;
}

}  // namespace

Section& Story::Run() {
  NeedHead();
  if (!isInRun_) OpenGroup();
  // Tells FlatTableCode that the next cell needs a tab before it.
  hasTextInFlatCell_ = true;
  return Here();
}

void Story::EndParagraph() {
  // An empty paragraph needs its head too, or it would keep the properties of the one before.
  NeedHead();
  CloseGroup();
  Here().Word("par").EndLine();
  ForgetParagraph();
}

void Story::BeginRecord(const Style* level) {
  // The first record has nothing to end unless a paragraph has already begun; later ones end a
  // paragraph even if it is empty. The level is set afterwards, since an outdated head would
  // otherwise be rewritten with the new level.
  std::exchange(hasRecord_, true) || head_ != Head::kMissing ? EndParagraph() : ForgetParagraph();
  SetStyle(StyleKind::kLevel, level);
}

void Story::SetStyle(StyleKind kind, const Style* style) {
  Current(kind) = style;
  kind == StyleKind::kLevel || kind == StyleKind::kParagraph ? OutdateHead() : CloseGroup();
}

void Story::SetCharacters(const tagTAVCHARA& format) {
  CloseGroup();
  state_.characters = format;
}

void Story::SetParagraph(const tagTAVPARA& format) {
  OutdateHead();
  state_.paragraph = format;
}

void Story::BeginInnerNote() {
  Run().Text(" ");
  CloseGroup();
  // The outer state waits on a stack, so inner notes can contain others.
  outerStates_.push_back(std::exchange(state_, {}));
}

bool Story::EndInnerNote() {
  if (outerStates_.empty()) return false;
  Run().Text(" ");
  // The note may have changed the paragraph's format, so the head is written again from the
  // restored state. The blank before this still has the note's format.
  OutdateHead();
  state_ = outerStates_.back();
  outerStates_.pop_back();
  return true;
}

void Story::End() {
  while (EndInnerNote()) continue;
  if (table_) EndTable(nullptr);
  // A table needs a paragraph after it, and a format that changed after the last text has not been
  // written yet.
  if (followsTable_ || head_ == Head::kOutdated) NeedHead();
  CloseGroup();
}

const Style& Story::Level() {
  return Current(StyleKind::kLevel) ? *Current(StyleKind::kLevel) : document_.styles.Normal();
}

// RTF names one. A field that shows nothing gives way.
const Style* Story::CharacterStyle() {
  // Without a style number, the style's effect still comes from OpenGroup, which merges the
  // characters of all three kinds.
  if (SpellsOutStyles()) return nullptr;
  if (const Style* field = Current(StyleKind::kField); field && field->characters.mask) return field;
  return Current(StyleKind::kPen) ? Current(StyleKind::kPen) : Current(StyleKind::kCharacter);
}

flt::CFltChar Story::CharactersOfParagraph() {
  // Later merges win, so the paragraph style overrides the level. NeedHead and OpenGroup both
  // start from this result, which keeps runs in line with their head.
  flt::CFltChar format = SpellsOutStyles() ? PlainCellCharacters() : flt::CFltChar();
  format.Merge(Level().characters);
  if (const Style* style = Current(StyleKind::kParagraph)) format.Merge(style->characters);
  return format;
}

// A second head in one paragraph replaces the first.
void Story::NeedHead() {
  if (head_ == Head::kWritten) return;
  const Style* const own = Current(StyleKind::kParagraph);
  const Style& style = own ? *own : Level();
  Section& out = Here().Word("pard").Word("plain");
  // The pard before this also takes the paragraph out of the table, so a repeated head must put it
  // back.
  if (table_) out.Word("intbl");
  // Only a paragraph style of its own loses its number where styles are spelled out; the number of
  // a level stays.
  if (!own || !SpellsOutStyles()) out.Word("s", style.number);

  flt::CFltPara paragraph = style.paragraph;
  paragraph.Merge(state_.paragraph);
  document_.formats.Paragraph(out, paragraph);
  flt::CFltChar characters = CharactersOfParagraph();
  characters.mask &= ~kOnlyInRuns;
  document_.formats.Characters(out, characters);
  head_ = Head::kWritten;
  followsTable_ = false;
}

void Story::OpenGroup() {
  flt::CFltChar format = CharactersOfParagraph();
  // Collects the properties that the head doesn't cover. Offset and background of the paragraph's
  // styles were left out there, so they count if they show: an offset of 0 needs no group, one of
  // 3 does.
  uint32_t beyondHead = state_.characters.mask;
  if (format.offset != 0) beyondHead |= format.mask & TAVCHAR_OFFSET;
  if (!(format.backColor & TAVCOLOR_SPECIAL)) beyondHead |= format.mask & TAVCHAR_BACKCOLOR;
  for (const StyleKind kind : {StyleKind::kCharacter, StyleKind::kField, StyleKind::kPen}) {
    if (!Current(kind)) continue;
    format.Merge(Current(kind)->characters);
    beyondHead |= Current(kind)->characters.mask;
  }
  format.Merge(state_.characters);

  const Style* const style = CharacterStyle();
  // A run that matches the head gets no group, but is still marked as begun, so that Run doesn't
  // compare again for the next text.
  isInRun_ = true;
  isGroupOpen_ = style || beyondHead;
  if (!isGroupOpen_) return;
  Section& out = Here().Open();
  if (style) out.Word("cs", style->number);
  document_.formats.Characters(out, format);
}

void Story::CloseGroup() {
  if (isGroupOpen_) Here().Close();
  isInRun_ = isGroupOpen_ = false;
}

void Story::OutdateHead() {
  CloseGroup();
  // A missing head stays missing, because there is nothing to replace yet.
  if (head_ == Head::kWritten) head_ = Head::kOutdated;
}

void Story::ForgetParagraph() {
  head_ = Head::kMissing;
  // The level and the characters carry over to the next paragraph.
  Current(StyleKind::kParagraph) = nullptr;
  state_.paragraph.mask = 0;
}

// Senders frame rows and cells by break codes, by begin codes, or by both.
int32_t Story::TableCode(const flt::Code& code) {
  const bool isInInnerNote = !outerStates_.empty();
  // Must come before the refusal below, so that the codes of a flat table reach it even in an
  // inner note, where the outer table isn't available.
  if (state_.flatTables || (code.code == TF_BEGIN_TABLE && (table_ || isInInnerNote))) {
    FlatTableCode(code.code);
    return 0;
  }
  if (code.code != TF_BEGIN_TABLE && (!table_ || isInInnerNote)) return TFERR_REFUSED;
  switch (code.code) {
    case TF_BEGIN_TABLE:
      BeginTable(code.Data<tagTAVTABLE>());
      break;
    case TF_END_TABLE:
      EndTable(code.Data<tagTAVTABLE>());
      break;
    case TF_BEGIN_ROW:
    case TF_ROWBRK:
      // A break ends the row in any case, a begin code only one that is still open. A sender of
      // both therefore doesn't get an extra row.
      if (code.code == TF_ROWBRK || table_->HasOpenRow()) EndRow();
      if (code.number & FLTCELL_HEADER_ROW) table_->MarkHeaderRow();
      break;
    case TF_COLBRK:
      EndCell();
      break;
    default:
      // TF_CELLFORMAT also comes here, but formats the current cell without ending it.
      if (code.code == TF_BEGIN_CELL && table_->HasOpenCell()) EndCell();
      table_->FormatCell(code.Data<tagTAVCELL>(), flt::CellWord::Of(code.number));
  }
  return 0;
}

// Without a mark between them, the text before a table would be in its first cell, and two tables one.
void Story::BeginTable(const tagTAVTABLE* format) {
  head_ != Head::kMissing || followsTable_ ? EndParagraph() : ForgetParagraph();
  table_.emplace(document_.scratch, format);
}

void Story::FlatTableCode(TFCODE code) {
  if (code == TF_CELLFORMAT) return;
  if (code == TF_BEGIN_CELL || code == TF_COLBRK) {
    // A break always gives a tab, a begin code only after text. With both codes between two texts,
    // the break writes the tab and the begin code adds none.
    if (code == TF_COLBRK || hasTextInFlatCell_) Run().Word("tab");
  } else if (head_ != Head::kMissing) {
    EndParagraph();
  }
  // Must follow Run, which sets the flag for the tab as well.
  hasTextInFlatCell_ = false;
  // Counts the depth, so that the end of an inner flat table doesn't end the outer one.
  if (code == TF_BEGIN_TABLE) ++state_.flatTables;
  if (code == TF_END_TABLE) --state_.flatTables;
}

void Story::EndCell() {
  // Even an empty cell needs a head. There is no par, as the end of the cell also ends its last
  // paragraph.
  NeedHead();
  CloseGroup();
  table_->EndCell();
  ForgetParagraph();
  if (SpellsOutStyles()) Current(StyleKind::kCharacter) = nullptr;
}

void Story::EndRow() {
  // The row's last cell has no end code of its own here, so it is ended first.
  EndCell();
  table_->EndRow();
}

void Story::EndTable(const tagTAVTABLE* format) {
  // A row that the sender left open would otherwise be missing its end. The format is null when
  // End closes the table.
  if (table_->HasOpenRow()) EndRow();
  table_->Write(out_, document_.formats, format);
  table_.reset();
  followsTable_ = true;
}

}  // namespace rtf
