/*
 * Checks the header and footer dialog by operating it as a user would and comparing the objects in
 * the infobase afterward. The fixture writes and reads these objects directly, without the
 * dialog's own code, and each test combines that with a script of typing and clicks. Some tests
 * change the stored text while the dialog is open, to imitate a second user. Expected dialogs and
 * messages are registered ahead of the step that opens them.
 */
#include "reader/editing/header_footer/header_footer.h"

#include "controls/document/testing/describe.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/editing/sheets/tests/sheet_fixture.h"
#include "reader/shell/frame.h"

namespace reader {

uint32_t Frame_GetKeyCommand(Keystroke stroke) {
  // Supplies the commands for the cut and paste keys used in the first test. The result is 0 for
  // all other keys.
  if (stroke == Keystroke{'X', kWithCtrl}) return msg::kCmdCut;
  return stroke == Keystroke{'V', kWithCtrl} ? msg::kCmdPaste : 0;
}

namespace {

class HeaderAndFooter : public SheetTest {
 protected:
  static constexpr char kClass[] = "Page Layout";

  // The final OK click belongs to every call, so a script that has already clicked OK and got a
  // message leads to a second attempt here. `document_` serves as the owner window and as the
  // source of the infobase.
  void Edit(PagePart part, PageSteps steps, bool editingAllowed = true) {
    OnDialog(130, [steps](ZWND dialog) {
      steps(dialog);
      ClickItem(dialog, kIdOk);
    });
    HeaderFooterDialog(document_, nullptr, document_, part, 0, editingAllowed);
  }
  // Works for a new and for an existing object. Which user appears to write depends on the handle
  // that `infobase_` contains at the time of the call.
  void Store(const char* name, const std::string& bytes) {
    tagTAVID id{};
    tagTAVOBJECT* object = nullptr;
    Must(Tav_GetObjectIDA(infobase_, kClass, name, &id) == TAV_OK
             ? Tav_OpenObject(infobase_, &id, TAVOBJECT_REPLACE, &object)
             : Tav_CreateObjectA(infobase_, kClass, name, TAVOBJECT_REPLACE, nullptr, nullptr, &object));
    Must(Tav_WriteObject(object, bytes.data(), bytes.size()));
    Must(Tav_CloseObject(object));
  }
  // Converts the stored bytes back into a record, so the tests compare readable text such as
  // "Head|" instead of the storage format. Texts must fit into 1000 bytes.
  std::string StoredText(const char* name) {
    tagTAVID id{};
    tagTAVOBJECT* object = nullptr;
    Must(Tav_GetObjectIDA(infobase_, kClass, name, &id));
    Must(Tav_OpenObject(infobase_, &id, TAVOBJECT_READ, &object));
    char bytes[1000];
    uint32_t count = 0;
    Tav_ReadObject(object, bytes, sizeof bytes, &count);
    Tav_CloseObject(object);
    return document::TextOf(document::RecordOfStoredText({bytes, count}).value());
  }
};

TEST_F(HeaderAndFooter, OnlyATextThatWasChangedIsStored) {
  // The comment and the character size give the header more than plain characters. Opening it and
  // clicking OK must not count as a change.
  Store("Header", document::StoredTextOf("{comment kept}{char size=210}Head"));
  Show({"text"});
  for (const PagePart part : {PagePart::kHeader, PagePart::kFooter}) Edit(part, [](ZWND) {});
  // Without permission to edit, the text control 229 is read-only, and OK must store nothing.
  Edit(
      PagePart::kHeader, [](ZWND dialog) { EXPECT_TRUE(Document_GetReadOnly(Dlg_Window(dialog, 229))); },
      false);
  ExpectNothingStored();

  Edit(PagePart::kFooter, [](ZWND dialog) {
    EXPECT_EQ(Wnd_GetText(dialog), "Footer");
    Type("Page ");
    // The click on control 162 runs this dialog before it returns, so the "." typed later follows
    // the inserted code: "Page ", then "#", then ".".
    OnDialog(131, [](ZWND codes) { ClickItem(codes, kIdOk); });
    ClickItem(dialog, 162);
    OnSheet([](ZWND page) { ClickItem(Turn(page, 1), 219); });
    ClickItem(dialog, 159);
    Type(".");
  });
  Edit(PagePart::kHeader, [](ZWND) {
    // "Head" becomes "ead" after the cut and "eadH" after the paste at the end.
    Press(VK_RIGHT, kWithShift);
    Press('X', kWithCtrl);
    Press(VK_END);
    Press('V', kWithCtrl);
  });
  EXPECT_EQ(StoredText("Footer") + StoredText("Header"), "Page #.|eadH|");
  Edit(PagePart::kFooter, [](ZWND dialog) {
    // Confirms that the alignment chosen in the sheet was stored with the footer, because the text
    // compared above doesn't contain it.
    EXPECT_EQ(FormatOf(Dlg_Window(dialog, 229), Document_GetParaFormat).alignment, 1u);
  });
}

TEST_F(HeaderAndFooter, WhatAnotherUserHasStoredMeanwhileIsReplacedOnlyAfterAQuestion) {
  Store("Header", document::StoredTextOf("Old"));
  Show({"text"});
  Edit(PagePart::kHeader, [&](ZWND dialog) {
    Type("My ");
    Store("Header", document::StoredTextOf("Theirs"));
    // After No, the infobase must still contain "Theirs". Typing began in front of "Old", so the
    // later Yes stores "My Old".
    EXPECT_THAT(MessageOf(dialog, kIdOk, "No"), HasSubstr("another user"));
    EXPECT_EQ(StoredText("Header"), "Theirs|");
    OnMessage("Yes");
  });
  EXPECT_EQ(StoredText("Header"), "My Old|");
}

TEST_F(HeaderAndFooter, WhatAnotherUserHasSavedShowsWithoutALossOfUndo) {
  Store("Header", document::StoredTextOf("Old"));
  Show({"text"});
  book_.emplace("book.tav", document::SampleInfobase::Existing{});
  infobase_ = book_->infobase;
  Must(Document_SetBinderPage(document_, book_->page));
  constexpr uint32_t kShared = 2;
  tagTAV* const theirs = OpenAgain(kShared);
  // This edit must come before the dialog opens, because the last line of the test checks that it
  // can still be undone.
  Must(Document_InsertA(document_, "x", 0));
  Edit(PagePart::kHeader, [&](ZWND dialog) {
    Type("My ");
    // Keeps the test's own handle while `infobase_` temporarily refers to the other user's. It has
    // to be put back, because the final check reads through it.
    tagTAV* const own = std::exchange(infobase_, theirs);
    Store("Header", document::StoredTextOf("Theirs"));
    Must(Tav_CommitA(theirs, nullptr, nullptr));
    infobase_ = own;
    EXPECT_THAT(MessageOf(dialog, kIdOk, "No"), HasSubstr("another user"));
    infobase_ = theirs;
    Store("Header", document::StoredTextOf("Later"));  // the No has locked nothing
    Must(Tav_CommitA(theirs, nullptr, nullptr));
    infobase_ = own;
    OnMessage("Yes");
  });
  EXPECT_EQ(StoredText("Header"), "My Old|");
  EXPECT_TRUE(Document_CanUndo(document_));
}

TEST_F(HeaderAndFooter, ATextThatCannotBeReadIsNotWrittenOver) {
  const std::string whole = document::StoredTextOf("{para left=99}{link Web address}Head{/link}");
  // The stored form ends before the word "address", inside the link, which makes the text
  // unreadable.
  Store("Header", whole.substr(0, whole.find("address")));
  Show({"text"});
  // Answers the message shown while the header is loaded. The second one, inside the script,
  // answers the refusal to accept typing.
  OnMessage();
  Edit(PagePart::kHeader, [](ZWND dialog) {
    OnMessage();
    Type("x");
    EXPECT_FALSE(Dlg_IsEnabled(dialog, 162));
  });
  EXPECT_THAT(Messages(), ElementsAre(HasSubstr("could not be read"), HasSubstr("read-only")));
  ExpectNothingStored();
}

TEST_F(HeaderAndFooter, AFailedWriteIsShownAndTheDialogStays) {
  Show({"text"});
  Edit(PagePart::kHeader, [&](ZWND dialog) {
    Type("Head");
    tagTAVOBJECT* halfMade = nullptr;
    // An object that is created but not yet closed blocks the dialog's attempt to store. Once it
    // is closed, the OK click at the end of `Edit` stores the text that is still in the dialog.
    Must(Tav_CreateObjectA(infobase_, kClass, "Header", TAVOBJECT_REPLACE, nullptr, nullptr, &halfMade));
    EXPECT_THAT(MessageOf(dialog, kIdOk), HasSubstr("could not be stored"));
    Must(Tav_CloseObject(halfMade));
  });
  EXPECT_EQ(StoredText("Header"), "Head|");
}

}  // namespace
}  // namespace reader
