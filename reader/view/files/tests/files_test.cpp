/*
 * Drives the import, export and shortcut commands through the real main window, and judges them by
 * exported text, record counts, levels and message boxes. The fixture writes a five-record
 * infobase, starts the application on it and keeps its view. Tests then put the caret somewhere,
 * announce the dialogs they expect and call Run, which fills in the file dialog. Dialogs must be
 * announced before the command, because they are answered while it is still running. Exported
 * sends the result through the text filter and returns it as words, so that a sample record shows
 * up as one list element.
 */
#include "reader/view/file_commands.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <QDialog>
#include <QImage>
#include <QTimer>
#include <csignal>
#include <fstream>
#include <random>

#include "common/link_data.h"
#include "common/test_message_matching.h"
#include "controls/contents.h"
#include "controls/document/testing/sample_infobase.h"
#include "controls/document_editing_api.h"
#include "filters/filter_framework_interface.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/test_process.h"
#include "reader/editing/export_dialog/export_dialog.enu.h"
#include "reader/shell/app/frame_window_procedure.h"
#include "reader/shell/app/reader_startup.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/files/filter_runs/strings.enu.h"
#include "reader/view/files/import_export_filter_list.h"
#include "reader/view/files/strings.enu.h"
#include "uikit/dialog/common_dialogs.h"
#include "uikit/error/current_error.h"
#include "uikit/progress/progress_dialog.h"

namespace reader {
namespace {

using namespace desk;
using namespace desk::test;
using namespace shell;
using common::HasMessage;
using testing::ElementsAre;
using testing::HasSubstr;
using Texts = std::vector<std::string>;

constexpr uint32_t kImport = 1504, kExport = 1505, kCreateShortcut = 1537;
constexpr int kExportPage = 181, kRange = 175;

// Paths typed into the file dialog are absolute, so that they don't depend on the folder that it
// shows. They also match the full paths in messages and links.
std::string Here(const std::string& name) {
  return std::filesystem::absolute(name);
}

// Splits at white space. A missing file gives an empty list and no error, which lets a test add up
// the words of two places where the export may have ended.
Texts GetWords(const std::string& name) {
  std::ifstream file(name);
  return {std::istream_iterator<std::string>(file), {}};
}

// Returns random text, which can't be compressed. 40 records already need several pages.
Texts GetLongRecords(size_t count) {
  // The fixed seed gives the same text in each run. A record is 200 letters without a space, so
  // GetWords returns it as one word, and the number of words equals the number of intact records.
  Texts records(count);
  std::mt19937 random(1);
  for (std::string& record : records)
    while (record.size() < 200) record += static_cast<char>('a' + random() % 26);
  return records;
}

// The records are numbered from 0: Trees 0, Oaks 1, acorn 2, Ashes 3, key 4. Trees is the Part,
// Oaks and Ashes are its Chapters. The positions and paths in the tests follow from this.
class Files : public DeskTest {
 protected:
  Files() {
    Tav_Initialize(0x409);
    {
      // The block ends the sample's lifetime before the application opens the same file.
      document::SampleInfobase book("book.tav");
      book.AddLevel("Part", "");
      book.AddLevel("Chapter", "");
      book.SetRecords({"{level Part}Trees", "{level Chapter}Oaks", "acorn", "{level Chapter}Ashes", "key"});
    }
    otherUser_.emplace(platform::TestProcess::Steps{[] {
      // The object is deliberately not deleted, so the infobase stays open in the other process
      // after the step has returned.
      new document::SampleInfobase("book.tav", document::SampleInfobase::Existing());
      return 0;
    }});
    const std::vector<std::string> arguments{"-l1033", "book.tav"};
    // The three calls build on each other, and the first failure stops the chain. A constructor
    // can't use ASSERT, which returns from its function, so a failure is thrown.
    if (!Brevio_LoadResources(arguments) || !Brevio_InitializeApplication() ||
        !Brevio_InitializeInstance(arguments))
      throw std::runtime_error(uikit::Brevio_GetError());
    // Otherwise the welcome dialog could come up in the middle of a test, as a dialog that nobody
    // expects.
    Frame_CancelScheduledWelcomeDialog();
    Wnd_Activate(Frame_GetWindow());
    ProcessPendingEvents();
    view_ = TavView_GetActive();
    // Allowed, not expected: whether progress is shown depends on how long a filter runs.
    AllowDialog(uikit::kProgressDialog);
  }
  ~Files() override {
    Brevio_CleanupInstance();
    Tav_Terminate();
  }

  // There is no window manager during tests, so the main window must be activated again after each dialog.
  static void Command(uint32_t id) {
    Wnd_Activate(Frame_GetWindow());
    ASSERT_TRUE(WaitUntil([] { return TavView_GetActive(kNeedsDocumentFocus) != nullptr; }));
    Wnd_Send(Frame_GetWindow(), WM_COMMAND, id);
    ProcessPendingEvents();
  }

  // Runs Import or Export, and chooses the file type that belongs to this filter. `more` can change the
  // additional options in the file dialog.
  static void Run(
      uint32_t command, const char* tool, const std::string& name,
      const std::function<void(ZWND)>& more = [](ZWND) {}) {
    // The position of the key in the list of tools is used as the index in the dialog's list of
    // file types, so both must have the same order. An unknown key gives the size of the list as
    // its position, which the assertion catches and answers with the keys that exist.
    std::string error;
    const Texts keys = ListTools(command == kImport ? FLTTYPE_FROM : FLTTYPE_TO, &error)->keys;
    const auto type = std::ranges::find(keys, tool) - keys.begin();
    ASSERT_LT(type, std::ssize(keys)) << testing::PrintToString(keys);
    ExpectDialog(kFileDialog, [&](ZWND dialog) {
      // The name field has the focus when the dialog opens. It is remembered first, because `more`
      // may move the focus, as the test of the ranges does.
      const ZWND nameField = Wnd_GetFocus();
      more(Wnd_FindById(dialog, kExportPage));
      List_Select(dialog, kIdFileType, static_cast<int>(type));
      Wnd_SetText(nameField, Here(name));
      auto* const files = Wnd_GetWidgetAs<QDialog>(dialog);
      files->accept();
      if (files->isVisible()) files->reject();  // the dialog has rejected the file name and must be closed
    });
    Command(command);
  }

  // Returns the levels of all headings above the record and of the record itself, such as "Part/Chapter/".
  std::string GetLevelPath(uint32_t record) {
    tagTAVID id;
    std::string path;
    tagTAVPAGE* const page = Document_GetBinderPage(view_->document);
    Tav_GetRecordID(page, record, &id);
    // The callback is a plain function pointer, so the lambda can't capture anything: the path
    // comes in through `user`, and the infobase through the active view. Returning 1 goes on to
    // the next level. For acorn, the result is "Part/Chapter/".
    Tav_EnumParentsA(
        page, &id,
        [](void* user, const tagTAVID* level, const tagTAVID*, const char*, uint32_t) {
          char name[TAV_NAME_SIZE];
          Tav_GetLevelNameA(TavView_GetActive()->infobase.get(), level, name);
          *static_cast<std::string*>(user) += std::string(name) + "/";
          return 1;
        },
        &path);
    return path;
  }

  Texts Exported(const std::function<void(ZWND)>& more = [](ZWND) {}) {
    // Without this, the export would ask whether to replace the file, and a failed export would
    // pass off the words of the previous one as its own.
    std::filesystem::remove("out.txt");
    Run(kExport, kText, "out", more);
    return GetWords("out.txt");
  }

  // Creates copies of an infobase, each with a different damaged page, and exports their text. Leaves out
  // copies that can't be opened. Calls `check` after each export, with the name of the copy.
  void ExportDamagedCopies(const std::string& book,
                           const std::function<void(const std::string& name)>& check) {
    // Page 0 is left alone, and one byte is overwritten in each of the others. For page 2 that is
    // the byte at 2 * 4096 + 1000 = 9192. The original stays intact, since each round works on a
    // fresh copy.
    constexpr int64_t kPageSize = 4096;
    const auto pages = static_cast<int64_t>(std::filesystem::file_size(book + ".tav")) / kPageSize;
    // Which messages appear depends on what the damaged page held, so none can be announced.
    AllowUnexpectedDialogs(true);
    for (int64_t page = 1; page < pages; ++page) {
      const std::string name = "damaged" + std::to_string(page);
      std::filesystem::copy(book + ".tav", name + ".tav");
      // Opening for reading as well as writing keeps the contents; with `out` alone, the file
      // would be emptied.
      std::fstream(name + ".tav", std::ios::in | std::ios::out | std::ios::binary)
              .seekp(page * kPageSize + 1000)
          << '!';
      // The copy takes the place of the previous one in the same window, so that view_ and the
      // export that follows refer to it.
      if (!TavView_Open(view_->window, name + ".tav")) continue;
      Run(kExport, kText, name);
      check(name);
    }
  }

  // Clicks Cancel as soon as a progress dialog processes events.
  void CancelSoon() {
    // The timer has to run before the command, which doesn't return until the filter has finished.
    // With an interval of 0 it fires whenever events are processed, and looks for the progress
    // dialog until there is one.
    QObject::connect(&timer_, &QTimer::timeout, [this] {
      for (const ZWND window : Wnd_Children(nullptr)) {
        if (Wnd_GetId(window) != uikit::kProgressDialog) continue;
        // Stopped before Cancel is sent, so that handling the click can't bring about another one.
        timer_.stop();
        return void(Wnd_Send(window, WM_COMMAND, MakeCommandParam(kIdCancel, kClicked)));
      }
    });
    timer_.start(0);
  }

  QTimer timer_;
  static constexpr const char *kText = "Text", *kFlat = "BrixaFlatFile";
  std::optional<platform::TestProcess> otherUser_;  // another user's process, which opens the infobase when
                                                    // its only step is run
  tagTAVVIEW* view_ = nullptr;
};

// The first import finds the caret at the very start and comes before Trees. That moves acorn from
// 2 to 3, so the second import, with the caret inside record 3, lands between acorn and Ashes. Two
// imports of one record make 5 + 2 = 7.
TEST_F(Files, ImportsAfterTheCurrentRecordOrAtTheStart) {
  std::ofstream("in.txt") << "new\n";
  Run(kImport, kText, "in.txt");
  Document_SetSelection(view_->document, 3, 1, 3, 1);
  Run(kImport, kText, "in.txt");
  EXPECT_THAT(Exported(), ElementsAre("new", "Trees", "Oaks", "acorn", "new", "Ashes", "key"));
  EXPECT_EQ(Document_GetRecordCount(view_->document), 7u);
  // An import must leave the infobase's events switched on again.
  EXPECT_FALSE(Tav_GetSuspendEvents(view_->infobase.get()));
}

TEST_F(Files, ImportTakesThePlaceOfRecordsThatWereJustDeleted) {
  std::ofstream("in.txt") << "new\n";
  // The selection runs from the start of one record to the start of another, so that whole records
  // disappear and no empty one stays behind. deleteChapter(1, 3) removes Oaks and acorn.
  const auto deleteChapter = [&](uint32_t first, uint32_t next) {
    Document_SetSelection(view_->document, first, 0, next, 0);
    Document_Delete(view_->document, 1, 1);
  };
  // After this, the caret is at the start of Ashes, and by the usual rule the import would follow
  // Ashes. It has to fill the gap after Trees instead.
  deleteChapter(1, 3);
  Run(kImport, kText, "in.txt");
  EXPECT_THAT(Exported(), ElementsAre("Trees", "new", "Ashes", "key"));
  // The caret is somewhere else.
  deleteChapter(1, 2);
  // Moving the caret gives up the gap. It is now in key, the last of three records, so the text
  // goes to the end.
  Document_SetSelection(view_->document, 2, 1, 2, 1);
  Run(kImport, kText, "in.txt");
  EXPECT_THAT(Exported(), ElementsAre("Trees", "Ashes", "key", "new"));
  // The records are back.
  deleteChapter(1, 2);
  // Undo brings Ashes back, so there is no gap to fill. The caret at the start of record 2 is not
  // at the start of the document, and the import comes behind key.
  Document_Undo(view_->document);
  Document_SetSelection(view_->document, 2, 0, 2, 0);
  Run(kImport, kText, "in.txt");
  EXPECT_THAT(Exported(), ElementsAre("Trees", "Ashes", "key", "new", "new"));
}

TEST_F(Files, ReplacedChapterKeepsItsLevelAfterAnEmptyChapter) {
  std::ofstream("in.rtf") << R"({\rtf1{\stylesheet{\s1\outlinelevel0 Top;}}\pard\s1\outlinelevel0 New\par})";
  tagTAVPAGE* const page = Document_GetBinderPage(view_->document);
  // Deletes acorn, which leaves Oaks without text and makes Ashes record 2. The same selection
  // then deletes Ashes, and this is the gap that the import fills.
  Document_SetSelection(view_->document, 2, 0, 3, 0);  // the only text of the chapter "Oaks"
  Document_Delete(view_->document, 1, 1);
  Document_SetSelection(view_->document, 2, 0, 3, 0);
  Document_Delete(view_->document, 1, 1);
  Run(kImport, "RTF", "in.rtf");
  int parents = 0;
  tagTAVID id;
  Tav_GetRecordID(page, 2, &id);
  Tav_EnumParentsA(
      page, &id,
      [](void* user, const tagTAVID*, const tagTAVID*, const char*, uint32_t) {
        ++*static_cast<int*>(user);
        return 1;
      },
      &parents);
  // New stands for the deleted Ashes, so it must be a Chapter in the Part: two levels. A third
  // would mean that it had become a part of the empty chapter Oaks.
  EXPECT_EQ(parents, 2);
  EXPECT_THAT(Exported(), ElementsAre("Trees", "Oaks", "New", "key"));
}

// An import can't be undone, so older steps must go as well: they would be applied to positions
// that have shifted.
TEST_F(Files, UndoAppliesOnlyToChangesAfterAnImport) {
  std::ofstream("in.txt") << "new\n";
  const auto canUndo = [&] { return Document_CanUndo(view_->document) != 0; };
  Document_SetSelection(view_->document, 4, 0, 4, 0);
  TypeCharacters("old ");
  EXPECT_TRUE(canUndo());
  Run(kImport, kText, "in.txt");
  EXPECT_FALSE(canUndo());
  // The caret is at the end of the imported text, so this makes "newer". Undo takes back these two
  // letters and must stop there, which leaves "new" and also "old".
  TypeCharacters("er");
  EXPECT_TRUE(canUndo());
  Document_Undo(view_->document);
  EXPECT_THAT(Exported(), ElementsAre("Trees", "Oaks", "acorn", "Ashes", "old", "key", "new"));
}

TEST_F(Files, InsertsTheNextImportAfterThePreviousOne) {
  for (const char* name : {"b", "a", "c"}) {
    std::ofstream file(std::string(name) + ".txt");
    // The blank lines separate the records, so a file gives 60 of them, and the last one, such as
    // "b60", is three characters long. This is the caret position 3 below.
    for (int line = 1; line <= 60; ++line) file << name << line << "\n\n";
  }
  const auto import = [&](const char* name) {
    Run(kImport, kText, name);
    return std::tuple(Document_GetTopVisibleRecord(view_->document), Document_GetCaretRecord(view_->document),
                      Document_GetCaretPos(view_->document));
  };
  // The first import fills records 0 to 59 and is shown from its start. The second continues at 60
  // and ends at 119, although the caret was not moved in between.
  EXPECT_EQ(import("b.txt"), std::tuple(0u, 59u, 3u));
  EXPECT_EQ(import("a.txt"), std::tuple(60u, 119u, 3u));
  ASSERT_TRUE(TavView_Query(view_->window, "b60", kAdvancedQuery));
  TavView_ViewRecords(view_->window, kViewRecordsWithHits);
  // The view shows only records with hits, and b60 is the only one, so it is number 0. The new
  // records are shown too, although they have no hit, and count as 1 to 60.
  EXPECT_EQ(import("c.txt"), std::tuple(1u, 60u, 3u));  // after the record with the hit
}

TEST_F(Files, ImportedDocumentBecomesAChapterUnlessItIsInsertedInOne) {
  std::ofstream("in.rtf") << R"({\rtf1{\stylesheet{\s1\outlinelevel0 Judgement;}{\s2\outlinelevel1 Reason;}})"
                          << R"(\pard\s1\outlinelevel0 A\par\pard\s2\outlinelevel1 B\par\pard c\par})";
  // Both times the caret is in the last record: 4 is key, and after three more records it is 7.
  // The third record of the import must then have a path made of the infobase's own levels.
  for (const uint32_t last : {4, 7}) {
    Document_SetSelection(view_->document, last, 1, last, 1);
    Run(kImport, "RTF", "in.rtf");
    EXPECT_EQ(GetLevelPath(last + 3), "Part/Chapter/");
  }
  // Now the caret is in acorn, inside the chapter Oaks. The import takes the places 3 to 5 and
  // brings its own two levels below that chapter. Record 6 is Ashes, which must keep its place in
  // the hierarchy.
  Document_SetSelection(view_->document, 2, 1, 2, 1);
  Run(kImport, "RTF", "in.rtf");
  EXPECT_EQ(GetLevelPath(5), "Part/Chapter/Judgement/Reason/");
  EXPECT_EQ(GetLevelPath(6), "Part/Chapter/");
}

TEST_F(Files, ImportAfterQueryForChaptersKeepsFormatOfOtherText) {
  std::ofstream("in.rtf")
      << R"({\rtf1{\stylesheet{\fs60 Normal;}{\s1\outlinelevel0\fs80 Part;}}a\par\pard\s1 B\par})";
  // Reads the sizes from the definitions of the levels and not from any text. They are compared
  // before and after, so the test doesn't depend on the actual values.
  const auto getFontSizes = [&] {
    std::vector<int32_t> sizes;
    for (const char* name : {"Normal Level", "Part"}) {
      tagTAVID level;
      // The structures carry their own size, which has to be set before the call.
      tagTAVSTYLE next{sizeof next};
      tagTAVPARA paragraph{sizeof paragraph};
      tagTAVCHARA characters{sizeof characters};
      EXPECT_EQ(Tav_GetLevelIDA(view_->infobase.get(), name, &level), 0);
      EXPECT_EQ(Tav_ReadLevelA(view_->infobase.get(), &level, &next, &paragraph, &characters), 0);
      sizes.push_back(characters.fontSize);
    }
    return sizes;
  };
  const std::vector<int32_t> sizes = getFontSizes();
  // The file defines other sizes for styles that match these levels. The query names a level too,
  // and it must not make the import take over the file's formats.
  ASSERT_TRUE(TavView_Query(view_->window, "[Partition Part] acorn", kAdvancedQuery));
  Run(kImport, "RTF", "in.rtf");
  EXPECT_EQ(getFontSizes(), sizes);
}

// The document's own levels have the same names as those of the infobase, and the last one is a heading.
TEST_F(Files, ImportedDocumentsBelongToTheHeadingAboveThem) {
  std::ofstream("in.rtf") << R"({\rtf1{\stylesheet{\s1\outlinelevel0 Part;}{\s2\outlinelevel1 Chapter;}})"
                          << R"(\pard\s1\outlinelevel0 A\par\pard b\par\pard\s2\outlinelevel1 C\par})";
  // Appends a second Part, Minutes, as record 5, and behind it an empty record 6 that holds the
  // caret. The count is then 7, which is also the number that the first imported record gets.
  Document_SetSelection(view_->document, 4, DOCUMENT_END, 4, DOCUMENT_END);
  PressAndReleaseKey(VK_RETURN, kCtrlModifier | kShiftModifier);
  TypeCharacters("Minutes");
  tagTAVID part;
  Tav_GetLevelIDA(view_->infobase.get(), "Part", &part);
  ASSERT_EQ(Document_SetLevel(view_->document, &part), 0);
  Document_SetSelection(view_->document, 5, DOCUMENT_END, 5, DOCUMENT_END);
  PressAndReleaseKey(VK_RETURN, kCtrlModifier | kShiftModifier);
  const uint32_t first = Document_GetRecordCount(view_->document);
  // The file brings three records, so the second import starts at first + 3. Its predecessor ends
  // with a heading, and it must not slip below that one.
  for (const uint32_t start : {first, first + 3}) {
    Run(kImport, "RTF", "in.rtf");
    EXPECT_EQ(GetLevelPath(start), "Part/Chapter/");
    // The file's heading A becomes a Chapter of Minutes. Its lower level has a name that the
    // infobase already uses, so it gets a number.
    EXPECT_EQ(GetLevelPath(start + 2), "Part/Chapter/Chapter (2)/");
  }
}

TEST_F(Files, ImportedBookmarksAreKeptApartFromTheOwnOnes) {
  // Both infobases define both bookmarks, but own.tav has no text marked Deleted. So Mark is in
  // use and the imported one is renamed, while Deleted is free and can be taken over.
  for (const auto& [name, text] : {std::pair("own.tav", "{bookmark Mark}own"),
                                   {"other.tav", "{bookmark Mark}{bookmark Deleted}other"}}) {
    document::SampleInfobase book(name);
    for (const char* bookmark : {"Mark", "Deleted"}) book.AddBookmark(bookmark);
    book.SetRecords({text});
    // Without the commit, the file might lack the records when it is opened next.
    Tav_CommitA(book.infobase, nullptr, nullptr);
  }
  TavView_Open("own.tav");
  Run(kImport, "Infobase", "other.tav");
  Run(kExport, kFlat, "all.tmf");
  std::ifstream file("all.tmf");
  EXPECT_THAT((std::string{std::istreambuf_iterator(file), {}}),
              testing::EndsWith("<RD><BK:\"Mark (2)\"><BK:Deleted>other\r\n<RD><BK:Mark>own"));
}

// Readers may have chosen the same name for highlighters with different meanings.
TEST_F(Files, ImportedHighlightsKeepTheirColor) {
  const auto makeBook = [](const std::string& name, const char* color) {
    document::SampleInfobase book(name + ".tav");
    for (const char* highlighter : {"Mark", "Unused"}) book.AddHighlighter(highlighter, color);
    book.SetRecords({"{highlighter Mark}" + name + "{/highlighter Mark}"});
    Tav_CommitA(book.infobase, nullptr, nullptr);
  };
  // All five define Mark, in three different looks. The name of the infobase is also its text,
  // which shows where a record in the export comes from.
  for (const auto& [name, color] : {std::pair("own", "back=1"),
                                    {"same", "back=1"},
                                    {"two", "back=2"},
                                    {"three", "back=3"},
                                    {"too", "back=2"}})
    makeBook(name, color);
  TavView_Open("own.tav");
  // The order matters: too brings the second look and gets "Mark (2)", three gets "Mark (3)". Then
  // two has the look of "Mark (2)" and must share it, and same shares the own Mark. Each import
  // follows the previous one, and all come before own.
  for (const char* name : {"too.tav", "three.tav", "two.tav", "same.tav"}) Run(kImport, "Infobase", name);
  Run(kExport, kFlat, "all.tmf");
  const auto read = [](const char* name) {
    std::ifstream file(name);
    return std::string{std::istreambuf_iterator(file), {}};
  };
  EXPECT_THAT(read("all.tmf"),
              testing::EndsWith("<RD><PN:\"Mark (2)\">too</PN>\r\n<RD><PN:\"Mark (3)\">three</PN>\r\n"
                                "<RD><PN:\"Mark (2)\">two</PN>\r\n<RD><PN:Mark>same</PN>\r\n"
                                "<RD><PN:Mark>own</PN>"));
  // A look is defined once, however many imports use it, and the unused highlighter is not
  // doubled.
  EXPECT_THAT(read("all.DEF"), testing::EndsWith("<PD:Mark; BC:1,0,0>\r\n<PD:\"Mark (2)\"; BC:2,0,0>\r\n"
                                                 "<PD:\"Mark (3)\"; BC:3,0,0>\r\n<PD:Unused; BC:1,0,0>\r\n"));
}

TEST_F(Files, ImportIntoExistingTextKeepsItsInformationAndLinks) {
  // Builds an infobase whose record, popups and links all use the names Start, Gloss and More, so
  // that two of them clash in everything. Links hold IDs and not names, so a target has to exist
  // before a link to it can be written: first the destination, then the popups, then the record.
  const auto makeBook = [](const std::string& name, const std::string& title) {
    document::SampleInfobase book(name + ".tav");
    book.AddDestination("Start");
    const auto link = [&](const std::string& typeName, common::LinkType type, const char* target) {
      const auto data = common::WriteLinkData({.type = type, .id = book.names[target]}).value();
      return "{link " + typeName + " " + document::QuoteBytes(std::string(data.begin(), data.end())) + "}";
    };
    const std::pair<const char*, std::string> kPopups[] = {
        {"Gloss", name + "_gloss"}, {"More", link("Jump", common::LinkType::kJump, "Start") + "go{/link}"}};
    for (const auto& [popupName, markup] : kPopups) {
      tagTAVOBJECT* popup = nullptr;
      const std::string text = document::MakeStoredText(markup);
      Tav_CreateObjectA(book.infobase, "Named Popup", popupName, TAVOBJECT_WRITE, nullptr,
                        &book.names[popupName], &popup);
      Tav_WriteObject(popup, text.data(), static_cast<uint32_t>(text.size()));
      Tav_CloseObject(popup);
    }
    book.SetRecords({"{dest Start}" + name + link("Jump", common::LinkType::kJump, "Start") + "go" +
                     link("Named_Popup", common::LinkType::kNamedPopup, "Gloss") + "see{/link}"});
    // These belong to the infobase as a whole. An import must not carry them over: own has empty
    // ones, and they must still be empty after "theirs" has been imported.
    for (const char* property : {"TTL", "QRY"})
      Tav_WritePropertyA(book.infobase, nullptr, 0, property, title.data(),
                         static_cast<uint32_t>(title.size()));
    Tav_CommitA(book.infobase, nullptr, nullptr);
  };
  makeBook("own", "");
  makeBook("other", "theirs");
  // The link comes before its target, so the filter has to resolve a name that it has not met yet.
  // Two destinations called Start exist by then, which makes this one "Start (3)".
  std::ofstream("in.rtf") << R"({\rtf1{\field{\*\fldinst HYPERLINK \\l "Start"}{\fldrslt go}})"
                          << R"({\*\bkmkstart Start}rtf{\*\bkmkend Start}\par})";
  const ZWND view = TavView_Open("own.tav");
  Run(kImport, "Infobase", "other.tav");
  Run(kImport, "RTF", "in.rtf");
  for (const char* property : {"TTL", "QRY"})
    EXPECT_EQ(ReadProperty(TavView_GetTav(view), property).value_or(""), "");
  const auto exportCodes = [](const char* name) {
    Run(kExport, kFlat, name);
    std::ifstream file(name);
    return std::string{std::istreambuf_iterator(file), {}};
  };
  const std::string imported =
      "<RD><JD:\"Start (2)\">other<JL:Jump,\"Start (2)\">go<EL><PX:\"Named Popup\",\"Gloss (2)\">see<EL>";
  const std::string codes = exportCodes("all.tmf");
  // The link inside the popup More must follow the renaming as well, although it is not in the
  // text of a record.
  EXPECT_THAT(codes, HasSubstr("<DP:2,2,Gloss>own_gloss</DP>\r\n<DP:2,2,\"Gloss (2)\">other_gloss</DP>\r\n"
                               "<DP:2,2,More><JL:Jump,Start>go<EL></DP>\r\n"
                               "<DP:2,2,\"More (2)\"><JL:Jump,\"Start (2)\">go<EL></DP>"));
  // From top to bottom: the infobase that was imported first, the RTF file behind it, and the own
  // text, with its links unchanged.
  EXPECT_THAT(codes,
              testing::EndsWith(imported +
                                "\r\n<RD><JL:Jump,\"Start (3)\">go<JD:\"Start (3)\"><EL>rtf\r\n"
                                "<RD><JD:Start>own<JL:Jump,Start>go<EL><PX:\"Named Popup\",Gloss>see<EL>"));

  // After the own text has been deleted, its destination can be used again.
  const ZWND document = TavView_GetHwnd(view, KX_CONTROL_DOCUMENT);
  // Record 0 is the first import. Everything from record 1 on is deleted, which leaves one empty
  // record, the last <RD> below. The next import comes before it.
  Document_SetSelection(document, 1, 0, 1, 0);
  PressAndReleaseKey(VK_END, kCtrlModifier | kShiftModifier);
  PressAndReleaseKey(VK_DELETE);
  Run(kImport, "Infobase", "other.tav");
  // Start has become free and is used without a number. The popups of the first import still exist
  // and are the same as the new ones, so "Gloss (2)" is shared and there is no third.
  EXPECT_THAT(exportCodes("rest.tmf"),
              testing::EndsWith(imported + "\r\n<RD><JD:Start>other<JL:Jump,Start>go<EL>"
                                           "<PX:\"Named Popup\",\"Gloss (2)\">see<EL>\r\n<RD>"));
}

TEST_F(Files, ImportedLinksStillLeadToInfobasesInTheOtherFolder) {
  std::filesystem::create_directory("far");
  // Empty files will do, since the links are not followed. The first name exists in both folders,
  // the second only in the other one, and missing.tav in neither.
  for (const char* file : {"both.tav", "far/both.tav", "far/third.tav"}) std::ofstream(file).flush();
  {
    document::SampleInfobase book(Here("far/other.tav"));
    std::string record;
    for (const char* locator : {"both.tav", "third.tav", "missing.tav"}) {
      const auto data =
          common::WriteLinkData({.type = common::LinkType::kInterJump, .locator = locator, .name = "Start"});
      record += "{link Inter_Infobase_Jump " + document::QuoteBytes(std::string(data->begin(), data->end())) +
                "}go{/link}";
    }
    book.SetRecords({record});
  }
  Run(kImport, "Infobase", "far/other.tav");
  Run(kExport, kFlat, "all.tmf");
  std::ifstream file("all.tmf");
  // A link is changed only where that helps: both.tav is found beside the own infobase and stays,
  // third.tav needs its full path, and the missing one is left as it was.
  EXPECT_THAT((std::string{std::istreambuf_iterator(file), {}}),
              HasSubstr("<JL:Jump,Start,\"both.tav\">go<EL><JL:Jump,Start,\"" + Here("far/third.tav") +
                        "\">go<EL><JL:Jump,Start,\"missing.tav\">go<EL>"));
}

TEST_F(Files, AreasOfImportedPicturesLeadToTheImportedTargets) {
  QImage(2, 2, QImage::Format_RGB32).save("map.png");
  std::ofstream areas("map.hgx");
  areas << "BRIXAHG2\r\n<IMG SRC=\"map.png\">\r\n";
  // One area for each kind of target: a destination whose name has an escaped character, a popup,
  // and two objects, of which one will be changed later and one will stay the same.
  for (const char* target : {R"(Jump?Part \#1)", "Named Popup?Gloss", "Object?(FitToWindow=TRUE)plan",
                             "Object?(FitToWindow=TRUE)same"})
    areas << "<AREA SHAPE=RECT COORDS=\"0%,0%,50%,50%\" HREF=\"" << target << "\">\r\n";
  areas.close();
  std::ofstream("map.def") << R"(<OD:FO:map,HyperGraphic,"map.hgx"><OD:FO:plan,Picture,"map.png">)"
                           << R"(<OD:FO:same,Picture,"map.png">)";
  std::ofstream("map.tmf") << R"(<DI:"map.def"><DP:2,2,Gloss>text</DP><RD><JD:"Part #1">text<OB:FO:map>)";
  Run(kImport, kFlat, "map.tmf");
  tagTAV* const infobase = view_->infobase.get();
  // The copy is made from the file, so what was just imported has to be written to it first.
  Tav_CommitA(infobase, nullptr, nullptr);
  std::filesystem::copy("book.tav", "other.tav");
  // These two objects are now different in both infobases, so the imported ones get new names.
  for (const auto& [className, name] : {std::pair("Named Popup", "Gloss"), {"Brixa Objects", "plan"}}) {
    tagTAVID id;
    tagTAVOBJECT* object = nullptr;
    ASSERT_EQ(Tav_GetObjectIDA(infobase, className, name, &id), TAV_OK);
    ASSERT_EQ(Tav_OpenObject(infobase, &id, TAVOBJECT_WRITE, &object), TAV_OK);
    Tav_WriteObject(object, "other", 5);
    Tav_CloseObject(object);
  }
  Run(kImport, "Infobase", "other.tav");
  Run(kExport, kFlat, "all.tmf");
  std::vector<Texts> targets;
  // The export puts objects into a folder of their own. The order of a directory listing is not
  // defined, so the two pictures are compared without regard to it.
  for (const auto& file : std::filesystem::directory_iterator("all.OB")) {
    if (file.path().extension() != ".hgx") continue;
    std::ifstream exported(file.path());
    targets.emplace_back();
    for (std::string line; std::getline(exported, line);)
      if (const size_t start = line.find("HREF="); start != line.npos)
        targets.back().push_back(line.substr(start + 6, line.rfind('"') - start - 6));
  }
  EXPECT_THAT(targets, testing::UnorderedElementsAre(
                           Texts{"Jump?Part \\#1", "Named Popup?Gloss", "Object?(FitToWindow=TRUE)plan",
                                 "Object?(FitToWindow=TRUE)same"},
                           Texts{"Jump?Part \\#1 (2)", "Named Popup?Gloss (2)",
                                 "Object?(FitToWindow=TRUE)plan (2)", "Object?(FitToWindow=TRUE)same"}));
}

TEST_F(Files, DetectsTheImportFilterFromTheFile) {
  std::ofstream("in.tmf") << "<VI:Brixa,TMF,4.4><RD>new";
  Run(kImport, "", "in.tmf");
  EXPECT_THAT(Exported(), testing::Contains("new"));
  // The lengths are given because the texts contain zero bytes, at which a plain literal would
  // end.
  std::ofstream("in.bin") << std::string("\0\1", 2);
  std::ofstream("in.txt") << std::string("\xFF\xFEn\0e\0w\0", 8);
  // The message about UTF-16 has to come in both cases, whether the filter is detected or the text
  // filter has been chosen by hand.
  for (const auto& [type, name, message] : {std::tuple{"", "in.bin", msg::kNoFilterCanRead},
                                            {"", "in.txt", msg::kTextIsUtf16},
                                            {kText, "in.txt", msg::kTextIsUtf16}}) {
    ExpectMessageBox();
    Run(kImport, type, name);
    EXPECT_THAT(GetMessageBoxTexts().back(), HasMessage(message, "bqrenu4"));
  }
}

TEST_F(Files, ImportErrorsNameTheIncludedFile) {
  // The same mistake stands in both files. The line for the included file starts with its name,
  // while the one for the chosen file starts with the error itself.
  std::ofstream("law.def") << "<JU:XY>";
  std::ofstream("in.tmf") << "<DI:\"law.def\"><RD><JU:XY>new";
  ExpectMessageBox();
  Run(kImport, kFlat, "in.tmf");
  EXPECT_THAT(GetMessageBoxTexts().back(), AllOf(HasSubstr("\nlaw.def: Error"), HasSubstr("\nError")));
}

TEST_F(Files, EmptyImportAddsNoRecord) {
  std::ofstream("empty.txt").flush();
  std::ofstream("bad.tav") << "no infobase";
  ExpectMessageBox();
  Run(kImport, kText, "empty.txt");
  ExpectMessageBox();
  Run(kImport, "Infobase", "bad.tav");
  EXPECT_THAT(GetMessageBoxTexts(),
              ElementsAre(HasMessage(msg::kFileIsEmpty, "bqrenu4"),
                          AllOf(HasMessage(msg::kImportFailed, "bqrenu4"), HasSubstr("\"bad.tav\""))));
  // Neither attempt may leave a trace: no record, no unsaved change, and events and drawing
  // switched on again.
  EXPECT_EQ(Document_GetRecordCount(view_->document), 5u);
  EXPECT_FALSE(Tav_IsModified(view_->infobase.get()));
  EXPECT_FALSE(Tav_GetSuspendEvents(view_->infobase.get()));
  EXPECT_TRUE(Document_GetUpdate(view_->document));
}

TEST_F(Files, ImportAsksForThePasswordOfAnInfobase) {
  {
    document::SampleInfobase locked("locked.tav");
    locked.SetRecords({"secret"});
    // The blanks at both ends and the punctuation must reach the filter unchanged, although they
    // could be taken for a part of its options.
    ASSERT_EQ(Tav_ChangePassPhraseA(locked.infobase, "", " a;b} "), 0);
  }
  // Cancel in the password dialog ends the import without a message box, since none is announced
  // here.
  ExpectDialog(uikit::kPasswordDialog, [](ZWND dialog) { ClickControl(dialog, kIdCancel); });
  Run(kImport, "", "locked.tav");
  EXPECT_FALSE(Tav_IsModified(view_->infobase.get()));
  // The two dialogs are answered in this order: the wrong phrase makes the application ask again,
  // and the second one opens the file.
  for (const char* phrase : {"wrong", " a;b} "})
    ExpectDialog(uikit::kPasswordDialog,
                 [=](ZWND dialog) { TypeInto(dialog, 100, phrase), ClickControl(dialog, kIdOk); });
  Run(kImport, "", "locked.tav");
  EXPECT_THAT(Exported(), testing::Contains("secret"));
}

TEST_F(Files, FailedImportKeepsAndReportsCompletedRecords) {
  // The zero byte makes the filter fail after the first line. It needs a string with a length,
  // because an empty text would be written for the literal.
  std::ofstream("in.txt") << "whole\n" << std::string(1, '\0') << "lost\n";
  ExpectMessageBox();
  Run(kImport, kText, "in.txt");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kRemainsAreStored, "bqrenu4")));
  EXPECT_THAT(Exported(), testing::Contains("whole"));
}

TEST_F(Files, FailedImportWithoutRecordsLeavesNoUnsavedChanges) {
  // The definition is read before the filter fails at the zero byte. No record has arrived by
  // then, so the new style must not stay as an unsaved change either.
  std::ofstream("in.def") << "<PD:New; BD+>";
  std::ofstream("in.tmf") << "<DI:\"in.def\">" << '\0';
  ExpectMessageBox();
  Run(kImport, kFlat, "in.tmf");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kImportFailed, "bqrenu4")));
  EXPECT_FALSE(Tav_IsModified(TavView_GetTav(view_->window)));
}

TEST_F(Files, ImportThatNeedsNewLevelsLeavesNothingBehindIfOthersHaveTheInfobaseOpen) {
  // From here on, the infobase is open in a second process.
  otherUser_->RunStep(0);
  std::ofstream("in.def") << "<LN:Part,Chapter,Section><PD:New; BD+>";
  const std::string start = "<DI:\"in.def\"><TT:Garden><RD:Part>Roses<RD>red";
  // The first two records could be stored, and only the third needs the level Section, which can't
  // be added now. The import must still leave out everything.
  std::ofstream("in.tmf") << start << "<RD:Section>Thorns";
  ExpectMessageBox();
  Run(kImport, kFlat, "in.tmf");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(testing::EndsWith("import the document again.")));
  EXPECT_FALSE(Tav_IsModified(view_->infobase.get()));
  EXPECT_EQ(Document_GetRecordCount(view_->document), 5u);
  std::ofstream("in.tmf") << start;
  Run(kImport, kFlat, "in.tmf");
  // The definitions list Section as before, but no record uses it, so nothing stands in the way
  // and two records are added: 5 + 2 = 7.
  EXPECT_EQ(Document_GetRecordCount(view_->document), 7u);
}

TEST_F(Files, ReportsWhatAFilterLeavesOut) {
  std::ofstream flat("in.tmf");
  // Eight errors of one kind come before a single one of another. The message must still name the
  // last, which a list of the first few would have cut off.
  for (int i = 0; i < 8; ++i) flat << "<RD>seed <JU:nowhere>\n";
  flat << "<RD>seed <OB:nothing>\n";
  flat.close();
  ExpectMessageBox();
  Run(kImport, kFlat, "in.tmf");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(testing::AllOf(HasSubstr("in.tmf"), HasSubstr("<OB>"),
                                                               HasSubstr("Additional errors: 2"))));
  // The incomplete records are kept: 5 + 8 + 1 = 14.
  EXPECT_EQ(Document_GetRecordCount(view_->document), 14u);

  std::filesystem::create_directory("book");
  std::ofstream("words.tmf") << "words";
  // The included file lies outside the folder of the imported one, and the message must say that
  // it was brought along.
  std::ofstream("book/in.tmf") << "<RD>seed <FI:\"../words.tmf\">";
  ExpectMessageBox();
  Run(kImport, kFlat, "book/in.tmf");
  EXPECT_THAT(GetMessageBoxTexts().back(),
              testing::AllOf(HasMessage(msg::kFilesBroughtAlong, "bqrenu4"), HasSubstr("/words.tmf")));

  std::ofstream("letters.txt") << "\u4E2D\u6587";
  ExpectMessageBox();
  Run(kImport, kText, "letters.txt");
  EXPECT_THAT(GetMessageBoxTexts().back(), HasSubstr("2 characters cannot be stored"));
}

TEST_F(Files, CancelKeepsImportedRecordsAndExistingExportFile) {
  // Enough for the import to be still running when the timer finds the progress dialog. The number
  // that has arrived by then varies, so the test asks only for fewer than all.
  constexpr uint32_t kLines = 50000;
  std::ofstream flat("in.tmf");
  for (uint32_t i = 0; i < kLines; ++i) flat << "<RD>seed\n";
  flat.close();
  CancelSoon();
  Run(kImport, kFlat, "in.tmf");
  EXPECT_LT(Document_GetRecordCount(view_->document), kLines);
  EXPECT_TRUE(Document_GetUpdate(view_->document));

  // Without Cancel this time, so that the export has enough to write to be cancelled as well.
  Run(kImport, kFlat, "in.tmf");
  std::ofstream("out.txt") << "old";
  ExpectMessageBox("Yes");
  CancelSoon();
  Run(kExport, kText, "out.txt");
  EXPECT_THAT(GetWords("out.txt"), ElementsAre("old"));
  // The one message is the question about replacing the file. Cancel adds none, and "old" shows
  // that the file is not touched before the export is complete.
  EXPECT_EQ(GetMessageBoxTexts().size(), 1u);
  EXPECT_TRUE(Document_GetUpdate(view_->document));
}

TEST_F(Files, ExportOffersTheCheckedBranchesFirst) {
  Contents_SetHeadingDepth(view_->contents, 2);
  Wnd_SetFocus(view_->contents);
  // The number counts the headings in the contents and not the records: Trees 0, Oaks 1, Ashes 2.
  // The space key checks the branch, and Command needs the focus back in the document.
  Contents_SetCurrentRecord(view_->contents, 2);
  TypeCharacters(" ");
  Wnd_SetFocus(view_->document);
  EXPECT_THAT(Exported(), ElementsAre("Ashes", "key"));
  EXPECT_EQ(Document_GetViewRecords(view_->document), DOCUMENT_VIEW_ALL);
}

TEST_F(Files, ExportsTheChosenRangeWithoutChangingTheView) {
  // Records are exported whole, even where the selection covers them in part. In the backward
  // selection below, acorn is touched only at its start and does not count.
  Document_SetSelection(view_->document, 1, 2, 2, 1);
  EXPECT_THAT(Exported(), ElementsAre("Oaks", "acorn"));
  Document_SetSelection(view_->document, 2, 0, 1, 0);  // as after Shift+Down
  EXPECT_THAT(Exported(), ElementsAre("Oaks"));

  // Prepares three different ranges: everything, the record with the hit and the tagged record.
  // They are the entries 0, 1 and 2 of the list.
  Tav_TagRecord(view_->documentPage, 1, 4, 1);
  ASSERT_TRUE(TavView_Query(view_->window, "acorn", kAdvancedQuery));
  TavView_ViewRecords(view_->window, kViewRecordsWithHits);
  Document_SetSelection(view_->document, 0, 2, 0, 2);
  const std::pair<int, Texts> ranges[] = {
      {0, {"Trees", "Oaks", "acorn", "Ashes", "key"}}, {1, {"acorn"}}, {2, {"key"}}};
  for (const auto& [range, words] : ranges) {
    EXPECT_EQ(Exported([&](ZWND dialog) {
                EXPECT_EQ(List_Count(dialog, kRange), 3);
                Dlg_FocusControl(dialog, kRange);
                // The list starts at its last entry, so entry 0 takes two steps up, entry 1 takes
                // one and entry 2 none.
                for (int step = 2; step > range; --step) PressAndReleaseKey(VK_UP);
              }),
              words);
    EXPECT_EQ(Document_GetViewRecords(view_->document), DOCUMENT_VIEW_HITS);
    EXPECT_EQ(Document_GetCaretPos(view_->document), 2u);
  }
}

TEST_F(Files, FileNameDeterminesTheExportFormat) {
  // The chosen file type is another one, but the extension wins, in capitals too.
  for (const char* name : {"case.doc", "REPORT.DOC"}) {
    Run(kExport, kFlat, name);
    EXPECT_THAT(GetWords(name), testing::Contains(testing::StartsWith("{\\rtf1")));
  }
  // For these there is no filter. Text under such a name would be a file that other programs can't
  // open, so nothing may be written at all.
  for (const char* name : {"case.docx", "case.ODT", "case.xlsx", "case.ods", "case.csv", "case.html",
                           "case.htm", "case.pdf", "case.epub", "case.md"}) {
    ExpectMessageBox();
    Run(kExport, kText, name);
    EXPECT_THAT(GetMessageBoxTexts().back(),
                AllOf(HasMessage(msg::kFormatIsNotWritten, "bqrenu4"), HasSubstr(name)));
    EXPECT_FALSE(std::filesystem::exists(name));
  }
}

TEST_F(Files, ExportDoesNotOverwriteAnOpenInfobase) {
  // The name gives no hint that this is the open infobase. After Yes to replacing the file, the
  // export must still notice where the link leads.
  std::filesystem::create_symlink("book.tav", "same.txt");
  const auto size = std::filesystem::file_size("book.tav");
  ExpectMessageBox("Yes");
  ExpectMessageBox();
  Run(kExport, kText, "same.txt");
  EXPECT_THAT(GetMessageBoxTexts(),
              ElementsAre(HasSubstr("same.txt"), HasMessage(msg::kFileIsOpenInfobase, "bqrenu4")));
  EXPECT_EQ(std::filesystem::file_size("book.tav"), size);
}

TEST_F(Files, ExportAsksBeforeReplacingOtherFilesInTheFolder) {
  // This export writes its definitions into a second file beside the chosen one, which the file
  // dialog knows nothing about. After No, neither of them may be written.
  std::ofstream("out.DEF") << "mine";
  ExpectMessageBox("No");
  Run(kExport, kFlat, "out");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr(Here("out.DEF"))));
  EXPECT_THAT(GetWords("out.DEF"), ElementsAre("mine"));
  EXPECT_FALSE(std::filesystem::exists("out.tmf"));
  ExpectMessageBox("Yes");
  Run(kExport, kFlat, "out");
  // Removed so that the file dialog has nothing to ask. The definitions are still there, but they
  // come from the previous export and are replaced without a question: one No and one Yes make two
  // messages.
  std::filesystem::remove("out.tmf");
  Run(kExport, kFlat, "out");
  EXPECT_EQ(GetMessageBoxTexts().size(), 2u) << "it is ours now";
}

TEST_F(Files, ExportsAllTextOfAnInfobaseWithDamagedFormats) {
  const Texts words = Exported();
  int count = 0;
  ExportDamagedCopies("book", [&](const std::string& name) {
    // Copies that can still be edited have their damage elsewhere and are skipped. The count makes
    // sure that at least one copy got past this line.
    if (view_->editing != EditingState::kNever) return;
    EXPECT_EQ(GetWords(name + " (incomplete)/" + name + ".txt"), words);
    EXPECT_THAT(uikit::Brevio_GetError(), HasMessage(msg::kDefinitionsAreDamaged, "bqrenu4"));
    ++count;
  });
  EXPECT_GT(count, 0);
}

TEST_F(Files, ExportSaysWhetherSomeOrAllTextIsDamaged) {
  const Texts records = GetLongRecords(40);
  document::SampleInfobase("long.tav").SetRecords(records);
  int someCount = 0, allCount = 0;
  ExportDamagedCopies("long", [&](const std::string& name) {
    // A complete export is in the usual place, an incomplete one in a folder of its own. The
    // missing file counts as 0 words, so the sum is right in both cases.
    const size_t words =
        GetWords(name + ".txt").size() + GetWords(name + " (incomplete)/" + name + ".txt").size();
    // With all words there, the damage has not hit any text.
    if (words == records.size()) return;
    EXPECT_THAT(uikit::Brevio_GetError(),
                HasMessage(words > 0 ? msg::kSomeTextIsDamaged : msg::kAllTextIsDamaged, "bqrenu4"));
    ++(words > 0 ? someCount : allCount);
  });
  // Both messages must have been seen, or the comparison above would prove nothing about one of
  // them.
  EXPECT_GT(someCount, 0);
  EXPECT_GT(allCount, 0);
}

TEST_F(Files, ExportToInfobaseSaysWhyItCannotBeWritten) {
  // 3000 records of 200 letters are 600,000 characters, three times the limit below. Since they
  // can't be compressed, the copy is bound to exceed it.
  document::SampleInfobase("long.tav").SetRecords(GetLongRecords(3000));
  ASSERT_TRUE(TavView_Open(view_->window, "long.tav"));
  // By default, the signal for a file that grows too large ends the process. Ignored, it lets the
  // write fail with an error that the application can report.
  signal(SIGXFSZ, SIG_IGN);
  rlimit normalLimit;
  getrlimit(RLIMIT_FSIZE, &normalLimit);
  // Only the soft limit is lowered. The hard one stays, so that the old value can be restored, and
  // this happens before the check, which may itself need files.
  const rlimit smallLimit{200'000, normalLimit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &smallLimit);
  ExpectMessageBox("OK");
  Run(kExport, "Infobase", "out.tav");
  setrlimit(RLIMIT_FSIZE, &normalLimit);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr('\'' + Here("out.tav") + '\'')));
}

TEST_F(Files, ExportWarnsThatTheCopyIsNotProtected) {
  ASSERT_EQ(Tav_ChangePassPhraseA(view_->infobase.get(), "", "sesame"), 0);
  // Text is exported without a question: no message is announced here. The warning belongs to the
  // copy as an infobase, which looks as protected as its source.
  Run(kExport, kText, "out");
  ExpectMessageBox("Cancel");
  Run(kExport, "Infobase", "out");
  EXPECT_FALSE(std::filesystem::exists("out.tav"));
  ExpectMessageBox("OK");
  Run(kExport, "Infobase", "out");
  EXPECT_TRUE(std::filesystem::exists("out.tav"));
  const tagTAVCREATEOPTIONSA shadow{
      .size = sizeof shadow, .flags = TAVCREATE_SHADOW, .master = view_->infobase.get()};
  // The shadow has no password of its own, but its master does, so a copy of it needs the same
  // warning.
  ASSERT_TRUE(TavView_Create("mine.sdw", shadow, false, false));
  ExpectMessageBox("Cancel");
  Run(kExport, "Infobase", "mine.tav");
  EXPECT_THAT(GetMessageBoxTexts(), testing::Each(HasMessage(msg::kCopyIsNotProtected, "bqrenu4")));
}

TEST_F(Files, ShortcutOpensItsInfobase) {
  ExpectFileDialog(Here("short"));
  Command(kCreateShortcut);
  std::ifstream file("short.tvl");
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}),
            "[UIL]\r\n" + GetLocator(view_->infobase.get()));
  // Copied before the view is closed, because view_ can't be used after that.
  const tagTAVID id = view_->infobaseId;
  ASSERT_TRUE(TavView_Close(view_->window, false));
  // The shortcut alone has to lead back to the infobase, which is no longer open in this window.
  // The ID proves that it is the same one.
  const tagTAVVIEW* opened = TavView_GetViewData(TavView_Open(Here("short.tvl")));
  ASSERT_TRUE(opened) << uikit::Brevio_GetError();
  EXPECT_EQ(opened->infobaseId, id);
}

}  // namespace
}  // namespace reader
