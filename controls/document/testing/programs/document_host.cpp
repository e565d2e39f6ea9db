// Shows a document window for manual tests. Creates its infobase in the current folder.
//
//   document_host                 Sample text with every format.
//                                 F2 shows codes, F3 and F4 go to the next and previous hit,
//                                 F5 shows hidden text, F6 shows a wallpaper, F7 shows only records with hits,
//                                 F8 inserts a table, F9 merges cells, F11 deletes rows, Ctrl+Z undoes,
//                                 F12 prints two columns to document_host.pdf
//   document_host INFOBASE        All records of the infobase.
//   document_host FACE < TEXT     The text in this font, next to the same text in a Qt widget.
//                                 Each line is a paragraph.
#include <QTextBrowser>
#include <filesystem>
#include <iostream>

#include "controls/document/testing/sample_infobase.h"
#include "controls/document_editing_api.h"
#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"
#include "platform/desk/loop.h"
#include "platform/desk/printing.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"

namespace {

using namespace desk;
using document::SampleInfobase;

// Both modes with made-up records create this file, and `main` deletes the one from the last run.
constexpr char kMadeInfobase[] = "document_host.tav";
// Ends with a blank so that copies can be joined into longer paragraphs. Each copy contains "fox"
// once, which is the word that FillSampler searches for.
const std::string kProse =
    "To AVOID WAVY lines, the quick brown fox jumps over the lazy dog, and the dog, who has seen it all "
    "before, "
    "goes on sleeping in the afternoon sun of a long and uneventful day in the country. ";

std::string WideTable() {
  std::string table =
      "{table cols=1500,1900,1900,1900,1900,1900,1900,1900 box=30:0:0x804000 grid=15:0:0xB0B0B0}";
  for (int row = 0; row < 40; ++row) {
    for (int column = 0; column < 8; ++column) {
      // Bit 0 marks the first row and bit 1 the first column, so the corner cell has 3. Cells with
      // 0 need no {cell} token and keep the plain look.
      const int header = (row == 0) | (column == 0) << 1;
      if (header) table += "{cell header=" + std::to_string(header) + " shade=0xF4E8DC}{char bold=1}";
      // The row is tested first, so the corner reads "Column 0". Inner cells hold a number that
      // depends on both places: row 2, column 3 gives 2 * 3 * 37 = 222.
      table += row == 0      ? "Column " + std::to_string(column)
               : column == 0 ? "Row " + std::to_string(row)
                             : "{para align=2}" + std::to_string(row * column * 37);
      // {char} ends the bold type of header cells before the next cell begins. The last column
      // ends the row, except in row 39, where it ends the table.
      table += column < 7 ? "{char}{c}" : row < 39 ? "{char}{r}" : "{char}{/table}";
    }
  }
  return table;
}

// Defines the level, styles, field and pictures first, because the records refer to them by name.
// "Paper" isn't used in a record but is the wallpaper for F6.
void FillSampler(SampleInfobase& sample) {
  sample.SetLevel({}, "", "after=100");
  sample.AddLevel("Chapter", "face=Arial size=320 bold=1 color=0x804000",
                  "before=240 after=100 bottomborder=15:30:0x804000");
  sample.AddLinkStyle("Link", "color=0xC05000 underline=1");
  sample.AddHighlighter("Yellow", "back=0x80FFFF");
  sample.AddField("Name", "color=0x008000");
  sample.AddPicture("Sun", 1440, 960);
  sample.AddPicture("Paper", 600, 600);
  const std::string stops = "{para tab=1500:0 tab=4000:0x11 tab=6000:0x33 tab=32767:0x42 after=0}";
  // Each string is one record. The literal with "\xDF" is split before the "e", because "e" is a
  // hexadecimal digit and would otherwise become part of the escape.
  sample.SetRecords({
      "{level Chapter}Characters",
      "Plain, {char bold=1}bold, {char italic=1}bold no more but italic, {char underline=1}underlined{char}, "
      "{char underline=2}twice{char}, "
      "{char strike=1}struck{char}, {char color=0x2020C0}red{char}, {highlighter Yellow}highlighted {char "
      "italic=1}stuff{char}"
      "{/highlighter Yellow}, {field Name}a field{/field Name}, {link Jump x Link}a link{/link}, E = mc{char "
      "size=150 offset=-80}2{char}, "
      "H{char size=150 offset=40}2{char}O, 5{_}mg, {char hidden=1}hidden, {char "
      "face=Courier_New}fixed{char}, {generate 2}.{n}"
      "{char face=Symbol charset=3}a b g d S W \xA5 \xB1{char face=Arial charset=204} \xD1\xFA\xE5\xF8\xFC "
      "\xE6\xE5 \xE5\xF9\xB8 "
      "\xFD\xF2\xE8\xF5 \xE1\xF3\xEB\xEE\xEA{char} Gr\xF6\xDF"
      "e \x93quoted\x94",
      "{level Chapter}Paragraphs",
      "{note A note about the fox.}{para align=3 first=400}" + kProse + kProse,
      "{para align=1 box=20:100:0x4080C0 shade=0xE0F4FF left=600 right=600 before=100}" + kProse +
          "{p}{para align=2}To the right",
      "{para left=500 first=-500 tab=500 spacing=0x4001}1.{t}" + kProse,
      stops + "Left{t}stop{t}centred{t}12.50{t}right{p}" + stops + "Again{t}here{t}mid{t}1234.5{t}edge",
      "{level Chapter}Pictures and tables",
      "A picture {picture Sun} in the line, a small one {picture Sun 400 0} and one that is missing {picture "
      "999}.",
      "{table box=15 grid=15}{cell cols=2 shade=0xE0FFE0}{para align=1}Two columns{c}{cell rows=2 "
      "align=2}Two rows, and the fox in their "
      "middle{r}{note In a cell.}" +
          kProse + "{c}{cell align=1}At the bottom{/table}",
      WideTable() + kProse,
      "{level Chapter}The end",
      kProse + kProse + kProse + "{pagebreak}",
  });
  // Runs after the records are in place, and gives F3, F4 and F7 hits to work with.
  sample.RunQuery("fox");
  document::RequireSuccess(Tav_TagRecord(sample.page, 1, 3, 1));
}

int32_t Print(ZWND window) {
  const tagDOCUMENTPRINTOPTIONS options{.highlighters = 1, .links = 1, .fields = 1, .notes = 1, .columns = 2};
  Document_SetPrintOptionsEx(window, &options);
  const ZDC printer = Print_BeginDocument({.file = "document_host.pdf", .paper = "A4"}, "Document");
  // The code is kept instead of returned at once, so that the PDF is finished even if printing
  // fails.
  const int32_t code = Document_Print(window, printer, 1, 0, 0, DOCUMENT_END, DOCUMENT_END, nullptr, nullptr);
  Print_FinishDocument(printer);
  return code;
}

// Returns 0 if the key isn't an editing key. OnEvent takes any other value as a failure and shows
// the error text.
int32_t OnEditingKey(ZWND window, uint32_t key) {
  switch (key) {
    case VK_F8:
      return Document_InsertTable(window, 3, 3);
    case VK_F9:
      return Document_MergeCells(window);
    case VK_F11:
      return Document_DeleteRows(window);
    case VK_F12:
      return Print(window);
    default:
      // The modifiers must be exactly Ctrl, so Ctrl+Shift+Z does nothing here.
      return key == 'Z' && Key_Modifiers() == kCtrlModifier ? Document_Undo(window) : 0;
  }
}

// `user` is the window itself, as Run registers it. What `first` points to depends on the code, so
// it is cast only after the code has been checked.
int32_t OnEvent(void* user, uint32_t code, uintptr_t first, uintptr_t) {
  const auto window = static_cast<ZWND>(user);
  if (code == DOCUMENT_EVENT_CLICK && first)
    std::cout << reinterpret_cast<tagDOCUMENTLINKCLICK*>(first)->link->typeName << std::endl;
  if (code == DOCUMENT_EVENT_ERROR) std::cout << ZrCtrl_GetErrorA() << std::endl;
  // For other events the key is 0, which matches none of the keys below, so they need no check of
  // their own.
  const uint32_t key = code == DOCUMENT_EVENT_KEYDOWN ? reinterpret_cast<tagDOCUMENTKEY*>(first)->key : 0;
  if (key == VK_F2) Document_SetShowCodes(window, !Document_GetShowCodes(window));
  if (key == VK_F3) Document_NextHit(window);
  if (key == VK_F4) Document_PrevHit(window);
  if (key == VK_F5) Document_SetShowHidden(window, !Document_GetShowHidden(window));
  if (key == VK_F6) Document_SetWallpaperObjectNameA(window, "Paper");
  if (key == VK_F7) Document_SetViewRecords(window, DOCUMENT_VIEW_HITS);
  if (OnEditingKey(window, key) != 0) std::cout << ZrCtrl_GetErrorA() << std::endl;
  // Makes Loop_Run return, after which Run destroys the window.
  if (key == VK_ESCAPE) Loop_Quit();
  return 0;
}

// The widget has the same size as the document window, 500 by 500, and starts 10 to the right of
// it. Its scroll bar is always on because the document window has one too, so that the space for
// text is similar.
void ShowQtWidget(const std::vector<std::string>& lines, const char* face, int32_t points) {
  auto* const browser = new QTextBrowser;
  browser->setFont(QFont(face, points));
  browser->document()->setDocumentMargin(24);
  browser->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
  for (const std::string& line : lines) browser->append(ToQt(line));
  // Appending leaves the view wherever the text grew to, so this makes sure that both windows
  // begin with the first line.
  browser->moveCursor(QTextCursor::Start);
  browser->setGeometry(510, 30, 500, 500);
  browser->show();
}

// If `hasQtWidget` is true, the window leaves room for the Qt widget and uses the same text size.
void Run(tagTAVPAGE* page, bool hasQtWidget) {
  const ZWND window = Wnd_Create({.className = kDocumentClass,
                                  .text = "Document",
                                  .style = WS_VISIBLE | WS_VSCROLL | (hasQtWidget ? 0 : WS_HSCROLL),
                                  .rect = hasQtWidget ? ZRECT{0, 30, 500, 530} : ZRECT{0, 30, 900, 930}});
  Document_SetZoom(window, hasQtWidget ? 100 : 0);
  Document_SetUndoLevels(window, 100);
  // The handler is set before the page, so that it is already there when the first text is shown.
  // It gets the window as its user data.
  Document_SetEventHandler(window, OnEvent, window);
  Document_SetBinderPage(window, page);
  Wnd_SetFocus(window);
  Loop_Run();
  Wnd_Destroy(window);
}

void RunSampler() {
  // Must outlive the window, which shows its page. Run returns only after the window is destroyed,
  // so a local variable is enough.
  SampleInfobase sample(kMadeInfobase);
  FillSampler(sample);
  Run(sample.page, false);
}

void RunNextToQtWidget(std::string face) {
  std::vector<std::string> lines;
  for (std::string line; std::getline(std::cin, line);) lines.push_back(line);
  // Qt needs the real font name, so this comes before the blanks are replaced. In the settings a
  // blank would end the value: "Courier New" has to become "face=Courier_New". The 12 points
  // correspond to size=240, with 20 units to a point.
  ShowQtWidget(lines, face.c_str(), 12);
  std::ranges::replace(face, ' ', '_');
  SampleInfobase sample(kMadeInfobase, "size=240 face=" + face);
  // The lines are read as markup here, so a brace in the input begins a token, while the Qt widget
  // gets the line as it is.
  sample.SetRecords(lines);
  Run(sample.page, true);
}

// Each step needs the result of the one before: the session opens the infobase, and the infobase
// gives the binder and its page. The query selects all records.
void RunInfobase(const char* path) {
  tagTAVSESSION* session;
  tagTAV* infobase;
  tagTAVBINDER* binder;
  tagTAVPAGE* page;
  const char* const all = "[include:[universe][fulltext]]";
  document::RequireSuccess(Tav_CreateSession(&session));
  document::RequireSuccess(Tav_OpenInfobaseA(session, path, nullptr, &infobase));
  document::RequireSuccess(Tav_CreateBinderA(infobase, "", 1, &all, &page, &binder));
  Run(page, false);
}

}  // namespace

int main(int argc, char** argv) try {
  Desk_InitializeProgram("document_host", "Document");
  document::RegisterTestPictures();
  if (ZrCtrl_Initialize(0) != 0) throw std::runtime_error(ZrCtrl_GetErrorA());
  // Does nothing if there is no such file. The old infobase has to go before a sample mode creates
  // it again.
  std::filesystem::remove(kMadeInfobase);
  // An argument that isn't an existing path is taken as a font name. So after a mistyped path the
  // program reads standard input until it ends.
  if (argc < 2)
    RunSampler();
  else if (std::filesystem::exists(argv[1]))
    RunInfobase(argv[1]);
  else
    RunNextToQtWidget(argv[1]);
  // Comes after the mode's function has returned, when its sample infobase has already been
  // destroyed.
  ZrCtrl_Terminate();
} catch (const std::exception& error) {
  std::cerr << error.what() << '\n';
  return 1;
}
