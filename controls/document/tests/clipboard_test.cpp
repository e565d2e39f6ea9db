/*
 * Exercises the document window's clipboard commands and its search, replace and spelling
 * functions through their C interface, and compares the stored text with expected texts. A typical
 * test fills the sample infobase from markup with ShowRecords, selects a range, copies or cuts it,
 * pastes it and reads the records back. Both fixtures work on the window and sample infobase of
 * EditingTest, and StartOver lets a loop begin afresh within one test. Offsets count characters
 * and the ends of paragraphs and cells, but no markup. The tests take a window off the page of
 * another infobase, or destroy it, before that infobase object goes out of scope.
 */
#include "platform/desk/clipboard.h"

#include <fstream>

#include "common/link_data.h"
#include "common/test_message_matching.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/tests/editing_test.h"
#include "controls/queries.h"
#include "handlers/clickable_pictures/links/stored_links.h"
#include "platform/code_page.h"
#include "platform/desk/picture.h"
#include "platform/test_seed.h"

namespace document {
namespace {

using common::HasMessage;

using namespace std::string_literals;

// Adds helpers that put chosen bytes on the clipboard, paste into a second infobase and turn IDs
// back into names. Names are what the tests compare across infobases, because the same definition
// can have a different ID in each.
class ClipboardTest : public EditingTest {
 protected:
  // Offers the bytes in a single format, so the test decides which representation a following
  // paste finds.
  static void Offer(uint32_t format, std::string bytes) {
    ClipOffer offer;
    offer.Add(format, std::move(bytes));
    offer.Commit();
  }

  // Pastes text that was copied from the sample infobase.
  void PasteInto(SampleInfobase& target) {
    // The paste goes to the caret position that binding the page leaves, which is the start: text
    // pasted before "z" gives "Cz|". The window isn't returned to its earlier page afterwards, so
    // a test that goes on editing there has to bind it again.
    ASSERT_DONE(Document_SetBinderPage(window_, target.page));
    ASSERT_DONE(Document_Paste(window_, 0, 1));
    ASSERT_DONE(Document_SetBinderPage(window_, nullptr));
  }

  // The getter's result code is ignored and the buffer starts empty, so an ID for which nothing is
  // written gives an empty name. GetTargets passes this on, and one test expects "" for a link
  // whose destination the target infobase lacks.
  static std::string GetName(const SampleInfobase& infobase, int32_t (*get)(tagTAV*, const tagTAVID*, char*),
                             const tagTAVID& id) {
    char name[TAV_NAME_SIZE] = "";
    get(infobase.infobase, &id, name);
    return name;
  }

  // Returns the link data as a string because the markup takes it through QuoteBytes. Building it
  // from iterators rather than from a pointer keeps zero bytes inside the data.
  static std::string JumpTo(const tagTAVID& destination) {
    const std::vector<uint8_t> data =
        common::WriteLinkData({.type = common::LinkType::kJump, .id = destination}).value();
    return {data.begin(), data.end()};
  }

  // Adds a link to the picture for each target, which is the name of an object or of a destination.
  static void SetLinks(SampleInfobase& infobase, const char* picture, const Texts& targets) {
    using common::LinkType;
    // The links share one dummy area, since the tests look only at the targets.
    handlers::hgx::Links links(targets.size(), {.points = {{}, {9, 9}}});
    for (size_t i = 0; i < targets.size(); ++i) {
      // The object lookup only decides the link type: a name that isn't an object is taken for a
      // destination. The ID itself comes from the names map, whose at() throws if the name was
      // never added to this infobase.
      tagTAVID object{};
      const bool isObject =
          Tav_GetObjectIDA(infobase.infobase, kHandlerObjectsClass, targets[i].c_str(), &object) == TAV_OK;
      links[i].SetTarget({.type = isObject ? LinkType::kObject : LinkType::kJump,
                          .id = infobase.names.at(targets[i]),
                          .name = targets[i]});
    }
    // The property is written with an explicit size because the records are binary and may contain
    // zeros.
    const std::string records = Hg2_StoreLinks(links);
    RequireSuccess(Tav_WritePropertyA(infobase.infobase, &infobase.names.at(picture), 1,
                                      handlers::hgx::kLinksProperty, records.data(),
                                      static_cast<uint32_t>(records.size())));
  }
  // Returns the names of the objects and destinations to which the links in the picture lead.
  static Texts GetTargets(const SampleInfobase& infobase, const tagTAVID& picture) {
    // The buffer is larger than the links of these tests need. The size that is read back cuts off
    // the unused rest before the records are parsed.
    std::string records(10000, '\0');
    uint32_t size = 0;
    RequireSuccess(Tav_ReadPropertyA(infobase.infobase, &picture, 1, handlers::hgx::kLinksProperty,
                                     records.data(), static_cast<uint32_t>(records.size()), &size));
    Texts names;
    for (const handlers::hgx::Link& link : handlers::hgx::Hg2_ReadLinks(records.substr(0, size)).links)
      names.push_back(GetName(
          infobase, link.Type() == common::LinkType::kJump ? Tav_GetDestinationNameA : Tav_GetObjectNameA,
          link.Target()->id));
    return names;
  }

  // The ID is looked up by the format's name, so tests can read the data that the window stored in
  // its own format and offer changed data in it.
  const uint32_t private_ = Clip_RegisterFormat(kDocumentClipboardFormat);
};

// Offsets 2 to 6 are the word "bold", as the markup before it doesn't count. The first 16 bytes
// aren't compared. The next four hold the length of the tokens: 0x11 is 17, so 17 bytes of tokens
// follow and two more bytes come after them. The suffix s is needed because the literal contains
// zeros, at which a plain C string would end.
TEST_F(ClipboardTest, WritesExpectedBytes) {
  ShowRecords({"a {char bold=1}bold{char} word"});
  Select(2, 6);
  ASSERT_DONE(Document_Copy(window_));
  EXPECT_EQ(Clip_GetData(private_)->substr(16), "\x11\0\0\0\x15\0\1\0\0\0\1\6\0\4\0bold\xFF\0\xFF\0"s);
  EXPECT_EQ(Clip_GetData(CF_TEXT), "bold");
}

// The bytes E4 and E0 are Cyrillic letters only through character set 204, so plain text must be
// converted run by run. The hidden x is left out, and the table is set off by a line break, with a
// tab after each cell.
TEST_F(ClipboardTest, PlainTextUsesCharacterSetsOfFonts) {
  ShowRecords({"{table}a{char hidden=1}x{char}{c}b{/table}{char face=Arial charset=204}\xE4\xE0"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  EXPECT_EQ(Clip_GetData(CF_TEXT), "\na\tb\t\n\u0434\u0430");
  // Offset 7 is the end of the text. The Cyrillic letter is stored as E4 in the character set
  // found there, and both kinds of line break become one break, shown as "/". The Chinese
  // character can't be stored, so the paste reports failure although the rest has been inserted.
  Offer(CF_TEXT, "\u0434\r\n1\n2\u4E2D");
  SetCaret(0, 7);
  EXPECT_EQ(Document_Paste(window_, 0, 1), ZRCTRL_FAILED);
  EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kCharactersLeftOut, "zrcenu4"));
  EXPECT_THAT(GetStoredTexts()[0], testing::EndsWith("\xE4\xE0\xE4/1/2|"));
}

TEST_F(ClipboardTest, SwitchesCharacterSetForTypedAndPastedText) {
  // In character set 161 the two bytes are alpha and beta. Typing replaces the beta with a letter
  // that this set lacks and one that it has, so the character set must change between two typed
  // characters.
  ShowRecords({"{char face=Arial charset=161}\xE1\xE2"});
  Select(1, 2);
  TypeCharacters("\u00FC\u03B3");
  // Both Polish letters with no exact counterpart lose their accents and the others stay, which
  // gives "größer als Lódz". A paste that loses accents still inserts its text, but returns
  // ZRCTRL_FAILED with a message of its own.
  Offer(CF_TEXT, "größer als Łódź");
  EXPECT_EQ(Document_Paste(window_, 0, 1), ZRCTRL_FAILED);
  EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kAccentsLeftOut, "zrcenu4"));
  Offer(CF_TEXT, "\u03C2");
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  // The final sigma above was kept when it was pasted alone. Here the pi shares one text with ü
  // and Ö and is left out, which is reported as lost characters rather than lost accents.
  Offer(CF_TEXT, "fünf Öle \u03C0");
  EXPECT_EQ(Document_Paste(window_, 0, 1), ZRCTRL_FAILED);
  EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kCharactersLeftOut, "zrcenu4"));
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  EXPECT_EQ(Clip_GetData(CF_TEXT),
            "\u03B1\u00FC\u03B3größer als Lódz\u03C2"
            "fünf Öle ");
  UndoAll();
  EXPECT_EQ(GetStoredTexts()[0], "\xE1\xE2|");
}

TEST_F(ClipboardTest, LettersNextToSymbolsAreTypedAsLetters) {
  // Byte AE of the Symbol font is an arrow. Letters typed there with the arrow's format would come
  // out as Greek.
  const std::string arrow = "{char face=Symbol charset=3}\xAE";
  ShowRecords({arrow, arrow, "x" + arrow + "{char}y", arrow + "\xAE", arrow});
  // The carets are after an arrow, before one, between an arrow and a normal letter, and between
  // two arrows. Only in the last place does "ab" take the Symbol font and become alpha and beta.
  for (const auto& [record, caret] : {std::pair(0, 1), {1, 0}, {2, 2}, {3, 1}}) {
    SetCaret(record, caret);
    TypeCharacters("ab");
  }
  // Replacing a lone symbol gives a normal letter, too. But if the user then chooses the Symbol
  // font, that choice must hold for further typing, even after a backspace: "bx", backspace, "g"
  // leaves beta and gamma.
  Document_SetSelection(window_, 4, 0, 4, 1);
  TypeCharacters("ü");
  const tagTAVCHARA chosen = ParseCharFormat("face=Symbol charset=3");
  ASSERT_DONE(Document_SetCharFormat(window_, &chosen));
  TypeCharacters("bx\bg");
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  EXPECT_EQ(Clip_GetData(CF_TEXT), "\u2192ab\nab\u2192\nx\u2192aby\n\u2192\u03B1\u03B2\u2192\nü\u03B2\u03B3");
}

TEST_F(ClipboardTest, ReportsLostAccentsAfterPasting) {
  ShowRecords({"a"});
  Offer(CF_TEXT, "Łódź");
  EXPECT_EQ(Document_Paste(window_, 0, 1), ZRCTRL_FAILED);
  EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kAccentsLeftOut, "zrcenu4"));
  // The literal is split because a hexadecimal escape takes in all hex digits that follow it, and
  // the d after F3 is one.
  EXPECT_EQ(GetStoredTexts()[0],
            "L\xF3"
            "dza|");
}

TEST_F(ClipboardTest, PastedExponentsAndFractionsKeepTheirValue) {
  ShowRecords({"a"});
  // Raised digits get a caret, and an exponent with a sum gets parentheses as well. The raised 2
  // stays because the character set has it. The space in "1 1/3" keeps the number from being read
  // as 11/3, and the raised 4 that follows a space has no base, so it becomes a plain 4.
  Offer(CF_TEXT, "10⁶ 10⁻³ 10¹⁰ xⁿ⁺¹ m² 1⅓ ⁴ H₂O y⁴");
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  EXPECT_THAT(GetStoredTexts()[0], testing::StartsWith("10^6 10^-3 10^10 x^(n+1) m\xB2 1 1/3 4 H2O y^4"));
}

TEST_F(ClipboardTest, PlainTextHasOneLineForEachTableRow) {
  ShowRecords(
      {"{table}{cell cols=2}{p}a{n}b{t}{t}c{p}d{c}{cell rows=2}e{p}{r}f{c}g{r}{cell rows=2 cols=2}h{c}i{r}j"
       "{/table}k"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  EXPECT_EQ(Clip_GetData(CF_TEXT), "\na b c d\t\te\t\nf\tg\t\t\nh\t\ti\t\n\t\tj\t\nk");
  ShowRecords({"{table}a{c}{c}b{p}c{r}{cell rows=2}{c}d{c}{r}e{c}f{/table}"});
  // A selection across cells is copied as a rectangle, without the tab at the end of a row. Offset
  // 8 is d in the second row and column, so 0 to 8 covers two columns. The third row comes along
  // because the first cell of the second row spans both rows. From 3 to 13, only the third column
  // is copied, with an empty line for its empty cell.
  const std::tuple<uint32_t, uint32_t, const char*> parts[] = {{0, 8, "a\t\n\td\n\te\n"},
                                                               {2, 13, "\tb c\nd\t\ne\tf\n"},
                                                               {3, 13, "b c\n\nf\n"},
                                                               {0, 13, "a\t\tb c\n\td\t\n\te\tf\n"}};
  for (const auto& [first, last, text] : parts) {
    Select(first, last);
    ASSERT_DONE(Document_Copy(window_));
    EXPECT_EQ(Clip_GetData(CF_TEXT), text);
  }
}

TEST_F(ClipboardTest, PlainTextKeepsLinesOfBox) {
  // This table has one column, so breaks and tabs can't be mistaken for the borders of cells and
  // are kept, unlike in the table with several columns above.
  ShowRecords({"{table}{t}a{n}b{p}{p}c{r}d{/table}"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  EXPECT_EQ(Clip_GetData(CF_TEXT), "\n\ta\nb\n\nc\t\nd\t\n");
}

TEST_F(ClipboardTest, KeepsSelectionIfNoCharacterCanBeStored) {
  ShowRecords({"one", "{table}a{c}b{/table}two"});
  const Texts first = DescribeStoredRecords();
  // None of these texts has a character that can be stored. The paste must find this out before it
  // deletes the selection, so text, selection and undo list remain as they were.
  for (const char* text : {"\u65E5\u672C", "", "\x01"}) {
    Offer(CF_TEXT, text);
    // The selection lies first within one record and then reaches from the first record into the
    // table of the second.
    for (const uint32_t last : {0, 1}) {
      Document_SetSelection(window_, last, 2, 0, 1);
      const std::string selected = DescribeCaret();
      EXPECT_EQ(Document_Paste(window_, 0, 1), ZRCTRL_FAILED) << text;
      EXPECT_EQ(DescribeCaret(), selected);
      EXPECT_EQ(DescribeStoredRecords(), first);
      EXPECT_FALSE(Document_CanUndo(window_));
    }
  }
}

TEST_F(ClipboardTest, CopiesDefaultFontOnlyToEmptyInfobase) {
  Sample().SetLevel({}, "face=Courier");
  ShowRecords({"a", "b"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  // Pastes into a target whose default formats are known and returns the default font that it has
  // afterwards. EXPECT_EQ is used because the fatal macros of GoogleTest can't be used in a
  // function that returns a value.
  const auto faceAfterPaste = [&](const char* path, const char* text, const char* typed) {
    SampleInfobase target(path);
    const tagTAVSTYLE noNext{sizeof noNext};
    const tagTAVID none{};
    RequireSuccess(
        Tav_WriteLevelA(target.infobase, &none, &noNext, &DefaultParaFormat(), &DefaultCharFormat()));
    target.SetRecords({text});
    EXPECT_EQ(Document_SetBinderPage(window_, target.page), 0);
    // Nothing is typed if the string is empty. A single typed character is enough for the infobase
    // to count as used.
    TypeCharacters(typed);
    EXPECT_EQ(Document_Paste(window_, 0, 1), 0) << ZrCtrl_GetErrorA();
    // Releases the page while the target still exists, since it is destroyed when the lambda
    // returns.
    EXPECT_EQ(Document_SetBinderPage(window_, nullptr), 0);
    tagTAVSTYLE style{sizeof style};
    auto paragraph = EmptyFormat<tagTAVPARA>();
    auto character = EmptyFormat<tagTAVCHARA>();
    RequireSuccess(Tav_ReadLevelA(target.infobase, &none, &style, &paragraph, &character));
    return std::string(character.fontName);
  };
  // Only the untouched infobase takes over Courier. Text that was typed just now or stored before
  // keeps the target's own default font.
  EXPECT_EQ(faceAfterPaste("new.tav", "", ""), "Courier");
  EXPECT_EQ(faceAfterPaste("typed.tav", "", "x"), DefaultCharFormat().fontName);
  EXPECT_EQ(faceAfterPaste("text.tav", "x", ""), DefaultCharFormat().fontName);
}

TEST_F(ClipboardTest, RenamesNewLevelIfItsNameBelongsToAnotherDepth) {
  // Chapter is the second level here but the first one in the target, so the target's level of
  // that name can't be used for the pasted heading.
  for (const char* level : {"Book", "Chapter"}) Sample().AddLevel(level, "");
  ShowRecords({"{level Chapter}{heading}Oaks{/heading}", "b"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  SampleInfobase target("target.tav");
  target.AddLevel("Chapter", "");
  target.SetRecords({"z"});
  // The second paste must find the level "Chapter 1" that the first one added. If it compared only
  // the original name, it would add yet another level.
  for (int time = 0; time < 2; ++time) {
    PasteInto(target);
    const tagTAVID level = ReadPageRecords(target.page)[0].level;
    uint32_t depth = 0;
    RequireSuccess(Tav_GetLevelDepth(target.infobase, &level, &depth));
    EXPECT_EQ(depth, 2);
    EXPECT_EQ(GetName(target, Tav_GetLevelNameA, level), "Chapter 1");
  }
}

TEST_F(ClipboardTest, HeadingsAndTextKeepTheirLevelsNextToPastedRecords) {
  Sample().AddLevel("Chapter", "");
  ShowRecords({"{level Chapter}{heading}A{/heading}", "b", "c", "{level Chapter}{heading}D{/heading}", "e",
               "{level Chapter}{heading}F{/heading}{p}"});
  const Texts first = DescribeStoredRecords();
  // Puts "#" before a record with a level and a space before each record, while "|" ends a
  // paragraph. " #F||" is therefore one record with a heading and an empty paragraph, and " #F|
  // b|" is two records.
  const auto describeLevels = [&] {
    std::string all;
    for (const Record& record : FlushAndReadRecords())
      all += (IsNone(record.level) ? " " : " #") + DescribeText(record);
    return all;
  };
  // The range between from and to is copied and then pasted at target. In the first case, it is
  // "b", its end and "c", without the end of "c".
  struct {
    Position from, to, target;
    const char* result;
  } const cases[] = {
      {{1, 0}, {2, 1}, {0, 1}, " #A| b| c!| b| c| #D| e| #F||"},  // text after a heading
      {{1, 0}, {2, 1}, {5, 2}, " #A| b| c| #D| e| #F| b| c!|"},  // text in an empty paragraph below a heading
      {{1, 0}, {2, 1}, {3, 0}, " #A| b| c| b| c!| #D| e| #F||"},   // text before a heading
      {{1, 0}, {2, 1}, {4, 0}, " #A| b| c| #D| b| c!e| #F||"},     // text before text
      {{3, 0}, {4, 1}, {2, 1}, " #A| b| c| #D| e!| #D| e| #F||"},  // a chapter after text
      {{3, 0}, {4, 1}, {0, 0}, " #D| e!| #A| b| c| #D| e| #F||"},  // a chapter before a heading
      {{3, 0}, {4, 0}, {2, 1}, " #A| b| c| #D| !| #D| e| #F||"},   // a heading with its end after text
      {{2, 0}, {3, 1}, {4, 1}, " #A| b| c| #D| ec| #D!| #F||"},    // text and a heading after text
      {{0, 1}, {1, 1}, {4, 1}, " #A| b| c| #D| e| b!| #F||"},  // text with the end of the heading above it
  };
  for (const auto& [from, to, target, result] : cases) {
    Document_SetSelection(window_, to.record, to.offset, from.record, from.offset);
    ASSERT_DONE(Document_Copy(window_));
    SetCaret(target.record, target.offset);
    // The "!" typed after the paste shows where the caret was left. Undoing everything must bring
    // back both the records and this caret position, and it also prepares the text for the next
    // case.
    const std::string caret = DescribeCaret();
    ASSERT_DONE(Document_Paste(window_, 0, 1));
    TypeCharacters("!");
    EXPECT_EQ(describeLevels(), result);
    UndoAll();
    EXPECT_EQ(DescribeStoredRecords(), first) << result;
    EXPECT_EQ(DescribeCaret(), caret) << result;
  }
}

TEST_F(ClipboardTest, TextCanBePastedBackWhereItWasCut) {
  for (const char* level : {"Chapter", "Section"}) Sample().AddLevel(level, "");
  for (const char* name : {"One", "Two"}) Sample().AddGroup(name);
  ShowRecords({"{level Chapter}{heading}A{/heading}", "{group One}{note N}bc", "{group Two}d{p}{note M}e",
               "{level Section}{heading}Fg{/heading}", "{level Chapter}{heading}h{/heading}i"});
  // Includes the serial numbers of record and level, so a record that comes back with equal text
  // but a new ID makes the test fail.
  const auto describe = [&] {
    std::string all;
    for (const Record& record : FlushAndReadRecords())
      all += std::to_string(record.id.serial) + '#' + std::to_string(record.level.serial) +
             DescribeRecord(record);
    return all;
  };
  const std::string first = describe();
  // These are the caret positions in the five records, 15 in all, which gives 105 ranges with from
  // before to. They begin and end in headings, notes, groups and second paragraphs.
  const Position places[] = {{0, 0}, {0, 1}, {1, 0}, {1, 1}, {1, 2}, {2, 0}, {2, 1}, {2, 2},
                             {2, 3}, {3, 0}, {3, 1}, {3, 2}, {4, 0}, {4, 1}, {4, 2}};
  for (const Position& from : places) {
    for (const Position& to : places) {
      if (to <= from) continue;
      SCOPED_TRACE(testing::Message()
                   << from.record << ':' << from.offset << '-' << to.record << ':' << to.offset);
      Document_SetSelection(window_, to.record, to.offset, from.record, from.offset);
      ASSERT_DONE(Document_Cut(window_));
      ASSERT_DONE(Document_Paste(window_, 0, 1));
      EXPECT_EQ(describe(), first);
      // Reverts both the cut and the paste, so the next range is cut from the original records.
      UndoAll();
    }
  }
}

TEST_F(ClipboardTest, CutTextReturnsExactlyEvenIfOthersHaveSavedTextAbove) {
  // Without the refresh, the window pastes while its infobase object hasn't been told of the other
  // user's record. With it, the new record is there, but the positions known from the cut are
  // outdated.
  for (const bool isRefreshed : {false, true}) {
    StartOver();
    Sample().AddLevel("Chapter", "");
    ShowRecords({"top", "{level Chapter}{heading}Heading{/heading}", "text", "end"});
    Reopen();
    Texts before = DescribeStoredRecords();
    // Cuts from within the heading into the next record, so two records become one and the paste
    // has to divide them again, with their levels.
    Document_SetSelection(window_, 2, 2, 1, 4);
    ASSERT_DONE(Document_Cut(window_));
    ASSERT_DONE(Document_Flush(window_));
    {
      // A second connection to the same file plays the other user. Its record is inserted above
      // the cut, so everything below moves down by one.
      SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
      theirs.InsertRecordAfter(0, "theirs");
      RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
    }
    if (isRefreshed) RequireSuccess(Tav_RefreshInfobase(Sample().infobase));
    ASSERT_DONE(Document_Paste(window_, 0, 1));
    Document_Refresh(window_);
    Texts now = DescribeStoredRecords();
    ASSERT_EQ(now.size(), 5u);
    // Index 1 is the other user's record. Without it, the list must equal the one from before the
    // cut.
    now.erase(now.begin() + 1);
    EXPECT_EQ(now, before) << isRefreshed;
  }
}

TEST_F(ClipboardTest, MovedRecordKeepsItsIdEvenIfItWasFirstPastedElsewhere) {
  ShowRecords({"one", "two", "three"});
  const tagTAVID one = Sample().GetRecordId(0);
  const auto pasteAbove = [&](uint32_t record) {
    SetCaret(record, 0);
    ASSERT_DONE(Document_Paste(window_, 0, 1));
    EXPECT_EQ(FlushAndReadRecords()[record].id, one);
  };
  // Cuts the first record with its end. Pasted above what is now the second record, it gives
  // "two", "one", "three", and the record must have its old ID.
  Document_SetSelection(window_, 1, 0, 0, 0);
  ASSERT_DONE(Document_Cut(window_));
  pasteAbove(1);
  // Deletes the pasted record, so its ID is free again. The clipboard still has the text, and the
  // next paste at the top must use the same ID once more.
  Document_SetSelection(window_, 2, 0, 1, 0);
  ASSERT_DONE(Document_Delete(window_, 1, 1));
  pasteAbove(0);
}

TEST_F(ClipboardTest, PastedWordBelongsToHeadingIfTypedTextWould) {
  // The offsets are A 0, b 1, space 2, c 3, end 4 and d 5. Offset 2 is thus the end of the
  // heading, where a pasted word still becomes part of it.
  const char* const heading = "{level Chapter}{heading}Ab{/heading} c{p}d";
  const struct {
    uint32_t record, from, to, target;  // the copied text and where it is pasted
    const char* result;
  } cases[] = {{1, 0, 3, 0, "{level Chapter}{heading}newAb{/heading} c{p}d"},
               {1, 0, 3, 1, "{level Chapter}{heading}Anewb{/heading} c{p}d"},
               {1, 0, 3, 2, "{level Chapter}{heading}Abnew{/heading} c{p}d"},
               {1, 0, 3, 5, "{level Chapter}{heading}Ab{/heading} c{p}newd"},
               {0, 0, 2, 6, "{level Chapter}{heading}Ab{/heading} c{p}dAb"},
               {1, 3, 6, 2, "{level Chapter}{heading}Ab{/heading}{p}{table}x{c}y{/table} c{p}d"}};
  for (const auto& [record, from, to, target, result] : cases) {
    StartOver();
    Sample().AddLevel("Chapter", "");
    ShowRecords({heading, "new{p}{table}x{c}y{/table}"});
    Document_SetSelection(window_, record, from, record, to);
    ASSERT_DONE(Document_Copy(window_));
    SetCaret(0, target);
    ASSERT_DONE(Document_Paste(window_, 0, 1));
    // The expected markup goes through the same parser and description, so equal records compare
    // equal however their markup is spelled.
    EXPECT_EQ(DescribeRecord(FlushAndReadRecords()[0]), DescribeRecord(ParseRecord(result, Sample().names)));
  }
}

TEST_F(ClipboardTest, OnlyMovedTextThatIsPartlyInFieldDividesIt) {
  // Offsets 7 to 18 are " three four", of which only " three" is in the field. When it is moved to
  // offset 3, " four" stays outside and divides the field in two. When it is copied there, it
  // becomes part of the field around it as a whole.
  const std::pair<int32_t (*)(ZWND), const char*> cases[] = {
      {Document_Cut, "{field Name}one three{/field Name} four{field Name} two{/field Name} five"},
      {Document_Copy, "{field Name}one three four two three{/field Name} four five"}};
  for (const auto& [take, result] : cases) {
    StartOver();
    Sample().AddField("Name", "");
    ShowRecords({"{field Name}one two three{/field Name} four five"});
    Select(7, 18);
    ASSERT_DONE(take(window_));
    SetCaret(0, 3);
    ASSERT_DONE(Document_Paste(window_, 0, 1));
    EXPECT_EQ(DescribeRecord(FlushAndReadRecords()[0]), DescribeRecord(ParseRecord(result, Sample().names)));
  }
}

TEST_F(ClipboardTest, NoteIsNotMovedWithTheEndOfItsParagraph) {
  ShowRecords({"{note N}one", "two", "three"});
  // Cuts the end of the first paragraph together with "two". Pasted after "three", the paragraph
  // end divides the text there, but the note belongs to "one" and must not go along.
  Document_SetSelection(window_, 1, 3, 0, 3);
  ASSERT_DONE(Document_Cut(window_));
  SetCaret(1, 5);
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  const Fragment records = FlushAndReadRecords();
  ASSERT_THAT(DescribeTexts(records), ElementsAre("one|", "three|", "two|"));
  EXPECT_TRUE(records[0].Locate(0).paragraph->note);
  EXPECT_FALSE(records[1].Locate(0).paragraph->note);
}

TEST_F(ClipboardTest, HitsReturnToTheirPlacesIfTheyArePastedBack) {
  ShowRecords({"cat 1", "dog", "cat 2", "cow", "cat 3", "cat 4", "end"});
  const Texts first = DescribeStoredRecords();
  Sample().RunQuery("cat");
  // Record numbers count only the hits while these are shown, so {2, 0} is the start of "cat 3".
  // The cut then takes "cat 1" and "cat 2", between which the hidden record "dog" stays. The
  // stored records are compared with hidden ones included, so a hit pasted back on the wrong side
  // of "dog" is noticed.
  for (const Position& end : {Position{2, 0}, Position{3, 5}, Position{2, 2}}) {
    SCOPED_TRACE(end.record);
    ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS));
    Document_SetSelection(window_, end.record, end.offset, 0, 0);
    ASSERT_DONE(Document_Cut(window_));
    ASSERT_DONE(Document_Paste(window_, 0, 1));
    EXPECT_EQ(DescribeCaret(), std::to_string(end.record) + ":" + std::to_string(end.offset));
    EXPECT_EQ(DescribeStoredRecords(), first);
    // Both commands can be undone, so that Undo doesn't revert an earlier change instead.
    ASSERT_DONE(Document_UndoCommand(window_));
    EXPECT_NE(DescribeStoredRecords(), first);
    ASSERT_DONE(Document_Paste(window_, 0, 1));
    EXPECT_EQ(DescribeStoredRecords(), first);
    // Two steps are left, the cut and the second paste. The first paste was already undone above,
    // so after these two the list must be empty.
    ASSERT_DONE(Document_UndoCommand(window_));
    ASSERT_DONE(Document_UndoCommand(window_));
    EXPECT_FALSE(Document_CanUndo(window_));
    ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_ALL));
    EXPECT_EQ(DescribeStoredRecords(), first);
  }
}

TEST_F(ClipboardTest, HitsReturnToTheirPlacesEvenAfterSave) {
  // In the sorted view, the order of the hits depends on their rank and not on their place in the
  // infobase, so neighbours on the screen can't tell where a cut hit belongs.
  const std::pair<const char*, uint32_t> views[] = {{"cat", DOCUMENT_VIEW_HITS},
                                                    {"[rank,10:[sum:cat]]", DOCUMENT_VIEW_HITS_SORTED}};
  for (const auto& [query, view] : views) {
    SCOPED_TRACE(query);
    StartOver();
    ShowRecords({"cat 1", "dog", "cat cat 2", "cow", "cat cat cat 3", "cat cat cat cat 4", "end"});
    const Texts first = DescribeStoredRecords();
    Sample().RunQuery(query);
    ASSERT_DONE(Document_SetViewRecords(window_, view));
    Document_SetSelection(window_, 2, 0, 0, 0);
    ASSERT_DONE(Document_Cut(window_));
    ASSERT_DONE(Document_Flush(window_));
    // Saving empties the undo list, as the next check shows. The places of the cut hits therefore
    // can't come from there.
    Save();
    EXPECT_FALSE(Document_CanUndo(window_));
    ASSERT_DONE(Document_Paste(window_, 0, 1));
    ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_ALL));
    EXPECT_EQ(DescribeStoredRecords(), first);
  }
}

// Merging all cells of two rows leaves only one row when the text is read again.
TEST_F(ClipboardTest, TableReturnsAboveTableWithMergedRowsAfterSearch) {
  ShowRecords({"one{p}{table}two{/table}{table}cat{r}x{/table}"});
  // The offsets 8 to 13 reach from "cat" to "x", the two rows of the second table.
  Select(8, 13);
  ASSERT_DONE(Document_MergeCells(window_));
  const Texts first = DescribeStoredRecords();
  Select(0, 4);
  ASSERT_DONE(Document_Cut(window_));
  // The query and the change of view come between cut and paste, so the records are read again and
  // the paste can't rely on the table as it was when the text was cut.
  Sample().RunQuery("cat");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS));
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  EXPECT_EQ(DescribeStoredRecords(), first);
}

TEST_F(ClipboardTest, UndoNeverLosesMovedText) {
  // Cuts a whole record from the main window and pastes it at the start of record 4 of the given
  // window, which may be the same one.
  const auto move = [&](uint32_t record, ZWND target) {
    Document_SetSelection(window_, record + 1, 0, record, 0);
    ASSERT_DONE(Document_Cut(window_));
    Document_SetSelection(target, 4, 0, 4, 0);
    ASSERT_DONE(Document_Paste(target, 0, 1));
  };
  // Undoes at most the given number of steps and tells whether the list is empty then.
  const auto undo = [](ZWND window, int times) {
    while (times-- > 0 && Document_CanUndo(window)) EXPECT_EQ(Document_UndoCommand(window), 0);
    return !Document_CanUndo(window);
  };
  Texts texts;
  // The oldest step that is kept is a paste, so the cut before it is kept, too.
  for (const uint32_t levels : {1, 5}) {
    StartOver();
    ShowRecords(MakeNumberedRecords(6));
    texts = GetStoredTexts();
    Document_SetUndoLevels(window_, levels);
    // The three moves are six steps. With a limit of 5, the oldest kept step would be the first
    // paste, so its cut is kept as well and five undos leave one. With a limit of 1, the last
    // paste and its cut stay. The order of the records may differ afterwards, but none may be
    // lost.
    for (const uint32_t record : {0, 2, 1}) move(record, window_);
    EXPECT_FALSE(undo(window_, levels));
    EXPECT_TRUE(undo(window_, 1));
    EXPECT_THAT(GetStoredTexts(), testing::UnorderedElementsAreArray(texts));
  }

  const ZWND other = OpenDocument();
  Document_SetUndoLevels(other, 5);
  ASSERT_DONE(Document_SetBinderPage(other, Sample().otherPage));
  // Moves text to a second window on the same page. Undoing only this paste would remove the text
  // from both places, so the step isn't offered there.
  move(1, other);
  EXPECT_FALSE(Document_CanUndo(other));
  // A second copy can be undone.
  ASSERT_DONE(Document_Paste(other, 0, 1));
  EXPECT_TRUE(undo(other, 1));
  ASSERT_DONE(Document_Flush(other));
  EXPECT_THAT(GetStoredTexts(), testing::UnorderedElementsAreArray(texts));
  // If the cut was undone, the text isn't moved.
  Document_SetSelection(window_, 1, 0, 0, 0);
  ASSERT_DONE(Document_Cut(window_));
  // After the undo, the text is back in its old place. What is pasted next is a copy, and undoing
  // that loses nothing.
  ASSERT_DONE(Document_Undo(window_));
  ASSERT_DONE(Document_Paste(other, 0, 1));
  EXPECT_TRUE(Document_CanUndo(other));
  ASSERT_DONE(Document_SetBinderPage(other, nullptr));
}

// The user can discard the popup or close the other infobase without saving.
TEST_F(ClipboardTest, CutCanBeUndoneAfterPastingIntoPopupOrOtherInfobase) {
  for (const bool isPopup : {true, false}) {
    SCOPED_TRACE(isPopup);
    StartOver();
    ShowRecords({"one two", "three"});
    Document_SetUndoLevels(window_, 10);
    // Cuts "one" only, so the record itself remains and the undo has to put the word back into it.
    Document_SetSelection(window_, 0, 3, 0, 0);
    ASSERT_DONE(Document_Cut(window_));
    SampleInfobase target("target.tav");
    target.SetRecords({"z"});
    const ZWND other = OpenDocument();
    Document_SetUndoLevels(other, 10);
    // A window that gets an infobase but no page serves as the popup. The other run binds a page
    // of a different infobase.
    ASSERT_DONE(isPopup ? Document_SetInfobase(other, Sample().infobase)
                        : Document_SetBinderPage(other, target.page));
    ASSERT_DONE(Document_Paste(other, 0, 1));
    EXPECT_FALSE(Document_CanUndo(other));  // otherwise, the text could be lost if the book is saved
    EXPECT_TRUE(Document_CanUndo(window_));
    UndoAll();
    EXPECT_THAT(GetStoredTexts(), ElementsAre("one two|", "three|"));
    // Text that is moved within the popup can be undone there.
    Document_SetSelection(other, 0, 3, 0, 0);
    ASSERT_DONE(Document_Cut(other));
    ASSERT_DONE(Document_Paste(other, 0, 1));
    EXPECT_TRUE(Document_CanUndo(other));
    Wnd_Destroy(other);
  }
}

TEST_F(ClipboardTest, MovedTextReturnsWhenWindowWithUndonePasteIsClosed) {
  const Texts texts{"{level Chapter}{heading}a{/heading}", "{note N}b c d",
                    "{level Chapter}{heading}e{/heading}{p}f", "{table}g{c}h{/table}i"};
  // The ranges cover a heading without and with its end, a whole record, several records, part of
  // a paragraph, a range across two records, and table cells.
  const std::pair<Position, Position> cuts[] = {{{0, 0}, {0, 1}}, {{0, 0}, {1, 0}}, {{1, 0}, {2, 0}},
                                                {{1, 0}, {3, 0}}, {{1, 2}, {1, 4}}, {{1, 4}, {2, 2}},
                                                {{2, 0}, {2, 1}}, {{3, 0}, {3, 3}}};
  for (const auto& [from, to] : cuts) {
    for (const bool replaces : {false, true}) {
      SCOPED_TRACE(testing::Message() << from.record << ':' << from.offset << ' ' << replaces);
      StartOver();
      Sample().AddLevel("Chapter", "");
      ShowRecords(texts);
      const ZWND other = OpenDocument();
      // With this limit, the window can undo a paste of moved text, whereas with 5 or 10 levels
      // the tests above expect Document_CanUndo to be false.
      Document_SetUndoLevels(other, UINT32_MAX);
      ASSERT_DONE(Document_SetBinderPage(other, Sample().otherPage));
      const Texts before = DescribeStoredRecords();
      Document_SetSelection(window_, to.record, to.offset, from.record, from.offset);
      ASSERT_DONE(Document_Cut(window_));
      ASSERT_DONE(Document_Flush(window_));
      // Either replaces the first character or inserts after it, so the undo must handle a paste
      // that deleted text, too.
      Document_SetSelection(other, 0, 1, 0, replaces ? 0 : 1);
      ASSERT_DONE(Document_Paste(other, 0, 1));
      // Copies something else, so the cut text is no longer on the clipboard and can't be taken
      // from there when it has to return.
      Document_SetSelection(other, 0, 0, 0, 1);
      ASSERT_DONE(Document_Copy(other));
      while (Document_CanUndo(other)) ASSERT_DONE(Document_UndoCommand(other));
      Wnd_Destroy(other);
      EXPECT_EQ(DescribeStoredRecords(), before);
    }
  }
}

TEST_F(ClipboardTest, NoteThatWasAddedAfterCutStaysWhenTextReturns) {
  ShowRecords({"{note N}ab{p}cd", "ef"});
  const ZWND other = OpenDocument();
  Document_SetUndoLevels(other, UINT32_MAX);
  ASSERT_DONE(Document_SetBinderPage(other, Sample().otherPage));
  // The cut joins the rest of both records to "af", whose paragraph still has the note N.
  Document_SetSelection(window_, 1, 1, 0, 1);
  ASSERT_DONE(Document_Cut(window_));
  // The new note replaces N after the cut. When the text returns, its old note must not overwrite
  // the later change. The 3 is the length of "new".
  const tagTAVLINKA note{sizeof note, "Note", 3, "new"};
  ASSERT_DONE(Document_SetNote(window_, &note));
  ASSERT_DONE(Document_Flush(window_));
  ASSERT_DONE(Document_Paste(other, 0, 1));
  ASSERT_DONE(Document_UndoCommand(other));
  Wnd_Destroy(other);
  EXPECT_THAT(GetStoredTexts(), ElementsAre("ab|cd|", "ef|"));
  EXPECT_EQ(FlushAndReadRecords()[0].Locate(0).paragraph->note->data, "new");
}

TEST_F(ClipboardTest, MovedHitsReturnToTheirPlaces) {
  Sample().AddLevel("Chapter", "");
  ShowRecords({"cat 1", "{level Chapter}{heading}dog{/heading}", "cat 2", "cow", "cat 3", "cat 4", "end"});
  SampleInfobase target("target.tav");
  target.SetRecords({"z"});
  const ZWND other = OpenDocument();
  Document_SetUndoLevels(other, UINT32_MAX);
  ASSERT_DONE(Document_SetBinderPage(other, target.page));
  const Texts before = DescribeStoredRecords();
  Sample().RunQuery("cat");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS));
  // The second cut removes text around the position of the first one.
  for (const auto& [from, to] : {std::pair<Position, Position>{{1, 0}, {2, 0}}, {{0, 2}, {1, 3}}}) {
    Document_SetSelection(window_, to.record, to.offset, from.record, from.offset);
    ASSERT_DONE(Document_Cut(window_));
    ASSERT_DONE(Document_Paste(other, 0, 1));
  }
  while (Document_CanUndo(other)) ASSERT_DONE(Document_UndoCommand(other));
  Wnd_Destroy(other);
  EXPECT_EQ(DescribeStoredRecords(), before);
}

TEST_F(ClipboardTest, MovedTextReturnsToItsRecordEvenIfThatIsHidden) {
  ShowRecords({"a", "b c", "cat and dog"});
  const ZWND other = OpenDocument();
  Document_SetUndoLevels(other, UINT32_MAX);
  ASSERT_DONE(Document_SetBinderPage(other, Sample().otherPage));
  const Texts before = DescribeStoredRecords();
  // Cuts "b " from the second record. The query then hides that record, as it doesn't contain
  // "cat".
  Document_SetSelection(window_, 1, 2, 1, 0);
  ASSERT_DONE(Document_Cut(window_));
  Sample().RunQuery("cat");
  ASSERT_DONE(Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS));
  // Selects "and dog" in the only visible record. The returning text must neither replace this
  // selection nor go to the visible record instead of its own.
  Document_SetSelection(window_, 0, 11, 0, 4);
  ASSERT_DONE(Document_Paste(other, 0, 1));
  ASSERT_DONE(Document_UndoCommand(other));
  Wnd_Destroy(other);
  EXPECT_EQ(DescribeStoredRecords(), before);
}

TEST_F(ClipboardTest, PastesDefinitionsAndPicturesButNoLinksIntoOtherInfobase) {
  Sample().AddLevel("Chapter", "bold=1");
  Sample().AddCharStyle("Loud", "bold=1");
  Sample().AddField("Name", "");
  Sample().AddGroup("Some");
  Sample().AddPicture("Sun", 1440, 960);
  ShowRecords(
      {"{level Chapter}{group Some}{note N}{style Loud}{field Name}A{/field Name}{/style}{picture Sun}{link "
       "Jump j}B{/link}",
       "C"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  SampleInfobase target("target.tav");
  // Has the same name but another size, so the pasted picture must be added as "Sun 1" instead of
  // using this one.
  target.AddPicture("Sun", 100, 100);
  target.SetRecords({"z"});
  PasteInto(target);

  const Fragment records = ReadPageRecords(target.page);
  // "@" stands for the picture. The end of the last record wasn't selected, so "C" joins the "z"
  // that was there.
  ASSERT_THAT(DescribeTexts(records), ElementsAre("A@B|", "Cz|"));
  const auto name = [&](auto get, const tagTAVID& id) { return GetName(target, get, id); };
  EXPECT_EQ(name(Tav_GetLevelNameA, records[0].level), "Chapter");
  EXPECT_EQ(name(Tav_GetGroupNameA, records[0].groups.at(0)), "Some");
  EXPECT_EQ(name(Tav_GetCharStyleNameA, records[0].Locate(0).run->attributes->style), "Loud");
  EXPECT_EQ(name(Tav_GetFieldNameA, records[0].Locate(0).run->attributes->fields.at(0)), "Name");
  EXPECT_EQ(name(Tav_GetObjectNameA, records[0].Locate(1).run->object->id), "Sun 1");
  EXPECT_FALSE(records[0].Locate(2).run->link);
  EXPECT_TRUE(records[0].Locate(0).paragraph->note);
}

TEST_F(ClipboardTest, PastesDefinitionsUsedInNotes) {
  Sample().AddField("Note", "");
  Sample().AddCharStyle("Loud", "bold=1");
  Sample().AddPicture("Sun", 1440, 960);
  const Names& names = Sample().names;
  // The field, style and picture are used only inside the note's stored text. They have to be
  // found there when copying, and their IDs have to be changed there when pasting.
  ShowRecords(
      {"{note " + QuoteBytes(MakeStoredText("{field Note}{style Loud}N{picture Sun}", names)) + "}a", "b"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  SampleInfobase target("target.tav");
  // Gives the target a style and a picture of its own, so IDs taken over unchanged could refer to
  // these instead.
  target.AddCharStyle("Other", "");
  target.AddPicture("Moon", 100, 100);
  target.SetRecords({"z"});
  PasteInto(target);

  const Fragment records = ReadPageRecords(target.page);
  const LinkPtr note = records[0].Locate(0).paragraph->note;
  ASSERT_TRUE(note);
  const Record text = ParseStoredText(note->content).value();
  ASSERT_EQ(DescribeText(text), "N@|");
  const auto& attributes = *text.Locate(0).run->attributes;
  ASSERT_EQ(attributes.fields.size(), 1);
  EXPECT_EQ(GetName(target, Tav_GetFieldNameA, attributes.fields[0]), "Note");
  EXPECT_EQ(GetName(target, Tav_GetCharStyleNameA, attributes.style), "Loud");
  EXPECT_EQ(GetName(target, Tav_GetObjectNameA, text.Locate(1).run->object->id), "Sun");
}

TEST_F(ClipboardTest, TextCopiedFromNotesAndPopupsLeavesTheirFields) {
  for (const char* name : {"Note", "Popup", "Price"}) Sample().AddField(name, "");
  // Only "b" is in the field Price. The fields Note and Popup are dropped from the copy, so "a"
  // and "c" arrive without fields and "b" keeps Price alone.
  ShowRecords({"{field Note}a{field Price}b{/field Price}{/field Note}{field Popup}c", "d"});
  Document_SetSelection(window_, 0, 3, 0, 0);
  ASSERT_DONE(Document_Copy(window_));
  SetCaret(1, 0);
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  const Record pasted = FlushAndReadRecords()[1];
  ASSERT_EQ(DescribeText(pasted), "abcd|");
  for (const uint32_t offset : {0, 2}) EXPECT_THAT(pasted.Locate(offset).run->attributes->fields, IsEmpty());
  EXPECT_THAT(pasted.Locate(1).run->attributes->fields, ElementsAre(Sample().names.at("Price")));
}

TEST_F(ClipboardTest, NoteStaysWithTextBeforePastedParagraphs) {
  ShowRecords({"{note N}a", "{table}{note N}a{/table}", "b{p}c", "b", "c"});
  const Texts first = DescribeStoredRecords();
  for (const bool isInOneRecord : {true, false}) {
    for (const uint32_t target : {0, 1}) {
      // Both ranges give the paragraphs "b" and "c", once from one record and once from two.
      // Pasted after the "a", the "b" joins its paragraph and the note stays there, not at "c".
      if (isInOneRecord)
        Document_SetSelection(window_, 2, 3, 2, 0);
      else
        Document_SetSelection(window_, 4, 1, 3, 0);
      ASSERT_DONE(Document_Copy(window_));
      SetCaret(target, 1);
      ASSERT_DONE(Document_Paste(window_, 0, 1));
      std::string pasted;
      for (const Record& record : FlushAndReadRecords()) pasted += DescribeRecord(record);
      EXPECT_THAT(pasted, HasSubstr("N}ab|\nc|\n"));
      UndoAll();
      EXPECT_EQ(DescribeStoredRecords(), first);
    }
  }
}

TEST_F(ClipboardTest, PastesOnlyLinksWithExistingTargetIntoCopyOfInfobase) {
  for (const char* name : {"here", "gone"}) Sample().AddDestination(name);
  ShowRecords({"a"});
  // The copied file has the same IDs, so the following renames give a known ID another name in the
  // copy.
  std::filesystem::copy("sample.tav", "copy.tav");
  SampleInfobase copy("copy.tav", SampleInfobase::Existing{});
  RequireSuccess(Tav_RenameDestinationA(copy.infobase, "here", "other"));
  RequireSuccess(Tav_RenameDestinationA(copy.infobase, "gone", "here"));
  const auto jump = [&](const char* name) {
    return "{link Jump " + QuoteBytes(JumpTo(Sample().names.at(name))) + "}";
  };
  Sample().InsertRecordAfter(0, jump("here") + "b" + jump("gone") + "c{/link}");
  Document_SetSelection(window_, 1, 2, 1, 0);
  ASSERT_DONE(Document_Copy(window_));
  PasteInto(copy);
  const Record pasted = ReadPageRecords(copy.page)[0];
  ASSERT_EQ(DescribeText(pasted), "bca|");
  ASSERT_TRUE(pasted.Locate(0).run->link);
  // The target is found by its name. The link on "b" leads to "here", which in the copy is the
  // name of the destination with the ID of "gone". No destination there is called "gone" any more,
  // so "c" loses its link.
  EXPECT_EQ(pasted.Locate(0).run->link->data, JumpTo(Sample().names.at("gone")));
  EXPECT_FALSE(pasted.Locate(1).run->link);
}

TEST_F(ClipboardTest, PastedTextKeepsFieldsAndFormatsThatWereRenamed) {
  Sample().AddField("Author", "");
  Sample().AddCharStyle("Loud", "bold=1");
  Sample().AddHighlighter("Red", "");
  ShowRecords({"{field Author}{style Loud}{highlighter Red}a"});
  Document_SetSelection(window_, 0, 1, 0, 0);
  ASSERT_DONE(Document_Copy(window_));
  tagTAV* const infobase = Sample().infobase;
  // Within one infobase, the definitions must be recognized by their IDs, because the names at the
  // time of copying are outdated. This is the opposite of pasting into a copy of the infobase.
  RequireSuccess(Tav_RenameFieldA(infobase, "Author", "Writer"));
  RequireSuccess(Tav_RenameCharStyleA(infobase, "Loud", "Strong"));
  RequireSuccess(Tav_CommitA(infobase, nullptr, nullptr));
  {
    // The highlighter is renamed through another connection, so this change arrives only with the
    // refresh below.
    const SampleInfobase other("sample.tav", SampleInfobase::Existing{});
    RequireSuccess(Tav_RenameHighlighterA(other.infobase, "Red", "Pink"));
    RequireSuccess(Tav_CommitA(other.infobase, nullptr, nullptr));
  }
  RequireSuccess(Tav_RefreshInfobase(infobase));
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  const CharAttributes attributes = *FlushAndReadRecords()[0].Locate(0).run->attributes;
  EXPECT_THAT(attributes.fields, ElementsAre(Sample().names.at("Author")));
  EXPECT_EQ(attributes.style, Sample().names.at("Loud"));
  EXPECT_EQ(attributes.highlighter, Sample().names.at("Red"));
}

TEST_F(ClipboardTest, PastedTextKeepsFieldNameIfCopyOfInfobaseHasReplacedOriginal) {
  {
    SampleInfobase original("book.tav");
    original.AddField("Author", "");
    original.SetRecords({"{field Author}a"});
    std::filesystem::copy("book.tav", "copy.tav");
    ASSERT_DONE(Document_SetBinderPage(window_, original.page));
    SelectAll();
    ASSERT_DONE(Document_Copy(window_));
    // Releases the page before the infobase is closed at the end of the block. The file can then
    // be overwritten.
    ASSERT_DONE(Document_SetBinderPage(window_, nullptr));
  }
  std::filesystem::copy("copy.tav", "book.tav", std::filesystem::copy_options::overwrite_existing);
  SampleInfobase copy("book.tav", SampleInfobase::Existing{});
  // The file has the same path, and its field still has the same ID but another meaning. If path
  // and ID were enough to recognize the infobase, the text would get the field "Color".
  RequireSuccess(Tav_RenameFieldA(copy.infobase, "Author", "Color"));
  PasteInto(copy);
  const Record pasted = ReadPageRecords(copy.page)[0];
  const auto& fields = pasted.Locate(0).run->attributes->fields;
  ASSERT_EQ(fields.size(), 1);
  EXPECT_EQ(GetName(copy, Tav_GetFieldNameA, fields[0]), "Author");
}

TEST_F(ClipboardTest, QueryLinksReferToSameItemsAfterPasting) {
  Sample().AddGroup("Mine");
  ShowRecords({"a"});
  std::filesystem::copy("sample.tav", "copy.tav");
  SampleInfobase copy("copy.tav", SampleInfobase::Existing{});
  RequireSuccess(Tav_RenameGroupA(copy.infobase, "Mine", "Other"));
  copy.AddGroup("Kept");
  std::string query(100, '\0');
  auto size = static_cast<uint32_t>(query.size());
  // The size is the capacity of the buffer on input and the length of the encoded query on output.
  ASSERT_DONE(Query_EncodeA(Sample().infobase, "[Group\tMine]", query.data(), &size));
  // The query is encoded before the group is renamed, and it is expected to follow the group:
  // decoded in the sample infobase, it now reads "Kept". In the copy, the same group is called
  // "Other" and another one "Kept", so the pasted query must be matched by name.
  RequireSuccess(Tav_RenameGroupA(Sample().infobase, "Mine", "Kept"));
  const std::vector<uint8_t> data =
      common::WriteLinkData({.type = common::LinkType::kQuery, .query = query.substr(0, size)}).value();
  Sample().InsertRecordAfter(
      0,
      "{link Query " + QuoteBytes({reinterpret_cast<const char*>(data.data()), data.size()}) + "}b{/link}");
  Document_SetSelection(window_, 1, 1, 1, 0);
  ASSERT_DONE(Document_Copy(window_));
  const auto getQuery = [&](const SampleInfobase& infobase, uint32_t record) {
    const LinkPtr link = ReadPageRecords(infobase.page)[record].Locate(0).run->link;
    const std::string stored = link ? common::ReadLinkData(link->ToApiStruct())->query : "";
    // Reuses the outer buffer for the decoded text, which ends at its first zero.
    EXPECT_EQ(Query_DecodeA(infobase.infobase, stored.data(), static_cast<uint32_t>(stored.size()),
                            query.data(), static_cast<uint32_t>(query.size()), 0),
              0);
    return std::string(query.c_str());
  };
  for (SampleInfobase* const target : {&copy, &Sample()}) {
    PasteInto(*target);
    EXPECT_EQ(getQuery(*target, 0), "[Group\tKept]");
  }

  ASSERT_DONE(Document_SetBinderPage(window_, Sample().page));
  Select(0, 1);
  ASSERT_DONE(Document_Copy(window_));
  // The group gets a new name between copying and pasting in the same infobase. Here the ID must
  // decide, or the query would look for a group "Kept" that is gone.
  RequireSuccess(Tav_RenameGroupA(Sample().infobase, "Kept", "Renamed"));
  SetCaret(1, 0);
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  ASSERT_DONE(Document_Flush(window_));
  EXPECT_EQ(getQuery(Sample(), 1), "[Group\tRenamed]");
}

TEST_F(ClipboardTest, CopyingDoesNotMoveDestinationsAndBookmarks) {
  Sample().AddDestination("Here");
  Sample().AddBookmark("Mine");
  const Names& names = Sample().names;
  ShowRecords({"a", "{dest Here}one {bookmark Mine}two", "z"});
  // Jumps to the destination and to the bookmark and describes where the caret lands, or gives
  // "none" if the jump fails.
  const auto places = [&] {
    FlushAndReadRecords();
    const auto place = [&](auto go, const char* name) {
      return go(window_, &names.at(name)) == ZRCTRL_OK ? DescribeCaret() : "none";
    };
    return place(Document_FirstDestination, "Here") + " " + place(Document_FirstBookmark, "Mine");
  };
  const auto take = [&](int32_t (*how)(ZWND)) {
    Document_SetSelection(window_, 1, 7, 1, 0);
    ASSERT_DONE(how(window_));
  };
  const auto paste = [&](uint32_t record) {
    SetCaret(record, 0);
    ASSERT_DONE(Document_Paste(window_, 0, 1));
  };
  take(Document_Copy);
  paste(0);
  EXPECT_EQ(places(), "1:0 1:4");
  // Paste over the original text, which has the destination and the bookmark.
  Document_SetSelection(window_, 1, 7, 1, 0);
  // The copy replaces the very text that has both marks. They must stay there although their text
  // is deleted in the same step.
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  EXPECT_EQ(places(), "1:0 1:4");
  take(Document_Cut);
  EXPECT_EQ(places(), "none none");
  // Only the first paste after a cut takes the marks along. The paste after it is a copy, so they
  // stay in record 2.
  paste(2);
  EXPECT_EQ(places(), "2:0 2:4");
  paste(0);
  EXPECT_EQ(places(), "2:0 2:4");
  EXPECT_THAT(GetStoredTexts(), ElementsAre("one twoone twoa|", "|", "one twoz|"));
}

// Describes each character and its link, with names instead of IDs.
std::string DescribeContent(const SampleInfobase& in, const Record& record, uint32_t length, bool withLinks);

// Lists the names of the formats, fields, object and link of one run. It and the overload for
// records call each other, because a popup contains text of its own, which is why that one is
// declared first.
std::string DescribeContent(const SampleInfobase& in, const Run& run, bool withLinks) {
  const auto name = [&](auto get, const tagTAVID& id) {
    char text[TAV_NAME_SIZE] = "";
    if (!IsNone(id)) RequireSuccess(get(in.infobase, &id, text));
    return text + " "s;
  };
  const CharAttributes& attributes = *run.attributes;
  std::string meaning =
      name(Tav_GetHighlighterNameA, attributes.highlighter) + name(Tav_GetCharStyleNameA, attributes.style);
  for (const tagTAVID& field : attributes.fields) meaning += name(Tav_GetFieldNameA, field);
  if (run.object) meaning += name(Tav_GetObjectNameA, run.object->id);
  if (!run.link || !withLinks) return meaning;
  meaning += run.link->type + name(Tav_GetLinkStyleNameA, attributes.linkStyle);
  if (run.link->type == "Jump")
    return meaning + name(Tav_GetDestinationNameA, common::ReadLinkData(run.link->ToApiStruct())->id);
  // Any link other than a jump is taken for a popup, whose content is stored text.
  const Record opened = ParseStoredText(run.link->content).value();
  return meaning + DescribeContent(in, opened, opened.Length(), withLinks);
}

std::string DescribeContent(const SampleInfobase& in, const Record& record, uint32_t length, bool withLinks) {
  std::string meaning;
  for (uint32_t offset = 0; offset < length; ++offset)
    meaning +=
        DescribeText(record)[offset] + DescribeContent(in, *record.Locate(offset).run, withLinks) + "\n";
  return meaning;
}

TEST_F(ClipboardTest, RandomTextKeepsItsMeaningWhenPasted) {
  ShowRecords({"a"});
  std::filesystem::copy("sample.tav", "copy.tav");
  SampleInfobase copy("copy.tav", SampleInfobase::Existing{}), other("other.tav");
  const uint32_t seed = platform::GetTestSeed();
  // Shows the seed with a failure, so the same random text can be made again.
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  for (SampleInfobase* const infobase : {&Sample(), &copy, &other}) {
    Texts numbers = {"0", "1", "2", "3"};
    // The copy was made before any of these definitions existed. They are added to each infobase
    // in a different random order, so equal names needn't have equal IDs.
    std::ranges::shuffle(numbers, random);
    // This infobase gets only two of the four sets, so pasting must match some definitions and add
    // others.
    if (infobase == &other) numbers.resize(2);
    for (const std::string& number : numbers) {
      infobase->AddHighlighter(("pen" + number).c_str(), "bold=1");
      infobase->AddCharStyle(("style" + number).c_str(), "bold=1");
      infobase->AddField(("field" + number).c_str(), "bold=1");
      infobase->AddLinkStyle(("link" + number).c_str(), "bold=1");
      // The width depends on the digit, so pictures with the same name are equally large in each
      // infobase and can be recognized as the same.
      infobase->AddPicture(("picture" + number).c_str(), 900 + number[0], 900);
      infobase->AddDestination(("place" + number).c_str());
    }
  }
  other.SetRecords({"a"});
  const Names& names = Sample().names;
  const std::function<std::string(int, bool)> markup = [&](int pieces, bool opens) {
    std::string text;
    while (pieces-- > 0) {
      const std::string number(1, static_cast<char>('0' + random() % 4));
      // The array is built anew for each piece, including a popup with random text of its own that
      // may not be chosen. The inner call passes false, so popups contain no popups and the
      // recursion ends.
      const std::string choices[] = {
          "{highlighter pen" + number + "}",
          "{style style" + number + "}",
          "{/style}",
          "{field field" + number + "}",
          "{/field field" + number + "}",
          "{picture picture" + number + "}",
          "{link Jump " + QuoteBytes(JumpTo(names.at("place" + number))) + " link" + number + "}",
          "{/link}",
          opens ? "{popup " + QuoteBytes(MakeStoredText(markup(5, false), names)) + "}" : "b",
      };
      text += choices[random() % std::size(choices)] + "c";
    }
    return text;
  };
  Sample().InsertRecordAfter(0, markup(60, true));
  const Record copied = ReadPageRecords(Sample().otherPage)[1];
  // Leaves out the end of the paragraph, so the text is pasted into the target's first record,
  // before its "a". Only this many characters are compared.
  const uint32_t length = copied.Length() - 1;
  Document_SetSelection(window_, 1, length, 1, 0);
  ASSERT_DONE(Document_Copy(window_));
  for (SampleInfobase* const infobase : {&copy, &other}) {
    PasteInto(*infobase);
    // Links are compared only in the copy of the infobase.
    const bool isCopy = infobase == &copy;
    EXPECT_EQ(DescribeContent(*infobase, ReadPageRecords(infobase->page)[0], length, isCopy),
              DescribeContent(Sample(), copied, length, isCopy));
  }
}

TEST_F(ClipboardTest, LinksInPicturesKeepTheirTargetsInOtherInfobase) {
  for (const char* name : {"Plan", "Map", "Back"}) Sample().AddPicture(name, 1440, 960);
  for (const char* name : {"here", "gone"}) Sample().AddDestination(name);
  // The two pictures link to each other, so neither can be finished before the ID of the other is
  // known.
  SetLinks(Sample(), "Map", {"Plan", "Back", "here", "gone"});
  SetLinks(Sample(), "Back", {"Map"});
  ShowRecords({"{picture Map}{picture Back}{picture Plan}"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  SampleInfobase target("target.tav");
  for (const char* name : {"other", "here"}) target.AddDestination(name);
  target.AddPicture("Plan", 100, 100);
  target.AddPicture("Map", 1440, 960);
  // This "Map" has the size of the copied one but other links, so it must not be taken for the
  // same picture.
  SetLinks(target, "Map", {"other"});
  target.SetRecords({"z"});
  // The second paste has to recognize the pictures that the first one added, including their
  // changed links, and use them again.
  for (int time = 0; time < 2; ++time) {
    PasteInto(target);
    const Record pasted = ReadPageRecords(target.page)[0];
    const tagTAVID map = pasted.Locate(0).run->object->id, back = pasted.Locate(1).run->object->id;
    EXPECT_EQ(GetName(target, Tav_GetObjectNameA, map), "Map 1");
    // "Plan" was renamed because the target's picture has another size. "here" exists in the
    // target and is found by name, while "gone" has no counterpart there and gives an empty name.
    EXPECT_THAT(GetTargets(target, map), ElementsAre("Plan 1", "Back", "here", ""));
    EXPECT_THAT(GetTargets(target, back), ElementsAre("Map 1"));
  }
  EXPECT_THAT(GetTargets(target, target.names.at("Map")), ElementsAre("other"));
}

TEST_F(ClipboardTest, KeepsNextStylesAndDamagedDefinitionsChangeNoText) {
  Sample().AddLevel("Chapter", "bold=1");
  Sample().AddParaStyle("Body", "");
  Sample().AddParaStyle("Lead", "italic=1", "tab=720:0");
  Sample().AddField("Name", "");
  Sample().AddPicture("Sun", 1440, 960);
  const tagTAVSTYLE next{sizeof next, 2, Sample().names.at("Body")};
  RequireSuccess(Tav_WriteParaStyleA(Sample().infobase, &Sample().names.at("Lead"), &next,
                                     &DefaultParaFormat(), &DefaultCharFormat()));
  ShowRecords(
      {"{level Chapter}{parastyle Lead}{field Name}a{/field Name}{p}{parastyle Body}{picture Sun}", "b"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  const std::string whole = *Clip_GetData(private_);
  SampleInfobase target("target.tav");
  target.SetRecords({"z"});
  ASSERT_DONE(Document_SetBinderPage(window_, target.page));
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  tagTAVID lead, body;
  tagTAVSTYLE style{sizeof style};
  auto paragraph = EmptyFormat<tagTAVPARA>();
  auto character = EmptyFormat<tagTAVCHARA>();
  RequireSuccess(Tav_GetParaStyleIDA(target.infobase, "Lead", &lead));
  RequireSuccess(Tav_GetParaStyleIDA(target.infobase, "Body", &body));
  RequireSuccess(Tav_ReadParaStyleA(target.infobase, &lead, &style, &paragraph, &character));
  // The ID of the following style must be that of "Body" in the target, not the one from the
  // sample infobase.
  EXPECT_EQ(style.next, body);
  UndoAll();

  std::mt19937 random(1);
  uint32_t lengthOfTokens = 0;
  // The length of the tokens is at offset 16 and the tokens begin at 20. With 17 bytes of tokens,
  // the definitions would begin at 37. The loop damages only these, so the text itself stays
  // readable.
  std::memcpy(&lengthOfTokens, &whole[16], sizeof lengthOfTokens);
  for (size_t at = 20 + lengthOfTokens; at < whole.size() && !HasFailure(); at += 1 + random() % 3) {
    std::string mutated = whole;
    mutated[at] = static_cast<char>(random());
    // Tries the data cut off at this place and the data with one changed byte. A rejected paste
    // must leave nothing to undo, and an accepted one must be undoable down to the single "z".
    for (const std::string& data : {whole.substr(0, at), mutated}) {
      Offer(private_, data);
      const int32_t code = Document_Paste(window_, private_, 1);
      EXPECT_EQ(code == 0, Document_CanUndo(window_) != 0) << at;
      UndoAll();
      EXPECT_THAT(GetVisibleTexts(), ElementsAre("z")) << at;
    }
  }
  EXPECT_EQ(Document_SetBinderPage(window_, nullptr), 0);
  RequireSuccess(Tav_CommitA(target.infobase, nullptr, nullptr));
}

TEST_F(ClipboardTest, ExchangesPicturesWithOtherPrograms) {
  ShowRecords({"ab"});
  // Six equal pixels are a picture of 3 by 2.
  const std::vector<uint32_t> pixels(6, 0xFF336699);
  Offer(CF_BITMAP, Picture::FromPixels({3, 2}, pixels).ToPng());
  SetCaret(0, 1);
  EXPECT_TRUE(Document_CanPaste(window_, 0, 1));
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("a@b|"));
  DrawingRecorder paper({600, 600});
  ASSERT_DONE(Document_Print(window_, paper.GetSurface(), 1, 0, 0, DOCUMENT_END, 0, nullptr, nullptr));
  EXPECT_THAT(paper.Lines(), Contains(testing::StartsWith("picture")));
  // Replaces the picture on the clipboard, so the one found below can only come from the cut.
  Offer(CF_TEXT, "other");
  Select(1, 2);
  ASSERT_DONE(Document_Cut(window_));
  ASSERT_TRUE(Clip_HasFormat(CF_BITMAP));
  EXPECT_EQ(Picture::FromBytes(*Clip_GetData(CF_BITMAP)).Pixels(), pixels);
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("a@b|"));
  Save();
}

TEST_F(ClipboardTest, AvoidsNamesThatAnotherUserIsAdding) {
  Sample().AddCharStyle("Stress", "bold=1");
  Sample().AddPicture("Sun", 1440, 960);
  ShowRecords({"{style Stress}a{picture Sun}b"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  // The temporary object creates the file with one record and closes it at the end of the
  // statement. The two connections below then open the same file.
  SampleInfobase("target.tav").SetRecords({"z"});
  SampleInfobase target("target.tav", SampleInfobase::Existing{}),
      theirs("target.tav", SampleInfobase::Existing{});
  // These additions aren't committed until the end of the test, so the names are in use but the
  // window's connection hasn't received them.
  theirs.AddCharStyle("Stress", "italic=1");
  theirs.AddPicture("Sun", 100, 100);
  tagTAVOBJECT* file = nullptr;
  RequireSuccess(Tav_CreateObjectA(theirs.infobase, "Ole", "OLE1", TAVOBJECT_WRITE, nullptr, nullptr, &file));
  RequireSuccess(Tav_CloseObject(file));

  ASSERT_DONE(Document_SetBinderPage(window_, target.page));
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  std::ofstream("letter.txt") << "Dear reader";
  const tagOLEREQUEST request{sizeof request, OLEREQUEST_FROM_FILE, "letter.txt"};
  SetCaret(0, 0);
  ASSERT_DONE(Document_InsertObject(window_, &request, nullptr));
  ASSERT_DONE(Document_SetBinderPage(window_, nullptr));
  const Record pasted = ReadPageRecords(target.page)[0];
  EXPECT_EQ(DescribeText(pasted).substr(0, 4), "@a@b");
  // "OLE1" is in use by the other connection, so the object gets the next number, and the picture
  // becomes "Sun 1". The style is left out instead: the "a" arrives without one. Both commits at
  // the end must succeed.
  EXPECT_EQ(GetName(target, Tav_GetObjectNameA, pasted.Locate(0).run->object->id), "OLE2");
  EXPECT_EQ(GetName(target, Tav_GetObjectNameA, pasted.Locate(2).run->object->id), "Sun 1");
  EXPECT_EQ(pasted.Locate(1).run->attributes->style, tagTAVID{});
  RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
  RequireSuccess(Tav_CommitA(target.infobase, nullptr, nullptr));
}

TEST_F(ClipboardTest, PastesCellsAsParagraphs) {
  ShowRecords({"{table}a{c}{cell rows=2}b{r}c{/table}d", "e"});
  // Offset 4 is "c" in the second row, so the selection is the first column. Its two cells become
  // two paragraphs in front of "e".
  Select(0, 4);
  ASSERT_DONE(Document_Copy(window_));
  EXPECT_EQ(Clip_GetData(CF_TEXT), "a\nc\n");
  SetCaret(1, 0);
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  EXPECT_EQ(GetStoredTexts()[1], "a|c|e|");
  UndoAll();
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  // Offset 2 is in the cell with "b". Tables aren't nested, so the copied cells arrive there as
  // paragraphs, and the final "e" joins the "b".
  SetCaret(0, 2);
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  EXPECT_THAT(GetStoredTexts(), ElementsAre("[a;a|b|c|d|eb;c]d|", "e|"));
}

TEST_F(ClipboardTest, CutCellsReturnToTheirCellsOnlyWhereTheyWereCut) {
  for (const char* name : {"Mine", "Other"}) Sample().AddBookmark(name);
  ShowRecords({"x", "{table}a{c}{note N}b{r}{bookmark Mine}c{c}{bookmark Other}d{p}e{/table}f"});
  const Texts before = DescribeStoredRecords();
  // Offsets 2 to 6 reach from "b" to "d", the second column. Cutting empties its cells but leaves
  // them in the table.
  const auto cutSecondColumn = [&] {
    Document_SetSelection(window_, 1, 6, 1, 2);
    ASSERT_DONE(Document_Cut(window_));
    EXPECT_EQ(GetStoredTexts()[1], "[a;;c;]f|");
  };
  cutSecondColumn();
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  EXPECT_EQ(DescribeStoredRecords(), before);
  EXPECT_EQ(DescribeCaret(), "1:3");
  UndoAll();
  EXPECT_EQ(DescribeStoredRecords(), before);
  cutSecondColumn();
  // Away from the place of the cut, the cells have no cells to return to, so they are pasted as
  // paragraphs into the first cell.
  SetCaret(1, 0);
  ASSERT_DONE(Document_Paste(window_, 0, 1));
  EXPECT_EQ(GetStoredTexts()[1], "[b|d|e|a;;c;]f|");
}

TEST_F(ClipboardTest, DamagedDataIsRejectedOrPastedCompletely) {
  ShowRecords(
      {"{para tab=1440:2}{link Jump j}a{/link}{p}{table cols=1440}{cell rows=2}b{c}c{r}d{/table}e", "f"});
  SelectAll();
  ASSERT_DONE(Document_Copy(window_));
  const std::string whole = *Clip_GetData(private_);
  const Texts first = DescribeStoredRecords();
  std::mt19937 random(1);
  // Damages every position, including the header. A paste must either fail and change nothing or
  // succeed as one change that can be undone, so the records are compared in both cases, but
  // undone only after success.
  for (size_t at = 0; at < whole.size(); ++at) {
    std::string mutated = whole;
    mutated[at] = static_cast<char>(random());
    for (const std::string& data : {whole.substr(0, at), mutated}) {
      Offer(private_, data);
      SetCaret(1, 0);
      const int32_t code = Document_Paste(window_, private_, 1);
      ASSERT_GE(code, 0);
      if (code == 0) UndoAll();
      ASSERT_EQ(DescribeStoredRecords(), first) << at;
    }
  }
}

// Wraps the search function so that a test can run code of its own in the middle of a search
// through onRecord_.
class SearchTest : public EditingTest {
 protected:
  int32_t Find(const char* text, const char* replacement, uint32_t mode) {
    // The two zeros turn off whole words and matching case. The callback can't capture anything
    // because it is passed as a plain function pointer, so the fixture comes in through the last
    // member. It returns 0 to let the search go on.
    const tagDOCUMENTFINDA request{text,
                                   replacement,
                                   0,
                                   0,
                                   mode,
                                   [](void* self) -> int32_t {
                                     if (const auto& react = static_cast<SearchTest*>(self)->onRecord_)
                                       react();
                                     return 0;
                                   },
                                   this};
    return Document_FindReplaceA(window_, &request, &found_);
  }

  // Receives whether a match was found and is selected, even when the call returns an error code.
  int32_t found_ = 0;
  std::function<void()> onRecord_;
};

TEST_F(SearchTest, ReplacingMatchesCaseAndKeepsHiddenText) {
  ShowRecords({"usa Usa USA u{char hidden=1}X{char}sa", "0000"});
  EXPECT_EQ(Find("usa", "canada", DOCUMENT_FIND), 0);
  EXPECT_EQ(DescribeCaret(), "0:0-0:3");
  // Replaces the selected match and selects the next one. "canada " takes 7 characters, so that is
  // at 0:7.
  EXPECT_EQ(Find("usa", "canada", DOCUMENT_REPLACE), 0);
  EXPECT_EQ(DescribeCaret(), "0:7-0:10");
  // Reaching the end is reported as ZRCTRL_NO_DATA even though matches were replaced. The
  // replacement follows the case of each match, and the hidden X stays behind the first letter.
  EXPECT_EQ(Find("usa", "canada", DOCUMENT_REPLACE_ALL), ZRCTRL_NO_DATA);
  SetCaret(0, 0);
  // The search continues after the replacement: four zeros are two matches and become "00", not
  // "0".
  EXPECT_EQ(Find("00", "0", DOCUMENT_REPLACE_ALL), ZRCTRL_NO_DATA);
  EXPECT_THAT(GetStoredTexts(), ElementsAre("canada Canada CANADA cXanada|", "00|"));
}

TEST_F(SearchTest, FindsByCaseAndWholeWordWithinOneRecord) {
  ShowRecords({"Carpet car. 5{_}mg en", "d CAR O\x92Neill"});
  const std::string tooLong(DOCUMENT_MAX_FIND_TEXT + 1, 'x');
  // A normal space finds the one written {_}, and a straight apostrophe in a word finds the
  // typographic one, but not when it is searched alone. "end" would need the end of one record and
  // the start of the next, so it isn't found and the caret goes to the end. If the callback stops
  // the search, the caret is left at the start of the second record.
  const std::tuple<tagDOCUMENTFINDA, int32_t, const char*> cases[] = {
      {{.find = "car"}, 0, "0:0-0:3"},
      {{.find = "car", .wholeWord = 1}, 0, "0:7-0:10"},
      {{.find = "CAR", .matchCase = 1}, 0, "1:2-1:5"},
      {{.find = "5 mg"}, 0, "0:12-0:16"},
      {{.find = "O'Neill", .matchCase = 1}, 0, "1:6-1:13"},
      {{.find = "'"}, ZRCTRL_NO_DATA, "1:13"},
      {{.find = "end"}, ZRCTRL_NO_DATA, "1:13"},
      {{.find = "end", .stop = [](void*) { return 1; }}, 0, "1:0"},
      {{.find = ""}, 0, "0:0"},
      {{.find = tooLong.c_str()}, ZRCTRL_FAILED, "0:0"}};
  // The request is copied, not bound by reference, because the mode is filled in here.
  for (auto [request, code, caret] : cases) {
    SetCaret(0, 0);
    request.mode = DOCUMENT_FIND;
    EXPECT_EQ(Document_FindReplaceA(window_, &request, &found_), code) << request.find;
    EXPECT_EQ(DescribeCaret(), caret) << request.find;
    EXPECT_EQ(found_, Document_IsSelection(window_)) << request.find;
  }
}

TEST_F(SearchTest, SpellingCheckStopsAtWordThatCannotBeReplaced) {
  ShowRecords({"teh", "teh"});
  RequireSuccess(Tav_LockPageRecords(Sample().otherPage, 1, 1));
  // A word with an automatic replacement is corrected even though the mode is only to find. In the
  // locked record this fails, and the word stays selected so that the user sees where.
  const tagDOCUMENTSPELLA request{.mode = DOCUMENT_FIND,
                                  .replacementFor = [](void*, const char*) { return "the"; }};
  EXPECT_EQ(Document_SpellCheckA(window_, &request, &found_), ZRCTRL_FAILED);
  EXPECT_EQ(found_, 1);
  EXPECT_EQ(DescribeCaret(), "1:0-1:3");
  EXPECT_THAT(GetStoredTexts(), ElementsAre("the|", "teh|"));
}

TEST_F(SearchTest, ReplaceAllSkipsLockedRecordsAndCallbackCanDestroyWindow) {
  ShowRecords({"a", "a", "a"});
  RequireSuccess(Tav_LockPageRecords(Sample().otherPage, 1, 1));
  // The locked record gives an error at the end but doesn't stop the replacement, so the third
  // record is changed, too.
  EXPECT_EQ(Find("a", "b", DOCUMENT_REPLACE_ALL), ZRCTRL_FAILED);
  EXPECT_THAT(GetStoredTexts(), ElementsAre("b|", "a|", "b|"));
  SetCaret(0, 0);
  // The search has to notice after the callback that its window is gone and end without a match.
  onRecord_ = [this] { Wnd_Destroy(window_); };
  EXPECT_EQ(Find("a", "", DOCUMENT_FIND), 0);
  EXPECT_EQ(found_, 0);
}

TEST_F(SearchTest, ReplacesTextChangedByOthersAtSecondAttempt) {
  char word[] = "dog";
  const tagDOCUMENTSPELLA spelling{
      .word = word, .mode = DOCUMENT_REPLACE, .isCorrect = [](void*, const char* text) -> int32_t {
        return !platform::EqualNoCase(text, "cat");
      }};
  // The three ways to replace must behave alike. Each runs against each of the three changed
  // texts, so there are nine runs.
  const std::function<int32_t()> ways[] = {
      [&] { return Find("cat", "dog", DOCUMENT_REPLACE); },
      [&] { return Find("cat", "dog", DOCUMENT_REPLACE_ALL); },
      [&] { return Document_SpellCheckA(window_, &spelling, &found_); },
  };
  const std::pair<const char*, const char*> cases[] = {
      {"An old cat", "An old dog|"}, {"A CAT", "A DOG|"}, {"None", "None|"}};
  for (const auto& [theirText, replaced] : cases) {
    for (const auto& replace : ways) {
      StartOver();
      ShowRecords({"A cat", "Cat"});
      Reopen();
      // Selects the match in the old text. The other user then changes that record, so the
      // selection may no longer fit.
      ASSERT_EQ(Find("cat", "", DOCUMENT_FIND), 0);
      {
        SampleInfobase theirs("sample.tav", SampleInfobase::Existing{});
        theirs.ReplaceRecord(0, theirText);
        RequireSuccess(Tav_CommitA(theirs.infobase, nullptr, nullptr));
      }
      // The first attempt must be refused instead of overwriting the other user's text. Later
      // attempts work with the new text: they replace the word at its new place or leave "None"
      // alone, and go on to the second record.
      EXPECT_EQ(replace(), ZRCTRL_REFUSED);
      while (replace() == ZRCTRL_OK) {
      }
      // Prints the index of the way that failed.
      EXPECT_THAT(GetStoredTexts(), ElementsAre(replaced, "Dog|")) << &replace - ways;
    }
  }
}

TEST_F(SearchTest, WordsEndAtLinks) {
  ShowRecords(
      {"one{popup a}i{/link}{popup b}ii{/link}, (\"two.\"){popup c}(iii){/link} three{popup d}1{/link}ly "
       "\"{link Jump e}four five{/link}\" s{link Jump f}i{/link}x see{link Jump g} six{/link}"});
  // Static because a lambda without captures can't use a local variable. It is emptied in case the
  // test runs more than once in a process.
  static Texts words;
  words.clear();
  const tagDOCUMENTSPELLA request{
      .skipDigits = 1,
      .mode = DOCUMENT_FIND,
      .isCorrect = [](void*, const char* word) -> int32_t { return words.push_back(word), 1; },
      .replacementFor = [](void*, const char* word) { return word == "one"s ? "a" : nullptr; }};
  EXPECT_EQ(Document_SpellCheckA(window_, &request, &found_), ZRCTRL_NO_DATA);
  // "one" isn't offered here, as it has an automatic replacement. The popup texts i, ii and iii
  // and the rests "ly" and "x" behind links aren't offered as words either.
  EXPECT_THAT(words, ElementsAre("two", "three", "four", "five", "s", "see", "six"));
  SetCaret(0, 0);
  // "a" and "three" count as whole words although a link follows them directly. "i" doesn't,
  // neither as the popup text behind "a" nor inside "six", so the last round replaces nothing.
  for (const char* word : {"a", "three", "i"}) {
    const tagDOCUMENTFINDA whole{
        .find = word, .replacement = "x", .wholeWord = 1, .mode = DOCUMENT_REPLACE_ALL};
    EXPECT_EQ(Document_FindReplaceA(window_, &whole, &found_), ZRCTRL_NO_DATA);
    SetCaret(0, 0);
  }
  EXPECT_THAT(GetStoredTexts(), ElementsAre("xiii, (\"two.\")(iii) x1ly \"four five\" six see six|"));
}

TEST_F(SearchTest, SpellingCheckSkipsWordsWithGreekLetters) {
  // Both strings show an omega, one through the Greek character set and one through the Symbol
  // font.
  const std::string omega = "{char face=Arial charset=161}\xD9{char}",
                    symbol = "{char face=Symbol charset=3}W{char}";
  ShowRecords({omega + "m 5 k" + omega + " " + symbol + " \xD9"});
  const tagDOCUMENTSPELLA request{
      .mode = DOCUMENT_FIND, .isCorrect = [](void*, const char* word) -> int32_t { return word == "5"s; }};
  ASSERT_DONE(Document_SpellCheckA(window_, &request, &found_));
  EXPECT_EQ(DescribeCaret(), "0:10-0:11");
}

TEST_F(SearchTest, SpellingCheckIgnoresQuotes) {
  ShowRecords({"(good) \"Bda\" teh x1", "--- wrong"});
  char word[16] = "";
  tagDOCUMENTSPELLA request{word,
                            sizeof word,
                            0,
                            1,
                            DOCUMENT_FIND,
                            [](void*, const char* text) -> int32_t { return text == "good"s; },
                            [](void*, const char* text) { return text == "teh"s ? "the" : nullptr; }};
  ASSERT_DONE(Document_SpellCheckA(window_, &request, &found_));
  EXPECT_STREQ(word, "Bda");
  // The buffer works both ways: it received the word that was found and now supplies the
  // replacement. "bad" is stored as "Bad", following the case of the word it replaces.
  std::strcpy(word, "bad");
  request.mode = DOCUMENT_REPLACE;
  ASSERT_DONE(Document_SpellCheckA(window_, &request, &found_));
  // On the way to this word, "teh" was corrected automatically, and neither "x1" nor the dashes
  // stopped the check.
  EXPECT_STREQ(word, "wrong");
  request.mode = DOCUMENT_FIND;
  EXPECT_EQ(Document_SpellCheckA(window_, &request, &found_), ZRCTRL_NO_DATA);
  EXPECT_THAT(GetStoredTexts(), ElementsAre("(good) \"Bad\" the x1|", "--- wrong|"));
}

}  // namespace
}  // namespace document
