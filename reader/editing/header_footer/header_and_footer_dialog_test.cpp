/*
 * Tests the dialog from end to end: a test puts text into an infobase, works the dialog with
 * keystrokes and clicks, and reads back what the infobase then contains. `Store` and `StoredText`
 * go around the dialog and access the objects through `infobase_`, so a test can also play another
 * user while the dialog is open. Whatever is expected to pop up must be announced before the
 * action that causes it.
 */
#include "reader/editing/header_footer/header_and_footer_dialog.h"

#include "common/test_message_matching.h"
#include "controls/document/testing/record_description.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/editing/format_dialogs/tests/sheet_fixture.h"
#include "reader/editing/header_footer/header_and_footer_dialog.enu.h"
#include "reader/shell/main_window_api.h"

namespace reader {

uint32_t Frame_GetCommandForKey(Keystroke stroke) {
  // StoresOnlyChangedText presses these two keys to cut and paste. Any other keystroke gives 0,
  // which stands for no command.
  if (stroke == Keystroke{'X', kCtrlModifier}) return msg::kCmdCut;
  return stroke == Keystroke{'V', kCtrlModifier} ? msg::kCmdPaste : 0;
}

namespace {

using common::HasMessage;

class HeaderAndFooter : public SheetTest {
 protected:
  static constexpr char kClass[] = "Page Layout";

  // Runs `steps` in the open dialog and then clicks OK, so the steps themselves click OK only to
  // provoke a message that keeps the dialog open. The expectation has to be set up first, because
  // the steps run before HeaderFooterDialog returns.
  void Edit(PagePart part, PageSteps steps, bool editingAllowed = true) {
    ExpectDialog(130, [steps](ZWND dialog) {
      steps(dialog);
      ClickControl(dialog, kIdOk);
    });
    HeaderFooterDialog(document_, nullptr, document_, part, 0, editingAllowed);
  }
  // Replaces the object if its name is found and creates it otherwise, so a test can call this
  // repeatedly for the same name. The lookup fills `id` before Tav_OpenObject uses it.
  void Store(const char* name, const std::string& bytes) {
    tagTAVID id{};
    tagTAVOBJECT* object = nullptr;
    RequireSuccess(
        Tav_GetObjectIDA(infobase_, kClass, name, &id) == TAV_OK
            ? Tav_OpenObject(infobase_, &id, TAVOBJECT_REPLACE, &object)
            : Tav_CreateObjectA(infobase_, kClass, name, TAVOBJECT_REPLACE, nullptr, nullptr, &object));
    RequireSuccess(Tav_WriteObject(object, bytes.data(), bytes.size()));
    RequireSuccess(Tav_CloseObject(object));
  }
  // Returns the characters with a bar at the end of the paragraph, for example "Old|". The buffer
  // limits the stored form to 1000 bytes, and `count` tells how many of them were filled.
  std::string StoredText(const char* name) {
    tagTAVID id{};
    tagTAVOBJECT* object = nullptr;
    RequireSuccess(Tav_GetObjectIDA(infobase_, kClass, name, &id));
    RequireSuccess(Tav_OpenObject(infobase_, &id, TAVOBJECT_READ, &object));
    char bytes[1000];
    uint32_t count = 0;
    Tav_ReadObject(object, bytes, sizeof bytes, &count);
    Tav_CloseObject(object);
    return document::DescribeText(document::ParseStoredText({bytes, count}).value());
  }
};

TEST_F(HeaderAndFooter, StoresOnlyChangedText) {
  Store("Header", document::MakeStoredText("{comment kept}{char size=210}Head"));
  ShowRecords({"text"});
  // The header exists at this point but the footer doesn't, so this covers an unchanged text as
  // well as one that was never stored.
  for (const PagePart part : {PagePart::kHeader, PagePart::kFooter}) Edit(part, [](ZWND) {});
  Edit(
      PagePart::kHeader, [](ZWND dialog) { EXPECT_TRUE(Document_GetReadOnly(Dlg_GetControl(dialog, 229))); },
      false);
  ExpectNothingStored();

  Edit(PagePart::kFooter, [](ZWND dialog) {
    EXPECT_EQ(Wnd_GetText(dialog), "Footer");
    TypeCharacters("Page ");
    // Control 162 opens dialog 131, whose OK inserts a code at the caret. The description shows
    // this code as "#".
    ExpectDialog(131, [](ZWND codes) { ClickControl(codes, kIdOk); });
    ClickControl(dialog, 162);
    // Control 159 opens a sheet, and control 219 on its page 1 changes the alignment that the end
    // of this test checks.
    ExpectSheet([](ZWND page) { ClickControl(ShowPage(page, 1), 219); });
    ClickControl(dialog, 159);
    TypeCharacters(".");
  });
  Edit(PagePart::kHeader, [](ZWND) {
    // Selects and cuts the "H" of "Head", which leaves "ead", then pastes it at the end, which
    // gives "eadH".
    PressAndReleaseKey(VK_RIGHT, kShiftModifier);
    PressAndReleaseKey('X', kCtrlModifier);
    PressAndReleaseKey(VK_END);
    PressAndReleaseKey('V', kCtrlModifier);
  });
  EXPECT_EQ(StoredText("Footer") + StoredText("Header"), "Page #.|eadH|");
  // The described text doesn't show the alignment, so the footer is opened again to prove that the
  // paragraph format was stored too.
  Edit(PagePart::kFooter, [](ZWND dialog) {
    EXPECT_EQ(GetFormat(Dlg_GetControl(dialog, 229), Document_GetParaFormat).alignment, 1u);
  });
}

TEST_F(HeaderAndFooter, AsksBeforeReplacingTextOfAnotherUser) {
  Store("Header", document::MakeStoredText("Old"));
  ShowRecords({"text"});
  Edit(PagePart::kHeader, [&](ZWND dialog) {
    TypeCharacters("My ");
    Store("Header", document::MakeStoredText("Theirs"));
    // The answer No must leave the other text in place and the dialog open. The second OK, clicked
    // by `Edit`, brings the question up again, and this time the answer is Yes.
    EXPECT_THAT(GetMessageAfterClick(dialog, kIdOk, "No"), HasSubstr("another user"));
    EXPECT_EQ(StoredText("Header"), "Theirs|");
    ExpectMessageBox("Yes");
  });
  EXPECT_EQ(StoredText("Header"), "My Old|");
}

TEST_F(HeaderAndFooter, KeepsUndoStepsWhenAnotherUserHasSaved) {
  Store("Header", document::MakeStoredText("Old"));
  ShowRecords({"text"});
  book_.emplace("book.tav", document::SampleInfobase::Existing{});
  infobase_ = book_->infobase;
  RequireSuccess(Document_SetBinderPage(document_, book_->page));
  constexpr uint32_t kShared = 2;
  tagTAV* const theirs = OpenAsOtherUser(kShared);
  // Creates the undo step that must still exist at the end, after the dialog has dealt with the
  // changes saved by the other user.
  RequireSuccess(Document_InsertA(document_, "x", 0));
  Edit(PagePart::kHeader, [&](ZWND dialog) {
    TypeCharacters("My ");
    // `Store` writes through `infobase_`, so exchanging the handle makes the next change come from
    // the other user.
    tagTAV* const own = std::exchange(infobase_, theirs);
    Store("Header", document::MakeStoredText("Theirs"));
    RequireSuccess(Tav_CommitA(theirs, nullptr, nullptr));
    infobase_ = own;
    EXPECT_THAT(GetMessageAfterClick(dialog, kIdOk, "No"), HasSubstr("another user"));
    infobase_ = theirs;
    // The other user can still change the header, because the answer No hasn't locked it.
    Store("Header", document::MakeStoredText("Later"));
    RequireSuccess(Tav_CommitA(theirs, nullptr, nullptr));
    infobase_ = own;
    ExpectMessageBox("Yes");
  });
  EXPECT_EQ(StoredText("Header"), "My Old|");
  EXPECT_TRUE(Document_CanUndo(document_));
}

TEST_F(HeaderAndFooter, DoesNotOverwriteUnreadableText) {
  const std::string whole = document::MakeStoredText("{para left=99}{link Web address}Head{/link}");
  // Keeps just the bytes before "address", so the stored form breaks off and can't be read.
  Store("Header", whole.substr(0, whole.find("address")));
  ShowRecords({"text"});
  // This message appears when the text is loaded, and the one expected inside the steps appears
  // when the user types. The list of messages below relies on this order.
  ExpectMessageBox();
  Edit(PagePart::kHeader, [](ZWND dialog) {
    ExpectMessageBox();
    TypeCharacters("x");
    EXPECT_FALSE(Dlg_IsEnabled(dialog, 162));
  });
  EXPECT_THAT(GetMessageBoxTexts(),
              ElementsAre(HasMessage(msg::kCannotReadHeaderOrFooter, "bqrenu4"), HasSubstr("read-only")));
  ExpectNothingStored();
}

TEST_F(HeaderAndFooter, StaysOpenIfTextCannotBeStored) {
  ShowRecords({"text"});
  Edit(PagePart::kHeader, [&](ZWND dialog) {
    TypeCharacters("Head");
    tagTAVOBJECT* halfMade = nullptr;
    RequireSuccess(
        Tav_CreateObjectA(infobase_, kClass, "Header", TAVOBJECT_REPLACE, nullptr, nullptr, &halfMade));
    EXPECT_THAT(GetMessageAfterClick(dialog, kIdOk), HasMessage(msg::kCannotStoreHeaderOrFooter, "bqrenu4"));
    RequireSuccess(Tav_CloseObject(halfMade));
  });
  EXPECT_EQ(StoredText("Header"), "Head|");
}

}  // namespace
}  // namespace reader
