// Tests the common features of all dialogs that the commands open.
#include "reader/editing/tests/command_fixture.h"

namespace reader::test {
namespace {

using Dialogs = CommandTest;

TEST_F(Dialogs, ChangeNothingWithoutInput) {
  // Each entry selects something that its command can act on, for example a cell range for "Cell
  // Border" and the single character of the picture for "Object Properties".
  const struct {
    const char* command;
    int32_t dialog;
    uint32_t record, from, to;
  } cases[] = {
      {"Font", kSheetDialog, kPlain, 0, 16},       {"Border", kSheetDialog, kParagraphs, 0, 15},
      {"Tabs", kSheetDialog, kTable, 0, 5},        {"Table Format", kSheetDialog, kTable, 0, 0},
      {"Cell Border", kSheetDialog, kTable, 0, 5}, {"Object Properties", kSheetDialog, kPicture, 0, 1},
      {"Properties", kSheetDialog, kPlain, 0, 0},  {"Text Properties", 151, kMarked, 1, 1},
      {"Page Setup", 129, kPlain, 0, 0},           {"Web Link", 10024, kMarked, 1, 3},
  };
  StartOnSample();
  for (const auto& test : cases) {
    Select(test.record, test.from, test.to);
    ExpectDialog(test.dialog, [&](ZWND dialog) {
      constexpr int kMaxPages = 4;
      // Ctrl+Tab visits the pages of a property sheet, because a page that was shown could write
      // back values that the user never entered. Other dialogs skip this loop.
      for (int page = 0; test.dialog == kSheetDialog && page < kMaxPages; ++page)
        PressAndReleaseKey(VK_TAB, kCtrlModifier);
      // A dialog without an OK button can only be closed with Cancel.
      ClickControl(dialog, Dlg_GetControl(dialog, kIdOk) ? kIdOk : kIdCancel);
    });
    RunCommand(test.command);
    // The cases share one infobase, so the test stops at the first change; otherwise each later
    // case would fail too.
    ASSERT_FALSE(IsEnabled("Save") || IsEnabled("Undo")) << test.command;
  }
}

TEST_F(Dialogs, WorkInNotes) {
  constexpr int kSize = 177, kReplaceDialog = 127, kFind = 100, kReplacement = 101, kReplaceAll = 160;
  StartOnSample();
  SetCaret(kMarked, 0);
  RunCommand("Note");
  // Selects the note's whole text, "old", for the new font size.
  PressAndReleaseKey(VK_END, kShiftModifier);
  ExpectDialog(kSheetDialog, [](ZWND sheet) {
    TypeInto(sheet, kSize, "30");
    ClickControl(sheet, kIdOk);
  });
  RunCommand("Font");
  // Moves the caret before the word, where the search starts.
  PressAndReleaseKey(VK_HOME);
  ExpectDialog(kReplaceDialog, [](ZWND dialog) {
    TypeInto(dialog, kFind, "old");
    TypeInto(dialog, kReplacement, "new");
    ClickControl(dialog, kIdOk);
    // Replace All reports its result in a message box, so this has to be expected before the
    // click.
    ExpectMessageBox();
    ClickControl(dialog, kReplaceAll);
    ClickControl(dialog, kIdCancel);
  });
  RunCommand("Replace");
  SavePopup();

  RunCommand("Note");
  tagTAVCHARA format{.size = sizeof format};
  Document_GetCharFormat(GetPopupDocument(), &format);
  // A size of 30 points is 30 * 20 = 600 twips. The replacement has to take over the format of the
  // text it replaces.
  EXPECT_EQ(std::pair(GetShownText(GetPopupDocument()), format.fontSize), std::pair(std::string("new"), 600));
}

}  // namespace
}  // namespace reader::test
