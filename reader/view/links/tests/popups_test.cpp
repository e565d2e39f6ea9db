// Tests popups on top of each other, and how changes to their text are saved.
#include "controls/document_editing_api.h"
#include "dialogs/links/popup_and_page_header_text.h"
#include "dialogs/links/popup_size.h"
#include "platform/desk/dialog.h"
#include "reader/view/links/tests/link_fixture.h"

namespace {
bool mayAddFields = true;
}

extern "C" int32_t __real_Tav_AddFieldA(tagTAV*, const char*, uint32_t, uint32_t, const tagTAVCHARA*,
                                        uint32_t, const tagTAVID*, tagTAVID*);
extern "C" int32_t __wrap_Tav_AddFieldA(tagTAV* infobase, const char* name, uint32_t type, uint32_t options,
                                        const tagTAVCHARA* format, uint32_t flags, const tagTAVID* wantedId,
                                        tagTAVID* id) {
  return mayAddFields ? __real_Tav_AddFieldA(infobase, name, type, options, format, flags, wantedId, id)
                      : TAV_REFUSED;
}

namespace reader::test {
namespace {

constexpr uint32_t kLinks = Book::kRecords;

class Popups : public LinkTest {
 protected:
  static Link PopupWith(const std::string& markup) {
    return {{.type = LinkType::kPopup, .width = 3001, .height = 1501}, markup};
  }

  static void Close(const char* answer) {
    ExpectMessageBox(answer);
    PressAndReleaseKey(VK_ESCAPE);
  }

  static std::string GetText(std::string_view stored) {
    const document::Record record = document::ParseStoredText(stored).value();
    const std::string& text = record.blocks[0].paragraph->text;
    return text.substr(0, text.size() - 1);
  }

  static void OpenNote(uint32_t record, uint32_t offset, const char* text) {
    Document_SetSelection(Text(), record, offset, record, offset);
    const Link note = PopupWith(text);
    const tagTAVLINKA stored = note.ToTavLink();
    ASSERT_TRUE(TavView_ExecuteLink(View(), &stored, {}, true));
    ProcessPendingEvents();
  }

  // Changes a record as another user would: inserts a paragraph before its text, and removes its links and
  // notes unless `keepsLinks` is true.
  static void ChangeElsewhere(uint32_t index, bool keepsLinks) {
    struct Copy {
      tagTAVRECORD* record;
      bool keepsLinks;
    } copy{nullptr, keepsLinks};
    document::SampleInfobase theirs("a.tav", document::SampleInfobase::Existing{});
    const tagTAVID id = theirs.GetRecordId(index);
    RequireSuccess(Tav_OpenPageRecord(theirs.page, &id, &copy.record));
    theirs.Write(copy.record, "new{p}");
    const auto write = [](void* user, uint32_t token, uintptr_t a, uintptr_t b) {
      const auto& [record, keepsAll] = *static_cast<Copy*>(user);
      if (keepsAll || (token != TXR_LINK && token != TXR_NOTE))
        RequireSuccess(Tav_WriteRecordA(record, token, a, b));
      return 1;
    };
    RequireSuccess(Tav_ReadPageRecordsA(theirs.page, index, 1, write, &copy));
    RequireSuccess(Tav_CloseRecord(copy.record, nullptr));
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
  }

  // Saves the infobase, opens it in another session, and returns "link CAPTION WIDTHxHEIGHT TEXT" for each
  // link and "note ..." for each note.
  static std::vector<std::string> Stored() {
    EXPECT_TRUE(TavView_Save(TavView_GetViewData(View())));
    const char* const all = "[include:[partition][universe][fulltext]]";
    tagTAVSESSION* session = nullptr;
    tagTAV* infobase = nullptr;
    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
    RequireSuccess(Tav_CreateSession(&session));
    RequireSuccess(Tav_OpenInfobaseA(session, "a.tav", nullptr, &infobase));
    RequireSuccess(Tav_CreateBinderA(infobase, "", 1, &all, &page, &binder));
    std::vector<std::string> links;
    const auto note = [](void* user, uint32_t token, uintptr_t a, uintptr_t) {
      const auto* link = reinterpret_cast<const tagTAVLINKA*>(a);
      if ((token != TXR_LINK && token != TXR_NOTE) || !link) return 1;
      const common::LinkData data = common::ReadLinkData(*link).value();
      const std::string text =
          link->contentLength ? GetText({static_cast<const char*>(link->content), link->contentLength}) : "";
      static_cast<std::vector<std::string>*>(user)->push_back((token == TXR_NOTE ? "note " : "link ") +
                                                              data.text + " " + std::to_string(data.width) +
                                                              "x" + std::to_string(data.height) + " " + text);
      return 1;
    };
    RequireSuccess(Tav_ReadPageRecordsA(page, 0, GetCount(page).view, note, &links));
    Tav_DestroySession(session);
    return links;
  }
};

TEST_F(Popups, OpenOnTopOfEachOtherAndCloseOnAJump) {
  {
    Book book("a.tav");
    const Link jump({.type = LinkType::kJump, .id = book.names["d3"]});
    book.AddLinks({jump});
    book.AddLinks(
        {{{.type = LinkType::kEndNote, .query = EncodeQuery("link"), .width = 4000, .height = 2000}}});
  }
  Start("a.tav");
  ClickAt(Text(), kLinks + 1, 1);
  const ZWND first = Popup_GetHwnd();
  ASSERT_TRUE(first);
  Wnd_Activate(Frame_GetWindow());
  ClickAt(Text(), kLinks, 1);
  EXPECT_EQ(Popup_GetHwnd(), first) << "what lies under a popup takes no input";
  EXPECT_EQ(Wnd_GetFocus(), GetPopupDocument());
  ClickAt(GetPopupDocument(), 1, 1);
  ASSERT_NE(Popup_GetHwnd(), first);
  PressAndReleaseKey(VK_ESCAPE);
  EXPECT_EQ(Popup_GetHwnd(), first);
  EXPECT_EQ(Wnd_GetFocus(), GetPopupDocument());
  EXPECT_EQ(TavView_GetActiveDocumentCtl(View()), GetPopupDocument());
  ClickAt(GetPopupDocument(), 1, 1);
  ClickAt(GetPopupDocument(), 0, 1);
  EXPECT_FALSE(Popup_GetHwnd());
  EXPECT_EQ(DescribePosition(), "a 3");
  EXPECT_EQ(Wnd_GetFocus(), Text());

  ClickAt(Text(), kLinks + 1, 1);
  TavView_Close(View(), false);
  EXPECT_FALSE(Popup_GetHwnd());
}

TEST_F(Popups, AreSavedInTheirOwnLinkEvenIfTheCaretHasMoved) {
  { Book("a.tav").AddLinks({PopupWith("first"), PopupWith("second"), PopupWith("third")}); }
  Start("a.tav");
  ClickAt(Text(), kLinks, 7);
  ASSERT_EQ(GetShownText(GetPopupDocument()), "second");
  TypeCharacters("the ");
  Document_SetSelection(Text(), 1, 2, 1, 0);
  ExpectMessageBox("Cancel");
  EXPECT_FALSE(TavView_RunQuery(View(), "word1", kAdvancedQuery));
  Close("Yes");
  ASSERT_FALSE(Popup_GetHwnd());

  ClickAt(Text(), kLinks, 0);
  TypeCharacters("not ");
  Close("No");
  ClickAt(Text(), kLinks, 9);
  ExpectDialog(10003, [](ZWND dialog) { TypeInto(dialog, 100, "Mine"), ClickControl(dialog, kIdOk); });
  RunCommand("Set Popup Caption");
  Wnd_Move(Popup_GetHwnd(), {100, 100, 400, 300});
  Close("Yes");
  EXPECT_THAT(Stored(), ElementsAre("link  3001x1501 first", "link Popup 3001x1501 the second",
                                    "link Mine 4500x3000 third"));
  TavView_SetAutoOpenPopups(View(), true);
  EXPECT_TRUE(TavView_RunQuery(View(), "[Popup second]", kAdvancedQuery));
  EXPECT_EQ(GetShownText(GetPopupDocument()), "the second");
}

TEST_F(Popups, AreNeverShownAboveAnotherView) {
  for (const std::string name : {"a", "b"}) Book(name + ".tav").AddLinks({PopupWith("note in " + name)});
  Start("a.tav");
  const ZWND first = View(), second = TavView_Open("b.tav");
  for (const ZWND view : {first, second}) {
    TavView_SetAutoOpenPopups(view, true);
    EXPECT_TRUE(TavView_RunQuery(view, "note", kAdvancedQuery));
    EXPECT_EQ(TavView_GetHwnd(), second);
    EXPECT_EQ(Popup_GetHwnd() != nullptr, view == second);
  }
  EXPECT_EQ(GetShownText(GetPopupDocument()), "note in b");

  ClickAt(GetPopupDocument(), 0, 0);
  TypeCharacters("my ");
  ExpectMessageBox("Cancel");
  Mdi_SetState(second, WindowState::kMinimized);
  ProcessPendingEvents();
  EXPECT_EQ(Mdi_State(second), WindowState::kNormal);
  for (const bool isSaved : {false, true}) {
    ExpectMessageBox(isSaved ? "Yes" : "Cancel");
    PressAndReleaseKey(VK_F6, kCtrlModifier);
    ProcessPendingEvents();
    EXPECT_EQ(TavView_GetHwnd(), isSaved ? first : second);
    EXPECT_EQ(Popup_GetHwnd() == nullptr, isSaved);
  }
}

TEST_F(Popups, SavesANoteAlthoughAnotherUserHasChangedTheRecord) {
  { Book("a.tav").AddLinks({PopupWith("first"), PopupWith("second")}, TXR_NOTE); }
  Start("a.tav");
  OpenNote(kLinks, 6, "second");
  TypeCharacters("my ");
  ChangeElsewhere(kLinks, true);
  Close("Yes");
  EXPECT_FALSE(Popup_GetHwnd());
  EXPECT_THAT(Stored(), ElementsAre("note  3001x1501 first", "note Note 3001x1501 my second"));

  OpenNote(kLinks, 6, "first");
  TypeCharacters("my ");
  ChangeElsewhere(kLinks, false);
  ExpectMessageBox("Yes");
  Close("Cancel");
  EXPECT_TRUE(Popup_GetHwnd());
  ExpectMessageBox("Yes");
  Close("Yes");
  EXPECT_FALSE(Popup_GetHwnd());
  EXPECT_THAT(Stored(), IsEmpty());
  Document_SetSelection(Text(), kLinks + 1, 0, kLinks + 1, 0);
  EXPECT_THAT(GetShownText(Text()), HasSubstr("my first"));
}

TEST_F(Popups, SavesTheFirstNoteAlthoughAnotherUserIsAddingTheField) {
  { Book("a.tav").AddLinks({PopupWith("first")}, TXR_NOTE); }
  Start("a.tav");
  OpenNote(kLinks, 0, "first");
  TypeCharacters("my ");
  document::SampleInfobase theirs("a.tav", document::SampleInfobase::Existing{});
  theirs.AddField("Note", "");
  Close("Yes");
  EXPECT_FALSE(Popup_GetHwnd());
  EXPECT_THAT(Stored(), ElementsAre("note Note 3001x1501 my first"));
}

TEST_F(Popups, SavesTheFirstNoteOfAUserWhoMayOnlyWriteNotes) {
  { Book("a.tav").AddLinks({PopupWith("first")}, TXR_NOTE); }
  Start("a.tav");
  OpenNote(kLinks, 0, "first");
  TypeCharacters("my ");
  mayAddFields = false;
  Close("Yes");
  mayAddFields = true;
  EXPECT_FALSE(Popup_GetHwnd());
  EXPECT_THAT(Stored(), ElementsAre("note Note 3001x1501 my first"));
}

TEST_F(Popups, SetsANewLinkOnTheWordsThatWereSelected) {
  { Book("a.tav").AddLinks({PopupWith("first")}); }
  Start("a.tav");
  const auto make = [](uint32_t from, uint32_t to) {
    Document_SetSelection(Text(), 1, to, 1, from);
    RunCommand("Popup Link");
    TypeCharacters("mine");
  };
  make(6, 16);
  ChangeElsewhere(1, true);
  Close("Yes");
  EXPECT_THAT(Stored(), ElementsAre("link Popup 3375x2250 mine", "link  3001x1501 first"));
  Document_SetSelection(Text(), 1, 12, 1, 12);
  EXPECT_EQ(Document_GetLinkSize(Text()) != 0, true);
}

TEST_F(Popups, OfPicturesDoNotChangeLinksInTheText) {
  tagTAVID gloss{};
  {
    Book book("a.tav");
    gloss = book.AddObject("Named Popup", "Gloss", "", "SZE", "?");
    book.AddLinks({PopupWith("first"), {{.type = LinkType::kNamedPopup, .id = gloss}}});
  }
  Start("a.tav");
  const auto open = [](const Link& link) {
    Document_SetSelection(Text(), kLinks, 2, kLinks, 2);
    const tagTAVLINKA record = link.ToTavLink();
    ASSERT_TRUE(TavView_FollowLink(View(), {&record, {}, DOCUMENT_CLICK_PICTURE}));
    ProcessPendingEvents();
  };
  open(PopupWith("first"));
  EXPECT_TRUE(Document_GetReadOnly(GetPopupDocument()));
  EXPECT_FALSE(Popup_CanSetCaption(Popup_GetHwnd()));
  PressAndReleaseKey(VK_ESCAPE);
  open({{.type = LinkType::kNamedPopup, .id = gloss}});
  TypeCharacters("meaning");
  Close("Yes");
  EXPECT_THAT(Stored(), ElementsAre("link  3001x1501 first", "link  0x0 "));
  open({{.type = LinkType::kNamedPopup, .id = gloss}});
  EXPECT_EQ(GetShownText(GetPopupDocument()), "meaning");
}

TEST_F(Popups, AskBeforeReplacingANamedPopupThatAnotherUserHasSaved) {
  tagTAVID gloss{};
  {
    Book book("a.tav");
    gloss = book.AddObject("Named Popup", "Gloss", document::MakeStoredText("old"), "SZE", "?");
    book.AddLinks({{{.type = LinkType::kNamedPopup, .id = gloss}}});
  }
  Start("a.tav");
  ClickAt(Text(), kLinks, 1);
  TypeCharacters("my ");
  {
    document::SampleInfobase theirs("a.tav", document::SampleInfobase::Existing{});
    const std::string text = document::MakeStoredText("theirs");
    tagTAVOBJECT* object = nullptr;
    RequireSuccess(Tav_OpenObject(theirs.infobase, &gloss, TAVOBJECT_WRITE, &object));
    RequireSuccess(Tav_WriteObject(object, text.data(), static_cast<uint32_t>(text.size())));
    RequireSuccess(Tav_CloseObject(object));
    RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
  }
  const auto stored = [&] { return GetText(dialogs::ReadObjectText(TavView_GetTav(View()), gloss).value()); };
  ExpectMessageBox("Yes");
  Close("No");
  EXPECT_THAT(GetMessageBoxTexts().back(), HasSubstr("another user"));
  EXPECT_TRUE(Popup_GetHwnd());
  EXPECT_EQ(stored(), "theirs");
  ExpectMessageBox("Yes");
  Close("Yes");
  EXPECT_FALSE(Popup_GetHwnd());
  EXPECT_EQ(stored(), "my old");
}

TEST_F(Popups, SaveNamedPopupsAndEndNotesInTheOriginalText) {
  tagTAVID gloss{};
  {
    Book book("a.tav");
    gloss = book.AddObject("Named Popup", "Gloss", "", "SZE", "?");
    book.AddLinks(
        {{{.type = LinkType::kNamedPopup, .id = gloss}},
         {{.type = LinkType::kEndNote, .query = EncodeQuery("word2"), .width = 3000, .height = 1500}}});
  }
  Start("a.tav");
  ClickAt(Text(), kLinks, 1);
  TypeCharacters("meaning");
  Wnd_Move(Popup_GetHwnd(), {100, 100, 400, 300});
  Close("Yes");
  EXPECT_EQ(dialogs::ReadPopupSize(TavView_GetTav(View()), gloss).ToPixels(), (ZSIZE{300, 200}));

  ClickAt(Text(), kLinks, 5);
  TypeCharacters("added ");
  Popup_SetCaption(Popup_GetHwnd(), "See");
  Close("Yes");
  EXPECT_THAT(Stored(), ElementsAre("link  0x0 ", "link See 3000x1500 "));
  ClickAt(Text(), kLinks, 1);
  EXPECT_EQ(GetShownText(GetPopupDocument()), "meaning");
  EXPECT_TRUE(TavView_RunQuery(View(), "added", kAdvancedQuery));
  EXPECT_EQ(DescribePosition(), "a 2 added");
}

// The end note shows records from several places.
TEST_F(Popups, ChangesToRecordsInAnEndNoteCanBeRejected) {
  {
    Book("a.tav").AddLinks({{{.type = LinkType::kEndNote,
                              .query = EncodeQuery("word1 | word4"),
                              .width = 3000,
                              .height = 1500}}});
  }
  Start("a.tav");
  const std::string before = GetShownText(Text());
  TavView_SetUndoLevels(View(), 1);
  const auto replaceAll = [] {
    ClickAt(Text(), Document_GetRecordCount(Text()) - 1, 1);
    Document_SetSelection(GetPopupDocument(), DOCUMENT_END, DOCUMENT_END, 0, 0);
    TypeCharacters("new");
    PressAndReleaseKey(VK_LEFT);
    TypeCharacters("er");
  };
  replaceAll();
  Close("Cancel");
  EXPECT_TRUE(Popup_GetHwnd());
  Close("No");
  EXPECT_FALSE(Popup_GetHwnd());
  EXPECT_EQ(GetShownText(Text()), before);
  replaceAll();
  Close("Yes");
  EXPECT_THAT(GetShownText(Text()), HasSubstr("neerw"));
}

}  // namespace
}  // namespace reader::test
