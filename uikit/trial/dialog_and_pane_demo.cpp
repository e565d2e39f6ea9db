// trial [de]: opens a main window with child windows that have four panes each. Its menu opens one dialog of
// each kind. With an argument, the dialogs are in German.
#include <map>
#include <memory>

#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/loop.h"
#include "platform/desk/main_window.h"
#include "platform/desk/menu.h"
#include "platform/desk/picture.h"
#include "platform/desk/resources.h"
#include "platform/desk/window.h"
#include "platform/dynamic_library_loading.h"
#include "platform/temp_folder.h"
#include "uikit/dialog/common_dialogs.h"
#include "uikit/dialog/testing/margins_dialog.h"
#include "uikit/panes/panes.h"
#include "uikit/popup/help_popup.h"
#include "uikit/popup/testing/help_infobase.h"

namespace {

using namespace desk;
using namespace uikit;

// The module with the sample dialogs and pictures. `main` loads it before a command can use it.
void* sample;
// The commands take no parameters, so they reach their owner window through this variable.
ZWND frame;

// Fills each pane and its two attachments first. PaneMgr_Draw comes last, so that the fills don't
// cover what it draws.
void PaintPanes(const CPaneMgr* panes, ZDC surface) {
  for (int32_t pane = 0; pane < PaneMgr_GetCount(panes); ++pane) {
    Draw_Fill(surface, PaneMgr_GetRect(panes, pane), Style_Color(SystemColor::kWindow));
    Draw_Fill(surface, PaneMgr_GetAttachmentRect(panes, pane, kPaneTop),
              Style_Color(SystemColor::kHighlight));
    Draw_Fill(surface, PaneMgr_GetAttachmentRect(panes, pane, kPaneRight), Style_Color(SystemColor::kShadow));
  }
  PaneMgr_Draw(panes, surface);
}

// Splits pane 0 into two parts and then each part again, which gives four panes. The first split
// returns the number of the new pane, which the third split needs. The attachments are added after
// the last split, so that the loop reaches all four panes.
CPaneMgr* FourPanes() {
  CPaneMgr* panes = PaneMgr_Create();
  const int32_t right = PaneMgr_Split(panes, 0, kSplitVertical, 40);
  PaneMgr_Split(panes, 0, kSplitHorizontal, 50);
  PaneMgr_Split(panes, right, kSplitHorizontal, 70);
  for (int32_t pane = 0; pane < PaneMgr_GetCount(panes); ++pane) {
    PaneMgr_AddAttachment(panes, pane, kPaneTop, 12);
    PaneMgr_AddAttachment(panes, pane, kPaneRight, 14);
  }
  return panes;
}

// Each child window owns one pane manager, which is created in WM_CREATE, kept as window data and
// destroyed in WM_DESTROY. The data is read before the switch, so during WM_CREATE `panes` doesn't
// point to the new manager yet. The messages handled here return 0 without the default processing.
intptr_t PanesProcedure(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  auto* panes = Wnd_GetDataAs<CPaneMgr>(window);
  switch (message) {
    case WM_CREATE:
      Wnd_SetData(window, FourPanes());
      break;
    case WM_DESTROY:
      PaneMgr_Destroy(panes);
      break;
    case WM_SIZE:
      PaneMgr_SetPos(panes, Wnd_GetClientRect(window));
      break;
    case WM_PAINT:
      PaintPanes(panes, GetPaintSurface(wparam));
      break;
    case WM_MOUSEMOVE:
      PaneMgr_SetCursor(panes, window, GetPointParam(lparam));
      break;
    case WM_LBUTTONDOWN:
      PaneMgr_Track(panes, window, GetPointParam(lparam));
      break;
    default:
      return Wnd_CallDefault(window, message, wparam, lparam);
  }
  return 0;
}

// The counter isn't lowered when a child window is closed, so a title such as "Panes 3" isn't
// given twice.
void NewChild() {
  static int count = 0;
  Mdi_CreateChild(frame, "Panes", "Panes " + std::to_string(++count), {}, false, nullptr);
}

void ShowControls() {
  enum : int {
    kFolder = 102,
    kUnderline = 104,
    kLocation = 108,
    kStyles = 186,
    // This ID and the next one continue from kStyles, as 187 and 188.
    kFiles,
    kSections,
    kLeft = 218,
    kProgress = 241
  };
  Dlg_Run(sample, 1, frame, [](ZWND dialog, uint32_t message, uintptr_t wparam, intptr_t) {
    // The whole `wparam` is compared, not just its command ID, so a command that carries further
    // information there doesn't close the dialog.
    if (message == WM_COMMAND && (wparam == kIdOk || wparam == kIdCancel)) Dlg_End(dialog, CommandId(wparam));
    if (message != WM_INITDIALOG) return 0;
    for (const int id : {kFolder, kLocation})
      Dlg_SetText(dialog, id, platform::GetProgramPath() + "/and/more/of/it");
    for (const char* name : {"Normal", "Heading", "Quotation"}) {
      // List_Add runs first, because its result tells List_SetPicture which entry gets the
      // picture.
      List_SetPicture(dialog, kStyles, List_Add(dialog, kStyles, name), Res_Picture(sample, 7));
      List_AddRow(dialog, kFiles, {name + std::string(" with a long name.tav"), "1,024"});
    }
    const TreeItem top = Tree_Add(dialog, kSections, 0, "Book");
    Tree_Add(dialog, kSections, top, "Preface");
    // The inner call adds the entry and returns its item, which is then checked.
    Tree_SetChecked(dialog, kSections, Tree_Add(dialog, kSections, top, "Index"), true);
    Tree_Expand(dialog, kSections, top);
    for (const int id : {kUnderline, kStyles, kFiles}) List_Select(dialog, id, 1);
    Dlg_SetChecked(dialog, kLeft, true);
    Dlg_SetInt(dialog, kProgress, 40);
    return 0;
  });
}

// Opens no dialog if the folder or the infobase can't be created. The order of destruction
// matters: the dialog goes before the help object that `viewer` points to, both go at the end of
// the inner block before Tav_Terminate, and the temporary folder goes last.
void ShowMargins() {
  platform::TempFolder folder;
  if (folder.Create() != 0) return;
  const std::string path = folder.GetPath() + "/help.tav";
  tagTAVSESSION* session = nullptr;
  if (Tav_Initialize(0x409) == TAV_OK && Tav_CreateSession(&session) == TAV_OK &&
      MakeHelpInfobase(session, path.c_str())) {
    CZRHelp help(session, path);
    CMarginsDlg dialog(frame);
    dialog.viewer = &help;
    dialog.DoModal();
  }
  Tav_Terminate();
}

void ShowSheet() {
  PropertySheet sheet{"Options", {{sample, 20}, {sample, 21}}};
  Sheet_Run(&sheet, frame);
}

void ShowOpen() {
  FileDialog request{.filters = {{"Infobases", "*.tav"}, {"All files", "*.*"}},
                     .onHelp = [](ZWND) {},
                     .module = sample,
                     .extraDialog = 4};
  Dlg_ChooseFileToOpen(frame, &request);
}

void ShowStored() {
  // The rectangles contain left, top, right and bottom. The OK button, from 153 to 213 and from 54
  // to 67, is therefore 60 wide and 13 high, and ends 7 before the right edge at 220.
  const StoredDialog stored{"Template",
                            {220, 90},
                            {{"Static", "&Words to find:", 0xFFFF, 0x50020000, {7, 9, 60, 19}},
                             {"Edit", "", 100, 0x500301C4, {62, 7, 213, 20}},
                             {"Button", "Where", 0xFFFF, 0x50020007, {7, 25, 140, 83}},
                             {"Button", "&Headings", 300, 0x50010009, {14, 40, 89, 51}},
                             {"Button", "&Everywhere", 301, 0x50010009, {14, 53, 89, 64}},
                             {"Button", "&Checked Branches", 198, 0x50030003, {14, 66, 89, 77}},
                             {"Button", "OK", 1, 0x50030001, {153, 54, 213, 67}},
                             {"Button", "Cancel", 2, 0x50030000, {153, 70, 213, 83}}}};
  CZRDialog(0, frame).DoModal(stored);
}

// `run` is a plain function pointer, so a lambda in the table can't capture anything.
struct Command {
  const char* text;
  void (*run)();
};
// The order decides the command IDs and the menus: the entry at index i gets the ID i + 1. The
// buffers for the pass phrase and the browse dialog are temporaries that live until the call has
// returned, so the input is dropped.
const Command kCommands[] = {
    {"&Controls...", ShowControls},
    {"&Sheet...", ShowSheet},
    {"&Margins...", ShowMargins},
    {"&Open...", ShowOpen},
    {"&Template...", ShowStored},
    {"&Pass Phrase...",
     [] { PasswordDialog(nullptr, kPasswordDialog, frame, std::string(64, '\0').data(), 64); }},
    {"&Browse...", [] { BrowseDialog(frame, kBrowseDialog, std::make_unique<std::string>().get()); }},
    {"&Question...", [] { Dlg_MessageBox(frame, "Delete '<b>'?", "", kBoxYesNo | kIconQuestion); }},
    {"&About...", [] { AboutDialog(frame, 502, 1); }},
    {"&New", NewChild},
    {"&Cascade", [] { Mdi_Arrange(frame, Arrangement::kCascade); }},
    {"Tile &Horizontally", [] { Mdi_Arrange(frame, Arrangement::kStacked); }},
    {"Tile &Vertically", [] { Mdi_Arrange(frame, Arrangement::kSideBySide); }},
};
// The index of "&New" in kCommands. It must change when an entry is added or removed before that
// one.
constexpr uint32_t kFirstWindowCommand = 9;

intptr_t FrameProcedure(ZWND, uint32_t message, uintptr_t wparam, intptr_t) {
  // Reverses the numbering of MakeMenu: ID 10 runs the entry at index 9, which is NewChild.
  if (message == WM_COMMAND) kCommands[CommandId(wparam) - 1].run();
  // Makes Loop_Run return, so that `main` can end the program.
  if (message == WM_CLOSE) Loop_Quit();
  return 0;
}

void MakeMenu() {
  Menu bar = {{.kind = MenuItem::kPopup, .text = "&Dialogs"},
              {.kind = MenuItem::kPopup, .text = "&Window", .listsWindows = true}};
  // The comparison gives 0 or 1, the index of the menu. "&About..." at index 8 goes to the first
  // menu with ID 9, and "&New" at index 9 to the second with ID 10.
  for (uint32_t i = 0; i < std::size(kCommands); ++i)
    bar[i >= kFirstWindowCommand].items.push_back({.id = i + 1, .text = kCommands[i].text});
  Menu_SetBar(
      frame, bar,
      {.onHighlighted = [](uint32_t id) { Status_ShowMessage(frame, "Command " + std::to_string(id)); },
       .onClosed = [] { Status_ClearMessage(frame); }});
}

}  // namespace

// The order of the steps matters. The window class must be registered before NewChild uses it, and
// `frame` must be set before the menu, the status bar and the child windows are made. Any argument
// selects German, because only the number of arguments is checked.
int main(int argc, char**) {
  Desk_InitializeProgram("trial", "Trial");
  const bool german = argc > 1;
  Res_SetToolkitLanguage(german ? 0x407 : 0x409);
  sample = platform::LoadModule(german ? "sampledeu4" : "sampleenu4");
  LoadTestModule();
  Wnd_RegisterClass({"Panes", PanesProcedure, SystemColor::kFace});
  frame = Mdi_CreateFrame("Trial", "Trial", FrameProcedure);
  MakeMenu();
  Status_Show(frame, true);
  Status_SetParts(frame, {"Record: 1 / 20", "Hit: 0 / 0", "Query: none"});
  Wnd_Show(frame);
  NewChild();
  NewChild();
  Loop_SetMainWindow(frame);
  const int code = Loop_Run();
  Desk_EndProgram();
  return code;
}
