// Tests all commands that act on the text in situations in which they may not be allowed: if the user lacks
// certain rights, in a read-only infobase, in a popup, and in records that another user has locked.
#include <linux/capability.h>
#include <sys/stat.h>
#include <sys/syscall.h>

#include "platform/desk/clipboard.h"
#include "platform/test_process.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/editing/tests/command_fixture.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/view/editing_command_table.h"

namespace reader::test {
namespace {

// While an object of this class exists, file permissions also apply to the root user.
class PermissionEnforcer {
 public:
  // Takes CAP_DAC_OVERRIDE, with which root bypasses file permissions, out of the effective set.
  // It remains in the permitted set, and this is what allows the destructor to restore it.
  PermissionEnforcer() {
    syscall(SYS_capget, &header_, original_);
    __user_cap_data_struct less[] = {original_[0], original_[1]};
    less[0].effective &= ~CAP_TO_MASK(CAP_DAC_OVERRIDE);
    syscall(SYS_capset, &header_, less);
  }
  ~PermissionEnforcer() { syscall(SYS_capset, &header_, original_); }

 private:
  // The 0 stands for the calling thread. Version 3 of the interface splits the capabilities into
  // two 32-bit halves, so the arrays need two elements.
  __user_cap_header_struct header_{_LINUX_CAPABILITY_VERSION_3, 0};
  __user_cap_data_struct original_[2]{};
};

class Rights : public CommandTest {
 protected:
  // Describes one command for all tests below, which loop over the rows. A new command needs a row
  // here or an entry in kOtherCommands, or else CommandsAreDisabledWithoutTheirRights fails.
  struct Row {
    const char* command;
    // What the command needs:
    //
    //   W  the right to change text     w  an infobase that isn't read-only
    //   H  the right for highlighters   F  the focus in the document
    //   N  the right for notes          P  no open popup
    //   C  the right to copy text
    std::string_view needs;
    uint32_t record = kMarked, from = 0, to = 3;  // a selection for which the command is enabled
    // Whether the command changes the record, either immediately or after OK in its dialog.
    bool changes = false;
    // The ID of the dialog to be confirmed, or 0 if Accept needn't expect one. The text in typed
    // is entered before OK: "Highlighter" opens dialog 135, gets "Green" and is then accepted.
    int32_t dialog = 0;
    const char* typed = "";
  };

  // clang-format off
  const std::vector<Row> rows_ = {
      {"Ruler", ""}, {"Codes", ""}, {"View Hidden", ""}, {"All Records", "P"}, {"Tag", "FP"}, {"Copy", "FC"},
      {"Text Properties", "F"}, {"Bookmark", "FP"}, {"Note", "FP"}, {"Highlighter Control", "H"},
      {"Style Control", "Ww"}, {"Font Control", "Ww"}, {"Font Size Control", "Ww"},
      {"Cut", "WwFC", kMarked, 0, 3, true}, {"Paste", "WwF", kPlain, 0, 3, true},
      {"Paste Special", "WwF", kPlain, 0, 3, true, 190}, {"Object", "WwF"}, {"Replace", "WwF"}, {"Spelling", "WwF"},
      {"Record Break", "WwFP", kPlain, 3, 3, true}, {"Page Break", "WwFP", kPlain, 3, 3, true},
      {"Paragraph Break", "WwF", kPlain, 3, 3, true}, {"Line Break", "WwF", kPlain, 3, 3, true},
      {"Bold", "WwF", kPlain, 0, 3, true}, {"Italic", "WwF", kPlain, 0, 3, true},
      {"Underline", "WwF", kPlain, 0, 3, true}, {"Strikeout", "WwF", kPlain, 0, 3, true}, {"Align Left", "WwF"},
      {"Align Center", "WwF", kPlain, 0, 3, true}, {"Align Right", "WwF", kPlain, 0, 3, true},
      {"Align Full", "WwF", kPlain, 0, 3, true}, {"Set Heading", "WwFP", kHeading, 0, 3, true},
      {"Font", "WwF"}, {"Paragraph", "WwF"}, {"Tabs", "WwF"}, {"Border", "WwF"}, {"Style", "WwF"},
      {"Object Properties", "WwF", kPicture, 0, 1},
      {"Remove Note", "NwFP", kMarked, 0, 0, true}, {"Highlighter", "HwF", kPlain, 0, 3, true, 135, "Green"},
      {"Remove Highlighter", "HwF", kMarked, 0, 3, true},
      {"Field", "WwF", kPlain, 0, 3, true, 132, "Author"}, {"Remove Field", "WwF", kMarked, 0, 3, true, 134, "Author"},
      {"Group", "WwFP", kPlain, 0, 3, true, 138, "Kept"}, {"Remove Group", "WwFP", kMarked, 0, 3, true, 140},
      {"Jump Destination", "WwFP", kPlain, 3, 3, true, 10004}, {"Jump Link", "WwF", kPlain, 0, 3, true, 10004, "Here"},
      {"Popup Link", "WwF"}, {"Named Popup Link", "WwF"}, {"End Note Link", "WwF"}, {"Query Link", "WwF"},
      {"Data Link", "WwF"}, {"Object Link", "WwF", kPlain, 0, 3, true, 10014, "Pear"},
      {"Program Link", "WwF", kPlain, 0, 3, true, 10016, "sh"}, {"Command Link", "WwF"},
      {"Web Link", "WwF", kPlain, 0, 3, true, 10024, "www"}, {"Remove Link", "WwF", kMarked, 1, 1, true},
      {"Insert Table", "WwF", kPlain, 3, 3, true, 113},
      {"Insert Row", "WwF", kTable, 0, 0, true}, {"Insert Column", "WwF", kTable, 0, 0, true},
      {"Delete Row", "WwF", kTable, 0, 0, true}, {"Delete Column", "WwF", kTable, 0, 0, true},
      {"Merge Cells", "WwF", kTable, 0, 3, true}, {"Split Cells", "WwF", kTable, 0, 0},
      {"Table Format", "WwF", kTable, 0, 0}, {"Cell Format", "WwF", kTable, 0, 0},
      {"Table Border", "WwF", kTable, 0, 0}, {"Cell Border", "WwF", kTable, 0, 0},
  };
  // These commands need more than rights, for example a link or something to undo. Other tests cover them.
  static constexpr std::string_view kOtherCommands[] = {
      "Records with Hits", "Tag Records", "Partitions with Hits", "Reconciled Records", "Checked Branches",
      "Object Verbs", "Links", "Undo", "Clear All Tags", "Next Link", "Previous Link", "Set Popup Caption"};
  // clang-format on

  Rights() {
    MakeSampleBook();
    // The paste commands need something on the clipboard to be enabled.
    ClipOffer offer;
    offer.Add(CF_TEXT, "pasted");
    offer.Commit();
  }

  // Expects a command to be disabled exactly if its needs contain a letter of missing. For "W",
  // "Cut" with "WwFC" must be disabled, while "Highlighter" with "HwF" stays enabled, because
  // upper and lower case differ. An empty string matches nothing, so all rows must then be
  // enabled. The function prepare makes the selection of a row before it is checked.
  void ExpectDisabledWithout(std::string_view missing,
                             const std::function<void(const Row&)>& prepare = SelectText) {
    for (const Row& row : rows_) {
      prepare(row);
      EXPECT_EQ(IsEnabled(row.command), row.needs.find_first_of(missing) == row.needs.npos)
          << row.command << " without " << missing;
    }
    EXPECT_FALSE(IsEnabled("Links"));
  }
  static void SelectText(const Row& row) { Select(row.record, row.from, row.to); }

  // Runs a command the way a user would, including its dialog. The handler has to be registered
  // first, as the dialog opens while the command runs.
  static void Accept(const Row& row) {
    SelectText(row);
    if (row.dialog) {
      ExpectDialog(row.dialog, [&](ZWND dialog) {
        TypeCharacters(row.typed);
        ClickControl(dialog, kIdOk);
      });
    }
    RunCommand(row.command);
  }
};

TEST_F(Rights, CommandsAreDisabledWithoutTheirRights) {
  Start("book.tav");
  for (const uikit::CommandRow& command : Doc_GetCommands()) {
    const std::string_view name = command.name;
    EXPECT_TRUE(std::ranges::count(kOtherCommands, name) ||
                std::ranges::any_of(rows_, [&](const Row& row) { return row.command == name; }))
        << name << " lacks its row above, which says what right it needs";
  }
  // A command must carry the flag for changes if its row says so or if it needs a writable
  // infobase. "Style Control" needs the flag because of its "w", whereas "Note" must not have it.
  for (const Row& row : rows_) {
    const uint32_t flags = uikit::CmdMgr_GetCommandInfo(uikit::CmdMgr_GetCommandID(row.command))->dwFlags;
    EXPECT_EQ((flags & CMDFLAG_CHANGES) != 0, row.changes || row.needs.find('w') != row.needs.npos)
        << row.command;
  }
  // With all rights, everything must be enabled. Without this check, a row that is always disabled
  // could pass unnoticed below.
  ExpectDisabledWithout("");
  const uint32_t all = GetViewData().security;
  for (const auto& [letter, right] : {std::pair{"W", TAV_RIGHT_WRITE},
                                      {"H", TAV_RIGHT_HIGHLIGHTERS},
                                      {"N", TAV_RIGHT_NOTES},
                                      {"C", TAV_RIGHT_COPY}}) {
    // Starts from the full set in each round, so exactly one right is missing at a time.
    GetViewData().security = all & ~right;
    ExpectDisabledWithout(letter);
  }
  GetViewData().security = all & ~(TAV_RIGHT_PRINT | TAV_RIGHT_NOTES);
  // "Note" has no "N" in its row because it stays enabled on kMarked even without the right. On
  // kPlain the right is required.
  SetCaret(kPlain, 0);
  EXPECT_FALSE(IsEnabled("Print") || IsEnabled("Note"));
  // The rights must be back before the focus is tested, or commands would be disabled for the
  // wrong reason.
  GetViewData().security = all;
  TavView_ActivateCtl(View(), GetViewData().contents);
  ExpectDisabledWithout("F");
}

// A command whose ID lay inside the range of another one would be mistaken for the first command
// of that range. Outside of ranges, the function returns the ID itself.
TEST_F(Rights, CommandIdsAreOutsideReservedRanges) {
  Start("book.tav");
  for (const std::string& category : uikit::CmdMgr_EnumCategories()) {
    for (const tagZRCMDINFOA* command : uikit::CmdMgr_EnumCommands(category))
      EXPECT_EQ(shell::Frame_GetFirstCommandOfRange(command->uCommandID), command->uCommandID)
          << command->lpszName;
  }
}

TEST_F(Rights, ReadOnlyInfobaseCannotBeChanged) {
  // The file must be read-only before it is opened, and the enforcer must exist by then, because
  // root could otherwise still write to it.
  chmod("book.tav", 0444);
  const PermissionEnforcer enforcer;
  Start("book.tav");
  ExpectDisabledWithout("w");
  constexpr int32_t kPen = 1;
  // The highlighter control as a whole stays enabled, as its row has no "w", but the pen in it
  // would change the text.
  EXPECT_FALSE(Dlg_IsEnabled(Wnd_FindById(Frame_GetWindow(), msg::kCmdHighlighterControl), kPen));
  SetCaret(kPlain, 0);
  ExpectDialog(125, [](ZWND dialog) {
    // No bookmark has this name and none can be added, so the button offers just "Go To" and has
    // nowhere to go.
    TypeCharacters("new");
    EXPECT_EQ(Dlg_Text(dialog, kIdOk), "Go To");
    EXPECT_FALSE(Dlg_IsEnabled(dialog, kIdOk));
    PressAndReleaseKey(VK_ESCAPE);
  });
  RunCommand("Bookmark");

  // Command links and extensions can send a command even if it is disabled. So the commands must also check
  // themselves whether the infobase can be changed.
  const Texts before = GetStoredRecords();
  // Some commands may still open a dialog when they are sent directly, which would normally fail
  // the test.
  AllowUnexpectedDialogs(true);
  for (const Row& row : rows_) {
    SelectText(row);
    // Sends the command straight to the frame, past the check whether it is enabled.
    Wnd_Send(Frame_GetWindow(), WM_COMMAND, uikit::CmdMgr_GetCommandID(row.command));
    // Reaches whatever the command has opened, or else the selected text, which must not accept it
    // either.
    TypeCharacters("x");
    // An open popup would receive the commands of the following rows.
    EXPECT_TRUE(Popup_CloseAll());
    EXPECT_EQ(GetStoredRecords(), before) << row.command;
  }
}

// Reconciling would fail, so the user must not be asked about it.
TEST_F(Rights, ReadOnlyShadowOpensWithoutReconciling) {
  Start("book.tav");
  const tagTAVCREATEOPTIONSA options{.size = sizeof options, .flags = TAVCREATE_SHADOW, .master = Infobase()};
  ASSERT_TRUE(TavView_Create("notes.sdw", options, false, false)) << uikit::Brevio_GetError();
  RunCommand("Close");
  // Changes the master after the shadow was created, so the shadow is out of date when it is
  // opened again.
  SetCaret(kPlain, 0);
  TypeCharacters("new ");
  RunCommand("Save");
  RunCommand("Close");
  chmod("notes.sdw", 0444);
  const PermissionEnforcer enforcer;
  // No dialog is announced here, so a question about reconciling would fail the test. The title
  // tells the user about the state instead.
  ASSERT_TRUE(TavView_Open("notes.sdw")) << uikit::Brevio_GetError();
  EXPECT_THAT(Wnd_GetText(View()), HasSubstr("not reconciled"));
}

TEST_F(Rights, CommandsInPopupChangeOnlyItsText) {
  Start("book.tav");
  // The popup holds in a single record what the sample book spreads over several: a table, a
  // picture, marked text and plain text. That way nearly the same rows can be used for both.
  const Link popup(
      {.type = LinkType::kPopup, .width = 6000, .height = 6000},
      "{table cols=1440,1440}a{c}b{r}c{c}d{/table}{picture 1 600 600}"
      "{field 1}{highlighter 1}{link Web nowhere}marked{/link}{/highlighter 1}{/field 1} plain text");
  const tagTAVLINKA link = popup.ToTavLink();
  Select(kPlain, 4, 10);
  RequireSuccess(Document_SetLink(Text(), &link, nullptr));
  RunCommand("Save");
  const Texts before = GetStoredRecords();
  Select(kPlain, 0, 3);
  // From here on, the paste commands insert this text instead of the one from the constructor.
  RunCommand("Copy");
  const auto open = [&] {
    SetCaret(kPlain, 6);
    return FollowLink(popup);
  };
  // Translates the selection of a row to the single record of the popup. The table takes the
  // positions 0 to 7, the picture 8, "marked" 9 to 14, and "plain" starts at 16 after a space. For
  // "Cut", 0 to 3 in kMarked becomes 9 to 12, which is "mar".
  const auto selectInPopup = [](const Row& row) {
    const uint32_t start = row.record == kTable     ? 0
                           : row.record == kPicture ? 8
                           : row.record == kMarked  ? 9
                                                    : 16;
    Document_SetSelection(GetPopupDocument(), 0, start + row.to, 0, start + row.from);
  };
  ASSERT_TRUE(open());
  // While a popup is open, exactly the rows with a "P" must be disabled.
  ExpectDisabledWithout("P", selectInPopup);
  Popup_CloseAllWithoutSaving(View());
  ProcessPendingEvents();

  for (Row row : rows_) {
    // Leaves out commands that change nothing, those that a popup disables, and "Remove Field",
    // whose dialog is 134.
    if (!row.changes || row.needs.find('P') != row.needs.npos || row.dialog == 134) continue;
    ASSERT_TRUE(open());
    selectInPopup(row);
    Accept(row);
    // The change must arrive in the record of the popup. It is then discarded, so the stored
    // records have to be the same at the end.
    EXPECT_EQ(Document_IsRecordDirty(GetPopupDocument()), 1) << row.command;
    Popup_CloseAllWithoutSaving(View());
    ProcessPendingEvents();
  }
  EXPECT_EQ(GetStoredRecords(), before);
}

TEST_F(Rights, LockedRecordsCannotBeChanged) {
  // Another process plays the other user, since the locks must belong to someone else. The
  // infobase is created with new and stays open after the step, so the locks last until the
  // process is killed.
  platform::TestProcess other({[] {
    auto* book = new document::SampleInfobase("book.tav", document::SampleInfobase::Existing{});
    // Locks kLast + 1 records starting at 0, which includes the last one.
    return Tav_LockPageRecords(book->page, 0, kLast + 1);
  }});
  Start("book.tav");
  ASSERT_EQ(other.RunStep(0), TAV_OK);
  const Texts before = GetStoredRecords();
  for (const Row& row : rows_) {
    if (!row.changes) continue;
    SCOPED_TRACE(row.command);
    // Counting the messages shows that a refused command reports the lock once, not several times.
    const size_t messageCount = GetMessageBoxTexts().size();
    ExpectMessageBox();
    Accept(row);
    ASSERT_EQ(GetMessageBoxTexts().size(), messageCount + 1);
    EXPECT_THAT(GetMessageBoxTexts().back(), HasSubstr("user"));
    EXPECT_EQ(GetStoredRecords(), before);
  }

  Select(kMarked, 0, 3);
  RunIdleProcessing();
  ExpectMessageBox();
  ClickControl(Wnd_FindById(Frame_GetWindow(), msg::kCmdHighlighterControl), 1);  // the left part of the pen
  // A refused highlighter must leave the selection in place, so the user can try again.
  EXPECT_TRUE(Document_IsSelection(Text()));

  RunCommand("Tag");
  ExpectMessageBox();
  Accept({.command = "Remove Group", .dialog = 140});  // from the tagged records
  EXPECT_EQ(GetStoredRecords(), before);
  // With tags left, commands such as "Remove Group" would act on the tagged records in the loop
  // below instead of the selection.
  RunCommand("Clear All Tags");

  // Ending the process releases its locks. The same rows must now succeed, which proves that the
  // lock was what stopped them before.
  other.Kill();
  for (const Row& row : rows_) {
    if (!row.changes) continue;
    Accept(row);
    EXPECT_NE(GetStoredRecords(), before) << row.command;
    // Opens the infobase anew after each row, so that the next one doesn't depend on the view that
    // this one leaves behind.
    TavView_Close(View(), false);
    ASSERT_TRUE(TavView_Open("book.tav"));
    ProcessPendingEvents();
  }
}

}  // namespace
}  // namespace reader::test
