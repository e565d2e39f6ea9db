// If the user only clicks OK, no format may change. If the user changes one control, only one member of the
// format may change. These tests use random formats with unusual values.
#include <random>

#include "reader/editing/format_dialogs/stored_style.h"
#include "reader/editing/format_dialogs/tests/sheet_fixture.h"

namespace reader {
namespace {

// The unit numbers from 0 to 6. The tests go through them because converting a length to the
// displayed unit and back must not alter it.
constexpr int kUnits = 7;

// Something that the user does on one page of a dialog, and the members of the formats that may change as a
// result.
struct Action {
  // The index of the tab, for ShowPage. It isn't a LayoutPage, whose values are bits.
  int page;
  PageSteps steps;
  uint32_t first, second = 0;  // masks of the members in the character and the paragraph format, or in the
                               // table and the cell format
};

// Builds records and styles from random settings, runs one Action per round, and compares masks of
// differing members with the ones that the Action names. The comparison is exact, so a missing
// change fails just like an additional one. For this, the random ranges must exclude the values
// that the actions set.
class Untouched : public SheetTest {
 protected:
  // Both limits are included.
  int GetRandomNumber(int min, int max) { return std::uniform_int_distribution(min, max)(random_); }
  // The leading space lets callers join settings directly.
  std::string GetRandomSetting(const char* key, int min, int max) {
    return std::string(" ") + key + '=' + std::to_string(GetRandomNumber(min, max));
  }
  std::string GetRandomBorders() {
    std::string text = GetRandomNumber(0, 1) ? GetRandomSetting("shade", 0, 0xFFFFFE) : "";
    // Width, distance and color, separated by colons. The color is never 0, so choosing black is a
    // real change.
    for (const char* side : {"leftborder", "topborder", "rightborder", "bottomborder"})
      text += GetRandomSetting(side, 1, 1500) + ':' + std::to_string(GetRandomNumber(0, 99)) + ':' +
              std::to_string(GetRandomNumber(1, 0xFFFFFE));
    return text;
  }
  std::string GetRandomFont() {
    return GetRandomNumber(0, 1) ? "face=No_Such_Face charset=204" : "face=Symbol charset=3";
  }
  // The text passed in holds the font settings. Sizes end at 399 and offsets at 99, so that the 31
  // points (620) and 7 points (140) typed by the actions differ from them.
  std::string GetRandomCharacterFormat(std::string text) {
    for (const char* flag : {"bold", "italic", "strike", "outline"}) text += GetRandomSetting(flag, 0, 1);
    return text + GetRandomSetting("underline", 0, 2) + GetRandomSetting("size", 101, 399) +
           GetRandomSetting("color", 1, 0xFFFFFE) + GetRandomSetting("back", 1, 0xFFFFFE) +
           GetRandomSetting("offset", -99, 99);
  }
  // Spaces end at 999, below the 1 inch (1440) that is typed for the space after. The two tab
  // ranges don't overlap, so the stops are in ascending order, and both lie before the new stop at
  // 8 inches (11520).
  std::string GetRandomParagraphFormat() {
    return GetRandomSetting("align", 0, 3) + GetRandomSetting("height", 1, 8000) +
           GetRandomSetting("spacing", 0, 0x7F07) + GetRandomSetting("width", 9000, 32000) +
           GetRandomSetting("before", 1, 8000) + GetRandomSetting("after", 1, 999) +
           GetRandomSetting("left", -99, 999) + GetRandomSetting("right", 1, 999) +
           GetRandomSetting("first", -999, 999) + GetRandomSetting("together", 0, 1) +
           GetRandomSetting("tab", 1, 999) + GetRandomSetting("tab", 1000, 9999) + ":34" + GetRandomBorders();
  }

  static PageSteps TypeIntoField(int field, const char* text) {
    return [=](ZWND page) { TypeInto(page, field, text); };
  }
  static PageSteps ClickButton(int id) {
    return [=](ZWND page) { ClickControl(page, id); };
  }
  static PageSteps ChooseEntry(int list, const char* entry) {
    return [=](ZWND page) { SelectEntry(page, list, entry); };
  }
  // Clicks the second button if the first is checked, and otherwise the first. Either way, the
  // choice changes.
  static PageSteps ClickAnotherOfThree(int first) {
    return [=](ZWND page) { ClickControl(page, first + Dlg_IsChecked(page, first)); };
  }
  // Selects the left side in the preview. With the arrow keys, the selection changes from all sides to none,
  // and then to the left side. In a table, more key presses are necessary.
  static PageSteps OnLeftSide(PageSteps steps, int presses = 2) {
    return [=](ZWND page) {
      for (int press = 0; press < presses; ++press) PressKeyInField(page, 231, VK_RIGHT);
      steps(page);
    };
  }
  // In about one of four cases, all pages are visited first, so that a change is also tested after
  // every control has been filled and focused. This must come before the action, because
  // VisitAllPages expects that Apply is still disabled. The random choice is made here, not when
  // the dialog opens.
  PageSteps GetSteps(const Action& action) {
    return [action, visitsAllPages = GetRandomNumber(0, 3) == 0](ZWND page) {
      if (visitsAllPages) VisitAllPages(page);
      action.steps(ShowPage(page, action.page));
    };
  }

  // Lengths in inches name their unit, since the dialog opens with a random one. The lists are
  // operated with arrow keys, so entries on the way are selected too and must leave no trace in
  // the result.
  const std::vector<Action> kTextActions = {
      {0, TypeIntoField(175, "Arial"), TAVCHAR_FONT},
      {0, TypeIntoField(177, "31"), TAVCHAR_SIZE},
      {0, ClickButton(199), TAVCHAR_HIDDEN},
      {0, ChooseEntry(178, "Black"), TAVCHAR_TEXTCOLOR},
      {0, ChooseEntry(179, "Automatic"), TAVCHAR_BACKCOLOR},
      {0, TypeIntoField(100, "7"), TAVCHAR_OFFSET},
      {1, TypeIntoField(100, "2in"), 0, TAVPARA_LEFTINDENT},
      {1, TypeIntoField(104, "1in"), 0, TAVPARA_SPACEAFTER},
      {1, TypeIntoField(105, "Auto"), 0, TAVPARA_WIDTH},
      {1, TypeIntoField(107, "1.75"), 0, TAVPARA_LINESPACING},
      {1, ClickButton(198), 0, TAVPARA_FLAG2},
      {2, TypeIntoField(175, "8in"), 0, TAVPARA_TABS},
      {3, OnLeftSide(ChooseEntry(175, "Black")), 0, TAVPARA_LEFTBORDER},
      {3, ChooseEntry(176, "Automatic"), 0, TAVPARA_SHADE},
  };

  // Must be declared before the two members below, which are initialized from it. The trace adds
  // the seed to each failure, so that the same formats can be generated again.
  const uint32_t seed_ = testing::UnitTest::GetInstance()->random_seed();
  std::mt19937 random_{seed_};
  const testing::ScopedTrace trace_{__FILE__, __LINE__, "--gtest_random_seed=" + std::to_string(seed_)};
};

TEST_F(Untouched, SelectedText) {
  std::vector<std::string> records;
  for (size_t round = 0; round < kTextActions.size(); ++round) {
    // Both paragraphs have the same font: another font would only replace it in letters, not in symbols.
    const auto paragraph = [&, font = GetRandomFont()] {
      return "{para" + GetRandomParagraphFormat() + "}{char " + GetRandomCharacterFormat(font) + "}ab{p}";
    };
    const std::string first = paragraph();
    // About half of the records have two equal paragraphs and the others differ, so both uniform
    // and mixed selections occur.
    records.push_back(first + (GetRandomNumber(0, 1) ? first : paragraph()));
  }
  ShowRecords(records);
  for (int unit = 0; unit < kUnits; ++unit) {
    Select(unit, 0, 5);
    FormatSelection(kCharacterPage, VisitAllPages, unit);
    ExpectNothingStored();
  }
  for (uint32_t round = 0; round < kTextActions.size(); ++round) {
    const auto formats = [&](uint32_t at) {
      // The selection has to be set before the format is read. A single character is selected, so
      // the format can't be mixed.
      return Select(round, at, at + 1), std::pair(GetCharacterFormat(), GetParagraphFormat());
    };
    const std::pair<tagTAVCHARA, tagTAVPARA> before[] = {formats(0), formats(3)};
    // Needed again, because reading the formats moved the selection. Positions 0 and 3 are the
    // first letters of the two paragraphs, and the action has to change both.
    Select(round, 0, 5);
    FormatSelection(kCharacterPage, GetSteps(kTextActions[round]), GetRandomNumber(0, kUnits - 1));
    for (const uint32_t index : {0, 1}) {
      const auto [character, paragraph] = formats(3 * index);
      EXPECT_EQ(GetDifferingMembers(character, before[index].first), kTextActions[round].first) << round;
      EXPECT_EQ(GetDifferingMembers(paragraph, before[index].second), kTextActions[round].second) << round;
      // Changing the color must not change the width of a line.
      EXPECT_EQ(paragraph.leftBorder.width, before[index].second.leftBorder.width);
    }
  }
}

TEST_F(Untouched, StylesAndLevels) {
  const auto name = [](size_t round) { return "Style " + std::to_string(round); };
  for (size_t round = 0; round < kTextActions.size(); ++round) {
    // Odd rounds use levels and even ones paragraph styles. The choice of the kind in the function
    // below must follow the same rule, or the ID is read as the wrong kind.
    const auto add =
        round % 2 ? &document::SampleInfobase::AddLevel : &document::SampleInfobase::AddParaStyle;
    (*book_.*add)(name(round).c_str(), GetRandomCharacterFormat(GetRandomFont()),
                  GetRandomParagraphFormat().substr(1));
  }
  ShowRecords({"text"});
  // Reads the style before and after the dialog from the infobase, not from the window, and
  // returns the members that differ.
  const auto modify = [&](size_t round, PageSteps steps) {
    const StyleKind kind = round % 2 ? kLevelKind : kParaStyleKind;
    const tagTAVID id = book_->names.at(name(round));
    StoredStyle before, after;
    RequireSuccess(ReadStyle(infobase_, id, kind, &before));
    ExpectSheet(std::move(steps));
    ModifyStyleFormat(document_, {infobase_, id, kind, name(round), static_cast<int32_t>(round % kUnits)});
    RequireSuccess(ReadStyle(infobase_, id, kind, &after));
    // The style specifies all of these members. Changing one must not make another unspecified.
    EXPECT_EQ(after.character.mask & 0x1FFF, 0x1FFFu);
    return std::pair(GetDifferingMembers(before.character, after.character),
                     GetDifferingMembers(before.paragraph, after.paragraph));
  };
  // One paragraph style and one level.
  for (const size_t round : {0, 1}) modify(round, VisitAllPages);
  ExpectNothingStored();
  for (size_t round = 0; round < kTextActions.size(); ++round) {
    const Action& action = kTextActions[round];
    EXPECT_EQ(modify(round, GetSteps(action)), std::pair(action.first, action.second)) << round;
  }
}

TEST_F(Untouched, Tables) {
  const Action actions[] = {
      {0, ClickAnotherOfThree(218), TAVTABLE_ALIGNMENT},
      {0, TypeIntoField(105, "1in"), TAVTABLE_GAP},
      {0, TypeIntoField(107, "12%"), TAVTABLE_COLUMNS},
      {1, TypeIntoField(100, "1in"), 0, TAVCELL_HEIGHT},
      {2, OnLeftSide(ChooseEntry(175, "Black"), 5), TAVTABLE_LEFTBORDER},
      {3, OnLeftSide(ChooseEntry(175, "Black")), 0, TAVCELL_LEFTBORDER},
      {3, ChooseEntry(176, "Black"), 0, TAVCELL_SHADE},
  };
  std::vector<std::string> records;
  for (size_t round = 0; round < std::size(actions); ++round) {
    const auto cell = [&] {
      return "{cell" + GetRandomSetting("height", 1, 999) + GetRandomSetting("align", 0, 2) +
             GetRandomBorders() + "}a{p}{c}";
    };
    records.push_back("{table" + GetRandomSetting("cols", 999, 1999) + ",-3333" +
                      GetRandomSetting("align", 0, 2) + GetRandomSetting("gap", 1, 99) +
                      GetRandomSetting("padding", 1, 99) + GetRandomSetting("before", 1, 8000) +
                      GetRandomSetting("left", 1, 999) + " grid=7" + GetRandomBorders() + "}" + cell() +
                      cell() + "{r}{/table}");
  }
  ShowRecords(records);
  for (int unit = 0; unit < kUnits; ++unit) {
    // Alternates between a caret in the first cell and a selection of both cells, whose random
    // formats differ.
    Select(unit, 0, unit % 2 ? 3 : 0);
    ASSERT_TRUE(Document_IsSelWithinTable(document_));
    ExpectSheet(VisitAllPages);
    DoTableDialog(document_, document_, TablePage::kTable, unit);
    ExpectNothingStored();
  }
  for (uint32_t round = 0; round < std::size(actions); ++round) {
    const auto cell = [&](uint32_t at) {
      return Select(round, at, at), GetFormat(document_, Document_GetCellFormat);
    };
    // Read with a caret in each cell, because a selection of both would give mixed values. This
    // moves the selection, so both cells are selected again before the dialog opens.
    const tagTAVCELL cells[] = {cell(0), cell(2)};
    const tagTAVTABLE table = GetFormat(document_, Document_GetTableFormat);
    Select(round, 0, 3);
    ExpectSheet(GetSteps(actions[round]));
    // The round also serves as the unit, which works as long as there are no more actions than
    // units: seven of each.
    DoTableDialog(document_, document_, TablePage::kTable, round);
    const tagTAVTABLE now = GetFormat(document_, Document_GetTableFormat);
    EXPECT_EQ(GetDifferingMembers(now, table), actions[round].first) << round;
    EXPECT_EQ(now.leftBorder.width, table.leftBorder.width);
    // At least one of the two columns keeps its exact width, even in the round that types a new
    // one.
    EXPECT_TRUE(now.columnWidths[0] == table.columnWidths[0] || now.columnWidths[1] == table.columnWidths[1]);
    for (const uint32_t index : {0, 1}) {
      EXPECT_EQ(GetDifferingMembers(cell(2 * index), cells[index]), actions[round].second) << round;
      EXPECT_EQ(cell(2 * index).leftBorder.width, cells[index].leftBorder.width);
    }
  }
}

}  // namespace
}  // namespace reader
