#include "filters/kit/option_pages.h"

namespace flt {
namespace {

OptionRow TwoValues(int control, std::string option, std::string defaultValue, std::string off,
                    std::string on) {
  return {.kind = OptionRow::kCheck,
          .control = control,
          .option = std::move(option),
          .defaultValue = std::move(defaultValue),
          .items = {{std::move(off)}, {std::move(on)}}};
}

}  // namespace

OptionRow OptionRow::WithCondition(Condition condition) const {
  OptionRow row = *this;
  row.conditions.push_back(std::move(condition));
  return row;
}

OptionRow OptionRow::InSection(std::string name) const {
  OptionRow row = *this;
  row.section = std::move(name);
  return row;
}

OptionRow CheckRow(int control, std::string option, bool defaultValue) {
  return TwoValues(control, std::move(option), defaultValue ? "1" : "0", "0", "1");
}

OptionRow InvertedCheckRow(int control, std::string option, bool defaultValue) {
  return TwoValues(control, std::move(option), defaultValue ? "1" : "0", "1", "0");
}

OptionRow YesNoRow(int control, std::string option, bool defaultValue) {
  return TwoValues(control, std::move(option), defaultValue ? "Yes" : "No", "No", "Yes");
}

OptionRow TextRow(int control, std::string option, std::string defaultValue) {
  return {.kind = OptionRow::kText,
          .control = control,
          .option = std::move(option),
          .defaultValue = std::move(defaultValue)};
}

OptionRow PassPhraseRow(int control) {
  return TextRow(control, std::string(kPassPhraseOption));
}

OptionRow NumberRow(int control, std::string option, int defaultValue, int min, int max, int step,
                    int storedUnit) {
  return {.kind = OptionRow::kNumber,
          .control = control,
          .option = std::move(option),
          .defaultValue = std::to_string(defaultValue),
          .min = min,
          .max = max,
          .step = step,
          .storedUnit = storedUnit};
}

OptionRow RadioRow(std::string option, std::string defaultValue,
                   std::vector<std::pair<int, std::string>> buttons) {
  OptionRow row{
      .kind = OptionRow::kRadio, .option = std::move(option), .defaultValue = std::move(defaultValue)};
  for (auto& [control, value] : buttons) row.items.push_back({.value = std::move(value), .control = control});
  return row;
}

OptionRow ChoiceRow(int control, std::string option, std::string defaultValue, std::vector<RowItem> items) {
  return {.kind = OptionRow::kChoice,
          .control = control,
          .option = std::move(option),
          .defaultValue = std::move(defaultValue),
          .items = std::move(items)};
}

OptionRow FileRow(int control, int browseButton, std::string option, std::string fileTypes) {
  return {.kind = OptionRow::kPath,
          .control = control,
          .option = std::move(option),
          .browseButton = browseButton,
          .fileTypes = std::move(fileTypes)};
}

OptionRow FolderRow(int control, int browseButton, std::string option) {
  return FileRow(control, browseButton, std::move(option), "");
}

OptionRow TreeRow(int control, std::string section, std::vector<RowItem> boxes) {
  return {
      .kind = OptionRow::kTree, .control = control, .section = std::move(section), .items = std::move(boxes)};
}

OptionRow PlainRow(int control) {
  return {.kind = OptionRow::kPlain, .control = control};
}

}  // namespace flt
