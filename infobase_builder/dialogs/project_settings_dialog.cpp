/*
 * Lets the user edit a project's settings on the five pages of a property sheet. The pages read
 * from the project through a constant reference and change it only through the setters of the
 * document, in OnApply. OnKillActive checks a page and returns false to keep the user on it. The
 * infobase and master pages are linked to each other, since each checks its path against the
 * other's and the document takes both paths in one call. Applying a title can change default
 * paths, so several pages remember what they showed and tell an untouched field from an edited
 * one.
 */
#include "infobase_builder/dialogs/project_settings_dialog.h"

#include "app_framework/multi_page_dialogs.h"
#include "infobase_builder/base/folder_creation.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/resources/messages.enu.h"
#include "infobase_builder/resources/windows.enu.h"

namespace infobase_builder {
namespace {

class ProjectPage : public Page {
 protected:
  ProjectPage(int number, uint32_t title, uint32_t help, CAtelierDoc& document)
      : Page(number, title, help), document_(document), project_(document.GetProject()) {}

  void Lay(uint32_t explanation, const std::vector<std::vector<Cell>>& lines) {
    setLayout(Column({Paragraph(0, explanation), Form(lines), kStretch}));
  }
  // Puts the focus on the wrong field before showing the message. The result is that of
  // ShowErrorAndFail, so OnKillActive can return it directly.
  template <class... Inserts>
  static bool Reject(QLineEdit* field, uint32_t message, const Inserts&... inserts) {
    FocusAndSelect(field);
    return ShowErrorAndFail(kWarning, message, {inserts...});
  }

  CAtelierDoc& document_;
  const tagATPROJECT& project_;
};

class CPPageTitle : public ProjectPage {
 public:
  explicit CPPageTitle(CAtelierDoc& document) : ProjectPage(115, msg::kTitle, 3019, document) {
    SetText(title_, project_.title);
    // There is no separate flag for this: the box is checked if the project holds a title for the
    // infobase.
    forInfobase_->setChecked(!project_.buildInfo.title.empty());
    Lay(msg::kWhatTitleNames, {{Label(0, msg::kProjectTitleLabel), title_}, {forInfobase_}});
  }

  bool OnKillActive() override {
    // A title that consists only of spaces counts as missing.
    return !title_->text().trimmed().isEmpty() || Reject(title_, msg::kTitleIsMissing);
  }
  void OnApply() override { document_.SetProjectTitle(GetFieldText(title_), forInfobase_->isChecked()); }

 private:
  QLineEdit* title_ = Edit(1201, kMaxTitleLength);
  QCheckBox* forInfobase_ = Check(1200, msg::kUseTitleForInfobase);
};

// The base class of the two pages on which an infobase is selected: the project's infobase and the master.
// Each page needs the path on the other one, because the two infobases must be different.
class InfobasePage : public ProjectPage {
 public:
  // Public because the other page reads it for its own check and when it applies the paths.
  PathEdit* const path;
  // Must be set before the sheet runs, because OnKillActive and OnApply use it without a test.
  InfobasePage* other = nullptr;

 protected:
  InfobasePage(int number, uint32_t title, uint32_t help, CAtelierDoc& document, int pathField,
               int passwordField)
      : ProjectPage(number, title, help, document),
        path(new PathEdit(pathField)),
        password_(Password(passwordField, kMaxPassPhraseLength)) {}

  void Lay(uint32_t explanation, COpenFileDialog dialog) {
    QPushButton* browse =
        Button(1317, msg::kBrowse, [this, dialog]() mutable { dialog.ChooseFileForField(path); });
    ProjectPage::Lay(explanation, {{Label(0, msg::kFileNameLabel), path, browse},
                                   {Label(0, msg::kPasswordLabel), password_},
                                   {Paragraph(0, msg::kPasswordIsNotSaved)}});
  }

  QLineEdit* const password_;
};

class CProjProject : public InfobasePage {
 public:
  explicit CProjProject(CAtelierDoc& document)
      : InfobasePage(169, msg::kInfobase, 3019, document, 1406, 1402) {
    ShowInfobase();
    SetText(password_, project_.buildInfo.passPhrase);
    Lay(msg::kAboutProjectInfobase, MakeInfobaseDialog(msg::kSelectProjectInfobase, &project_));
  }

  // Refreshes the name when the user returns to the page, for example after applying a new title,
  // but leaves a path that the user has edited.
  void OnSetActive() override {
    if (!IsChanged()) ShowInfobase();
  }
  bool OnKillActive() override {
    if (path->GetPath().empty()) return Reject(path, msg::kInfobaseIsMissing);
    // The comparison with the master and the message use the resolved path, not the text as typed.
    const std::string full = project_.GetInfobase(path->GetPath());
    if (project_.IsSameInfobase(full, other->path->GetPath()))
      return Reject(path, msg::kInfobaseIsMaster, full);
    // The field now shows the resolved path. IsChanged resolves both sides, so this rewriting
    // alone doesn't count as an edit.
    path->SetPath(EnsureParentDirectory(full, project_.directory));
    return true;
  }
  void OnApply() override {
    // An untouched field may still show a name from before the title was applied; it is refreshed
    // so that the old name isn't stored.
    if (!IsChanged()) ShowInfobase();
    document_.SetInfobases(path->GetPath(), other->path->GetPath());
    document_.SetPassword(GetFieldText(password_));
  }

 private:
  // Shows the current name of the infobase, which may have changed together with the project's title.
  void ShowInfobase() {
    path->SetPath(project_.infobase);
    shown_ = project_.GetInfobase();
  }
  // Compares resolved paths, so another spelling that resolves to the same path isn't a change.
  bool IsChanged() const { return project_.GetInfobase(path->GetPath()) != shown_; }

  // The resolved path at the time the field was last filled from the project.
  std::string shown_;
};

class CProjMaster : public InfobasePage {
 public:
  explicit CProjMaster(CAtelierDoc& document) : InfobasePage(167, msg::kMaster, 3012, document, 1405, 1404) {
    path->SetPath(project_.buildInfo.master);
    SetText(password_, project_.buildInfo.masterPassPhrase);
    COpenFileDialog dialog = MakeInfobaseDialog(msg::kSelectMaster, &project_);
    // Set before Lay, which copies the dialog into the Browse button. Unlike the project's
    // infobase, the master must already exist.
    dialog.mustExist = true;
    Lay(msg::kAboutMaster, dialog);
  }

  bool OnKillActive() override {
    const std::string full = project_.GetMaster(path->GetPath());
    // A project needs no master, so an empty path passes without the checks below.
    if (full.empty()) return true;
    if (!PathExists(full)) return Reject(path, msg::kMasterDoesNotExist, full);
    return !project_.IsSameInfobase(other->path->GetPath(), full) ||
           Reject(path, msg::kMasterIsProjectInfobase, full);
  }
  void OnApply() override {
    // SetInfobases takes both paths, so the project's infobase is refreshed first. Otherwise
    // applying this page could write back a name that a new title has replaced.
    other->OnSetActive();
    document_.SetInfobases(other->path->GetPath(), path->GetPath());
    document_.SetMasterPassword(GetFieldText(password_));
  }
};

class CProjDirectories : public ProjectPage {
 public:
  explicit CProjDirectories(CAtelierDoc& document) : ProjectPage(157, msg::kDirectories, 3007, document) {
    Show();
    Lay(msg::kAboutDirectories,
        {{Label(0, msg::kMessageLogLabel), log_, BrowseForDirectory(1314, msg::kSelectLogFolder, log_)},
         {Label(0, msg::kValidatorFilesLabel), validator_,
          BrowseForDirectory(1316, msg::kSelectValidatorFolder, validator_)},
         {Label(0, msg::kProjectFolderLabel), directory_,
          BrowseForDirectory(1315, msg::kSelectProjectFolder, directory_)}});
  }

  // Stores the fields, makes sure the validator folder exists and then shows the paths that the
  // project now reports, which may differ from the typed ones.
  void OnApply() override {
    document_.SetDefaultDirectory(directory_->GetPath());
    document_.SetLogPath(log_->GetPath());
    if (validator_->GetPath() != shownValidator_) document_.SetValidatorPath(validator_->GetPath());
    AT_CreateDirectoryNoUserConfirm(project_.GetValidatorDirectory());
    Show();
  }

 private:
  void Show() {
    const std::string validator = project_.GetValidatorDirectory();
    log_->SetPath(project_.GetLogDirectory());
    // Hides the suffix of the validator folder. Of a path with 30 characters and a suffix of 10,
    // the field shows the first 20. If the path is nothing but the suffix, the difference of 0 is
    // raised to 1, so the field isn't empty.
    shownValidator_ =
        validator.substr(0, std::max<size_t>(validator.size() - kValidatorDirectorySuffix.size(), 1));
    validator_->SetPath(shownValidator_);
    directory_->SetPath(project_.directory);
  }

  // The path that the field showed first. If the user doesn't change it, it isn't stored, because the default
  // path depends on the project's title.
  std::string shownValidator_;
  PathEdit *log_ = new PathEdit(1401), *validator_ = new PathEdit(1402), *directory_ = new PathEdit(1406);
};

class CProjDefProcess : public ProjectPage {
 public:
  CProjDefProcess(CAtelierDoc& document, const BuildList& builds)
      : ProjectPage(156, msg::kDefaultBuild, 3006, document) {
    for (const CBuild& build : builds.GetAll()) builds_->addItem(desk::ToQt(GetDisplayBuildName(build.name)));
    // GetNameOrInitial supplies the name to select when the project's default build isn't in the
    // list.
    builds_->setCurrentText(desk::ToQt(GetDisplayBuildName(builds.GetNameOrInitial(project_.defaultBuild))));
    // Read back from the box, so later comparisons use what is really selected there.
    shownBuild_ = builds_->currentText();
    Lay(msg::kAboutDefaultBuild, {{Label(0, msg::kDefaultBuildLabel), builds_}});
  }

  void OnApply() override {
    if (builds_->currentText() == shownBuild_) return;
    // Makes this selection the new basis, so applying again without a change stores nothing.
    shownBuild_ = builds_->currentText();
    // The box holds display names, so the name is converted back to its stored form.
    document_.SetDefaultBuild(GetStoredBuildName(desk::FromQt(shownBuild_)));
  }

 private:
  // The selection when the page was opened or last applied. If the user doesn't change it, it isn't stored,
  // so that the project keeps a default build that exists only on another computer.
  QString shownBuild_;
  QComboBox* builds_ = ComboBox(1204);
};

}  // namespace

bool RunProjectSettings(QWidget* parent, CAtelierDoc& document, const BuildList& builds,
                        SettingsPage firstPage) {
  constexpr int kProjectSheet = 114;
  auto* infobase = new CProjProject(document);
  auto* master = new CProjMaster(document);
  // Both links must be in place before the sheet runs, since either page may be left or applied
  // first.
  infobase->other = master;
  master->other = infobase;
  PropertySheet sheet(parent, kProjectSheet,
                      desk::ToQt(GetMessageText(msg::kProjectSettingsOf, {document.GetTitle()})),
                      {new CPPageTitle(document), infobase, new CProjDirectories(document),
                       new CProjDefProcess(document, builds), master},
                      static_cast<int>(firstPage));
  sheet.Run();
  // Reports whether changes were applied rather than how the sheet was closed, so the caller also
  // learns of changes applied before a cancel.
  return sheet.WasApplied();
}

}  // namespace infobase_builder
