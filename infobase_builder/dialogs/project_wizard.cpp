/*
 * Collects the settings of a new project on pages that share one WizardChoices object. A page
 * stores its answers there in OnKillActive, where returning false reports that the input can't be
 * accepted. Later pages depend on these answers: the choice between sources and an existing
 * infobase decides whether the page for source types is skipped, and which texts and checks the
 * infobase page uses. Pages that show earlier answers therefore read them in OnSetActive, not in
 * their constructors. The caller gets the answers only if the wizard ends with kOk.
 */
#include "infobase_builder/dialogs/project_wizard.h"

#include "app_framework/documents/file_reading_and_saving.h"
#include "app_framework/multi_page_dialogs.h"
#include "app_framework/program_texts_and_help.h"
#include "infobase_builder/base/folder_creation.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/resources/messages.enu.h"
#include "infobase_builder/resources/windows.enu.h"

namespace infobase_builder {
namespace {

class WizardPage : public Page {
 protected:
  WizardPage(int number, uint32_t title, uint32_t help, WizardChoices& answers)
      : Page(number, title, help), answers_(answers) {}

  // Derived constructors call this in their bodies, when the controls in their member initializers
  // already exist. The stretch at the end takes up the spare height, so the controls stay together
  // at the top.
  void Lay(std::vector<Cell> cells) {
    constexpr int kGap = 12;
    constexpr double kHeadingScale = 1.3;
    QLabel* heading = Heading(0, kHeadingScale);
    heading->setText(windowTitle());
    cells.insert(cells.begin(), heading);
    cells.push_back(kStretch);
    setLayout(Column(cells));
    layout()->setSpacing(kGap);
  }

  WizardChoices& answers_;
};

class CWizProjTitle : public WizardPage {
 public:
  explicit CWizProjTitle(WizardChoices& answers) : WizardPage(164, msg::kProjectTitle, 3015, answers) {
    Lay({Paragraph(0, msg::kAboutProjects), Paragraph(0, msg::kWhatTitleNames),
         Form({{Label(0, msg::kProjectTitleLabel), title_}}), forInfobase_});
  }

  // Trims before the test, so a title that consists only of blanks counts as missing. The trimmed
  // text also goes back to the field.
  bool OnKillActive() override {
    title_->setText(title_->text().trimmed());
    answers_.title = GetFieldText(title_);
    answers_.isInfobaseTitle = forInfobase_->isChecked();
    return !answers_.title.empty() || ShowErrorAndFail(kWarning, msg::kTitleIsMissing);
  }

 private:
  QLineEdit* title_ = Edit(1401, kMaxTitleLength);
  QCheckBox* forInfobase_ = Check(1200, msg::kUseTitleForInfobase);
};

class CWizProjType : public WizardPage {
 public:
  explicit CWizProjType(WizardChoices& answers) : WizardPage(165, msg::kProjectType, 3032, answers) {
    fromSources_->setChecked(true);
    // The second button needs no member: the two exclude each other, so an unchecked fromSources_
    // means an existing infobase.
    Lay({Paragraph(0, msg::kNewOrExistingInfobase), fromSources_, Radio(1601, msg::kInfobaseExists)});
  }

  bool OnKillActive() override {
    answers_.fromSources = fromSources_->isChecked();
    return true;
  }

 private:
  QRadioButton* fromSources_ = Radio(1600, msg::kInfobaseFromSources);
};

class CWizProjSource : public WizardPage {
 public:
  explicit CWizProjSource(WizardChoices& answers) : WizardPage(166, msg::kTypeOfSources, 3016, answers) {
    files_->setChecked(true);
    Lay({Paragraph(0, msg::kWhereAreSources), files_, urls_, Radio(1602, msg::kLocalAndRemoteFiles)});
  }

  bool IsSkipped() const override { return !answers_.fromSources; }
  bool OnKillActive() override {
    // Each flag is derived from the opposite button, so the third button, which leaves both
    // unchecked, sets both flags. With files_ checked, the result is hasFiles = true and hasUrls =
    // false.
    answers_.hasFiles = !urls_->isChecked();
    answers_.hasUrls = !files_->isChecked();
    return true;
  }

 private:
  QRadioButton *files_ = Radio(1600, msg::kLocalFiles), *urls_ = Radio(1601, msg::kRemoteFiles);
};

class CWizProjTav : public WizardPage {
 public:
  explicit CWizProjTav(WizardChoices& answers) : WizardPage(163, msg::kProjectInfobase, 3014, answers) {
    Lay({purpose_, explanation_, prompt_, Row({path_, Button(1317, msg::kBrowse, [this] { OnBrowse(); })})});
  }

  void OnSetActive() override {
    purpose_->setText(Text(answers_.fromSources ? msg::kAtelierBuildsInfobase : msg::kAtelierRunsProcesses));
    explanation_->setText(Text(answers_.fromSources ? msg::kWhatBuildsDo : msg::kWhatProcessesDo));
    prompt_->setText(Text(answers_.fromSources ? msg::kSelectInfobaseToBuild : msg::kSelectInfobaseToWorkOn));
    // If the user hasn't changed the suggested name, update it, because the title may have changed.
    if (path_->GetPath() == proposed_)
      path_->SetPath(proposed_ = answers_.fromSources
                                     ? GetFreeInfobasePath(GetProjectFolder(), answers_.title)
                                     : Qualify({}));
  }

  // An emptied field means the suggestion. An existing infobase must be readable, and this is
  // tested before the path is stored, so a failure leaves the earlier answer unchanged.
  bool OnKillActive() override {
    const std::string full = path_->GetPath().empty() ? proposed_ : Qualify(path_->GetPath());
    if (!answers_.fromSources && !IsReadableFile(full))
      return ShowErrorAndFail(kError, msg::kCannotAccessInfobase, {full});
    path_->SetPath(answers_.infobase = EnsureParentDirectory(full, GetProjectFolder()));
    // Stays false for an existing infobase, even if its path equals the suggestion.
    answers_.isProposedInfobase = answers_.fromSources && answers_.infobase == proposed_;
    return true;
  }

 private:
  // Uses the current title as the default name, so the result for an empty path can change when
  // the user goes back and edits the title.
  std::string Qualify(const std::string& path) const {
    return GetQualifiedPath(path, GetProjectFolder(), answers_.title, "tav");
  }

  // Changes the field only if the user confirms the file dialog. The chosen path is still checked
  // in OnKillActive.
  void OnBrowse() {
    COpenFileDialog dialog = MakeInfobaseDialog(
        answers_.fromSources ? msg::kSelectProjectInfobase : msg::kOpenExistingInfobase, nullptr);
    dialog.path = Qualify(path_->GetPath());
    dialog.mustExist = true;
    if (!answers_.fromSources) dialog.okText = GetMessageText(msg::kOpenChosen);
    if (answers_.fromSources ? dialog.Save(window()) : dialog.Open(window())) path_->SetPath(dialog.path);
  }

  // The last suggestion. It is empty until the page first appears, like the field itself, so the
  // comparison in OnSetActive succeeds then and fills in the first suggestion.
  std::string proposed_;
  QLabel *purpose_ = Paragraph(1000), *explanation_ = Paragraph(1001),
         *prompt_ = Label(1002, msg::kSelectInfobaseToBuild);
  PathEdit* path_ = new PathEdit(1401);
};

class CWizProjFinish : public WizardPage {
 public:
  explicit CWizProjFinish(WizardChoices& answers) : WizardPage(162, msg::kWizardReport, 3013, answers) {
    Lay({Paragraph(0, msg::kProjectHasSettings),
         Form({{Static(0, msg::kTitleLabel), title_},
               {Static(0, msg::kTypeLabel), type_},
               {Static(0, msg::kInfobaseLabel), infobase_}}),
         next_});
  }

  // The constructor runs before the user has answered anything, so the summary is filled in here,
  // and again whenever the page is shown after a change.
  void OnSetActive() override {
    title_->SetPath(answers_.title);
    type_->setText(Text(answers_.fromSources ? msg::kFromSourceFiles : msg::kExistingInfobase));
    infobase_->SetPath(answers_.infobase);
    next_->setText(Text(answers_.fromSources ? msg::kFinishThenBuild : msg::kFinishThenUseTools));
  }

 private:
  PathLabel *title_ = new PathLabel(1000), *infobase_ = new PathLabel(1002);
  QLabel *type_ = Static(1001), *next_ = Paragraph(0);
};

}  // namespace

std::optional<WizardChoices> RunProjectWizard(QWidget* parent) {
  constexpr int kNewWizard = 113;
  // The pages keep references to this object, so it is declared before the wizard and outlives it.
  WizardChoices answers;
  Wizard wizard(parent, kNewWizard, kBanner,
                {new CWizProjTitle(answers), new CWizProjType(answers), new CWizProjSource(answers),
                 new CWizProjTav(answers), new CWizProjFinish(answers)});
  return wizard.Run() == kOk ? std::optional(answers) : std::nullopt;
}

}  // namespace infobase_builder
