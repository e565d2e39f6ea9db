// Tests links of every type: adds one, follows it, opens its dialog, changes it, and repairs it if it is
// damaged.
#include "controls/picture_and_object_pane.h"
#include "query/conversion/query_plugin_prefix.h"
#include "reader/editing/tests/command_fixture.h"

namespace reader::test {
namespace {

// Cases describes the link types as data, and the tests run the same steps for each entry. The
// link is normally on "apples" in kPlain, characters 4 to 10, and the caret is left at 6, inside
// it, for the command that follows.
class LinkCommands : public CommandTest {
 protected:
  static constexpr int kEndNoteDialog = 101, kQueryDialog = 102, kQueryField = 100;

  struct Choice {
    const char* entry;
    std::string outcome;  // the result of following the link
  };
  // Holds what differs between link types. Two choices are needed because the link is first added
  // with one and then changed to the other.
  struct Case {
    const char* command;
    LinkType type;
    int32_t dialog;
    std::function<void(ZWND dialog, const char* entry)> enter;
    Choice first, second;
    // The dialog that appears when the link is followed, and the button to click there.
    int32_t question = 0, button = 0;
  };

  // Creates the targets that the sample infobase lacks: pictures in a second infobase, files for
  // data links, and named popups whose text is their own name.
  LinkCommands() {
    Book other("other.tav");
    other.AddPicture("map", 900, 900);
    other.AddPicture("plan", 900, 900);
    MakeSampleBook();
    Start("book.tav");
    for (const char* name : {"form", "list"}) AddObject("Data", name, "bytes", name + std::string(".txt"));
    for (const char* name : {"Gloss", "Hint"})
      AddObject("Named Popup", name, document::MakeStoredText(name), "");
  }

  static void AddObject(const char* className, const char* name, const std::string& bytes,
                        const std::string& file) {
    tagTAVID id;
    tagTAVOBJECT* object = nullptr;
    RequireSuccess(Tav_CreateObjectA(Infobase(), className, name, TAVOBJECT_WRITE, nullptr, &id, &object));
    RequireSuccess(Tav_WriteObject(object, bytes.data(), static_cast<uint32_t>(bytes.size())));
    RequireSuccess(Tav_CloseObject(object));
    // Only data objects have a file name; named popups pass an empty one and get no property.
    if (!file.empty())
      RequireSuccess(Tav_WritePropertyA(Infobase(), &id, dialogs::kObjectProperty, "NME", file.data(),
                                        static_cast<uint32_t>(file.size())));
  }

  static void TypeText(ZWND dialog, const char* text) { TypeInto(dialog, 100, text); }
  static void TypeName(ZWND dialog, const char* name) {
    Dlg_FocusControl(dialog, 175);
    // Selects the text that is already in the box, so that typing replaces it.
    PressAndReleaseKey('A', kCtrlModifier);
    TypeCharacters(name);
  }
  static void PickName(ZWND dialog, const char* name) {
    Dlg_FocusControl(dialog, 186);
    TypeCharacters(name);
  }
  static void PickCommand(ZWND dialog, const char* name) {
    Dlg_FocusControl(dialog, 175);
    TypeCharacters("Text");
    List_Select(dialog, 186, List_Find(dialog, 186, name));
  }

  // Returns a function that switches the dialog to the other infobase and then calls "enter". The
  // button opens a file dialog, which has to be expected before the click. The names there can be
  // entered only after the dialog's title shows the new infobase.
  auto InOther(int button, void (*enter)(ZWND, const char*)) {
    return [=, this](ZWND dialog, const char* entry) {
      ExpectFileDialog(currentFolder_ + "/other.tav");
      ClickControl(dialog, button);
      WaitUntil([&] { return Wnd_GetText(dialog).find("other") != std::string::npos; });
      enter(dialog, entry);
    };
  }

  // An outcome begins with the infobase and record reached. "Here" is in record 5, so its jump
  // gives "book 5"; links that open something beside the text stay in record 1. Types whose name
  // begins with "kInter" use the same command as their local counterpart, but choose other.tav
  // first.
  std::vector<Case> Cases() {
    using enum LinkType;
    // clang-format off
    return {
      {"Jump Link", kJump, 10004, TypeName, {"Here", "book 5"}, {"There", "book 7"}},
      {"Jump Link", kInterJump, 10004, InOther(161, TypeName), {"d2", "other 2"}, {"d4", "other 4"}},
      {"Query Link", kQuery, kQueryDialog, TypeText, {"beets ", "book 7 beets "}, {"second ", "book 2 second "}},
      {"Query Link", kInterQuery, kQueryDialog, InOther(160, TypeText), {"word1 ", "other 1 word1 "}, {"word3 ", "other 3 word3 "}},
      {"Object Link", kObject, 10014, PickName, {"Apple", "book 1, Apple"}, {"Pear", "book 1, Pear"}},
      {"Object Link", kInterObject, 10014, InOther(163, PickName), {"map", "other 0, map"}, {"plan", "other 0, plan"}},
      {"Named Popup Link", kNamedPopup, 10018, TypeName, {"Gloss", "book 1, Gloss"}, {"Hint", "book 1, Hint"}},
      {"End Note Link", kEndNote, kEndNoteDialog, TypeText, {"beets ", "book 1, red beets"}, {"roots ", "book 1, Roots"}},
      {"Data Link", kData, 10005, PickName, {"form", "book 1, form.txt"}, {"list", "book 1, list.txt"}, kOpenFileQuestion, 120},
      {"Program Link", kProgram, 10016, TypeText, {"/bin/sh a", "book 1, sh|a"}, {"/bin/sh b", "book 1, sh|b"}, kProgramQuestion, kIdOk},
      {"Web Link", kWeb, 10024, TypeText, {"http://a.example", "book 1, a.example"}, {"http://b.example", "book 1, b.example"}},
      {"Command Link", kCommand, 10027, PickCommand, {"Codes", "book 1, codes"}, {"Hidden Text", "book 1, hidden"}},
    };
    // clang-format on
  }

  // Opens the dialog of a command, enters something, and clicks OK. Without "enter" the dialog is
  // confirmed unchanged, which must not alter the link.
  static void Run(const char* command, int32_t number, const std::function<void(ZWND)>& enter = {}) {
    ExpectDialog(number, [&](ZWND dialog) {
      if (enter) enter(dialog);
      ClickControl(dialog, kIdOk);
      // Waits until the end note or query dialog, numbers 101 and 102, has closed. The other link
      // dialogs have greater numbers, so the wait ends at once for them.
      WaitUntil([&] { return !Wnd_IsVisible(dialog) || Wnd_GetId(dialog) > kQueryDialog; });
    });
    RunCommand(command);
  }

  // Works on the current selection or, if there is a link at the caret, changes that link. Then
  // checks that the whole word has one link of the right type.
  static void AddLink(const Case& test, const Choice& choice) {
    Run(test.command, test.dialog, [&](ZWND dialog) { test.enter(dialog, choice.entry); });
    Select(kPlain, 4, 10);
    char type[TAV_NAME_SIZE] = "";
    EXPECT_EQ(Document_GetLinkTypeA(Text(), type), 1);
    EXPECT_STREQ(type, common::GetLinkTypeName(test.type));
    SetCaret(kPlain, 6);
  }

  // Follows the link at the caret, and returns what has happened. Then opens the infobase again, with the
  // caret in the link.
  std::string FollowAndDescribe(const Case& test) {
    if (test.question) ClickInNextDialog(test.question, test.button);
    // The infobase is closed and opened again below, so the link has to be saved to still be
    // there.
    RunCommand("Save");
    RunCommand("Follow Link");
    std::string description = DescribePosition();
    tagTAVID object{};
    char name[TAV_NAME_SIZE];
    Object_GetObjectID(GetViewData().object, &object);
    if (Wnd_IsVisible(GetViewData().object) && Tav_GetObjectNameA(Infobase(), &object, name) == TAV_OK)
      description += std::string(", ") + name;
    if (Popup_GetHwnd()) description += ", " + GetShownText(GetPopupDocument());
    for (const std::string& call : programs_.TakeCalls())
      description += ", " + call.substr(call.rfind('/') + 1);
    if (TavView_AreCodesVisible(View())) description += ", codes";
    if (TavView_IsHiddenTextVisible(View())) description += ", hidden";

    // These settings are results of command links, so they are reset before the next link is
    // described.
    TavView_ShowCodes(View(), false);
    TavView_ShowHiddenText(View(), false);
    Popup_CloseAll();
    TavView_SetActiveView(View(), 0);
    // Links to another infobase open further views, so all are closed before the sample is opened
    // again.
    for (const ZWND view : ViewSite_GetViews()) TavView_Close(view, false);
    EXPECT_TRUE(TavView_Open("book.tav"));
    ProcessPendingEvents();
    SetCaret(kPlain, 6);
    return description;
  }

  // Stores a link without using a dialog, so that it can have data that no dialog would produce.
  // The link gets no style.
  static void Put(const Link& link) {
    const tagTAVLINKA record = link.ToTavLink();
    Select(kPlain, 4, 10);
    ASSERT_EQ(Document_SetLink(Text(), &record, nullptr), 0) << ZrCtrl_GetErrorA();
    RunCommand("Save");
    SetCaret(kPlain, 6);
  }
  static common::LinkData DataAtCaret() { return common::ReadLinkData(*GetLinkAtCaret(Text())).value(); }
};

TEST_F(LinkCommands, CanBeAddedFollowedAndChanged) {
  const Texts plain = GetStoredRecords();
  for (const Case& test : Cases()) {
    SCOPED_TRACE(common::GetLinkTypeName(test.type));
    Select(kPlain, 4, 10);
    AddLink(test, test.first);
    EXPECT_TRUE(CharFormat().underline);
    EXPECT_EQ(FollowAndDescribe(test), test.first.outcome);

    // Confirming the dialog of an existing link without input must leave nothing to save or undo.
    Run(test.command, test.dialog);
    EXPECT_FALSE(IsEnabled("Save") || IsEnabled("Undo"));
    AddLink(test, test.second);
    EXPECT_EQ(FollowAndDescribe(test), test.second.outcome);
    RunCommand("Remove Link");
    // The comparison includes formats, so the link's style has to disappear as well. The next case
    // then starts from the same text.
    EXPECT_EQ(GetStoredRecords(), plain);
  }
}

TEST_F(LinkCommands, OpenEmptyDialogIfDamaged) {
  for (const Case& test : Cases()) {
    SCOPED_TRACE(common::GetLinkTypeName(test.type));
    Link damaged({.type = test.type});
    // These bytes can't be read as link data. The dialog has to open nevertheless, so that the
    // user can enter a new target.
    damaged.bytes = {0xFF, 0xFF, 0xFF};
    Put(damaged);
    AddLink(test, test.first);
    EXPECT_EQ(FollowAndDescribe(test), test.first.outcome);
  }
}

TEST_F(LinkCommands, KeepDataThatDialogDoesNotShow) {
  // The text has 7 + 9000 characters, more than the dialogs show. Clicking OK without typing must
  // not store a shortened text.
  const std::string longText = "http://" + std::string(9000, 'x');
  for (const auto& [command, dialog, type] :
       {std::tuple{"Web Link", 10024, LinkType::kWeb}, {"Program Link", 10016, LinkType::kProgram}}) {
    Put({{.type = type, .text = longText}});
    Run(command, dialog);
    EXPECT_EQ(DataAtCaret().text, longText) << command;
  }

  const std::string prefix = query::MakePrefix(query::kNaturalComponent);
  Put({{.type = LinkType::kEndNote,
        .query = EncodeQuery(prefix + "pears"),
        .text = "Title",
        .width = 777,
        .height = 888}});
  Run("End Note Link", kEndNoteDialog, [](ZWND dialog) {
    constexpr int kApplyToAll = 159;
    EXPECT_FALSE(Dlg_IsShown(dialog, kApplyToAll));
    TypeText(dialog, "beets ");
  });
  // The query is stored with a prefix that the user doesn't see. Editing the rest has to keep this
  // prefix, and also the title and size of the window.
  EXPECT_EQ(DataAtCaret(), (common::LinkData{.type = LinkType::kEndNote,
                                             .query = EncodeQuery(prefix + "beets "),
                                             .text = "Title",
                                             .width = 777,
                                             .height = 888}));
  Put({{.type = LinkType::kQuery, .query = EncodeQuery(prefix + "pears"), .showsOnlyHits = true}});
  Run("Query Link", kQueryDialog, [](ZWND dialog) { TypeText(dialog, "beets "); });
  EXPECT_EQ(DataAtCaret(),
            (common::LinkData{
                .type = LinkType::kQuery, .query = EncodeQuery(prefix + "beets "), .showsOnlyHits = true}));

  Put({{.type = LinkType::kJump, .id = names_["Here"]}});
  // Entry 1 is the jump to another infobase, so this also changes the type of the existing link.
  AddLink(Cases()[1], {"d2"});
  EXPECT_FALSE(CharFormat().underline);  // because the old link had no style
}

TEST_F(LinkCommands, CanBeRepairedIfInfobaseIsMissing) {
  Put({{.type = LinkType::kInterJump, .infobaseId = {1}, .locator = "gone.tav", .name = "d1"}});
  // The first message box appears because "gone.tav" can't be found.
  ExpectMessageBox();
  Run("Jump Link", 10004, [](ZWND dialog) {
    TypeName(dialog, "Her");
    // "Her" isn't a destination, so OK reports this and the dialog stays open. Run then clicks OK
    // again for "Here", which makes it a jump within this infobase.
    ExpectMessageBox();
    ClickControl(dialog, kIdOk);
    TypeName(dialog, "Here");
  });
  EXPECT_EQ(DataAtCaret(), (common::LinkData{.type = LinkType::kJump, .id = names_["Here"]}));
}

TEST_F(LinkCommands, PopupsCanContainPopups) {
  Select(kPlain, 4, 10);
  RunCommand("Popup Link");
  TypeCharacters("outer text");
  // Selects "outer" in the popup, so that the second popup is linked from inside the first.
  Document_SetSelection(GetPopupDocument(), 0, 5, 0, 0);
  RunCommand("Bold");
  Run("Named Popup Link", 10018, [](ZWND dialog) { TypeName(dialog, "Fresh"); });
  TypeCharacters("inner");
  // SavePopup can't be used for the inner popup, because it requires that no popup remains open,
  // and the outer one still is.
  ExpectMessageBox("Yes");
  PressAndReleaseKey(VK_ESCAPE);
  SavePopup();

  SetCaret(kPlain, 6);
  RunCommand("Popup Link");
  PressAndReleaseKey(VK_END);
  TypeCharacters(" more");
  SavePopup();
  RunCommand("Follow Link");
  EXPECT_EQ(GetShownText(GetPopupDocument()), "outer text more");
  // The focus is in the popup now, so this follows the link on "outer" in its text.
  RunCommand("Follow Link");
  EXPECT_EQ(GetShownText(GetPopupDocument()), "inner");
  Popup_CloseAll();

  Link damaged({.type = LinkType::kPopup}, "kept");
  // Only the link's data is damaged; its text is separate and has to be shown again.
  damaged.bytes = {1};
  Put(damaged);
  RunCommand("Popup Link");
  EXPECT_EQ(GetShownText(GetPopupDocument()), "kept");
  Popup_CloseAll();
}

TEST_F(LinkCommands, CanBeAddedWhileAnotherUserIsAddingTheirStyles) {
  document::SampleInfobase theirs("book.tav", document::SampleInfobase::Existing{});
  // The other user has taken the names that new links normally give their styles, and hasn't
  // committed them yet.
  for (const LinkType type : {LinkType::kWeb, LinkType::kPopup})
    theirs.AddLinkStyle(common::GetLinkTypeName(type), "");
  for (const uint32_t start : {0, 4}) {
    Select(kPlain, start, start + 3);
    Run("Web Link", 10024, [](ZWND dialog) { TypeText(dialog, "http://a.example"); });
    SetCaret(kPlain, start + 2);
    EXPECT_EQ(DataAtCaret().text, "http://a.example");
    tagTAVID style{};
    char name[TAV_NAME_SIZE] = "";
    Document_GetLinkStyle(Text(), &style);
    RequireSuccess(Tav_GetLinkStyleNameA(Infobase(), &style, name));
    // The second link has to reuse this style and not add a third name.
    EXPECT_STREQ(name, "Web (2)");
  }
  Select(kPlain, 4, 10);
  RunCommand("Popup Link");
  TypeCharacters("why");
  SavePopup();
  SetCaret(kPlain, 6);
  RunCommand("Follow Link");
  EXPECT_EQ(GetShownText(GetPopupDocument()), "why");
}

TEST_F(LinkCommands, LinksTypedTextIfNothingIsSelected) {
  SetCaret(kLast, 3);
  Run("Web Link", 10024, [](ZWND dialog) { TypeText(dialog, "http://a.example"); });
  // A web link without a selection applies to the text typed next, so "!" becomes part of it.
  // Popup links behave differently.
  TypeCharacters("!");
  EXPECT_EQ(DataAtCaret().text, "http://a.example");
}

TEST_F(LinkCommands, PopupLinksWordAtCaretOrInsertsItsTitle) {
  SetCaret(kPlain, 4);
  // Makes "red  apples" with two spaces. The caret at 4 then touches no word, at 3 it touches
  // "red", and at 8 it is inside "apples".
  TypeCharacters(" ");
  // Includes the additional space, so the undo loop at the end of each case stops here and the
  // offsets stay valid.
  const Texts plain = GetStoredRecords();
  struct {
    const char *command, *title;
    uint32_t caret;
    const char* linked;
  } constexpr kCases[] = {
      {"Popup Link", "", 8, "apples"},           {"Popup Link", "", 4, "Popup"},
      {"Popup Link", "Why", 4, "Why"},           {"Named Popup Link", "Why", 3, "red"},
      {"Named Popup Link", "Cause", 4, "Cause"}, {"Named Popup Link", "Hint", 8, "apples"},
      {"Named Popup Link", "Hint", 4, "Hint"}};
  for (const auto& [command, title, caret, linked] : kCases) {
    SCOPED_TRACE(std::string(command) + ' ' + linked);
    SetCaret(kPlain, caret);
    if (command[0] == 'N') {
      Run(command, 10018, [&](ZWND dialog) { TypeName(dialog, title); });
    } else {
      RunCommand(command);
      Popup_SetCaption(Popup_GetHwnd(), title);
    }
    // A named popup that exists already, such as "Hint", is linked without opening it for input.
    const bool isNew = Popup_GetHwnd() != nullptr;
    if (isNew) {
      TypeCharacters("because");
      SavePopup();
    }
    TypeCharacters("!");  // doesn't become part of the link
    PressAndReleaseKey(VK_LEFT);
    EXPECT_TRUE(SelectLinkAtCaret(Text()));
    // Selecting the link puts the anchor at its start and the caret at its end, so the text
    // between them is what was linked.
    const uint32_t from = Document_GetAnchorPos(Text());
    EXPECT_EQ(ReadStoredText(kPlain).substr(from, Document_GetCaretPos(Text()) - from), linked);
    RunCommand("Follow Link");
    EXPECT_EQ(GetShownText(GetPopupDocument()), isNew ? "because" : title);
    Popup_CloseAll();
    while (IsEnabled("Undo") && GetStoredRecords() != plain) RunCommand("Undo");
    EXPECT_EQ(GetStoredRecords(), plain);
  }
}

TEST_F(LinkCommands, NewPopupKeepsOtherLinkOfWord) {
  SetCaret(kMarked, 6);
  PressAndReleaseKey(VK_RIGHT);
  PressAndReleaseKey(VK_BACK);  // joins the link with the next word
  SetCaret(kMarked, 8);
  RunCommand("Popup Link");
  TypeCharacters("why");
  SavePopup();
  // The word at the caret is now "Millergrows", and part of it has a link. The popup's title is
  // therefore inserted after the word, so that the existing link isn't overwritten.
  EXPECT_EQ(ReadStoredText(kMarked), "MillergrowsPopup|");
  SetCaret(kMarked, 3);
  EXPECT_EQ(DataAtCaret().text, "nowhere");
}

TEST_F(LinkCommands, AreSetOnSelectedTextEvenIfItMoves) {
  // Commits the objects that the constructor added, before another user changes the infobase.
  RunCommand("Save");
  Select(kPlain, 4, 10);
  Run("Web Link", 10024, [](ZWND dialog) {
    TypeText(dialog, "http://a.example");
    document::SampleInfobase theirs("book.tav", document::SampleInfobase::Existing{});
    // While the dialog is open, "apples" moves from 4 to 9. The link has to follow the word and
    // not stay at the old position.
    theirs.ReplaceRecord(kPlain, "many red apples");
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
    RequireSuccess(Tav_RefreshInfobase(Infobase()));
  });
  SetCaret(kPlain, 12);
  EXPECT_EQ(DataAtCaret().text, "http://a.example");
  EXPECT_TRUE(SelectLinkAtCaret(Text()));
  EXPECT_EQ(Document_GetAnchorPos(Text()), 9);
}

TEST_F(LinkCommands, DestinationIsAddedAtCaret) {
  SetCaret(kParagraphs, 6);
  Run("Jump Destination", 10004, [](ZWND dialog) { TypeName(dialog, "Middle"); });
  Select(kPlain, 4, 10);
  Run("Jump Link", 10004, [](ZWND dialog) { TypeName(dialog, "Middle"); });
  RunCommand("Follow Link");
  EXPECT_EQ(DescribePosition(), "book 2");
  // The caret is at the start of "second", where the destination was added, and not merely at the
  // start of the record.
  EXPECT_EQ(Document_GetCaretPos(Text()), 6);
}

}  // namespace
}  // namespace reader::test
