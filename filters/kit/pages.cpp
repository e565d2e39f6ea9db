#include "filters/kit/pages.h"

namespace flt {
namespace {

OptionRow TwoValues(int control, std::string option, std::string otherwise, std::string off, std::string on) {
  return {.kind = OptionRow::kCheck,
          .control = control,
          .option = std::move(option),
          .otherwise = std::move(otherwise),
          .items = {{std::move(off)}, {std::move(on)}}};
}

}  // namespace

OptionRow OptionRow::With(Condition condition) const {
  OptionRow row = *this;
  row.conditions.push_back(std::move(condition));
  return row;
}

OptionRow OptionRow::InSection(std::string name) const {
  OptionRow row = *this;
  row.section = std::move(name);
  return row;
}

OptionRow CheckRow(int control, std::string option, bool otherwise) {
  return TwoValues(control, std::move(option), otherwise ? "1" : "0", "0", "1");
}

OptionRow InvertedCheckRow(int control, std::string option, bool otherwise) {
  return TwoValues(control, std::move(option), otherwise ? "1" : "0", "1", "0");
}

OptionRow YesNoRow(int control, std::string option, bool otherwise) {
  return TwoValues(control, std::move(option), otherwise ? "Yes" : "No", "No", "Yes");
}

OptionRow TextRow(int control, std::string option, std::string otherwise) {
  return {.kind = OptionRow::kText,
          .control = control,
          .option = std::move(option),
          .otherwise = std::move(otherwise)};
}

OptionRow PassPhraseRow(int control) {
  return TextRow(control, std::string(kPassPhraseOption));
}

OptionRow NumberRow(int control, std::string option, int otherwise, int least, int most, int step, int unit) {
  return {.kind = OptionRow::kNumber,
          .control = control,
          .option = std::move(option),
          .otherwise = std::to_string(otherwise),
          .least = least,
          .most = most,
          .step = step,
          .unit = unit};
}

OptionRow RadioRow(std::string option, std::string otherwise,
                   std::vector<std::pair<int, std::string>> buttons) {
  OptionRow row{.kind = OptionRow::kRadio, .option = std::move(option), .otherwise = std::move(otherwise)};
  for (auto& [control, value] : buttons) row.items.push_back({.value = std::move(value), .control = control});
  return row;
}

OptionRow ChoiceRow(int control, std::string option, std::string otherwise, std::vector<RowItem> items) {
  return {.kind = OptionRow::kChoice,
          .control = control,
          .option = std::move(option),
          .otherwise = std::move(otherwise),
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
