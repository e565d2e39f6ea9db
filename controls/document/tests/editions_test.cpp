// An editor works on a published book, while a reader adds notes in a shadow, which is a separate file based
// on the book. In the next edition, each note must still be at the same text, no matter where the two have
// inserted text.
#include "controls/document/tests/editing_test.h"

namespace document {
namespace {

// Each seed gives one random history, in which `trace_` keeps the steps for failure messages and
// `notes_` the notes that must exist. The text of a note is the number of its law, so a check can
// compare the note with the paragraph that carries it, without knowing where the record has moved.
class EditionsTest : public EditingTest {
 protected:
  static constexpr uint32_t kLaws = 12, kAllVersions = 7;

  // The period must be part of the number, because the check looks for a substring: without it, a
  // note "Law 1" would also match "Law 11. Keep off the grass."
  static std::string LawOf(uint32_t number) { return "Law " + std::to_string(number) + '.'; }

  void Publish() {
    Texts laws;
    for (uint32_t law = 0; law < kLaws; ++law) laws.push_back(LawOf(law) + " Keep off the grass.");
    ShowRecords(laws);
    Reopen();
    MakeShadow();
  }

  uint32_t Below(size_t end) { return static_cast<uint32_t>(random_() % end); }

  // Types a new record above the one with this index. Sometimes, the window loses the focus before the record
  // is complete.
  void PutAbove(uint32_t index) {
    SetCaret(index, 0);
    trace_ += " above " + std::to_string(index);
    if (Below(3) == 0) return void(Document_InsertA(window_, "The new one.\f", 0));
    TypeCharacters("The new one.");
    if (Below(3) == 0) Wnd_Send(window_, WM_KILLFOCUS);
    PressAndReleaseKey(VK_RETURN, kCtrlModifier | kShiftModifier);
  }

  // Selects from the start of the first record to the start of the one after the last, so another
  // record must follow. Of 12 records, 2 can be moved from index 9, but not 3. After the cut, 10
  // are left, so `to` is between 0 and 9.
  void Move(uint32_t first, uint32_t count) {
    const uint32_t records = Document_GetRecordCount(window_);
    if (first + count >= records) return;
    Document_SetSelection(window_, first + count, 0, first, 0);
    ASSERT_DONE(Document_Cut(window_));
    // This commits the editor's infobase, not the shadow, so `Move` is only for edits by the
    // editor.
    if (Below(3) == 0) Save();
    const uint32_t to = Below(records - count);
    trace_ +=
        " moves " + std::to_string(count) + " from " + std::to_string(first) + " to " + std::to_string(to);
    SetCaret(to, 0);
    ASSERT_DONE(Document_Paste(window_, 0, 1));
  }

  void Edit(bool mayMove) {
    for (uint32_t edits = Below(5); edits > 0; --edits) {
      const uint32_t index = Below(Document_GetRecordCount(window_));
      if (mayMove && Below(2)) {
        Move(index, 1 + Below(3));
      } else if (Below(4)) {
        PutAbove(index);
      } else {
        SetCaret(index, DOCUMENT_END);
        PressAndReleaseKey(VK_RETURN, kCtrlModifier | kShiftModifier);
        TypeCharacters("The next one.");
      }
      if (Below(4) == 0) {
        ASSERT_DONE(Document_Undo(window_));
      }
    }
  }

  void AddNote(const SampleInfobase& shadow) {
    const Fragment records = ReadPageRecords(shadow.otherPage);
    const uint32_t index = Below(records.size());
    const std::string text = DescribeText(records[index]);
    // Without a period, `find` returns npos, and adding 1 wraps around to 0. Then `law` is empty,
    // and the record is skipped like those that were typed in.
    const std::string law = text.substr(0, text.find('.') + 1);
    if (!law.starts_with("Law ")) return;
    SetCaret(index, 0);
    const tagTAVLINKA note{sizeof note, "Note", static_cast<uint32_t>(law.size()), law.c_str()};
    ASSERT_DONE(Document_SetNote(window_, &note));
    trace_ += " notes " + law;
    notes_.insert(law);
  }

  void ExpectNotesAtTheirWords(const SampleInfobase& shadow) {
    std::set<std::string> found;
    for (const Record& record : ReadPageRecords(shadow.otherPage)) {
      record.ForEachParagraph(0, record.Length(), [&](const TextLocation& place) {
        if (!place.paragraph->note) return true;
        EXPECT_THAT(place.paragraph->text, HasSubstr(place.paragraph->note->data)) << trace_;
        found.insert(place.paragraph->note->data);
        return true;
      });
    }
    // The loop finds notes at the wrong text, and this comparison finds those that were lost.
    EXPECT_EQ(found, notes_) << trace_;
  }

  std::mt19937 random_;
  std::string trace_;
  std::set<std::string> notes_;
};

TEST_F(EditionsTest, NotesStayWithTheirTextInNextEdition) {
  // A failed ASSERT in a helper only leaves that helper, so the loops must check for failures
  // themselves.
  for (uint32_t seed = 0; seed < 15 * GetRoundCount() && !HasFailure(); ++seed) {
    random_.seed(seed);
    trace_ = "seed " + std::to_string(seed);
    notes_.clear();
    StartOver();
    Publish();
    // The notes add up over the editions, so the last checks cover up to 9 notes on the 12 laws.
    for (int edition = 0; edition < 3 && !HasFailure(); ++edition) {
      trace_ += "\nreader:";
      std::optional<SampleInfobase> shadow(std::in_place, kShadow, SampleInfobase::Existing{});
      ASSERT_DONE(Document_SetBinderPage(window_, shadow->page));
      for (int notes = 0; notes < 3; ++notes) AddNote(*shadow);
      Edit(false);
      ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
      RequireSuccess(Tav_CommitA(shadow->infobase, nullptr, nullptr));
      ExpectNotesAtTheirWords(*shadow);
      shadow.reset();

      trace_ += "\neditor:";
      Edit(true);
      ASSERT_DONE(Document_Flush(window_));
      Save();
      shadow.emplace(kShadow, SampleInfobase::Existing{});
      RequireSuccess(
          Tav_ReconcileShadowA(shadow->infobase, TAVRECONCILE_ALL, kAllVersions, nullptr, nullptr));
      RequireSuccess(Tav_CommitA(shadow->infobase, nullptr, nullptr));
      ExpectNotesAtTheirWords(*shadow);
    }
  }
}

}  // namespace
}  // namespace document
