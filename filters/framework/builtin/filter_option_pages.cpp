// The option pages of the built-in filters and of the command line transform. Their dialogs are in
// option_pages.forms.
#include <algorithm>

#include "filters/framework/builtin/filters_and_build_steps.h"
#include "platform/code_page.h"

namespace framework {
namespace {

using namespace flt;

class LevelStylesPage final : public PageProcedure {
 public:
  explicit LevelStylesPage(const tagFLTOPTDATA& data) : data_(data) {}

  void OnOpen(PageControls& page) override {
    rows_ = initialRows_ = Remapper::ReadOrderedLevels(data_.reader);
    ShowRows(page, rows_.empty() ? -1 : 0);
  }

  void OnCommand(PageControls& page, int control) override {
    const int row = page.GetSelection(kList), last = static_cast<int>(rows_.size()) - 1;
    if (control == kAdd) return Add(page);
    if (row < 0 || row > last) return EnableButtons(page);
    switch (control) {
      case kRemove:
        rows_.erase(rows_.begin() + row);
        return ShowRows(page, std::min(row, last - 1));
      case kTop:
        return Move(page, row, 0);
      case kUp:
        return Move(page, row, std::max(row - 1, 0));
      case kDown:
        return Move(page, row, std::min(row + 1, last));
      case kBottom:
        return Move(page, row, last);
      default:
        return EnableButtons(page);
    }
  }

  void OnApply(PageControls&) override {
    if (rows_ == initialRows_) return;
    tagFLTOPTWRITE& writer = *data_.writer;
    writer.WriteInt(Remapper::kUsesLevelsOption, 1);
    writer.BeginSection(Remapper::kLevelSection, true);
    for (size_t i = 0; i < rows_.size(); ++i) {
      writer.BeginSection(Remapper::GetLevelSection(i), false);
      writer.WriteEntry(rows_[i].name, rows_[i].text);
    }
    // The registered options may contain a longer list of levels, whose last levels would be added to the new
    // list. To prevent this, write an empty section, which ends the list.
    const std::string next = Remapper::GetLevelSection(rows_.size());
    if (!FltOptGetEntries(data_.reader, next).empty()) writer.BeginSection(next, false);
  }

 private:
  enum { kStyle = 100, kLevel, kAdd, kList, kRemove, kTop, kUp, kDown, kBottom };

  static std::string GetTrimmedText(PageControls& page, int control) {
    std::string name = page.GetText(control);
    name.erase(name.find_last_not_of(' ') + 1);
    return name.erase(0, name.find_first_not_of(' '));
  }
  // Reports whether this style can be added to the list. Its name becomes the key of an option, so it can't
  // contain certain characters.
  bool CanAdd(const std::string& style) const {
    return !style.empty() && !style.starts_with('[') && style.find('=') == std::string::npos &&
           std::ranges::none_of(
               rows_, [&](const OptionEntry& row) { return platform::EqualNoCase(row.name, style); });
  }

  void Add(PageControls& page) {
    const std::string style = GetTrimmedText(page, kStyle), level = GetTrimmedText(page, kLevel);
    if (!CanAdd(style)) return;
    rows_.push_back({style, level.empty() ? style : level});
    page.SetText(kStyle, "");
    page.SetText(kLevel, "");
    page.Focus(kStyle);
    ShowRows(page, static_cast<int>(rows_.size()) - 1);
  }
  void Move(PageControls& page, int from, int to) {
    const OptionEntry row = rows_[from];
    rows_.erase(rows_.begin() + from);
    rows_.insert(rows_.begin() + to, row);
    ShowRows(page, to);
  }
  void ShowRows(PageControls& page, int selected) {
    std::vector<std::vector<std::string>> texts;
    for (const auto& [style, level] : rows_) texts.push_back({style, level});
    page.SetRows(kList, texts);
    page.SetSelection(kList, selected);
    EnableButtons(page);
  }
  void EnableButtons(PageControls& page) {
    const int row = page.GetSelection(kList);
    page.Enable(kAdd, CanAdd(GetTrimmedText(page, kStyle)));
    page.Enable(kRemove, row >= 0);
    for (const int button : {kTop, kUp}) page.Enable(button, row > 0);
    for (const int button : {kDown, kBottom}) page.Enable(button, row >= 0 && row + 1 < std::ssize(rows_));
  }

  const tagFLTOPTDATA& data_;
  OptionEntries initialRows_, rows_;
};

// When the user selects the option that skips up-to-date files, clears the option that deletes the output,
// because a deleted output can never be up to date.
struct SkipOrDeletePage final : PageProcedure {
  enum { kSkip = 101, kDelete };

  void OnCommand(PageControls& page, int control) override {
    if (control == kSkip && page.IsChecked(kSkip)) page.SetChecked(kDelete, false);
  }
};

struct HideControl final : PageProcedure {
  explicit HideControl(int control) : control(control) {}
  void OnOpen(PageControls& page) override { page.Show(control, false); }
  int control;
};

}  // namespace

Pages GetOptionPagesForInfobaseReader(const tagFLTOPTDATA& data) {
  constexpr int kIgnoreIds = 10038, kPassPhrase = 10152;
  OptionPage page{.dialog = 483, .help = 1513, .rows = {InvertedCheckRow(kIgnoreIds, "RecID")}};
  if (data.callerValue) {
    page.rows.push_back(PassPhraseRow(kPassPhrase));
  } else {
    page.procedure = std::make_shared<HideControl>(kPassPhrase);
  }
  return {page};
}

Pages GetOptionPagesForRemapper(const tagFLTOPTDATA& data) {
  return {{.dialog = 486, .help = 1514, .procedure = std::make_shared<LevelStylesPage>(data)}};
}

Pages GetOptionPagesForFileSplitter(const tagFLTOPTDATA&) {
  enum { kLevel = 100, kFormat, kResend };
  return {{.dialog = 119,
           .help = 1505,
           .rows = {TextRow(kLevel, "Level"), TextRow(kFormat, "Format"), CheckRow(kResend, "ReDef", true)}}};
}

Pages GetOptionPagesForCommandLine(const tagFLTOPTDATA&) {
  constexpr int kCommand = 100;
  return {{.dialog = 120,
           .help = 1512,
           .rows = {TextRow(kCommand, "CmdLine"), CheckRow(SkipOrDeletePage::kSkip, "FltOpt_SkipUpToDate"),
                    CheckRow(SkipOrDeletePage::kDelete, "FltOpt_DeleteOutput")
                        .EnableUnlessChecked(SkipOrDeletePage::kSkip)},
           .procedure = std::make_shared<SkipOrDeletePage>()}};
}

}  // namespace framework
