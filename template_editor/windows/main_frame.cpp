/*
 * Registers the program's commands and builds the bars, menus and status panes that refer to them
 * by number. A command that works on a template goes through `Add`, which looks up the active view
 * when the command runs, cancels a drag, runs the command and then refreshes the view. The tool
 * and the grid settings are read and changed through that view's mouse handler, not kept in the
 * frame. The view calls back into `UpdateStatusPanes`, so the panes follow commands and mouse
 * movements alike.
 */
#include "template_editor/windows/main_frame.h"

#include <QMdiSubWindow>
#include <QScreen>
#include <QStatusBar>
#include <QToolBar>

#include "app_framework/about_box.h"
#include "app_framework/dialog_controls.h"
#include "app_framework/program_texts_and_help.h"
#include "app_framework/strings.enu.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/qt_interop.h"
#include "template_editor/dialogs/control_properties_dialog.h"
#include "template_editor/dialogs/help_topics.h"
#include "template_editor/dialogs/template_preview.h"
#include "template_editor/dialogs/template_wizard.h"
#include "template_editor/editing/control_layout.h"
#include "template_editor/resources/texts.enu.h"
#include "template_editor/windows/command_ids.h"

namespace template_editor {
namespace {

using namespace app_framework;
using enum LayoutCommand;

// Each inner list becomes a block of buttons on the layout bar. `AddLayoutCommands` also registers
// its commands from here, so a command that `MakeMenus` names but this table lacks would have
// nothing behind it.
const std::vector<std::vector<LayoutCommand>> kLayoutGroups = {
    {kAlignLeft, kAlignRight, kAlignTop, kAlignBottom},
    {kCenterVertical, kCenterHorizontal},
    {kArrangeRight, kArrangeBottom},
    {kSpaceDown, kSpaceAcross},
    {kSameWidth, kSameHeight, kSameSize}};

// The order of the buttons on the palette, and the list from which `AddTools` registers the tools.
// The insert menu takes its kinds from `AllKinds()` instead, so a new kind must be added here too
// before its menu item has a command. The order here is free, because the number comes from the
// value of the kind: value 0 gives 32768 + 1 + 0 = 32769.
constexpr Kind kPalette[] = {Kind::kOk,          Kind::kCancel,          Kind::kEdit,      Kind::kStaticText,
                             Kind::kGroupBox,    Kind::kListTitle,       Kind::kList,      Kind::kResultsText,
                             Kind::kResultsMap,  Kind::kCheckedBranches, Kind::kAnimation, Kind::kHelp,
                             Kind::kInsert,      Kind::kApply,           Kind::kPrevious,  Kind::kNext,
                             Kind::kCheckButton, Kind::kRadioButton};

// The value of a layout command is also its command number, so a cast is enough.
std::vector<MenuItem> Items(const std::vector<LayoutCommand>& commands) {
  std::vector<MenuItem> items;
  for (const LayoutCommand command : commands) items.push_back(static_cast<uint32_t>(command));
  return items;
}

}  // namespace

// The commands come first, then the bars and menus that name them. The command for choosing
// toolbars can be registered before the bars exist, because it reads `bars_` only when it runs.
CMainFrame::CMainFrame() : MainWindow(kStencil) {
  constexpr QSize kFirstSize(1000, 800);
  constexpr double kMaxPartOfScreen = 0.9;
  AddFrameCommands();
  AddEditCommands();
  AddLayoutCommands();
  AddTools();
  MakeToolBars();
  MakeMenus();
  // Each side is limited separately: with 1024 x 768 available, 90% is 922 x 691, and the window
  // gets that size instead of 1000 x 800.
  resize(kFirstSize.boundedTo(screen()->availableSize() * kMaxPartOfScreen));
}

// --- Documents ---

std::unique_ptr<CStencilDoc> CMainFrame::MakeTemplate(std::optional<WizardChoices> choices) {
  // The document and the view's callback hold on to `this`. That is why the destructor of this
  // class destroys the documents itself, while the frame is still whole.
  const auto tell = [this](const std::string& message) { ShowOpenError(message); };
  return std::make_unique<CStencilDoc>(GetCanvasCoordinateConverter(), tell, std::move(choices));
}

// The cast holds because `MakeTemplate` is the one source of documents here, both for a new
// document and for the wizard. The callback shows the status of the active view, which needn't be
// the view that called it.
QWidget* CMainFrame::MakeView(DocumentBase& document) {
  return new CStencilView(static_cast<CStencilDoc&>(document), [this] { UpdateStatusPanes(); });
}

// Puts the window in the top left corner, large enough for the dialog and some space around it,
// but no larger than the area. A dialog of 300 x 200 gets 350 x 275, or 320 x 240 if the area is
// only that large.
void CMainFrame::PlaceChildWindow(QMdiSubWindow* child, QSize area, const QMdiSubWindow*) {
  constexpr QSize kAround(50, 75);
  const ZRECT client = static_cast<CStencilView*>(child->widget())->GetEditor().GetDocumentRect();
  child->setGeometry(QRect(QPoint(), (QSize(client.right, client.bottom) + kAround).boundedTo(area)));
}

// --- Commands ---

void CMainFrame::Add(const ViewCommand& command) {
  // The lambdas copy what they need from `command`, which is gone by the time they run. `run` uses
  // the view without a check and relies on `enabled` being false when there is none. The view is
  // updated after the command, so a command needn't do that itself, but it must not close the
  // view's window.
  const auto run = [this, run = command.run] {
    CStencilView& view = *GetView();
    view.GetMouse().Cancel();
    run(view);
    view.Update();
  };
  const auto enabled = [this, rule = command.enabled] { return GetView() && (!rule || rule(*GetView())); };
  std::function<bool()> checked;
  // Stays empty for a command that has no state to show. Otherwise the mark is off while no
  // template is open.
  if (command.checked) checked = [this, rule = command.checked] { return GetView() && rule(*GetView()); };
  GetCommands().Add({command.id, run, enabled, command.keys,
                     command.icon.isNull() ? LoadResourceIcon(command.id) : command.icon, checked});
}

// These commands must work without a template, so they are registered directly and not through
// `Add`, which would disable them then.
void CMainFrame::AddFrameCommands() {
  constexpr int kAboutDialog = 153;
  const auto wizard = [this] {
    // Without choices from the wizard, no document is made.
    if (auto choices = RunTemplateWizard(this)) AddNewDocument(MakeTemplate(std::move(choices)));
  };
  Commands& commands = GetCommands();
  commands.Add({kTemplateWizard, wizard, {}, "Ctrl+W", LoadResourceIcon(kTemplateWizard)});
  commands.Add({kToolbars, [this] { ChooseToolbars(this, bars_); }});
  // `isHidden` tells whether the bar itself was hidden. `isVisible` would also be false while the
  // main window isn't shown.
  commands.Add({.id = kStatusBar,
                .run = [this] { statusBar()->setVisible(statusBar()->isHidden()); },
                .checked = [this] { return !statusBar()->isHidden(); }});
  commands.Add({kHelpContents, [] { ShowHelp(kContentsTopic); }, {}, "F1"});
  commands.Add({kAbout, [this] { ShowAboutBox(this, kStencil, kAboutDialog, msg::kAboutEditor); }});
  // F6 usually moves to the next pane. A template's window has only one, so F6 moves to the next window.
  for (const auto& [number, key] : {std::pair(kNextWindow, "F6"), std::pair(kPreviousWindow, "Shift+F6")})
    commands.GetAction(number)->setShortcuts(commands.GetAction(number)->shortcuts() << QKeySequence(key));
}

void CMainFrame::AddEditCommands() {
  using View = CStencilView&;
  const auto hasSelection = [](View view) { return view.GetEditor().GetPrimaryControl().has_value(); };
  // Copying must come first, since deleting removes the controls that are to be copied.
  const auto cut = [](View view) {
    view.Copy();
    view.GetEditor().Delete();
  };
  Add({kUndo, [](View view) { view.GetEditor().Undo(); },
       [](View view) { return view.GetEditor().CanUndo(); }, "Ctrl+Z; Alt+Backspace",
       LoadThemeIcon("edit-undo")});
  Add({kCut, cut, hasSelection, "Ctrl+X; Shift+Del", LoadThemeIcon("edit-cut")});
  Add({kCopy, &CStencilView::Copy, hasSelection, "Ctrl+C; Ctrl+Ins", LoadThemeIcon("edit-copy")});
  Add({kPaste, &CStencilView::Paste, &CStencilView::CanPaste, "Ctrl+V; Shift+Ins",
       LoadThemeIcon("edit-paste")});
  Add({kDelete, [](View view) { view.GetEditor().Delete(); }, hasSelection, "Del"});
  Add({kSelectAll, [](View view) { view.GetEditor().SelectAll(); },
       [](View view) {
         return !view.GetEditor().IsSettingTabOrder() && !view.GetEditor().GetControls().empty();
       },
       "Ctrl+A"});
  // In Qt, "Return" is the main key and "Enter" the one on the numeric keypad, so both are needed.
  Add({kProperties, [this](View view) { OnEditProperties(this, view.GetEditor()); },
       [](View view) { return !view.GetEditor().IsSettingTabOrder(); }, "Return; Enter"});
  // The test uses a template made from the editor's present state, so it includes changes that
  // haven't been saved.
  Add({kTestDialog,
       [this](View view) { RunTestDialog(this, view.GetEditor().ToTemplateFile()); },
       {},
       "Ctrl+T"});
}

void CMainFrame::AddLayoutCommands() {
  using View = CStencilView&;
  for (const auto& group : kLayoutGroups) {
    for (const LayoutCommand command : group)
      Add({static_cast<uint32_t>(command), [=](View view) { ApplyLayout(view.GetEditor(), command); },
           [=](View view) { return CanApplyLayout(view.GetEditor(), command); }});
  }
  Add({.id = kSnapToGrid,
       .run = [](View view) { view.GetMouse().grid.snaps = !view.GetMouse().grid.snaps; },
       .checked = [](View view) { return view.GetMouse().grid.snaps; }});
  // The dialog gets a pointer to the view's own grid settings, so there is no result to store
  // here.
  Add({kGridSettings, [this](View view) { EditGridSettings(this, &view.GetMouse().grid); }});
  Add({.id = kTabOrder,
       .run = [](View view) { view.GetEditor().ToggleTabOrderMode(); },
       .enabled = [](View view) { return !view.GetEditor().GetControls().empty(); },
       .checked = [](View view) { return view.GetEditor().IsSettingTabOrder(); }});
}

// An empty `tool` stands for selecting and is enabled in any open template. The comparison of
// optionals marks the select tool exactly when no kind is chosen, so the buttons act as a group of
// which at most one is marked.
void CMainFrame::AddTools() {
  const auto add = [this](uint32_t number, std::optional<Kind> tool) {
    Add({.id = number,
         .run = [=](CStencilView& view) { view.GetMouse().tool = tool; },
         .enabled = [=](CStencilView& view) { return !tool || IsToolEnabled(view.GetEditor(), *tool); },
         .checked = [=](CStencilView& view) { return view.GetMouse().tool == tool; }});
  };
  add(kSelectTool, {});
  for (const Kind kind : kPalette) add(GetToolCommand(kind), kind);
}

// --- Menus and bars ---

void CMainFrame::MakeMenus() {
  std::vector<MenuItem> tools;
  for (const templates::KindInfo& info : templates::AllKinds()) tools.push_back(GetToolCommand(info.kind));
  const MenuItem layout(msg::kLayoutMenu,
                        {{msg::kAlignMenu, Items({kAlignLeft, kAlignRight, kAlignTop, kAlignBottom})},
                         {msg::kCenterMenu, Items({kCenterVertical, kCenterHorizontal})},
                         {msg::kArrangeMenu, Items({kArrangeRight, kArrangeBottom})},
                         {msg::kSameSizeMenu, Items({kSameWidth, kSameHeight, kSameSize})},
                         {msg::kSpaceMenu, Items({kSpaceAcross, kSpaceDown})},
                         kSeparator,
                         kSnapToGrid,
                         kGridSettings,
                         kSeparator,
                         kTabOrder});
  const MenuItem help(msg::kHelpMenu, {kHelpContents, kSeparator, kAbout});
  // The first set leaves out what needs an open template, such as saving, editing and layout. The
  // second is the full set.
  SetMenus(
      {{msg::kFileMenu, {kFileNew, kFileOpen, kSeparator, kTemplateWizard, kRecentFiles, kSeparator, kExit}},
       {msg::kViewMenu, {kToolbars, kStatusBar}},
       help},
      {{msg::kFileMenu,
        {kFileNew, kFileOpen, kFileClose, kFileSave, kFileSaveAs, kSeparator, kTemplateWizard, kRecentFiles,
         kSeparator, kExit}},
       {msg::kEditMenu,
        {kUndo, kSeparator, kCut, kCopy, kPaste, kDelete, kSeparator, kSelectAll, kSeparator, kProperties}},
       {msg::kViewMenu, {kToolbars, kStatusBar, kSeparator, kTestDialog}},
       {msg::kInsertMenu, tools},
       layout,
       {msg::kWindowMenu, {kCascade, kTile, kArrangeIcons, kWindowList}},
       help});
}

void CMainFrame::MakeToolBars() {
  std::vector<MenuItem> layout, palette = {kSelectTool};
  for (const auto& group : kLayoutGroups) {
    // Every group ends with a separator, also the last, which sets off the three commands added
    // below. That makes 13 layout buttons, 5 separators and 3 more buttons.
    std::ranges::copy(Items(group), std::back_inserter(layout));
    layout.push_back(kSeparator);
  }
  layout.insert(layout.end(), {kSnapToGrid, kTabOrder, kTestDialog});
  for (const Kind kind : kPalette) palette.push_back(GetToolCommand(kind));
  bars_ = {AddToolBar(msg::kStandardBar, {kFileNew, kFileOpen, kFileSave, kSeparator, kCut, kCopy, kPaste,
                                          kUndo, kSeparator, kTemplateWizard}),
           AddToolBar(msg::kLayoutBar, layout), AddToolBar(msg::kPaletteBar, palette, Qt::LeftToolBarArea)};

  constexpr int kPaneCharacters = 15;
  positionPane_ = Static(kPositionPane);
  sizePane_ = Static(kSizePane);
  // The fixed width keeps the panes from moving as the numbers change during a drag. A text such
  // as "1000 x 1000" has 11 characters and fits into 15. The status bar takes ownership of the
  // labels.
  for (QLabel* pane : {positionPane_, sizePane_}) {
    pane->setFixedWidth(kPaneCharacters * pane->fontMetrics().horizontalAdvance('0'));
    statusBar()->addPermanentWidget(pane);
  }
}

// Runs on each refresh of the frame and on each status callback of a view, so it must cope with
// having no view, as after the last window was closed.
void CMainFrame::UpdateStatusPanes() {
  if (!GetView()) {
    positionPane_->clear();
    sizePane_->clear();
    return;
  }
  const ZRECT rect = GetView()->GetMouse().GetStatusRect();
  positionPane_->setText(QString::asprintf("%i,%i", rect.left, rect.top));
  sizePane_->setText(QString::asprintf("%i x %i", rect.Width(), rect.Height()));
}

}  // namespace template_editor
