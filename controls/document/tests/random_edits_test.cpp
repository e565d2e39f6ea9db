// Makes random edits of all kinds in text with headings, tables, hidden text and marks.
#include "controls/document/tests/editing_test.h"

namespace document {
namespace {

// Shows five records that mix headings, tables, hidden text, notes, links, pictures and fields,
// and drives them with random edits. The tests draw a place and a kind from a generator seeded
// with the loop counter, call Edit, and compare the window's text, the stored records and what
// undo leaves. Edit and its helpers act on window_, so swapping that member sends the same kinds
// of edits to another window.
class RandomEditsTest : public EditingTest {
 protected:
  static constexpr ZSIZE kSize{500, 900};

  RandomEditsTest() {
    Wnd_Destroy(window_);
    window_ = OpenDocument(kSize);
    Document_SetUndoLevels(window_, 1000);
    // These names must exist before ShowRecords, whose markup refers to them, and before Edit,
    // whose names.at throws if a name is missing.
    Sample().AddLevel("Chapter", "bold=1");
    Sample().AddHighlighter("Yellow", "back=0x80FFFF");
    Sample().AddParaStyle("Quote", "italic=1");
    Sample().AddDestination("Here");
    Sample().AddBookmark("Mine");
    Sample().AddGroup("Some");
    Sample().AddField("Name", "underline=1");
    Sample().AddCharStyle("Loud", "bold=1");
    Sample().AddPicture("Sun", 150, 150);
    ShowRecords(
        {"{level Chapter}{heading}Title{/heading}{p}{note N}first {char bold=1}{comment c}bold{char} text",
         "{level Chapter}1. {heading}Second{/heading}{field Name}{/field Name} one",
         "{group Some}{field Name}b{picture Sun}e{/field Name}{char "
         "hidden=1}f{char}ore{p}{table}a{c}b{c}{cell rows=2}c{r}{cell "
         "cols=2}d{p}e{/table}after",
         "t{p}{p}{table}u{/table}{table cols=900,-5000}x{c}y{/table}{dest Here}{link Jump j}link{/link} "
         "{script s}end{pagebreak}",
         "last"});
  }

  // Runs one entry of the table; kind must be below kKinds, because the index isn't checked. The
  // lambdas capture the format structs by reference, which works because the chosen one runs
  // before they go out of scope. The tests ignore the result, so an edit may fail at its caret
  // without ending the run.
  int32_t Edit(uint32_t kind) {
    const ZWND w = window_;
    const Names& names = Sample().names;
    const tagTAVCHARA italic = ParseCharFormat("italic=1");
    const tagTAVTABLE table{.size = sizeof table, .mask = TAVTABLE_GAP, .gap = 30};
    const tagTAVCELL cell{.size = sizeof cell, .mask = TAVCELL_HEIGHT, .height = 400};
    const tagTAVPARA centered = ParseParaFormat("align=2");
    const tagTAVXPICTURE picture{.size = sizeof picture, .width = 300, .height = 300};
    const tagTAVLINKA link{sizeof link, "Jump", 1, "j"};
    // The numbers in a trace are indexes into this table: 0 inserts "word", 3 is the first
    // Document_Delete and 39 formats a picture. Moving entries gives the seeds other edits. If
    // there were fewer than kKinds entries, the rest would be empty functions, which throw when
    // called.
    const std::function<int32_t()> edits[kKinds] = {
        [&] { return Document_InsertA(w, "word", 0); },
        [&] { return Document_InsertA(w, "p\x0Eq", 0); },
        [&] { return Document_InsertA(w, "r\x0Cs", 0); },
        [&] { return Document_Delete(w, 2, 0); },
        [&] { return Document_Delete(w, 3, 1); },
        [&] { return Document_Copy(w); },
        [&] { return Document_Cut(w); },
        [&] { return Document_Paste(w, 0, 1); },
        [&] { return Document_InsertTable(w, 2, 2); },
        [&] { return Document_InsertRows(w, 0); },
        [&] { return Document_InsertCols(w, 1); },
        [&] { return Document_DeleteRows(w); },
        [&] { return Document_DeleteCols(w); },
        [&] { return Document_MergeCells(w); },
        [&] { return Document_SplitCells(w); },
        [&] { return Document_SetTableFormat(w, &table); },
        [&] { return Document_SetCellFormat(w, &cell); },
        [&] { return Document_SetCharFormat(w, &italic); },
        [&] { return Document_SetHighlighter(w, &names.at("Yellow")); },
        [&] { return Document_SetParaStyle(w, &names.at("Quote")); },
        [&] { return Document_SetDestination(w, &names.at("Here")); },
        [&] { return Document_SetBookmark(w, &names.at("Mine")); },
        [&] { return Document_AddGroups(w, &names.at("Some"), 1); },
        [&] { return Document_SetLevel(w, nullptr); },
        [&] { return Document_SetLevel(w, &names.at("Chapter")); },
        [&] { return Document_SetNote(w, nullptr); },
        [&] { return Document_SetNote(w, &link); },
        [&] { return Document_SetLink(w, &link, nullptr); },
        [&] { return Document_SetCharStyle(w, &names.at("Loud")); },
        [&] { return Document_SetParaFormat(w, &centered); },
        [&] { return Document_SetHeading(w); },
        [&] { return Document_SetHeaderRow(w, 1); },
        [&] { return Document_SetHeaderCol(w, 1); },
        [&] { return Document_AddFields(w, &names.at("Name"), 1); },
        [&] { return Document_RemoveFields(w, &names.at("Name"), 1); },
        [&] { return Document_AddFields(w, nullptr, 0); },
        [&] { return Document_RemoveGroups(w, &names.at("Some"), 1); },
        [&] { return Document_InsertGenerate(w, 2); },
        [&] { return Document_InsertPicture(w, &names.at("Sun"), nullptr); },
        [&] { return SelectPicture(), Document_SetPicture(w, &picture); }};
    return edits[kind]();
  }
  static constexpr uint32_t kKinds = 40;

  // Tries each offset of each record and selects the single character there if its run has an
  // object. Later finds replace earlier ones, so the last one stays selected; if there is none,
  // the selection doesn't change.
  void SelectPicture() {
    for (uint32_t index = 0; const Record& record : ReadWindowRecords(window_)) {
      for (uint32_t offset = 0; offset < record.Length(); ++offset)
        if (record.Locate(offset).run->object)
          Document_SetSelection(window_, index, offset + 1, index, offset);
      ++index;
    }
  }
};

TEST_F(RandomEditsTest, StoredTextLooksTheSameAndUndoRestoresOriginal) {
  const Texts first = DescribeStoredRecords();
  const ZWND fresh = OpenDocument(kSize);
  for (uint32_t seed = 0; seed < 100 * GetRoundCount(); ++seed) {
    const bool isSorted = seed % 5 == 0;
    Sample().RunQuery(isSorted ? "[rank,10:[sum:first one b link end last]]" : "");
    ASSERT_DONE(Document_SetViewRecords(window_, isSorted ? DOCUMENT_VIEW_HITS_SORTED : DOCUMENT_VIEW_ALL));
    std::mt19937 random(seed);
    const auto below = [&](size_t end) { return static_cast<uint32_t>(random() % end); };
    std::string trace = "seed " + std::to_string(seed);
    // Sorted seeds and those with seed % 4 below 2 compare stored records, the others the window's
    // own. Seeds 1 and 3 thus check Document_UndoCommand against stored and shown text
    // respectively.
    const auto state = [&] {
      return isSorted || seed % 4 < 2 ? DescribeStoredRecords() : DescribeTexts(ReadWindowRecords(window_));
    };
    std::vector<Texts> states;  // before each edit
    for (int step = 0; step < 12; ++step) {
      states.push_back(state());
      const uint32_t record = below(Document_GetRecordCount(window_)), offset = below(20), reach = below(6);
      // Half of the steps go on wherever the last edit left the caret. In the others, reach 0 may
      // extend the selection up to two records further, 1 and 2 keep it within a record, and 3 to
      // 5 only set a caret. Ends may lie beyond the last record or character.
      if (below(2) == 0)
        Document_SetSelection(window_, record + (reach == 0 ? below(3) : 0),
                              offset + (reach < 3 ? below(6) : 0), record, offset);
      const uint32_t kind = below(kKinds);
      trace += ", " + std::to_string(kind) + " at " + DescribeCaret();
      Edit(kind);
      if (isSorted || below(3) != 0) continue;
      ASSERT_EQ(DescribeTexts(ReadWindowRecords(window_)), GetStoredTexts()) << trace;
      // The other window shows the page from its start and has the same size, so painted lines are
      // comparable only after scrolling back.
      Document_StartOfView(window_, 0);
      ASSERT_DONE(Document_SetBinderPage(fresh, Sample().otherPage));
      ASSERT_EQ(GetPaintedLines(window_), GetPaintedLines(fresh)) << trace;
    }
    const auto undo = isSorted || seed % 2 != 0 ? Document_UndoCommand : Document_Undo;
    while (Document_CanUndo(window_)) {
      ASSERT_DONE(undo(window_)) << trace;
      if (undo == Document_UndoCommand) {
        // Each undo must arrive at a state noted before some edit, and only go backward. With
        // states A, B, B, C and the text now B, only C is dropped; if the next undo gives A, both
        // B are dropped. Edits that changed nothing therefore need no undo step of their own.
        const Texts now = state();
        while (!states.empty() && states.back() != now) states.pop_back();
        ASSERT_FALSE(states.empty()) << trace << " left half undone";
      }
      if (below(3) == 0) FlushAndReadRecords();
    }
    // If the page had to be sorted again, earlier edits can't be undone, so discard them. Also replace text
    // that was cut, because pasting it couldn't be undone without the cut.
    if (isSorted) {
      ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_ALL));
      Reopen();
      SelectAll();
      ASSERT_DONE(Document_Copy(window_));
    }
    // The next seed starts from this text, so a difference must stop the test here.
    ASSERT_EQ(DescribeStoredRecords(), first) << trace;
  }
}

// Each window can undo its own changes, but no record that the other window has written since.
TEST_F(RandomEditsTest, UndoKeepsTextOfOtherWindow) {
  // Keyed by id, so that records can be compared one by one even if edits added or removed some.
  const auto read = [this] {
    std::map<tagTAVID, std::string> records;
    for (const Record& record : FlushAndReadRecords()) records[record.id] = DescribeRecord(record);
    return records;
  };
  ZWND other = OpenDocument(kSize);
  Document_SetUndoLevels(other, 1000);
  uint32_t undone = 0;
  for (uint32_t seed = 0; seed < 50 * GetRoundCount(); ++seed) {
    ASSERT_DONE(Document_SetBinderPage(other, Sample().otherPage));
    std::mt19937 random(seed);
    const auto below = [&](size_t end) { return static_cast<uint32_t>(random() % end); };
    std::string trace = "seed " + std::to_string(seed);
    const auto edit = [&](int count) {
      while (count-- > 0) {
        const uint32_t record = below(Document_GetRecordCount(window_)), offset = below(20);
        if (below(2) == 0) Document_SetSelection(window_, record, offset + below(6), record, offset);
        const uint32_t kind = below(kKinds);
        trace += ", " + std::to_string(kind) + " at " + DescribeCaret();
        Edit(kind);
      }
      return read();
    };
    const auto before = edit(4);
    // Edit and DescribeCaret use window_, so the swap makes the next two edits happen in the other
    // window. Swapping back lets the first window undo its own four.
    std::swap(window_, other);
    trace += ", other window";
    const auto after = edit(2);
    std::swap(window_, other);
    for (; Document_CanUndo(window_); ++undone) ASSERT_DONE(Document_UndoCommand(window_)) << trace;
    const auto now = read();
    // Records that are new or changed since the first window's edits belong to the other window
    // and must survive. If before is {1: a, 2: b} and after is {1: a, 2: c, 3: d}, undo may change
    // 1, but 2 must stay c and 3 must stay d.
    for (const auto& [id, text] : after) {
      const auto old = before.find(id);
      if (old != before.end() && old->second == text) continue;
      ASSERT_TRUE(now.contains(id)) << trace << "\n" << text;
      ASSERT_EQ(now.at(id), text) << trace;
    }
    for (const auto& [id, text] : before) {
      // A record that the other window deleted must not come back through undo.
      ASSERT_FALSE(!after.contains(id) && now.contains(id)) << trace << "\n" << text;
    }
    ASSERT_DONE(Document_SetBinderPage(other, nullptr));
    Reopen();
  }
  // Without this, the test would also pass if nothing could ever be undone.
  EXPECT_GT(undone, 0u);
}

}  // namespace
}  // namespace document
