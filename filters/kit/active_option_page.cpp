/*
 * Shows the rows of an option page in its controls and writes the values back on Apply. The
 * constructor fills the controls from the stored values or the defaults, and records each stored
 * value together with what the control then returns. Apply compares the controls with these
 * records. UpdateEnabledRows runs after the rows are filled and after each command, because rows
 * can depend on check boxes. The page passed to the constructor must outlive the object, as the
 * records point to its rows.
 */
#include "filters/kit/active_option_page.h"

#include <algorithm>

#include "platform/code_page.h"

namespace flt {
namespace {

// Returns the index of the item with this value, or -1 if there is none.
int FindItem(const OptionRow& row, std::string_view value) {
  const auto found = std::ranges::find_if(
      row.items, [&](const RowItem& item) { return platform::EqualNoCase(item.value, value); });
  return found == row.items.end() ? -1 : static_cast<int>(found - row.items.begin());
}

// Item 0 is the value for off and item 1 the value for on. A value that matches no item is read as
// a number: with the items "0" and "1", a stored "5" counts as "1" and checks the box.
bool IsOn(const OptionRow& check, const std::string& value) {
  if (const int item = FindItem(check, value); item >= 0) return item == 1;
  return FindItem(check, ParseLeadingNumber(value) ? "1" : "0") == 1;
}

// Only items without children are boxes. Their order here is the index that GetValue later passes
// to IsBoxChecked. The pointers are valid only while no vector in the tree changes its size.
void CollectBoxes(std::vector<RowItem>& items, std::vector<RowItem*>* boxes) {
  for (RowItem& item : items) {
    if (item.children.empty()) boxes->push_back(&item);
    CollectBoxes(item.children, boxes);
  }
}

}  // namespace

ActiveOptionPage::ActiveOptionPage(const OptionPage& page, uint32_t flags, PageControls& controls)
    : page_(page), controls_(controls) {
  for (const OptionRow& row : page.rows) {
    // The hidden row gets no record, so Apply doesn't write it.
    if (platform::EqualNoCase(row.option, kPassPhraseOption) && !(flags & FLTOPT_RETURNS_STRING)) {
      controls.Show(row.control, false);
    } else if (row.kind == OptionRow::kTree) {
      ShowOptionTree(row);
    } else if (row.kind != OptionRow::kPlain) {
      ShowOptionRow(row);
    }
  }
  UpdateEnabledRows();
  // Runs last so that it finds filled controls. A value that it changes here differs from the
  // record, so Apply writes it.
  if (page.procedure) page.procedure->OnOpen(controls);
}

std::optional<std::string> ActiveOptionPage::ReadStoredValue(const OptionRow& row,
                                                             const std::string& option) const {
  return page_.reader ? page_.reader->Read(row.section, option) : std::nullopt;
}

void ActiveOptionPage::ShowOptionRow(const OptionRow& row) {
  const std::optional<std::string> stored = ReadStoredValue(row, row.option);
  // For the remaining rows, an empty stored value counts as missing, and the default is shown.
  const bool takesEmpty =
      row.kind == OptionRow::kText || row.kind == OptionRow::kPath || FindItem(row, "") >= 0;
  SetValue(row, stored && (takesEmpty || !stored->empty()) ? *stored : row.defaultValue);
  // The value is read back because the control can change it. With a unit of 1000, a stored "1500"
  // shows 1 and reads back as "1000". Apply then sees no change and keeps "1500".
  shownOptions_.push_back({&row, row.option, 0, stored, GetValue(row, 0)});
}

void ActiveOptionPage::ShowOptionTree(const OptionRow& row) {
  // This is a copy, because stored values replace the default check marks. Each box is an option
  // of its own, named by its value.
  std::vector<RowItem> tree = row.items;
  std::vector<RowItem*> boxes;
  CollectBoxes(tree, &boxes);
  for (size_t i = 0; i < boxes.size(); ++i) {
    const std::optional<std::string> stored = ReadStoredValue(row, boxes[i]->value);
    if (stored) boxes[i]->isCheckedByDefault = ParseLeadingNumber(*stored) != 0;
    shownOptions_.push_back({&row, boxes[i]->value, i, stored, boxes[i]->isCheckedByDefault ? "1" : "0"});
  }
  controls_.SetTree(row.control, tree);
}

void ActiveOptionPage::SetValue(const OptionRow& row, const std::string& value) {
  const int item = FindItem(row, value) >= 0 ? FindItem(row, value) : FindItem(row, row.defaultValue);
  switch (row.kind) {
    case OptionRow::kCheck:
      return controls_.SetChecked(row.control, IsOn(row, value));
    case OptionRow::kNumber:
      controls_.SetRange(row.control, row.min, row.max, row.step);
      // The limits are in displayed units, so the division comes first. Clamping in 64 bits keeps
      // large numbers from being cut off in the conversion to int. With a unit of 1000 and a
      // maximum of 60, "90000" shows 60.
      return controls_.SetNumber(
          row.control, static_cast<int>(std::clamp<int64_t>(ParseLeadingNumber(value) / row.storedUnit,
                                                            row.min, row.max)));
    case OptionRow::kRadio:
      for (int i = 0; i < std::ssize(row.items); ++i) controls_.SetChecked(row.items[i].control, i == item);
      return;
    case OptionRow::kChoice: {
      std::vector<std::vector<std::string>> texts;
      for (const RowItem& choice : row.items) texts.push_back({choice.text});
      controls_.SetRows(row.control, texts);
      return controls_.SetSelection(row.control, item);
    }
    default:
      return controls_.SetText(row.control, value);
  }
}

std::string ActiveOptionPage::GetValue(const OptionRow& row, size_t boxIndex) {
  switch (row.kind) {
    case OptionRow::kCheck:
      // The state of the box serves as the index 0 or 1, in line with IsOn. An exception is thrown
      // if the row has no item for it.
      return row.items.at(controls_.IsChecked(row.control)).value;
    case OptionRow::kNumber:
      return std::to_string(int64_t{controls_.GetNumber(row.control)} * row.storedUnit);
    case OptionRow::kRadio:
      for (const RowItem& button : row.items) {
        if (controls_.IsChecked(button.control)) return button.value;
      }
      return row.defaultValue;
    case OptionRow::kChoice: {
      const int item = controls_.GetSelection(row.control);
      return item >= 0 && item < std::ssize(row.items) ? row.items[item].value : row.defaultValue;
    }
    case OptionRow::kTree:
      return controls_.IsBoxChecked(row.control, boxIndex) ? "1" : "0";
    default:
      return controls_.GetText(row.control);
  }
}

void ActiveOptionPage::UpdateEnabledRows() {
  const auto holds = [&](const OptionRow::Condition& condition) {
    // A condition without a control depends on the stored option instead.
    return condition.isOn == (condition.control ? controls_.IsChecked(condition.control)
                                                : FltOptGetInt(page_.reader, condition.option, 0) != 0);
  };
  // If two check boxes disable each other and both are checked, both must stay enabled. Otherwise, the user
  // couldn't clear either of them.
  const auto isDeadlocked = [&](const OptionRow& row, const OptionRow::Condition& condition) {
    // Suppose A needs B to be off and B needs A to be off. If both are checked, this holds for
    // each of them. If only B is checked, it doesn't hold for A, which is disabled.
    return !condition.isOn && row.kind == OptionRow::kCheck && controls_.IsChecked(row.control) &&
           std::ranges::any_of(page_.rows, [&](const OptionRow& other) {
             return other.control == condition.control &&
                    std::ranges::count(other.conditions, row.control, &OptionRow::Condition::control);
           });
  };
  for (const OptionRow& row : page_.rows) {
    if (row.conditions.empty()) continue;
    const bool enabled = std::ranges::all_of(
        row.conditions, [&](const auto& one) { return holds(one) || isDeadlocked(row, one); });
    for (const int control : {row.control, row.browseButton}) {
      if (control) controls_.Enable(control, enabled);
    }
    for (const RowItem& item : row.items) {
      if (item.control) controls_.Enable(item.control, enabled);
    }
  }
}

void ActiveOptionPage::OnCommand(int control) {
  for (const OptionRow& row : page_.rows) {
    if (row.kind != OptionRow::kPath || row.browseButton != control) continue;
    const std::string start = controls_.GetText(row.control);
    const auto chosen = row.fileTypes.empty() ? controls_.ChooseFolder("", start)
                                              : controls_.ChooseFile("", row.fileTypes, start);
    if (chosen) controls_.SetText(row.control, *chosen);
  }
  UpdateEnabledRows();
  if (page_.procedure) page_.procedure->OnCommand(controls_, control);
}

bool ActiveOptionPage::OnLeave() {
  return !page_.procedure || page_.procedure->OnLeave(controls_);
}

int32_t ActiveOptionPage::Apply() {
  int32_t result = 0;
  for (const ShownOption& shown : shownOptions_) {
    const std::string now = GetValue(*shown.row, shown.boxIndex);
    // An unchanged value is written as it was stored, or not at all if nothing was stored. A
    // default that was merely shown is therefore not saved.
    const std::optional<std::string> value = now == shown.initialValue ? shown.storedValue : now;
    if (!value || !page_.writer) continue;
    page_.writer->BeginSection(shown.row->section, false);
    result = page_.writer->WriteEntry(shown.option, *value);
  }
  if (page_.writer && !shownOptions_.empty()) page_.writer->BeginSection("", false);
  if (page_.procedure) page_.procedure->OnApply(controls_);
  return result;
}

}  // namespace flt
