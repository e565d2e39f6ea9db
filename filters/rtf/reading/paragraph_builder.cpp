/*
 * Collects items into paragraphs, paragraphs into cells, and cells into rows and tables, and hands
 * finished blocks to onBlock_ in document order. The latest paragraph outside a table is held back
 * in last_, because the one after it can still change its borders and spacing. A table goes out
 * when a paragraph outside it arrives or the story ends. FinishStory must be called at the end, or
 * the blocks that are held back are lost.
 */
#include "filters/rtf/reading/paragraph_builder.h"

#include <algorithm>
#include <utility>

#include "filters/kit/footnote_mark_detection.h"
#include "filters/kit/word_processor_field_parser.h"

namespace rtf::reading {
namespace {

void AdjustAdjacentParagraphs(Paragraph& above, Paragraph& below) {
  if (flt::FltShareBorderBox(above.state.GetFormat(0), below.state.GetFormat(0)))
    above.state.sharesBoxBelow = below.state.sharesBoxAbove = true;
  // Two paragraphs without a style also count as having the same one. Each then gives up spacing
  // only if its own state asks for it.
  if (above.state.style != below.state.style) return;
  if (above.state.omitsSpaceWithinStyle) above.state.format.removeSpacing(false, true);
  if (below.state.omitsSpaceWithinStyle) below.state.format.removeSpacing(true, false);
}

void Append(Paragraph&& paragraph, std::vector<Paragraph>& cell) {
  if (!cell.empty()) AdjustAdjacentParagraphs(cell.back(), paragraph);
  cell.push_back(std::move(paragraph));
}

}  // namespace

void ParagraphBuilder::Add(Item item, const ParagraphState& format) {
  std::vector<Item>& items = paragraph_.items;
  if (item.IsContent()) {
    paragraph_.hasContent = true;
    paragraph_.hasOnlyNumber = false;
    // Each content item overwrites the state, so a paragraph that ends without a mark has the
    // format of its last content. EndParagraph replaces it with the format of the mark.
    paragraph_.state = format;
  }
  if (item.code == TF_TEXT && !items.empty() && items.back().code == TF_TEXT &&
      items.back().attributes == item.attributes) {
    items.back().text += item.text;
  } else {
    items.push_back(std::move(item));
  }
}

void ParagraphBuilder::AddAccent(char32_t accent) {
  if (!paragraph_.items.empty() && paragraph_.items.back().code == TF_TEXT)
    platform::AppendTransliterated(accent, &paragraph_.items.back().text);
}

// A number of only spaces shows nothing, so its content is removed and the paragraph counts as
// empty again. Items that aren't content stay.
void ParagraphBuilder::EndListNumber() {
  const auto shows = [](const Item& item) {
    return item.IsContent() && (item.code != TF_TEXT || !std::ranges::all_of(item.text, platform::IsSpace));
  };
  paragraph_.hasOnlyNumber = std::ranges::any_of(paragraph_.items, shows);
  if (paragraph_.hasOnlyNumber) return;
  std::erase_if(paragraph_.items, std::mem_fn(&Item::IsContent));
  paragraph_.hasContent = false;
}

bool ParagraphBuilder::RemoveTextAfterPageNumber() {
  std::vector<Item>& items = paragraph_.items;
  std::string removed;
  for (auto item = items.rbegin(); item != items.rend(); ++item) {
    if (item->generated == flt::kGeneratedPageNumber) {
      // base() points behind the page number, so the number stays and only the text after it goes.
      // For a page number followed by " of ", that text is removed, and pageCountAt_ is the index
      // of the next item to be added.
      items.erase(item.base(), items.end());
      pageCountAt_ = items.size();
      textBeforePageCount_ = std::move(removed);
      return true;
    }
    removed.insert(0, item->text);
    if (item->code != TF_TEXT || item->text.find(kTabByte) != std::string::npos ||
        removed.size() > flt::kMaxTextBeforePageCount)
      break;
  }
  return false;
}

std::optional<Item> ParagraphBuilder::TakeNoteMark() {
  std::vector<Item>& items = paragraph_.items;
  if (items.empty() || items.back().code != TF_TEXT) return std::nullopt;
  // IsNoteMark also gets the character before the mark: 'd' after "word", or '\0' if there is no
  // earlier item or it has no text.
  const std::string& before = items.size() > 1 ? items[items.size() - 2].text : std::string();
  if (!flt::IsNoteMark(items.back().text, items.back().attributes.format.offset < 0,
                       before.empty() ? '\0' : before.back()))
    return std::nullopt;
  Item mark = std::move(items.back());
  items.pop_back();
  return mark;
}

void ParagraphBuilder::EndParagraph(const ParagraphState& format) {
  // A page break directly before this paragraph mark has already ended the paragraph.
  if (std::exchange(paragraph_.followsPageBreak, false) && !paragraph_.hasContent) return;
  paragraph_.state = format;
  paragraph_.hasMark = true;
  StoreParagraph();
}

void ParagraphBuilder::EndCell(ParagraphState format) {
  format.isInTable = true;
  EndParagraph(format);
  // The cell is added even if it is empty, so that the cells after it keep their places in the
  // row.
  row_.push_back(std::exchange(cell_, {}));
}

void ParagraphBuilder::EndUnmarkedParagraph() {
  if (paragraph_.hasContent) StoreParagraph();
}

void ParagraphBuilder::BreakPage(bool isInTable) {
  Paragraph next;
  // Without real content, the items move behind the break, and the break gets a paragraph of its
  // own. So a list number "1." appears on the new page, next to its text.
  if (!paragraph_.hasContent || paragraph_.hasOnlyNumber) {
    next = std::exchange(paragraph_, {});
    paragraph_.state.isInTable = isInTable;
  }
  paragraph_.items.push_back({.code = TF_PAGE_BREAK});
  StoreParagraph();
  SendLastParagraph();  // Borders don't continue on the next page, so this paragraph doesn't depend on the
                        // next one.
  paragraph_ = std::move(next);
  paragraph_.followsPageBreak = true;
}

void ParagraphBuilder::EndRow() {
  if (paragraph_.hasContent) Append(std::exchange(paragraph_, {}), cell_);
  if (!cell_.empty()) row_.push_back(std::exchange(cell_, {}));
  if (row_.empty()) return;
  // A row without a definition takes that of the row above.
  if (definition_.cells.empty() && !table_.rows.empty()) definition_ = table_.rows.back().definition;
  if (!definition_.cells.empty()) {
    table_.rows.push_back({definition_, std::exchange(row_, {})});
    return;
  }
  // With no definition at all, the cells become ordinary paragraphs. They bypass StoreParagraph,
  // which would put them back into a cell because they are marked as in a table.
  for (std::vector<Paragraph>& cell : std::exchange(row_, {}))
    for (Paragraph& paragraph : cell) SendParagraph(std::move(paragraph));
}

void ParagraphBuilder::FinishStory() {
  EndUnmarkedParagraph();
  EndTable();
  SendLastParagraph();
  // Items without content that are left over, after the last mark for example, still go out as a
  // final block.
  if (!paragraph_.items.empty()) onBlock_(std::exchange(paragraph_, {}));
}

void ParagraphBuilder::StoreParagraph() {
  Paragraph paragraph = std::exchange(paragraph_, {});
  // Taken and cleared at once, so the index can't apply to the next paragraph. SIZE_MAX stands for
  // no index and fails the check below.
  const size_t afterPageCount = std::exchange(pageCountAt_, std::nullopt).value_or(SIZE_MAX);
  if (afterPageCount < paragraph.items.size() && paragraph.items[afterPageCount].code == TF_TEXT) {
    std::string& text = paragraph.items[afterPageCount].text;
    text.erase(0, flt::GetPageUnitLength(textBeforePageCount_, text));
    if (text.empty()) paragraph.items.erase(paragraph.items.begin() + afterPageCount);
  }
  if (paragraph.state.isInTable) return Append(std::move(paragraph), cell_);
  EndTable();
  SendParagraph(std::move(paragraph));
}

void ParagraphBuilder::SendParagraph(Paragraph&& paragraph) {
  // Must precede SendLastParagraph, because the adjustment changes both paragraphs.
  if (last_) AdjustAdjacentParagraphs(*last_, paragraph);
  SendLastParagraph();
  last_ = std::move(paragraph);
}

void ParagraphBuilder::SendLastParagraph() {
  if (last_) onBlock_(std::move(*last_));
  // An optional that was moved from still has a value, so without the reset the paragraph would be
  // sent twice.
  last_.reset();
}

void ParagraphBuilder::EndTable() {
  EndRow();
  if (table_.rows.empty()) return;
  // The paragraph before the table must go out first. This also keeps it from being adjusted to
  // the one after the table.
  SendLastParagraph();
  onBlock_(std::exchange(table_, {}));
}

}  // namespace rtf::reading
