/*
 * Tests the link dialogs by driving them as a user would, together with the functions behind them
 * that sort names, locate linked infobases and store files. The fixture starts the libraries and
 * creates "own.tav" with two destinations, and each test works on this infobase or on files beside
 * it. Dialogs are modal, so a test first registers a handler with `ExpectDialog`,
 * `ExpectFileDialog` or `ExpectMessageBox`, and then makes the call or the click that opens the
 * window. Numbers such as 10004 and 159 are the IDs of dialogs and controls, and must match the
 * enums in the dialog classes.
 */
#include "dialogs/links/link_target_dialogs.h"

#include <gmock/gmock.h>

#include <fstream>

#include "common/test_message_matching.h"
#include "controls/controls_library_startup.h"
#include "controls/document/testing/sample_infobase.h"
#include "dialogs/links/embedded_file_links.h"
#include "dialogs/links/link_target_dialogs.enu.h"
#include "dialogs/links/linked_infobase_lookup.h"
#include "dialogs/links/popup_size.h"
#include "dialogs/natural_sort_iterator.h"
#include "platform/desk/dialog.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/test_program_recorder.h"
#include "uikit/base/locale_resources.h"
#include "uikit/commands/command_manager.h"
#include "uikit/error/current_error.h"

namespace dialogs {
namespace {

using namespace desk;
using namespace desk::test;
using common::HasMessage;
using document::SampleInfobase;
using testing::HasSubstr;

class LinkDialogs : public DeskTest {
 protected:
  LinkDialogs() {
    uint32_t english = 0x409;
    uikit::g_hinstResource = uikit::Locale_LoadResourceDLL(reinterpret_cast<const void*>(&Tav_Initialize), {},
                                                           "Bqr%s%s", &english, nullptr);
    document::RequireSuccess(Tav_Initialize(english));
    document::RequireSuccess(ZrCtrl_Initialize(english));
    book_.emplace(std::filesystem::absolute("own.tav"));
    for (const char* name : {"Destination 1", "Destination 2"}) book_->AddDestination(name);
    book_->SetRecords({"text"});
    infobase_ = book_->infobase;
  }
  ~LinkDialogs() override {
    // Members are destroyed only after this body has run, so the infobase must be closed
    // explicitly before the libraries are terminated. This is why `book_` is optional.
    book_.reset();
    ZrCtrl_Terminate();
    Tav_Terminate();
  }

  static std::string GetTypedName(ZWND dialog) { return Wnd_GetText(Dlg_GetControl(dialog, 175)); }
  // `button` differs between the dialogs: 159 for jump destinations, 160 for files.
  static void Rename(ZWND dialog, int32_t button, const char* name) {
    ExpectDialog(10003, [name](ZWND rename) {
      TypeInto(rename, 100, name);
      ClickControl(rename, kIdOk);
    });
    ClickControl(dialog, button);
  }

  std::optional<SampleInfobase> book_;
  tagTAV* infobase_ = nullptr;
};

TEST_F(LinkDialogs, ListsSortNumbersByValue) {
  for (const char* name : {"destination 10", "Area 3"}) book_->AddDestination(name);
  tagTAVITERATOR* iterator = nullptr;
  document::RequireSuccess(Tav_CreateDestinationIteratorA(infobase_, "*", &iterator));
  NaturalSortIterator list(iterator);
  char name[TAV_NAME_SIZE];
  std::vector<std::string> names;
  for (int32_t result = list.First(&list, 0, name); result == TAV_OK; result = list.Next(&list, 0, name))
    names.emplace_back(name);
  // As plain text, "destination 10" would come before "Destination 2". By value, 10 follows 2, and
  // the different case of the first letter doesn't matter.
  EXPECT_THAT(names, testing::ElementsAre("Area 3", "Destination 1", "Destination 2", "destination 10"));
  EXPECT_EQ(list.Find(&list, "destination 3", name), TAV_OK);
  // There is no "destination 3", so the search stops at the next name in order, and 10 is the
  // first number after 3.
  EXPECT_STREQ(name, "destination 10");
}

TEST_F(LinkDialogs, ListsLeaveNamesOutEvenIfThereAreTooManyToSort) {
  for (const char* name : {"#first", "entry 7", "entry 7#", "entry 70", "last#"}) book_->AddDestination(name);
  tagTAVITERATOR* iterator = nullptr;
  document::RequireSuccess(Tav_CreateDestinationIteratorA(infobase_, "*", &iterator));
  // The filter leaves out names with "#". The limit of 1 is below the number of names, so the list
  // isn't sorted, but must still apply the filter in each direction.
  NaturalSortIterator list(
      iterator, [](std::string_view name) { return name.find('#') == name.npos; }, 1);
  char name[TAV_NAME_SIZE];
  // Returns the name that the call has moved to, or "" if it fails. The calls share the position
  // in the list, so the order of the checks below matters.
  const auto move = [&](auto function, auto argument) {
    return function(&list, argument, name) == TAV_OK ? std::string(name) : "";
  };
  EXPECT_EQ(move(list.First, 0), "Destination 1");
  EXPECT_EQ(move(list.Last, 0), "entry 70");
  EXPECT_EQ(move(list.Next, 0), "");
  // "entry 7#" exists but is left out, so the search goes on to "entry 70". `Prev` then has to
  // skip it once more on the way back to "entry 7".
  EXPECT_EQ(move(list.Find, "entry 7#"), "entry 70");
  EXPECT_EQ(move(list.Prev, 0), "entry 7");
}

TEST_F(LinkDialogs, ProposesFreeNameAndRenamesAndDeletesDestinations) {
  tagTAVID id{};
  ExpectDialog(10004, [](ZWND dialog) {
    // The fixture has taken the numbers 1 and 2.
    EXPECT_EQ(GetTypedName(dialog), "Destination 3");
    ClickControl(dialog, kIdOk);
  });
  ASSERT_TRUE(JumpDestDialog(nullptr, infobase_, nullptr, &id));

  JumpTarget target{.destination = id};
  ExpectDialog(10004, [](ZWND dialog) {
    EXPECT_EQ(GetTypedName(dialog), "Destination 3");
    Rename(dialog, 159, "Alpha");
    EXPECT_EQ(GetTypedName(dialog), "Alpha");
    EXPECT_EQ(Dlg_Text(dialog, kIdCancel), "Close");
    // Answers the question whether to delete "Alpha". The selection then moves to "Destination 1".
    ExpectMessageBox("Yes");
    ClickControl(dialog, 160);
    EXPECT_EQ(GetTypedName(dialog), "Destination 1");
    ClickControl(dialog, kIdOk);
  });
  ASSERT_TRUE(JumpLinkDialog(nullptr, infobase_, nullptr, &target));
  EXPECT_EQ(target.destination, book_->names["Destination 1"]);
  EXPECT_EQ(Tav_GetDestinationIDA(infobase_, "Alpha", &id), TAV_NOT_FOUND);

  ExpectDialog(10004, [](ZWND dialog) {
    TypeCharacters("Alpha");
    ExpectMessageBox();
    ClickControl(dialog, kIdOk);
    // The message about the unknown name leaves the dialog open, so it has to be canceled.
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_FALSE(JumpLinkDialog(nullptr, infobase_, nullptr, &target));
  EXPECT_THAT(GetMessageBoxTexts().back(), HasMessage(msg::kNoSuchDestination, "bqrenu4"));
}

TEST_F(LinkDialogs, JumpCanLeadToOtherInfobaseAndBack) {
  {
    // The inner block closes this infobase before the dialog opens it.
    SampleInfobase other("other.tav");
    other.AddDestination("Far");
    other.SetRecords({"text"});
  }
  const auto browse = [](ZWND dialog, const char* file) {
    ExpectFileDialog(std::filesystem::absolute(file));
    ClickControl(dialog, 161);
  };
  JumpTarget target;
  ExpectDialog(10004, [&](ZWND dialog) {
    browse(dialog, "other.tav");
    EXPECT_EQ(Dlg_Text(dialog, kSelf), "Jump Link [other.tav]");
    EXPECT_EQ(Dlg_FocusedControlId(dialog), 175);
    EXPECT_FALSE(Dlg_IsEnabled(dialog, 160));
    ClickControl(dialog, kIdOk);
  });
  ASSERT_TRUE(JumpLinkDialog(nullptr, infobase_, nullptr, &target));
  EXPECT_EQ(target.name, "Far");
  EXPECT_FALSE(IsNone(target.infobase));

  target.infobase = {};  // as in links that are created while an infobase is built
  ExpectDialog(10004, [&](ZWND dialog) {
    EXPECT_EQ(GetTypedName(dialog), "Far");
    // Choosing the link's own infobase must remove the locator of "other.tav", or the link would
    // still lead there.
    browse(dialog, "own.tav");
    ClickControl(dialog, kIdOk);
  });
  ASSERT_TRUE(JumpLinkDialog(nullptr, infobase_, nullptr, &target));
  EXPECT_TRUE(IsNone(target.infobase) && target.locator.empty());
  EXPECT_EQ(target.name, "Destination 1");

  // The copy has the same contents but is another file, so the link needs a locator and must not
  // be treated as a link within "own.tav".
  std::filesystem::copy("own.tav", "copy.tav");
  ExpectDialog(10004, [&](ZWND dialog) {
    browse(dialog, "copy.tav");
    ClickControl(dialog, kIdOk);
  });
  ASSERT_TRUE(JumpLinkDialog(nullptr, infobase_, nullptr, &target));
  EXPECT_EQ(target.locator, "copy.tav");
}

TEST_F(LinkDialogs, RelativeLinksStartInFoldersOfMasterAndShadow) {
  for (const char* folder : {"notes", "elsewhere"}) std::filesystem::create_directory(folder);
  // Empty files are enough here, because the lookup goes by their paths.
  for (const char* file : {"both.tav", "notes/both.tav", "notes/mine.tav", "elsewhere/far.tav"})
    std::ofstream(file).flush();
  tagTAVCREATEOPTIONSA options;
  TAV_INIT(options);
  options.flags = TAVCREATE_SHADOW;
  options.master = infobase_;
  tagTAV* shadow = nullptr;
  document::RequireSuccess(
      Tav_CreateInfobaseA(Tav_GetInfobaseSession(infobase_), "notes/own.sdw", &options, &shadow));
  // Closes the shadow at the end of the test, before the fixture closes its master.
  const OtherInfobase owner(shadow);
  const std::string here = std::filesystem::current_path().string() + "/";
  // The master is in the current folder and the shadow in "notes". A file in either folder gets a
  // short link, but "notes/both.tav" can't be shortened: "both.tav" already stands for the file
  // beside the master. "elsewhere" belongs to neither, so its file also keeps the full path.
  struct {
    std::string file, link;
  } const kCases[] = {{"both.tav", "both.tav"},
                      {"notes/mine.tav", "mine.tav"},
                      {"notes/both.tav", here + "notes/both.tav"},
                      {"elsewhere/far.tav", here + "elsewhere/far.tav"}};
  for (const auto& [file, link] : kCases) {
    EXPECT_EQ(GetLocatorForLink(shadow, here + file), link);
    // Compares the files themselves, as the same file can be reached by differently written paths.
    EXPECT_TRUE(std::filesystem::equivalent(FindLinkedInfobase(shadow, link), file)) << file;
  }
}

// On a new computer, the user's home folder often has a different name.
TEST_F(LinkDialogs, FindsInfobasesThatWereMovedTogether) {
  std::filesystem::create_directories("guides/new");
  for (const char* file : {"law.tav", "guides/law.tav", "guides/own.tav", "guides/new/tax.tav"})
    std::ofstream(file).flush();
  // The old folders no longer exist, so the end of each path is tried from the folder of
  // "own.tav". The first link doesn't lead to "own.tav" itself, although the name fits. The second
  // one matches despite its different case. "tax.tav" isn't found without its folders, because
  // subfolders are not searched. In the last case, "law.tav" beside the infobase is preferred to
  // the one in "guides".
  const std::pair<const char*, std::string> cases[] = {
      {"/home/old/guides/own.tav", "guides/own.tav"},
      {"/home/old/books/Guides/new/TAX.tav", "guides/new/tax.tav"},
      {"/home/old/other/tax.tav", ""},
      {"/home/old/other/law.tav", "law.tav"},
      {"/home/old/guides/law.tav", "law.tav"}};
  const std::string here = std::filesystem::current_path().string() + "/";
  for (const auto& [link, file] : cases)
    EXPECT_EQ(FindLinkedInfobase(infobase_, link), file.empty() ? "" : here + file) << link;

  // A nearer folder may contain another edition.
  for (const char* folder : {"notes/2027", "guides/2027"}) {
    std::filesystem::create_directories(folder);
    std::ofstream(folder + std::string("/vat.tav")).flush();
  }
  tagTAVCREATEOPTIONSA options;
  TAV_INIT(options);
  tagTAV* other = nullptr;
  document::RequireSuccess(Tav_CreateInfobaseA(Tav_GetInfobaseSession(infobase_),
                                               (here + "notes/own.tav").c_str(), &options, &other));
  const OtherInfobase owner(other);
  // Seen from "notes", "notes/2027/vat.tav" is nearer, but it shares only the folder "2027" with
  // the link. "guides/2027/vat.tav" shares two folders and is chosen.
  EXPECT_EQ(FindLinkedInfobase(other, "/home/old/guides/2027/vat.tav"), here + "guides/2027/vat.tav");

  // The folder that contains all books still has the same name.
  for (const char* file : {"notes/law.tav", "notes/tax.tav"}) std::ofstream(file).flush();
  const std::string oldFolder = "/home/old/" + std::filesystem::current_path().filename().string();
  // The part of the link behind the common folder leads to "guides/new/tax.tav", which is
  // preferred to the nearer "notes/tax.tav". For "law.tav" no further folder is given, and the
  // file beside the infobase is chosen.
  EXPECT_EQ(FindLinkedInfobase(other, oldFolder + "/guides/new/tax.tav"), here + "guides/new/tax.tav");
  EXPECT_EQ(FindLinkedInfobase(other, oldFolder + "/law.tav"), here + "notes/law.tav");
}

TEST_F(LinkDialogs, CreatesNamedPopupForNewName) {
  tagTAVID made{}, chosen{};
  ExpectDialog(10018, [](ZWND) { TypeCharacters("Gloss"), PressAndReleaseKey(VK_RETURN); });
  ASSERT_EQ(NamedPopupDialog(nullptr, infobase_, nullptr, &made, false), kNewNamedPopup);
  // Starts at 0, so that the comparison fails if the property can't be read; the result of the
  // call isn't checked.
  uint32_t size = 0;
  Tav_ReadPropertyA(infobase_, &made, kObjectProperty, "SZE", &size, sizeof size, nullptr);
  // Two 16-bit numbers in one value: 2250 in the upper half and 3375 in the lower half.
  EXPECT_EQ(size, 2250 << 16 | 3375);
  // With `listOnly`, typing "Other" can't create a popup. The only existing one, "Gloss", is
  // chosen instead.
  ExpectDialog(10018, [](ZWND) { TypeCharacters("Other"), PressAndReleaseKey(VK_RETURN); });
  EXPECT_EQ(NamedPopupDialog(nullptr, infobase_, nullptr, &chosen, true), kExistingNamedPopup);
  EXPECT_EQ(chosen, made);
}

TEST_F(LinkDialogs, AddsFileAndExtractsItUnchanged) {
  // Keeps the copies that `Data_ExecuteLink` makes out of the real cache of the user who runs the
  // tests.
  setenv("XDG_CACHE_HOME", std::filesystem::absolute("cache").c_str(), 1);
  platform::ProgramRecorder programs;
  std::string bytes;
  // Writes the numbers from 0 to 8999 one after the other, 34890 bytes in all. Because the text
  // keeps changing, a lost or exchanged chunk would show in the comparison at the end.
  for (int i = 0; i < 9000; ++i) bytes += std::to_string(i);
  std::ofstream("Übung.txt") << bytes;
  std::ofstream("film").flush();
  // 4294967296 bytes, one more than a 32-bit size can express. Extending the file this way avoids
  // writing that much data.
  std::filesystem::resize_file("film", uint64_t{1} << 32);
  EXPECT_FALSE(Data_AddFile(nullptr, infobase_, "film", "film"));
  EXPECT_THAT(uikit::Brevio_GetError(), HasMessage(msg::kFileIsTooLarge, "bqrenu4"));
  EXPECT_FALSE(Data_AddFile(nullptr, infobase_, "missing", "missing"));
  EXPECT_THAT(uikit::Brevio_GetError(), HasMessage(msg::kCannotReadFile, "bqrenu4"));
  std::ofstream("book.TAV") << "x";
  AllowDialog(10019);
  const auto add = [](ZWND dialog, const char* file) {
    ExpectFileDialog(std::filesystem::absolute(file));
    ClickControl(dialog, 159);
  };
  tagTAVID id{};
  ExpectDialog(10005, [&](ZWND dialog) {
    // The infobase has no files yet, so there is nothing to preview.
    EXPECT_FALSE(Dlg_IsEnabled(dialog, 162));
    // The file contains only "x", so the preview is refused because of the name, whose ending is
    // in capitals.
    add(dialog, "book.TAV");
    ExpectMessageBox();
    ClickControl(dialog, 162);
    EXPECT_THAT(GetMessageBoxTexts().back(), HasMessage(msg::kCannotPreviewInfobase, "bqrenu4"));
    add(dialog, "Übung.txt");
    // The second attempt finds the name taken and must show a message instead of storing the file
    // twice.
    ExpectMessageBox();
    add(dialog, "Übung.txt");
    EXPECT_THAT(GetMessageBoxTexts().back(), HasSubstr("rename it"));
    Rename(dialog, 160, "Exercise");
    EXPECT_EQ(Dlg_Text(dialog, 101), "text/plain");
    SavePng(dialog, "data_link");
    ExpectDialog(150, [](ZWND question) { ClickControl(question, 120); });
    ClickControl(dialog, 162);
    ClickControl(dialog, kIdOk);
  });
  ASSERT_TRUE(Data_LinkDialog(nullptr, infobase_, &id));
  // Renaming the object to "Exercise" changes the name in the list, but not the stored name of the
  // file.
  EXPECT_EQ(Data_GetFileName(infobase_, id), "Übung.txt");
  const std::string call = programs.TakeCalls().at(0);
  // The recorder separates the program from its argument with "|", and the argument is the path of
  // the extracted copy.
  std::ifstream copy(call.substr(call.find('|') + 1));
  EXPECT_EQ(std::string(std::istreambuf_iterator(copy), {}), bytes);
}

TEST_F(LinkDialogs, OmitsCommandsThatLinksCannotRun) {
  const auto command = [](const char* category, const char* name, int32_t kind) {
    return tagZRCMDINFOA{
        .cbSize = sizeof(tagZRCMDINFOA), .lpszCategory = category, .lpszName = name, .nKind = kind};
  };
  tagZRCMDINFOA commands[] = {command("A", "Box", CMDKIND_CONTROL), command("B", "Copy", CMDKIND_BUTTON),
                              command("B", "First", CMDKIND_BUTTON), command("B", "Second", CMDKIND_BUTTON)};
  for (uint32_t i = 0; i < std::size(commands); ++i) {
    // "Copy" is a button like "First" and "Second" and differ from them only in its ID, 2005. The
    // others get 9000, 9002 and 9003.
    commands[i].uCommandID = i == 1 ? 2005 : 9000 + i;
    ASSERT_TRUE(uikit::CmdMgr_RegisterCommand(&commands[i], commands[i].uCommandID, nullptr));
  }
  std::string name;
  ExpectDialog(10027, [](ZWND dialog) {
    EXPECT_FALSE(Dlg_IsEnabled(dialog, kIdOk));
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_FALSE(CommandLinkDialog(nullptr, &name));
  // The search ignores case, and the result has the registered spelling.
  name = "second";
  ExpectDialog(10027, [](ZWND dialog) {
    EXPECT_EQ(List_Count(dialog, 186), 2);
    ClickControl(dialog, kIdOk);
  });
  EXPECT_TRUE(CommandLinkDialog(nullptr, &name));
  EXPECT_EQ(name, "Second");
  // The fixture doesn't clear the command manager, so without this call the commands would remain
  // registered for later tests.
  uikit::CmdMgr_Destroy();
}

TEST_F(LinkDialogs, QuotesProgramsAndRejectsBlankAddresses) {
  std::string text;
  ExpectDialog(10016, [](ZWND dialog) {
    ExpectFileDialog("/bin/sh");
    ClickControl(dialog, 159);
    ClickControl(dialog, kIdOk);
  });
  EXPECT_TRUE(ProgramLinkDialog(nullptr, &text, 1024));
  // "/bin/sh" is often a symbolic link to another shell, such as dash, so only the quotes and the
  // end of the path are checked.
  EXPECT_THAT(text, testing::MatchesRegex("\"/.*sh\""));
  // Has a space and letters outside ASCII, so the path would fall apart without quotes.
  const std::string file = std::filesystem::current_path() / "Łódź à.pdf";
  std::ofstream(file).flush();
  ExpectDialog(10016, [&](ZWND dialog) {
    ExpectFileDialog(file);
    ClickControl(dialog, 159);
    ClickControl(dialog, kIdOk);
  });
  EXPECT_TRUE(ProgramLinkDialog(nullptr, &text, 1024));
  EXPECT_EQ(text, '"' + file + '"');
  ExpectDialog(10024, [](ZWND dialog) {
    // Blanks alone don't count as an address.
    TypeInto(dialog, 100, "  ");
    EXPECT_FALSE(Dlg_IsEnabled(dialog, kIdOk));
    TypeInto(dialog, 100, "www.a.example");
    ClickControl(dialog, kIdOk);
  });
  EXPECT_TRUE(WebLinkDialog(nullptr, infobase_, &text));
  EXPECT_EQ(text, "www.a.example");
}

TEST_F(LinkDialogs, CompletesAddressesOfWebsites) {
  const SampleInfobase book(std::filesystem::absolute("shelf.tav"));
  std::ofstream("Notes.md").flush();
  const std::pair<const char*, const char*> cases[] = {
      {"wikipedia.org", "https://wikipedia.org"},
      {"a-b.example.de/law?x", "https://a-b.example.de/law?x"},
      {"http://example.org", "http://example.org"},
      {"mailto:me@example.org", "mailto:me@example.org"},
      {"notes.md", "notes.md"},
      {"books/law.pdf", "books/law.pdf"},
      {"../law.pdf", "../law.pdf"}};
  for (const auto& [typed, expected] : cases) {
    std::string address;
    // Structured bindings can't be captured by name before C++20, and not by every compiler since,
    // so the pointer is copied into a new variable.
    ExpectDialog(10024, [typed = typed](ZWND dialog) {
      TypeInto(dialog, 100, typed);
      ClickControl(dialog, kIdOk);
    });
    EXPECT_TRUE(WebLinkDialog(nullptr, book.infobase, &address));
    EXPECT_EQ(address, expected);
  }
}

}  // namespace
}  // namespace dialogs
