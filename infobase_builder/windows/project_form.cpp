/*
 * Shows one project, with its infobase, its build and its sources, and carries out the commands
 * for it. The commands are registered once for the main window and look up the active form when
 * they run; the form's command buttons run the same commands, so both take one path. Changes go to
 * the document, while the form reads the project through a reference to the document's data and
 * then refreshes its fields and list. A path typed into the infobase field is provisional until
 * ApplyInfobaseField accepts it or restores the previous one. This must happen before anything
 * uses the project, so FinishEditing runs before each command, and handlers outside the command
 * system call it themselves.
 */
#include "infobase_builder/windows/project_form.h"

#include <QContextMenuEvent>
#include <QMenu>

#include "app_framework/documents/file_reading_and_saving.h"
#include "app_framework/keyboard_mnemonics.h"
#include "app_framework/program_texts_and_help.h"
#include "filters/filter_framework_interface.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/dialogs/build_status_dialog.h"
#include "infobase_builder/dialogs/external_viewers.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/dialogs/filter_and_build_option_dialogs.h"
#include "infobase_builder/dialogs/single_build_step_dialog.h"
#include "infobase_builder/resources/messages.enu.h"
#include "infobase_builder/resources/windows.enu.h"
#include "infobase_builder/windows/command_ids.h"
#include "platform/desk/desktop.h"
#include "platform/desk/window.h"
#include "uikit/base/locale_resources.h"

namespace infobase_builder {
namespace {

// Receives files dropped on the window and passes them to its form. For this message, wparam holds
// a pointer to the list of paths.
intptr_t Procedure(ZWND window, uint32_t message, uintptr_t wparam, intptr_t) {
  if (auto* form = desk::Wnd_GetWidgetAs<CProjectForm>(window); form && message == desk::WM_DROPFILES)
    form->OnDropFiles(*reinterpret_cast<const std::vector<std::string>*>(wparam));
  return 0;
}

// Returns the texts between pairs of quotation marks: "a" "bc" gives a and bc. Empty pairs are
// skipped, and so are text outside the quotes and a last quote that isn't closed.
std::vector<std::string> FindQuoted(std::string_view text) {
  std::vector<std::string> found;
  // After each pair, the text is cut behind the closing quote, so both positions are relative to
  // what is left.
  for (size_t open, close;
       (open = text.find('"')) != text.npos && (close = text.find('"', open + 1)) != text.npos;
       text.remove_prefix(close + 1)) {
    if (close > open + 1) found.emplace_back(text.substr(open + 1, close - open - 1));
  }
  return found;
}

}  // namespace

// The form keeps references to the document, its project, the builds and the commands, so all of
// them must outlive it.
CProjectForm::CProjectForm(CAtelierDoc& document, BuildList& builds, Commands& commands)
    : document_(document),
      project_(document.GetProject()),
      builds_(builds),
      commands_(commands),
      infobase_(new PathEdit(1401)),
      build_(ComboBox(1200)),
      list_(new CSourceList(document)) {
  QLayout* target = Form(
      {{Label(1010, msg::kInfobaseFileLabel), infobase_, Button(1317, msg::kBrowse, [this] { OnBrowse(); })},
       {Label(1009, msg::kBuildNameLabel),
        Row({build_, Button(1309, msg::kOptions, [this] { OnConfigure(); })}),
        MakeCommandButton(1300, msg::kStartBuild, kBuild)}});
  QLayout* buttons = Column({MakeCommandButton(1301, msg::kAddFiles, kAddFiles),
                             MakeCommandButton(1332, msg::kAddUrls, kAddUrls),
                             MakeCommandButton(1302, msg::kRemoveFiles, kRemoveFiles),
                             MakeCommandButton(1303, msg::kEditFiles, kEditFiles),
                             MakeCommandButton(1304, msg::kFileProperties, kFileProperties), kStretch});
  WithId(170, this)->setLayout(
      Column({Group(msg::kInfobase, target, 1003), Group(msg::kSourceList, Row({list_, buttons}), 1004)}));
  int widest = 0;
  for (const auto& [button, command] : buttons_) widest = std::max(widest, button->sizeHint().width());
  // The first button is Start Build, because its row is created before the column of the other
  // buttons. It isn't in their column, so it gets the width of the widest button explicitly.
  buttons_.front().first->setMinimumWidth(widest);
  desk::Wnd_AcceptDroppedFiles(desk::Wnd_AttachProcedure(this, Procedure), true);
  // A line edit accepts drops by default. It would take a file dropped on it as text, and the file
  // wouldn't be added to the sources.
  infobase_->setAcceptDrops(false);
  infobase_->setMinimumWidth(0);  // otherwise, two project windows wouldn't fit next to each other

  // textEdited is sent for the user's input but not when the program sets the text, so
  // UpdateInfobaseField doesn't start an edit. The first keystroke saves the previous infobase,
  // because the document gets the typed text at once.
  connect(infobase_, &QLineEdit::textEdited, this, [this] {
    if (!infobaseBeforeEdit_) infobaseBeforeEdit_ = project_.infobase;
    document_.SetTypedInfobase(infobase_->GetPath());
  });
  connect(infobase_, &QLineEdit::editingFinished, this, &CProjectForm::ApplyInfobaseField);
  connect(list_, &QTreeView::doubleClicked, this, [this] { commands_.Run(kEditFiles); });
  infobase_->installEventFilter(this);
  build_->installEventFilter(this);
  UpdateInfobaseField();
  UpdateBuildList();
}

// Registers the commands of the project forms, once for the whole window. No form is captured:
// each command finds the active form when it is checked or run, so it works for projects that are
// opened later.
void CProjectForm::AddCommands(MainWindow& frame) {
  using Form = CProjectForm;
  using Rule = std::function<bool(Form&)>;
  const auto active = [&frame] { return static_cast<Form*>(frame.GetActiveView()); };
  const auto add = [&](uint32_t number, const char* keys, const char* icon, Rule rule,
                       std::function<void(Form&)> run) {
    // The handler uses the active form without a check. The second function keeps the command
    // disabled while there is no form or its rule isn't met. Both copy what they need, because the
    // local lambdas are gone when this method ends.
    frame.GetCommands().Add({number, [=] { run(*active()); },
                             [=] { return active() && (!rule || rule(*active())); }, keys,
                             *icon ? LoadThemeIcon(icon) : QIcon()});
  };
  const Rule hasSources = [](Form& form) { return !form.project_.sources.empty(); };
  const Rule hasInfobase = [](Form& form) { return IsReadableFile(form.project_.GetInfobase()); };
  const Rule hasLog = [](Form& form) { return IsReadableFile(ATProject_GetLogFile(form.project_)); };
  const Rule some = [](Form& form) { return form.list_->selectionModel()->hasSelection(); };
  const Rule one = [](Form& form) { return form.list_->GetSelection().size() == 1; };
  // The list's selection decides whether a move is possible, so these rules also cover a selection
  // that is already at the top or the bottom.
  const Rule canRise = [](Form& form) { return CanMoveSourcesUp(form.list_->GetSelection()); };
  const Rule canSink = [](Form& form) {
    return CanMoveSourcesDown(form.project_, form.list_->GetSelection());
  };
  const auto settings = [](SettingsPage page) {
    return [page](Form& form) { form.OnProjectSettings(page); };
  };
  const auto move = [](auto how) { return [how](Form& form) { form.Move(how); }; };
  const auto tool = [](STEPTYPE type) {
    return [type](Form& form) { RunToolDialog(&form, type, form.document_); };
  };
  const auto view = [](Form& form) { ViewInfobase(form.project_.GetInfobase()); };

  add(kBuild, "F7", "run-build", hasSources, &Form::OnBuild);
  add(kViewLog, "", "view-list-text", hasLog,
      [](Form& form) { ViewMessageLog(ATProject_GetLogFile(form.project_)); });
  add(kProjectSettings, "", "", {}, settings(SettingsPage::kTitle));
  add(kProjectTitle, "", "", {}, settings(SettingsPage::kTitle));
  add(kProjectInfobase, "", "", {}, settings(SettingsPage::kInfobase));
  add(kProjectDirectories, "", "", {}, settings(SettingsPage::kDirectories));
  add(kProjectDefaultBuild, "", "", {}, settings(SettingsPage::kDefaultBuild));
  add(kProjectMaster, "", "", {}, settings(SettingsPage::kMaster));
  add(kAddFile, "Ctrl+A", "", {}, [](Form& form) { form.LetUserAddFiles(msg::kAddFileToProject, false); });
  add(kAddFiles, "Ins", "list-add", {}, &Form::OnAddfiles);
  add(kAddUrls, "Alt+Ins", "globe", {}, &Form::OnAddurl);
  // The rule guarantees a selection, and OnRemove relies on it when it takes the last selected
  // row.
  add(kRemoveFiles, "Del", "list-remove", some, &Form::OnRemove);
  add(kMoveToTop, "Ctrl+Home", "go-top", canRise, move(ATProject_Movetotop));
  add(kMoveUp, "Ctrl+Up", "go-up", canRise, move(ATProject_Moveup));
  add(kMoveDown, "Ctrl+Down", "go-down", canSink, move(ATProject_Movedown));
  add(kMoveToBottom, "Ctrl+End", "go-bottom", canSink, move(ATProject_Movetobottom));
  add(kEditFiles, "Ctrl+E", "document-edit", some, &Form::OnEdit);
  add(kChangeFileType, "Ctrl+T", "", one,
      [](Form& form) { form.list_->DisplayTypeCombo(static_cast<int>(form.list_->GetSelection().front())); });
  add(kFileProperties, "Alt+Return; Alt+Enter", "document-properties", one, &Form::OnFileProperties);
  add(kRefresh, "F5", "", {}, &Form::OnSourceRefresh);
  add(kValidateTool, "Shift+F4", "tools-check-spelling", hasSources, tool(kValidate));
  add(kConvertTool, "Shift+F5", "document-swap", hasSources, tool(kConvert));
  add(kCreateTool, "Shift+F7", "run-build-file", hasSources, tool(kCreate));
  add(kView, "Ctrl+F7", "quickview", hasInfobase, view);
  // This has no shortcut of its own. Qt treats a shortcut that two enabled actions share as
  // ambiguous and runs neither.
  add(kViewInfobase, "", "quickview", hasInfobase, view);
  add(kValidateInfobaseTool, "Shift+F8", "document-edit-verify", hasInfobase, tool(kValidateInfobase));
  add(kOptimizeTool, "Shift+F9", "speedometer", hasInfobase, tool(kOptimize));
  add(kConfirmTool, "Shift+F10", "checkmark", hasInfobase, tool(kConfirm));
  add(kExtractTool, "Shift+F11", "document-export", hasInfobase, tool(kExtract));
  // A shortcut such as F7 doesn't take the focus from the infobase field, so editingFinished
  // wouldn't be sent. Without this call, the command would work with a path that hasn't been
  // checked yet.
  frame.GetCommands().SetPreCommandCallback([active] {
    if (active()) active()->FinishEditing();
  });
}

// Used for both the Source menu and the context menu of selected sources, so the two stay the
// same.
std::vector<MenuItem> CProjectForm::GetSourceCommands() {
  return {kAddFiles,  kAddUrls,      kRemoveFiles, kSeparator, kMoveToTop,      kMoveUp,
          kMoveDown,  kMoveToBottom, kSeparator,   kEditFiles, kChangeFileType, kFileProperties,
          kSeparator, kValidateTool, kConvertTool, kCreateTool};
}

// --- What the window shows ---

QPushButton* CProjectForm::MakeCommandButton(int id, uint32_t textId, uint32_t command) {
  // Stores the button together with its command, so that EnableButtons can later give it the state
  // of that command.
  return buttons_.emplace_back(Button(id, textId, [this, command] { commands_.Run(command); }), command)
      .first;
}

void CProjectForm::EnableButtons() {
  for (const auto& [button, command] : buttons_)
    button->setEnabled(commands_.GetAction(command)->isEnabled());
}

void CProjectForm::UpdateInfobaseField() {
  // During an edit, the field belongs to the user. Setting its text now would disturb the typing.
  if (!infobaseBeforeEdit_) infobase_->SetPath(project_.infobase);
}

// Updates the list of builds. A selected build remains selected, even if it has been renamed. If the
// project's default build has been renamed, it also remains the default.
void CProjectForm::UpdateBuildList() {
  const auto shown = [](const std::string& name) { return desk::ToQt(GetDisplayBuildName(name)); };
  // These are read before the list is cleared. It still has the old names, so the old name of the
  // default build leads to its key. The key stays the same when a build is renamed: if a build
  // with this key has a new name now, the project's default gets that name.
  const QString chosen = build_->currentText(), chosenKey = build_->currentData().toString(),
                defaultKey = build_->itemData(build_->findText(shown(project_.defaultBuild))).toString();
  std::vector<std::pair<QString, QString>> builds;
  for (const CBuild& build : builds_.GetAll()) {
    builds.emplace_back(shown(build.name), desk::DisplayedTextToQt(build.GetKeyName()));
    if (builds.back().second == defaultKey) document_.SetDefaultBuild(build.name);
  }
  std::ranges::sort(
      builds, [](const auto& a, const auto& b) { return a.first.compare(b.first, Qt::CaseInsensitive) < 0; });
  build_->clear();
  for (const auto& [name, key] : builds) build_->addItem(name, key);
  // Three attempts, from weakest to strongest: the default build, the build with the name selected
  // before, and the build with its key. If the selected build "Draft" is now called "Proof", the
  // name finds nothing, but the key does. On the first call, nothing was selected, so the default
  // remains.
  build_->setCurrentText(shown(builds_.GetNameOrInitial(project_.defaultBuild)));
  build_->setCurrentText(chosen);
  if (const int renamed = build_->findData(chosenKey); renamed >= 0) build_->setCurrentIndex(renamed);
}

void CProjectForm::ShowFileInfo() {
  // Repaints only if new information was applied. A scrolling view draws its rows in the viewport,
  // so the viewport is what needs the update.
  if (document_.ApplyFileInfo()) list_->viewport()->update();
}

// Returns a reference into the shared list, not a copy. If the displayed name belongs to no build,
// the first build is used.
const CBuild& CProjectForm::GetBuild() const {
  return builds_.GetBuildOrFirst(GetStoredBuildName(desk::FromQt(build_->currentText())));
}

void CProjectForm::FinishEditing() {
  list_->ClearTypeCombo();
  ApplyInfobaseField();
}

// Accepts or rejects the path in the field. Without an edit in progress it does nothing, so it can
// be called at any time.
void CProjectForm::ApplyInfobaseField() {
  // The saved value is cleared before anything else. A message box takes the focus from the field,
  // which can call this method again; that call then finds no edit and returns.
  const std::optional<std::string> before = std::exchange(infobaseBeforeEdit_, std::nullopt);
  if (!before) return;
  const std::string typed = infobase_->GetPath();
  // The infobase must not be its own master. In that case, the path from before the edit is
  // restored, because the document already contains the typed one.
  if (project_.IsSameInfobase(typed, project_.buildInfo.master)) {
    document_.SetTypedInfobase(*before);
    ATMessage(kWarning, msg::kInfobaseIsMaster, {project_.GetInfobase(typed)});
  } else {
    document_.SetDestInfobase(typed);
    // Compares with the path from before the edit. The project's own value changed with each
    // keystroke, so it can't show whether the edit made a difference.
    if (project_.infobase != *before) StartDialogsInFolderOf(project_.GetInfobase());
  }
  // The edit is over, so this shows the infobase that the document has now: the accepted path or
  // the restored one.
  UpdateInfobaseField();
}

// Opening this menu isn't a command, so edits are finished here. The commands are then updated, so
// that the menu shows what is possible with the current selection.
void CProjectForm::contextMenuEvent(QContextMenuEvent* event) {
  FinishEditing();
  commands_.Update();
  QMenu menu(this);
  if (list_->selectionModel()->hasSelection()) {
    commands_.AddItemsTo(&menu, GetSourceCommands());
  } else {
    commands_.AddItemsTo(
        &menu, {kAddFiles, kAddUrls, kSeparator, kBuild, kViewInfobase, kSeparator, kProjectSettings});
  }
  AssignMnemonics(menu.actions());
  menu.exec(event->globalPos());
}

void CProjectForm::mousePressEvent(QMouseEvent* event) {
  list_->ClearTypeCombo();
  QWidget::mousePressEvent(event);
}

bool CProjectForm::eventFilter(QObject* watched, QEvent* event) {
  // Deselect the sources. Otherwise, the Delete key would remove them although another field has the focus.
  if (event->type() == QEvent::FocusIn) list_->clearSelection();
  return QWidget::eventFilter(watched, event);
}

// --- The infobase and its build ---

void CProjectForm::OnBrowse() {
  // The Browse button runs no command, so it has to finish a pending edit itself.
  FinishEditing();
  if (!MakeInfobaseDialog(msg::kSelectProjectInfobase, &project_).ChooseFileForField(infobase_)) return;
  // Choosing a file isn't typing and sends no textEdited, so the edit is started by hand.
  // Otherwise, ApplyInfobaseField would return at once and the chosen path would never reach the
  // document.
  infobaseBeforeEdit_ = project_.infobase;
  ApplyInfobaseField();
}

void CProjectForm::OnBuild() {
  // This can change the infobase, so it comes before the run is prepared from the project.
  document_.ChooseFreeInfobaseName();
  UpdateInfobaseField();
  BuildRun run(project_, GetBuild());
  if (!ConfirmOutdatedSources(this, document_, run)) return;
  const bool hasBuilt = RunWithStatusWindow(this, GetMessageText(msg::kBuildStatus), run);
  // If this build used the master and the default build doesn't, make this build the default. Otherwise, if
  // the project is closed and opened again, the default build is selected, and the next edition is built
  // without the master that it needs.
  const CBuild* const usual = builds_.GetBuild(project_.defaultBuild);
  // For example, the default "Draft" ignores the master, and the user has just built "Edition"
  // with it: "Edition" becomes the default. The same happens if the default build no longer
  // exists.
  if (hasBuilt && !project_.buildInfo.master.empty() && !run.GetPlan().ignoresMaster &&
      (!usual || PlanBuild(project_, *usual).ignoresMaster))
    document_.SetDefaultBuild(GetBuild().name);
  document_.UpdateProjectData();
  document_.UpdateFileInfo();
}

void CProjectForm::OnConfigure() {
  FinishEditing();
  // The dialog edits a copy, so canceling leaves the shared list of builds as it was.
  CBuild build = GetBuild();
  if (BuildOptionDialog(this, build, &document_)) builds_.Store(std::move(build));
  document_.UpdateProjectData();
}

void CProjectForm::OnProjectSettings(SettingsPage page) {
  // These are copies, because project_ refers to live data that the dialog changes. The
  // comparisons below need the old values.
  const std::string defaultBuild = project_.defaultBuild, infobase = project_.infobase;
  if (!RunProjectSettings(this, document_, builds_, page)) return;
  if (project_.infobase != infobase) StartDialogsInFolderOf(project_.GetInfobase());
  UpdateInfobaseField();
  // The selected build changes only if the default did. Otherwise, a different build that the user
  // has selected stays selected.
  if (project_.defaultBuild != defaultBuild)
    build_->setCurrentText(desk::ToQt(GetDisplayBuildName(project_.defaultBuild)));
}

// --- Sources ---

void CProjectForm::LetUserAddFiles(uint32_t titleId, bool allowMultiple) {
  const Tools filters = ListFileFilters();
  if (!CheckFilterList(filters, FLTTYPE_FROM)) return;
  COpenFileDialog dialog(titleId, msg::kAddChosen, GetFileTypes(filters, FLTTYPE_FROM), &project_);
  // Automatic detection becomes entry 0 and moves the filters back by one. Entry 2 is therefore
  // filters[1], and entry 0 gives an empty key.
  dialog.filters.insert(dialog.filters.begin(), {GetMessageText(msg::kAutoDetection), "*.*"});
  dialog.allowMultiple = allowMultiple;
  dialog.onHelp = [](ZWND) { ShowHelp(3035); };
  if (dialog.Open(window()))
    AddSources(dialog.paths, dialog.filter == 0 ? "" : filters[dialog.filter - 1].key);
}

void CProjectForm::OnAddurl() {
  constexpr size_t kRoom = 24576;
  const Tools filters = ListUrlFilters();
  if (!CheckFilterList(filters, FLTTYPE_FROM)) return;
  // These hold pointers into the strings of the filter list, so the list has to stay unchanged
  // until the dialog is closed.
  std::vector<const char*> keys, names;
  for (const Tool& filter : filters) {
    keys.push_back(filter.key.c_str());
    names.push_back(filter.name.c_str());
  }
  // The dialog writes the URLs into this buffer. It keeps its full size afterwards, so c_str() is
  // used below to stop at the first null character.
  std::string text(kRoom, '\0');
  tagFLTURLREQUEST request{.owner = desk::Wnd_FromWidget(window()),
                           .caption = uikit::FastString(msg::kAddUrlToProject),
                           .url = text.data(),
                           .urlSize = kRoom,
                           .tool = GetToolSession(),
                           .filters = keys.data(),
                           .displayNames = names.data(),
                           .filterCount = static_cast<uint32_t>(filters.size()),
                           .flags = FLTURL_SEVERAL | FLTURL_HELP | FLTURL_ADD | FLTURL_CHECK_SYNTAX,
                           .helpTopic = uikit::FastString(3036)};
  if (TavFlt_OpenUrlDlgA(&request) == 1)
    AddSources(FindQuoted(text.c_str()), filters[request.chosenFilter].key);
}

void CProjectForm::OnDropFiles(const std::vector<std::string>& paths) {
  FinishEditing();
  // Files are added up to the first folder. If a.htm, a folder and b.htm are dropped, a.htm is
  // added, and the message names the folder and lists b.htm as left out. Without a folder, the
  // whole list is added.
  const auto folder = std::ranges::find_if(paths, IsDirectory);
  AddSources({paths.begin(), folder}, {});
  if (folder == paths.end()) return;
  std::string text = GetMessageText(msg::kCannotAddFolder, {*folder});
  if (const std::vector<std::string> behind(folder + 1, paths.end()); !behind.empty())
    text += "\n\n" + GetMessageText(msg::kFilesBehindFolder, {desk::Dlg_JoinLines(behind)});
  GetUser().ShowMessage(kWarning, text);
}

void CProjectForm::AddSources(const std::vector<std::string>& paths, const std::string& filter) {
  const desk::WaitCursor waiting;
  // New sources go to the end, so the old count is the row of the first new one. It is selected
  // only if the list has really grown.
  const size_t first = project_.sources.size();
  document_.InsertFiles(paths, filter);
  if (project_.sources.size() > first) {
    list_->EndSorting();
    list_->ResetList({first});
  }
  list_->setFocus();
}

void CProjectForm::OnRemove() {
  const Rows rows = list_->GetSelection();
  document_.DeleteFileA(rows);
  // Selects the source that followed the last removed one. If rows 1 and 3 of six are removed, 3 +
  // 1 - 2 = 2 is the new row of the former row 4. If the end of the list was removed, the new last
  // row is selected.
  const size_t left = project_.sources.size(), follower = rows.back() + 1 - rows.size();
  list_->ResetList(left == 0 ? Rows() : Rows{std::min(follower, left - 1)});
}

// Shared by the four move commands, which differ only in the function passed here. That function
// replaces the rows with their new positions, and these are then selected.
void CProjectForm::Move(bool (*move)(tagATPROJECT&, Rows&)) {
  Rows rows = list_->GetSelection();
  const size_t last = rows.back();
  if (!document_.Move(move, rows)) return;
  list_->EndSorting();
  list_->ResetList(rows);
  list_->setFocus();
  // Scrolls in the direction of the move. If rows 3 and 4 become 2 and 3, the last row is smaller
  // than before, so row 2 is shown; after a move down, it is the last row.
  list_->scrollTo(
      list_->model()->index(static_cast<int>(rows.back() < last ? rows.front() : rows.back()), 0));
}

void CProjectForm::OnEdit() {
  for (const size_t row : list_->GetSelection()) {
    const tagSOURCEFILENODE& source = project_.sources[row];
    const std::string path = project_.GetPath(source);
    // Only sources of type kFile are checked on the disk. The first missing file or failed start
    // ends the loop, so a large selection doesn't cause a series of messages.
    if (source.type == kFile && !PathExists(path)) {
      ATMessage(kWarning, msg::kFileNotFound, {path});
      break;
    }
    if (!AT_WinExec(GetFilterEditorByName(source.filter, FLTTYPE_FROM), path)) break;
  }
  list_->setFocus();
}

void CProjectForm::OnFileProperties() {
  // The command is enabled for exactly one selected source, so front() exists.
  SourceOptionDialog(this, document_, list_->GetSelection().front());
  document_.UpdateProjectData();
  list_->setFocus();
}

void CProjectForm::OnSourceRefresh() {
  document_.RefreshFileInfo();
  // The selection is read before the list is reset, so the same rows are selected afterwards.
  list_->ResetList(list_->GetSelection());
}

}  // namespace infobase_builder
