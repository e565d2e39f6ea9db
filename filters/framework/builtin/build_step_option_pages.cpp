// The option pages of the built-in steps. Their dialogs are in option_pages.forms. Passwords and the path of
// the master infobase are stored in the build information. Only the new password for the step "Optimize" is
// an option.
#include "filters/framework/builtin/filters_and_build_steps.h"
#include "filters/framework/strings.enu.h"
#include "manager/tav.h"

namespace framework {
namespace {

using namespace flt;

enum CreateControl {
  kHeadings = 100,
  kNotes,
  kPopups,
  kFastPhrase,
  kStopWords,
  kCompress,
  kLanguage,
  kMaster,
  kMasterFile,
  kBrowse,
  kMasterPhrase
};
enum OptimizeControl { kInsertion = 100, kCompression, kTable };
enum SecurityControl {
  kNone = 100,
  kPhraseOnly,
  kEncryption,
  kPhrase,
  kConfirmation,
  kChangeSecurity,
  kCurrentPhrase,
  kChangePhrase
};

// The base class of pages that show a part of the build information. The user can change this part only if
// the application allows it.
class BuildPage : public PageProcedure {
 public:
  BuildPage(const tagFLTOPTDATA& data, uint32_t capability)
      : messages_(data.tool),
        build_(data.tool->buildInfo && data.tool->buildInfo->capabilities & capability ? data.tool->buildInfo
                                                                                       : nullptr),
        capability_(capability) {}

 protected:
  void Store(PageControls& page, int control, std::string _FLTBUILDINFO::*member) {
    if (!build_ || build_->*member == page.GetText(control)) return;
    build_->*member = page.GetText(control);
    build_->changes |= capability_;
  }
  bool ShowError(PageControls& page, uint32_t text, int control) {
    page.ShowMessage(messages_.GetString(text), messages_.GetString(msg::kPasswordError),
                     PageControls::MessageKind::kWarning);
    page.Focus(control);
    return false;
  }
  bool CheckConfirmation(PageControls& page) {
    return page.GetText(kPhrase) == page.GetText(kConfirmation) ||
           ShowError(page, msg::kPasswordsDiffer, kConfirmation);
  }
  // Selects password protection if the user types a password while no protection is selected.
  static void SelectProtection(PageControls& page, int control) {
    if (control != kPhrase || page.GetText(kPhrase).empty() || !page.IsChecked(kNone)) return;
    page.SetChecked(kNone, false);
    page.SetChecked(kPhraseOnly, true);
  }
  bool CheckNotEmpty(PageControls& page, int control) {
    return !page.GetText(control).empty() || ShowError(page, msg::kNoPassword, control);
  }

  Messages messages_;
  _FLTBUILDINFO* build_;

 private:
  uint32_t capability_;
};

class MasterPage final : public BuildPage {
 public:
  explicit MasterPage(const tagFLTOPTDATA& data) : BuildPage(data, FLTBUILD_MASTER) {}

  void OnOpen(PageControls& page) override {
    if (build_) {
      page.SetText(kMasterFile, build_->master);
      page.SetText(kMasterPhrase, build_->masterPassPhrase);
    }
    OnCommand(page, kMaster);
  }
  void OnCommand(PageControls& page, int control) override {
    for (const int field : {kMasterFile, kBrowse, kMasterPhrase})
      page.Enable(field, build_ && page.IsChecked(kMaster));
    if (control != kBrowse) return;
    if (const auto file =
            page.ChooseFile(messages_.GetString(msg::kLocateFile), messages_.GetString(msg::kInfobaseFiles),
                            page.GetText(kMasterFile)))
      page.SetText(kMasterFile, *file);
  }
  void OnApply(PageControls& page) override {
    Store(page, kMasterFile, &_FLTBUILDINFO::master);
    Store(page, kMasterPhrase, &_FLTBUILDINFO::masterPassPhrase);
  }
};

class CreateSecurityPage final : public BuildPage {
 public:
  explicit CreateSecurityPage(const tagFLTOPTDATA& data) : BuildPage(data, FLTBUILD_PASSPHRASE) {}

  void OnOpen(PageControls& page) override {
    for (const int field : {kPhrase, kConfirmation}) {
      page.Enable(field, build_);
      if (build_) page.SetText(field, build_->passPhrase);
    }
  }
  void OnCommand(PageControls& page, int control) override { SelectProtection(page, control); }
  bool OnLeave(PageControls& page) override {
    return !build_ || (CheckConfirmation(page) && (page.IsChecked(kNone) || CheckNotEmpty(page, kPhrase)));
  }
  void OnApply(PageControls& page) override { Store(page, kPhrase, &_FLTBUILDINFO::passPhrase); }
};

class OptimizeSecurityPage final : public BuildPage {
 public:
  explicit OptimizeSecurityPage(const tagFLTOPTDATA& data)
      : BuildPage(data, FLTBUILD_PASSPHRASE), canChangePassword_(data.flags & FLTOPT_RETURNS_STRING) {}

  void OnOpen(PageControls& page) override {
    page.Enable(kCurrentPhrase, build_);
    if (build_) page.SetText(kCurrentPhrase, build_->passPhrase);
    page.SetText(kConfirmation, page.GetText(kPhrase));
    for (const int control : {kChangePhrase, kConfirmation}) page.Show(control, canChangePassword_);
  }
  void OnCommand(PageControls& page, int control) override { SelectProtection(page, control); }
  bool OnLeave(PageControls& page) override {
    if (canChangePassword_ && page.IsChecked(kChangePhrase))
      return CheckConfirmation(page) && CheckNotEmpty(page, kPhrase);
    return !build_ || !page.IsChecked(kChangeSecurity) || page.IsChecked(kNone) ||
           CheckNotEmpty(page, kCurrentPhrase);
  }
  void OnApply(PageControls& page) override { Store(page, kCurrentPhrase, &_FLTBUILDINFO::passPhrase); }

 private:
  // Whether the page can change the password. It can't if the options are stored in the settings, because the
  // settings never contain passwords.
  bool canChangePassword_;
};

struct CompressionTablePage final : PageProcedure {
  static constexpr int kBestRow = 3;
  void OnOpen(PageControls& page) override { OnCommand(page, kCompression); }
  void OnCommand(PageControls& page, int) override {
    page.Enable(kTable, page.GetSelection(kCompression) == kBestRow);
  }
};

std::vector<RowItem> ListLanguages(tagTOOLSESSION* tool) {
  std::vector<RowItem> languages = {{kDefaultLanguage, Messages(tool).GetString(msg::kDefault)}};
  const auto add = [](void* list, const char* name) {
    CatchExceptions(nullptr, [&] {
      static_cast<std::vector<RowItem>*>(list)->push_back({name, name});
      return 0;
    });
  };
  constexpr char kLocalServer[] = "<.//>";
  if (tool->manager) Tav_EnumLanguageModulesA(tool->manager, kLocalServer, add, &languages);
  return languages;
}

OptionRow SecurityRow() {
  return RadioRow("Security", "0", {{kNone, "0"}, {kPhraseOnly, "1"}, {kEncryption, "2"}});
}

}  // namespace

Pages GetOptionPagesForCreateStep(const tagFLTOPTDATA& data) {
  std::vector<OptionRow> rows = {
      CheckRow(kHeadings, "IndexHeadings"),
      CheckRow(kNotes, "IndexNotes", true),
      CheckRow(kPopups, "IndexPopups", true),
      CheckRow(kFastPhrase, "FastPhrase"),
      CheckRow(kStopWords, "StopWords").EnableWhenChecked(kFastPhrase),
      NumberRow(kCompress, "Compress", 1, 0, 3),
      ChoiceRow(kLanguage, "Language", kDefaultLanguage, ListLanguages(data.tool))};
  for (OptionRow& row : rows) row = row.EnableUnlessChecked(kMaster);
  rows.push_back(CheckRow(kMaster, "Master"));
  return {{.dialog = 121, .help = 9231, .rows = rows, .procedure = std::make_shared<MasterPage>(data)},
          {.dialog = 481,
           .help = 9231,
           .rows = {SecurityRow()},
           .procedure = std::make_shared<CreateSecurityPage>(data)}};
}

Pages GetOptionPagesForConfirmStep(const tagFLTOPTDATA&) {
  enum { kFull = 100, kFast };
  return {{.dialog = 477, .help = 9229, .rows = {RadioRow("Fast", "0", {{kFull, "0"}, {kFast, "1"}})}}};
}

Pages GetOptionPagesForOptimizeStep(const tagFLTOPTDATA& data) {
  const auto item = [&](int value, uint32_t text) {
    return RowItem{std::to_string(value), Messages(data.tool).GetString(text)};
  };
  return {{.dialog = 106,
           .help = 9233,
           .rows = {CheckRow(kInsertion, "Insertion"),
                    ChoiceRow(kCompression, "Compression", std::to_string(kKeepCompression),
                              {item(kKeepCompression, msg::kCurrentCompression), item(0, msg::kNoCompression),
                               item(1, msg::kGoodCompression), item(2, msg::kBestCompression)}),
                    ChoiceRow(kTable, "Table", "0",
                              {item(0, msg::kCurrentTable), item(1, msg::kGoodNewTable),
                               item(2, msg::kBestNewTable)})},
           .procedure = std::make_shared<CompressionTablePage>()},
          {.dialog = 482,
           .help = 9233,
           .rows = {CheckRow(kChangeSecurity, "ChangeSecurity"),
                    SecurityRow().EnableWhenChecked(kChangeSecurity), CheckRow(kChangePhrase, "Changepass"),
                    TextRow(kPhrase, "Passphrase").EnableWhenChecked(kChangePhrase),
                    PlainRow(kConfirmation).EnableWhenChecked(kChangePhrase)},
           .procedure = std::make_shared<OptimizeSecurityPage>(data)}};
}

}  // namespace framework
