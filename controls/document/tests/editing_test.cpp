/*
 * Edits sample records through keys, the mouse and API commands, and checks what reaches the
 * stored page. Most tests show records, describe them as stored, edit, read the page back, then
 * undo everything and expect the first description again. Offsets count each character, paragraph
 * end and cell end as one position, so in "one{p}two" the second paragraph starts at 4. In the
 * expected texts, "|" is a paragraph end and "[a;b]" a table with two cells. A window holds edits
 * until they are flushed, so a test must flush before it reads the page by another route.
 */
#include "controls/document/tests/editing_test.h"

#include <fstream>

#include "common/test_message_matching.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/errors/strings.enu.h"

namespace document {
namespace {

using common::HasMessage;

TEST_F(EditingTest, KeysTypeSplitAndJoinAndUndoRestoresIds) {
  ShowRecords({"one", "two"});
  const Texts first = DescribeStoredRecords();
  SetCaret(0, 3);
  TypeCharacters("s\u00A0\u00E4");
  PressAndReleaseKey(VK_BACK);
  PressAndReleaseKey(VK_RETURN);
  TypeCharacters("x");
  // Ctrl+Shift+Enter starts a new record, while the plain Enter above starts only a new paragraph
  // in the same record.
  PressAndReleaseKey(VK_RETURN, kCtrlModifier | kShiftModifier);
  TypeCharacters("y");
  EXPECT_THAT(GetStoredTexts(), ElementsAre("ones~|x|", "y|", "two|"));
  // The caret is behind "y", at the end of its record, so Delete joins the next record to this
  // one.
  PressAndReleaseKey(VK_DELETE);
  // This reads the page directly instead of asking the window, so the joined records must already
  // be stored when the key has been handled.
  EXPECT_THAT(DescribeTexts(ReadPageRecords(Sample().otherPage)), ElementsAre("ones~|x|", "ytwo|"));
  UndoAll();
  // Comparing only the texts would not be enough here, because a record that undo creates again
  // must also get its old ID back.
  EXPECT_EQ(DescribeStoredRecords(), first);
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_ERROR), IsEmpty());
}

TEST_F(EditingTest, DestroyedWindowWritesTextAndHeadingEndsWithParagraph) {
  Sample().AddLevel("Chapter", "");
  ShowRecords({"{level Chapter}"});
  TypeCharacters("Title");
  ASSERT_DONE(Document_Flush(window_));
  PressAndReleaseKey(VK_RETURN);
  TypeCharacters("more");
  // "more" was typed after the flush, so it reaches the page only if destroying the window writes
  // pending text. The destructor of DocumentTest finds windows by class and doesn't use window_,
  // which is stale from here on.
  Wnd_Destroy(window_);
  const Record record = ReadPageRecords(Sample().page)[0];
  EXPECT_EQ(DescribeText(record), "Title|more|");
  // "Title" fills offsets 0 to 4 and its paragraph end is 5, so 4 is the last letter of the
  // heading and 6 is the "m" of "more".
  EXPECT_TRUE(record.Locate(4).run->isHeading);
  EXPECT_FALSE(record.Locate(6).run->isHeading);
}

TEST_F(EditingTest, ReplacesTypedLettersThatTheFontDoesNotContain) {
  ShowRecords({""});
  // The count keeps growing, so only the difference from this starting value belongs to the typed
  // text.
  const int32_t beeps = CountBeeps();
  TypeCharacters("Łódź ẞ Ж…");
  // Letters are replaced by similar ones where possible, and one letter can become two, as in
  // "SS". The Cyrillic letter has no replacement, so it is left out with the one beep counted
  // below. The literal is split because "d" is a hexadecimal digit and would otherwise become part
  // of the escape "\xF3".
  EXPECT_THAT(GetStoredTexts(), ElementsAre("L\xF3"
                                            "dz SS \x85|"));
  EXPECT_EQ(CountBeeps() - beeps, 1);
}

// A reader has changed a heading, and it is also different in the next edition of the book. Reconciling the
// two editions creates a record with the reader's text, the hidden old text, and the new text.
TEST_F(EditingTest, KeepsOwnHeadingAfterDeletingNewerVersion) {
  Sample().AddLevel("Chapter", "");
  ShowRecords({"{level Chapter}mine{p}{char hidden=1}old{p}{char}{heading}new{/heading}"});
  // The record reads "mine|old|new|", so 9 to 12 is "new". The caret is then in an empty last
  // paragraph, right behind the hidden one.
  Select(9, 12);
  PressAndReleaseKey(VK_DELETE);
  // Backspace skips the hidden text and its hidden paragraph end at 8, and deletes the visible
  // paragraph end at 4. This puts "old" directly behind "mine", where it must not become part of
  // the heading.
  PressAndReleaseKey(VK_BACK);
  Record record = FlushAndReadRecords()[0];
  EXPECT_EQ(DescribeText(record), "mineold||");
  EXPECT_TRUE(record.Locate(3).run->isHeading);
  EXPECT_FALSE(record.Locate(4).run->isHeading);

  ShowRecords({"{level Chapter}one{char hidden=1}two{char}three"});
  Select(0, 0);
  TypeCharacters("a");
  record = FlushAndReadRecords()[0];
  // After "a" is typed, "two" is at 4 to 6 and "three" at 7 to 11, so offset 8 lies behind the
  // hidden words.
  EXPECT_TRUE(record.Locate(8).run->isHeading) << "hidden words in its middle do not cut it off";
}

TEST_F(EditingTest, TableInHeadingDoesNotEndHeading) {
  Sample().AddLevel("Chapter", "");
  ShowRecords({"{level Chapter}{heading}Title{/heading}"});
  SetCaret(0, 2);
  ASSERT_DONE(Document_InsertTable(window_, 1, 1));
  // The table splits the title: "Ti" and its paragraph end take 0 to 2, the empty cell takes 3,
  // and "tle" takes 4 to 6. Offset 6 is thus in the part below the table.
  EXPECT_TRUE(FlushAndReadRecords()[0].Locate(6).run->isHeading);
}

TEST_F(EditingTest, UndoRestoresHeadings) {
  Sample().AddLevel("Chapter", "");
  ShowRecords({"{level Chapter}{heading}One{/heading} a", "{level Chapter}2 {heading}Two{/heading} b"});
  const Texts first = DescribeStoredRecords();
  SetCaret(1, 0);
  // Joins the second record to the first, which brings two headings together in one record. Undo
  // must later separate them again.
  PressAndReleaseKey(VK_BACK);
  Select(0, 3);
  PressAndReleaseKey(VK_DELETE);
  FlushAndReadRecords();
  UndoAll();
  EXPECT_EQ(DescribeStoredRecords(), first);

  SetCaret(0, 0);
  TypeCharacters("x");
  // With the "x" in front, the text is "xOne a", so this selects the "a".
  Select(5, 6);
  ASSERT_DONE(Document_SetHeading(window_));
  // Moving the heading must also remove it from "One". Otherwise, a format change would appear
  // between "One" and the space.
  EXPECT_THAT(DescribeStoredRecords()[0], testing::EndsWith("One <{heading}>a<>|\n"));
  UndoAll();
  EXPECT_EQ(DescribeStoredRecords(), first);
}

TEST_F(EditingTest, PageBreakAboveHeadingAddsNoHeading) {
  Sample().AddLevel("Chapter", "");
  ShowRecords({"one", "{level Chapter}{heading}Title{/heading}"});
  const Texts first = DescribeStoredRecords();
  SetCaret(1, 0);
  ASSERT_DONE(Document_InsertBreak(window_, DOCUMENT_BREAK_PAGE));
  const Fragment records = FlushAndReadRecords();
  // The break gets an empty record of its own above the title. That record must not take over the
  // level, while the title must keep it.
  ASSERT_THAT(DescribeTexts(records), ElementsAre("one|", "|", "Title|"));
  EXPECT_TRUE(records[1].hasPageBreak);
  EXPECT_TRUE(IsNone(records[1].level));
  EXPECT_FALSE(IsNone(records[2].level));
  UndoAll();
  EXPECT_EQ(DescribeStoredRecords(), first);
}

TEST_F(EditingTest, RecordSplitOffAboveHeadingGetsItsOwnHeading) {
  Sample().AddLevel("Chapter", "");
  ShowRecords({"{level Chapter}{heading}Title{/heading}"});
  // The caret is still at the start, so this puts an empty record above the title. Unlike the
  // record made for a page break, it can get a heading: the first paragraph typed into it becomes
  // one, and Enter ends it.
  PressAndReleaseKey(VK_RETURN, kCtrlModifier | kShiftModifier);
  SetCaret(0, 0);
  TypeCharacters("New");
  PressAndReleaseKey(VK_RETURN);
  TypeCharacters("more");
  EXPECT_THAT(DescribeStoredRecords()[0], testing::EndsWith("<{heading}>New<>|\nmore|\n"));
}

// The note of the upper paragraph comes first in the combined note, and a note that both
// paragraphs share is kept only once. The cases with an empty first paragraph check that its note
// survives even though no text of it remains, also when the next paragraph is in a table cell.
TEST_F(EditingTest, JoinedParagraphsKeepBothNotes) {
  for (const auto& [records, notes] : {std::pair{"{note A}one{p}{note B}two", "A|B|"},
                                       {"{note A}one{p}two", "A|"},
                                       {"one{p}{note B}two", "B|"},
                                       {"{note A}one{p}{note A}two", "A|"},
                                       {"{note A}{p}{table}{note B}two{/table}", "A|B|"},
                                       {"{note A}{p}two", "A|"},
                                       {"{note A}{p}{note B}two", "A|B|"}}) {
    SCOPED_TRACE(records);
    ShowRecords({records});
    const Texts first = DescribeStoredRecords();
    // Finds the end of the first paragraph, where Delete joins it to the next one: 3 behind "one",
    // or 0 if the paragraph is empty.
    const uint32_t end = first[0].find("one") == std::string::npos ? 0 : 3;
    SetCaret(0, end);
    PressAndReleaseKey(VK_DELETE);
    // After the joining, the position that held the paragraph end belongs to the combined
    // paragraph, so its note can be read there.
    const LinkPtr note = FlushAndReadRecords()[0].Locate(end).paragraph->note;
    ASSERT_TRUE(note);
    EXPECT_EQ(DescribeText(ParseStoredText(note->content).value()), notes);
    UndoAll();
    EXPECT_EQ(DescribeStoredRecords(), first);
  }
}

TEST_F(EditingTest, JoinsParagraphsOnlyIfTheirNotesFitIntoOne) {
  // Each note is accepted on its own at both lengths. Two notes of 20000 letters need more than
  // 40000 bytes together, which is too much for one note.
  for (const uint32_t length : {3u, 20000u}) {
    ShowRecords({"one{p}two"});
    for (const uint32_t start : {0, 4}) {
      const std::string data = std::string(4, '\1') + std::string(length, start == 0 ? 'a' : 'b');
      const tagTAVLINKA note{sizeof note, "Popup", static_cast<uint32_t>(data.size()), data.data()};
      SetCaret(0, start);
      ASSERT_DONE(Document_SetNote(window_, &note));
    }
    // Taken after the notes are set, so that the comparison below shows that a refused deletion
    // leaves both of them in place.
    const Texts first = DescribeStoredRecords();
    if (length == 3) {
      ASSERT_DONE(Document_Delete(window_, 1, false));
      // The loop left the caret at 4, so one character backward is the paragraph end at 3. The
      // four leading bytes appear once in the result, and only the texts behind them are joined
      // with " / ".
      EXPECT_EQ(FlushAndReadRecords()[0].Locate(0).paragraph->note->data, "\1\1\1\1aaa / bbb");
    } else {
      EXPECT_NE(Document_Delete(window_, 1, false), 0);
      EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kNotesTooLong, "zrcenu4"));
      EXPECT_EQ(DescribeStoredRecords(), first);
    }
  }
}

// The user can't select the end mark of a record, but the link must be replaced there, too.
TEST_F(EditingTest, ReplacesLinkIncludingEndOfRecord) {
  ShowRecords({"a {link Jump old}b", "c"});
  const Texts before = DescribeStoredRecords();
  const tagTAVLINKA link{sizeof link, "Jump", 3, "new"};
  // Selects only the "b". The link in the sample is not closed, so it also covers the end mark at
  // 3, and "old" would still be found there if only the selection were changed.
  Select(2, 3);
  ASSERT_DONE(Document_SetLink(window_, &link, nullptr));
  EXPECT_THAT(DescribeStoredRecords()[0], testing::AllOf(HasSubstr("new"), Not(HasSubstr("old"))));
  ASSERT_DONE(Document_Undo(window_));
  EXPECT_EQ(DescribeStoredRecords(), before);
}

TEST_F(EditingTest, ParagraphStyleReplacesFormatsThatAreTheSame) {
  Sample().AddParaStyle("Quote", "", "align=1 left=720");
  ShowRecords({"{para align=1 left=300}one"});
  const Texts first = DescribeStoredRecords();
  ASSERT_DONE(Document_SetParaStyle(window_, &Sample().names.at("Quote")));
  // The alignment of 1 is the same as in the style, so it is no longer stored locally. The indent
  // of 300 differs from the 720 of the style and must remain, or the paragraph would move.
  EXPECT_EQ(FlushAndReadRecords()[0].Locate(0).paragraph->attributes->local.mask, TAVPARA_LEFTINDENT);
  UndoAll();
  EXPECT_EQ(DescribeStoredRecords(), first);
}

// The Bold command needs the reported format to know whether to turn bold on or off.
TEST_F(EditingTest, ReportsFormatOfLongSelectionFromFirstRecords) {
  ShowRecords(MakeNumberedRecords(1200));
  SelectAll();
  tagTAVCHARA format{.size = sizeof format, .mask = TAVCHAR_BOLD, .bold = 1};
  ASSERT_DONE(Document_SetCharFormat(window_, &format));
  Document_GetCharFormat(window_, &format);
  // The struct still has bold = 1 from the command above, so that value alone proves little. The
  // mask held only the bold flag before, and a full mask shows that the call filled it in and
  // found no mixed formats.
  EXPECT_EQ(std::pair(format.mask, int{format.bold}), std::pair(kAllMembers, 1));
}

TEST_F(EditingTest, FailedCommandsChangeNothing) {
  ShowRecords({"{table}a{c}b{/table}c"});
  const Texts first = DescribeStoredRecords();
  const std::string huge(40000, 'x');
  const tagTAVLINKA link{sizeof link, "Jump", 40000, huge.data()};
  // Selects the "a" in the first cell. The commands below must fail without changing this
  // selection.
  Select(0, 1);
  EXPECT_NE(Document_SetLink(window_, &link, nullptr), 0);
  EXPECT_NE(Document_InsertBreak(window_, DOCUMENT_BREAK_RECORD), 0);
  EXPECT_NE(Document_InsertTable(window_, 33, 1), 0);
  EXPECT_NE(Document_MergeCells(window_), 0);
  EXPECT_NE(Document_SetHeading(window_), 0);
  // Removing a highlighter and cutting are valid for this selection otherwise, so from here on it
  // is the read-only state that makes them fail.
  Document_SetReadOnly(window_, 1);
  EXPECT_NE(Document_Cut(window_), 0);
  EXPECT_NE(Document_SetHighlighter(window_, nullptr), 0);
  EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kTextIsReadOnly, "zrcenu4"));
  EXPECT_EQ(DescribeCaret(), "0:0-0:1");
  // A failed command must not leave an empty step behind, or the next Undo would seem to do
  // nothing.
  EXPECT_FALSE(Document_CanUndo(window_));
  EXPECT_EQ(DescribeStoredRecords(), first);
}

TEST_F(EditingTest, ColumnsKeepTheirWidths) {
  ShowRecords({"{table cols=1440,2880,-9000}a{c}b{c}c{/table}"});
  ASSERT_DONE(Document_DeleteCols(window_));
  ASSERT_DONE(Document_CellRight(window_, 0));
  // Deleting the first column leaves 2880 and -9000, and the caret moves on to the second of
  // these. The two new columns share its width: -9000 / 3 = -3000 for each of the three, while
  // 2880 stays as it is.
  ASSERT_DONE(Document_InsertCols(window_, 2));
  tagTAVTABLE format;
  ASSERT_EQ(Document_GetTableFormat(window_, &format), 1);
  EXPECT_THAT(std::vector(format.columnWidths, format.columnWidths + format.columnCount),
              ElementsAre(2880, -3000, -3000, -3000));
}

TEST_F(EditingTest, TableCommandsChangeGrid) {
  const auto insertRows = [](ZWND w) { return Document_InsertRows(w, 0); };
  // A count of 0 inserts as many rows or columns as are selected. In the case with 8 to 10, E and
  // F are selected, so two columns are added and A grows from two columns to four.
  const auto insertColumns = [](ZWND w) { return Document_InsertCols(w, 0); };
  const struct {
    // The lambdas above capture nothing, so they convert to this pointer type and can be listed
    // together with the API functions.
    int32_t (*change)(ZWND);
    uint32_t anchor, caret;  // the cells start at 0, 2, 4 and so on
    // In the grid, each cell has a letter in reading order, repeated for every place that it
    // covers, with "/" between rows. The initial table is "aab/aac/def". Deleting its middle row
    // gives "aab/cde", because the first cell shrinks to one row.
    const char *grid, *text;
  } cases[] = {{insertRows, 4, 4, "aab/aac/aad/efg", "[A;B;;C;D;E;F]|"},
               {insertRows, 0, 0, "abc/dde/ddf/ghi", "[;;;A;B;C;D;E;F]|"},
               {insertColumns, 8, 10, "aaaab/aaaac/defgh", "[A;B;C;D;;;E;F]|"},
               {Document_DeleteRows, 4, 4, "aab/cde", "[A;B;D;E;F]|"},
               {Document_DeleteRows, 2, 2, "aab/cde", "[;C;D;E;F]|"},
               {Document_DeleteCols, 6, 6, "ab/ac/de", "[A;B;C;E;F]|"},
               {Document_DeleteCols, 2, 2, "aa/aa/bc", "[A;D;E]|"},
               {Document_MergeCells, 0, 4, "aaa/aaa/bcd", "[A;D;E;F]|"},
               {Document_MergeCells, 0, 10, "aaa", "[A]|"},  // a stored table ends with the row in which its
                                                             // last cell begins
               {Document_SplitCells, 0, 0, "abc/def/ghi", "[A;;B;;;C;D;E;F]|"}};
  ShowRecords({"{table}{cell rows=2 cols=2}A{c}B{r}C{r}D{c}E{c}F{/table}"});
  const Texts first = DescribeStoredRecords();
  for (const auto& [change, anchor, caret, grid, text] : cases) {
    Select(anchor, caret);
    ASSERT_DONE(change(window_)) << grid;
    EXPECT_EQ(DescribeGrid(*FlushAndReadRecords()[0].blocks[0].table), grid);
    EXPECT_EQ(GetStoredTexts()[0], text);
    UndoAll();
    // The offsets of each case refer to the initial table, so the test can't go on if undo has not
    // restored it.
    ASSERT_EQ(DescribeStoredRecords(), first) << grid;
  }
}

// Each situation is tested from both sides, with Backspace at the start of the table and Delete at
// the end of what is above. Text above a table stays where it is, and only an empty paragraph or
// record in between is removed. In "One{p}{p}" with a table, that is the paragraph end at 4,
// reached from 5 or from 4.
TEST_F(EditingTest, TextAboveTableIsNotMovedIntoTable) {
  const std::string table = "{table}a{c}b{/table}";
  const struct {
    Texts before;
    uint32_t key;
    Position caret;
    Texts after;
  } cases[] = {{{"One", table}, VK_BACK, {1, 0}, {"One|", "[a;b]|"}},
               {{"One", table}, VK_DELETE, {0, 3}, {"One|", "[a;b]|"}},
               {{"One{p}" + table}, VK_BACK, {0, 4}, {"One|[a;b]|"}},
               {{"One{p}" + table}, VK_DELETE, {0, 3}, {"One|[a;b]|"}},
               {{"One", "", table}, VK_BACK, {2, 0}, {"One|", "[a;b]|"}},
               {{"One", "", table}, VK_DELETE, {1, 0}, {"One|", "[a;b]|"}},
               {{"One{p}{p}" + table}, VK_BACK, {0, 5}, {"One|[a;b]|"}},
               {{"One{p}{p}" + table}, VK_DELETE, {0, 4}, {"One|[a;b]|"}}};
  for (const auto& [before, key, caret, after] : cases) {
    StartOver();
    ShowRecords(before);
    const Texts first = DescribeStoredRecords();
    SetCaret(caret.record, caret.offset);
    PressAndReleaseKey(key);
    EXPECT_EQ(GetStoredTexts(), after) << before[0] << ", " << key;
    UndoAll();
    EXPECT_EQ(DescribeStoredRecords(), first);
  }
}

// In the first cases, "Ab" and its paragraph end take 0 to 2, and the first table starts at 3. A
// selection that reaches from the text to this table includes all of it, so only the second table
// is left after typing. The new text needs a paragraph end of its own, or it would run into that
// table.
TEST_F(EditingTest, NewTextAboveTableStaysAboveIt) {
  const std::string line = "Ab{p}", table = "{table}c{c}d{/table}";
  const auto enter = [&] { PressAndReleaseKey(VK_RETURN); };
  const auto type = [&] { TypeCharacters("x"); };
  const auto cutAndPaste = [&] {
    ASSERT_DONE(Document_Cut(window_));
    ASSERT_DONE(Document_Paste(window_, 0, 1));
  };
  const struct {
    Texts before;
    Position from, to;
    std::function<void()> edit;
    Texts after;
  } cases[] = {{{line + table + table}, {0, 1}, {0, 3}, enter, {"A||[c;d]|"}},
               {{line + table + table}, {0, 1}, {0, 3}, type, {"Ax|[c;d]|"}},
               {{line + table + table}, {0, 1}, {0, 3}, cutAndPaste, {"Ab|[c;d][c;d]|"}},
               {{line + table + table}, {0, 0}, {0, 3}, cutAndPaste, {"Ab|[c;d][c;d]|"}},
               {{line + table + table}, {0, 3}, {0, 5}, type, {"Ab|x|[c;d]|"}},
               {{"Ab", table + table}, {0, 1}, {1, 0}, type, {"Ax|[c;d]|"}}};
  for (const auto& [before, from, to, edit, after] : cases) {
    SCOPED_TRACE(after[0]);
    StartOver();
    ShowRecords(before);
    const Texts first = DescribeStoredRecords();
    // The caret position comes first and the anchor second, so the selection extends from "from"
    // to "to".
    Document_SetSelection(window_, to.record, to.offset, from.record, from.offset);
    edit();
    EXPECT_EQ(GetStoredTexts(), after);
    UndoAll();
    EXPECT_EQ(DescribeStoredRecords(), first);
  }

  // Paragraphs are pasted into the cell to which the caret has moved.
  StartOver();
  ShowRecords({"Ab{p}e{p}{p}" + table});
  Select(0, 5);
  ASSERT_DONE(Document_Copy(window_));
  SetCaret(0, 5);
  // Deletes the empty paragraph at 5, so the same offset is now the start of the first cell. The
  // copied "Ab|e|" is therefore inserted in front of the "c".
  PressAndReleaseKey(VK_DELETE);
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("Ab|e|[Ab|e|c;d]|"));
}

TEST_F(EditingTest, EnterInFirstCellAddsLineAboveTable) {
  const Texts table{"{table}a{c}b{/table}"};
  ShowRecords(table);
  const Texts first = DescribeStoredRecords();
  PressAndReleaseKey(VK_RETURN);
  EXPECT_EQ(DescribeCaret(), "0:0");
  TypeCharacters("x");
  EXPECT_THAT(GetStoredTexts(), ElementsAre("x|", "[a;b]|"));
  // The table must keep its record, and the new line gets another one. If the line took over the
  // old record instead, this comparison would fail.
  EXPECT_EQ(DescribeStoredRecords()[1], first[0]);
  SetCaret(1, 0);
  PressAndReleaseKey(VK_RETURN);
  // There is already a record above the table now, so Enter does its usual work and splits the
  // paragraph in the cell.
  EXPECT_THAT(GetStoredTexts(), ElementsAre("x|", "[|a;b]|"));
  UndoAll();
  EXPECT_EQ(DescribeStoredRecords(), first);

  ShowText(table[0]);
  PressAndReleaseKey(VK_RETURN);
  TypeCharacters("x");
  // A text without a page can't get another record, so the new line becomes a paragraph in front
  // of the table.
  EXPECT_THAT(DescribeTexts(ReadWindowRecords(window_)), ElementsAre("x|[a;b]|"));
}

// A selection grows to the words that it touches, but one that ends where a word begins does not
// take in that word: 4 to 8 covers just "the ". Points within a number and apostrophes within a
// name belong to the word, while a final period does not. A popup link separates words, but a jump
// link doesn't. Across cells, whole cells are highlighted.
TEST_F(EditingTest, HighlightsWholeWords) {
  Sample().AddHighlighter("Yellow", "");
  const tagTAVID yellow = Sample().names.at("Yellow");
  const std::string on = "{highlighter Yellow}", off = "{/highlighter Yellow}";
  const struct {
    std::string before;
    uint32_t from, to;
    std::string after;
  } cases[] = {
      {"see the word here", 5, 10, "see " + on + "the word" + off + " here"},
      {"see the word here", 4, 8, "see " + on + "the " + off + "word here"},
      {"cost 12.50.", 6, 8, "cost " + on + "12.50" + off + "."},
      {"an O\x92Neill's.", 5, 6, "an " + on + "O\x92Neill's" + off + "."},
      {"a word{popup n}1{/link} b", 3, 5, "a " + on + "word" + off + "{popup n}1{/link} b"},
      {"a word{popup n}12{/link} b", 6, 7, "a word{popup n}" + on + "12" + off + "{/link} b"},
      {"{link Jump j}un{/link}do", 0, 2, on + "{link Jump j}un{/link}do" + off},
      {"{table}one{c}two{r}a{c}b{/table}", 1, 5, "{table}" + on + "one{c}two{r}" + off + "a{c}b{/table}"}};
  for (const auto& [before, from, to, after] : cases) {
    ShowRecords({before});
    const Texts first = DescribeStoredRecords();
    Select(from, to);
    ASSERT_DONE(Document_SetHighlighter(window_, &yellow));
    EXPECT_EQ(DescribeRecord(FlushAndReadRecords()[0]), DescribeRecord(ParseRecord(after, Sample().names)));
    // The selection is still the original one, so removing must extend it to the same words as
    // before. Otherwise, the highlighter would remain at their edges.
    ASSERT_DONE(Document_SetHighlighter(window_, nullptr));
    EXPECT_EQ(DescribeStoredRecords(), first) << before;
    UndoAll();
    EXPECT_EQ(DescribeStoredRecords(), first) << before;
  }
}

TEST_F(EditingTest, LimitsRowsOfMergedCells) {
  ShowRecords({""});
  ASSERT_DONE(Document_InsertTable(window_, 2, 300));
  // The cells are empty and take one position each, so row r starts at 2 * r. This selection
  // reaches row 256 and covers 257 rows, one too many. The next one ends in row 255 and covers
  // exactly 256.
  Select(0, 2 * 256);
  EXPECT_NE(Document_MergeCells(window_), 0);
  Select(0, 2 * 255);
  ASSERT_DONE(Document_MergeCells(window_));
  // The merged cell is at 0 and the second column of the first row at 1, so 2 is in the second
  // row. A row inserted there would stretch the merged cell to 257 rows.
  SetCaret(0, 2);
  EXPECT_NE(Document_InsertRows(window_, 1), 0);
  EXPECT_EQ(FlushAndReadRecords()[0].blocks[0].table->Cells()[0].rows, 256u);
}

TEST_F(EditingTest, EditsAndReturnsTextWithoutPage) {
  Sample().AddField("Name", "");
  ShowRecords({"x", "y"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  ShowText("old");
  ASSERT_DONE(Document_InsertA(window_, "a\rb", 0));
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  Select(0, 1);
  ASSERT_DONE(Document_AddFields(window_, &Sample().names.at("Name"), 1));
  int fields = 0;
  ASSERT_DONE(Document_GetFields(
      window_, [](void* count, const tagTAVID*) { return ++*static_cast<int*>(count); }, &fields));
  EXPECT_EQ(fields, 1);
  ASSERT_DONE(Document_Flush(window_));
  // There is no page to write to, so the flush succeeds but the text still counts as changed until
  // the host fetches it below.
  EXPECT_TRUE(Document_IsRecordDirty(window_));

  struct Writer : tagTAVWRITE {
    std::string bytes;
  } writer{{[](tagTAVWRITE* self, const void* bytes, uint32_t count) {
    return static_cast<Writer*>(self)->bytes.append(static_cast<const char*>(bytes), count), 1;
  }}};
  ASSERT_DONE(Document_GetTxr(window_, &writer));
  // The "\r" becomes a paragraph end, and the two copied records become paragraphs. "old" follows
  // the "y" directly, because the end of the last record was not copied.
  EXPECT_EQ(DescribeText(*ParseStoredText(writer.bytes)), "a|bx|yold|");
  EXPECT_FALSE(Document_IsRecordDirty(window_));
  // The page shown earlier must not receive any of these edits.
  EXPECT_THAT(GetStoredTexts(), ElementsAre("x|", "y|"));
}

TEST_F(EditingTest, SavesChangedObjectAndKeepsItsSizeInText) {
  Sample().AddPicture("Sun", 1440, 1440);
  ShowRecords({"{picture Sun 720 720}"});
  const Texts first = DescribeStoredRecords();
  Select(0, 1);
  ASSERT_DONE(Document_ExecuteVerb(window_, 0));
  EXPECT_TRUE(Document_IsRecordDirty(window_));
  // This also flushes the window, which is why the record is no longer dirty afterward. The text
  // keeps the size of 720 by 720 although the object itself has changed.
  EXPECT_EQ(DescribeStoredRecords(), first);
  EXPECT_FALSE(Document_IsRecordDirty(window_));
  tagTAVOBJECT* object = nullptr;
  char bytes[16] = "";
  RequireSuccess(Tav_OpenObject(Sample().infobase, &Sample().names.at("Sun"), TAVOBJECT_READ, &object));
  // One byte less than the buffer is read, so the zero at its end remains and the result can be
  // compared as a string.
  Tav_ReadObject(object, bytes, sizeof bytes - 1, nullptr);
  Tav_CloseObject(object);
  EXPECT_STREQ(bytes, "2880 1440");
}

TEST_F(EditingTest, InsertsFileAsObject) {
  ShowRecords({"ab"});
  // The stream is a temporary object, so the file is closed and complete at the end of this
  // statement.
  std::ofstream("letter.txt") << "Dear reader";
  SetCaret(0, 1);
  tagOLEREQUEST request{sizeof request, OLEREQUEST_FROM_FILE, "missing.txt"};
  EXPECT_NE(Document_InsertObject(window_, &request, nullptr), 0);
  request.path = "letter.txt";
  ASSERT_DONE(Document_InsertObject(window_, &request, nullptr));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("a@b|"));
  EXPECT_FALSE(Document_UpdateLinks(window_));  // no program is ever started to update an object
  UndoAll();
  EXPECT_THAT(GetStoredTexts(), ElementsAre("ab|"));
  Save();
}

TEST_F(EditingTest, LimitsSizeOfInsertedPicture) {
  Sample().AddPicture("Wide", 14400, 7200);
  // A new picture can be at most 8640 wide, and in a table it must also fit into its cell: 2880 -
  // 240 = 2640. The column of 12000 would have room for more, but the general limit still applies.
  for (const auto& [text, width] : {std::pair("a", 8640),
                                    {"{table cols=2880,2880}a{c}b{/table}", 2640},
                                    {"{table cols=12000}a{/table}", 8640}}) {
    ShowRecords({text});
    SetCaret(0, 0);
    ASSERT_DONE(Document_InsertPicture(window_, &Sample().names.at("Wide"), nullptr));
    Select(0, 1);
    tagTAVXPICTURE picture{sizeof picture};
    EXPECT_EQ(Document_GetPicture(window_, &picture, nullptr, nullptr, nullptr), 1);
    EXPECT_EQ(picture.width, width) << text;
  }

  Sample().AddPicture("Small", 1440, 1080), Sample().AddPicture("Flat", 17280, 1440);
  Document_SetMaxNewPictureHeight(window_, 1080);
  // Only the side that limits the picture is stored, and 0 stands for the other. A height of 1080
  // makes "Wide" 2160 wide, which fits. "Flat" would still be 12960 wide, so its width is limited
  // to 8640 instead. "Small" is exactly as high as allowed and keeps its natural size.
  for (const auto& [name, width, height] :
       {std::tuple("Wide", 0, 1080), {"Small", 0, 0}, {"Flat", 8640, 0}}) {
    ShowRecords({""});
    ASSERT_DONE(Document_InsertPicture(window_, &Sample().names.at(name), nullptr));
    Select(0, 1);
    tagTAVXPICTURE picture{sizeof picture};
    EXPECT_EQ(Document_GetPicture(window_, &picture, nullptr, nullptr, nullptr), 1);
    EXPECT_EQ(std::pair(picture.width, picture.height), std::pair(width, height)) << name;
  }
}

TEST_F(EditingTest, HandlesResizePicture) {
  Sample().AddPicture("Sun", 1440, 1440);
  ShowRecords({"{picture Sun}"});
  Select(0, 1);
  // The picture takes 96 pixels from x = 24, or 15 units per pixel. Its edge moves to the mouse,
  // not by the distance dragged: (168 - 24) * 15 = 2160.
  Drag(window_, {118, 48}, {168, 48});
  EXPECT_EQ(FlushAndReadRecords()[0].Locate(0).run->object->picture.width, 2160);

  // The test drags the lower handle, which changes only the height. If both sides have their natural size,
  // both are stored as 0.
  const auto size = [this] {
    const tagTAVXPICTURE picture = FlushAndReadRecords()[0].Locate(0).run->object->picture;
    return std::pair(picture.width, picture.height);
  };
  ShowRecords({"{picture Sun}"});
  Select(0, 1);
  Drag(window_, {72, 96}, {72, 120});
  EXPECT_EQ(size(), std::pair(1440, 1800));
  // The picture is still selected, and its lower handle is now at y = 120.
  Drag(window_, {72, 120}, {72, 96});
  EXPECT_EQ(size(), std::pair(0, 0));
}

TEST_F(EditingTest, IncrementalLayoutMatchesFreshLayout) {
  std::string prose;
  for (int i = 0; i < 30; ++i)
    prose += i % 7 ? "some words " : "{char bold=1}a{t}{char hidden=1}b {char}c{n}";
  Wnd_Destroy(window_);
  window_ = OpenDocument({348, 900});
  // This second window loads the page again after every edit, so its layout always starts from
  // nothing and serves as the reference.
  const ZWND fresh = OpenDocument({348, 900});
  ShowRecords({"{para align=3 first=300}" + prose + "{p}{table}a b{c}c{p}d{r}e{c}f{/table}"});
  // The fixed seed and the plain remainders give the same edits in every run, so a failing step
  // can be repeated.
  std::mt19937 random(1);
  for (int step = 0; step < 80; ++step) {
    SetCaret(0, static_cast<uint32_t>(random() % 330));
    // The literal has 45 characters, so the inserted part is never empty. Its first word has 40
    // letters, more than the 30 that fit into a line, and must be broken.
    if (random() % 2)
      Document_InsertA(window_, &"averylongwordthatfillsmorethanawholeline x\t y"[random() % 45], 0);
    else
      Document_Delete(window_, static_cast<uint32_t>(random() % 20), 1);
    // The other window reads the stored page, so it would show the text before this edit without
    // the flush.
    ASSERT_DONE(Document_Flush(window_));
    ASSERT_DONE(Document_SetBinderPage(fresh, Sample().otherPage));
    ASSERT_EQ(GetPaintedTexts(window_), GetPaintedTexts(fresh)) << step;
  }
}

}  // namespace
}  // namespace document
