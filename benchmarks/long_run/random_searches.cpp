// Searches, moves through the hits, and edits and saves between them. Next Hit must stop at each hit exactly
// once. Text that is typed immediately after a search must not be inserted into the document.
#include <random>

#include "../time_limit.h"
#include "controls/document/testing/record_description.h"
#include "controls/document/text/token_to_record_converter.h"
#include "controls/document_editing_api.h"
#include "reader/view/tests/view_fixture.h"
#include "user_process.h"

namespace reader::test {
namespace {

using long_run::thisProcess;

// Upper bound for the edits in one search, and also what each search takes from the edit budget,
// however many edits it really makes.
constexpr int kEditsInASearch = 12, kSecondsForASearch = 60;
constexpr uint32_t kTexts = 24;

class Searches : public ViewTest {
 protected:
  // Returns 0 to limit - 1, so the limit must not be zero.
  size_t Below(size_t limit) { return random_() % limit; }

  // Makes 1 to 30 words, so a record often repeats a word. No word in the list contains "rose" or
  // "bench" except these two themselves, which lets plain substring searches count hits.
  std::string AnyText() {
    constexpr const char* kWords[] = {"garden", "tree", "rose", "wall", "shade", "bench"};
    std::string text;
    for (size_t words = 1 + Below(30); words > 0; --words) text += std::string(kWords[Below(6)]) + ' ';
    return text;
  }

  // Reads the records through a separate binder, so the result doesn't depend on the query in the
  // window. The flush comes first so that pending typing is included.
  static std::vector<std::string> Texts() {
    const char* const all = "[include:[universe][fulltext]]";
    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
    RequireSuccess(Document_Flush(Text()));
    RequireSuccess(Tav_CreateBinderA(TavView_GetTav(View()), "", 1, &all, &page, &binder));
    std::vector<std::string> texts;
    for (uint32_t index = 0; index < GetCount(page).view; ++index) {
      document::TokenToRecordConverter builder;
      RequireSuccess(
          Tav_ReadPageRecordsA(page, index, 1, document::TokenToRecordConverter::OnToken, &builder));
      texts.push_back(DescribeText(builder.FinishFragment()->front()));
    }
    Tav_DestroyBinder(binder);
    return texts;
  }

  // Returns the record of the current hit, and the number of earlier hits in this record.
  static std::pair<uint32_t, size_t> Hit(const std::string& word) {
    // A hit is identified by its ordinal and not by its offset, because WriteAtHit shifts offsets.
    // In "rose tree rose " with the caret at 10, one "rose" precedes it, so the result is the
    // record and 1.
    const uint32_t record = GetCurrentRecord(View());
    const std::string before = Texts()[record].substr(0, Document_GetCaretPos(Text()));
    size_t words = 0;
    for (size_t at = 0; (at = before.find(word, at)) != before.npos; ++at) ++words;
    return {record, words};
  }

  // Inserts text at the beginning of the record and moves the caret back to the hit, from where Next Hit
  // continues.
  void WriteAtHit() {
    const uint32_t offset = Document_GetCaretPos(Text());
    // Neither text contains "rose" or "bench", so edits don't change the expected number of hits.
    const std::string words = Below(2) ? "and yet more words beside it, which make it longer " : "so ";
    Document_SetSelection(Text(), Document_GetCaretRecord(Text()), 0, Document_GetCaretRecord(Text()), 0);
    PressAndReleaseKey(VK_HOME);
    TypeCharacters(words);
    if (Below(3)) RunCommand("Save");
    const uint32_t record = Document_GetCaretRecord(Text());
    // The hit has moved by the length of the inserted text: from 10 to 13 after "so ".
    const auto place = offset + static_cast<uint32_t>(words.size());
    Document_SetSelection(Text(), record, place, record, place);
  }

  void Search() {
    const std::string word = Below(2) ? "rose" : "bench";
    const std::vector<std::string> before = Texts();
    size_t expected = 0;
    for (const std::string& text : before)
      for (size_t at = 0; (at = text.find(word, at)) != text.npos; ++at) ++expected;
    if (expected == 0) return;
    RunTypedQuery(word);
    for (size_t keys = Below(3); keys > 0; --keys) PressAndReleaseKey(Below(2) ? VK_RETURN : VK_F3, 0);
    if (Below(2)) {
      TypeCharacters("rose");
      EXPECT_EQ(Texts(), before) << "what was typed after a search";
      RunTypedQuery(word);
    }
    if (Below(2)) RunCommand("Records with Hits");
    RequireSuccess(Document_FirstHit(Text()));

    std::set<std::pair<uint32_t, size_t>> passed;
    // Makes 0 to 11 edits. The loop ends only when Next Hit is disabled, which is checked after
    // the edit.
    for (size_t edits = Below(kEditsInASearch);;) {
      EXPECT_TRUE(passed.insert(Hit(word)).second) << "twice, after " << passed.size();
      if (edits > 0 && Below(3) == 0) {
        --edits;
        WriteAtHit();
      }
      if (!IsEnabled("Next Hit")) break;
      PressAndReleaseKey(VK_F3);
    }
    // A repeated hit doesn't enlarge the set, so a smaller size means that hits were skipped.
    EXPECT_EQ(passed.size(), expected) << word;
    RunCommand("All Records");
  }

  std::mt19937 random_{thisProcess.seed};
};

// The inner block destroys the sample object before the reader opens the same infobase. With 200
// edits, the loop runs 17 searches, unless one fails.
TEST_F(Searches, StopAtEachHitOnce) {
  {
    document::SampleInfobase book("book.tav");
    std::vector<std::string> texts(kTexts);
    for (std::string& text : texts) text = AnyText();
    book.SetRecords(texts);
  }
  Start("book.tav");
  for (int edits = thisProcess.edits; edits > 0 && !HasFailure(); edits -= kEditsInASearch) {
    LimitTime(kSecondsForASearch);
    Search();
    LimitTime(0);
  }
}

}  // namespace
}  // namespace reader::test
