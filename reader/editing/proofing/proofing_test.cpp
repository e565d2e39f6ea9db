/*
 * Tests the replace and spelling dialogs by operating their controls as a user would. Both dialogs
 * are modal, so each fixture's Run first registers the steps and then opens the dialog, which
 * carries them out before the call returns. Records are joined with "|" when their text is
 * compared. Several tests open a dialog more than once, because they check what is remembered
 * between two runs.
 */
#include <QWidget>
#include <filesystem>
#include <fstream>

#include "common/test_message_matching.h"
#include "dialogs/testing/dialog_fixture.h"
#include "platform/desk/qt_interop.h"
#include "platform/user_and_machine_settings.h"
#include "reader/editing/proofing/find_and_replace_dialog.h"
#include "reader/editing/proofing/proofing.enu.h"
#include "reader/editing/proofing/spelling_dialog.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using common::HasMessage;

using namespace dialogs::test;

class Replacing : public DialogTest {
 protected:
  enum { kFind = 100, kReplacement, kReplace = 159, kReplaceAll, kWholeWords = 197, kMatchCase };

  // The final click on Cancel ends the modal loop; without it, ReplaceDialog wouldn't return.
  void Run(const std::function<void(ZWND)>& steps) {
    ExpectDialog(127, [&](ZWND dialog) {
      steps(dialog);
      ClickControl(dialog, kIdCancel);
    });
    ReplaceDialog(document_, document_);
  }
  static bool MayReplace(ZWND dialog) {
    return Dlg_IsEnabled(dialog, kReplace) || Dlg_IsEnabled(dialog, kReplaceAll);
  }
};

// Covers whole words, the loss of a hit when the search changes, and the texts that a second
// dialog takes over from the first.
TEST_F(Replacing, ReplacesOnlyCurrentHitAndRemembersTexts) {
  ShowRecords({"catalog cat", "Cat and cat", "last cat"});
  Run([&](ZWND dialog) {
    TypeInto(dialog, kFind, "cat");
    TypeInto(dialog, kReplacement, "dog");
    EXPECT_FALSE(MayReplace(dialog));
    ClickControl(dialog, kIdOk);
    // The hit inside "catalog" is skipped. The word "cat" begins at 8, and the caret ends up
    // behind it at 8 + 3 = 11.
    EXPECT_EQ(Document_GetCaretPos(document_), 11);
    ClickControl(dialog, kMatchCase);
    EXPECT_FALSE(MayReplace(dialog));
    // Switching the option back restores the same search, but only a new search makes the replace
    // buttons available again.
    ClickControl(dialog, kMatchCase);
    ClickControl(dialog, kIdOk);
    // The second search has moved on to "Cat" in the next record. Its replacement becomes "Dog",
    // taking over the capital letter.
    ClickControl(dialog, kReplace);
    // Typing the same text again also counts as a change.
    TypeInto(dialog, kFind, "cat");
    EXPECT_FALSE(MayReplace(dialog));
  });
  EXPECT_EQ(Text(), "catalog cat|Dog and cat|last cat");
  Run([&](ZWND dialog) {
    // Nothing is typed in this run, so the click only finds something if the texts were
    // remembered.
    ClickControl(dialog, kIdOk);
    Document_SetReadOnly(document_, true);
    // A replacement that fails in a read-only document must not be reported as the end of the
    // text.
    EXPECT_THAT(GetMessageAfterClick(dialog, kReplace), testing::Not(HasMessage(msg::kEndOfText, "bqrenu4")));
    Document_SetReadOnly(document_, false);
    Select(0, 0, 0);
    ClickControl(dialog, kIdOk);
    // One "cat" is left in each of the three records, hence "3"; "catalog" doesn't count.
    EXPECT_EQ(GetMessageAfterClick(dialog, kReplaceAll),
              uikit::FormatResourceString(msg::kReplacedUpToEnd, {"3"}));
    EXPECT_TRUE(Dlg_IsEnabled(dialog, kIdOk) && !MayReplace(dialog));
  });
  EXPECT_EQ(Text(), "catalog dog|Dog and dog|last dog");
}

TEST_F(Replacing, ReportsRecordsInUseTogetherWithReplacements) {
  ShowRecords({"cat", "cat", "cat"});
  // Locks the middle record through another page, so that replacing everything succeeds for its
  // neighbours only.
  RequireSuccess(Tav_LockPageRecords(book_->otherPage, 1, 1));
  Run([&](ZWND dialog) {
    TypeInto(dialog, kFind, "cat");
    TypeInto(dialog, kReplacement, "dog");
    ClickControl(dialog, kIdOk);
    EXPECT_THAT(GetMessageAfterClick(dialog, kReplaceAll), HasMessage(msg::kReplacedInPart, "bqrenu4"));
  });
  EXPECT_EQ(Text(), "dog|cat|dog");
}

// Checks that replacing everything brings the caret back to the same text, even if replacements
// above it have shifted that text.
TEST_F(Replacing, ReturnsToWhereTheUserWasWriting) {
  std::string lines;
  for (int i = 0; i < 50; ++i) lines += "cat{p}";
  ShowRecords({lines + "here, cat", "end"});
  // Each of the 50 lines takes 4 positions, three letters and the paragraph mark, and "here" takes
  // 4 more. The caret is thus at 204, just before the comma.
  const uint32_t here = 50 * 4 + 4;
  for (const bool isCaretVisible : {true, false}) {
    Select(0, here, here);
    // If the caret is out of view, the search starts in the visible text above it.
    if (!isCaretVisible) Document_VScroll(document_, SB_THUMBPOSITION, 0);
    Run([&](ZWND dialog) {
      TypeInto(dialog, kFind, "cat");
      TypeInto(dialog, kReplacement, "lion");
      ClickControl(dialog, kIdOk);
      GetMessageAfterClick(dialog, kReplaceAll);
    });
    // The first pass replaces only the "cat" behind the caret, which is subtracted. That one is
    // gone in the second pass, so everything counted there lies above the caret.
    const uint32_t replacementsAbove = Document_GetReplacements(document_) - (isCaretVisible ? 1 : 0);
    EXPECT_EQ(replacementsAbove == 0, isCaretVisible);
    EXPECT_EQ(Document_GetCaretRecord(document_), 0);
    // "lion" is one letter longer than "cat", so each replacement above moves the caret by one: 50
    // of them would move it from 204 to 254.
    EXPECT_EQ(Document_GetCaretPos(document_), here + replacementsAbove);
  }
}

// Checks that Cancel during a search stops the search but leaves the dialog open, and that the
// dialog moves away from a hit it would cover.
TEST_F(Replacing, CancelStopsSearchAndHitStaysVisible) {
  ShowRecords({"a", "b", "c", "needle"});
  Wnd_Move(document_, ZRECT::FromPositionAndSize({300, 300}, {400, 100}));
  Run([&](ZWND dialog) {
    TypeInto(dialog, kFind, "needle");
    // The two posted commands wait in the queue until the search started by Wnd_Send processes
    // events. The second OK must then be ignored, and Cancel must take effect.
    Wnd_Post(dialog, WM_COMMAND, kIdOk);
    Wnd_Post(dialog, WM_COMMAND, kIdCancel);
    Wnd_Send(dialog, WM_COMMAND, kIdOk);
    ASSERT_TRUE(Wnd_IsVisible(dialog));
    // The search was stopped at record 1, well before the hit in record 3.
    EXPECT_EQ(Document_GetCaretRecord(document_), 1);
    // Places the dialog over the top left corner of the document, so that it has to move when the
    // hit is found.
    Wnd_Move(dialog, ZRECT::FromPositionAndSize({290, 290}, Wnd_GetRect(dialog).Size()));
    ClickControl(dialog, kIdOk);
    EXPECT_TRUE(MayReplace(dialog));
    ZRECT hit;
    RequireSuccess(Document_GetRect(document_, 3, 0, 3, 6, &hit));
    EXPECT_FALSE(Wnd_GetScreenRect(dialog).Intersects(Wnd_ToScreen(document_, hit)));
  });
  ExpectNothingStored();
}

class Spelling : public DialogTest {
 protected:
  enum { kWord = 100, kIgnoreAll = 159, kChange, kChangeAll, kSuggest, kAdd, kDictionary, kCorrection = 175 };

  // The spelling session spans the whole test, so ignored and added words carry over from one Run
  // to the next.
  Spelling() { SpellDialogStart(&key_); }
  ~Spelling() override { SpellDialogStop(nullptr); }

  void Run(const std::function<void(ZWND)>& steps) {
    ExpectDialog(137, [&](ZWND dialog) {
      // Lets the dialog handle its pending events before the steps look at the first word.
      ProcessPendingEvents();
      steps(dialog);
      // The dialog may already have closed itself at the end of the check, and then there is
      // nothing to cancel.
      if (Wnd_IsVisible(dialog)) ClickControl(dialog, kIdCancel);
    });
    EXPECT_EQ(SpellDialog(nullptr, nullptr, document_), 0);
  }
  static std::string Word(ZWND dialog) { return Dlg_Text(dialog, kWord); }

  const uikit::Key key_{uikit::KeyRoot::kUser, "Software\\Test"};
};

TEST_F(Spelling, SkipsIgnoresChangesAndAddsWords) {
  ShowRecords({"Zorp abc123 teh housse", "ZORP Teh Brixa qqqqqqqqqq", "Brixa end"});
  Run([&](ZWND dialog) {
    EXPECT_EQ(Word(dialog), "Zorp");
    ClickControl(dialog, kIgnoreAll);
    // "abc123" is passed over without a question.
    EXPECT_EQ(Word(dialog), "teh");
    TypeInto(dialog, kCorrection, "the");
    // Also changes "Teh" in the next record, where the capital letter is kept.
    ClickControl(dialog, kChangeAll);
    EXPECT_NE(List_Find(dialog, 186, "house"), kNoItem);
    TypeInto(dialog, kCorrection, "house");
    Document_SetReadOnly(document_, true);
    GetMessageAfterClick(dialog, kChange);
    // A change that fails must leave both the word and the typed correction in place, so that the
    // user can try again.
    EXPECT_EQ(Word(dialog) + " " + Dlg_Text(dialog, kCorrection), "housse house");
    Document_SetReadOnly(document_, false);
    ClickControl(dialog, kChange);
    // "ZORP" isn't reported, so ignoring "Zorp" covers other capitalization as well.
    EXPECT_EQ(Word(dialog), "Brixa");
    ClickControl(dialog, kAdd);
    EXPECT_EQ(Word(dialog), "qqqqqqqqqq");
    EXPECT_FALSE(Dlg_IsEnabled(dialog, kChange) || Dlg_IsEnabled(dialog, kChangeAll));
    // Both message boxes must be announced before the key is pressed, because they appear while it
    // is being handled. The second is answered with "No", which leaves the dialog open.
    ExpectMessageBox();
    ExpectMessageBox("No");
    PressAndReleaseKey(VK_RETURN);
    EXPECT_THAT(Dlg_Text(dialog, kIdOk), HasSubstr("Start"));
  });
  EXPECT_EQ(Text(), "Zorp abc123 the house|ZORP The Brixa qqqqqqqqqq|Brixa end");
  EXPECT_TRUE(
      std::filesystem::exists(platform::GetSettingsFolder(platform::SettingsRoot::kUser) + "/user.dct"));
  Select(1, 0, 0);
  Run([](ZWND dialog) {
    // "Brixa" was added in the first run and is no longer reported, so the check stops at the only
    // word that is still unknown.
    EXPECT_EQ(Word(dialog), "qqqqqqqqqq");
    ExpectMessageBox();
    GetMessageAfterClick(dialog, kIdOk, "Yes");
    EXPECT_FALSE(Wnd_IsVisible(dialog));
  });
}

TEST_F(Spelling, ReturnsToWhereTheCheckBegan) {
  ShowRecords({"first", "second teh", "end"});
  // Puts the caret behind "second", in the middle of the text, so that returning there differs
  // from stopping at either end.
  Select(1, 6, 6);
  Run([&](ZWND dialog) {
    TypeInto(dialog, kCorrection, "the");
    ExpectMessageBox();
    GetMessageAfterClick(dialog, kChange, "Yes");
  });
  EXPECT_EQ(Document_GetCaretRecord(document_), 1);
  EXPECT_EQ(Document_GetCaretPos(document_), 6);
  EXPECT_EQ(Text(), "first|second the|end");
}

// Within one infobase, one click corrects both occurrences. In the next infobase, the same word
// must be reported again instead of being changed silently, although the session goes on.
TEST_F(Spelling, ChangesEverywhereOnlyInOneInfobase) {
  ShowRecords({"teh end teh"});
  Run([&](ZWND dialog) {
    TypeInto(dialog, kCorrection, "the");
    ExpectMessageBox();
    GetMessageAfterClick(dialog, kChangeAll, "Yes");
  });
  EXPECT_EQ(Text(), "the end the");
  // The old document window is destroyed before its infobase is replaced by another.
  Wnd_Destroy(document_);
  book_.emplace("other.tav");
  ShowRecords({"teh end"});
  Run([](ZWND dialog) { EXPECT_EQ(Word(dialog), "teh"); });
  EXPECT_EQ(Text(), "teh end");
}

// The dialog must be able to move away from the misspelled word. In GNOME, only tool windows can do so. In
// KDE, the dialog must not be a tool window, because KDE hides these.
TEST_F(Spelling, UsesSuitableWindowTypeForDesktop) {
  ShowRecords({"teh end"});
  for (const auto& [desktop, kind] : {std::pair("ubuntu:GNOME", Qt::Tool), {"KDE", Qt::Dialog}}) {
    setenv("XDG_CURRENT_DESKTOP", desktop, 1);
    // Each run starts from the beginning, so that the misspelled word is found again and the
    // dialog stays open.
    Select(0, 0, 0);
    Run([&](ZWND dialog) { EXPECT_EQ(Wnd_Widget(dialog)->windowType(), kind) << desktop; });
  }
}

TEST_F(Spelling, ContinuesWithoutDamagedDictionary) {
  ShowRecords({"Zorp Blarg Quonk"});
  key_.Write("UserDictionary", "/no/such/folder/mine.dct");
  // The constructor has already started a session, so it is started again to read the path that
  // was just written.
  SpellDialogStart(&key_);
  // Announced before Run, because the message appears while the dialog opens.
  ExpectMessageBox();
  Run([&](ZWND dialog) {
    EXPECT_THAT(GetMessageBoxTexts().back(), HasSubstr("cannot be opened: /no/such"));
    EXPECT_THAT(GetMessageAfterClick(dialog, kAdd), HasMessage(msg::kCannotAddWord, "bqrenu4"));
    // The name is chosen without an extension; the file that results is good.dct.
    ExpectFileDialog(startFolder_ + "/good");
    ClickControl(dialog, kDictionary);
    ExpectFileDialog("/proc/self/fdinfo/bad.dct");
    EXPECT_THAT(GetMessageAfterClick(dialog, kDictionary), HasMessage(msg::kCannotOpenDictionary, "bqrenu4"));
    // A hundred letters without a line break, which must be rejected as a word list.
    std::ofstream("letter.txt") << std::string(100, 'x');
    ExpectFileDialog(startFolder_ + "/letter.txt");
    EXPECT_THAT(GetMessageAfterClick(dialog, kDictionary), HasMessage(msg::kNoWordList, "bqrenu4"));
    // Two choices have failed since good.dct was chosen. The word must still end up there, so a
    // failed choice leaves the former dictionary in use.
    ClickControl(dialog, kAdd);
    EXPECT_EQ(Word(dialog), "Quonk");
  });
  // Must come before the setting is read, as the chosen path is expected there once the session
  // has ended.
  SpellDialogStop(&key_);
  EXPECT_EQ(key_.Read("UserDictionary"), startFolder_ + "/good.dct");
  EXPECT_THAT(std::string(std::istreambuf_iterator<char>(std::ifstream("good.dct").rdbuf()), {}),
              HasSubstr("Blarg"));
  ExpectNothingStored();
}

}  // namespace
}  // namespace reader
