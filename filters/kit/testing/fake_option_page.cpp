/*
 * Simulates a user who works with an option page. An action first changes the stored controls and
 * then notifies the `ActiveOptionPage`, so that the page finds the new state when it asks for it.
 * The writer is bound to `block_`, which is the block that `ClickOk` formats.
 */
#include "filters/kit/testing/fake_option_page.h"

#include <algorithm>

namespace flt {

void FakeOptionPage::PrepareOptions(tagTOOLSESSION* tool, std::string_view options) {
  std::vector<OptionBlock> blocks = ParseOptionString(options);
  // Copies the block, because `blocks` ends with this function. If the options have no such block,
  // `block_` keeps its initial value.
  if (const OptionBlock* given = FindOptionBlock(blocks, kOptionsBlock)) block_ = *given;
  reader_ = MakeBlockOptionReader(block_);
  writer_ = MakeBlockOptionWriter(&block_);
  data_ = {.tool = tool,
           .reader = reader_.get(),
           .writer = writer_.get(),
           .flags = FLTOPT_MAIN_TOOL | FLTOPT_RETURNS_STRING,
           .callerValue = 1};
}

void FakeOptionPage::Open(OptionPage page) {
  page_ = std::move(page);
  page_.reader = data_.reader;
  page_.writer = data_.writer;
  open_.emplace(page_, data_.flags, *this);
}

void FakeOptionPage::Click(int control) {
  controls_[control].checked = !controls_[control].checked;
  for (const OptionRow& row : page_.rows) {
    if (!std::ranges::count(row.items, control, &RowItem::control)) continue;
    // Items of the same row exclude each other. The clicked item ends up checked even if the
    // toggle above has just cleared it.
    for (const RowItem& button : row.items) controls_[button.control].checked = button.control == control;
  }
  open_->OnCommand(control);
}

void FakeOptionPage::Type(int control, std::string_view text) {
  SetText(control, text);
  // Sets the number as well as the text, because a page can read either.
  SetNumber(control, static_cast<int>(ParseLeadingNumber(text)));
  open_->OnCommand(control);
}

void FakeOptionPage::Select(int control, int row) {
  SetSelection(control, row);
  open_->OnCommand(control);
}

std::string FakeOptionPage::ClickOk() {
  if (!open_->OnLeave()) return "refused";
  open_->Apply();
  return FormatOptionString({block_});
}

void FakeOptionPage::SetRows(int control, const std::vector<std::vector<std::string>>& rows) {
  controls_[control].rows = rows;
  controls_[control].selection = -1;
}

void FakeOptionPage::SetTree(int control, const std::vector<RowItem>& boxes) {
  for (const RowItem& box : boxes) {
    // Only leaves get an index, depth first: a group with two children and then a single box give
    // 0, 1 and 2. The recursion appends to one vector, so it must not be cleared here.
    if (box.children.empty()) controls_[control].boxes.push_back(box.isCheckedByDefault);
    SetTree(control, box.children);
  }
}

bool FakeOptionPage::ShowMessage(std::string_view text, std::string_view, MessageKind) {
  asked.emplace_back(text);
  return answer;
}

}  // namespace flt
