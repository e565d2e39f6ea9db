#include "filters/word/conversion/options.h"

namespace word {
namespace {

constexpr struct {
  const char* name;
  bool defaultValue;
  bool Options::*value;
  int Boxes::*box;
  int Boxes::*excludedBy = nullptr;
} kOptions[] = {
    {"Stylesheet", false, &Options::stylesOnly, &Boxes::stylesOnly, &Boxes::noStyleDefinitions},
    {"NoStyleDefinitions", false, &Options::noStyleDefinitions, &Boxes::noStyleDefinitions,
     &Boxes::stylesOnly},
    {"NormalCharStyle", false, &Options::keepsDefaultFontStyle, &Boxes::keepsDefaultFontStyle},
    {"NormalLevels", true, &Options::headingsAreLevels, &Boxes::headingsAreLevels},
    {"Picture", true, &Options::pictures, &Boxes::pictures},
    {"OLE", true, &Options::embeddedObjects, &Boxes::embeddedObjects},
    {"NoEmptyRecord", true, &Options::noEmptyRecords, &Boxes::noEmptyRecords},
    {"Revisions", false, &Options::revisions, &Boxes::revisions, &Boxes::noStyleDefinitions},
};

}  // namespace

Options::Options(const tagFLTOPTREAD* reader) : useTitle(flt::FltOptGetInt(reader, "UseTitle", 0)) {
  for (const auto& option : kOptions)
    this->*option.value = flt::FltOptGetInt(reader, option.name, option.defaultValue);
  // Tracked changes are marked with fields. If no styles are defined, these fields aren't defined either, and
  // deleted text would look like ordinary text. So leave out deleted text in this case.
  if (noStyleDefinitions) revisions = false;
}

flt::OptionPage MakeOptionPage(const tagFLTOPTDATA& data, uint32_t dialog, uint32_t help,
                               const Boxes& boxes) {
  // The check boxes for "style sheet only" and "ignore style sheet" disable each other. If both are already
  // selected, keep them enabled, because otherwise the user couldn't clear either of them.
  const Options options(data.reader);
  const bool hasBoth = options.stylesOnly && options.noStyleDefinitions;
  flt::OptionPage page{.dialog = dialog, .help = help};
  for (const auto& option : kOptions) {
    if (!(boxes.*option.box)) continue;
    const flt::OptionRow row = flt::CheckRow(boxes.*option.box, option.name, option.defaultValue);
    page.rows.push_back(option.excludedBy && !hasBoth ? row.EnableUnlessChecked(boxes.*option.excludedBy)
                                                      : row);
  }
  return page;
}

std::string ListOptions(const Boxes& boxes, const Options& options) {
  std::string list;
  for (const auto& option : kOptions)
    if (boxes.*option.box) list += option.name + std::string(options.*option.value ? "=1;" : "=0;");
  return list;
}

}  // namespace word
