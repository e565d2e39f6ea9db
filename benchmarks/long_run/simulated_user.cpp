// Simulates a user who makes random changes with the complete reader, and records what the windows show
#include <signal.h>

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QMessageBox>
#include <QPointer>
#include <QTimer>
#include <random>
#include <thread>

#include "../time_limit.h"
#include "common/test_message_matching.h"
#include "controls/document/testing/record_description.h"
#include "controls/document/text/token_to_record_converter.h"
#include "controls/document_editing_api.h"
#include "filters/filter_framework_interface.h"
#include "platform/desk/clipboard.h"
#include "platform/desk/qt_interop.h"
#include "reader/view/popups/strings.enu.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/tests/view_fixture.h"
#include "text_marks.h"
#include "user_process.h"

namespace reader::test {
namespace {

using document::Position;
using long_run::FindMarks;
using long_run::TextMark;
using long_run::thisProcess;

constexpr int kSecondsForAnEdit = 60, kBookmarkDialog = 125, kBookmarkName = 175;
constexpr std::chrono::seconds kMaxOptimizingTime{5};

class User : public ViewTest {
 protected:
  struct Typed {
    std::string mark, before, behind;
    std::string beside;  // the mark of a note that already existed at this position
    // True if the reader has reported that the text was saved. Otherwise, the text counts only if the window
    // shows it.
    bool isPromised = false;
    bool isNote = false, isPopup = false;
    bool isApart = false;  // stored as a separate record, because its original position no longer existed
  };

  size_t Below(size_t limit) { return random_() % limit; }

  void Tell(const std::string& words) {
    std::string line = thisProcess.name + ' ' + words;
    std::ranges::replace(line, '\n', ' ');
    journal_ << line + '\n' << std::flush;
  }
  void Tell(const std::string& mark, bool isThere) {
    Tell((isThere ? "has " : "lacks ") + mark);
    changes_[mark] = isThere;
  }

  // ---- Reading the text in the window

  static document::Fragment SelectedText(ZWND window = Text()) {
    document::TokenToRecordConverter builder(document::TokenOrder::kRange);
    RequireSuccess(Document_GetSelectionTxr(window, document::TokenToRecordConverter::OnToken, &builder));
    return builder.FinishFragment().value();
  }
  static std::vector<TextMark> FindTextMarks(const document::Fragment& text) {
    return long_run::FindTextMarks(text, TavView_GetTav(View()));
  }

  // Reads the text again until two results are the same, because another user's save could move records while
  // the text is read.
  void Read() {
    std::vector<TextMark> before;
    do {
      before = std::move(marks_);
      Document_SetSelection(Text(), DOCUMENT_END, DOCUMENT_END, 0, 0);
      text_ = SelectedText();
      marks_ = FindTextMarks(text_);
    } while (marks_ != before);
  }

  size_t Count(const std::string& mark) const {
    return static_cast<size_t>(std::ranges::count(marks_, mark, &TextMark::name));
  }

  // Returns a random word in the text, but not in a note, popup or bookmark.
  const TextMark& AnyWord() {
    for (;;)
      if (const TextMark& mark = marks_[Below(marks_.size())]; mark.IsText()) return mark;
  }
  document::TextLocation GetPlace(const TextMark& word) const {
    return text_[word.position.record].Locate(word.position.offset);
  }

  // Selects the text from one word to another. Returns false if the text has changed since it was read,
  // because another user has saved.
  bool Select(const TextMark& from, const TextMark& to, uint32_t more = 0) {
    Document_SetSelection(Text(), from.position.record, from.position.offset, to.position.record,
                          to.position.offset + more);
    std::vector<std::string> wanted, selected;
    for (const TextMark* mark = &from; mark < &to || (more && mark == &to); ++mark)
      if (mark->IsText()) wanted.push_back(mark->name);
    for (const TextMark& mark : FindTextMarks(SelectedText()))
      if (mark.IsText()) selected.push_back(mark.name);
    if (selected == wanted) Tell("selects " + from.name + " to " + to.name);
    return selected == wanted;
  }
  bool SelectWord(const TextMark& word) {
    return Select(word, word, static_cast<uint32_t>(word.name.size()));
  }
  bool PutCaretBefore(const TextMark& word) {
    const bool isThere = SelectWord(word);
    CollapseSelectionToCaret(Text());
    return isThere;
  }
  // Selects the text from one random word to another, and returns the second word. Returns null if this isn't
  // possible, for example because the text has changed.
  const TextMark* SelectSome() {
    const TextMark& from = AnyWord();
    const TextMark* to = &from + 1 + Below(5);
    while (to < &marks_.back() && !to->IsText()) ++to;
    if (to >= &marks_.back() || !Select(from, *to)) return nullptr;
    Touch(from, *to);
    return to;
  }

  // Returns a mark for a new text that will be inserted immediately before this word.
  std::string NewMark(const TextMark& word) {
    const TextMark* before = &word;
    while (before > marks_.data() && !(--before)->IsText()) {
    }
    typed_.push_back({thisProcess.name + std::to_string(++lastMark_),
                      before == &word || !before->IsText() ? long_run::kNoMark : before->name, word.name});
    return typed_.back().mark;
  }

  // Remembers all marks that an edit between these words could delete or duplicate. This includes notes in
  // paragraphs that the edit joins.
  void Touch(const TextMark& from, const TextMark& to) {
    for (const TextMark& mark : marks_) {
      const bool isNear =
          from.position.record <= mark.position.record + 1 && mark.position.record <= to.position.record + 1;
      const bool isBetween = from.position <= mark.position && mark.position < to.position;
      if (mark.kind == TextMark::Kind::kNote ? isNear : isBetween) touched_.insert(mark.name);
    }
    // Splitting a paragraph inside a link creates two links, so that the marks in the link's popup occur
    // twice.
    if (const document::LinkPtr link = GetPlace(from).run->link)
      for (const auto& [start, mark] : FindMarks(link->content)) touched_.insert(mark);
  }

  // ---- The user's actions

  void TypeText() {
    const TextMark& word = AnyWord();
    if (!PutCaretBefore(word)) return;
    // A user who sees a message stops typing.
    const int messages = messages_;
    for (const char letter : NewMark(word) + ' ')
      if (messages_ == messages) TypeCharacters({&letter, 1});
  }

  void Split() {
    // Enter starts a new paragraph, Shift+Enter a new line, and Ctrl+Shift+Enter a new record
    constexpr uint32_t kBreaks[] = {0, kShiftModifier, kCtrlModifier | kShiftModifier};
    const TextMark& word = AnyWord();
    Touch(word, word);
    if (PutCaretBefore(word)) PressAndReleaseKey(VK_RETURN, kBreaks[Below(3)]);
  }

  void Join() {
    for (int tries = 0; tries < 20; ++tries) {
      const TextMark& word = AnyWord();
      const document::TextLocation place = GetPlace(word);
      if (place.offset != place.paragraphStart || !PutCaretBefore(word)) continue;
      PressAndReleaseKey(VK_LEFT, kShiftModifier);
      const bool isBreak =
          document::DescribeText(SelectedText().front()).find_first_not_of('|') == std::string::npos;
      if (!Document_IsSelection(Text()) || !isBreak) continue;
      Touch(word, word);
      // The paragraph break itself may have a popup, which is deleted together with the break.
      for (const TextMark& mark : FindTextMarks(SelectedText())) touched_.insert(mark.name);
      return PressAndReleaseKey(VK_DELETE);
    }
  }

  void Delete() {
    if (SelectSome()) PressAndReleaseKey(VK_DELETE);
  }

  void CutAndPaste() {
    if (!SelectSome()) return;
    const int messages = messages_;
    PressAndReleaseKey('X', kCtrlModifier);
    if (messages_ == messages) PressAndReleaseKey('V', kCtrlModifier);
  }

  void PasteText() {
    const TextMark& word = AnyWord();
    if (!PutCaretBefore(word)) return;
    ClipOffer offer;
    // Put "l’" before the mark, because a search for "word" must also find "l’word".
    offer.Add(CF_TEXT, "l\x92" + NewMark(word) + (Below(2) ? " \n" : " ") + NewMark(word) + ' ');
    offer.Commit();
    Touch(word, word);
    PressAndReleaseKey('V', kCtrlModifier);
  }

  void WriteAside(const char* command, const TextMark& word) {
    RunCommand(command);
    if (!Popup_GetHwnd()) return;
    TypeCharacters("l’" + NewMark(word) + ' ');
    const int messages = messages_;
    PressAndReleaseKey(VK_ESCAPE);
    // The text counts as saved if there was only the question whether to save it, and no error message.
    typed_.back().isPromised = !Popup_GetHwnd() && (messages_ == messages + 1 || typed_.back().isApart);
    if (!Popup_GetHwnd()) return;
    answer_ = "No";  // a message has explained that the text can't be saved
    PressAndReleaseKey(VK_ESCAPE);
  }
  void WriteNote() {
    const TextMark* word = &AnyWord();
    if (!PutCaretBefore(*word)) return;
    const Position paragraph{word->position.record, GetPlace(*word).paragraphStart};
    while (word > marks_.data() && word[-1].position >= paragraph) --word;
    const std::string beside = word->kind == TextMark::Kind::kNote ? word->name : long_run::kNoMark;
    while (!word->IsText()) ++word;
    WriteAside("Note", *word);
    if (!typed_.empty()) typed_.back().isNote = true, typed_.back().beside = beside;
  }
  void WritePopup() {
    const TextMark& word = AnyWord();
    const auto linkAt = [&](uint32_t offset) { return text_[word.position.record].Locate(offset).run->link; };
    const uint32_t offset = word.position.offset;
    const bool isInLink = offset > 0 && linkAt(offset) && IsSameLink(linkAt(offset - 1), linkAt(offset));
    if (isInLink || !SelectWord(word)) return;
    WriteAside("Popup Link", word);
    if (!typed_.empty()) typed_.back().isPopup = true;
  }

  void Highlight() {
    if (SelectSome()) RunCommand("Highlighter");
  }

  void SetBookmark() {
    const TextMark& word = AnyWord();
    if (!PutCaretBefore(word)) return;
    for (const TextMark& mark : marks_)  // the new bookmark replaces an existing one at this position
      if (mark.kind == TextMark::Kind::kBookmark && mark.position == word.position)
        touched_.insert(mark.name);
    bookmark_ = NewMark(word);
    RunCommand("Bookmark");
  }

  void Undo() {
    PressAndReleaseKey('Z', kCtrlModifier);
    hasUndone_ = true;
  }

  void Search() {
    RunTypedQuery(AnyWord().name);
    TavView_ClearQuery(View(), false);
  }

  void Refresh() { RunCommand("Refresh"); }

  void Save() {
    Tell("saves");
    const bool isSaved = TavView_Save(&GetViewData());
    Look();
    TellOutcome(isSaved);
  }
  void TellOutcome(bool isSaved) {
    Tell(isSaved ? "saved" : std::string("fails: ") + uikit::Brevio_GetError());
  }

  // Closes the infobase with or without saving it. Returns false if the window stays open.
  bool Close() {
    const bool saves = Below(3);
    answer_ = saves ? "Yes" : "No";
    if (saves) Tell("saves");
    Wnd_Send(View(), WM_CLOSE);
    ProcessPendingEvents();
    const bool isClosed = !View();
    if (hasConflict_ && saves) Open(), Look();  // reopen it to see how the conflict was resolved
    Tell(!isClosed ? "fails" : saves ? "saved" : "leaves");
    if (isClosed) changes_.clear();
    hasConflict_ = false;
    return !View();
  }

  void Open() {
    for (const auto start = std::chrono::steady_clock::now(); !View();) {
      if (thisProcess.shared->isOptimizing && Below(20)) {
        std::this_thread::sleep_for(std::chrono::milliseconds(Below(20)));
        if (std::chrono::steady_clock::now() - start < kMaxOptimizingTime) continue;
      }
      TavView_Open(thisProcess.infobase);
      ProcessPendingEvents();
    }
  }

  void OptimizeInPlace() {
    if (thisProcess.shared->isOptimizing.exchange(true)) return;
    if (!thisProcess.shared->isRenamed && Close()) {
      std::this_thread::sleep_for(std::chrono::milliseconds(Below(300)));
      tagTAVSESSION* manager = nullptr;
      tagTOOLSESSION* tool = nullptr;
      RequireSuccess(Tav_CreateSession(&manager));
      EXPECT_EQ(TavFlt_BeginToolSession(manager, nullptr, 0x409, &tool), 0);
      _FLTBUILDINFO build{.capabilities = FLTBUILD_ALL};
      tagFLTFILENODE node{0, thisProcess.infobase.c_str()};
      const tagFLTFILELIST input{.kind = STEPIO_INFOBASE, .first = &node}, output{.kind = STEPIO_INFOBASE};
      const int32_t result = TavFlt_DoStepA(tool, "Optimize", nullptr, 0, &build, &input, &output);
      Tell("optimizes: " + (result ? std::string(TavFlt_GetErrorA()) : "done"));
      TavFlt_EndToolSession(tool);
      Tav_DestroySession(manager);
    }
    thisProcess.shared->isOptimizing = false;
    Open();
  }

  // Kills this process after a short random time, usually while it saves.
  void Die() {
    std::thread([after = Below(20'000)] {
      std::this_thread::sleep_for(std::chrono::microseconds(after));
      kill(getpid(), SIGKILL);
    }).detach();
    if (Below(4)) Save();
  }

  // ---- Questions and messages of the reader

  // Answers all dialogs, including those that are opened by other dialogs.
  void WatchDialogs() {
    QTimer::singleShot(1, &watch_, [this] {
      WatchDialogs();
      const QPointer<QDialog> dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
      if (!dialog || !dialog->isVisible() || dialog == answering_) return;
      const QPointer<QDialog> outer = std::exchange(answering_, dialog);
      if (const auto* box = qobject_cast<QMessageBox*>(dialog)) {
        Answer(*box);
      } else {
        if (dialog->objectName().toInt() == kBookmarkDialog)
          TypeInto(Wnd_FromWidget(dialog), kBookmarkName, bookmark_);
        PressAndReleaseKey(VK_RETURN);
        if (dialog && dialog->isVisible()) PressAndReleaseKey(VK_ESCAPE);
      }
      answering_ = outer;
    });
  }

  void Answer(const QMessageBox& box) {
    ++messages_;
    const std::string question = box.text().toStdString();
    std::string answer = answer_;
    if (common::ContainsMessage(question, msg::kKeepOwnVersion, "bqrenu4")) {
      Tell("asks");
      hasConflict_ = true;
      answer = Below(2) ? "Yes" : "No";
      std::string kept(1 << 16, '\0');
      if (answer == "Yes" && Document_GetConflictA(Text(), kept.data(), static_cast<uint32_t>(kept.size())))
        for (const auto& [start, mark] : FindMarks(kept)) kept_.insert(mark);
    }
    if (common::ContainsMessage(question, msg::kKeepPopupAsRecord, "bqrenu4") && !typed_.empty()) {
      Typed& typed = typed_.back();
      typed.before = typed.behind = long_run::kNoMark;
      typed.isApart = answer == "Yes";
      // The previous text of the note or popup may still exist in its old position as well.
      Document_SetSelection(GetPopupDocument(), 0, DOCUMENT_END, 0, 0);
      for (const auto& [start, mark] :
           FindMarks(document::DescribeText(SelectedText(GetPopupDocument()).front())))
        Tell("doubles " + mark);
    }
    Tell("reads: " + question + ' ' + answer);
    for (QAbstractButton* button : box.buttons())
      if (button->text().remove('&').toStdString() == answer) return button->click();
    box.buttons().first()->click();
  }

  // Compares the text in the window with the last edits, and adds the result to the journal.
  void Look() {
    const std::vector<TextMark> before = std::move(marks_);
    Read();
    const bool mayBeOld =
        hasConflict_ || hasUndone_ || messages_ > seenMessages_ ||
        std::ranges::any_of(touched_, [this](const std::string& mark) { return !Count(mark); });
    if (mayBeOld && Document_Refresh(Text()) == 0) Read();
    seenMessages_ = messages_;
    for (const TextMark& mark : before)
      if (!Count(mark.name)) Tell("no longer sees " + mark.name);

    for (Typed& typed : std::exchange(typed_, {})) {
      if (!Count(typed.mark) && !typed.isPromised) continue;
      EXPECT_TRUE(IsInPlace(typed)) << typed.mark << " is not where it was typed, before " << typed.behind
                                    << ":\n"
                                    << ShownText();
      // Don't check what is before a note or popup. When paragraphs are joined, notes move to the beginning,
      // and identical links next to each other become one link.
      if (typed.isNote || typed.isPopup) typed.before = long_run::kNoMark;
      // Text that is added to an existing note has the same position as that note, so don't check what is
      // after it.
      if (typed.isNote && typed.beside != long_run::kNoMark) typed.behind = long_run::kNoMark;
      // Ignore neighbors that don't occur exactly once. Text that another user has moved appears in both
      // positions until the window is refreshed.
      for (std::string* const neighbor : {&typed.before, &typed.behind})
        if (Count(*neighbor) != 1) *neighbor = long_run::kNoMark;
      Tell("types " + typed.mark + ' ' + typed.before + ' ' + typed.behind);
      changes_[typed.mark] = true;
    }
    for (const std::string& mark : std::exchange(touched_, {})) {
      Tell(mark, Count(mark) > 0);
      if (Count(mark) > 1) Tell("doubles " + mark);
    }
    // After a conflict or Undo, earlier changes may no longer exist. The journal then gets a new entry for
    // each mark whose state in the window is different.
    const bool isOpen = hasConflict_ || hasUndone_;
    hasConflict_ = hasUndone_ = false;
    for (const auto& [mark, isThere] : std::map(changes_))
      if (isOpen && (Count(mark) > 0) != isThere) Tell(mark, !isThere);
    // If the user's version of a record was kept in addition to the other user's, all marks of this record
    // may occur twice.
    for (const std::string& one : std::exchange(kept_, {}))
      for (const TextMark& mark : marks_)
        if (mark.name == one)
          for (const TextMark& other : marks_)
            if (other.position.record == mark.position.record) Tell("doubles " + other.name);
  }

  std::string ShownText() const {
    std::string shown;
    for (const TextMark& mark : marks_)
      shown += (mark.position.offset ? " " : "\n") + (mark.IsText() ? mark.name : '(' + mark.name + ')');
    return shown;
  }

  // Reports whether a text is between its neighbors, or a note or popup is on its word. Neighbors that don't
  // occur exactly once are ignored.
  bool IsInPlace(const Typed& typed) const {
    const auto find = [this](const std::string& name) {
      const auto found = std::ranges::find(marks_, name, &TextMark::name);
      return found == marks_.end() ? nullptr : &*found;
    };
    const auto findOne = [&](const std::string& name) { return Count(name) == 1 ? find(name) : nullptr; };
    const TextMark *mark = find(typed.mark), *before = findOne(typed.before), *behind = findOne(typed.behind);
    if (!mark) return false;
    if ((typed.isNote || typed.isPopup) && !behind) return true;
    if (typed.isPopup) {
      const document::LinkPtr link = GetPlace(*behind).run->link;
      return link && link->content.find(typed.mark) != std::string::npos;
    }
    if (typed.isNote) {
      // Another user may have split the paragraph before this word.
      const bool isRightBefore = mark < behind && std::none_of(mark, behind, std::mem_fn(&TextMark::IsText));
      const TextMark* const beside = findOne(typed.beside);
      return isRightBefore || (beside && beside->position == mark->position) ||
             mark->position == Position{behind->position.record, GetPlace(*behind).paragraphStart};
    }
    return (!before || before < mark) && (!behind || mark < behind);
  }

  void Edit() {
    struct Kind {
      size_t weight;
      const char* name;
      void (User::*run)();
    };
    constexpr Kind kKinds[] = {
        {30, "text", &User::TypeText},
        {8, "split", &User::Split},
        {7, "join", &User::Join},
        {14, "delete", &User::Delete},
        {4, "cut", &User::CutAndPaste},
        {4, "paste", &User::PasteText},
        {8, "note", &User::WriteNote},
        {8, "popup", &User::WritePopup},
        {3, "highlight", &User::Highlight},
        {3, "bookmark", &User::SetBookmark},
        {5, "undo", &User::Undo},
        {3, "search", &User::Search},
        {2, "refresh", &User::Refresh},
        {14, "save", &User::Save},
        {1, "die", &User::Die},
        {1, "optimize", &User::OptimizeInPlace},
    };
    size_t choice = Below(std::accumulate(std::begin(kKinds), std::end(kKinds), size_t{},
                                          [](size_t sum, const Kind& kind) { return sum + kind.weight; }));
    const Kind* kind = kKinds;
    for (; choice >= kind->weight; ++kind) choice -= kind->weight;
    answer_ = "Yes";
    Read();
    // If there is no text, other users may have just moved all of it. Refreshing the window shows it again.
    if (std::ranges::none_of(marks_, &TextMark::IsText)) return Refresh();
    Tell("begins " + std::string(kind->name));
    (this->*kind->run)();
    Look();
    if (Below(2)) RunIdleProcessing();
  }

  void Work() {
    while (thisProcess.shared->editsLeft-- > 0 && !HasFailure()) {
      LimitTime(kSecondsForAnEdit);
      if (thisProcess.shared->isOptimizing || Below(60) == 0) Close();
      Open();
      Edit();
    }
    while (!Close()) {
    }
  }

  document::Fragment text_;
  std::vector<TextMark> marks_;
  std::vector<Typed> typed_;
  std::set<std::string> touched_, kept_;
  // Changes since the infobase was opened, because Undo can also undo changes that were saved
  std::map<std::string, bool> changes_;
  std::string answer_, bookmark_;
  QPointer<QDialog> answering_;
  bool hasConflict_ = false, hasUndone_ = false;
  int lastMark_ = 100, messages_ = 0, seenMessages_ = 0;
  QObject watch_;
  std::ofstream journal_{thisProcess.journal, std::ios::app};
  std::mt19937 random_{thisProcess.seed};
};

TEST_F(User, Works) {
  // Creates a link to this process's temporary folder, so that the folder can be found and deleted if the
  // process is killed.
  std::filesystem::create_symlink(
      folder_, std::filesystem::path(thisProcess.infobase).replace_filename(thisProcess.name));
  for (int32_t dialog = -20; dialog < 20000; ++dialog) AllowDialog(dialog);
  Start(thisProcess.infobase);
  --thisProcess.shared->starting;
  WatchDialogs();
  Work();
  LimitTime(0);
}

}  // namespace
}  // namespace reader::test
