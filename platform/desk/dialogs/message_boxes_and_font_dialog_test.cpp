/*
 * Operates the message boxes and the file, folder, color and font dialogs as a user would, and
 * checks what they return. A dialog function blocks until its dialog is closed, so a test first
 * passes the user's actions to ExpectDialog or a similar helper, and calls the function only
 * afterwards. The tests of the file dialog share folder_. Some of them create files by bare names
 * and expect them in folder_, so the current directory must be that folder. The list of files is
 * filled in the background; therefore tests that touch its rows wait for them first.
 */
#include "platform/desk/common_dialogs.h"

#include <gmock/gmock.h>

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMessageBox>
#include <QProxyStyle>
#include <QTreeView>
#include <filesystem>
#include <fstream>

#include "platform/clock.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/resources.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/desk/window_system/qt_widget_style.h"
#include "platform/dynamic_library_loading.h"

namespace desk {
namespace {

using namespace test;
using CommonDialogs = DeskTest;

TEST_F(CommonDialogs, ReturnsTheButtonOfAMessageBox) {
  // Escape answers Cancel if there is such a button, and OK if that is the only one. Enter presses
  // the default button: the first one, unless the style selects another. So Yes/No with
  // kDefaultSecond returns No, and the third button of Abort/Retry/Ignore returns Ignore.
  const struct {
    uint32_t style, key;
    int answer;
  } kCases[] = {{kBoxOk, VK_ESCAPE, kIdOk},
                {kBoxYesNo | kIconQuestion, VK_RETURN, kIdYes},
                {kBoxYesNo | kDefaultSecond, VK_RETURN, kIdNo},
                {kBoxYesNoCancel, VK_ESCAPE, kIdCancel},
                {kBoxAbortRetryIgnore | kDefaultThird, VK_RETURN, kIdIgnore}};
  for (const auto& test : kCases) {
    ExpectDialog(kMessageBox, [&](ZWND) { PressAndReleaseKey(test.key); });
    EXPECT_EQ(Dlg_MessageBox(nullptr, "Sure?", "", test.style), test.answer) << test.style;
  }
}

TEST_F(CommonDialogs, TranslatesTheTextsOfQt) {
  // The language is not an argument of the dialog functions but a setting of the toolkit. It is
  // changed again at the end because other tests here press buttons by their English names, such
  // as "Yes".
  Res_SetToolkitLanguage(0x0807);
  ExpectMessageBox("Nein");
  EXPECT_EQ(Dlg_MessageBox(nullptr, "<b>Sicher?", "", kBoxYesNo), kIdNo);
  // The string describes one sequence of three key presses. NativeText asks Qt for the translated
  // names; PortableText would yield the English ones in any language.
  EXPECT_EQ(FromQt(QKeySequence("Ctrl+Return, Up, Down").toString(QKeySequence::NativeText)),
            "Strg+Eingabe, Auf, Ab");
  Res_SetToolkitLanguage(0x0409);
}

TEST_F(CommonDialogs, HidesThePositionOfAnErrorInMessages) {
  ExpectMessageBox();
  // The group after the line breaks disappears together with them, and a single space remains
  // between the sentences. The group (1,2) near the end doesn't follow a line break and must stay.
  Dlg_MessageBox(nullptr, "It failed. No such file \n\n(215,-1/2) Try again (1,2).", "", kBoxOk);
  EXPECT_EQ(GetMessageBoxTexts().back(), "It failed. No such file Try again (1,2).");
}

TEST_F(CommonDialogs, FitsMessagesWithManyOrLongNamesOnTheScreen) {
  // Of 12 lines, the first 10 are kept, and the last line counts the other 2.
  EXPECT_EQ(Dlg_JoinLines(std::vector<std::string>(12, "a")), "a\na\na\na\na\na\na\na\na\na\n... and 2 more");
  // The first name offers no space at which a line could be wrapped, the second offers many. With
  // 8 characters for the folder, the loop ends at 252 and 253 characters.
  for (const char* piece : {"long", "long "}) {
    std::string name = "/folder/";
    while (name.size() < 250) name += piece;
    ExpectDialog(kMessageBox, [&](ZWND window) {
      const auto* box = qobject_cast<QMessageBox*>(Wnd_Widget(window));
      EXPECT_LT(box->width(), 800);
      EXPECT_LT(box->height(), 500);
      // The box may insert zero-width spaces so that long names can be wrapped. They are
      // invisible, so they are removed before the text is compared.
      EXPECT_TRUE(box->text().remove(QChar(0x200B)).contains(ToQt(name)));
      PressAndReleaseKey(VK_ESCAPE);
    });
    Dlg_MessageBox(nullptr, "Replace these?\n\n" + Dlg_JoinLines(std::vector(50, name)), "");
  }
}

// A space presses the button that has the focus, so typing into a box that has just appeared could
// answer it by accident. The test keeps typing spaces until a second has passed since the start,
// and then closes the box with Escape, which answers Cancel.
TEST_F(CommonDialogs, IgnoresTypingWhenAMessageAppears) {
  constexpr uint64_t kLong = 1000, kPause = 600;
  QLineEdit text;
  text.show();
  const uint64_t begin = platform::GetMonotonicMilliseconds();
  uint64_t last = begin, longestPause = 0;
  ExpectDialog(kMessageBox, [&](ZWND box) {
    while (Wnd_IsVisible(box) && last - begin < kLong) {
      TypeCharacters(" ");
      const uint64_t now = platform::GetMonotonicMilliseconds();
      // Measures the time since the previous round and stores the new time in one step. If last is
      // 100 and now is 130, the pause is 30, and last becomes 130.
      longestPause = std::max(longestPause, now - std::exchange(last, now));
    }
    if (Wnd_IsVisible(box)) PressAndReleaseKey(VK_ESCAPE);
  });
  const int answer = Dlg_MessageBox(nullptr, "Save?", "", kBoxYesNoCancel);
  // Any answer but Cancel means that a space has pressed a button. This is accepted only if the
  // test itself was held up for at least 600 ms between two rounds, because the box then can't
  // tell the next space from a deliberate key press.
  EXPECT_TRUE(answer == kIdCancel || longestPause >= kPause) << answer;
}

TEST_F(CommonDialogs, OpensHelpWhileTheUserTypesAFileName) {
  int helped = 0;
  FileDialog request{.folder = folder_};
  request.onHelp = [&](ZWND) { ++helped; };
  ExpectDialog(kFileDialog, [](ZWND dialog) {
    // Typing can open the list of suggested names. F1 must cause exactly one request for help even
    // then.
    TypeCharacters("law");
    PressAndReleaseKey(VK_F1);
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_FALSE(Dlg_ChooseFileToOpen(nullptr, &request));
  EXPECT_EQ(helped, 1);
}

TEST_F(CommonDialogs, DoesNotDeleteFilesWithTheDeleteKey) {
  std::ofstream(folder_ + "/law") << "text";
  FileDialog request{.folder = folder_};
  ExpectDialog(kFileDialog, [](ZWND dialog) {
    // Qt's own file dialog gives its detailed list the object name "treeView".
    auto* files = Wnd_Widget(dialog)->findChild<QTreeView*>("treeView");
    EXPECT_TRUE(WaitUntil([&] { return files->model()->rowCount(files->rootIndex()) > 0; }));
    // The key acts on the current item of the widget with the focus, so both must be set before
    // Delete is pressed.
    files->setFocus();
    files->setCurrentIndex(files->model()->index(0, 0, files->rootIndex()));
    PressAndReleaseKey(VK_DELETE);
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_FALSE(Dlg_ChooseFileToOpen(nullptr, &request));
}

TEST_F(CommonDialogs, AddsTheExtensionBeforeAskingToOverwrite) {
  // This file has the name that results from "law" and the second file type. So the question about
  // overwriting can only appear if the extension is added first.
  std::ofstream(folder_ + "/law.sdw") << "old";
  int typeChanges = 0;
  FileDialog request{.filters = {{"Infobases (*.tav)", "*.tav"}, {"Shadow files", "*.SDW;*.x"}},
                     .folder = folder_,
                     .defaultExtension = "tav",
                     .module = platform::LoadModule("sampleenu4"),
                     .extraDialog = 4,
                     .procedure = [&](ZWND, uint32_t message, uintptr_t wparam, intptr_t) {
                       // The comparison adds 1 for a command from the list of file types and 0 for
                       // any other message. This shows that the procedure of the additional dialog
                       // is told about the selection.
                       typeChanges += message == WM_COMMAND && CommandId(wparam) == kIdFileType;
                       return 0;
                     }};
  ExpectDialog(kFileDialog, [](ZWND dialog) {
    TypeCharacters("law");
    // The second type has the patterns *.SDW and *.x. The extension comes from the first pattern,
    // in lower case, and takes precedence over the default extension: "law" becomes "law.sdw".
    List_Select(dialog, kIdFileType, 1);
    // The click on OK opens the question, so the answer must be arranged before the click.
    ExpectMessageBox("Yes");
    ClickControl(dialog, kIdOk);
  });
  ASSERT_TRUE(Dlg_ChooseFileToSave(nullptr, &request));
  EXPECT_EQ(request.path, folder_ + "/law.sdw");
  EXPECT_EQ(request.filter, 1);
  EXPECT_EQ(typeChanges, 1);
}

TEST_F(CommonDialogs, GivesAdditionalSpaceToTheListOfFiles) {
  ZWND added = nullptr;
  FileDialog request{.folder = folder_,
                     .module = platform::LoadModule("sampleenu4"),
                     .extraDialog = 4,
                     .procedure = [&](ZWND window, uint32_t, uintptr_t, intptr_t) {
                       // The window of the additional dialog is created by the file dialog, so its
                       // procedure is the place where the test can get hold of it.
                       added = window;
                       return 0;
                     }};
  ExpectDialog(kFileDialog, [&](ZWND dialog) {
    // If the additional dialog were higher than its size hint, it would have received space that
    // belongs to the list of files.
    EXPECT_EQ(Wnd_GetRect(added).Height(), Wnd_Widget(added)->sizeHint().height());
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_FALSE(Dlg_ChooseFileToOpen(nullptr, &request));
}

TEST_F(CommonDialogs, ListsFilesWithoutReadingThem) {
  // Names and contents contradict each other: the file without an extension starts like a PDF
  // document, and the one named .pdf contains plain text. So the displayed type reveals whether it
  // was derived from the name or from the content.
  std::ofstream(folder_ + "/law") << "%PDF-1.4";
  std::ofstream(folder_ + "/order.pdf") << "text";
  FileDialog request{.folder = folder_};
  ExpectDialog(kFileDialog, [](ZWND dialog) {
    auto* files = Wnd_Widget(dialog)->findChild<QTreeView*>("treeView");
    const auto kind = [&](int row) {
      // Column 2 contains the type. As long as the row doesn't exist, the index is invalid and the
      // text is empty, so this can be called before the list is filled.
      return files->model()->index(row, 2, files->rootIndex()).data().toString();
    };
    EXPECT_TRUE(WaitUntil([&] { return kind(1).contains("PDF"); }));
    // Row 0 is "law", as the list is sorted by name. It is checked after the wait, when the rows
    // are present.
    EXPECT_FALSE(kind(0).contains("PDF"));
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_FALSE(Dlg_ChooseFileToOpen(nullptr, &request));
}

TEST_F(CommonDialogs, ChangesOnlyTheExtensionWhenATypeIsSelected) {
  // An extension that fits the selected type is kept, even if its case differs. That of the other
  // type is replaced. Anything else after a period belongs to the name: "28.12.2026" gets .rtf
  // appended, and the period at the end of "1.1." is not doubled.
  const std::pair<const char*, const char*> kCases[] = {
      {"law.rtf", "law.rtf"},           {"law.Rtf", "law.Rtf"}, {"law.txt", "law.rtf"},
      {"28.12.2026", "28.12.2026.rtf"}, {"1.1.", "1.1.rtf"},    {"No. 5", "No. 5.rtf"}};
  for (const auto& [typed, saved] : kCases) {
    FileDialog request{
        .filters = {{"Text", "*.TXT"}, {"Rich Text", "*.RTF"}}, .folder = folder_, .defaultExtension = "txt"};
    ExpectDialog(kFileDialog, [&](ZWND dialog) {
      TypeCharacters(typed);
      auto* types = static_cast<QComboBox*>(Wnd_Widget(Dlg_GetControl(dialog, kIdFileType)));
      types->setCurrentIndex(1);
      // Qt sends this signal only if the user chooses an item, not if code changes the index. So
      // the test must send it to simulate a choice.
      Q_EMIT types->activated(1);
      ClickControl(dialog, kIdOk);
    });
    ASSERT_TRUE(Dlg_ChooseFileToSave(nullptr, &request));
    EXPECT_EQ(request.path, folder_ + '/' + saved);
  }
}

TEST_F(CommonDialogs, OpensAFileByItsNameWithoutExtension) {
  // The name contains periods, so ".2027" could be mistaken for an extension. The dialog must
  // still find the file by adding .tav. The second file has no extension and must be opened as it
  // is, although there is a default extension.
  std::ofstream("Act 1.1.2027.tav") << "text";
  std::ofstream("plain") << "text";
  for (const auto& [typed, opened] : {std::pair("Act 1.1.2027", "Act 1.1.2027.tav"), {"plain", "plain"}}) {
    FileDialog request{.filters = {{"Infobases", "*.tav"}}, .folder = folder_, .defaultExtension = "tav"};
    ExpectDialog(kFileDialog, [&](ZWND dialog) {
      TypeCharacters(typed);
      // Close the list of suggested names, which would receive the click.
      if (QWidget* names = QApplication::activePopupWidget()) names->hide();
      ClickControl(dialog, kIdOk);
    });
    ASSERT_TRUE(Dlg_ChooseFileToOpen(nullptr, &request));
    EXPECT_EQ(request.path, folder_ + '/' + opened);
  }
}

TEST_F(CommonDialogs, ReturnsChosenFilesAndFolders) {
  // The name contains a letter outside ASCII, to check that the path is returned with the same
  // bytes.
  std::ofstream(folder_ + "/Bücher") << "text";
  FileDialog request{.filters = {{"All files", "*.*"}}};
  // An empty name stands for a user who cancels, so the function returns false.
  ExpectFileDialog("");
  EXPECT_FALSE(Dlg_ChooseFileToOpen(nullptr, &request));
  ExpectFileDialog(folder_ + "/Bücher");
  EXPECT_TRUE(Dlg_ChooseFileToOpen(nullptr, &request));
  EXPECT_EQ(request.path, folder_ + "/Bücher");

  std::filesystem::create_directory(folder_ + "/shelf");
  std::string folder;
  ExpectFileDialog(folder_ + "/shelf");
  EXPECT_TRUE(Dlg_ChooseFolder(nullptr, "Where?", &folder));
  EXPECT_EQ(folder, folder_ + "/shelf");

  std::ofstream(folder_ + "/shelf/law") << "text";
  // A name without a path is searched for in the folder in which the last file was chosen.
  for (const std::string& name : {folder + "/law", std::string("law")}) {
    // The request names no folder. The first round chooses the file by its full path, which
    // determines where the second round finds the bare name, so the order of the two names
    // matters.
    FileDialog next;
    ExpectFileDialog(name);
    EXPECT_TRUE(Dlg_ChooseFileToOpen(nullptr, &next));
    EXPECT_EQ(next.path, folder + "/law");
  }
}

TEST_F(CommonDialogs, PrefersATypedPathToSelectedFolders) {
  std::filesystem::create_directory("annexes");
  std::ofstream("annexes/law") << "text";
  FileDialog request{.folder = folder_};
  ExpectDialog(kFileDialog, [&](ZWND dialog) {
    auto* files = Wnd_Widget(dialog)->findChild<QTreeView*>("treeView");
    EXPECT_TRUE(WaitUntil([&] { return files->model()->rowCount(files->rootIndex()) == 1; }));
    TypeCharacters(folder_ + "/annexes/law");
    if (QWidget* names = QApplication::activePopupWidget()) names->hide();
    // The folder is selected after the path was typed, and without a click, so that the dialog has
    // both a typed path and a selected folder when OK is pressed.
    files->selectionModel()->select(files->model()->index(0, 0, files->rootIndex()),
                                    QItemSelectionModel::Select | QItemSelectionModel::Rows);
    ClickControl(dialog, kIdOk);
    // If the dialog enters the selected folder instead of accepting the path, it stays open.
    // Cancel then ends the blocking call, so that the test fails rather than hangs.
    if (Wnd_IsVisible(dialog)) ClickControl(dialog, kIdCancel);
  });
  EXPECT_TRUE(Dlg_ChooseFileToOpen(nullptr, &request));
  EXPECT_EQ(request.path, folder_ + "/annexes/law");
}

TEST_F(CommonDialogs, SelectsAllFilesButNoFolders) {
  std::filesystem::create_directory("annexes");
  for (const char* name : {"law", "order"}) std::ofstream(name) << "text";
  FileDialog request{.folder = folder_, .allowMultiple = true, .okText = "Add"};
  ExpectDialog(kFileDialog, [](ZWND dialog) {
    auto* files = Wnd_Widget(dialog)->findChild<QTreeView*>("treeView");
    EXPECT_TRUE(WaitUntil([&] { return files->model()->rowCount(files->rootIndex()) == 3; }));
    files->setFocus();
    // Selects all three rows, including the folder. The result must still contain just the two
    // files.
    PressAndReleaseKey('A', kCtrlModifier);
    EXPECT_EQ(Dlg_Text(dialog, kIdOk), "Add");
    ClickControl(dialog, kIdOk);
  });
  EXPECT_TRUE(Dlg_ChooseFileToOpen(nullptr, &request));
  EXPECT_EQ(request.paths, (std::vector{folder_ + "/law", folder_ + "/order"}));
}

TEST_F(CommonDialogs, SelectsSeveralFilesIfTheDesktopOpensFilesWithOneClick) {
  // Simulates a desktop on which one click opens an item. If the dialog followed this hint, the
  // first click would already accept a file, and a second one could not be added.
  struct OneClickOpens : QProxyStyle {
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* more) const override {
      return hint == SH_ItemView_ActivateItemOnSingleClick ||
             QProxyStyle::styleHint(hint, option, widget, more);
    }
  };
  UseThemedStyle();
  // The cast requires that the application style is a QProxyStyle at this point, so UseThemedStyle
  // must come first. The proxy takes ownership of the new base style.
  static_cast<QProxyStyle*>(QApplication::style())->setBaseStyle(new OneClickOpens);
  for (const char* name : {"law", "order"}) std::ofstream(name) << "text";
  FileDialog request{.folder = folder_, .allowMultiple = true};
  ExpectDialog(kFileDialog, [](ZWND dialog) {
    auto* files = Wnd_Widget(dialog)->findChild<QTreeView*>("treeView");
    EXPECT_TRUE(WaitUntil([&] { return files->model()->rowCount(files->rootIndex()) == 2; }));
    for (const int row : {0, 1}) {
      const QRect name = files->visualRect(files->model()->index(row, 0, files->rootIndex()));
      // The first click selects one file. The second needs Ctrl, as it would otherwise replace the
      // selection instead of extending it.
      Click(Wnd_FromWidget(files->viewport()), FromQt(name.center()), row == 0 ? 0 : kCtrlModifier);
    }
    ClickControl(dialog, kIdOk);
  });
  EXPECT_TRUE(Dlg_ChooseFileToOpen(nullptr, &request));
  EXPECT_EQ(request.paths, (std::vector{folder_ + "/law", folder_ + "/order"}));
  // Qt deletes the previous application style here, so that the hint doesn't affect later tests.
  QApplication::setStyle("Fusion");
}

TEST_F(CommonDialogs, DoesNotMoveFilesThatAreDraggedOverAFolder) {
  std::filesystem::create_directory("annexes");
  std::ofstream("law") << "text";
  FileDialog request{.folder = folder_};
  ExpectDialog(kFileDialog, [](ZWND dialog) {
    auto* files = Wnd_Widget(dialog)->findChild<QTreeView*>("treeView");
    EXPECT_TRUE(WaitUntil([&] { return files->model()->rowCount(files->rootIndex()) == 2; }));
    const auto middle = [&](int row) {
      return FromQt(files->visualRect(files->model()->index(row, 0, files->rootIndex())).center());
    };
    // The folder is in row 0 and the file in row 1, so this drags the file onto the folder.
    Drag(Wnd_FromWidget(files->viewport()), middle(1), middle(0));
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_FALSE(Dlg_ChooseFileToOpen(nullptr, &request));
  EXPECT_TRUE(std::filesystem::exists("law"));
}

TEST_F(CommonDialogs, AllowsEditingTheNamesOfSelectedFiles) {
  std::filesystem::create_directory("annexes");
  for (const char* name : {"law", "order"}) std::ofstream(name) << "text";
  FileDialog request{.folder = folder_, .allowMultiple = true};
  ExpectDialog(kFileDialog, [](ZWND dialog) {
    auto* files = Wnd_Widget(dialog)->findChild<QTreeView*>("treeView");
    EXPECT_TRUE(WaitUntil([&] { return files->model()->rowCount(files->rootIndex()) == 3; }));
    files->setFocus();
    PressAndReleaseKey('A', kCtrlModifier);
    auto* name = Wnd_Widget(dialog)->findChild<QLineEdit*>("fileNameEdit");
    name->setFocus();
    // Puts the caret at the end without selecting the text. Otherwise, the first Backspace would
    // delete everything.
    name->end(false);
    // The field omits the folder and puts each file name in quotation marks, which makes 13
    // characters. The loop deletes 8 of them, and the 5 characters of "law" with its quotation
    // marks remain. The result must follow this text.
    EXPECT_EQ(name->text(), "\"law\" \"order\"");
    while (name->text().size() > 5) PressAndReleaseKey(VK_BACK);
    ClickControl(dialog, kIdOk);
  });
  EXPECT_TRUE(Dlg_ChooseFileToOpen(nullptr, &request));
  EXPECT_EQ(request.paths, std::vector{folder_ + "/law"});
}

TEST_F(CommonDialogs, KeepsFontAndColorIfTheUserChangesNothing) {
  ZCOLOR color = Rgb(1, 2, 3);
  ExpectDialog(kColorDialog, [](ZWND) { PressAndReleaseKey(VK_RETURN); });
  EXPECT_TRUE(Dlg_ChooseColor(nullptr, &color));
  EXPECT_EQ(color, Rgb(1, 2, 3));

  // The same structure supplies the initial values and receives the result. Italic is not set here
  // and must still be false afterwards.
  FontChoice font{.face = "Liberation Serif", .points = 14, .bold = true, .underline = true};
  ExpectDialog(kFontDialog, [](ZWND) { PressAndReleaseKey(VK_RETURN); });
  EXPECT_TRUE(Dlg_ChooseFont(nullptr, &font));
  EXPECT_EQ(std::tie(font.face, font.points, font.bold, font.italic, font.underline),
            std::tuple("Liberation Serif", 14, true, false, true));
}

}  // namespace
}  // namespace desk
