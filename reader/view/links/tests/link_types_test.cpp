// Tests all types of links with valid and damaged data, and with a malicious infobase.
#include <sys/stat.h>

#include <fstream>

#include "common/test_message_matching.h"
#include "controls/picture_and_object_pane.h"
#include "dialogs/links/link_target_dialogs.enu.h"
#include "dialogs/links/popup_size.h"
#include "platform/desk/dialog.h"
#include "reader/shell/resources/frame.enu.h"
#include "reader/view/links/strings.enu.h"
#include "reader/view/links/tests/link_fixture.h"
#include "reader/view/resources/view.enu.h"
#include "uikit/error/current_error.h"

namespace reader::test {
namespace {

using common::HasMessage;

namespace fs = std::filesystem;

class LinkTypes : public LinkTest {
 protected:
  // A link and what Outcome must return after it was followed. If `question` isn't 0, the link
  // first opens this dialog, which is answered with `button`.
  struct Case {
    Link link;
    std::string outcome;
    int32_t question = 0, button = 0;
  };

  // Creates both infobases and one link of nearly every type. The IDs are copied into the cases
  // before the Books are destroyed, which saves the files, so the reader can open them as soon as
  // this returns.
  std::vector<Case> MakeCases() {
    fs::create_directory("shelf");
    Book one("shelf/one.tav"), two("shelf/Two.tav");
    one.AddPicture("map", 900, 900);
    two.AddPicture("plan", 900, 900);
    const tagTAVID form = one.AddObject("Data", "form", "fill in", "NME", "form.txt");
    const tagTAVID gloss = one.AddObject("Named Popup", "Gloss", document::MakeStoredText("named text"),
                                         "SZE", "\xB8\x0B\xDC\x05");
    // Sizes are stored in units of 1/15 pixel, so 3000 by 1500 must give 200x100, and 4500 must
    // give a width of 300. The locators differ in case, folder and extension, but all of them must
    // find "shelf/Two.tav". In the program link, "%%" stands for the folder of the infobase.
    return {
        {{{.type = LinkType::kJump, .id = one.names["d3"]}}, "one 3"},
        {{{.type = LinkType::kQuery, .query = EncodeQuery("word4"), .showsOnlyHits = true}},
         "one 4 word4, hits only"},
        {{{.type = LinkType::kObject, .id = one.names["map"]}}, "one 0, object"},
        {{{.type = LinkType::kInterJump, .locator = "C:\\BOOKS\\TWO.TAV", .name = "d2"}}, "Two 2"},
        {{{.type = LinkType::kInterQuery, .locator = "two", .query = EncodeQuery("word5")}}, "Two 5 word5"},
        {{{.type = LinkType::kInterObject, .locator = "Two.tav", .name = "plan"}}, "Two 0, object"},
        {{{.type = LinkType::kPopup, .text = "Hint", .width = 3000, .height = 1500}, "own text"},
         "one 0, Hint 200x100 own text"},
        {{{.type = LinkType::kNamedPopup, .id = gloss}}, "one 0, Gloss 200x100 named text"},
        {{{.type = LinkType::kEndNote, .query = EncodeQuery("word1"), .width = 4500, .height = 1500}},
         "one 0, End Note 300x100 word1 everywhere"},
        {{{.type = LinkType::kWeb, .text = "http://a.example"}}, "one 0, xdg-open|http://a.example"},
        {{{.type = LinkType::kProgram, .text = "/bin/sh %%x"}},
         "one 0, /bin/sh|" + currentFolder_ + "/shelf/x",
         kProgramQuestion,
         kIdOk},
        {{{.type = LinkType::kData, .id = form}}, "one 0, xdg-open|form.txt", kOpenFileQuestion, 120},
        {{{.type = LinkType::kCommand, .text = "New Window"}}, "one 0, 2 views"},
    };
  }

  // Describes all visible effects of a link in one string, so that a comparison also reveals
  // effects that a test didn't expect, such as an additional popup or program.
  std::string Outcome() {
    std::string told = DescribePosition();
    if (Document_GetViewRecords(Text()) == DOCUMENT_VIEW_HITS) told += ", hits only";
    if (Wnd_IsVisible(TavView_GetHwnd(View(), KX_CONTROL_OBJECT))) told += ", object";
    if (const ZWND popup = Popup_GetHwnd()) {
      const ZRECT inside = Wnd_GetClientRect(popup);
      told += ", " + Wnd_GetText(popup) + " " + std::to_string(inside.right) + "x" +
              std::to_string(inside.bottom) + " " + GetShownText(GetPopupDocument());
    }
    for (std::string call : programs_.TakeCalls()) {
      // Folder names in the cache vary, so everything from the cache path to the last slash is
      // removed. Only the file name remains, as in "xdg-open|form.txt".
      if (const size_t cache = call.find(currentFolder_ + "/cache/"); cache != call.npos)
        call.erase(cache, call.rfind('/') + 1 - cache);
      told += ", " + call;
    }
    // Counts windows only while "one" is shown. For links to the other infobase, the number
    // depends on whether views are reused, which the test checks separately.
    if (GetBookName(View()) == "one" && ViewSite_GetViews().size() == 2) told += ", 2 views";
    return told;
  }

  // Leaves a single new window at the start of "one" without restarting the reader, so that no
  // popup, query or object of the previous case remains.
  static void StartAgain() {
    Popup_CloseAll();
    if (!ViewSite_GetViews().empty()) TavView_SetActiveView(View(), 0);
    for (const ZWND view : ViewSite_GetViews()) TavView_Close(view, false);
    ASSERT_TRUE(TavView_Open("shelf/one.tav"));
    ProcessPendingEvents();
  }
};

TEST_F(LinkTypes, CanBeFollowedAndUndone) {
  const std::vector<Case> cases = MakeCases();
  Start("shelf/one.tav");
  for (const bool recycle : {true, false}) {
    Frame_SetRecycleView(recycle);
    for (const Case& test : cases) {
      SCOPED_TRACE(common::GetLinkTypeName(test.link.type));
      StartAgain();
      // The answer must be ready before the link is followed, because the question appears during
      // that call.
      if (test.question) ClickInNextDialog(test.question, test.button);
      EXPECT_TRUE(FollowLink(test.link));
      EXPECT_EQ(Outcome(), test.outcome);
      // Relies on the order of the enumeration: types up to kInterObject change what the view
      // shows, and later ones leave nothing for Go Back to undo.
      if (test.link.type > LinkType::kInterObject) continue;
      EXPECT_EQ(ViewSite_GetViews().size(), !recycle && common::IsInterInfobaseLink(test.link.type) ? 2 : 1);
      RunCommand("Go Back");
      // If views aren't reused, Go Back returns to the first window while the second one stays
      // open.
      EXPECT_THAT(Outcome(), testing::AnyOf("one 0", "one 0, 2 views"));
      RunCommand("Go Forward");
      // Go Forward must restore not only the record but also the query, the restriction to hits
      // and the object pane.
      EXPECT_EQ(Outcome(), test.outcome);
    }
  }
}

TEST_F(LinkTypes, LeadFromOnePictureToAnother) {
  tagTAVID map{}, plan{}, shown{};
  {
    Book one("one.tav");
    for (const char* name : {"map", "plan"}) one.AddPicture(name, 900, 900);
    map = one.names["map"];
    plan = one.names["plan"];
  }
  Start("one.tav");
  EXPECT_TRUE(FollowLink({{.type = LinkType::kObject, .id = map}}));
  EXPECT_TRUE(FollowLink({{.type = LinkType::kObject, .id = plan}}));
  RunCommand("Go Back");
  const ZWND pane = TavView_GetHwnd(View(), KX_CONTROL_OBJECT);
  Object_GetObjectID(pane, &shown);
  // Both pictures were shown from the same record, so Go Back must restore the object and not just
  // the record.
  EXPECT_EQ(shown, map);

  // The region in the upper left part of the test picture is a link without a target.
  ExpectMessageBox();
  Click(pane, Wnd_GetClientRect(pane).Center() - ZPOINT{27, 27});
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("Jump link cannot be followed")));
}

TEST_F(LinkTypes, FitObjectsToThePaneIfTheLinkOrTheOptionSaysSo) {
  tagTAVID map{};
  {
    Book one("one.tav");
    one.AddPicture("map", 900, 900);
    map = one.names["map"];
  }
  Start("one.tav");
  // The second pair follows a link that asked for fitting, and shows that this request doesn't
  // carry over to the next object.
  for (const auto& [option, link] : {std::pair(false, true), {false, false}, {true, false}}) {
    TavView_SetObjectFitToWindow(View(), option);
    EXPECT_TRUE(FollowLink({{.type = LinkType::kObject, .id = map, .fitsWindow = link}}));
    EXPECT_EQ(Object_GetFitWindow(TavView_GetHwnd(View(), KX_CONTROL_OBJECT)) != 0, option || link);
    // A link fits only its own object and must not change the user's option.
    EXPECT_EQ(TavView_GetObjectFitToWindow(View()), option);
  }
}

TEST_F(LinkTypes, ShowAMessageIfTheirDataIsTruncated) {
  const std::vector<Case> cases = MakeCases();
  Start("shelf/one.tav");
  for (const Case& test : cases) {
    // Tries every shorter length, from no data at all to one byte less than the complete link.
    for (size_t length = 0; length < test.link.bytes.size(); ++length) {
      SCOPED_TRACE(common::GetLinkTypeName(test.link.type) + std::string(" ") + std::to_string(length));
      Link cut = test.link;
      cut.bytes = {test.link.bytes.begin(), test.link.bytes.begin() + static_cast<ptrdiff_t>(length)};
      // If the data of a link ends with a string, the truncated link may still be valid. In that case, only
      // check that following the link doesn't crash.
      if (common::ReadLinkData(cut.ToTavLink())) {
        AllowUnexpectedDialogs(true);
        FollowLink(cut);
        AllowUnexpectedDialogs(false);
        // With less than 4 bytes, the link is still accepted, but it has neither size nor title
        // and gets the defaults.
        if (cut.type == LinkType::kPopup && length < 4) {
          EXPECT_EQ(Outcome(), "one 0, Popup 225x150 own text");
        }
        // Calls that aren't fetched here would appear in the outcome of the next length.
        programs_.TakeCalls();
        Popup_CloseAll();
        // Reopening the infobase for every length would be slow, so this happens only if the link
        // has changed something.
        if (Outcome() != "one 0") StartAgain();
        continue;
      }
      ExpectMessageBox();
      EXPECT_FALSE(FollowLink(cut));
      EXPECT_EQ(GetMessageBoxTexts().back(),
                uikit::FormatResourceString(msg::kCannotFollowLink, {common::GetLinkTypeName(cut.type)}));
      // A link that is refused must leave the position, the windows and the popups as they were.
      EXPECT_EQ(Outcome(), "one 0");
    }
  }
}

TEST_F(LinkTypes, JumpToMissingBookmarkOpensItsDocument) {
  std::vector<tagTAVID> ids;
  {
    Book one("one.tav");
    for (const char* name : {"#C#.doc", "#page"}) one.AddDestination(name);
    // Only "#page" and "#C#.doc" get a place in a record. The names that are added below exist as
    // destinations but lead nowhere, like bookmarks that are missing from their documents.
    one.SetRecords({"word0", "{dest #page}word1", "{dest #C#.doc}word2"});
    for (const char* name : {"#C#.doc#a#b", "page#top", "#gone.doc#a"}) {
      one.AddDestination(name);
      ids.push_back(one.names[name]);
    }
  }
  Start("one.tav");
  EXPECT_TRUE(FollowLink(Link({.type = LinkType::kJump, .id = ids[0]})));
  // "#C#.doc#a#b" must lead to "#C#.doc". The name contains several "#", so cutting it at the
  // first or the last one wouldn't find the document.
  EXPECT_EQ(DescribePosition(), "one 2");
  EXPECT_TRUE(FollowLink(Link({.type = LinkType::kJump, .id = ids[1]})));
  // "page#top" has no leading "#", but must still find the document "#page".
  EXPECT_EQ(DescribePosition(), "one 1");
  ExpectMessageBox();
  // Neither the bookmark nor its document has a place, so only the message remains.
  EXPECT_FALSE(FollowLink(Link({.type = LinkType::kJump, .id = ids[2]})));
  EXPECT_THAT(GetMessageBoxTexts().back(), HasMessage(msg::kDestinationIsGone, "bqrenu4"));
}

TEST_F(LinkTypes, ReportMissingTargets) {
  { Book one("one.tav"), two("two.tav"); }
  // Creates a file of 0 bytes, which differs from a missing file: the reader must report that it
  // is empty and not ask where it is.
  std::ofstream("empty.tav").flush();
  Start("one.tav");
  const tagTAVID gone{.serial = 999};
  const std::pair<Link, uint32_t> cases[] = {
      {{{.type = LinkType::kJump, .id = gone}}, msg::kDestinationIsGone},
      {{{.type = LinkType::kObject, .id = gone}}, msg::kDestinationIsGone},
      {{{.type = LinkType::kInterObject, .locator = "two.tav", .name = "absent"}}, msg::kDestinationIsGone},
      {{{.type = LinkType::kNamedPopup, .id = gone}}, msg::kDestinationIsGone},
      {{{.type = LinkType::kData, .id = gone}}, msg::kMissingOrDamaged},
      {{{.type = LinkType::kProgram, .text = "no-such-program"}}, msg::kProgramOrFileNotFound},
      {{{.type = LinkType::kWeb, .text = "wikipedia.org"}}, msg::kFileOrAddressNotFound},
      {{{.type = LinkType::kScript, .text = "x"}}, msg::kCannotFollowLink},
      {{{.type = LinkType::kQuery, .query = EncodeQuery("absent")}}, msg::kNoRecordsFound},
      {{{.type = LinkType::kInterJump, .locator = "two.tav", .name = "absent"}}, msg::kNoSuchDestination},
      {{{.type = LinkType::kInterJump, .locator = "empty.tav", .name = "d1"}}, msg::kInfobaseIsEmpty},
      {{{.type = LinkType::kEndNote, .query = EncodeQuery("absent")}}, msg::kNoRecordsFound},
  };
  for (const auto& [link, message] : cases) {
    ExpectMessageBox();
    // The result isn't checked, because some of these links get part of the way, such as one that
    // opens the other infobase but doesn't find the destination.
    FollowLink(link);
    EXPECT_THAT(GetMessageBoxTexts().back(), HasMessage(message, "bqrenu4"));
    // Returns from links that have moved despite the message, so that each case starts at the same
    // position.
    if (DescribePosition() != "one 0") RunCommand("Go Back");
    EXPECT_EQ(DescribePosition(), "one 0");
  }

  const Link moved({.type = LinkType::kInterJump, .locator = "elsewhere.tav", .name = "d1"});
  // An empty answer cancels the file dialog, and the link then fails without a further message.
  ExpectFileDialog("");
  EXPECT_FALSE(FollowLink(moved));
  ExpectFileDialog(currentFolder_ + "/two.tav");
  EXPECT_TRUE(FollowLink(moved));
  RunCommand("Go Back");
  // Go Forward must remember the file that the user chose. A second file dialog would be
  // unexpected here and fail the test.
  RunCommand("Go Forward");
  EXPECT_EQ(DescribePosition(), "two 1");
}

TEST_F(LinkTypes, AskOnceAboutSavingBeforeTheViewIsReused) {
  { Book one("one.tav"), two("two.tav"); }
  Start("one.tav");
  Frame_SetRecycleView(true);
  // Adds a group only to have a change that isn't saved.
  RequireSuccess(Tav_AddGroupA(TavView_GetTav(View()), "unsaved", nullptr, nullptr));
  const Link moved({.type = LinkType::kInterJump, .locator = "elsewhere.tav", .name = "d1"});
  // The target is in the same infobase, so nothing is closed and the reader must not ask.
  EXPECT_TRUE(FollowLink({{.type = LinkType::kInterJump, .locator = "one.tav", .name = "d2"}}));
  // Cancel must end the attempt before the file dialog appears, as none is expected here.
  ExpectMessageBox("Cancel");
  EXPECT_FALSE(FollowLink(moved));
  EXPECT_EQ(DescribePosition(), "one 2");
  // The question about saving comes first and only once, although the link then still has to find
  // its file.
  ExpectMessageBox("No");
  ExpectFileDialog(currentFolder_ + "/two.tav");
  EXPECT_TRUE(FollowLink(moved));
  EXPECT_EQ(DescribePosition(), "two 1");
}

using HostileBook = LinkTest;

TEST_F(HostileBook, CannotStartProgramsWhenItIsOpenedOrSearched) {
  {
    Book book("trap.tav");
    const std::string bait = "{field Popup}bait{/field Popup}";
    const std::string stored = "bait";
    // Gives a link content that contains the searched word in the "Popup" field. The field is
    // looked up in `book.names`, so the content must be made for this infobase.
    const auto baited = [&](const common::LinkData& data) {
      Link link(data);
      link.content = document::MakeStoredText(bait, book.names);
      return link;
    };
    const tagTAVID file = book.AddObject("Data", "file", "x", "NME", "x.txt");
    // Two tokens with five links each give ten records, and each has one hit for "bait". The end
    // note follows as the eleventh.
    for (const uint32_t token : {TXR_LINK, TXR_NOTE}) {
      book.AddLinks({baited({.type = LinkType::kProgram, .text = "/bin/sh"})}, token);
      book.AddLinks({baited({.type = LinkType::kWeb, .text = "http://a.example"})}, token);
      book.AddLinks({baited({.type = LinkType::kData, .id = file})}, token);
      book.AddLinks({baited({.type = LinkType::kCommand, .text = "New Window"})}, token);
      book.AddLinks({baited({.type = LinkType::kQuery, .query = EncodeQuery("bait")})}, token);
    }
    book.AddLinks({baited({.type = LinkType::kEndNote, .query = EncodeQuery("selfish | bait")})});
    book.AddLinks({baited({.type = LinkType::kPopup})});
    // The infobase stores its own query, which the reader runs on opening, so the first hit is
    // reached without any action by the user.
    RequireSuccess(Tav_WritePropertyA(book.infobase, nullptr, 0, "QRY", stored.data(), 4));
  }
  Start("trap.tav");
  // Opening shows hit 1, and each round checks one hit and moves on. The ten hits in these links
  // must not open a popup, and the tenth command reaches the end note.
  for (int i = 0; i < 10; ++i) {
    EXPECT_FALSE(Popup_GetHwnd());
    RunCommand("Next Hit");
  }
  // End notes only show text from the infobase, so they may open by themselves.
  EXPECT_EQ(Popup_GetType(Popup_GetHwnd()), kEndNotePopup);
  EXPECT_THAT(programs_.TakeCalls(), IsEmpty());
  EXPECT_FALSE(fs::exists("cache/brixa"));  // only this folder, because other libraries also use "cache"
  EXPECT_EQ(ViewSite_GetViews().size(), 1);
}

TEST_F(HostileBook, CannotOpenEndlessPopups) {
  {
    Book book("trap.tav");
    // The query of the end note finds the record that contains the end note itself, so its popup
    // would reach the same hit again and open another popup without end.
    Link link({.type = LinkType::kEndNote, .query = EncodeQuery("bait")});
    link.content = document::MakeStoredText("{field Popup}bait{/field Popup}", book.names);
    book.AddLinks({link});
  }
  Start("trap.tav");
  TavView_RunQuery(View(), "bait", kAdvancedQuery);
  ProcessPendingEvents();
  EXPECT_TRUE(Popup_GetHwnd());
  EXPECT_TRUE(Popup_CloseAll());
  RunCommand("Go Back");
  RunCommand("Go Forward");
  // Returning to a hit must not open its popup again after the user has closed it.
  EXPECT_FALSE(Popup_GetHwnd());
}

TEST_F(HostileBook, StartsProgramsOnlyAfterConfirmation) {
  { Book book("trap.tav"); }
  Start("trap.tav");
  ExpectDialog(kProgramQuestion, [](ZWND dialog) {
    EXPECT_EQ(Dlg_Text(dialog, 100), "/bin/sh");
    // Each argument has its own line. The line break within the second one is shown as \x0A, so
    // that it can't pass for the start of another argument.
    EXPECT_EQ(Dlg_Text(dialog, 101), "-c\necho\\x0Arm x");
    SavePng(dialog, "program_question");
    // Enter must choose the button that doesn't start the program, in case the user presses it
    // without reading.
    PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_FALSE(FollowLink({{.type = LinkType::kProgram, .text = "/bin/sh -c \"echo\nrm x\""}}));
  ClickInNextDialog(kAddressQuestion, kIdCancel);
  EXPECT_FALSE(FollowLink({{.type = LinkType::kProgram, .text = "%@ telnet://a.example"}}));
  ClickInNextDialog(kOpenFileQuestion, kIdCancel);
  // A web link can also name a local file, which gets the question for files instead of going
  // straight to the browser.
  EXPECT_FALSE(FollowLink({{.type = LinkType::kWeb, .text = "/bin/sh"}}));
  Frame_SetWebBrowserPath("/bin/sh");
  ExpectMessageBox();
  // The browser would take this address for an option, and "-c" makes a shell run the next
  // argument. The link must be refused without a question.
  EXPECT_FALSE(FollowLink({{.type = LinkType::kWeb, .text = "-c x"}}));
  EXPECT_THAT(programs_.TakeCalls(), IsEmpty());
  EXPECT_TRUE(FollowLink({{.type = LinkType::kProgram, .text = "%@www.a.example"}}));
  EXPECT_THAT(programs_.TakeCalls(), ElementsAre("/bin/sh|http://www.a.example"));

  // The beeps are counted from here, because earlier messages may have added some.
  const int32_t beeps = CountBeeps();
  EXPECT_TRUE(FollowLink({{.type = LinkType::kCommand, .text = "Go Forward"}}));
  // The command is known but disabled, since there is nothing to go forward to. The link itself
  // succeeds, and the reader only beeps.
  EXPECT_EQ(CountBeeps(), beeps + 1);
  ExpectMessageBox();
  EXPECT_FALSE(FollowLink({{.type = LinkType::kCommand, .text = "Fly"}}));
  EXPECT_THAT(GetMessageBoxTexts().back(), HasSubstr("\"Fly\""));
}

TEST_F(HostileBook, FilesAreOpenedInSeparateFolders) {
  tagTAVID id{};
  // Writes an edition of an infobase with one embedded file, and saves the ID of this file next to
  // it, because the next call overwrites `id`.
  const auto publish = [&](const std::string& name, const std::string& content, uint64_t time) {
    fs::remove(name + ".tav");
    // The infobase hasn't been saved yet, so the object gets the same ID each time.
    Book book(name + ".tav", Book::Unsaved{});
    id = book.AddObject("Data", "file", content, "NME", "../../.profile.txt");
    RequireSuccess(
        Tav_WritePropertyA(book.infobase, &id, dialogs::kObjectProperty, "TME", &time, sizeof time));
    book.SetRecords({"text"});
    std::ofstream(name + ".id").write(reinterpret_cast<const char*>(&id), sizeof id);
  };
  publish("one", "one", uint64_t{1} << 62);  // the publisher's clock was ahead
  publish("two", "two", 0);
  const auto open = [&](const std::string& book) {
    std::ifstream(book + ".id").read(reinterpret_cast<char*>(&id), sizeof id);
    ClickInNextDialog(kOpenFileQuestion, 120);
    EXPECT_TRUE(FollowLink({{.type = LinkType::kData, .id = id}}));
    const std::string call = programs_.TakeCalls().at(0);
    // The recorded call has the form "program|argument", so the path starts after the bar.
    return fs::path(call.substr(call.find('|') + 1));
  };
  const auto contentOf = [](const fs::path& path) {
    // The temporary stream lives until the end of the return statement, so its buffer is still
    // valid while the string is built.
    return std::string(std::istreambuf_iterator(std::ifstream(path).rdbuf()), {});
  };
  Start("one.tav");
  const fs::path first = open("one");
  // The stored name was "../../.profile.txt". Neither its folders nor the leading dot may survive,
  // so the file can't leave its folder or become a hidden one.
  EXPECT_EQ(first.filename(), "profile.txt");
  EXPECT_EQ(first.parent_path().parent_path(), currentFolder_ + "/cache/brixa");
  EXPECT_EQ(fs::status(first).permissions(), fs::perms::owner_read | fs::perms::owner_write);
  EXPECT_EQ(fs::status(first.parent_path()).permissions(), fs::perms::owner_all);
  EXPECT_EQ(contentOf(first), "one");
  std::ofstream(first) << "filled in";
  // The user's changes must survive a second opening, although the infobase claims a time that is
  // far later than that of the changed file.
  EXPECT_EQ(contentOf(open("one")), "filled in");
  TavView_Open("two.tav");
  EXPECT_EQ(contentOf(open("two")), "two");

  // Two editions of an infobase may use the same ID for different files.
  const tagTAVID former = id;
  // Both editions have the time 1, so the second one can only be told from the first by something
  // other than its time.
  const std::pair<const char*, uint64_t> editions[] = {{"2nd", 1}, {"third", 1}};
  for (const auto& [content, time] : editions) {
    // The view must be closed first, because `publish` deletes the file and writes it again.
    TavView_Close(View(), false);
    publish("two", content, time);
    // Without equal IDs, the rest of the loop wouldn't test what it is meant to.
    ASSERT_EQ(id, former);
    TavView_Open("two.tav");
    EXPECT_EQ(contentOf(open("two")), content);
  }
}

TEST_F(HostileBook, FilesFromAProtectedInfobaseAreDeletedOnClosing) {
  constexpr int32_t kPassPhraseDialog = 10023;
  tagTAVID id{};
  {
    Book book("secret.tav");
    id = book.AddObject("Data", "file", "plan", "NME", "plan.txt");
    RequireSuccess(Tav_ChangePassPhraseA(book.infobase, "", "sesame"));
    RequireSuccess(Tav_CommitA(book.infobase, nullptr, nullptr));
    // The shadow has no pass phrase of its own here, but must be treated as protected because of
    // its master. The master has to stay open until the shadow is saved and closed.
    const tagTAVCREATEOPTIONSA options{
        .size = sizeof options, .flags = TAVCREATE_SHADOW, .master = book.infobase};
    tagTAV* shadow = nullptr;
    RequireSuccess(
        Tav_CreateInfobaseA(Tav_GetInfobaseSession(book.infobase), "shadow.sdw", &options, &shadow));
    RequireSuccess(Tav_CommitA(shadow, nullptr, nullptr));
    Tav_CloseInfobase(shadow);
  }
  { Book book("open.tav"); }
  setenv("TEMP", currentFolder_.c_str(), 1);
  // Stands for the folder of a reader that was ended before it could clean up. The next start must
  // remove it.
  fs::create_directory("brixa_temporary_killed");
  fs::permissions("brixa_temporary_killed", fs::perms::owner_all);
  Start("open.tav");
  EXPECT_FALSE(fs::exists("brixa_temporary_killed"));
  for (const char* name : {"secret.tav", "shadow.sdw"}) {
    SCOPED_TRACE(name);
    ExpectDialog(kPassPhraseDialog,
                 [](ZWND dialog) { TypeInto(dialog, 100, "sesame"), ClickControl(dialog, kIdOk); });
    ASSERT_TRUE(TavView_Open(name));
    ClickInNextDialog(kOpenFileQuestion, 120);
    ASSERT_TRUE(FollowLink({{.type = LinkType::kData, .id = id}}));
    const std::string call = programs_.TakeCalls().at(0);
    const fs::path copy = call.substr(call.find('|') + 1);
    EXPECT_EQ(fs::file_size(copy), 4);
    // The file is deleted when its window is closed, so it must be read-only. Otherwise, users could lose
    // changes that they save to it.
    EXPECT_EQ(fs::status(copy).permissions(), fs::perms::owner_read);
    TavView_Close(View(), false);
    // Not only the file but also the temporary folder two levels above it must disappear.
    EXPECT_FALSE(fs::exists(copy.parent_path().parent_path()));
  }
  // Files from protected infobases must not reach the cache, where they would remain.
  EXPECT_FALSE(fs::exists("cache/brixa"));
  unsetenv("TEMP");
}

}  // namespace
}  // namespace reader::test
