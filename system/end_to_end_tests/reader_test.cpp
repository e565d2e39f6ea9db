/*
 * Plays the part of a reader who annotates infobases, and checks that the annotations survive new
 * editions, encryption and killed processes. Most tests build an edition, open it, create the
 * shadow "mine.sdw" on it, add marks or notes and save. They then build a further edition with the
 * earlier one as its master, reopen the shadow and accept the reconciliation, after which queries
 * count the marks and texts. Answers to dialogs are registered before the command that opens the
 * dialog, and the program instance is cleaned up before the files are used again.
 */
#include <linux/capability.h>
#include <sys/syscall.h>

#include <QDialog>

#include "common/test_message_matching.h"
#include "file_write_monitor.h"
#include "language/enu/strings.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/qt_interop.h"
#include "platform/test_process.h"
#include "workflow_fixture.h"

namespace reader::test {
namespace {

namespace fs = std::filesystem;
using common::HasMessage;
using testing::AllOf;
using testing::Not;

// During the lifetime of this object, file permissions also apply to this thread if it runs as root.
class ObeyedPermissions {
 public:
  // Linux keeps capabilities for each thread, and a header without a process ID means the calling
  // one. Only the effective bit is cleared. The capability stays in the permitted set, and
  // therefore the destructor can switch it on again.
  ObeyedPermissions() {
    syscall(SYS_capget, &header_, before_.data());
    auto fewer = before_;
    // The capabilities are spread over two elements of 32 bits. CAP_DAC_OVERRIDE is number 1,
    // which gives element 0 and mask 2.
    fewer[CAP_TO_INDEX(CAP_DAC_OVERRIDE)].effective &= ~CAP_TO_MASK(CAP_DAC_OVERRIDE);
    syscall(SYS_capset, &header_, fewer.data());
  }
  // Restores the state found at the start, so nothing changes for a thread that didn't have the
  // capability. It must run on the same thread as the constructor.
  ~ObeyedPermissions() { syscall(SYS_capset, &header_, before_.data()); }

 private:
  __user_cap_header_struct header_{.version = _LINUX_CAPABILITY_VERSION_3};
  std::array<__user_cap_data_struct, _LINUX_CAPABILITY_U32S_3> before_{};
};

// Adds the actions of a reader to the workflow fixture. The helpers that fill in a dialog first
// register a function for it and then run the command. OnFile only registers, so the caller must
// run the command afterwards.
class Reader : public WorkflowTest {
 protected:
  static constexpr int32_t kHighlighterDialog = 135, kBookmarkDialog = 125, kPrintDialog = 128;
  static constexpr int32_t kHighlighters = 186, kPrinters = 1139, kCheckedBranches = 1062;

  // Fills in the next file dialog: selects the file type whose name contains `type`, and enters the file
  // name.
  void OnFile(const std::string& type, const std::string& name) {
    // The function runs after OnFile has returned, so it needs its own copies of both strings.
    ExpectDialog(kFileDialog, [=, this](ZWND dialog) {
      // The name field has the focus when the dialog opens. It must be remembered here, because
      // choosing the file type moves the focus away.
      const ZWND field = Wnd_GetFocus();
      int index = 0;
      while (index < List_Count(dialog, kIdFileType) &&
             List_Text(dialog, kIdFileType, index).find(type) == std::string::npos)
        ++index;
      Dlg_FocusControl(dialog, kIdFileType);
      // Home goes to the first type, and then one Down is needed for each type before the wanted
      // one: for the third type, `index` is 2.
      PressAndReleaseKey(VK_HOME);
      while (index-- > 0) PressAndReleaseKey(VK_DOWN);
      Wnd_SetText(field, currentFolder_ + "/" + name);
      Wnd_GetWidgetAs<QDialog>(dialog)->accept();
    });
  }

  // Selects the first occurrence of the words in the first record that contains them as a phrase.
  // The query may ignore case, but the search in the stored text doesn't, so the words must be
  // spelled exactly as in the text. In "Thick branches wait for the frost.", "the frost" gives the
  // range from 24 to 33.
  static void SelectWords(const std::string& words) {
    const uint32_t record = Find('"' + words + '"');
    const auto from = static_cast<uint32_t>(ReadStoredText(record).find(words));
    Select(record, from, from + static_cast<uint32_t>(words.size()));
  }

  static void Highlight(const std::string& words) {
    SelectWords(words);
    ExpectDialog(kHighlighterDialog, [](ZWND dialog) {
      Dlg_FocusControl(dialog, kHighlighters);
      // Typing the name picks the entry in the list. A highlighter called Yellow must therefore
      // exist in the infobase, which is why the tests add a definition for it to their sources.
      TypeCharacters("Yellow");
      ClickControl(dialog, kIdOk);
    });
    RunCommand("Highlighter");
  }

  // Unlike a highlighter, the note is typed straight into the window that the command opens, so
  // there is no dialog to register.
  static void WriteNote(const std::string& words, const char* note) {
    SelectWords(words);
    RunCommand("Note");
    TypeCharacters(note);
    SavePopup();
  }

  // Creates a bookmark at the caret, or goes to the bookmark if it already exists.
  static void Bookmark(const char* name) {
    FocusText();
    ExpectDialog(kBookmarkDialog, [name](ZWND dialog) {
      // Selects any name that the field already contains, so that typing replaces it.
      PressAndReleaseKey('A', kCtrlModifier);
      TypeCharacters(name);
      ClickControl(dialog, kIdOk);
    });
    RunCommand("Bookmark");
  }

  // Places the caret in the chapter, lets the table of contents move to the matching heading, and
  // presses the space bar there. The order matters, because the key acts on the current heading.
  static void CheckChapter(const char* heading) {
    SetCaret(Find(heading), 0);
    RunCommand("Synchronize Contents");
    Wnd_SetFocus(GetViewData().contents);
    TypeCharacters(" ");
    FocusText();
  }

  // Prints the checked branches to a PDF file and returns the text that pdftotext extracts from
  // it. CheckChapter must have been called before, since the dialog is set to print checked
  // branches.
  std::string PrintedText() {
    ExpectDialog(kPrintDialog, [&](ZWND dialog) {
      List_Select(dialog, kPrinters, List_Count(dialog, kPrinters) - 1);
      // Tells the dialog about the new selection in the same way as if the user had made it.
      Wnd_Send(dialog, WM_COMMAND, MakeCommandParam(kPrinters, kSelectionChanged));
      ClickControl(dialog, kCheckedBranches);
      // This second dialog opens while the first one is being confirmed, so it has to be
      // registered before the click on OK.
      ExpectFileDialog(currentFolder_ + "/chapter.pdf");
      ClickControl(dialog, kIdOk);
    });
    RunCommand("Print");
    FocusText();
    // Without a name for its output, pdftotext writes chapter.txt next to the PDF file.
    EXPECT_TRUE(platform::RunProgram({{"pdftotext", "-raw", "chapter.pdf"}}).HasSucceeded());
    return Get("chapter.txt");
  }

  // Opens the shadow that contains the reader's notes. The program asks for the password of the shadow's
  // master.
  static void OpenShadow() {
    // The answer must be registered first, because the password is requested while Start opens the
    // file.
    EnterPassPhrase();
    Start("mine.sdw");
    // A failed assertion only leaves this function. Callers use ASSERT_NO_FATAL_FAILURE to stop
    // the test as well.
    ASSERT_TRUE(TavView_GetTav(View())) << uikit::Brevio_GetError();
    FocusText();
  }

  // Builds an edition based on `master`. The flat file contains the IDs of the records, and the master
  // contains the IDs of levels, fields and styles.
  static void BuildEdition(const std::string& name, const std::string& master) {
    WriteFile("edition.atp",
              "/T Garden\n/N " + name + ".tav\n/M " + master + ".tav\n/A any\n/F BrixaFlatFile\nall.tmf\n");
    ASSERT_TRUE(BuildProject({"edition.atp", "--step", "Create", "{Options:Master=1}"}))
        << Get(name + ".log");
    EXPECT_THAT(Get(name + ".log"), HasSubstr("Errors: 0\r\nWarnings: 0"));
    // The previous edition has left this file without write permission. For the first edition
    // there is nothing to remove, which isn't an error.
    fs::remove("shelf.tav");
    ASSERT_TRUE(BuildProject({"edition.atp", "--step", "Optimize", kProtected, "shelf.tav"}));
    fs::permissions("shelf.tav", fs::perms::owner_read);
  }
};

// Covers the whole life of a shadow: annotating a protected, read-only infobase, printing and
// exporting one chapter, and moving the annotations to a second edition whose master is the first.
TEST_F(Reader, AnnotatesPrintsExportsAndMovesNotesToNextEdition) {
  UseRealFonts();
  WriteFile("preface.def", Get("preface.def") + "<PD:Yellow; BC:255,255,0>");
  ASSERT_TRUE(BuildProject({"garden.atp"}));
  ASSERT_TRUE(
      BuildProject({"garden.atp", "--step", "Extract", "", "all.tmf", "BrixaFlatFile", "{Options:RecID=1}"}));
  Replace("all.tmf", "my beds.", "<BD+>my beds.");  // bold up to the end of the record
  BuildEdition("first", "garden");
  // Kept in order to prove later that annotating in the shadow doesn't change a single byte of the
  // published infobase.
  const std::string published = Get("shelf.tav");
  EnterPassPhrase();
  {
    // Root could write to the file in spite of its permissions, and then the infobase wouldn't be
    // opened as uneditable. The restriction ends with this block, because later steps don't need
    // it.
    const ObeyedPermissions asAnyUser;
    Start("shelf.tav");
  }
  ASSERT_EQ(GetViewData().editing, EditingState::kNever);
  OnFile("Shadow", "mine");
  RunCommand("New");
  ASSERT_EQ(GetBookName(View()), "mine");

  Highlight("Water shoots");
  Highlight("the frost");
  WriteNote("walnut", "complain");
  WriteNote("Dog rose", "hips");
  WriteNote("Litres", "thirsty");
  const uint32_t marked = Find("frost");
  // Puts the bookmark inside the record instead of at its start, so that the second edition can
  // show whether the position moves along with inserted text.
  SetCaret(marked, static_cast<uint32_t>(ReadStoredText(marked).find("wait")));
  Bookmark("Stopped");
  FocusText();
  RunCommand("Save");

  CheckChapter("Winter");
  // "Thick branches" and "February" are in the chapter about winter, whereas "July" is in the one
  // about summer, which isn't checked.
  const auto isTheChapter = AllOf(HasSubstr("Thick branches"), HasSubstr("February"), Not(HasSubstr("July")));
  EXPECT_THAT(PrintedText(), isTheChapter);
  OnFile("Rich Text", "chapter");
  RunCommand("Export");
  EXPECT_THAT(Get("chapter.rtf"), AllOf(testing::StartsWith("{\\rtf1"), isTheChapter));
  shell::Brevio_CleanupInstance();
  EXPECT_TRUE(Get("shelf.tav") == published);

  // The new record shifts the following ones, so annotations that were tied to record numbers
  // would end up in the wrong place. The other two changes insert words before marked text within
  // a record.
  Replace("all.tmf", "Gardens reward", "New words.<RD>Gardens reward");
  Replace("all.tmf", "Thick branches", "All agree: Thick branches");
  Replace("all.tmf", "Dear neighbour", "My dear neighbour");
  BuildEdition("second", "first");
  // Opening the shadow asks whether to reconcile it and then shows a sheet dialog. Both answers
  // must be waiting before OpenShadow starts.
  ExpectMessageBox("Yes");
  ClickInNextDialog(kSheetDialog, kIdOk);
  ASSERT_NO_FATAL_FAILURE(OpenShadow());
  RunCommand("Save");
  shell::Brevio_CleanupInstance();

  ASSERT_NO_FATAL_FAILURE(OpenShadow());
  EXPECT_EQ(GetHitCount("\"New words\""), 1u);
  // A word outside the brackets must occur in the same record as the mark. This shows that the
  // mark is still in its original surroundings, or, as with "agree", that the record has also
  // received the publisher's new text.
  EXPECT_EQ(GetHitCount("[Highlighter Yellow:\"Water shoots\"] July"), 1u);
  EXPECT_EQ(GetHitCount("[Highlighter Yellow:\"the frost\"] agree"), 1u);
  // Highlighting must not spread to neighbouring or newly inserted words.
  EXPECT_EQ(GetHitCount("[Highlighter Yellow:branches or agree or July]"), 0u);
  EXPECT_EQ(GetHitCount("[Note:complain] \"My dear\""), 1u);
  EXPECT_EQ(GetHitCount("[Note:hips] Rosa"), 1u);
  EXPECT_EQ(GetHitCount("[Note:thirsty] Litres"), 1u);
  // The text must appear only once, because this record hasn't changed.
  EXPECT_THAT(ReadStoredText(Find("Litres")), Not(testing::ContainsRegex("Litres.*Litres")));
  SelectWords("My dear");
  EXPECT_FALSE(CharFormat().bold);  // the bold text of the previous version must not continue here
  // The bookmark exists by now, so this goes to it. The caret must be before "wait" again,
  // although the publisher has inserted text in front of it.
  Bookmark("Stopped");
  EXPECT_THAT(GetTextAtCaret().substr(Document_GetCaretPos(Text())),
              testing::StartsWith("wait for the frost"));
  // Both the reader and the publisher have changed this record, so it contains all versions.
  EXPECT_THAT(GetTextAtCaret(), HasSubstr("All agree: Thick branches"));
}

// Marks text from each source format, then builds two more editions before the shadow is opened
// again. The reconciliation therefore has to skip an edition that the shadow has never seen.
TEST_F(Reader, MovesNotesToNewEditionsFromAllKindsOfSources) {
  std::vector<std::pair<std::string, std::string>> notes = {{"patient", "flat"},    {"the frost", "page"},
                                                            {"Dog rose", "word"},   {"walnut", "rich"},
                                                            {"compost", "perfect"}, {"sind", "plain"}};
  // Sources with pictures, tables and code, which each file format stores in a different way. Their text is
  // the same in all editions.
  const struct {
    // `kind` makes the words of a source unique, as in "flatquince". `reader` is the format named
    // in the project and `writer` the format for the extracted file. Without a writer, the
    // ready-made `source` is used.
    std::string kind;
    const char *reader, *writer;
    std::string source;
  } kinds[] = {{"page", "HTMLLocal", "BrixaFlatFile", "page.html"},
               {"word", "Word97", nullptr, WORD_FIXTURES "press.doc"},
               {"flat", "BrixaFlatFile", "BrixaFlatFile", "flat.made"},
               {"rich", "RTF", "RTF", "rich.made"},
               {"five", "WP5x", "wp5x", "five.made"},
               {"six", "Wp6x", "Wp7", "six.made"}};
  for (const auto& [kind, reader, writer, source] : kinds) {
    WriteFile(kind + ".html", "<p>Press <img src=pear.png> the " + kind + "button.<table border=1><tr><td>" +
                                  kind + "quince<td>February</table><p>Type <code>" + kind +
                                  "prune</code> then.");
    // The page is first built into an infobase, which is then extracted in the target format. This
    // also makes page.made, which replaces page.html in the last edition.
    if (writer) {
      WriteFile("press.atp", "/T Press\n/N press.tav\n/F HTMLLocal\n" + kind + ".html\n");
      ASSERT_TRUE(BuildProject({"press.atp", "--step", "Create"})) << Get("press.log");
      ASSERT_TRUE(BuildProject({"press.atp", "--step", "Extract", "", kind + ".made", writer}))
          << Get("press.log");
    }
    WriteFile("garden.atp", Get("garden.atp") + "/F " + reader + '\n' + source + '\n');
    // For "flatbutton" the note is "flatbuttons". The extra letter makes it a different word than
    // the one in the text, and the checks at the end recognize these notes by it.
    for (const char* part : {"button", "quince", "prune"}) notes.emplace_back(kind + part, kind + part + "s");
  }
  ASSERT_TRUE(BuildProject({"garden.atp"})) << Get("garden.log");
  Start("garden.tav");
  OnFile("Shadow", "mine");
  RunCommand("New");
  for (const auto& [words, note] : notes) WriteNote(words, note.c_str());
  RunCommand("Save");
  shell::Brevio_CleanupInstance();

  // Add and change records, and exchange the positions of two sources.
  const auto buildNext = [] {
    // The edition built last becomes the master of the next one, so garden.atp must name last.tav
    // before the first call.
    fs::rename("garden.tav", "last.tav");
    ASSERT_TRUE(BuildProject({"garden.atp", "--step", "Create", "{Options:Master=1}"})) << Get("garden.log");
    EXPECT_THAT(Get("garden.log"), AllOf(HasMessage(msg::kRecordsContinue), HasSubstr("Warnings: 0")));
  };
  Replace("garden.atp", "/N garden.tav\n", "/N garden.tav\n/M last.tav\n");
  // The sources change places with their text untouched, so records have to be recognized without
  // relying on their position.
  Replace("garden.atp", "/F RTF\nletter.rtf\n/F WP5x\nbill.wp\n", "/F WP5x\nbill.wp\n/F RTF\nletter.rtf\n");
  Replace("preface.tmf", "<RD>Gardens", "<RD>A word of thanks.<RD>Gardens");
  Replace("pruning.html", "Thick branches", "<p>Leave the small ones.<p>Most thick branches");
  ASSERT_NO_FATAL_FAILURE(buildNext());
  // The same page now comes from a flat file instead of HTML. Its notes must survive the change of
  // format.
  Replace("garden.atp", "/F HTMLLocal\npage.html\n", "/F BrixaFlatFile\npage.made\n");
  Replace("letter.rtf", "neighbour", "old neighbour");
  // The first "fr" in the diary is in "früh", so the sentence becomes "Die Äpfel sind sehr früh
  // reif."
  Replace("diary.txt", "fr", "sehr fr");
  ASSERT_NO_FATAL_FAILURE(buildNext());

  // Declining must still open the shadow, with a hint in the title. Nothing is saved, so the
  // question comes again at the next start.
  ExpectMessageBox("No");
  Start("mine.sdw");
  EXPECT_THAT(Wnd_GetText(View()), HasSubstr("(shadow, not reconciled)"));
  shell::Brevio_CleanupInstance();
  ExpectMessageBox("Yes");
  ClickInNextDialog(kSheetDialog, kIdOk);
  Start("mine.sdw");
  EXPECT_THAT(Wnd_GetText(View()), Not(HasSubstr("not reconciled")));
  for (const auto& [words, note] : notes) {
    EXPECT_EQ(GetHitCount("[Note:" + note + "] \"" + words + '"'), 1u) << words;
    EXPECT_EQ(GetHitCount('"' + words + '"'), 1u) << words;
    // These words come from the generated pages, whose text is the same in all editions. A second
    // occurrence in the record would mean that an unchanged paragraph was taken for a changed one.
    if (note == words + 's') {
      EXPECT_THAT(ReadStoredText(Find(words)), Not(testing::ContainsRegex(words + ".*" + words)));
    }
  }
}

// Records that were edited in a window are stored in a slightly different form than merged ones, especially
// tables. This must not create additional versions.
TEST_F(Reader, HighlightedParagraphHasThreeVersionsAfterManyEditions) {
  WriteFile("law.def", "<PD:Yellow; BC:255,255,0>");
  WriteFile("law.tmf",
            "<DI:\"law.def\"><RD>The toll is 1 penny for each cart."
            "<TA:2,40%,60%><RO,HE><CE>Load<CE>Part<RO><CE; SD:255,255,0>hay<RO><CE>wood<CE>half</TA>");
  // The master doesn't exist yet for the first edition, which is built without the Master option.
  // The loop creates it by renaming law.tav before each later build.
  WriteFile("law.atp", "/T Law\n/N law.tav\n/M last.tav\n/F BrixaFlatFile\nlaw.tmf\n");
  ASSERT_TRUE(BuildProject({"law.atp", "--step", "Create"})) << Get("law.log");
  Start("law.tav");
  OnFile("Shadow", "mine");
  RunCommand("New");
  Highlight("each cart");
  RunCommand("Save");
  shell::Brevio_CleanupInstance();
  for (int year = 2; year <= 5; ++year) {
    SCOPED_TRACE(year);
    const std::string before = std::to_string(year - 1), now = std::to_string(year);
    fs::rename("law.tav", "last.tav");
    Replace("law.tmf", "is " + before, "is " + now);
    ASSERT_TRUE(BuildProject({"law.atp", "--step", "Create", "{Options:Master=1}"})) << Get("law.log");
    ExpectMessageBox("Yes");
    ClickInNextDialog(kSheetDialog, kIdOk);
    Start("mine.sdw");
    FocusText();
    const auto write = [](const std::string& toll) {
      return "The toll is " + toll + " penny for each cart.|[Load;Part;hay;wood;half]|";
    };
    // The versions are the reader's own, the one of the previous edition and the new one. In year
    // 4 these are "My " with toll 1, then 3, then 4: the version with toll 2 is gone. In year 2,
    // the first two are both 1.
    EXPECT_EQ(ReadStoredText(0), (year > 3 ? "My " : "") + write("1") + write(before) + write(now));
    // Typed after the check of year 3, so the reader's version starts with "My " from year 4 on.
    // The later rounds then also cover a record that was edited in the window.
    if (year == 3) {
      SetCaret(0, 0);
      TypeCharacters("My ");
    }
    RunCommand("Save");
    shell::Brevio_CleanupInstance();
  }
}

// A new step renumbers all steps below it, and a chapter is missing from the second edition by mistake. The
// words of the marked paragraphs never change, so they must not be displayed twice.
TEST_F(Reader, MarksFollowRenumberedStepsAndReturningChapter) {
  // In RTF, the number of a list item is part of the file's text, unlike in the HTML list, where
  // it follows from the position.
  const auto writeStep = [](int number, const std::string& text) {
    return "{\\pntext " + std::to_string(number) + ".\\tab}" + text + "\\par ";
  };
  const auto writeSteps = [&](const std::vector<std::string>& steps) {
    std::string text = "{\\rtf1\\ansi ", items = "<ol>";
    for (size_t i = 0; i < steps.size(); ++i) {
      // Numbering starts at 8, so the inserted step moves "Cut old branches" from 9 to 10, which
      // also changes the length of the number.
      text += writeStep(static_cast<int>(i) + 8, steps[i] + " in the letter");
      items += "<li>" + steps[i] + " on the page";
    }
    WriteFile("letter.rtf", text + "}");
    WriteFile("steps.html", "<h1>Steps</h1>" + items + "</ol>");
  };
  const auto build = [](const std::string& sources, const std::string& master) {
    WriteFile("law.atp", "/T Law\n/N law.tav\n/M " + master + ".tav\n" + sources);
    const bool isFirst = master.empty();
    ASSERT_TRUE(BuildProject({"law.atp", "--step", "Create", isFirst ? "" : "{Options:Master=1}"}))
        << Get("law.log");
  };
  const std::string steps = "/F BrixaStyleSheet\nmarks.def\n/F HTMLLocal\nsteps.html\n",
                    chapter =
                        "/F BrixaFlatFile\npreface.tmf\n/F HTMLLocal\npruning.html\n/F RTF\nletter.rtf\n";
  WriteFile("marks.def", "<PD:Yellow; BC:255,255,0>");
  writeSteps({"Look at the tree", "Cut old branches", "Burn the wood"});
  ASSERT_NO_FATAL_FAILURE(build(chapter + steps, ""));
  // Both later editions use this copy as their master, since each build replaces law.tav. The
  // third edition therefore isn't based on the one without the chapter.
  fs::copy("law.tav", "first.tav");
  Start("law.tav");
  OnFile("Shadow", "mine");
  RunCommand("New");
  const std::vector<std::string> marked = {"branches in the letter", "wood on the page", "frost", "Winter",
                                           "Quince"};
  for (const std::string& words : marked) Highlight(words);
  WriteNote("branches on the page", "sharp");
  WriteNote("July", "hot");
  RunCommand("Save");
  shell::Brevio_CleanupInstance();

  writeSteps({"Look at the tree", "Sharpen the saw", "Cut old branches", "Burn the wood"});
  // The first round leaves out the chapter and the letter, and the second one brings them back.
  // The shadow is saved after each round, so the second round continues with the result of the
  // first.
  for (const std::string& sources : {steps, chapter + steps}) {
    SCOPED_TRACE(sources);
    // The version of an edition is the time in seconds, and two editions need different versions.
    for (const time_t start = time(nullptr); time(nullptr) == start;) usleep(10000);
    ASSERT_NO_FATAL_FAILURE(build(sources, "first"));
    ExpectMessageBox("Yes");
    ClickInNextDialog(kSheetDialog, kIdOk);
    Start("mine.sdw");
    FocusText();
    // Marks must be found in both rounds, even where their source is missing from the edition.
    for (const std::string& words : marked) {
      const std::string quoted = '"' + words + '"';
      EXPECT_EQ(GetHitCount("[Highlighter Yellow:" + quoted + "] " + quoted), 1u) << words;
      // Without the chapter, "wood on the page" is the only one of the marked texts that is still
      // among the sources. The check for repeated words is limited to it in that round.
      if (sources != steps || words == "wood on the page") {
        EXPECT_THAT(ReadStoredText(Find(quoted)), Not(testing::ContainsRegex(words + ".*" + words)));
      }
    }
    EXPECT_EQ(GetHitCount("[Note:sharp] \"branches on the page\""), 1u);
    EXPECT_EQ(GetHitCount("[Note:hot] July"), 1u);
    // Without the letter there is no new version of this paragraph, so it keeps its old number 9.
    // When the letter returns, the number must be 10.
    EXPECT_THAT(ReadStoredText(Find("\"branches in the letter\"")),
                HasSubstr(sources == steps ? "9." : "10."));
    RunCommand("Save");
    shell::Brevio_CleanupInstance();
  }
}

// Watches the files written while an encrypted infobase is created, searched, edited and saved. It
// also copies the folder between writes, to check that the shadow can be opened after a sudden
// end.
TEST_F(Reader, WritesNoTextOfEncryptedInfobasesToOtherFiles) {
  const std::vector<std::string> words = {"quincunx", "xylophone", "zymurgy", "katzenjammer", "jodhpurs"};
  {
    // The block ends the first monitor before the second one is created, because there is only one
    // current monitor and the destructor of either would reset it.
    FileWriteMonitor written(words);
    document::SampleInfobase plain("plain.tav");
    plain.AddHighlighter("Yellow", "bold=1");
    plain.AddField("Note", "");
    plain.SetRecords({"a quincunx of apples", "the xylophone", "and more"});
    // Proves that the monitor sees unencrypted text. Otherwise, the empty result at the end would
    // mean nothing.
    EXPECT_THAT(written.found, testing::Contains("plain.tav: quincunx"));
    tagTAVOPTIMIZEOPTIONSA options{
        .size = sizeof options, .flags = TAVOPTIMIZE_SECURITY | TAVOPTIMIZE_COMPRESSION, .encryption = 2};
    std::strcpy(options.passPhrase, kPassPhrase);
    RequireSuccess(Tav_OptimizeA(plain.infobase, "law.tav", &options, nullptr, nullptr));
    EXPECT_THAT(written.found, testing::Each(testing::StartsWith("plain.")));
  }
  fs::remove("plain.tav");

  int writes = 0, kills = 0;
  bool isMade = false;
  // Runs before a write takes place, so the copy shows the folder as if the process had ended just
  // there. Every sixth write to the shadow makes a copy: the 6th gives killed1, the 12th killed2.
  // The monitor holds its mutex during this call, so the function must not use `write` on a
  // regular file itself.
  const auto copyAsKilled = [&](const std::string& path) {
    // Copying a folder with the default options leaves out its subfolders, so the earlier copies
    // aren't copied again.
    if (isMade && path == currentFolder_ + "/mine.sdw" && ++writes % 6 == 0)
      fs::copy(currentFolder_, "killed" + std::to_string(++kills));
  };
  FileWriteMonitor written(words, copyAsKilled);
  EnterPassPhrase();
  Start("law.tav");
  SetCaret(Find("apples"), 0);
  TypeCharacters("jodhpurs ");
  RunCommand("Save");
  OnFile("Shadow", "mine");
  RunCommand("New");
  // Copies begin only after the shadow has been created, because a half-created one needn't open.
  isMade = true;
  Highlight("quincunx");
  WriteNote("xylophone", "zymurgy");
  // The monitor converts texts to lower case, so the capital letter here still matches its word.
  Bookmark("Katzenjammer");
  RunCommand("Save");
  TypeCharacters("jodhpurs ");
  RunCommand("Undo");
  RunCommand("Save");
  shell::Brevio_CleanupInstance();

  // With too few copies, the loop below would pass without having tested much.
  EXPECT_GT(kills, 3);
  for (int i = 1; i <= kills; ++i) {
    SCOPED_TRACE(i);
    EnterPassPhrase();
    Start("killed" + std::to_string(i) + "/mine.sdw");
    EXPECT_TRUE(TavView_GetTav(View())) << uikit::Brevio_GetError();
    shell::Brevio_CleanupInstance();
  }
  const auto isSetting = [](const std::string& found) { return found.starts_with("user.txt"); };
  std::erase_if(written.found, isSetting);  // the settings contain the user's last queries
  EXPECT_THAT(written.found, testing::IsEmpty());
}

// Lets two processes edit the same infobase and kills one of them while it has an unsaved change.
// Saved changes of both must remain, and the unsaved one must disappear.
TEST_F(Reader, KeepsSavedChangesWhenAnotherEditorIsKilled) {
  ASSERT_TRUE(BuildProject({"garden.atp"}));
  std::optional<document::SampleInfobase> theirs;
  const auto write = [&](uint32_t index, const char* words) {
    // The infobase is opened at the first use, which happens in a step of the other process. This
    // process doesn't open it through `theirs`.
    if (!theirs) theirs.emplace("garden.tav", document::SampleInfobase::Existing{});
    theirs->ReplaceRecord(index, words);
  };
  // These values are the positions of the steps in the list given to `other`.
  enum { kSave, kLeaveUnsaved };
  constexpr uint32_t kSaved = 0, kUnsaved = 1;
  platform::TestProcess other({
      [&] { return write(kSaved, "theirs saved"), Tav_CommitA(theirs->infobase, nullptr, nullptr); },
      [&] { return write(kUnsaved, "theirs unsaved"), 0; },
  });
  const auto typeAt = [](const char* word, const char* words) {
    SetCaret(Find(word), 0);
    TypeCharacters(words);
  };

  Start("garden.tav");
  typeAt("walnut", "first ");
  // The other process saves between this one's first change and its Save, which must not overwrite
  // the other's record.
  ASSERT_EQ(other.RunStep(kSave), TAV_OK);
  ASSERT_EQ(other.RunStep(kLeaveUnsaved), TAV_OK);
  RunCommand("Save");
  EXPECT_EQ(ReadStoredText(kSaved), "theirs saved|");
  typeAt("frost", "second ");
  other.Kill();
  typeAt("patient", "third ");  // the killed process had locked this record
  RunCommand("Save");
  shell::Brevio_CleanupInstance();

  EXPECT_TRUE(BuildProject({"garden.atp", "--step", "Confirm"})) << Get("garden.log");
  Start("garden.tav");
  for (const char* words : {"theirs saved", "first Dear", "second Thick", "third Gardens"})
    EXPECT_EQ(GetHitCount('"' + std::string(words) + '"'), 1u) << words;
  // The change that was lost with its process must not have reached the file.
  EXPECT_EQ(GetHitCount("unsaved"), 0u);
}

}  // namespace
}  // namespace reader::test
