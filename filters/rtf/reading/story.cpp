#include "filters/rtf/reading/story.h"

#include <algorithm>
#include <utility>

namespace rtf::reading {
namespace {

void Meet(Paragraph& above, Paragraph& below) {
  if (flt::FltHaveOneBox(above.state.Resolve(0), below.state.Resolve(0)))
    above.state.sharesBoxBelow = below.state.sharesBoxAbove = true;
  if (above.state.style != below.state.style) return;
  if (above.state.joinsItsStyle) above.state.format.dropSpace(false, true);
  if (below.state.joinsItsStyle) below.state.format.dropSpace(true, false);
}

void Append(Paragraph&& paragraph, std::vector<Paragraph>& cell) {
  if (!cell.empty()) Meet(cell.back(), paragraph);
  cell.push_back(std::move(paragraph));
}

}  // namespace

void Story::Add(Item item, const ParagraphState& state) {
  std::vector<Item>& items = paragraph_.items;
  if (item.IsContent()) {
    paragraph_.hasContent = true;
    paragraph_.state = state;
  }
  if (item.code == TF_TEXT && !items.empty() && items.back().code == TF_TEXT &&
      items.back().look == item.look) {
    items.back().text += item.text;
  } else {
    items.push_back(std::move(item));
  }
}

void Story::DropBlankContent() {
  const auto shows = [](const Item& item) {
    return item.IsContent() && (item.code != TF_TEXT || !std::ranges::all_of(item.text, platform::IsSpace));
  };
  if (std::ranges::any_of(paragraph_.items, shows)) return;
  std::erase_if(paragraph_.items, std::mem_fn(&Item::IsContent));
  paragraph_.hasContent = false;
}

void Story::EndParagraph(const ParagraphState& state) {
  paragraph_.state = state;
  paragraph_.hasMark = true;
  Place();
}

void Story::EndCell(const ParagraphState& state) {
  paragraph_.state = state;
  paragraph_.hasMark = true;
  Append(std::exchange(paragraph_, {}), cell_);
  row_.push_back(std::exchange(cell_, {}));
}

void Story::BreakOff() {
  if (paragraph_.hasContent) Place();
}

void Story::EndRow() {
  if (paragraph_.hasContent) Append(std::exchange(paragraph_, {}), cell_);
  if (!cell_.empty()) row_.push_back(std::exchange(cell_, {}));
  if (row_.empty()) return;
  if (definition_.cells.empty() && !table_.rows.empty()) definition_ = table_.rows.back().definition;
  if (!definition_.cells.empty()) {
    table_.rows.push_back({definition_, std::exchange(row_, {})});
    return;
  }
  for (std::vector<Paragraph>& cell : std::exchange(row_, {}))
    for (Paragraph& paragraph : cell) Give(std::move(paragraph));
}

void Story::End() {
  BreakOff();
  EndTable();
  GiveLast();
  if (!paragraph_.items.empty()) take_(std::exchange(paragraph_, {}));
}

void Story::Place() {
  Paragraph paragraph = std::exchange(paragraph_, {});
  if (paragraph.state.isInTable) return Append(std::move(paragraph), cell_);
  EndTable();
  Give(std::move(paragraph));
}

void Story::Give(Paragraph&& paragraph) {
  if (last_) Meet(*last_, paragraph);
  GiveLast();
  last_ = std::move(paragraph);
}

void Story::GiveLast() {
  if (last_) take_(std::move(*last_));
  last_.reset();
}

void Story::EndTable() {
  EndRow();
  if (table_.rows.empty()) return;
  GiveLast();
  take_(std::exchange(table_, {}));
}

}  // namespace rtf::reading
