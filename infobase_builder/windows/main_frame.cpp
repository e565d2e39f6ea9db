/*
 * Builds the main window around the open projects and runs the commands that need no project. The
 * constructor registers these commands and those of the project forms first, then builds the menus
 * and the toolbar, which refer to them by ID. New projects come from MakeProject, and the form for
 * each document from MakeView; the wizard and the import of old projects fill in their document
 * before AddNewDocument receives it. The tool session holds a pointer to the build information of
 * the active project, so it has to follow each change of the active document. The window position
 * is read in RestoreWindowState and written in OnClosing, and both must agree on the format.
 */
#include "infobase_builder/windows/main_frame.h"

#include <QApplication>
#include <QMdiSubWindow>
#include <QScreen>
#include <QStyle>
#include <algorithm>

#include "app_framework/about_box.h"
#include "app_framework/keyboard_mnemonics.h"
#include "app_framework/program_texts_and_help.h"
#include "app_framework/strings.enu.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/dialogs/build_and_filter_management_dialogs.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/dialogs/preferences_and_welcome_dialogs.h"
#include "infobase_builder/dialogs/project_wizard.h"
#include "infobase_builder/resources/commands.enu.h"
#include "infobase_builder/resources/windows.enu.h"
#include "infobase_builder/windows/command_ids.h"
#include "platform/path.h"

namespace infobase_builder {

// The header declares this constant as extern. Without that declaration, a const at namespace
// scope would be visible only in this file.
const ProgramDescription kAtelier{.name = "atelier",
                                  .resources = kResourcePattern,
                                  .key = kProgramKey,
                                  .extension = kProjectExtension,
                                  .titleId = msg::kBrixaAtelier,
                                  .documentNameId = msg::kAtelier,
                                  .fileTypeId = msg::kProjectFiles,
                                  .iconId = 101,
                                  .maxRecentFiles = 5};

namespace {

constexpr uint32_t kContentsTopic = 3033, kOverviewTopic = 3034;
// The values stored as "State". OnClosing stores a minimized window as normal, so the program
// doesn't start minimized.
constexpr int kNormalState = 1, kMaximizedState = 3;

uikit::Key PositionKey() {
  return GetProgramKey().GetSubkey("Layout\\AppPosition");
}

// Returns the stored position, or nullopt if it is incomplete. If the screen is smaller now or no longer
// connected, the position is adjusted so that the window is visible.
std::optional<QRect> ReadPosition() {
  // Four edges and "Flags". The last value isn't used for the rectangle, but if it is missing, the
  // position counts as incomplete, so OnClosing has to write it too.
  int values[5];
  for (int i = 0; const char* name : {"Left", "Top", "Right", "Bottom", "Flags"}) {
    const std::optional<int64_t> value = PositionKey().ReadNumber(name);
    // With this limit, the cast below loses nothing, and the subtractions for width and height
    // can't overflow an int.
    if (!value || *value > QWIDGETSIZE_MAX || *value < -QWIDGETSIZE_MAX) return std::nullopt;
    values[i++] = static_cast<int>(*value);
  }
  // Right and Bottom lie just outside the window: Left 100 and Right 1100 give a width of 1000. A
  // width or height of zero or less makes the rectangle invalid.
  QRect place(values[0], values[1], values[2] - values[0], values[3] - values[1]);
  if (!place.isValid()) return std::nullopt;
  // There is no screen at the center if it lies in a gap between screens or on one that is gone.
  // The primary screen takes over then.
  const QScreen* screen = QApplication::screenAt(place.center());
  if (!screen) screen = QApplication::primaryScreen();
  QRect room = screen->availableGeometry();
  // The rectangle excludes the window frame. Space for the title bar is reserved above it, or the
  // user couldn't grab the window to move it.
  room.setTop(room.top() + QApplication::style()->pixelMetric(QStyle::PM_TitleBarHeight));
  // The size has to shrink before the position is clamped, because std::clamp needs a lower limit
  // that isn't above the upper one. In a room from 0 to 1919, a window 1000 wide can start at 920
  // at most.
  place.setSize(place.size().boundedTo(room.size()));
  place.moveLeft(std::clamp(place.left(), room.left(), room.right() + 1 - place.width()));
  place.moveTop(std::clamp(place.top(), room.top(), room.bottom() + 1 - place.height()));
  return place;
}

}  // namespace

CMainFrame::CMainFrame(BuildList& builds) : MainWindow(kAtelier), builds_(builds) {
  AddCommands();
  CProjectForm::AddCommands(*this);
  AddMenus();
}

// The tool session points into the active document, so that pointer is cleared before the
// documents are destroyed.
CMainFrame::~CMainFrame() {
  OnActiveDocumentChanged(nullptr);
  DestroyDocuments();
}

// Registers the commands that work without a project. A configuration change can affect several
// open projects, so these handlers update all forms, not just the active one.
void CMainFrame::AddCommands() {
  const auto preferences = [this] {
    if (RunPreferences(this)) std::ranges::for_each(GetForms(), &CProjectForm::ShowSources);
  };
  const auto builds = [this] {
    RunConfigurationDialog([this] { ConfigureBuilds(this, builds_); });
    std::ranges::for_each(GetForms(), &CProjectForm::UpdateBuildList);
  };
  const auto steps = [this] {
    RunConfigurationDialog([this] { ConfigureSteps(this); });
    builds_.RefreshStepNames();
  };
  // A source may use a filter that was deleted in the dialog. Such filters are replaced first, so
  // that ShowSources already shows the replacements.
  const auto filters = [this] {
    RunConfigurationDialog([this] { ConfigureFilters(this); });
    for (CProjectForm* form : GetForms()) {
      form->GetDocument().ReplaceMissingFilters();
      form->ShowSources();
    }
  };
  // The elements of an initializer_list are const, so the loop copies each command before moving
  // it into the collection.
  for (Command command : std::initializer_list<Command>{
           {kProjectWizard, [this] { OnProjectwizard(); }, {}, "Ctrl+W", LoadThemeIcon("tools-wizard")},
           {kOpen31Project, [this] { OnFileOpen31prj(); }},
           {kPreferences, preferences, {}, "Ctrl+P"},
           {kConfigureBuilds, builds},
           {kConfigureSteps, steps},
           {kConfigureFilters, filters},
           {kCloseAll, [this] { CloseAllDocuments(); }},
           {kContextHelp,
            [this] { ShowHelp(GetActiveView() ? CProjectForm::kHelpTopic : kContentsTopic); },
            {},
            "F1; Shift+F1"},
           {kHelpContents, [] { ShowHelp(kContentsTopic); }},
           {kHelpOverview, [] { ShowHelp(kOverviewTopic); }},
           {kWelcomeScreen, [this] { ShowWelcomeScreen(); }},
           {kAbout, [this] { ShowAboutBox(this, kAtelier, 150, msg::kAboutAtelier, 3000); }}})
    GetCommands().Add(std::move(command));
}

// Builds two sets of menus: a short one whose items need no open project, and the full one. The
// File menus of both sets end with the same items, which the lambda appends.
void CMainFrame::AddMenus() {
  const auto file = [](std::vector<MenuItem> items) {
    items.insert(items.end(), {kSeparator, kOpen31Project, kProjectWizard, kSeparator, kPreferences,
                               kRecentFiles, kSeparator, kExit});
    return MenuItem(msg::kFileMenu, items);
  };
  const MenuItem configure(msg::kConfigureMenu, {kConfigureBuilds, kConfigureSteps, kConfigureFilters});
  const MenuItem help(msg::kHelpMenu, {kHelpContents, kHelpOverview, kWelcomeScreen, kSeparator, kAbout});
  const std::vector<MenuItem> all = {
      file({kFileNew, kFileOpen, kFileClose, kFileSave, kFileSaveAs}),
      {msg::kProjectMenu,
       {kBuild, kViewLog, kSeparator, kProjectTitle, kProjectInfobase, kProjectDirectories,
        kProjectDefaultBuild, kProjectMaster}},
      {msg::kSourceMenu, CProjectForm::GetSourceCommands()},
      {msg::kInfobaseMenu,
       {kView, kSeparator, kValidateInfobaseTool, kOptimizeTool, kConfirmTool, kExtractTool}},
      configure,
      {msg::kWindowMenu, {kCascade, kTile, kCloseAll, kWindowList}},
      help};
  SetMenus({file({kFileNew, kFileOpen}), configure, help}, all);
  // Collects the access keys of the full set. MakeView passes them on, so that the controls of a
  // form can avoid the letters that already open a menu.
  for (const MenuItem& menu : all) menuLetters_ += GetMnemonic(Text(menu.id));
  AddToolBar(msg::kToolBarTitle,
             {kFileNew,      kFileOpen,    kFileSave,       kProjectWizard, kSeparator,
              kBuild,        kViewLog,     kSeparator,      kAddFiles,      kAddUrls,
              kRemoveFiles,  kEditFiles,   kFileProperties, kSeparator,     kMoveToTop,
              kMoveUp,       kMoveDown,    kMoveToBottom,   kSeparator,     kValidateTool,
              kConvertTool,  kCreateTool,  kSeparator,      kView,          kValidateInfobaseTool,
              kOptimizeTool, kConfirmTool, kExtractTool});
  // Turn off the context menu. Otherwise, users could hide the toolbar with it, but not show it again.
  setContextMenuPolicy(Qt::NoContextMenu);
}

// --- The window ---

void CMainFrame::RestoreWindowState() {
  // Without a stored position, the window gets this size, but at most 90% of the available screen.
  // With 1024 x 768 available, it becomes 922 x 680.
  constexpr QSize kUsualSize(1000, 680);
  const std::optional<QRect> place = ReadPosition();
  if (place)
    setGeometry(*place);
  else
    resize(kUsualSize.boundedTo(screen()->availableSize() * 0.9));
  // The geometry is set before this, even for a maximized window, because it is the size to which
  // the window returns later. A missing "State" means normal.
  if (place && PositionKey().ReadNumber("State") == kMaximizedState)
    showMaximized();
  else
    show();
}

void CMainFrame::OnClosing() {
  uikit::KeyBatch batch;
  const uikit::Key key = PositionKey().InBatch(batch);
  // While the window is maximized, its normal geometry is stored, or the user's own size would be
  // lost. Qt may have no valid normal geometry; the current one is used then.
  const QRect place = normalGeometry().isValid() ? normalGeometry() : geometry();
  key.WriteNumber("Left", place.x());
  key.WriteNumber("Top", place.y());
  // This is x plus width, as ReadPosition expects. QRect::right() is one less, and the window
  // would become a pixel narrower each time the program is used.
  key.WriteNumber("Right", place.x() + place.width());
  key.WriteNumber("Bottom", place.y() + place.height());
  key.WriteNumber("State", isMaximized() && !isMinimized() ? kMaximizedState : kNormalState);
  key.WriteNumber("Flags", 0);
  batch.Commit();  // if this fails, the window opens at its previous position next time
}

// Cascades the project windows. Only the top left corner moves, so each window is smaller than the
// one before: in an area of 800 x 600, the first is at (5, 5) with 790 x 590, the next at (22, 31)
// with 773 x 564. When a window would leave the area or be smaller than its minimum size, the
// cascade starts again with the whole area.
void CMainFrame::PlaceChildWindow(QMdiSubWindow* child, QSize area, const QMdiSubWindow* before) {
  constexpr int kMargin = 5;
  constexpr QPoint kCascadeStep(17, 26);
  const QRect whole = QRect({}, area).adjusted(kMargin, kMargin, -kMargin, -kMargin);
  QRect place = whole;
  if (before && !before->isMinimized()) place.setTopLeft(before->pos() + kCascadeStep);
  const bool fits =
      whole.contains(place) && place.size().expandedTo(child->minimumSizeHint()) == place.size();
  child->setGeometry(fits ? place : whole);
}

// --- Projects ---

std::unique_ptr<CAtelierDoc> CMainFrame::MakeProject() {
  // The callback is queued, so the forms are updated later from the event loop of this window, not
  // inside the document's call. The document may be closed by then, which is why the lambda holds
  // no pointer to it and asks for the forms that are open at that time.
  const auto show = [this] { std::ranges::for_each(GetForms(), &CProjectForm::ShowFileInfo); };
  return std::make_unique<CAtelierDoc>(
      builds_, [this, show] { QMetaObject::invokeMethod(this, show, Qt::QueuedConnection); });
}

QWidget* CMainFrame::MakeView(DocumentBase& document) {
  auto* form = new CProjectForm(static_cast<CAtelierDoc&>(document), builds_, GetCommands());
  AssignMnemonics(form, menuLetters_);
  form->ShowFileInfo();  // shows information that arrived during a message box, before this window existed
  return form;
}

// The casts are valid because MakeView creates no other type of view.
std::vector<CProjectForm*> CMainFrame::GetForms() const {
  std::vector<CProjectForm*> forms;
  for (QWidget* view : GetViews()) forms.push_back(static_cast<CProjectForm*>(view));
  return forms;
}

// The session gets a pointer into the document, not a copy. It must be replaced or cleared before
// that document is destroyed.
void CMainFrame::OnActiveDocumentChanged(DocumentBase* document) {
  GetToolSession()->buildInfo =
      document ? &static_cast<CAtelierDoc*>(document)->GetProject().buildInfo : nullptr;
}

// The form's buttons and its infobase field don't follow the commands and the project by
// themselves, so their state is copied here.
void CMainFrame::OnRefresh() {
  if (CProjectForm* form = GetActiveForm()) {
    form->EnableButtons();
    form->UpdateInfobaseField();
  }
}

std::string CMainFrame::GetStartFolder() const {
  if (!GetActiveForm()) return GetProjectFolder();
  const tagATPROJECT& project = GetActiveForm()->GetDocument().GetProject();
  // A project that hasn't been saved yet belongs in the folder that the user has chosen for its infobase.
  return project.file.empty() ? platform::GetDir(project.GetInfobase()) : project.directory;
}

// Runs a configuration dialog. Its settings apply to all projects, so the dialog has no access to the build
// information of the active project.
void CMainFrame::RunConfigurationDialog(const std::function<void()>& showDialog) {
  OnActiveDocumentChanged(nullptr);
  showDialog();
  OnActiveDocumentChanged(GetActiveDocument());
}

// Fills in the document before adding it, so that the new form shows the finished settings from
// the start. The order matters: the title comes first, then the missing settings, and last an
// infobase that the user chose instead of the proposed one.
void CMainFrame::OnProjectwizard() {
  const std::optional<WizardChoices> answers = RunProjectWizard(this);
  if (!answers) return;
  std::unique_ptr<CAtelierDoc> document = MakeProject();
  document->SetProjectTitle(answers->title, answers->isInfobaseTitle);
  document->SetTitle({});  // fills in all settings that are still missing
  if (!answers->isProposedInfobase) {
    document->SetDestInfobase(answers->infobase);
    StartDialogsInFolderOf(answers->infobase);
  }
  // If the document couldn't be added, there is no new form to which sources could be added.
  // Otherwise, the dialogs for files and URLs open one after the other, if the user chose both.
  if (!AddNewDocument(std::move(document)) || !answers->fromSources) return;
  if (answers->hasFiles) GetActiveForm()->OnAddfiles();
  if (answers->hasUrls) GetActiveForm()->OnAddurl();
}

void CMainFrame::OnFileOpen31prj() {
  COpenFileDialog dialog(msg::kConvertOldProject, msg::kConvertChosen, GetFileTypes(msg::kOldProjectFiles));
  dialog.defaultExtension = "prj";
  if (!dialog.Open(this)) return;
  std::unique_ptr<CAtelierDoc> document = MakeProject();
  AtelierDoc_Read31Prj(*document, dialog.path);
  AddNewDocument(std::move(document));
}

// New, Browse and Wizard run the menu's commands, so they behave the same from both places. A
// recent project is opened directly, because its path has to be passed on.
void CMainFrame::ShowWelcomeScreen() {
  const WelcomeChoice choice = RunWelcomeScreen(this, GetRecentFiles().List());
  switch (choice.kind) {
    case WelcomeChoice::kNew:
      return GetCommands().Run(kFileNew);
    case WelcomeChoice::kBrowse:
      return GetCommands().Run(kFileOpen);
    case WelcomeChoice::kWizard:
      return GetCommands().Run(kProjectWizard);
    case WelcomeChoice::kRecent:
      OpenDocumentFile(choice.path);
      return;
    case WelcomeChoice::kNothing:
      return;
  }
}

}  // namespace infobase_builder
