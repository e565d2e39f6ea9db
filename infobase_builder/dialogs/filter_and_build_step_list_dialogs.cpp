/*
 * Lets the user manage filters and build steps in two modal dialogs that share one base class.
 * ToolConfig owns the type box, the tool list and the buttons, while its subclasses supply the
 * types, the loaded tools and the question asked before a removal. Reload is the central path: a
 * change of type and each successful add, edit or removal go through it, so that tools_ and the
 * rows of the list stay in step. The subclasses must call SetTypes at the end of their
 * constructors, because nothing is loaded before that.
 */
#include <QScrollBar>

#include "app_framework/keyboard_mnemonics.h"
#include "app_framework/program_texts_and_help.h"
#include "app_framework/strings.enu.h"
#include "infobase_builder/dialogs/build_and_filter_management_dialogs.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/dialogs/filter_and_build_option_dialogs.h"
#include "infobase_builder/dialogs/filter_and_build_step_editing_dialogs.h"
#include "infobase_builder/resources/messages.enu.h"
#include "infobase_builder/resources/windows.enu.h"
#include "platform/code_page.h"

namespace infobase_builder {
namespace {

// A dialog with a list of tool types and a list of the tools of the selected type
class ToolConfig : public Dialog {
 protected:
  ToolConfig(QWidget* parent, int number, uint32_t caption, uint32_t help, uint32_t listLabel)
      : Dialog(parent, number, Text(caption), help) {
    SetContent(Column({Form({{Label(0, msg::kToolTypeLabel), types_}}), Label(1029, listLabel),
                       Row({list_, Column({add_, remove_, edit_, options_, kStretch})})}),
               {MakeOkButton(msg::kClose), MakeHelpButton()});
    // Qt reports changes of the current row here, but not a reload that leaves the row number as
    // it was, so Reload also calls the slot itself.
    connect(list_, &QListWidget::currentRowChanged, this, &ToolConfig::OnSelchangeList);
    // Goes through the button because click() does nothing while the button is disabled, so a
    // double-click can't rename a tool with a fixed name.
    connect(list_, &QListWidget::itemDoubleClicked, edit_, &QPushButton::click);
  }

  // Can't be part of the ToolConfig constructor, since Reload calls pure virtual methods that
  // exist only once the subclass is being constructed. The signal is connected after the initial
  // selection, so the list is loaded once and not twice.
  void SetTypes(const std::vector<std::string>& names, int selected) {
    for (const std::string& name : names) types_->addItem(desk::ToQt(name));
    types_->setCurrentIndex(selected);
    connect(types_, &QComboBox::currentIndexChanged, this, [this] { Reload({}); });
    Reload({});
  }
  int GetTypeIndex() const { return types_->currentIndex(); }

  // The tool type passed to the registry and the editing dialogs. It needn't correspond to the
  // entry in the type box: CStepConfig returns the same value for each entry.
  virtual const char* GetType() const = 0;
  // Shows a message if there are no tools of the selected type.
  virtual Tools LoadTools() const = 0;
  virtual uint32_t GetAddCaption() const = 0;
  virtual bool ConfirmRemoval(const Tool& tool, bool isBase) const = 0;

 private:
  // Needs a current row, because a row of -1 would index outside tools_. OnSelchangeList keeps the
  // buttons disabled in that case. The result is a copy, so it outlives a reload.
  Tool Selected() const { return tools_[list_->currentRow()]; }
  // The string_view makes this a comparison of characters; comparing the plain pointers would
  // depend on where the constants are stored.
  bool HasFilterDialog() const {
    return std::string_view(GetType()) == FLTTYPE_FROM || std::string_view(GetType()) == FLTTYPE_TO;
  }

  // Replaces tools_ before filling the list, because filling it can trigger OnSelchangeList, which
  // looks up the row in tools_.
  void Reload(const std::string& selected) {
    tools_ = LoadTools();
    FillToolList(list_, tools_, selected);
    // The width needed besides the text: both frame edges and a vertical scroll bar. The minimum
    // width only grows, so the dialog doesn't shrink when the user switches to a type with shorter
    // names.
    const int room = 2 * list_->frameWidth() + list_->verticalScrollBar()->sizeHint().width();
    list_->setMinimumWidth(std::max(list_->minimumWidth(), list_->sizeHintForColumn(0) + room));
    edit_->setText(Text(HasFilterDialog() ? msg::kConfigure : msg::kRename));
    // The edit button has just changed its text, so the mnemonics must be assigned again.
    AssignMnemonics(this);
    OnSelchangeList();
  }

  void OnSelchangeList() {
    const bool any = list_->currentRow() >= 0;
    add_->setEnabled(any);
    remove_->setEnabled(any);
    // The test of "any" comes first so that Selected() isn't called without a row. Import and
    // export filters can be configured even if their name is fixed.
    edit_->setEnabled(any && (HasFilterDialog() || !HasFixedName(Selected().key, GetType())));
    options_->setEnabled(any && HasOptionPages(Selected().key, GetType()));
  }

  void OnAdd() {
    const auto key = HasFilterDialog() ? AddFilter(this, GetType(), Selected())
                                       : AddVariant(this, GetType(), Selected(), GetAddCaption());
    if (key) Reload(*key);
  }

  void OnEdit() {
    // Reload replaces tools_, so the key to select again comes from this copy.
    const Tool tool = Selected();
    (HasFilterDialog() ? ConfigureFilter : RenameVariant)(this, GetType(), tool);
    Reload(tool.key);
  }

  void OnRemove() {
    const Tool tool = Selected();
    // The question comes first, and nothing is removed unless it is confirmed. Then the tool above
    // is selected: after row 3 that is row 2, while max keeps row 0 from becoming -1. The key is
    // copied because Reload overwrites tools_, to which a reference would point.
    if (ConfirmRemoval(tool, GetBaseTool(tool.key) == tool.key) && RemoveFilter(tool.key, GetType()))
      Reload(std::string(tools_[std::max(list_->currentRow() - 1, 0)].key));
  }

  Tools tools_;
  QComboBox* types_ = ComboBox(1201);
  QListWidget* list_ = List(1107);
  QPushButton* add_ = Button(1310, msg::kAdd, [this] { OnAdd(); });
  QPushButton* remove_ = Button(1311, msg::kRemove, [this] { OnRemove(); });
  QPushButton* edit_ = Button(1400, msg::kRename, [this] { OnEdit(); });
  QPushButton* options_ =
      Button(1312, msg::kOptions, [this] { ToolOptionDialog(this, GetType(), Selected()); });
};

class CFilterConfig : public ToolConfig {
 public:
  explicit CFilterConfig(QWidget* parent)
      : ToolConfig(parent, 161, msg::kConfigureFilters, 3030, msg::kFilterListLabel) {
    std::vector<std::string> names;
    for (const char* type : kTypes) names.push_back(GetToolTypeName(type));
    SetTypes(names, 1);
  }

 private:
  // The order must match the entries of the type box, because GetType uses the selected index.
  // Entry 1, which is selected at the start, is therefore FLTTYPE_FROM.
  static constexpr const char* kTypes[] = {FLTTYPE_TRANSFORM, FLTTYPE_FROM, FLTTYPE_TO, FLTTYPE_CHAIN};

  const char* GetType() const override { return kTypes[GetTypeIndex()]; }
  Tools LoadTools() const override {
    Tools tools = ListTools(GetType());
    CheckFilterList(tools, GetType());
    return tools;
  }
  uint32_t GetAddCaption() const override { return msg::kAddTool; }
  bool ConfirmRemoval(const Tool& tool, bool isBase) const override {
    // Stays empty unless the tool is a base tool. If a base tool has two variants, the question
    // lists both names; otherwise the plain question appears.
    std::vector<std::string> variants;
    for (const Tool& other : ListTools(GetType()))
      if (isBase && other.key != tool.key && platform::EqualNoCase(GetBaseTool(other.key), tool.key))
        variants.push_back(other.name);
    return variants.empty()
               ? ATMessage(kQuestion, msg::kRemoveFilter, {tool.name})
               : ATMessage(kQuestion, msg::kRemoveBaseFilter, {tool.name, desk::Dlg_JoinLines(variants)});
  }
};

class CStepConfig : public ToolConfig {
 public:
  explicit CStepConfig(QWidget* parent)
      : ToolConfig(parent, 174, msg::kConfigureSteps, 3022, msg::kStepListLabel) {
    std::vector<std::string> names;
    for (const STEPTYPE type : kStepTypes) names.push_back(GetStepNameByType(type));
    // Preselects kCreate by its position in kStepTypes, which is also its position in the type
    // box.
    SetTypes(names, static_cast<int>(std::ranges::find(kStepTypes, kCreate) - kStepTypes));
  }

 private:
  const char* GetType() const override { return FLTTYPE_STEP; }
  Tools LoadTools() const override {
    Tools tools = ListStepTools(kStepTypes[GetTypeIndex()]);
    CheckStepList(tools, kStepTypes[GetTypeIndex()]);
    return tools;
  }
  uint32_t GetAddCaption() const override { return msg::kAddNewTool; }
  bool ConfirmRemoval(const Tool& tool, bool isBase) const override {
    // A base step gets an error message in place of the question that a variant gets.
    return isBase ? ShowErrorAndFail(kError, msg::kCannotRemoveBaseStep, {tool.name})
                  : ATMessage(kQuestion, msg::kRemoveStep, {tool.name});
  }
};

}  // namespace

void ConfigureSteps(QWidget* parent) {
  CStepConfig(parent).Run();
}

void ConfigureFilters(QWidget* parent) {
  CFilterConfig(parent).Run();
}

}  // namespace infobase_builder
