/*
 * Turns blocks into codes for the receiver and remembers what it was last told, so that links,
 * styles and formats are sent only when they change. RecordSender decides for each body block
 * whether a new record, a page break or a level comes first, and then passes the block to
 * SendBlock. From there a table goes through its cells, and a paragraph sends its style and
 * format, its items and the codes that close what is still open. Notes run through an importer of
 * their own, which shares only the Receiver.
 */
#include "filters/rtf/reading/paragraph_and_table_importer.h"

#include <algorithm>
#include <utility>

#include "filters/kit/word_processor_field_parser.h"
#include "filters/rtf/reading/table_grid.h"
#include "filters/rtf/rtf.enu.h"

namespace rtf::reading {
namespace {

constexpr char kFragmentFormat[] = "Brixa::UnhandledRTFCode";

int32_t SendLink(const flt::CFromFilter& out, const Link& link, const char* style) {
  if (link.code == TF_WWW_URL_LINK) return out.Send(link.code, link.target.c_str(), style);
  const FLTJUMPLINK jump{.style = style, .destination = link.target.c_str()};
  return out.Send(link.code, &jump);
}

// Paragraphs are joined by one space, so "a" and "b" become "a b". The text of a note follows the
// item that it belongs to.
void AppendPlainText(const Paragraph& paragraph, std::string& text) {
  if (!text.empty()) text += ' ';
  for (const Item& item : paragraph.items) {
    if (item.code == TF_TEXT) text += flt::ToSingleLine(item.text);
    if (item.note) text += ' ' + PlainText(*item.note);
  }
}

// Returns false for tables. Infobases ignore page breaks in them.
bool HasPageBreak(const Block& block) {
  const Paragraph* const paragraph = std::get_if<Paragraph>(&block);
  return paragraph && std::ranges::count(paragraph->items, TF_PAGE_BREAK, &Item::code) > 0;
}

// Returns null if the block is a table whose first cell is empty.
const Paragraph* FindFirstParagraph(const Block& block) {
  const Table* const table = std::get_if<Table>(&block);
  if (!table) return &std::get<Paragraph>(block);
  // Needs a table with at least one row and one cell. ParagraphBuilder::EndRow ensures this,
  // because it adds no row without cells.
  const std::vector<Paragraph>& cell = table->rows[0].cells[0];
  return cell.empty() ? nullptr : &cell[0];
}

}  // namespace

// "a\tb" is sent as the text "a", TF_TAB and the text "b". A tab at either end passes an empty
// piece to out.SendText.
void Receiver::SendText(std::string_view text) const {
  size_t start = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != kTabByte && text[i] != kLineEndByte) continue;
    out.SendText(text.substr(start, i - start));
    out.Send(text[i] == kTabByte ? TF_TAB : TF_END_LINE);
    start = i + 1;
  }
  out.SendText(text.substr(start));
}

void ParagraphAndTableImporter::SendBlocks(const Blocks& blocks) {
  bool followsBlock = false;
  for (const Block& block : blocks) {
    const bool isSeparated = followsTable_ && std::holds_alternative<Paragraph>(block);
    // TF_END_PARA separates blocks, so it is sent before each visible block but the first.
    // Invisible blocks don't count, though their items are still sent. A paragraph after a table
    // needs no separator.
    if (IsBlockVisible(block) && std::exchange(followsBlock, true) && !isSeparated) out_.Send(TF_END_PARA);
    SendBlock(block);
  }
}

bool ParagraphAndTableImporter::IsBlockVisible(const Block& block) {
  const Paragraph* paragraph = std::get_if<Paragraph>(&block);
  return !paragraph || paragraph->IsVisible();
}

void ParagraphAndTableImporter::SendBlock(const Block& block) {
  if (const Paragraph* paragraph = std::get_if<Paragraph>(&block)) return SendParagraph(*paragraph);
  SendTable(std::get<Table>(block));
}

void ParagraphAndTableImporter::SendTable(const Table& table) {
  const TableGrid grid = MakeGrid(table);
  // If the receiver doesn't support tables, it gets the paragraphs of all cells one after another.
  const bool isTaken = out_.Send(TF_BEGIN_TABLE, nullptr, FLTTABLE_AUTOMATIC) == 0;
  bool followsParagraph = false;
  for (const std::vector<GridCell>& row : grid.rows) {
    if (isTaken) out_.Send(TF_BEGIN_ROW);
    for (const GridCell& cell : row) {
      if (isTaken) out_.Send(TF_BEGIN_CELL, &cell.format, cell.attributes.Pack());
      // In a real table, each cell starts afresh. If the table was refused, the flag lives on
      // across cells, so two cells with one paragraph each are still separated by one TF_END_PARA.
      followsParagraph &= !isTaken;
      for (const Paragraph* paragraph : cell.paragraphs) {
        if (paragraph->IsVisible() && std::exchange(followsParagraph, true)) out_.Send(TF_END_PARA);
        SendParagraph(*paragraph);
      }
    }
  }
  if (table.hadNestedTable) {
    uint32_t record = 0;
    out_.Send(TF_GET_RECORD_COUNT, &record);
    const tagFLTPOSINFO position = receiver_.tokens.GetPosition();
    out_.FltLogMessage(msg::kNestedTableMerged, &position, {record});
  }
  if (isTaken) out_.Send(TF_END_TABLE, &grid.format);
  // Must come after the cells, because SendParagraph clears the flag.
  followsTable_ = isTaken;
}

void ParagraphAndTableImporter::SendParagraph(const Paragraph& paragraph) {
  followsTable_ = false;
  if (paragraph.IsVisible()) SendParagraphFormat(paragraph);
  for (const Item& item : paragraph.items) SendItem(item);
  SetLink(nullptr);
  SetStyle(nullptr);
  // After the reset, the next text sends its format even if that is empty, which ends the old one.
  // If the last format was empty, there is nothing to end, so it is kept.
  if (characters_ && characters_->mask) characters_.reset();
}

void ParagraphAndTableImporter::SendParagraphFormat(const Paragraph& paragraph) {
  const ParagraphState& state = paragraph.state;
  Style* const style = state.style;
  // A refusal is stored in the style itself, so the receiver isn't asked again for the next
  // paragraph with it. IsDirect then makes its formats direct ones.
  if (style && !style->isLevel && !style->isRejected)
    style->isRejected = out_.Send(TF_PARA_STYLE, style->name.c_str()) != 0;
  paragraphStyle_ = style;

  flt::CFltPara base, wanted;
  // The formats of a style that the receiver applies are the base to compare with. Those of a
  // style that it doesn't apply count as wanted and are sent with the paragraph's own.
  if (style) (IsDirect(*style) ? wanted : base) = style->paragraph;
  wanted.Merge(state.GetFormat(receiver_.formatter.GetDefaultTabWidth()));
  wanted.joinBorders(state.sharesBoxAbove, state.sharesBoxBelow, state.borderBetween);
  const auto hasTab = [](const Item& item) { return item.text.find(kTabByte) != std::string::npos; };
  if (std::ranges::any_of(paragraph.items, hasTab)) flt::FltAddHangingTab(&wanted);
  flt::CFltPara format = GetFormatChanges(base, wanted);
  // What the style doesn't set comes from the level, so formats that only undo the level's must stay.
  if (style && !IsDirect(*style) && !hasOtherLevel_) format.RemoveInherited(style->paragraph);
  if (format.mask) out_.Send(TF_PARAFORMAT, &format);
}

void ParagraphAndTableImporter::SendItem(const Item& item) {
  if (item.code == TF_JUMPDEST) {
    out_.Send(item.code, item.text.c_str());
  } else if (item.code == TF_PAGE_BREAK) {
    out_.Send(item.code);
  } else if (item.code == TFX_UNHANDLED_DATA) {
    // Refers to the flag in the shared Receiver. Once a fragment isn't handled, no more are sent,
    // neither from the body nor from notes. Other errors don't stop them.
    bool& isTaken = receiver_.acceptsFragments;
    isTaken = isTaken && out_.Send(item.code, kFragmentFormat, item.text.c_str()) != TFERR_NOT_HANDLED;
  } else if (item.note) {
    SendNote(item);
  } else {
    SetLink(item.attributes.link);
    SetAttributes(item.attributes);
    if (item.code == TF_TEXT) return receiver_.SendText(item.text);
    if (item.code == TF_GENERATE) return out_.Send(item.code, nullptr, item.generated), void();
    // Items with any other code must have a placement, because it is dereferenced here.
    out_.Send(item.code, item.text.c_str(), &item.placement->frame);
  }
}

void ParagraphAndTableImporter::SendNote(const Item& item) {
  SetLink(nullptr);
  const FLTPOPUPLINK popup;
  // If the receiver refuses popups, the note goes into the text itself: the mark "1" and the note
  // "See above" become "1 See above ".
  if (out_.Send(TF_POPUP_LINK, &popup) != 0) {
    SetAttributes(item.attributes);
    return receiver_.SendText(item.text + ' ' + PlainText(*item.note) + ' ');
  }
  // A new importer keeps the note's link, style and format state apart from the state of the
  // surrounding paragraph. The note is sent before the mark, which is the text of the link.
  ParagraphAndTableImporter(receiver_).SendBlocks(*item.note);
  out_.Send(TF_START_LINK_TEXT);
  SetAttributes(item.attributes);
  receiver_.SendText(item.text);
  out_.Send(TF_END_LINK);
}

void ParagraphAndTableImporter::SetLink(const std::shared_ptr<const Link>& link) {
  // Compares pointers, not contents. Items that share one Link object stay within one link, and
  // since link_ is set even after a refusal, a refused link isn't offered again for the next of
  // them.
  if (link == link_) return;
  if (std::exchange(isLinkOpen_, false)) out_.Send(TF_END_LINK);
  link_ = link;
  if (!link) return;
  const char* const style = link->style.empty() ? nullptr : link->style.c_str();
  int32_t answer = SendLink(out_, *link, style);
  // The link matters more than its look, so if its style isn't defined, it is sent once more
  // without a style.
  if (answer == TFERR_NOT_DEFINED && style) answer = SendLink(out_, *link, nullptr);
  isLinkOpen_ = answer == 0;
}

void ParagraphAndTableImporter::SetStyle(Style* style) {
  if (style == style_) return;
  // style_ holds only a style that the receiver has accepted, so a refused one is never ended.
  if (style_) out_.Send(TF_END_CHAR_STYLE, std::exchange(style_, nullptr)->name.c_str());
  if (!style || style->isRejected) return;
  style->isRejected = out_.Send(TF_CHAR_STYLE, style->name.c_str()) != 0;
  if (!style->isRejected) style_ = style;
}

bool ParagraphAndTableImporter::IsDirect(const Style& style) const {
  // A level's formats reach the text only in a record that has this level. In notes levelStyle_ is
  // null, so there the formats of all level styles are direct.
  return style.isRejected || (style.isLevel && &style != levelStyle_);
}

void ParagraphAndTableImporter::SetAttributes(const TextAttributes& attributes) {
  // Comes first, because it may mark the style as rejected, which IsDirect reads below.
  SetStyle(attributes.style);
  flt::CFltChar base, wanted;
  // The order sets the priority: the character style is merged after the paragraph style, and the
  // item's own format after both.
  for (const Style* style : {paragraphStyle_, static_cast<const Style*>(attributes.style)}) {
    if (!style) continue;
    if (IsDirect(*style)) {
      wanted.Merge(style->characters);
    } else {
      base.Merge(style->characters);
    }
  }
  wanted.Merge(attributes.format);
  // For symbols and foreign letters, the font is always sent, even if the style specifies the same font. The
  // infobase may already have a style with this name from another document, and the font of that style may
  // lack these characters.
  if (wanted.mask & TAVCHAR_FONT && wanted.charSet >= kSymbolCharacters) base.mask &= ~TAVCHAR_FONT;
  const flt::CFltChar format = GetFormatChanges(base, wanted);
  if (format != characters_) out_.Send(TF_CHARFORMAT, &characters_.emplace(format));
}

bool RecordSender::SendPageBreakBefore(const Block& block) {
  const Paragraph* const paragraph = FindFirstParagraph(block);
  const uint64_t pageBreak = paragraph ? paragraph->state.pageBreak : 0;
  // Paragraphs with the same nonzero number belong to the same break. With 1, 1, 2, a page begins
  // at the first 1 and at the 2. At the start of the document the number is only remembered,
  // because there is no record to end.
  if (!pageBreak || std::exchange(lastPageBreak_, pageBreak) == pageBreak || last_ == Last::kNothing)
    return false;
  if (!std::exchange(hasPageBreak_, true)) out_.Send(TF_PAGE_BREAK);
  return true;
}

void RecordSender::SendRecordBlock(const Block& block) {
  // Runs before BeginRecord, so the page break still lands in the record that it ends.
  const bool startsPage = IsBlockVisible(block) && SendPageBreakBefore(block);
  if (std::holds_alternative<Table>(block)) {
    if (last_ != Last::kNothing) BeginRecord();
    last_ = Last::kTable;
  } else if (IsBlockVisible(block)) {
    last_ = BeginParagraph(std::get<Paragraph>(block), startsPage);
  } else {
    // A record can have only one page break. So if a page is blank, it becomes a record of its own.
    if (hasPageBreak_ && HasPageBreak(block)) BeginRecord();
    last_ = Last::kText;  // After a page break, text always begins a new record, even if it follows a table.
  }
  SendBlock(block);
  hasPageBreak_ |= HasPageBreak(block);
}

void RecordSender::BeginRecord() {
  // An empty paragraph between a table and the end of its record isn't displayed. So a blank line needs a
  // character. Before a page break, no blank line is necessary.
  if (std::exchange(isBlankLineAfterTable_, false) && !hasPageBreak_) out_.SendText(" ");
  out_.Send(TF_RECORD_NEW);
  hasPageBreak_ = false;
  // The level belongs to one record only. Until Apply succeeds again, the formats of level styles
  // are sent directly.
  levelStyle_ = nullptr;
  hasOtherLevel_ = false;
}

RecordSender::Last RecordSender::BeginParagraph(const Paragraph& paragraph, bool startsPage) {
  const ParagraphState& state = paragraph.state;
  // The paragraph's own number wins. If it is -1 and the style has 2, the result is 2.
  const int32_t number =
      state.outlineNumber < 0 && state.style ? state.style->outlineNumber : state.outlineNumber;
  // A paragraph without content is never a heading, because it would be a blank line in the table of
  // contents.
  const bool isHeading = paragraph.hasContent && levels_.HasLevel(number);
  // An empty paragraph after a heading doesn't join it but begins a record.
  const bool joinsPreviousRecord =
      avoidsEmptyRecords_ && !paragraph.hasContent && (last_ == Last::kText || last_ == Last::kTable);
  // Text that follows a table stays in the table's record, unless it is a heading or begins a
  // page.
  if (!startsPage && (joinsPreviousRecord || (last_ == Last::kTable && !isHeading))) {
    isBlankLineAfterTable_ = followsTable_ && !paragraph.hasContent;
    if (!followsTable_) out_.Send(TF_END_PARA);
    return Last::kText;
  }
  if (last_ != Last::kNothing) BeginRecord();
  if (!isHeading) return Last::kText;
  if (levels_.Apply(number, state.style)) {
    levelStyle_ = state.style;
    // Mirrors the choice in Apply, which uses the style's own level only under the opposite
    // condition. It must be evaluated after Apply, which may have just renamed a placeholder to
    // this style's name.
    hasOtherLevel_ = state.style && (IsNormalStyle(state.style->name) || !levels_.IsLevel(state.style->name));
  }
  return Last::kHeading;
}

std::string PlainText(const Blocks& blocks) {
  std::string text;
  for (const Block& block : blocks) {
    if (const Paragraph* paragraph = std::get_if<Paragraph>(&block)) {
      AppendPlainText(*paragraph, text);
      continue;
    }
    for (const Row& row : std::get<Table>(block).rows)
      for (const std::vector<Paragraph>& cell : row.cells)
        for (const Paragraph& paragraph : cell) AppendPlainText(paragraph, text);
  }
  return text;
}

}  // namespace rtf::reading
