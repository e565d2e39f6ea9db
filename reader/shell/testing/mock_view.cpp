/*
 * Implements the view functions that the shell calls with simple replacements, so that a test can
 * run the shell without real documents and controls. What the shell asks for is written to the log
 * of a single `MockView`, whose other members decide what fails, what is refused and what is
 * returned. The views themselves are real windows: `TavView_Open` creates them, `ViewProc` answers
 * their messages, and the infobase, if there is one, is kept as the window's data. Opening,
 * closing, queries, links and tab changes do notify the extensions. `TavView_Register` has to run
 * before the first view is created, and `TavView_Initialize` before a menu is used.
 */
#include "reader/shell/testing/mock_view.h"

#include <QComboBox>
#include <filesystem>

#include "platform/desk/main_window.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/commands/commands.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/commands/command_manager.h"
#include "uikit/error/current_error.h"

namespace reader {

using namespace desk;
using namespace test;

// Created at the first call and kept until the program ends, so settings and log entries stay from
// one test to the next unless they are reset.
MockView& test::GetMockView() {
  static MockView view;
  return view;
}

namespace {

// The single menu behind all views. `FM_GETMENU` and `TavView_GetMenu` hand out the bare pointer,
// while ownership stays here.
std::unique_ptr<tagPZRMENU> menu;

// Returns true in every case, so that a function can log its call and report success in one
// statement.
bool Note(const std::string& what) {
  GetMockView().log.push_back(what);
  return true;
}

// A step that is to fail leaves an error text instead of a log entry. With `failingStep` set to
// "view", `Start("view")` sets "view failed" and returns false, while other steps log "start ..."
// and succeed.
bool Start(const std::string& step) {
  if (step != GetMockView().failingStep) return Note("start " + step);
  uikit::Brevio_SetError(step + " failed");
  return false;
}

// Returns a reference, so the same call reads and stores. The values belong to no particular view:
// a setting made through one is seen through all.
int32_t& Value(const std::string& name) {
  return GetMockView().values[name];
}

intptr_t ViewProc(ZWND view, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  switch (message) {
    case WM_CREATE:
      // `param` is the last argument of `ViewSite_CreateMDIChild`: the infobase, or null.
      // `TavView_GetTav` reads it back from here.
      Wnd_SetData(view, reinterpret_cast<const WindowSpec*>(lparam)->param);
      return 0;
    case WM_DESTROY:
      // The title is the locator given at creation or by a later reopening, so the log shows which
      // view went, as in "destroy a.tav".
      Note("destroy " + Wnd_GetText(view));
      // The view owns its infobase and closes it here. Views from `TavView_Create`, or for a path
      // that doesn't exist, have none.
      if (TavView_GetTav(view)) Tav_CloseInfobase(TavView_GetTav(view));
      Frame_ResetToolBarControls(nullptr);
      return 0;
    case WM_CLOSE:
      // A refusal ends the expression before `TavView_Close`, so the view stays open and no
      // closing notification is sent.
      return TavView_CanClose(view, false) && TavView_Close(view, false);
    case FM_QUERYENDSESSION:
      // Only asks. No view is closed by this message, even when the answer is yes.
      return TavView_CanClose(view, true);
    case FM_ACTIVATEDOC:
      // The message also comes with a `wparam` of 0, and the active view must not be changed then.
      if (wparam) ViewSite_SetActiveView(view);
      return 0;
    case FM_GETMENU:
      return reinterpret_cast<intptr_t>(menu.get());
    case FM_IDLE:
      Status_SetParts(Frame_GetWindow(), {"Record: 1 / 1", "Hit: 0 / 0", "Query: "});
      return 0;
    default:
      return ViewSite_DefMDIChildProc(view, message, wparam, lparam);
  }
}

ZWND MakeQueryTool(uint32_t code, uintptr_t, uintptr_t) {
  if (code != CMDCONTROL_CREATE) return nullptr;
  // The frame's widget is the Qt parent and therefore deletes the box along with itself, unless
  // the box is deleted earlier.
  auto* box = new QComboBox(Wnd_Widget(Frame_GetWindow()));
  box->setEditable(true);
  box->resize(250, 21);
  return Wnd_FromWidget(box);
}

int32_t Execute(const tagZRCMDINFOA* command, ZWND, uint32_t) {
  Note(command->lpszName);
  if (command->uCommandID == msg::kCmdBold) GetMockView().bold = !GetMockView().bold;
  // Only Save can fail, and only if the test has supplied a `save` function, whose result is then
  // returned. Without one, as for all other commands, the result is 1.
  return command->uCommandID != msg::kCmdSave || !GetMockView().save || GetMockView().save();
}

int32_t Update(const tagZRCMDINFOA* command, ZWND, tagCMDUI* ui) {
  if (command->uCommandID == msg::kCmdBold) ui->SetCheck(ui, GetMockView().bold);
  // The result is 1 as long as at least one view exists, whichever command is asked about.
  return !ViewSite_GetViews().empty();
}

}  // namespace

bool TavView_Register() {
  Wnd_RegisterClass({.name = kViewClass, .procedure = ViewProc});
  return true;
}
bool TavView_InitializeControls(uint32_t) {
  return Start("controls");
}
void TavView_TerminateControls() {
  Note("end controls");
}
void QueryTool_Initialize(const uikit::Key*) {
  // The result can't be passed on from here, so a failing "query tool" shows only in the error
  // text and the absent log entry.
  Start("query tool");
}
void QueryTool_Terminate(const uikit::Key*) {
  Note("end query tool");
}
void TavView_UnregisterCommands() {
  Note("end commands");
}
void TavView_SetRegistryCommitState(bool write) {
  Value("commit") = write;
}

bool TavView_RegisterCommands() {
  // All commands share `Execute` and `Update`, which tell them apart by `id`. The texts travel as
  // a number made from the pointer; they are string literals and so remain valid for the whole
  // run.
  const auto command = [](const char* name, uint32_t id, const char* texts) {
    return tagZRCMDINFOA{sizeof(tagZRCMDINFOA),
                         "Stand-in",
                         name,
                         Execute,
                         Update,
                         0,
                         reinterpret_cast<uintptr_t>(texts),
                         0,
                         0,
                         id == msg::kCmdQueryTool ? CMDKIND_CONTROL : CMDKIND_BUTTON,
                         MakeQueryTool,
                         id};
  };
  // Being static, the table outlives this call. No count is passed with it, so the empty entry has
  // to remain the last one.
  static tagZRCMDINFOA table[] = {
      command("Save", msg::kCmdSave, "&Save|Saves|Save"),
      command("Print", msg::kCmdPrint, "&Print...|Prints|Print"),
      command("Bold", msg::kCmdBold, "&Bold|Makes bold|Bold"),
      command("Undo", msg::kCmdUndo, "&Undo|Takes back|Undo"),
      command("Paste", msg::kCmdPaste, "&Paste|Pastes|Paste"),
      command("Go Back", msg::kCmdGoBack, "Go &Back|Goes back|Go Back"),
      command("Go Forward", msg::kCmdGoForward, "Go &Forward|Goes forward|Go Forward"),
      command("Next Hit", msg::kCmdNextHit, "&Next Hit|Goes on|Next Hit"),
      command("Query Tool", msg::kCmdQueryTool, "Query|Searches|Query"),
      command("Query Template List", msg::kCmdFirstQueryTemplate, "Templates|Asks|Templates"),
      command("Object Verbs", msg::kCmdObjectVerbs, "Object|Acts|Object"),
      {},
  };
  // If "commands" is the step that is to fail, the command manager isn't called and no command
  // becomes known.
  return Start("commands") && uikit::CmdMgr_RegisterCommands(table, uikit::g_hinstResource->GetHandle());
}

bool TavView_Initialize(const uikit::Key* key) {
  menu = key ? MenuMgr_Read(*key, "UI\\Menus\\Document", kDocumentMenu) : nullptr;
  // Reached without a key as well as when the key holds no usable menu. The menu is set before
  // `Start`, so it is there even if this step fails.
  if (!menu) menu = MenuMgr_Load(kDocumentMenu, false);
  return Start("view");
}

void TavView_Terminate(const uikit::Key* key) {
  // Uses the same path and default as the reading in `TavView_Initialize`, so a customized menu
  // returns at the next start. That function must have run before, because `menu` is dereferenced.
  if (key) MenuMgr_Write(*menu, *key, "UI\\Menus\\Document", kDocumentMenu);
  Note("end view");
}

// The locator decides the outcome. One containing "missing" fails with an error text, and one
// containing "declined" fails with an empty one, as if the user had cancelled. In both cases the
// extensions get the first notification but not the last.
ZWND TavView_Open(const std::string& locator, tagTAVOPENOPTIONSA* options, int32_t*) {
  ExtMgr_FirePreOpen(locator);
  // A passphrase is logged too: "open a.tav with x". Without options, or with an empty passphrase,
  // the entry ends after the locator.
  Note("open " + locator +
       (options && *options->passPhrase ? std::string(" with ") + options->passPhrase : ""));
  if (locator.find("missing") != std::string::npos) return uikit::Brevio_SetError("No " + locator), nullptr;
  if (locator.find("declined") != std::string::npos) return uikit::Brevio_SetError({}), nullptr;
  tagTAV* infobase = nullptr;
  tagTAVOPENOPTIONSA reading{.size = sizeof reading};
  if (std::filesystem::exists(locator)) Tav_OpenInfobaseA(g_pSession, locator.c_str(), &reading, &infobase);
  const ZWND view = ViewSite_CreateMDIChild(kViewClass, locator, infobase);
  ExtMgr_FirePostOpen(locator, view);
  // An extension may close the view during the notification above. Its window must nevertheless
  // last until the main loop runs, and this entry reveals when it didn't.
  if (!Wnd_Exists(view)) Note("destroyed under its own code");
  return view;
}

bool TavView_Open(ZWND view, const std::string& locator, tagTAVOPENOPTIONSA*, int32_t*) {
  // Only the title changes; the infobase in the window's data stays. Later log entries and the
  // list of recent files use the new title.
  Wnd_SetText(view, locator);
  return Note("reopen " + locator);
}

ZWND TavView_Create(const std::string& path, const tagTAVCREATEOPTIONSA& options, bool indexPopups,
                    bool indexNotes) {
  GetMockView().created = options;
  Note("create " + path + (indexPopups ? " popups" : "") + (indexNotes ? " notes" : ""));
  return ViewSite_CreateMDIChild(kViewClass, path, nullptr);
}

bool TavView_CanClose(ZWND view, bool) {
  Note("ask " + Wnd_GetText(view));
  // A view enters the list of recent files when it agrees to close, not when it is opened. The
  // title serves as its locator.
  if (GetMockView().mayClose) Frame_AddToRecentFileList(Wnd_GetText(view));
  return GetMockView().mayClose;
}

bool TavView_Close(ZWND view, bool keepWindow) {
  ExtMgr_FirePreClose(view, keepWindow);
  // Sends `WM_DESTROY`, which closes the infobase. The handle given to the last notification may
  // thus belong to a window that is gone. With `keepWindow`, both window and infobase stay.
  if (!keepWindow) ViewSite_DestroyMDIChild(view);
  ExtMgr_FirePostClose(view, keepWindow);
  return true;
}

bool TavView_DoQuery(ZWND view, const std::string& typedText, QueryType type, bool, bool,
                     tagTAVCOUNT* count) {
  std::string text = typedText;
  // Extensions may rewrite text and type, so everything below uses the changed values. A veto
  // leaves no log entry.
  if (!ExtMgr_FirePreQueryChange(view, &text, &type)) return false;
  if (text == "nothing") return Note("query nothing"), uikit::Brevio_SetError("No hits", false), false;
  if (count) count->hits = 1;
  ExtMgr_FirePostQueryChange(view, text, type);
  // Type 0 is left out. A natural query in checked branches has 1 | 2 = 3 and gives "query cat as
  // 3".
  return Note("query " + text +
              (type != kAdvancedQuery ? " as " + std::to_string(static_cast<uint32_t>(type)) : ""));
}

bool TavView_ExecuteLink(ZWND view, const tagTAVLINKA* link, const ZRECT&, bool) {
  // "link" is logged only if no extension has dealt with it. The result is true either way.
  return ExtMgr_FireLink(view, link) || Note("link");
}

void SetExtCloseNotificationFlag(ZWND, bool) {}
tagTAV* TavView_GetTav(ZWND view) {
  return Wnd_GetDataAs<tagTAV>(view);
}
bool TavView_IsWriteable(ZWND) {
  return true;
}
bool TavView_ClearQuery(ZWND, bool) {
  return Note("clear query");
}
bool TavView_ViewRecords(ZWND, int32_t mode) {
  return Note("mode " + std::to_string(mode));
}
std::vector<std::string> TavView_GetQueryTemplates(ZWND) {
  return GetMockView().templates;
}
bool TavView_DoQueryTemplate(ZWND, int32_t index) {
  return Note("template " + std::to_string(index));
}
bool TavView_AddToHistory(ZWND, tagKXHISTORYNODEA*) {
  return Note("history");
}
bool TavView_AddToBackTrack(ZWND, tagKXBACKTRACKNODE*) {
  return Note("way back");
}
ZWND Popup_GetHwnd() {
  return GetMockView().popup;
}
ZWND Popup_GetDocumentHwnd(ZWND) {
  return nullptr;
}
bool TavView_CloseAllPopups(ZWND) {
  return Note("close popups");
}
tagPZRMENU* TavView_GetMenu(uint32_t number) {
  return number == kDocumentMenu ? menu.get() : nullptr;
}
bool TavView_ConfirmEditing(ZWND) {
  return true;
}
std::string TavView_GetUndoName(ZWND) {
  return "Typing";
}
ObjectVerbs TavView_GetObjectVerbs(ZWND) {
  return GetMockView().object;
}
bool TavView_DoObjectVerb(ZWND, int32_t verb) {
  return Note("verb " + std::to_string(verb));
}

// A control's handle is its number plus 1, so that no handle is null.
ZWND TavView_GetHwnd(ZWND, int32_t control) {
  return reinterpret_cast<ZWND>(control + 1);
}
int32_t TavView_GetActiveView(ZWND) {
  return Value("tab");
}
void TavView_SetActiveView(ZWND view, int32_t tab) {
  // After a veto the previous tab remains the active one.
  if (ExtMgr_FirePreActiveViewChange(view, tab)) Value("tab") = tab;
}
int32_t TavView_FindView(ZWND, int32_t viewId) {
  // The offset keeps the index distinct from the number it came from: 3 gives 103.
  return viewId + 100;
}
ZWND TavView_GetActiveCtl(ZWND view, int32_t tab) {
  return TavView_GetHwnd(view, tab);
}
bool TavView_SetActiveCtl(ZWND view, int32_t tab, ZWND control) {
  return TavView_IsCtlVisible(view, tab, control);
}
bool TavView_ActivateCtl(ZWND, ZWND control) {
  return control;
}
bool TavView_IsCtlVisible(ZWND view, int32_t tab, ZWND control) {
  // Each tab shows just the control with its own number: tab 2 has control 2, whose handle is 3.
  // `TavView_SetActiveCtl` therefore accepts only that one.
  return TavView_GetHwnd(view, tab) == control;
}
void TavView_SetExtStatusText(ZWND, const char* text) {
  Note(std::string("status ") + (text ? text : ""));
}

bool TavView_IsTabCtlVisible(ZWND, int32_t* style) {
  if (style) *style = Value("tab style");
  return Value("tabs");
}
void TavView_ShowTabCtl(ZWND, bool show, int32_t style) {
  Value("tabs") = show;
  Value("tab style") = style;
}
static int32_t& GetScrollBarValue(ZWND control, bool vertical) {
  // Subtracting 1 turns the handle back into the control's number, so handle 3 gives "vertical 2"
  // or "horizontal 2".
  return Value((vertical ? "vertical " : "horizontal ") +
               std::to_string(reinterpret_cast<intptr_t>(control) - 1));
}
bool TavView_IsScrollBarVisible(ZWND, ZWND control, bool vertical) {
  return GetScrollBarValue(control, vertical);
}
void TavView_ShowScrollBar(ZWND, ZWND control, bool vertical, bool show) {
  GetScrollBarValue(control, vertical) = show;
}
ViewFont TavView_GetFont(ZWND) {
  return GetMockView().font;
}
void TavView_SetFont(ZWND, const ViewFont& font) {
  GetMockView().font = font;
}
std::optional<ViewFont> TavView_GetInfobaseFont(ZWND) {
  return GetMockView().infobaseFont;
}
tagDOCUMENTPRINTOPTIONS TavView_GetPrintOptions(ZWND) {
  return GetMockView().print;
}
void TavView_SetPrintOptions(ZWND, const tagDOCUMENTPRINTOPTIONS& options) {
  GetMockView().print = options;
}
tagPAGEMARGINS TavView_GetPageMargins(ZWND) {
  return GetMockView().margins;
}
void TavView_SetPageMargins(ZWND, const tagPAGEMARGINS& margins) {
  GetMockView().margins = margins;
}

// Getter and setter share one value under the getter's name: `TavView_SetZoom(view, 150)` stores
// 150 as "TavView_GetZoom", which a test can also read or set directly. Booleans are kept as 0 or
// 1.
#define DEFINE_PREFERENCE(Type, Getter, Setter) \
  Type Getter(ZWND) {                           \
    return Value(#Getter);                      \
  }                                             \
  void Setter(ZWND, Type value) {               \
    Value(#Getter) = value;                     \
  }
// Expands the same list that declares these functions, so a preference added there is defined here
// without further work.
TAVVIEW_PREFERENCES(DEFINE_PREFERENCE)

}  // namespace reader
