// If the user only clicks OK, no format may change. If the user changes one control, only one member of the
// format may change. These tests use random formats with unusual values.
#include <random>

#include "reader/editing/sheets/stored_style.h"
#include "reader/editing/sheets/tests/sheet_fixture.h"

namespace reader {
namespace {

// The tests number the units from 0 to 6. Their loops over the units use the same number to pick a
// record, so each of those tests needs at least seven records.
constexpr int kUnits = 7;

// An action of the user on one page, and the members that it changes.
struct Deed {
  int page;
  PageSteps steps;
  // A mask of 0 demands that this format stays exactly as it was.
  uint32_t first, second = 0;  // for characters and paragraphs, or for the table and its cells
};

class Untouched : public SheetTest {
 protected:
  int Number(int least, int most) { return std::uniform_int_distribution(least, most)(random_); }
  // The leading space lets the pieces be joined without separators, as in " bold=1 italic=0".
  std::string Set(const char* key, int least, int most) {
    return std::string(" ") + key + '=' + std::to_string(Number(least, most));
  }
  // Each side gets three numbers, as in " leftborder=700:12:255". The first and the last are at
  // least 1, so neither of them is ever zero.
  std::string Borders() {
    std::string text = Number(0, 1) ? Set("shade", 0, 0xFFFFFE) : "";
    for (const char* side : {"leftborder", "topborder", "rightborder", "bottomborder"})
      text += Set(side, 1, 1500) + ':' + std::to_string(Number(0, 99)) + ':' +
              std::to_string(Number(1, 0xFFFFFE));
    return text;
  }
  // Neither face is Arial, so the deed that types Arial makes a real change with both of them.
  std::string Characters() {
    std::string text = Number(0, 1) ? "face=No_Such_Face charset=204" : "face=Symbol charset=3";
    for (const char* flag : {"bold", "italic", "strike", "outline"}) text += Set(flag, 0, 1);
    return text + Set("underline", 0, 2) + Set("size", 101, 399) + Set("color", 1, 0xFFFFFE) +
           Set("back", 1, 0xFFFFFE) + Set("offset", -99, 99);
  }
  // The ranges of the two tabs don't overlap, so a paragraph always has two different positions.
  // The result starts with a space, which a caller may have to cut off.
  std::string Paragraphs() {
    return Set("align", 0, 3) + Set("height", 1, 8000) + Set("spacing", 0, 0x7F07) +
           Set("width", 9000, 32000) + Set("before", 1, 8000) + Set("after", 1, 999) + Set("left", -99, 999) +
           Set("right", 1, 999) + Set("first", -999, 999) + Set("together", 0, 1) + Set("tab", 1, 999) +
           Set("tab", 1000, 9999) + ":34" + Borders();
  }

  // The step keeps the pointer and not a copy of the text, so pass a string literal.
  static PageSteps Typing(int field, const char* text) {
    return [=](ZWND page) { TypeInto(page, field, text); };
  }
  static PageSteps Clicking(int id) {
    return [=](ZWND page) { ClickControl(page, id); };
  }
  static PageSteps Choosing(int list, const char* entry) {
    return [=](ZWND page) { SelectEntry(page, list, entry); };
  }
  // Clicks a button that isn't checked yet, so that the click is a change. With 218, it clicks 219
  // if 218 is checked, and otherwise 218.
  static PageSteps AnotherOfThree(int first) {
    return [=](ZWND page) { ClickControl(page, first + Dlg_IsChecked(page, first)); };
  }
  // Selects the left side in the preview. With the arrow keys, the selection changes from all sides to none,
  // and then to the left side. In a table, more key presses are necessary.
  static PageSteps OnLeftSide(PageSteps steps, int presses = 2) {
    // The key presses must come before the steps, because the steps act on the side that is
    // selected at that time.
    return [=](ZWND page) {
      for (int press = 0; press < presses; ++press) PressKeyInField(page, 231, VK_RIGHT);
      steps(page);
    };
  }
  PageSteps Doing(const Deed& deed) {
    // The random choice is made when the step is created, not when it runs. In about one of four
    // cases all pages are visited first, and even then the deed must remain the only change.
    return [deed, looksFirst = Number(0, 3) == 0](ZWND page) {
      if (looksFirst) VisitAllPages(page);
      deed.steps(ShowPage(page, deed.page));
    };
  }

  // The deeds of page 0 change the character format, and those of the other pages change the
  // paragraph format. Control numbers such as 175 occur on several pages, so a deed needs its page
  // too. The index of a deed is also the number of the record that it changes.
  const std::vector<Deed> kTextDeeds = {
      {0, Typing(175, "Arial"), TAVCHAR_FONT},
      {0, Typing(177, "31"), TAVCHAR_SIZE},
      {0, Clicking(199), TAVCHAR_HIDDEN},
      {0, Choosing(178, "Black"), TAVCHAR_TEXTCOLOR},
      {0, Choosing(179, "Automatic"), TAVCHAR_BACKCOLOR},
      {0, Typing(100, "7"), TAVCHAR_OFFSET},
      {1, Typing(100, "2in"), 0, TAVPARA_LEFTINDENT},
      {1, Typing(104, "1in"), 0, TAVPARA_SPACEAFTER},
      {1, Typing(105, "Auto"), 0, TAVPARA_WIDTH},
      {1, Typing(107, "1.75"), 0, TAVPARA_LINESPACING},
      {1, Clicking(198), 0, TAVPARA_FLAG2},
      {2, Typing(175, "8in"), 0, TAVPARA_TABS},
      {3, OnLeftSide(Choosing(175, "Black")), 0, TAVPARA_LEFTBORDER},
      {3, Choosing(176, "Automatic"), 0, TAVPARA_SHADE},
  };

  // This must stay before the generator and the trace, because members are initialized in the
  // order of their declaration and both use the seed. The trace adds the seed to each failure
  // message.
  const uint32_t seed_ = testing::UnitTest::GetInstance()->random_seed();
  std::mt19937 random_{seed_};
  const testing::ScopedTrace trace_{__FILE__, __LINE__, "--gtest_random_seed=" + std::to_string(seed_)};
};

// First goes through the pages in every unit without a change, and then does one deed per record
// and compares the formats before and after.
TEST_F(Untouched, InASelectionOfText) {
  std::vector<std::string> records;
  for (size_t round = 0; round < kTextDeeds.size(); ++round) {
    // A paragraph takes three positions: two letters and its end. So the second paragraph of a
    // record starts at position 3.
    const auto paragraph = [&] { return "{para" + Paragraphs() + "}{char " + Characters() + "}ab{p}"; };
    const std::string first = paragraph();
    // In about half of the records the two paragraphs are equal. In the others, the dialog has to
    // cope with a selection of mixed formats.
    records.push_back(first + (Number(0, 1) ? first : paragraph()));
  }
  ShowRecords(records);
  for (int unit = 0; unit < kUnits; ++unit) {
    // Positions 0 to 5 cover the first paragraph and both letters of the second.
    Select(unit, 0, 5);
    FormatSelection(kCharacterPage, VisitAllPages, unit);
    ExpectNothingStored();
  }
  for (uint32_t round = 0; round < kTextDeeds.size(); ++round) {
    // Reads the formats of a single character. This moves the selection, so the whole range must
    // be selected again before the dialog opens.
    const auto formats = [&](uint32_t at) {
      return Select(round, at, at + 1), std::pair(Character(), Paragraph());
    };
    const std::pair<tagTAVCHARA, tagTAVPARA> before[] = {formats(0), formats(3)};
    Select(round, 0, 5);
    // The dialog opens with the character page even if the deed belongs to another one. The step
    // itself turns to the right page.
    FormatSelection(kCharacterPage, Doing(kTextDeeds[round]), Number(0, kUnits - 1));
    for (const uint32_t index : {0, 1}) {
      const auto [character, paragraph] = formats(3 * index);
      // The masks must be equal, so the test fails both if the deed has no effect and if another
      // member changes with it.
      EXPECT_EQ(Differences(character, before[index].first), kTextDeeds[round].first) << round;
      EXPECT_EQ(Differences(paragraph, before[index].second), kTextDeeds[round].second) << round;
      // Changing the color must not change the width of a line.
      EXPECT_EQ(paragraph.leftBorder.width, before[index].second.leftBorder.width);
    }
  }
}

// Does the same with stored formats: the deeds are applied to paragraph styles and levels instead
// of a selection.
TEST_F(Untouched, InStylesAndLevels) {
  const auto name = [](size_t round) { return "Style " + std::to_string(round); };
  for (size_t round = 0; round < kTextDeeds.size(); ++round) {
    // Even rounds add a paragraph style and odd rounds a level. The lambda below must use the same
    // rule to find the kind again.
    const auto add =
        round % 2 ? &document::SampleInfobase::AddLevel : &document::SampleInfobase::AddParaStyle;
    (*book_.*add)(name(round).c_str(), Characters(), Paragraphs().substr(1));
  }
  ShowRecords({"text"});
  // Reads the style from the infobase before and after the dialog, and returns the masks of what
  // differs. The steps have to be registered before the dialog opens.
  const auto modify = [&](size_t round, PageSteps steps) {
    const StyleKind kind = round % 2 ? kLevelKind : kParaStyleKind;
    const tagTAVID id = book_->names.at(name(round));
    StoredStyle before, after;
    RequireSuccess(ReadStyle(infobase_, id, kind, &before));
    OnSheet(std::move(steps));
    ModifyStyleFormat(document_, {infobase_, id, kind, name(round), static_cast<int32_t>(round % kUnits)});
    RequireSuccess(ReadStyle(infobase_, id, kind, &after));
    // All of the low 13 mask bits must be set afterwards, so a style can't lose members of its
    // character format when it is written.
    EXPECT_EQ(after.character.mask & 0x1FFF, 0x1FFFu);
    return std::pair(Differences(before.character, after.character),
                     Differences(before.paragraph, after.paragraph));
  };
  // Rounds 0 and 1 are enough to cover one paragraph style and one level.
  for (const size_t round : {0, 1}) modify(round, VisitAllPages);
  ExpectNothingStored();
  for (size_t round = 0; round < kTextDeeds.size(); ++round) {
    const Deed& deed = kTextDeeds[round];
    EXPECT_EQ(modify(round, Doing(deed)), std::pair(deed.first, deed.second)) << round;
  }
}

// Here the first mask of a deed is for the table and the second for its cells.
TEST_F(Untouched, InATable) {
  const Deed deeds[] = {
      {0, AnotherOfThree(218), TAVTABLE_ALIGNMENT},
      {0, Typing(105, "1in"), TAVTABLE_GAP},
      {0, Typing(107, "12%"), TAVTABLE_COLUMNS},
      {1, Typing(100, "1in"), 0, TAVCELL_HEIGHT},
      {2, OnLeftSide(Choosing(175, "Black"), 5), TAVTABLE_LEFTBORDER},
      {3, OnLeftSide(Choosing(175, "Black")), 0, TAVCELL_LEFTBORDER},
      {3, Choosing(176, "Black"), 0, TAVCELL_SHADE},
  };
  std::vector<std::string> records;
  for (size_t round = 0; round < std::size(deeds); ++round) {
    // The letter and the end of the cell take two positions, so the second cell starts at position
    // 2.
    const auto cell = [&] {
      return "{cell" + Set("height", 1, 999) + Set("align", 0, 2) + Borders() + "}a{p}{c}";
    };
    records.push_back("{table" + Set("cols", 999, 1999) + ",-3333" + Set("align", 0, 2) + Set("gap", 1, 99) +
                      Set("padding", 1, 99) + Set("before", 1, 8000) + Set("left", 1, 999) + " grid=7" +
                      Borders() + "}" + cell() + cell() + "{r}{/table}");
  }
  ShowRecords(records);
  for (int unit = 0; unit < kUnits; ++unit) {
    // Even units only put the caret into the first cell, and odd units select from there into the
    // second.
    Select(unit, 0, unit % 2 ? 3 : 0);
    ASSERT_TRUE(Document_IsSelWithinTable(document_));
    OnSheet(VisitAllPages);
    DoTableDialog(document_, document_, TablePage::kTable, unit);
    ExpectNothingStored();
  }
  for (uint32_t round = 0; round < std::size(deeds); ++round) {
    // Puts the caret at this position and reads the cell there, so each call moves the selection.
    const auto cell = [&](uint32_t at) {
      return Select(round, at, at), GetFormat(document_, Document_GetCellFormat);
    };
    const tagTAVCELL cells[] = {cell(0), cell(2)};
    const tagTAVTABLE table = GetFormat(document_, Document_GetTableFormat);
    // Both cells are selected again, because a deed for cells must change each of them.
    Select(round, 0, 3);
    OnSheet(Doing(deeds[round]));
    // The round serves as the unit too. Seven deeds give the units 0 to 6.
    DoTableDialog(document_, document_, TablePage::kTable, round);
    const tagTAVTABLE now = GetFormat(document_, Document_GetTableFormat);
    EXPECT_EQ(Differences(now, table), deeds[round].first) << round;
    EXPECT_EQ(now.leftBorder.width, table.leftBorder.width);
    // Typing a width may change one column, but the other must keep its exact width.
    EXPECT_TRUE(now.columnWidths[0] == table.columnWidths[0] || now.columnWidths[1] == table.columnWidths[1]);
    for (const uint32_t index : {0, 1}) {
      // These calls move the selection again, which is why the table was read before them.
      EXPECT_EQ(Differences(cell(2 * index), cells[index]), deeds[round].second) << round;
      EXPECT_EQ(cell(2 * index).leftBorder.width, cells[index].leftBorder.width);
    }
  }
}

}  // namespace
}  // namespace reader
