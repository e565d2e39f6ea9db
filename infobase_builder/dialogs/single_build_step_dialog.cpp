/*
 * Runs one build step on its own, with a dialog whose parts depend on the type of step.
 * RunToolDialog picks the row of kKinds for the type, and CToolDlg creates only the controls that
 * this row asks for. The selected step, the selected output filter and their option strings are
 * combined into a CStep in OnOK, which runs it and stores the output path in the document only
 * after success. Option pages can change the project's build information while the dialog is open,
 * so RunToolDialog keeps a copy and restores it unless the dialog ends with kOk.
 */
#include "infobase_builder/dialogs/single_build_step_dialog.h"

#include "infobase_builder/base/folder_creation.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/dialogs/build_status_dialog.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/dialogs/filter_and_build_option_dialogs.h"
#include "infobase_builder/resources/messages.enu.h"
#include "infobase_builder/resources/windows.enu.h"
#include "uikit/base/file_filters_and_extensions.h"

namespace infobase_builder {
namespace {

// The string IDs and the help topic of the dialog for a type of step. An ID is 0 if the dialog doesn't have
// that part.
struct ToolKind {
  STEPTYPE type;
  uint32_t help, verb;
  uint32_t outputLabel = 0, browseTitle = 0, defaultName = 0;
  uint32_t optionalLabel = 0;
  bool hasFilter = false;
};
// A step type needs a row here before it can be passed to RunToolDialog. Without an output label,
// as for kCreate and kConfirm, there is no output group at all. The zeros for kConvert mean that
// the project title itself is the default file name and that the output isn't optional.
constexpr ToolKind kKinds[] = {
    {kValidate, 3026, msg::kValidate, msg::kOutputReportLabel, msg::kSelectOutputReport,
     msg::kValidationReportOf, msg::kCreateReportAsInfobase},
    {kConvert, 3023, msg::kConvert, msg::kOutputFileLabel, msg::kSelectOutputFile, 0, 0, true},
    {kCreate, 3025, msg::kCreate},
    {kValidateInfobase, 3027, msg::kValidate, msg::kOutputReportLabel, msg::kSelectOutputReport,
     msg::kValidationReportOf, msg::kCreateReportAsInfobase},
    {kOptimize, 3028, msg::kOptimize, msg::kOutputInfobaseLabel, msg::kSelectOutputInfobase,
     msg::kOptimizedFileOf, msg::kSpecifyOutputInfobase},
    {kConfirm, 3024, msg::kConfirm},
    {kExtract, 3029, msg::kExtract, msg::kOutputFileLabel, msg::kSelectOutputFile, msg::kOutputFileOf, 0,
     true}};

class CToolDlg : public Dialog {
 public:
  CToolDlg(QWidget* parent, const ToolKind& kind, CAtelierDoc& document)
      : Dialog(parent, kind.outputLabel ? 176 : 175, desk::ToQt(GetStepNameByType(kind.type)), kind.help),
        kind_(kind),
        document_(document),
        project_(document.GetProject()),
        steps_(ListStepTools(kind.type)) {
    QPushButton* ok = MakeOkButton(kind.verb);
    QBoxLayout* content =
        Column({Form({{Static(0, msg::kProjectLabel), MakePathLabel(1020, project_.title)},
                      {Static(0, msg::kInfobaseLabel), MakePathLabel(1007, project_.GetInfobase())},
                      {Label(0, msg::kToolStepLabel), step_, options_}})});
    // This also loads filters_, so it must come before CheckFilterList below.
    if (kind.outputLabel) content->addWidget(MakeOutputGroup());
    content->addStretch();
    SetContent(content, {ok, MakeCancelButton(), MakeHelpButton()});

    // The list is filled before the signal is connected, so that filling it doesn't run the
    // handler. Later, a change of the step discards the options, because they belong to the
    // previous tool.
    FillToolList(step_, steps_);
    connect(step_, &QComboBox::currentIndexChanged, this, [this] {
      stepOptions_.clear();
      EnableOptionButton();
    });
    // Must be set before EnableOptionButton is called, which tests it before it uses the selected
    // step.
    isUsable_ =
        CheckStepList(steps_, kind.type) && (!kind.hasFilter || CheckFilterList(filters_, FLTTYPE_TO));
    ok->setEnabled(isUsable_);
    step_->setEnabled(!steps_.empty());
    EnableOptionButton();
    if (HasOutput()) FocusAndSelect(output_);
  }

 private:
  bool IsValidation() const { return kind_.type == kValidate || kind_.type == kValidateInfobase; }
  // Without a check box, the output is mandatory. For example, this is true for kConvert, but
  // false for kOptimize until the user checks the box.
  bool HasOutput() const { return output_ && (!wantsOutput_ || wantsOutput_->isChecked()); }
  const Tool& GetStep() const { return steps_[step_->currentIndex()]; }
  std::string GetFilter() const { return filters_.empty() ? "" : filters_[filter_->currentIndex()].key; }

  QWidget* MakeOutputGroup() {
    std::vector<std::vector<Cell>> lines;
    if (kind_.optionalLabel) lines.push_back({wantsOutput_ = Check(1809, kind_.optionalLabel)});
    QLabel* label = Label(1026, kind_.outputLabel);
    output_ = new PathEdit(1414);
    QPushButton* browse = Button(1317, msg::kBrowse, [this] { OnBrowse(); });
    lines.push_back({label, output_, browse});
    if (kind_.hasFilter) {
      lines.push_back({Label(1027, msg::kToolTypeLabel), filter_ = ComboBox(1203)});
      LoadToFilters();
    }
    // The filters are loaded by now, which matters because Qualify takes the extension from the
    // selected one. For kOptimize the field stays empty until the box is checked, and then follow
    // fills in a name.
    if (kind_.type != kOptimize)
      output_->SetPath(Qualify(IsValidation() ? project_.report : project_.intermediate));
    if (wantsOutput_) {
      const auto follow = [=, this](bool wanted) {
        for (QWidget* part : std::initializer_list<QWidget*>{label, output_, browse})
          part->setEnabled(wanted);
        if (wanted) output_->SetPath(Qualify(output_->GetPath()));
      };
      wantsOutput_->setChecked(IsValidation());
      // Called directly, because the signal isn't connected yet, and because Qt wouldn't emit it
      // anyway if the box stays unchecked.
      follow(IsValidation());
      connect(wantsOutput_, &QCheckBox::toggled, this, follow);
    }
    return Group(msg::kOutput, Form(lines));
  }

  void LoadToFilters() {
    filters_ = kind_.type == kConvert ? ListIntermediateWriters() : ListTools(FLTTYPE_TO);
    FillToolList(filter_, filters_, kFlatFileFilter);
    filter_->setEnabled(!filters_.empty());
    // Options of the previous filter don't apply to the new one. If the new filter has an
    // extension of its own, it replaces the one in the path; otherwise the path stays as it is.
    connect(filter_, &QComboBox::currentIndexChanged, this, [this] {
      filterOptions_.clear();
      EnableOptionButton();
      if (const std::string extension = GetFilterExtension(GetFilter(), FLTTYPE_TO); !extension.empty())
        output_->SetPath(GiveNewExtension(Qualify(output_->GetPath()), extension));
    });
    connect(output_, &QLineEdit::editingFinished, this, [this] { FollowName(); });
  }

  // Selects the filter that matches the extension that the user typed, so that a file never has the extension
  // of one format and the contents of another.
  void FollowName() {
    // Keep a filter that can write files with any extension.
    if (GetFilterExtension(GetFilter(), FLTTYPE_TO).empty()) return;
    const std::string path = output_->GetPath();
    const int chosen = filter_->currentIndex();
    // If this selects another filter, the handler from LoadToFilters runs at once, clears
    // filterOptions_ and changes the path. If the filter stays the same, Qt emits no signal and
    // the options are kept.
    filter_->setCurrentIndex(
        static_cast<int>(uikit::FindFilterForFile(path, GetFileTypes(filters_, FLTTYPE_TO), chosen)));
    output_->SetPath(path);  // changing the filter has replaced the extension, so restore what the user typed
  }

  // Supplies the defaults for the parts that a path lacks. kConvert is tested first because it has
  // a filter, too, but its default extension is fixed. For a project called Sales, an empty path
  // leads to the name Sales and the extension tmf. Steps without a filter use tav.
  std::string Qualify(const std::string& path) const {
    const std::string name =
        kind_.defaultName ? GetMessageText(kind_.defaultName, {project_.title}) : project_.title;
    return GetQualifiedPath(path, project_.directory, name,
                            kind_.type == kConvert ? "tmf"
                            : kind_.hasFilter      ? GetFilterExtension(GetFilter(), FLTTYPE_TO)
                                                   : "tav");
  }

  void EnableOptionButton() {
    options_->setEnabled(isUsable_ && (HasOptionPages(GetStep().key, FLTTYPE_STEP) ||
                                       (kind_.hasFilter && HasOptionPages(GetFilter(), FLTTYPE_TO))));
  }

  // The option pages get pointers to stepOptions_ and filterOptions_, so these strings must belong
  // to the tools that are selected now.
  void OnOptions() {
    std::vector<SheetEntry> entries = {{FLTTYPE_STEP, GetStep().key, &stepOptions_, true}};
    if (kind_.hasFilter) entries.push_back({FLTTYPE_TO, GetFilter(), &filterOptions_});
    RunOptionSheet(this, GetStep().name, entries);
  }

  void OnBrowse() {
    COpenFileDialog dialog = MakeInfobaseDialog(kind_.browseTitle, &project_);
    // Offers only the file type of the selected filter, so that the file dialog can't suggest
    // another format.
    if (!filters_.empty()) {
      dialog.filters = GetFileTypes({filters_[filter_->currentIndex()]}, FLTTYPE_TO);
      dialog.defaultExtension = GetFilterExtension(GetFilter(), FLTTYPE_TO);
    }
    output_->SetPath(Qualify(output_->GetPath()));
    dialog.ChooseFileForField(output_);
  }

  // Each early return leaves the dialog open, so the user can change the settings and try again.
  // Nothing is stored in the document before the run has succeeded.
  void OnOK() override {
    if (!isUsable_) return;
    // Names that were suggested or chosen with the "Browse" button haven't been checked yet.
    if (kind_.hasFilter) FollowName();
    CStep step{.options = stepOptions_, .outputFilter = GetFilter(), .outputOptions = filterOptions_};
    if (const int32_t result = step.Init(GetStep().key, kind_.type)) {
      if (result == int32_t{msg::kCannotInitializeStep})
        ATMessage(kError, msg::kCannotLoadStep, {GetStep().name});
      return;
    }
    if (HasOutput()) {
      step.outputPath = EnsureParentDirectory(Qualify(output_->GetPath()), project_.directory);
      output_->SetPath(step.outputPath);
    }
    // Extracting from an infobase with a pass phrase into another infobase needs the user's
    // consent, because the copy won't be protected.
    if (kind_.type == kExtract && GetBaseTool(step.outputFilter) == "Infobase" &&
        NeedsPassPhrase(project_.GetInfobase()) && !ATMessage(kQuestion, msg::kExtractIsNotProtected))
      return;
    infobase_builder::BuildRun run(project_, step);
    if (!ConfirmOutdatedSources(this, document_, run)) return;
    if (!RunWithStatusWindow(this, GetMessageText(msg::kStepStatus, {GetStepNameByType(kind_.type)}), run))
      return;
    // The report path is remembered even if the user has turned the report off, so it is taken
    // from the field and not from step.outputPath, which is empty then.
    if (IsValidation()) document_.SetReport(Qualify(output_->GetPath()));
    if (kind_.type == kConvert) document_.SetFlatfile(step.outputPath);
    done(kOk);
  }

  const ToolKind& kind_;
  CAtelierDoc& document_;
  // Refers to the project in the document, not to a copy, so changes to its build information take
  // effect immediately.
  tagATPROJECT& project_;
  Tools steps_, filters_;
  std::string stepOptions_, filterOptions_;
  bool isUsable_ = false;
  QComboBox* step_ = ComboBox(1212);
  QPushButton* options_ = Button(1334, msg::kStepOptions, [this] { OnOptions(); });
  // MakeOutputGroup creates these controls. Those that the type of step doesn't have stay null, so
  // test for them before use.
  QCheckBox* wantsOutput_ = nullptr;
  PathEdit* output_ = nullptr;
  QComboBox* filter_ = nullptr;
};

}  // namespace

void RunToolDialog(QWidget* parent, STEPTYPE type, CAtelierDoc& document) {
  // The dialog shows the path of the infobase, so a free name must be chosen before it is created.
  if (type == kCreate) document.ChooseFreeInfobaseName();
  // The options of the step can change the build information immediately. For example, the user can select a
  // master there. If the user cancels the dialog, these changes must be undone.
  const _FLTBUILDINFO before = document.GetProject().buildInfo;
  if (CToolDlg(parent, *std::ranges::find(kKinds, type, &ToolKind::type), document).Run() != kOk)
    document.GetProject().buildInfo = before;
  // Marks the document as modified if the build information counts any changes, and resets that
  // count. After a cancelled dialog, the count has been restored as well, so the discarded changes
  // don't mark it.
  document.UpdateProjectData();
}

}  // namespace infobase_builder
