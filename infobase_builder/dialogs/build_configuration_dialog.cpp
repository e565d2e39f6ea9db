/*
 * Lets the user add, change and remove builds. The list dialog passes a build to `CBuildDlg`,
 * which edits its own copy and writes it to the shared `BuildList` on OK; the list is then filled
 * again from there. Inside `CBuildDlg`, `Line` sets up one row per step type and `TakeChoices`
 * carries the rows back into the copy, both before the options are shown and before the build is
 * stored.
 */
#include "app_framework/program_texts_and_help.h"
#include "app_framework/strings.enu.h"
#include "infobase_builder/dialogs/build_and_filter_management_dialogs.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/dialogs/filter_and_build_option_dialogs.h"
#include "infobase_builder/resources/messages.enu.h"
#include "infobase_builder/resources/windows.enu.h"

namespace infobase_builder {
namespace {

// The dialog for a single build. It changes a copy, which is stored when the user clicks OK.
class CBuildDlg : public Dialog {
 public:
  CBuildDlg(QWidget* parent, BuildList& builds, CBuild build)
      : Dialog(parent, 151, Text(msg::kConfigureBuild), 3001), builds_(builds), build_(std::move(build)) {
    SetText(name_, GetDisplayBuildName(build_.name));
    // Rows exist for five of the seven step types. Steps of the types `kOptimize` and `kExtract`
    // get no entry in `choices_`, so `TakeChoices` doesn't touch them.
    SetContent(Column({Form({{Label(0, msg::kNameLabel), name_},
                             {Heading(msg::kSources)},
                             Line(kValidate, Check(1803, msg::kValidateSources), 1205),
                             Line(kConvert, Check(1802, msg::kConvertSources), 1209),
                             {Heading(msg::kInfobase)},
                             Line(kCreate, nullptr, 1206),
                             Line(kValidateInfobase, Check(1806, msg::kValidateInfobase), 1208),
                             Line(kConfirm, Check(1805, msg::kConfirmInfobase), 1207)}),
                       kStretch}),
               {Button(1319, msg::kOptions, [this] { OnOptions(); }), MakeOkButton(), MakeCancelButton(),
                MakeHelpButton()});
    FocusAndSelect(name_);
  }

  const std::string& GetName() const { return build_.name; }

 private:
  struct StepChoice {
    Tools tools;
    QCheckBox* box;  // null if builds always include this step
    QComboBox* list;
    std::string options;
    // A stored step whose tool isn't installed; it is kept as the first entry of the list
    std::optional<CStep> missing;
  };

  std::vector<Cell> Line(STEPTYPE type, QCheckBox* box, int listNumber) {
    // The handler below keeps a reference to this entry. That works because a `std::map` doesn't
    // move its elements when others are added.
    StepChoice& choice = choices_[type] = {ListStepTools(type), box, ComboBox(listNumber)};
    const CStep* step = build_.GetStoredStep(type);
    if (step) choice.options = step->options;
    if (step && !step->isBound) {
      choice.missing = *step;
      // The missing tool must be at index 0, because `TakeChoices` recognizes it by this position.
      choice.tools.insert(choice.tools.begin(),
                          {step->key, GetMessageText(msg::kToolNotInstalled, {step->key})});
    }
    FillToolList(choice.list, choice.tools, step ? step->key : "");
    // Options belong to one tool, so choosing another one drops them. The connection is made after
    // the list is filled, otherwise selecting the stored tool could already clear the stored
    // options.
    connect(choice.list, &QComboBox::currentIndexChanged, this, [&choice] { choice.options.clear(); });
    if (!box) return {Label(0, msg::kCreateInfobase), choice.list};
    box->setEnabled(!choice.tools.empty());
    box->setChecked(step && !choice.tools.empty());
    choice.list->setEnabled(box->isChecked());
    connect(box, &QCheckBox::toggled, choice.list, &QWidget::setEnabled);
    return {box, choice.list};
  }

  // Copies the name and the rows into `build_`. On failure, the types handled before the failing
  // one have already been changed, but only in this dialog's copy.
  bool TakeChoices() {
    build_.name = GetStoredBuildName(GetFieldText(name_));
    for (const auto& [type, choice] : choices_) {
      if (choice.tools.empty()) continue;
      if (choice.box && !choice.box->isChecked()) {
        build_.RemoveStep(type);
        continue;
      }
      // The stored step is put back unchanged, because `Init` would fail for a tool that isn't in
      // the list.
      if (choice.missing && choice.list->currentIndex() == 0) {
        build_.AddStep(*choice.missing);
        continue;
      }
      CStep step{.options = choice.options};
      const Tool& tool = choice.tools[choice.list->currentIndex()];
      if (step.Init(tool.key, type) != 0)
        return ShowErrorAndFail(kError, msg::kCannotInitializeStep, {tool.name});
      build_.AddStep(std::move(step));
    }
    return true;
  }

  void OnOptions() {
    // The choices are taken first, so that the options dialog works with the tools that are
    // selected now. Its results are copied back into the rows, because the next `TakeChoices`
    // builds the steps from `choice.options`.
    if (!TakeChoices() || !BuildOptionDialog(this, build_, nullptr)) return;
    for (auto& [type, choice] : choices_) {
      if (const CStep* step = build_.GetStepByType(type)) choice.options = step->options;
    }
  }

  void OnOK() override {
    name_->setText(name_->text().trimmed());
    const std::string name = GetFieldText(name_);
    const CBuild* other = builds_.GetBuild(GetStoredBuildName(name));
    const bool isTaken = other && other->GetKeyName() != build_.GetKeyName();
    // The condition is true if the dialog must stay open: for an empty name after the error
    // message, or for the name of another build if the user doesn't agree to overwrite it.
    if (name.empty() ? !ShowErrorAndFail(kWarning, msg::kInvalidName)
                     : isTaken && !ATMessage(kQuestion, msg::kOverwriteBuild, {name}))
      return FocusAndSelect(name_);
    if (TakeChoices() && builds_.Store(build_)) done(kOk);
  }

  BuildList& builds_;
  CBuild build_;
  std::map<STEPTYPE, StepChoice> choices_;
  QLineEdit* name_ = Edit(1408, kMaxNameLength);
};

class CBuildConfig : public Dialog {
 public:
  CBuildConfig(QWidget* parent, BuildList& builds)
      : Dialog(parent, 152, Text(msg::kConfigureBuilds), 3002), builds_(builds) {
    const auto configure = [this] { Configure(Selected()); };
    // Add opens a copy of the selected build, which isn't in the list until the user clicks OK.
    QLayout* buttons = Column({Button(1310, msg::kAdd, [this] { Configure(Selected().CopyAsNew()); }),
                               remove_, Button(1400, msg::kConfigureSelected, configure),
                               Button(1312, msg::kOptions, [this] { OnProperties(); }), kStretch});
    SetContent(Column({Label(0, msg::kBuildsLabel), Row({list_, buttons})}),
               {MakeOkButton(msg::kClose), MakeHelpButton()});
    connect(list_, &QListWidget::itemDoubleClicked, this, configure);
    InitList(0);
  }

 private:
  // The row serves as an index into `GetAll`, so `InitList` must add the builds in that order. A
  // row must be selected.
  const CBuild& Selected() const { return builds_.GetAll()[list_->currentRow()]; }

  void InitList(int selected) {
    list_->clear();
    for (const CBuild& build : builds_.GetAll()) list_->addItem(desk::ToQt(GetDisplayBuildName(build.name)));
    list_->setCurrentRow(selected);
    // The last build can't be removed, so there is still a row to select.
    remove_->setEnabled(list_->count() > 1);
  }

  void Configure(const CBuild& build) {
    CBuildDlg dialog(this, builds_, build);
    // `GetBuild` returns a pointer into the array of builds, so the difference is the row: 2 for
    // the third build. The build is looked up by name because storing may have moved it.
    if (dialog.Run() == kOk)
      InitList(static_cast<int>(builds_.GetBuild(dialog.GetName()) - builds_.GetAll().data()));
  }

  void OnRemove() {
    // This must be a copy, because `Selected` refers to the element that is about to be removed.
    const std::string name = Selected().name;
    if (ATMessage(kQuestion, msg::kRemoveBuild, {GetDisplayBuildName(name)}) && builds_.RemoveBuild(name))
      InitList(std::max(list_->currentRow() - 1, 0));
  }

  void OnProperties() {
    CBuild build = Selected();
    if (BuildOptionDialog(this, build, nullptr) && builds_.Store(build)) InitList(list_->currentRow());
  }

  BuildList& builds_;
  QListWidget* list_ = List(1101);
  QPushButton* remove_ = Button(1311, msg::kRemove, [this] { OnRemove(); });
};

}  // namespace

void ConfigureBuilds(QWidget* parent, BuildList& builds) {
  CBuildConfig(parent, builds).Run();
}

}  // namespace infobase_builder
