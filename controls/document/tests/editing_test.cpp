#include "controls/document/tests/editing_test.h"

namespace document {
namespace {

TEST_F(EditingTest, KeysTypeSplitAndJoinAndUndoBringsBackTheIds) {
  Show({"one", "two"});
  const Texts first = Described();
  PutCaret(0, 3);
  Type("s\u00A0\u00E4");
  Press(VK_BACK);
  Press(VK_RETURN);
  Type("x");
  Press(VK_RETURN, kWithCtrl | kWithShift);
  Type("y");
  EXPECT_THAT(Stored(), ElementsAre("ones~|x|", "y|", "two|"));
  Press(VK_DELETE);
  EXPECT_THAT(TextsOf(RecordsOf(Sample().other_page)), ElementsAre("ones~|x|", "ytwo|"));
  UndoAll();
  EXPECT_EQ(Described(), first);
  EXPECT_THAT(Heard(DOCUMENT_EVENT_ERROR), IsEmpty());
}

TEST_F(EditingTest, ARecordIsOneWindowsUntilTheSaveAndNobodyOverwritesTheOther) {
  Show({"one", "two"});
  const ZWND other = OpenDocument();
  ASSERT_DONE(Document_SetBinderPage(other, Sample().other_page));
  ASSERT_DONE(Document_InsertA(window_, "a", 0));
  EXPECT_NE(Document_InsertA(other, "b", 0), 0);
  Document_SetSelection(other, 1, 0, 1, 0);
  ASSERT_DONE(Document_InsertBreak(other, DOCUMENT_BREAK_RECORD));
  ASSERT_DONE(Document_InsertA(window_, "c", 0));

  // The save ends the lock while "c" is not written.
  Must(Tav_CommitA(Sample().infobase, nullptr, nullptr));
  EXPECT_FALSE(Document_CanUndo(window_));
  Document_SetSelection(other, 0, 0, 0, 0);
  ASSERT_DONE(Document_InsertA(other, "d", 0));
  ASSERT_DONE(Document_Flush(other));
  Settle();
  EXPECT_EQ(Heard(DOCUMENT_EVENT_ERROR).size(), 1u);
  EXPECT_THAT(Shown(), Contains("acone"));
  EXPECT_NE(Document_Flush(window_), 0);
  EXPECT_NE(Document_SetInfobase(window_, Sample().infobase), 0);
  EXPECT_THAT(Shown(), Contains("acone"));
  ASSERT_DONE(Document_SetBinderPage(window_, nullptr));
  EXPECT_THAT(TextsOf(RecordsOf(Sample().page)), ElementsAre("daone|", "|", "two|"));
}

TEST_F(EditingTest, AWindowThatGoesWritesItsTextAndAHeadingEndsWithItsParagraph) {
  Sample().AddLevel("Chapter", "");
  Show({"{level Chapter}"});
  Type("Title");
  ASSERT_DONE(Document_Flush(window_));
  Press(VK_RETURN);
  Type("more");
  Wnd_Destroy(window_);
  const Record record = RecordsOf(Sample().page)[0];
  EXPECT_EQ(TextOf(record), "Title|more|");
  EXPECT_TRUE(record.Locate(4).run->is_heading);
  EXPECT_FALSE(record.Locate(6).run->is_heading);
}

TEST_F(EditingTest, ATableInAHeadingDoesNotCutItOff) {
  Sample().AddLevel("Chapter", "");
  Show({"{level Chapter}{heading}Title{/heading}"});
  PutCaret(0, 2);
  ASSERT_DONE(Document_InsertTable(window_, 1, 1));
  EXPECT_TRUE(Flushed()[0].Locate(6).run->is_heading);
}

TEST_F(EditingTest, RefusalsChangeNothing) {
  Show({"{table}a{c}b{/table}c"});
  const Texts first = Described();
  const std::string huge(40000, 'x');
  const tagTAVLINKA link{sizeof link, "Jump", 40000, huge.data()};
  Select(0, 1);
  EXPECT_NE(Document_SetLink(window_, &link, nullptr), 0);
  EXPECT_NE(Document_InsertBreak(window_, DOCUMENT_BREAK_RECORD), 0);
  EXPECT_NE(Document_InsertTable(window_, 33, 1), 0);
  EXPECT_NE(Document_MergeCells(window_), 0);
  EXPECT_NE(Document_SetHeading(window_), 0);
  Document_SetReadOnly(window_, 1);
  EXPECT_NE(Document_Cut(window_), 0);
  EXPECT_NE(Document_SetHighlighter(window_, nullptr), 0);
  EXPECT_STREQ(ZrCtrl_GetErrorA(), "This text is read-only.");
  EXPECT_EQ(Caret(), "0:0-0:1");
  EXPECT_FALSE(Document_CanUndo(window_));
  EXPECT_EQ(Described(), first);
}

TEST_F(EditingTest, ColumnsTakeTheirWidthsAlong) {
  Show({"{table cols=1440,2880,-9000}a{c}b{c}c{/table}"});
  ASSERT_DONE(Document_DeleteCols(window_));
  ASSERT_DONE(Document_CellRight(window_, 0));
  ASSERT_DONE(Document_InsertCols(window_, 2));
  tagTAVTABLE format;
  ASSERT_EQ(Document_GetTableFormat(window_, &format), 1);
  EXPECT_THAT(std::vector(format.columnWidths, format.columnWidths + format.columnCount),
              ElementsAre(2880, -3000, -3000, -3000));
}

TEST_F(EditingTest, APictureIsResizedByItsHandles) {
  Sample().AddPicture("Sun", 1440, 1440);
  Show({"{picture Sun}"});
  Select(0, 1);
  Drag(window_, {118, 48}, {168, 48});
  EXPECT_EQ(Flushed()[0].Locate(0).run->object->picture.width, 2160);
}

TEST_F(EditingTest, LinesThatAreKeptEqualThoseOfAFreshLayout) {
  std::string prose;
  for (int i = 0; i < 30; ++i)
    prose += i % 7 ? "some words " : "{char bold=1}a{t}{char hidden=1}b {char}c{n}";
  Wnd_Destroy(window_);
  window_ = OpenDocument({348, 900});
  const ZWND fresh = OpenDocument({348, 900});
  Show({"{para align=3 first=300}" + prose + "{p}{table}a b{c}c{p}d{r}e{c}f{/table}"});
  std::mt19937 random(1);
  for (int step = 0; step < 80; ++step) {
    PutCaret(0, static_cast<uint32_t>(random() % 330));
    random() % 2
        ? Document_InsertA(window_, &"averylongwordthatfillsmorethanawholeline x\t y"[random() % 45], 0)
        : Document_Delete(window_, static_cast<uint32_t>(random() % 20), 1);
    ASSERT_DONE(Document_Flush(window_));
    ASSERT_DONE(Document_SetBinderPage(fresh, Sample().other_page));
    ASSERT_EQ(PaintedTexts(window_), PaintedTexts(fresh)) << step;
  }
}

// Whatever is done, the stored text is what the window shows, and undoing it all gives the first records.
TEST_F(EditingTest, RandomEditsAreStoredAndUndone) {
  Sample().AddLevel("Chapter", "bold=1");
  Sample().AddHighlighter("Yellow", "back=0x80FFFF");
  Sample().AddParaStyle("Quote", "italic=1");
  Sample().AddDestination("Here");
  Sample().AddGroup("Some");
  Show({"{level Chapter}{heading}Title{/heading}{p}{note N}first {char bold=1}{comment c}bold{char} text",
        "{group Some}before{p}{table}a{c}b{c}{cell rows=2}c{r}{cell cols=2}d{p}e{/table}after",
        "{table}x{c}y{/table}{dest Here}{link Jump j}link{/link} end{pagebreak}", "last"});
  // Stored text holds one stretch of heading, so a join of two headings loses the marks of the second.
  const auto described = [this] {
    Texts texts;
    for (const Record& record : Flushed()) {
      texts.push_back(
          std::to_string(record.id.serial) + Describe(record.Transformed([](const ParagraphPtr& old) {
            auto plain = std::make_shared<Paragraph>(
                Paragraph{.marks = old->marks, .attributes = old->attributes, .note = old->note});
            for (document::Run run : old->runs) {
              run.is_heading = false;
              plain->Append(std::string_view(old->text).substr(plain->Length(), run.end - plain->Length()),
                            run);
            }
            return plain;
          })));
    }
    return texts;
  };
  const Texts first = described();
  const Names& names = Sample().names;
  const tagTAVCHARA italic = CharFormatOf("italic=1");
  const ZWND w = window_;
  const std::vector<std::function<int32_t()>> edits = {
      [&] { return Document_InsertA(w, "word", 0); },
      [&] { return Document_InsertA(w, "p\x0Eq", 0); },
      [&] { return Document_InsertA(w, "r\x0Cs", 0); },
      [&] { return Document_Delete(w, 2, 0); },
      [&] { return Document_Delete(w, 3, 1); },
      [&] { return Document_Copy(w); },
      [&] { return Document_Paste(w, 0, 1); },
      [&] { return Document_InsertTable(w, 2, 2); },
      [&] { return Document_InsertRows(w, 0); },
      [&] { return Document_InsertCols(w, 1); },
      [&] { return Document_DeleteRows(w); },
      [&] { return Document_DeleteCols(w); },
      [&] { return Document_MergeCells(w); },
      [&] { return Document_SplitCells(w); },
      [&] { return Document_SetCharFormat(w, &italic); },
      [&] { return Document_SetHighlighter(w, &names.at("Yellow")); },
      [&] { return Document_SetParaStyle(w, &names.at("Quote")); },
      [&] { return Document_SetDestination(w, &names.at("Here")); },
      [&] { return Document_AddGroups(w, &names.at("Some"), 1); },
      [&] { return Document_SetLevel(w, nullptr); },
      [&] { return Document_SetNote(w, nullptr); }};
  for (uint32_t seed = 0; seed < 150; ++seed) {
    std::mt19937 random(seed);
    const auto below = [&](size_t end) { return static_cast<uint32_t>(random() % end); };
    std::string trace = "seed " + std::to_string(seed);
    for (int step = 0; step < 12; ++step) {
      const uint32_t record = below(Document_GetRecordCount(w)), offset = below(20), reach = below(6);
      Document_SetSelection(w, record + (reach == 0 ? below(3) : 0), offset + (reach < 3 ? below(6) : 0),
                            record, offset);
      const uint32_t edit = below(edits.size());
      trace += ", " + std::to_string(edit) + " at " + Caret();
      edits[edit]();
      if (below(4) == 0) Flushed();
    }
    SelectAll();
    FragmentBuilder shown(TokenOrder::kRange);
    Document_GetSelectionTxr(w, FragmentBuilder::Proc, &shown);
    ASSERT_EQ(TextsOf(*shown.Finish()), Stored()) << trace;
    UndoAll();
    ASSERT_EQ(described(), first) << trace;
  }
}

}  // namespace
}  // namespace document
