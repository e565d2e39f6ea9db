/*
 * Drives the template editor through its main frame with simulated keys, mouse and dialogs, then
 * checks documents, files, messages and pane texts. The fixture sets up resources and builds the
 * frame, and its helpers refresh the commands that the tests run. ExpectDialog, ExpectMessageBox
 * and ExpectFileDialog come before the action that opens the window, because the handler has to be
 * in place by then. Several tests save a file and open it again, so their later steps depend on
 * the earlier ones.
 */
#include <gmock/gmock.h>

#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QRadioButton>
#include <QStatusBar>
#include <QTabWidget>
#include <QToolBar>
#include <fstream>

#include "app_framework/documents/file_reading_and_saving.h"
#include "app_framework/program_texts_and_help.h"
#include "controls/queries.h"
#include "controls/templates/control_kinds.h"
#include "controls/templates/query_template_expansion.h"
#include "platform/desk/clipboard.h"
#include "platform/desk/dialog.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/testing/ui_driver.h"
#include "query/testing/query_test_infobase.h"
#include "template_editor/dialogs/control_properties_dialog.h"
#include "template_editor/dialogs/template_preview.h"
#include "template_editor/dialogs/template_wizard.h"
#include "template_editor/document/template_query_check.h"
#include "template_editor/windows/command_ids.h"
#include "template_editor/windows/main_frame.h"
#include "uikit/base/locale_resources.h"

namespace template_editor {
namespace {

using namespace desk;
using namespace desk::test;
using namespace std::string_literals;
using app_framework::ReadWholeFile;
using templates::QueryTemplateFile;
using testing::ElementsAre;
using testing::HasSubstr;

// Finds a widget at any depth by its number, which is its object name in decimal. The result is
// null if the number is missing or the type differs; most callers use it unchecked, so both must
// be right.
template <class Widget>
Widget* Find(ZWND window, int number) {
  return dynamic_cast<Widget*>(Wnd_Widget(window)->findChild<QWidget*>(QString::number(number)));
}

std::string GetMessageText(uint32_t textId, std::initializer_list<common::Insert> inserts = {}) {
  return FromQt(app_framework::Text(textId, inserts));
}

void TurnTo(ZWND sheet, int page) {
  Wnd_Widget(sheet)->findChild<QTabWidget*>()->setCurrentIndex(page);
}

class Stencil : public DeskTest {
 protected:
  struct Started {
    Started() {
      UseRealFonts();
      uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1033, kStencil.resources);
      EXPECT_EQ(ZrCtrl_Initialize(1033), ZRCTRL_OK);
    }
    ~Started() { ZrCtrl_Terminate(); }
  };

  Stencil() {
    frame.show();
    Activate();
  }

  void Activate() {
    frame.activateWindow();
    ProcessPendingEvents();
    frame.Refresh();
  }
  // Updates which commands are enabled before it presses the key. The main loop normally does this, but these
  // tests don't run one.
  void Key(uint32_t key, uint32_t modifiers = 0) {
    Activate();
    PressAndReleaseKey(key, modifiers);
  }
  void Command(uint32_t number) { frame.GetCommands().Run(number), Activate(); }
  TemplateEditor& Edited() { return frame.GetView()->GetEditor(); }
  ZWND Canvas() { return Wnd_FromWidget(frame.GetView()->widget()); }
  // Picks the tool and clicks once with it. The point is in canvas pixels, not relative to the
  // template.
  void Place(Kind kind, ZPOINT point) { Command(GetToolCommand(kind)), Click(Canvas(), point); }
  std::string Panes() {
    const ZWND window = Wnd_FromWidget(frame.statusBar());
    return FromQt(Find<QLabel>(window, kPositionPane)->text() + ' ' +
                  Find<QLabel>(window, kSizePane)->text());
  }
  // The temporary stream closes the file at the end of its statement, before the frame opens it.
  // An existing file of that name is overwritten. The result is null if opening fails.
  app_framework::DocumentBase* OpenBytes(const std::string& bytes, const std::string& name = "file.tem") {
    std::ofstream(name) << bytes;
    return frame.OpenDocumentFile(name);
  }

  // Must stay before frame: the resources are then loaded when the frame is built, and ZrCtrl is
  // terminated after the frame is gone.
  Started started;
  CMainFrame frame;
};

TEST_F(Stencil, WritesNewTemplateInFileFormat) {
  Key('N', kCtrlModifier);
  EXPECT_EQ(frame.windowTitle(), "Query Template Editor - STENCIL1");
  EXPECT_FALSE(frame.GetCommands().IsEnabled(app_framework::kFileSave));
  // The name has no extension, but the file is read back as new.tem, so saving must add it.
  ExpectFileDialog(folder_ + "/new");
  ExpectMessageBox();
  Command(app_framework::kFileSaveAs);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(GetMessageText(msg::kTemplateHasNoQuery)));
  // The s suffix keeps the zero bytes; without it the text would end at the first one.
  EXPECT_EQ(ReadWholeFile("new.tem"),
            "TEM\0\1\0\1\0\2\x2C\1\xC8\0Untitled\0"
            "\x9C\0\xB1\0\x3C\0\r\0\1\0\1\0\3PButton\0OK\0"
            "\xE2\0\xB1\0\x3C\0\r\0\2\0\0\0\3PButton\0Cancel\0\0\0\0\0\0\0"s);
}

TEST_F(Stencil, TemplateFromWizardFindsRecords) {
  ExpectDialog(kWizardDialog, [](ZWND) {
    TypeCharacters("Never"), PressAndReleaseKey(VK_RETURN), PressAndReleaseKey(VK_ESCAPE);
  });
  Key('W', kCtrlModifier);
  EXPECT_FALSE(frame.GetView());
  ExpectDialog(kWizardDialog, [](ZWND wizard) {
    // U+0416 doesn't survive: the caption checked below is "Trees".
    TypeCharacters("Tre\u0416es"), PressAndReleaseKey(VK_RETURN);
    ClickControl(wizard, 1070), PressAndReleaseKey(VK_RETURN);
    ClickControl(wizard, 1076), PressAndReleaseKey(VK_TAB), TypeCharacters("[Group Favourites]"),
        PressAndReleaseKey(VK_RETURN);
    PressAndReleaseKey(VK_RETURN);
  });
  Key('W', kCtrlModifier);
  ASSERT_TRUE(frame.GetView() && frame.GetActiveDocument()->IsModified());
  EXPECT_EQ(Edited().GetHeader().caption + Edited().GetHelp(), "Trees[Group Favourites]");
  Place(Kind::kEdit, {20, 130}), Place(Kind::kCheckButton, {20, 160});
  Place(Kind::kRadioButton, {20, 190}), Place(Kind::kRadioButton, {20, 220});

  // This point is clear of the controls, so Return opens the properties of the template itself,
  // including its query.
  Click(Canvas(), {400, 240});
  ExpectDialog(kPropertiesSheet, [](ZWND sheet) {
    // A double-click on a row inserts its directive into the query. Row 1 of list 1061 gives #R2
    // and row 1 of list 1060 gives #E2, so "#E1" grows to "#E1#R2 [Field City:#E2]#R2" before the
    // rest is typed.
    const auto put = [&](int number, int row) {
      const auto* list = Find<QListWidget>(sheet, number);
      DoubleClick(Wnd_FromWidget(list->viewport()), FromQt(list->visualItemRect(list->item(row)).center()));
    };
    TurnTo(sheet, 2);
    put(1061, 1), TypeCharacters(" [Field City:"), put(1060, 1), TypeCharacters("]"), put(1061, 1);
    TypeCharacters("#R101 not wine#R101#R201 tree#R201#R202 scan#R202"), PressAndReleaseKey(VK_RETURN);
  });
  Key(VK_RETURN);
  const QueryTemplateFile drawn = Edited().ToTemplateFile();
  EXPECT_THAT(drawn.query, testing::StartsWith("#E1#R2 [Field City:#E2]#R2#R101"));
  ExpectFileDialog(folder_ + "/trees.tem");
  Key('S', kCtrlModifier);
  Command(app_framework::kFileClose);
  ASSERT_TRUE(frame.OpenDocumentFile("trees.tem"));
  EXPECT_EQ(Edited().ToTemplateFile(), drawn);

  const query::QueryTestInfobase library;
  const std::string bytes = *ReadWholeFile("trees.tem");
  tagTAVOBJECT* object = nullptr;
  ASSERT_EQ(Tav_CreateObjectA(library.tav, templates::kTemplateClass, "Form", TAVOBJECT_WRITE, nullptr,
                              nullptr, &object),
            0);
  ASSERT_EQ(Tav_WriteObject(object, bytes.data(), static_cast<uint32_t>(bytes.size())), 0);
  ASSERT_EQ(Tav_CloseObject(object), 0);
  // Each case holds the words, the city, the button to click and the expected hits. An empty city
  // drops the text between the #R2 marks. Button 300 keeps the #R201 part and 301 the #R202 part,
  // so "oak" with 300 asks for oak and tree, but with 301 for oak and scan.
  const std::tuple<const char*, const char*, int, const char*> kCases[] = {
      {"oak ", "", 300, "2"}, {"oak ", "", 301, "8"}, {"tree ", "paris", 300, "3"}, {"tree ", "", 200, "3"}};
  for (const auto& [words, city, button, hits] : kCases) {
    ExpectDialog(kStoredDialog, [&](ZWND dialog) {
      // Both show a control at the same place, except that the canvas shifts the template by its
      // origin.
      const QWidget* shown = Find<QWidget>(Canvas(), button);
      EXPECT_EQ(Find<QWidget>(dialog, button)
                    ->geometry()
                    .translated(ToQt(Edited().GetCoordinateConverter().GetOrigin())),
                shown->geometry());
      TypeInto(dialog, 100, words), TypeInto(dialog, 101, city), ClickControl(dialog, button);
      ClickControl(dialog, kIdOk);
    });
    char query[512] = "";
    tagQUERYDLGA record{.binder = library.binder, .query = query, .querySize = sizeof query};
    EXPECT_EQ(Query_TemplateExA(nullptr, "Form", &record), 0);
    EXPECT_EQ(library.FindHitRecords(), hits) << query;
  }
}

TEST_F(Stencil, WarnsOfErrorsInQuery) {
  frame.NewDocument();
  // A new template already has two controls, so y runs from 50 + 30 * 2 = 110 to 260.
  for (const Kind kind :
       {Kind::kEdit, Kind::kEdit, Kind::kEdit, Kind::kCheckButton, Kind::kRadioButton, Kind::kRadioButton})
    Place(kind, {20, 50 + 30 * static_cast<int>(Edited().GetControls().size())});
  QueryTemplateFile file = Edited().ToTemplateFile();
  const std::vector<CDlgItem> items = file.items;
  // Each pair is a query and part of the expected error; an empty text means that the query is
  // valid. Text between two #R marks disappears when its control is empty or not selected, so a
  // condition on #E2 inside #R2 marks is valid, while "#E1 [Field Price: >= #E2]" can end up
  // without a price.
  const std::pair<const char*, const char*> kCases[] = {
      {"#E1 #R2and [Field City: #E2]#R2#R101 not draft#R101", ""},
      {"#R201oak#R201 #R202| elm#R202",
       "next to an operator"},  // this error occurs only if the second radio button is selected
      {"#R201oak#R201#R202elm#R202 | \"#E1 old\"/#E2", ""},
      {"#R1#E1 #E2", "begins with #R1"},
      {"[Field City: #E2", "closing bracket"},
      {"[Field Title: #E1] [Field City: #E2]", "leave the field #E1 empty"},
      {"#E1 [Field Price: >= #E2]", "leave the field #E2 empty"},
      {"#E1 [Field Date: >= '#E2']", "leave the field #E2 empty"},
      {"'#E1' #R2[Field Date: >= '#E2']#R2 '#E3'", ""},
      {"#R1[Field Title: #E1]#R1#R2 and [Field City: #E2]#R2", "leave the field #E1 empty"},
      {"#R1[Field Title: #E1]#R1 #R2[Field City: #E2]#R2", ""},
      {"[Field Price:#R1 >= #E1#R1#R2 <= #E2#R2]", ""},
      {"[Field Price:#R1 >= #E1#R1#R2 <= #E2#R2] #E3", "leave the field #E1 empty"},
      {"[Field Title: #E1] #R101not draft#R101", ""},
      {"#E1 [Field City: #E4]", "contains #E4, but"},
      {"#E4", "stays empty"},  // this control doesn't exist
  };
  for (const auto& [query, error] : kCases) {
    file.query = query;
    file.items = items;
    // Drops the edit controls that the query doesn't mention, since they would cause an error of
    // their own. For "#E1 [Field City: #E4]" only #E1 is left of the three.
    std::erase_if(file.items, [&](const CDlgItem& item) {
      const std::string variable = "#E" + std::to_string(item.id - templates::kDirectiveOffset);
      return templates::IsField(item.id) && file.query.find(variable) == file.query.npos;
    });
    // An empty text is found in every message, so it takes the next check to prove that a valid
    // query gives no error.
    EXPECT_THAT(FindQueryError(file), HasSubstr(error)) << query;
    EXPECT_EQ(FindQueryError(file).empty(), !*error) << query;
  }
  file.items = items;
  file.query = "#E1 #R3oak#R3";
  EXPECT_THAT(FindQueryError(file), HasSubstr("does not contain #E2"));

  file.query = "#E4";
  OpenBytes(*WriteTemplate(file));
  // The arrow key moves a control before both saves, so there is a change to save each time.
  for (int save = 0; save < 2; ++save) {
    if (save == 0)
      ExpectMessageBox();  // the warning doesn't appear again when the same query is saved a
                           // second time
    Key(VK_TAB), Key(VK_RIGHT);
    Key('S', kCtrlModifier);
  }
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("stays empty")));
}

TEST_F(Stencil, ReportsInvalidFiles) {
  QueryTemplateFile file = MakeNewTemplate({"Find", "#E1 and oak"});
  const std::string whole = *WriteTemplate(file);
  // The first file is too short for the signature, the second has a wrong one, and the third
  // breaks off after 30 bytes. The third gets a different message.
  for (const std::string& bytes : {"TE"s, "TEX" + whole.substr(3), whole.substr(0, 30)}) {
    ExpectMessageBox();
    EXPECT_FALSE(OpenBytes(bytes));
  }
  // Two of the four controls become unknown to the editor. The template must still open with the
  // other two, and the message gives the file name and the number of unknown controls.
  file.items[0].className = file.items[2].className = "button";
  file.encodedQuery = "[CQC:Missing]\1";
  ExpectMessageBox();
  ASSERT_TRUE(OpenBytes(*WriteTemplate(file)));
  EXPECT_EQ(Edited().GetControls().size(), 2u);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("not a Query Template"),
                                                HasSubstr("not a Query Template"), "Unexpected file format.",
                                                GetMessageText(msg::kUnknownControls, {"file.tem", "2"})));
}

TEST_F(Stencil, OpensDamagedFilesWithoutCrashing) {
  // Builds a document without a frame and discards its messages, so the many bad files below need
  // no message boxes.
  const auto make = [](std::optional<WizardChoices> choices) {
    return std::make_unique<CStencilDoc>(
        GetCanvasCoordinateConverter(), [](const std::string&) {}, choices);
  };
  const auto first = make(WizardChoices{"Find", "#E1 and oak", "[Group G]", {Kind::kHelp}});
  ASSERT_TRUE(first->OnNewDocument() && first->OnSaveDocument("file.tem"));
  const std::string whole = *ReadWholeFile("file.tem");
  // sizeof counts the closing zero: "[Group G]" has nine characters, so this adds 10 and gives the
  // position just after the terminator of the help text.
  const size_t plainEnd = whole.find("[Group G]") + sizeof "[Group G]";
  EXPECT_GT(whole.size(), plainEnd + 4);
  for (size_t at = 0; at < whole.size(); ++at) {
    std::ofstream("file.tem") << whole.substr(0, at);
    const auto cut = make({}), damaged = make({});
    // A file cut before plainEnd must be refused. One cut later must open with its query and help
    // intact, although the data after them is incomplete.
    ASSERT_EQ(cut->OnOpenDocument("file.tem"), at >= plainEnd);
    if (at >= plainEnd) {
      ASSERT_EQ(cut->GetEditor().GetQuery() + cut->GetEditor().GetHelp(), "#E1 and oak[Group G]") << at;
    }
    // Changes one byte, to 0x7F at odd positions and to 0xFF at even ones. The file may open or
    // not; if it does, drawing it must not crash.
    std::ofstream("file.tem") << std::string(whole).replace(at, 1, at % 2 ? "\x7F" : "\xFF");
    if (damaged->OnOpenDocument("file.tem")) CStencilView(*damaged, [] {}).grab();
  }
}

TEST_F(Stencil, KeepsChangesIfSavingFails) {
  std::filesystem::create_directory("gone");
  // The directory exists while the file is opened but is gone when it is saved, so the write
  // fails.
  app_framework::DocumentBase* document = OpenBytes(*WriteTemplate(MakeNewTemplate()), "gone/file.tem");
  std::filesystem::remove_all("gone");
  // Removes one of the two controls. The failed save must keep this change and leave the document
  // marked as modified.
  Key(VK_TAB), Key(VK_DELETE);
  ExpectMessageBox();
  Key('S', kCtrlModifier);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("'" + folder_ + "/gone/file.tem'")));
  EXPECT_TRUE(document->IsModified());
  EXPECT_EQ(Edited().GetControls().size(), 1u);
}

TEST_F(Stencil, CanvasHandlesMouseAndKeyboard) {
  frame.NewDocument();
  EXPECT_EQ(Panes(), "0,0 450 x 300");
  // Drags the OK button by -30,-30 without releasing it, so the panes already show 204,236 instead
  // of 234,266.
  PressMouse(Canvas(), {280, 300}), MoveMouse(Canvas(), {250, 270});
  EXPECT_EQ(Panes(), "204,236 90 x 20");
  // Delete must do nothing during a drag. Escape cancels the drag, so the release that follows
  // must not move the button.
  Key(VK_DELETE), Key(VK_ESCAPE), ReleaseMouse(Canvas(), {250, 270});
  EXPECT_EQ(Panes(), "234,266 90 x 20");
  EXPECT_FALSE(frame.GetActiveDocument()->IsModified());

  // Tab goes on to Cancel at 339,266. Up takes y from 266 to 264, and Shift+Right takes the width
  // from 90 to 92.
  Key(VK_TAB), Key(VK_UP), Key(VK_RIGHT, kShiftModifier);
  EXPECT_EQ(Panes(), "339,264 92 x 20");
  EXPECT_EQ(Find<QWidget>(Canvas(), kIdCancel)->geometry(), ToQt(Edited().GetControlRect(1)));
  Key('Z', kCtrlModifier), Key('Z', kCtrlModifier), Key(VK_TAB, kShiftModifier);
  EXPECT_EQ(Panes(), "339,266 90 x 20");

  Place(Kind::kHelp, {20, 50});
  EXPECT_FALSE(frame.GetCommands().IsEnabled(GetToolCommand(Kind::kHelp)) ||
               frame.GetView()->GetMouse().tool);
  Key('H', kAltModifier);  // a menu and a button on the canvas have the same mnemonic; it must open the menu
  EXPECT_TRUE(QApplication::activePopupWidget());
  PressAndReleaseKey(VK_ESCAPE);
}

TEST_F(Stencil, CopiesControlsBetweenWindows) {
  frame.NewDocument();
  Place(Kind::kCheckButton, {20, 50});
  // Puts the control far outside the 450 x 300 template; after pasting, the canvas must still show
  // it there.
  Edited().Move(0, ZRECT::FromPositionAndSize({900, 700}, {90, 20}));
  const CDlgItem box = Edited().GetControls().front().item;
  Key('A', kCtrlModifier), Key('X', kCtrlModifier);
  EXPECT_TRUE(Edited().GetControls().empty());
  EXPECT_TRUE(Clip_HasFormat(Clip_RegisterFormat("application/x-query-template-editor")));
  frame.NewDocument();
  // The new template has its own OK and Cancel, so not everything can be pasted, but the check box
  // must be.
  ExpectMessageBox();
  Key('V', kCtrlModifier);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("cannot be pasted")));
  EXPECT_EQ(Edited().GetControls().front().item, box);
  EXPECT_FALSE(Find<QWidget>(Canvas(), box.id)->visibleRegion().isEmpty());
}

TEST_F(Stencil, PropertiesDialogChangesOnlyEditedValues) {
  // A line break, a very long query and a negative x are values that input fields could alter.
  // Confirming the sheet without edits must keep them.
  QueryTemplateFile file = MakeNewTemplate({"Two\r\nlines", std::string(20000, 'q')});
  file.items[0].x = -3;
  OpenBytes(*WriteTemplate(file));
  ExpectDialog(kPropertiesSheet, [](ZWND) { PressAndReleaseKey(VK_RETURN); });
  Key(VK_RETURN);
  EXPECT_EQ(Edited().ToTemplateFile(), file);

  ExpectDialog(kPropertiesSheet, [](ZWND sheet) {
    TypeCharacters("&Words");
    PressAndReleaseKey(VK_TAB, kCtrlModifier);
    EXPECT_TRUE(Find<QLineEdit>(sheet, 1065)->hasSelectedText());
    PressAndReleaseKey('W', kAltModifier), TypeCharacters("wide");
    TurnTo(sheet, 2);
    Find<QComboBox>(sheet, 1021)->setCurrentText("Right");
    ClickControl(sheet, kIdOk);
  });
  DoubleClick(Canvas(), Edited().GetControlRect(0).Center());
  EXPECT_EQ(Edited().GetControls()[0].item, (CDlgItem{-3, 8, 1, 10, 0xFFFF, 0x50020002, "Static", "&Words"}));
  // A single undo takes back the whole sheet, so its changes must form one step.
  Key('Z', kCtrlModifier);
  EXPECT_EQ(Edited().ToTemplateFile(), file);
}

TEST_F(Stencil, TestDialogSelectsSameRadioButtonsAsCanvas) {
  frame.NewDocument();
  Command(kSelectAll), Command(kDelete);
  // The static text splits the radio buttons into two groups: 300 with 301, and 302 alone. The
  // first of each group is selected, hence "x-x".
  for (const Kind kind : {Kind::kRadioButton, Kind::kRadioButton, Kind::kStaticText, Kind::kRadioButton})
    Place(kind, {20, 50 + 30 * static_cast<int>(Edited().GetControls().size())});
  const auto checked = [](ZWND window) {
    std::string marks;
    for (const int id : {300, 301, 302}) marks += Find<QRadioButton>(window, id)->isChecked() ? 'x' : '-';
    return marks;
  };
  EXPECT_EQ(checked(Canvas()), "x-x");
  ExpectDialog(kStoredDialog, [&](ZWND dialog) {
    EXPECT_EQ(checked(dialog), "x-x");
    ClickControl(dialog, 301);
    EXPECT_EQ(checked(dialog), "-xx");
    PressAndReleaseKey(VK_ESCAPE);
  });
  Key('T', kCtrlModifier);
  // In tab order mode this click on 301, placed at y 80, makes it the first control. It then leads
  // its group and is selected instead of 300.
  Command(kTabOrder), Click(Canvas(), {30, 85});
  EXPECT_EQ(checked(Canvas()), "-xx");
}

TEST_F(Stencil, ChangesGridSettingsAndToolbars) {
  frame.NewDocument();
  ExpectDialog(kGridDialog, [](ZWND dialog) {
    // The box appears while the dialog is open, so it is expected inside the handler. 101 is over
    // the limit of 100, and the dialog stays open for the next value.
    ExpectMessageBox();
    TypeCharacters("101"), PressAndReleaseKey(VK_RETURN);
    TypeInto(dialog, 1001, "20"), ClickControl(dialog, 1003), ClickControl(dialog, kIdOk);
  });
  Command(kGridSettings);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(GetMessageText(msg::kNumberOutOfRange, {4, 100})));
  // Moving 234,266 by -10,-5 would give 224,261; snapping to the grid makes it 210,258.
  Drag(Canvas(), {280, 300}, {270, 295});
  EXPECT_EQ(Panes(), "210,258 90 x 20");

  ExpectDialog(kToolbarsDialog, [](ZWND dialog) { ClickControl(dialog, 1056), ClickControl(dialog, kIdOk); });
  Command(kToolbars);
  for (const QToolBar* bar : frame.findChildren<QToolBar*>())
    EXPECT_EQ(bar->isHidden(), bar->windowTitle() == "Layout");
}

}  // namespace
}  // namespace template_editor
