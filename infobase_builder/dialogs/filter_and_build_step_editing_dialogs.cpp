/*
 * Lets the user name, copy and configure tools, and attach chains or transforms to a filter. The
 * functions at the end run one of three modal dialogs, and the registry stores the outcome, either
 * from OnOK or after the dialog has closed. Tools are identified by their keys, while names are
 * for display and may change. Dialogs can nest: the filter dialog opens the one for attached
 * tools, which in turn creates and renames tools. The dialogs keep type strings as bare pointers,
 * so callers must pass strings that outlive them.
 */
#include "infobase_builder/dialogs/filter_and_build_step_editing_dialogs.h"

#include "app_framework/program_texts_and_help.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/dialogs/filter_and_build_option_dialogs.h"
#include "infobase_builder/resources/messages.enu.h"
#include "infobase_builder/resources/windows.enu.h"
#include "platform/program_launcher.h"
#include "uikit/base/locale_resources.h"

namespace infobase_builder {
namespace {

// Compares the text, because equal types needn't have the same address.
bool IsType(const char* type, std::string_view other) {
  return type == other;
}

// Reports whether the name in this field can be given to a tool, and shows a message if it can't. `own` is
// the tool's current name, which the tool may keep; empty for a new tool.
bool CheckName(QLineEdit* field, const char* type, const std::string& own) {
  // The trimmed text goes back into the field, so that callers who read the field later get
  // exactly the name that was checked.
  field->setText(field->text().trimmed());
  const std::string name = GetFieldText(field);
  // The own name is compared first, since it is already in use by the tool itself and needn't be
  // unique.
  if (!name.empty() && (name == own || IsUniqueName(name, type))) return true;
  FocusAndSelect(field);
  return name.empty() ? ShowErrorAndFail(kWarning, msg::kInvalidName)
                      : ShowErrorAndFail(kNotice, msg::kNameMustBeUnique);
}

// Only asks for a name; the caller creates or changes the tool afterwards. `proposed` fills the
// field, while `own` is the name that may be kept. They differ for a new tool, where `own` is
// empty and even the proposed name must be unique.
class CRenameDlg : public Dialog {
 public:
  CRenameDlg(QWidget* parent, uint32_t caption, const char* type, const std::string& proposed,
             std::string own)
      : Dialog(parent, 171, Text(caption, {GetToolTypeName(type)}), 3021), type_(type), own_(std::move(own)) {
    QLabel* label = Label(1022, 0);
    label->setText(Text(msg::kToolNameLabel, {GetToolTypeName(type)}));
    SetText(name_, proposed);
    SetContent(Column({label, name_, kStretch}));
    FocusAndSelect(name_);
  }

  std::string GetName() const { return GetFieldText(name_); }

 private:
  void OnOK() override {
    // The dialog closes with kOk only after the check, so GetName then returns a trimmed, nonempty
    // name.
    if (CheckName(name_, type_, own_)) done(kOk);
  }

  const char* type_;
  std::string own_;
  QLineEdit* name_ = Edit(1401, kMaxNameLength);
};

// Edits the name, the file patterns and the editor or viewer of a filter that is already
// registered. `filter_` keeps the name from the time of opening, so that OnOK can tell what was
// changed.
class CFilterDlg : public Dialog {
 public:
  CFilterDlg(QWidget* parent, uint32_t caption, const char* type, Tool filter)
      : Dialog(parent, 160, Text(caption, {GetToolTypeName(type)}), 3010),
        type_(type),
        filter_(std::move(filter)) {
    const bool imports = IsType(type, FLTTYPE_FROM);
    SetText(name_, filter_.name);
    name_->setReadOnly(HasFixedName(filter_.key, type));
    SetText(patterns_, GetFilterPatternByName(filter_.key, type));
    editor_->SetPath(GetFilterEditorByName(filter_.key, type));
    QLabel* label = Label(1021, imports ? msg::kEditorLabel : msg::kViewerLabel);
    QPushButton* browse = Button(1317, msg::kBrowse, [=, this] {
      COpenFileDialog dialog(imports ? msg::kSelectFileEditor : msg::kSelectFileViewer, msg::kSelect,
                             GetFileTypes(msg::kProgramFiles));
      dialog.folder = "/usr/bin";  // used if the field contains no path
      dialog.ChooseFileForField(editor_);
    });
    // Must come before setChecked below. If there is no editor, checking the box emits the signal
    // that disables these three parts; otherwise, the box stays unchecked and they stay enabled.
    for (QWidget* part : std::initializer_list<QWidget*>{label, editor_, browse})
      connect(byDesktop_, &QCheckBox::toggled, part, &QWidget::setDisabled);
    byDesktop_->setChecked(editor_->GetPath().empty());

    std::vector<Cell> more = {options_, kStretch};
    // Only a filter that is derived from another one can have attached tools. For a filter that is
    // its own base, these buttons are left out.
    if (GetBaseTool(filter_.key) != filter_.key)
      more.insert(more.begin(), {AttachedButton(1330, msg::kTransforms, FLTTYPE_TRANSFORM),
                                 AttachedButton(1331, msg::kChains, FLTTYPE_CHAIN)});
    SetContent(Column({Form({{Label(0, msg::kNameLabel), name_},
                             {Label(0, msg::kPatternsLabel), patterns_},
                             {byDesktop_},
                             {label, editor_, browse}}),
                       Row(more), kStretch}));
    options_->setEnabled(HasOptionPages(filter_.key, type));
    FocusAndSelect(name_->isReadOnly() ? patterns_ : name_);
  }

 private:
  // Combines the stored key with the name in the field, so that dialogs opened from here show a
  // name that hasn't been saved yet.
  Tool AsTyped() const { return {filter_.key, GetFieldText(name_)}; }

  QPushButton* AttachedButton(int number, uint32_t text, const char* kind) {
    return Button(number, text, [this, kind] {
      ConfigureAttachedTools(this, type_, AsTyped(), kind);
      // Attaching or detaching tools can change whether there are any options to show.
      options_->setEnabled(HasOptionPages(filter_.key, type_));
    });
  }

  void OnOK() override {
    if (!CheckName(name_, type_, filter_.name)) return;
    // An empty editor means that the desktop chooses the program. Leaving the field empty with the
    // box unchecked has the same effect.
    std::string editor = byDesktop_->isChecked() ? "" : editor_->GetPath();
    // A path such as "tools/view" is completed with the working folder, but a bare name such as
    // "view" is kept, so that it can be found with PATH.
    if (editor.find('/') != std::string::npos) editor = JoinPath(GetWorkingFolder(), editor);
    if (!editor.empty() && platform::FindProgram(editor).empty()) {
      ATMessage(kError, msg::kFilterEditorNotFound, {editor});
      return FocusAndSelect(editor_);
    }
    // The editor is always passed, because an empty one is a valid choice. Name and patterns are
    // set only if they differ from the stored ones, and otherwise stay unset.
    ToolChange change{.editor = editor};
    if (GetFieldText(name_) != filter_.name) change.name = GetFieldText(name_);
    if (GetFieldText(patterns_) != GetFilterPatternByName(filter_.key, type_))
      change.patterns = GetFieldText(patterns_);
    // If the change fails, the dialog stays open with the user's input.
    if (ChangeTool(filter_.key, type_, change)) done(kOk);
  }

  const char* type_;
  Tool filter_;
  QLineEdit *name_ = Edit(1409, kMaxNameLength), *patterns_ = Edit(1410, kMaxNameLength);
  PathEdit* editor_ = new PathEdit(1411);
  QCheckBox* byDesktop_ = Check(1809, msg::kUseDesktopAssociation);
  QPushButton* options_ = Button(1319, msg::kOptions, [this] { ToolOptionDialog(this, type_, AsTyped()); });
};

// Edits which tools of one kind are attached to a filter, and their order. `current_` is a working
// copy that only OnOK stores, so cancelling discards additions, removals and moves. New tools, new
// names and tool options take effect at once, and remain even if this dialog is cancelled.
class CChainDlg : public Dialog {
 public:
  CChainDlg(QWidget* parent, const char* type, const Tool& filter, const char* kind)
      : Dialog(parent, 153,
               Text(IsType(kind, FLTTYPE_CHAIN) ? msg::kAssociateChains : msg::kAssociateTransforms),
               IsType(kind, FLTTYPE_CHAIN) ? 3003 : 3031),
        type_(type),
        kind_(kind),
        key_(filter.key) {
    // A tool without a description is listed by its key, so the user can still see and remove it.
    for (const std::string& key : GetAttachedTools(key_, type, kind))
      current_.push_back({key, GetFilterDescByName(key, kind).value_or(key)});
    SetContent(Column({Form({{Static(0, msg::kFilterLabel), MakePathLabel(1027, filter.name)}}),
                       Row({Column({Label(0, msg::kCurrentLabel), currentList_, Row({up_, down_, options_})}),
                            Column({kStretch, add_, remove_, kStretch}),
                            Column({Label(0, msg::kAvailableLabel), availableList_,
                                    Row({new_, rename_, availableOptions_})})})}));
    for (QListWidget* list : {currentList_, availableList_})
      connect(list, &QListWidget::currentRowChanged, this, &CChainDlg::EnableButtons);
    // The double-click goes through the button, which ignores clicks while it is disabled. It thus
    // can't add a tool twice or exceed the limit.
    connect(availableList_, &QListWidget::itemDoubleClicked, add_, &QPushButton::click);
    FillToolList(currentList_, current_);
    InitAvailList({});
    CheckFilterList(available_, kind);
  }

 private:
  // Requires a selected row. Callers either check for one or are reached through buttons that
  // EnableButtons disables without one.
  const Tool& Available() const { return available_[availableList_->currentRow()]; }

  // Reads the tools again, since they may have been added or renamed. Filling the list emits no
  // signals, so the buttons are updated explicitly.
  void InitAvailList(const std::string& selected) {
    available_ = ListTools(kind_);
    FillToolList(availableList_, available_, selected);
    EnableButtons();
  }

  // Rebuilds the list after `current_` has changed. A negative row selects the first tool:
  // removing row 0 passes -1, which becomes 0. An empty list has no key to look up.
  void ShowCurrent(int selected) {
    FillToolList(currentList_, current_, current_.empty() ? "" : current_[std::max(selected, 0)].key);
    EnableButtons();
  }

  // Keeps the handlers' row numbers in range, as they don't check them: Move relies on `up_` being
  // disabled in the first row and `down_` in the last. It must run after every change of the lists
  // or their selection.
  void EnableButtons() {
    const int row = currentList_->currentRow();
    up_->setEnabled(row > 0);
    down_->setEnabled(row >= 0 && row + 1 < currentList_->count());
    remove_->setEnabled(row >= 0);
    options_->setEnabled(row >= 0 && HasOptionPages(current_[row].key, kind_));
    const bool any = availableList_->currentRow() >= 0;
    // `any` is tested first, because Available() needs a selected row. A tool that is already
    // attached can't be added again.
    const bool isFree = any && std::ranges::count(current_, Available().key, &Tool::key) == 0;
    add_->setEnabled(isFree && current_.size() < kMaxAttachedTools);
    // An attached tool can't be renamed here, as `current_` holds its own copy of the name, which
    // a new name wouldn't reach.
    rename_->setEnabled(isFree && !HasFixedName(Available().key, kind_));
    new_->setEnabled(any);
    availableOptions_->setEnabled(any && HasOptionPages(Available().key, kind_));
  }

  void OnAdd() {
    current_.push_back(Available());
    // The widget hasn't been refilled yet, so its count is the index of the new tool: with two
    // rows shown, the added tool is current_[2].
    ShowCurrent(currentList_->count());
    // Move the focus to the list. Otherwise, it would go to the Remove button, and pressing Enter would
    // remove the tool again.
    currentList_->setFocus();
  }
  void OnRemove() {
    current_.erase(current_.begin() + currentList_->currentRow());
    // The widget still has the removed row selected, so this selects the tool before it.
    ShowCurrent(currentList_->currentRow() - 1);
  }
  void Move(int step) {
    const int row = currentList_->currentRow();
    std::swap(current_[row], current_[row + step]);
    ShowCurrent(row + step);
  }
  // Creates a copy of the selected tool and selects it. If the user cancels or copying fails, the
  // list stays as it is.
  void OnNew() {
    if (const auto key = AddVariant(this, kind_, Available(), msg::kAddNewTool)) InitAvailList(*key);
  }
  void OnEdit() {
    // A copy is needed, because InitAvailList replaces `available_` while it still uses this key.
    const Tool tool = Available();
    RenameVariant(this, kind_, tool);
    InitAvailList(tool.key);
  }

  void OnOK() override {
    std::vector<std::string> keys;
    // The keys are stored in the order shown.
    for (const Tool& tool : current_) keys.push_back(tool.key);
    if (SetAttachedTools(key_, type_, kind_, keys)) done(kOk);
  }

  const char *type_, *kind_;
  std::string key_;
  Tools current_, available_;
  QListWidget *currentList_ = List(1101), *availableList_ = List(1102);
  QPushButton* add_ = Button(1301, msg::kAddToCurrent, [this] { OnAdd(); });
  QPushButton* remove_ = Button(1302, msg::kRemoveFromCurrent, [this] { OnRemove(); });
  QPushButton* up_ = Button(1306, msg::kUp, [this] { Move(-1); });
  QPushButton* down_ = Button(1307, msg::kDown, [this] { Move(1); });
  QPushButton* new_ = Button(1335, msg::kNew, [this] { OnNew(); });
  QPushButton* rename_ = Button(1303, msg::kRename, [this] { OnEdit(); });
  QPushButton* options_ = Button(
      1319, msg::kOptions, [this] { ToolOptionDialog(this, kind_, current_[currentList_->currentRow()]); });
  QPushButton* availableOptions_ =
      Button(1328, msg::kOptions, [this] { ToolOptionDialog(this, kind_, Available()); });
};

}  // namespace

// The position in `kTypes` plus one is the number of the text, so FLTTYPE_FROM gives 1 and
// FLTTYPE_STEP gives 5. The order must match the framework's resources. An unlisted type gives 6.
std::string GetToolTypeName(const char* toolType) {
  constexpr std::string_view kTypes[] = {FLTTYPE_FROM, FLTTYPE_TO, FLTTYPE_CHAIN, FLTTYPE_TRANSFORM,
                                         FLTTYPE_STEP};
  return GetToolSession()->resources->GetString(
      static_cast<uint32_t>(std::ranges::find(kTypes, toolType) - kTypes) + 1);
}

// Asks for the name before copying, so cancelling the name leaves nothing behind. The options come
// last because they need the key of the copy; cancelling them keeps the new tool.
std::optional<std::string> AddVariant(QWidget* parent, const char* toolType, const Tool& tool,
                                      uint32_t captionId) {
  CRenameDlg dialog(parent, captionId, toolType, GetUniqueNewDescName(tool.key, toolType), {});
  if (dialog.Run() != kOk) return std::nullopt;
  const std::optional<std::string> key = CopyTool(tool.key, toolType, dialog.GetName());
  if (key && HasOptionPages(*key, toolType)) ToolOptionDialog(parent, toolType, {*key, dialog.GetName()});
  return key;
}

// Passes the current name both as the proposal and as the name that may be kept, so confirming it
// unchanged is accepted.
void RenameVariant(QWidget* parent, const char* type, const Tool& tool) {
  CRenameDlg dialog(parent, msg::kRenameTool, type, tool.name, tool.name);
  if (dialog.Run() == kOk) ChangeTool(tool.key, type, {.name = dialog.GetName()});
}

// Unlike AddVariant, this makes the copy first, because the filter dialog can only edit a
// registered tool. If the user cancels, the copy is removed again. If copying fails, no dialog
// appears and the empty key is returned.
std::optional<std::string> AddFilter(QWidget* parent, const char* type, const Tool& filter) {
  const std::string name = GetUniqueNewDescName(filter.key, type);
  const std::optional<std::string> key = CopyTool(filter.key, type, name);
  if (!key || CFilterDlg(parent, msg::kAddTool, type, {*key, name}).Run() == kOk) return key;
  RemoveFilter(*key, type);
  return std::nullopt;
}

// The result of the dialog isn't needed, as its OnOK has already stored the changes.
void ConfigureFilter(QWidget* parent, const char* type, const Tool& filter) {
  CFilterDlg(parent, msg::kConfigureTool, type, filter).Run();
}

void ConfigureAttachedTools(QWidget* parent, const char* type, const Tool& filter, const char* attachedType) {
  CChainDlg(parent, type, filter, attachedType).Run();
}

}  // namespace infobase_builder
