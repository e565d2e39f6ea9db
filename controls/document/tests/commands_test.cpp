// Tests every command that changes the text: which right it requires, whether the change is stored, and which
// name Undo shows for it.
#include "controls/document/tests/editing_test.h"
#include "platform/desk/clipboard.h"

namespace document {
namespace {

struct Command {
  const char* undoName;
  std::function<int32_t()> run;
  // If the window shows a page, this right is sufficient instead of the right to write.
  uint32_t withPage = 0;
  // This right is sufficient if the window shows text without a page. The value 0 equals none of
  // the rights tested below, so such a command needs the right to write.
  uint32_t withoutPage = TAV_RIGHT_NOTES;
};

class CommandsTest : public EditingTest {
 protected:
  // The tests below use fixed positions: a is at 0, b at 1, the picture at 2, c at 4, d at 6 and e
  // at 8, because the end of each cell takes a position, too. The whole text has length 9.
  static constexpr char kText[] =
      "{level Chapter}{group Some}{table}{cell cols=2}{field Name}ab{/field Name}{picture "
      "Sun}{r}{heading}c{/heading}{c}d{/table}e";

  CommandsTest() {
    Sample().AddLevel("Chapter", "");
    Sample().AddCharStyle("Loud", "bold=1");
    Sample().AddParaStyle("Quote", "italic=1");
    Sample().AddHighlighter("Yellow", "back=0x80FFFF");
    Sample().AddField("Name", "");
    Sample().AddField("Place", "");
    Sample().AddDestination("Here");
    Sample().AddBookmark("Mine");
    Sample().AddGroup("Some");
    Sample().AddGroup("More");
    Sample().AddPicture("Sun", 150, 150);
    ShowRecords({kText});
  }

  // Each command is called while "a" is selected.
  std::vector<Command> Commands() {
    // The commands keep pointers to these formats and run after this function has returned, so the
    // formats have to be static.
    static const tagTAVCHARA bold = ParseCharFormat("bold=1");
    static const tagTAVPARA centered = ParseParaFormat("align=2");
    static const tagTAVTABLE table{.size = sizeof table, .mask = TAVTABLE_GAP, .gap = 30};
    static const tagTAVCELL cell{.size = sizeof cell, .mask = TAVCELL_HEIGHT, .height = 400};
    static const tagTAVXPICTURE picture{.size = sizeof picture, .width = 300, .height = 300};
    static const tagTAVLINKA link{sizeof link, "Jump", 1, "j"};
    const ZWND w = window_;
    const auto id = [this](const char* name) { return &Sample().names.at(name); };
    // A command that needs another selection, such as the one for the picture, makes it first, and
    // the comma then passes on the result of the command itself. Rights after the function replace
    // the defaults of withPage and withoutPage.
    return {{"Typing", [=] { return Document_InsertA(w, "x", 0); }},
            {"Typing", [=] { return Document_InsertBreak(w, DOCUMENT_BREAK_LINE); }},
            {"Delete", [=] { return Document_Delete(w, 1, 1); }},
            {"Paste", [=] { return Document_Paste(w, 0, 1); }},
            {"Insert Picture", [=] { return Document_InsertPicture(w, id("Sun"), &picture); }},
            {"Insert Generated Text", [=] { return Document_InsertGenerate(w, 2); }, 0, 0},
            {"Picture Format", [=, this] { return Select(2, 3), Document_SetPicture(w, &picture); }},
            {"Character Style", [=] { return Document_SetCharStyle(w, id("Loud")); }},
            {"Character Format", [=] { return Document_SetCharFormat(w, &bold); }},
            {"Highlighter", [=] { return Document_SetHighlighter(w, id("Yellow")); }, TAV_RIGHT_HIGHLIGHTERS,
             TAV_RIGHT_HIGHLIGHTERS},
            {"Heading", [=] { return Document_SetHeading(w); }, 0, 0},
            {"Field", [=] { return Document_AddFields(w, id("Place"), 1); }},
            {"Field", [=] { return Document_RemoveFields(w, id("Name"), 1); }},
            {"Link", [=] { return Document_SetLink(w, &link, nullptr); }},
            {"Destination", [=] { return Document_SetDestination(w, id("Here")); }, 0, 0},
            {"Bookmark", [=] { return Document_SetBookmark(w, id("Mine")); }, TAV_RIGHT_BOOKMARKS,
             TAV_RIGHT_BOOKMARKS},
            {"Paragraph Style", [=] { return Document_SetParaStyle(w, id("Quote")); }},
            {"Paragraph Format", [=] { return Document_SetParaFormat(w, &centered); }},
            {"Note", [=] { return Document_SetNote(w, &link); }, TAV_RIGHT_NOTES},
            {"Level", [=] { return Document_SetLevel(w, nullptr); }, 0, 0},
            {"Group", [=] { return Document_AddGroups(w, id("More"), 1); }},
            {"Group", [=] { return Document_RemoveGroups(w, id("Some"), 1); }},
            {"Insert Table", [=, this] { return SetCaret(0, 8), Document_InsertTable(w, 1, 1); }},
            {"Insert Columns", [=] { return Document_InsertCols(w, 1); }},
            {"Insert Rows", [=] { return Document_InsertRows(w, 1); }},
            {"Delete Columns", [=] { return Document_DeleteCols(w); }},
            {"Delete Rows", [=] { return Document_DeleteRows(w); }},
            {"Merge Cells", [=, this] { return Select(4, 6), Document_MergeCells(w); }},
            {"Split Cells", [=] { return Document_SplitCells(w); }},
            {"Table Format", [=] { return Document_SetTableFormat(w, &table); }},
            {"Cell Format", [=] { return Document_SetCellFormat(w, &cell); }},
            {"Table Header", [=] { return Document_SetHeaderCol(w, 1); }},
            {"Table Header", [=] { return Document_SetHeaderRow(w, 1); }}};
  }

  // Writes the text through the infobase instead of the window, which may still be read-only or
  // short of rights from the round before. Taking the page away and setting it again makes the
  // window show the new text. No undo step may be left over, because the test of rights calls
  // Document_CanUndo after a refused command.
  void Restore() {
    ASSERT_DONE(Document_SetBinderPage(window_, nullptr));
    Save();
    tagTAVRECORD* record = nullptr;
    const tagTAVID id = Sample().GetRecordId(0);
    RequireSuccess(Tav_OpenPageRecord(Sample().page, &id, &record));
    Sample().Write(record, kText);
    RequireSuccess(Tav_CloseRecord(record, nullptr));
    ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
    Select(0, 1);
  }

  // Gives Paste the letter c to insert. The tests call this before they take rights away, because
  // copying needs a right of its own.
  void CopySomething() {
    Select(4, 5);
    ASSERT_DONE(Document_Copy(window_));
  }
};

TEST_F(CommandsTest, EachCommandIsStoredAndCanBeUndone) {
  CopySomething();
  for (int row = 0; const Command& command : Commands()) {
    SCOPED_TRACE(row++);
    Restore();
    const Texts first = DescribeStoredRecords();
    ASSERT_DONE(command.run());
    // A command that did nothing would also pass the comparison after UndoAll, so a change is
    // required first.
    EXPECT_NE(DescribeStoredRecords(), first);
    char name[DOCUMENT_UNDO_NAME_SIZE] = "";
    ASSERT_DONE(Document_GetUndoTypeA(window_, name));
    EXPECT_STREQ(name, command.undoName);
    UndoAll();
    EXPECT_EQ(DescribeStoredRecords(), first);
  }
}

TEST_F(CommandsTest, EachCommandNeedsRightAndEditableWindow) {
  constexpr uint32_t kReadOnly = 0xFFFFFFFF;  // all rights, but in a read-only window
  constexpr uint32_t kRights[] = {TAV_RIGHT_COPY,      TAV_RIGHT_WRITE, TAV_RIGHT_HIGHLIGHTERS,
                                  TAV_RIGHT_BOOKMARKS, TAV_RIGHT_NOTES, kReadOnly};
  CopySomething();
  for (int row = 0; const Command& command : Commands()) {
    for (const uint32_t right : kRights) {
      for (const bool hasPage : {true, false}) {
        SCOPED_TRACE(testing::Message() << "row " << row << ", right " << right << ", page " << hasPage);
        if (hasPage)
          Restore();
        else
          ShowText(kText);
        Select(0, 1);
        simulated.rights = right;
        Document_SetReadOnly(window_, right == kReadOnly);
        // Only an error whose text names the reason counts as a refusal. A command that fails with
        // another message is treated as permitted.
        const bool isRefused =
            command.run() != 0 &&
            testing::Value(ZrCtrl_GetErrorA(), HasSubstr(right == kReadOnly ? "read-only" : "right"));
        // With TAV_RIGHT_NOTES, typing is refused if there is a page and permitted if there is
        // none, while a note is permitted in both cases. kReadOnly equals none of the single
        // rights, so each command must be refused then.
        EXPECT_EQ(isRefused,
                  right != TAV_RIGHT_WRITE && right != (hasPage ? command.withPage : command.withoutPage));
        // The right has to be checked before the first change, so a refused command leaves neither
        // an undo step nor a dirty record.
        EXPECT_FALSE(isRefused && (Document_CanUndo(window_) || Document_IsRecordDirty(window_)));
      }
    }
    ++row;
  }
}

TEST_F(CommandsTest, CopyingNeedsRightToCopyAndUndoNeedsRightToWrite) {
  Select(0, 1);
  ASSERT_DONE(Document_SetHighlighter(window_, &Sample().names.at("Yellow")));
  simulated.rights = TAV_RIGHT_WRITE;
  EXPECT_NE(Document_Copy(window_), 0);
  EXPECT_NE(Document_Cut(window_), 0);
  simulated.rights = TAV_RIGHT_HIGHLIGHTERS | TAV_RIGHT_COPY;
  EXPECT_NE(Document_Cut(window_), 0);
  // The highlighter can be set with TAV_RIGHT_HIGHLIGHTERS alone, but undoing it needs the right
  // to write. The refused step must stay available.
  EXPECT_NE(Document_Undo(window_), 0);
  EXPECT_TRUE(Document_CanUndo(window_));
}

TEST_F(CommandsTest, FormatForTypingAppliesToNextCharacterWithoutLock) {
  const tagTAVCHARA bold = ParseCharFormat("bold=1");
  // Position 9 is the end of the text, so nothing is selected and the format waits for the next
  // character, which then gets position 9.
  SetCaret(0, 9);
  ASSERT_DONE(Document_SetCharFormat(window_, &bold));
  EXPECT_FALSE(Tav_IsModified(Sample().infobase));
  TypeCharacters("x");
  EXPECT_TRUE(FlushAndReadRecords()[0].Locate(9).run->attributes->local.bold);
}

class RecordCommandsTest : public EditingTest {};

TEST_F(RecordCommandsTest, RecordWithoutSelectedTextIsUnchanged) {
  Sample().AddLevel("Chapter", "");
  Sample().AddGroup("Some");
  const tagTAVID &chapter = Sample().names.at("Chapter"), &group = Sample().names.at("Some");
  ShowRecords({"{level Chapter}one", "two", ""});
  Document_SetSelection(window_, 1, 0, 0, 0);  // as after Shift+Down
  // The selection ends at the very start of record 1, so it touches that record without containing
  // any of its text, and only record 0 may change.
  for (const auto& change : Texts{"heading", "group", "tag", "level"}) {
    SCOPED_TRACE(change);
    const std::string before = DescribeStoredRecords()[1];
    ASSERT_DONE(change == "heading" ? Document_SetHeading(window_)
                : change == "group" ? Document_AddGroups(window_, &group, 1)
                : change == "tag"   ? Document_SetTagRecord(window_, 1)
                                    : Document_SetLevel(window_, &chapter));
    EXPECT_EQ(DescribeStoredRecords()[1], before);
  }
  // The number of tagged records is checked as well: 1 means that record 1 wasn't tagged together
  // with record 0.
  tagTAVCOUNT count{sizeof count};
  RequireSuccess(Tav_GetCount(Sample().page, &count));
  EXPECT_EQ(count.tagged, 1u);
  EXPECT_EQ(Document_GetTagRecordState(window_), 1);

  SelectAll();
  ASSERT_DONE(Document_AddGroups(window_, &group, 1));
  EXPECT_FALSE(FlushAndReadRecords()[2].groups.empty()) << "the empty record at the end is selected, too";
}

TEST_F(RecordCommandsTest, GreekLettersAndSymbolsStayTheSameInOtherFonts) {
  Sample().AddLevel("Chapter", "face=Arial");
  Sample().AddCharStyle("Loud", "face=Arial");
  Sample().AddParaStyle("Quote", "face=Arial");
  // These bytes are copied as a u umlaut, a Greek alpha and an arrow, depending on the character
  // set of their font. If a new font simply replaced the old one, the arrow would become another
  // character, as the last check of this test shows.
  ShowRecords({"\xFC", "{char face=Courier charset=161}\xE1", "{char face=Symbol charset=3}\xAE"});
  const auto setFont = [this](const char* font) {
    const tagTAVCHARA format = ParseCharFormat(font);
    return Document_SetCharFormat(window_, &format);
  };
  const std::function<int32_t()> commands[] = {
      [&] { return Document_SetLevel(window_, &Sample().names.at("Chapter")); },
      [&] { return Document_SetCharStyle(window_, &Sample().names.at("Loud")); },
      [&] { return Document_SetParaStyle(window_, &Sample().names.at("Quote")); },
      [&] { return setFont("face=Arial charset=1"); },
      [&] { return setFont("face=Arial charset=161"); },
      [&] { return setFont("face=Times_New_Roman charset=1"); }};
  for (int row = 0; const auto& command : commands) {
    SCOPED_TRACE(row++);
    SelectAll();
    ASSERT_DONE(command());
    ASSERT_DONE(Document_Copy(window_));
    EXPECT_EQ(desk::Clip_GetData(CF_TEXT), "\u00FC\n\u03B1\n\u2192");
    UndoAll();
  }
  // If nothing but symbols is selected, they do get the new font, and the arrow becomes the
  // character that the same byte has in Arial.
  Document_SetSelection(window_, 2, 0, 2, 1);
  ASSERT_DONE(setFont("face=Arial charset=1"));
  ASSERT_DONE(Document_Copy(window_));
  EXPECT_EQ(desk::Clip_GetData(CF_TEXT), "\u00AE") << "only symbols are selected";
}

TEST_F(RecordCommandsTest, LettersWithTheFontOfTheirLevelOrStyleStayTheSameInOtherFonts) {
  Sample().AddLevel("Greek", "face=Courier charset=161");
  Sample().AddCharStyle("Arrows", "face=Symbol charset=3");
  // Here alpha gets its font from the level and the arrow from the character style, and only the u
  // umlaut between them has a font of its own. The local format of a character is therefore not
  // enough to find its character set.
  ShowRecords({"\xFC", "{level Greek}\xE1{char face=Courier charset=1}\xFC{char}{style Arrows}\xAE{/style}"});
  const auto copyWithFont = [this](const char* font) {
    const tagTAVCHARA format = ParseCharFormat(font);
    EXPECT_EQ(Document_SetCharFormat(window_, &format), 0);
    EXPECT_EQ(Document_Copy(window_), 0);
    return desk::Clip_GetData(CF_TEXT);
  };
  // The last font has the same face as the level Greek and differs only in the character set, so
  // comparing the faces alone would not keep alpha.
  for (const char* font : {"face=Arial charset=1", "face=Arial charset=161", "face=Courier charset=1"}) {
    SelectAll();
    EXPECT_EQ(copyWithFont(font), "\u00FC\n\u03B1\u00FC\u2192") << font;
    UndoAll();
  }
  Document_SetSelection(window_, 1, 2, 1, 3);
  EXPECT_EQ(copyWithFont("face=Arial charset=1"), "\u00AE") << "only symbols are selected";
}

TEST_F(RecordCommandsTest, DeletingAllHitsLeavesNoHeading) {
  Sample().AddLevel("Chapter", "");
  Sample().AddGroup("Some");
  ShowRecords({"red", "a", "{level Chapter}{group Some}{heading}red{/heading}", "b"});
  const Texts first = DescribeStoredRecords();
  Sample().RunQuery("red");
  // Records 0 and 2 are the hits, so SelectAll now covers just these two, and the hidden records a
  // and b must stay.
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS));
  // The plus turns the lambda into a function pointer, so that both entries of the list have the
  // same type.
  for (const auto& remove : {&Document_Cut, +[](ZWND window) { return Document_Delete(window, 1, 1); }}) {
    SelectAll();
    ASSERT_DONE(remove(window_));
    const Fragment records = FlushAndReadRecords();
    // The two hits end up as one empty record between a and b. It must lose the level and the
    // group of the deleted heading, or an empty heading would remain.
    EXPECT_THAT(DescribeTexts(records), ElementsAre("a|", "|", "b|"));
    EXPECT_TRUE(IsNone(records[1].level) && records[1].groups.empty());
    UndoAll();
    EXPECT_EQ(DescribeStoredRecords(), first);
  }
}

}  // namespace
}  // namespace document
