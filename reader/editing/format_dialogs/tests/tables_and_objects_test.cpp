/*
 * Drives the dialogs for tables, pictures and embedded objects as a user would, and compares what
 * they store with exact numbers. The helpers register the steps first and then call the dialog
 * function, because the steps run while that call is in progress; the format is read back only
 * after it returns. Lengths are stored with 1440 to the inch, so 0.1 typed in inches becomes 144.
 * Dialogs within one test work on the same document, so a later one starts from what an earlier
 * one stored.
 */
#include "common/test_message_matching.h"
#include "reader/editing/format_dialogs/sheets.enu.h"
#include "reader/editing/format_dialogs/tests/sheet_fixture.h"

namespace reader {
namespace {

using common::HasMessage;

class TablesAndObjects : public SheetTest {
 protected:
  // The selection must already be in a table, as DoTableDialog requires.
  void FormatTable(TablePage page, PageSteps steps) {
    ExpectSheet(std::move(steps));
    DoTableDialog(document_, document_, page, uikit::kUnitInch);
  }
  // ObjectLayoutDialog has no parameter for the start page, so the steps are wrapped in a call of
  // ShowPage. The capture by reference is valid because the wrapper runs before this method
  // returns. Exactly one object must be selected, or no dialog opens and the expectation on the
  // result fails.
  tagTAVXPICTURE FormatPicture(int index, PageSteps steps) {
    ExpectSheet([&](ZWND page) { steps(ShowPage(page, index)); });
    EXPECT_TRUE(ObjectLayoutDialog(document_, document_, uikit::kUnitInch));
    tagTAVXPICTURE picture{.size = sizeof picture};
    Document_GetPicture(document_, &picture, nullptr, nullptr, nullptr);
    return picture;
  }
  tagTAVTABLE Table() const { return GetFormat(document_, Document_GetTableFormat); }

  // One row with two cells, of which only the first is a header. The text positions are 0 for "a"
  // and 2 for "b", so a selection from 0 to 3 touches both cells. No column widths are given, so
  // the table starts with automatic ones.
  const std::string kTwoCells = "{table box=30}{cell header=1}a{p}{c}{cell}b{p}{c}{r}{/table}";
};

TEST_F(TablesAndObjects, InsertDialogCorrectsCountsAndRejectsWideTables) {
  tagTABLEINSERT table;
  ExpectDialog(113, [](ZWND dialog) {
    // The count is corrected when the focus leaves the field, so the 2000 can be seen only after
    // typing in another one.
    TypeInto(dialog, 101, "5000");
    TypeInto(dialog, 100, "99");
    EXPECT_EQ(Dlg_Text(dialog, 101), "2000");
    // 99 columns of 1 inch need 142560 units and are rejected, while the dialog stays open. The 20
    // columns typed next need only 28800.
    TypeInto(dialog, 102, "1");
    ExpectMessageBox();
    ClickControl(dialog, kIdOk);
    EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kColumnsTooWide, "bqrenu4")));
    TypeInto(dialog, 100, "20");
    // Text that isn't a number ends as 1 row, not as the default of 2.
    TypeInto(dialog, 101, "many");
    PressAndReleaseKey(VK_RETURN);
  });
  ASSERT_TRUE(TableInsertDialog(document_, &table));
  EXPECT_THAT((std::vector{table.columns, table.rows, table.format.columnCount, table.format.mask}),
              ElementsAre(20, 1, 20, 0xFC01));
  EXPECT_THAT((std::vector{table.format.columnWidths[19], table.format.topBorder.width,
                           table.format.rowBorder.width}),
              ElementsAre(1440, 30, 15));
}

TEST_F(TablesAndObjects, SwitchesBetweenAutomaticAndFixedWidths) {
  ShowRecords({kTwoCells});
  int32_t shown[2];
  // Must run before the dialog: these are the displayed widths of the automatic columns, and the
  // first column has to keep its width when the widths become fixed.
  RequireSuccess(Document_GetTableWidths(document_, shown, 2));
  FormatTable(TablePage::kTable, [](ZWND page) {
    EXPECT_FALSE(Dlg_IsEnabled(page, 107));
    ClickControl(page, 197);
    PressKeyInField(page, 106, VK_UP);
    TypeInto(page, 107, "0.1");
    for (int step = 0; step < 2; ++step) PressKeyInField(page, 107, VK_DOWN);
  });
  EXPECT_EQ(std::pair(Table().columnWidths[0], Table().columnWidths[1]), std::pair(shown[0], -500));
  // A second click on the same control returns to automatic widths, which are stored as a column
  // count of 0.
  FormatTable(TablePage::kTable, [](ZWND page) { ClickControl(page, 197); });
  EXPECT_EQ(Table().columnCount, 0u);
}

TEST_F(TablesAndObjects, KeepsMixedHeaderCellsUnlessChanged) {
  ShowRecords({kTwoCells});
  // Covers a header cell and an ordinary one, so the header row state is mixed. Changing the
  // header column must not force one value on it.
  Select(0, 0, 3);
  FormatTable(TablePage::kCell, [](ZWND page) { ClickControl(page, 199); });
  EXPECT_EQ(Document_GetHeaderRow(document_), DOCUMENT_MIXED);
  EXPECT_EQ(Document_GetHeaderCol(document_), 1);
}

TEST_F(TablesAndObjects, CellBorderPageUsesNewBordersOfTable) {
  ShowRecords({kTwoCells});
  FormatTable(TablePage::kCellBorder, [](ZWND cells) {
    TypeInto(ShowPage(cells, 2), 100, "0.1");
    // Apply stores the 144 wide table border before the cell page is used. Choosing only a color
    // there must then give the cell border that width, not 0.
    ClickControl(Sheet_GetFromPage(cells), kIdApply);
    SelectEntry(ShowPage(cells, 3), 175, "Red");
  });
  const tagTAVBORDER left = GetFormat(document_, Document_GetCellFormat).leftBorder;
  EXPECT_EQ(std::pair(left.width, left.color), std::pair(144, 0xFFu));
}

TEST_F(TablesAndObjects, ResizesPictureBySideOrScale) {
  // The natural size. The record below gives a width of 1133 and no height, so the height follows
  // from the proportions: 1133 * 1001 / 16384 is 69, displayed as 0.048 inches.
  book_->AddPicture("Map", 16384, 1001);
  ShowRecords({"{picture Map 1133 0}"});
  // Nothing is selected yet, so there isn't exactly one object and no dialog may open.
  EXPECT_FALSE(ObjectLayoutDialog(document_, document_, 0));
  Select(0, 0, 1);
  FormatPicture(0, [](ZWND page) {
    EXPECT_EQ(Dlg_Text(page, 132) + ", " + Dlg_Text(page, 133), "Map, 10 bytes");
    VisitAllPages(page);
  });
  ExpectNothingStored();

  const auto size = [&](PageSteps steps) {
    const tagTAVXPICTURE picture = FormatPicture(1, std::move(steps));
    return std::pair(picture.width, picture.height);
  };
  const auto resizeFreely = [](ZWND page) {
    EXPECT_EQ(Dlg_Text(page, 100) + ", " + Dlg_Text(page, 101), "0.787\", 0.048\"");
    EXPECT_TRUE(Dlg_IsChecked(page, 197));
    // Releases the proportions, so that a width of 3 inches (4320) leaves the height at 69.
    ClickControl(page, 197);
    TypeInto(page, 100, "3");
  };
  EXPECT_EQ(size(resizeFreely), std::pair(4320, 69));
  // The Up key must not reach 200 percent, since 2 * 16384 = 32768 exceeds the largest length,
  // 32767. The size stays at 199 percent: 32604 wide, and 1991.99 high, stored as 1991.
  EXPECT_EQ(size([](ZWND page) { TypeInto(page, 102, "199"), PressKeyInField(page, 102, VK_UP); }),
            std::pair(32604, 1991));
  EXPECT_EQ(size([](ZWND page) { TypeInto(page, 100, "1"); }), std::pair(1440, 88));
  // A height of 9 inches would need a width of about 212000. The width stops at 32767 instead, and
  // the height follows from the natural proportions: 32767 * 1001 / 16384 gives 2001.
  EXPECT_EQ(size([](ZWND page) { TypeInto(page, 101, "9"); }), std::pair(32767, 2001));
  EXPECT_EQ(size([](ZWND page) { ClickControl(page, 159); }), std::pair(16384, 1001));
  const tagTAVXPICTURE framed = FormatPicture(2, [](ZWND page) { ClickControl(page, 160); });
  EXPECT_EQ(std::pair(framed.width, framed.bottomBorder.width), std::pair(16384, 30));
}

TEST_F(TablesAndObjects, NewLinesHaveAutomaticColor) {
  book_->AddPicture("Map", 16384, 1001);
  ShowRecords({"{picture Map 0 0}", kTwoCells});
  Select(0, 0, 1);
  const PageSteps giveWidth = [](ZWND page) {
    EXPECT_EQ(Dlg_Text(page, 175), "None");
    TypeInto(page, 100, "0.1");
    EXPECT_EQ(Dlg_Text(page, 175), "Automatic");
  };
  // A border without width that still has red as its color. The leftover color must not come back
  // when the border gets a width.
  const tagTAVBORDER absent{.color = 0xFF};
  tagTAVXPICTURE picture{.size = sizeof picture};
  Document_GetPicture(document_, &picture, nullptr, nullptr, nullptr);
  picture.leftBorder = picture.topBorder = picture.rightBorder = picture.bottomBorder = absent;
  ASSERT_EQ(Document_SetPicture(document_, &picture), 0);
  picture = FormatPicture(2, giveWidth);
  EXPECT_EQ(std::pair(picture.leftBorder.width, picture.leftBorder.color), std::pair(144, TAVCOLOR_SPECIAL));

  Select(1, 0, 0);
  tagTAVTABLE table = Table();
  // The mask has to name all six kinds of lines, because the table in the record starts with
  // visible borders.
  table.mask = TAVTABLE_LEFTBORDER | TAVTABLE_TOPBORDER | TAVTABLE_RIGHTBORDER | TAVTABLE_BOTTOMBORDER |
               TAVTABLE_ROWBORDER | TAVTABLE_COLUMNBORDER;
  table.leftBorder = table.topBorder = table.rightBorder = table.bottomBorder = absent;
  table.rowBorder = table.columnBorder = absent;
  ASSERT_EQ(Document_SetTableFormat(document_, &table), 0);
  FormatTable(TablePage::kTableBorder, giveWidth);
  EXPECT_EQ(std::pair(Table().leftBorder.width, Table().leftBorder.color), std::pair(144, TAVCOLOR_SPECIAL));
}

TEST_F(TablesAndObjects, ShowsIconAndFileOfEmbeddedObject) {
  tagTAVOBJECT* object = nullptr;
  // A reference into the map, so that creating the object also registers its ID under the name
  // that the record uses.
  tagTAVID& id = book_->names["Sheet"];
  RequireSuccess(Tav_CreateObjectA(infobase_, "Ole", "1", TAVOBJECT_REPLACE, nullptr, &id, &object));
  RequireSuccess(Tav_CloseObject(object));
  RequireSuccess(Tav_WritePropertyA(infobase_, &id, 1, "OFN", "sums.xls", 8));
  ShowRecords({"{picture Sheet 0 0}"});
  Select(0, 0, 1);
  FormatPicture(0, [](ZWND page) {
    EXPECT_TRUE(Dlg_IsShown(page, 134) && !Dlg_IsShown(page, 229));
    EXPECT_EQ(Dlg_Text(page, 132) + ", " + Dlg_Text(page, 100), "Embedded object, sums.xls");
    SavePng(Sheet_GetFromPage(page), "embedded");
    VisitAllPages(page);
  });
  ExpectNothingStored();
}

}  // namespace
}  // namespace reader
