/*
 * Tests the pages for text and paragraph formats, the format dialog of a style, and the list of
 * formats at the caret. Most tests show a small record, select part of it, let FormatSelection run
 * steps in the dialog and click OK, and then read the format from the document. The steps
 * concentrate on input that can go wrong: nonsense, values out of range, mixed selections and
 * errors when storing. Font sizes and offsets are typed in points and stored with 20 units to the
 * point, other lengths with 1440 to the inch.
 */
#include "common/test_message_matching.h"
#include "reader/editing/format_dialog_pages/pages.enu.h"
#include "reader/editing/format_dialogs/sheets.enu.h"
#include "reader/editing/format_dialogs/stored_style.h"
#include "reader/editing/format_dialogs/tests/sheet_fixture.h"

namespace reader {
namespace {

using common::HasMessage;

class TextPages : public SheetTest {
 protected:
  std::vector<std::pair<int32_t, int>> Stops() const {
    std::vector<std::pair<int32_t, int>> stops;
    // Needs a name: the span below points into this copy, which must outlive the loop.
    const tagTAVPARA format = GetParagraphFormat();
    for (const tagTAVTAB& stop : std::span(format.tabs, format.tabCount))
      stops.emplace_back(stop.position, stop.kind);
    return stops;
  }
};

TEST_F(TextPages, AcceptsTypedSizesOffsetsAndFonts) {
  ShowRecords({"{char size=210 face=Odd charset=204}text"});
  Select(0, 0, 4);
  // None of these is a usable size, so the stored 210 must survive all four dialogs.
  for (const char* nonsense : {"abc", "0", "", "-3"})
    FormatSelection(kCharacterPage, [=](ZWND page) { TypeInto(page, 177, nonsense); });
  ExpectNothingStored();
  // 2000 points would be 40000 units and are limited to 32767. 12.7 loses its fraction and becomes
  // 12 * 20 = 240.
  for (const auto& [typed, size] : {std::pair("2000", 32767), {"12.7", 240}}) {
    FormatSelection(kCharacterPage, [typed](ZWND page) { TypeInto(page, 177, typed); });
    EXPECT_EQ(GetCharacterFormat().fontSize, size);
  }
  // The order matters, because each font starts from the character set left by the one before.
  // Arial keeps the 204 of the record, Symbol brings its own 3, and an unknown font after it gets
  // 1 instead of inheriting 3.
  for (const auto& [typed, set] : {std::pair("arial", 204), {"Symbol", 3}, {"Unknown", 1}}) {
    FormatSelection(kCharacterPage, [typed](ZWND page) { TypeInto(page, 175, typed); });
    EXPECT_EQ(GetCharacterFormat().charSet, set) << typed;
  }
  FormatSelection(kCharacterPage, [](ZWND page) {
    // The arrow key alone must check the matching button. The 0.5 points typed afterwards are
    // stored as 10.
    PressKeyInField(page, 100, VK_DOWN);
    EXPECT_TRUE(Dlg_IsChecked(page, 220));
    TypeInto(page, 100, "0.5");
    SelectEntry(page, 187, "Bold Italic");
  });
  EXPECT_EQ(GetCharacterFormat().offset, 10);
  EXPECT_TRUE(GetCharacterFormat().bold && GetCharacterFormat().italic);
  // The opposite direction starts with its own distance of 3 points, stored as -60, and doesn't
  // reuse the 10.
  FormatSelection(kCharacterPage, [](ZWND page) { ClickControl(page, 219); });
  EXPECT_EQ(GetCharacterFormat().offset, -60);
}

TEST_F(TextPages, ChoicesForMixedFormatsCanBeReverted) {
  ShowRecords({"{para align=1}{char bold=1 strike=1 offset=40 underline=1}a{p}{char size=240}b"});
  // Covers both paragraphs, whose formats differ, so the controls start without a definite value.
  Select(0, 0, 3);
  FormatSelection(kCharacterPage, [](ZWND page) {
    EXPECT_EQ(Dlg_Text(page, 176), "");
    // Two clicks check 219 and clear it again. The other control has three states, so it needs
    // three clicks to return to the mixed one.
    for (const int id : {219, 219, 197, 197, 197}) ClickControl(page, id);
    for (const char* entry : {"Double", "Unchanged"}) SelectEntry(page, 180, entry);
    page = ShowPage(page, 1);
    // A second click on a checked button clears it, which is the only way back to "no choice"
    // here.
    for (const int id : {220, 220}) ClickControl(page, id);
    EXPECT_EQ(Dlg_CheckedRadio(page, 218, 221), 0);
  });
  ExpectNothingStored();
}

TEST_F(TextPages, ClearingControlMakesMemberOfStyleUnspecified) {
  book_->AddCharStyle("Term", "size=210 bold=1 outline=1 color=0x123456");
  ShowRecords({"text"});
  int writes = 0;
  // The callback counts the writes: Apply stores the change, and the OK that ExpectSheet clicks
  // afterwards finds nothing left to store, so the count must be 1.
  const tagSTYLEFORMATAPPLY style{infobase_, book_->names["Term"], kCharStyleKind, "Term",
                                  0,         [&] { ++writes; }};
  ExpectSheet([](ZWND page) {
    EXPECT_EQ(List_Count(Sheet_GetFromPage(page), kIdSheetTabs), 1);
    // In a style, an empty size means "not specified": the member must leave the mask, while the
    // other three stay in it.
    TypeInto(page, 177, "");
    ClickControl(Sheet_GetFromPage(page), kIdApply);
  });
  ModifyStyleFormat(document_, style);
  StoredStyle stored;
  RequireSuccess(ReadStyle(infobase_, style.id, style.kind, &stored));
  EXPECT_EQ(stored.character.mask, uint32_t{TAVCHAR_BOLD | TAVCHAR_OUTLINE | TAVCHAR_TEXTCOLOR});
  EXPECT_EQ(writes, 1);

  ExpectMessageBox();
  // No style has this ID, so reading fails and a message must appear instead of the dialog.
  ModifyStyleFormat(document_, {infobase_, {999999}, kParaStyleKind});
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kCannotReadStyleFormat, "bqrenu4")));
}

// The left indent stops at 0, but the first line may go 1 inch to the left (-1440). 99 inches
// before the paragraph are limited to 5 inches (7200), and one step down from a line height of 180
// ends at 0, not below it.
TEST_F(TextPages, LimitsChangedLengthsToTheirRanges) {
  ShowRecords({"{para left=500 height=180}text"});
  FormatSelection(kParagraphPage, [](ZWND page) {
    TypeInto(page, 100, "-1");
    TypeInto(page, 101, "-1");
    TypeInto(page, 103, "99");
    PressKeyInField(page, 106, VK_DOWN);
    TypeInto(page, 107, "1.45");
    PressKeyInField(page, 107, VK_UP);
  });
  const tagTAVPARA format = GetParagraphFormat();
  EXPECT_THAT((std::vector{format.leftIndent, format.firstIndent, format.spaceBefore, format.lineHeight,
                           format.lineSpacing & 0xFFFF}),
              ElementsAre(0, -1440, 7200, 0, 0x8001));
}

TEST_F(TextPages, KeepsInputAfterError) {
  ShowRecords({"text"});
  // Makes storing fail. The dialog must then stay open and return to the page with the input,
  // although OK was clicked on another page.
  Document_SetReadOnly(document_, true);
  FormatSelection(kParagraphPage, [&](ZWND page) {
    TypeInto(page, 100, "1");
    ExpectMessageBox();
    ClickControl(Sheet_GetFromPage(ShowPage(page, 0)), kIdOk);
    EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kCannotChangeFormatting, "bqrenu4")));
    EXPECT_EQ(Sheet_CurrentPage(Sheet_GetFromPage(page)), page);
    // Has to happen within the steps: ExpectSheet clicks OK again right after them, and this time
    // storing must succeed with the input that was kept.
    Document_SetReadOnly(document_, false);
  });
  EXPECT_EQ(GetParagraphFormat().leftIndent, 1440);
}

// 1134 units can't be written exactly in inches with three decimals, so a stop that went through
// its displayed text could move. The low digit of the kind is the alignment and the high digit the
// leader, as the expected values after each click show.
TEST_F(TextPages, TabStopsKeepTheirExactPositions) {
  using Stop = std::pair<int32_t, int>;
  ShowRecords({"{para tab=1134 tab=2000}a{p}{para tab=700}b"});
  FormatSelection(kTabsPage, [](ZWND page) {
    for (const int id : {220, 224, 159}) ClickControl(page, id);
    ClickControl(page, 222);
    TypeInto(page, 175, "right");
    ClickControl(page, 159);
    // Entry 1 is the stop at 2000, since the list is sorted by position. It is removed.
    List_Select(page, 186, 1);
    ClickControl(page, 160);
    ClickControl(page, 218);
    // Not added with the button: OK must add the pending text itself. 30 inches would be 43200 and
    // are limited to 31680, while "right" is stored as 32767.
    TypeInto(page, 175, "30");
  });
  EXPECT_THAT(Stops(), ElementsAre(Stop(1134, 0x22), Stop(31680, 0), Stop(32767, 2)));

  FormatSelection(kTabsPage, [](ZWND page) {
    // Clicks change the selected stop at once, and only one half of its kind: 0x22 becomes 0x21
    // here, and the next stop gets a leader and goes from 0 to 0x10.
    ClickControl(page, 219);
    Dlg_FocusControl(page, 186);
    PressAndReleaseKey(VK_DOWN);
    ClickControl(page, 223);
  });
  EXPECT_THAT(Stops(), ElementsAre(Stop(1134, 0x21), Stop(31680, 0x10), Stop(32767, 2)));

  Select(0, 0, 3);
  FormatSelection(kTabsPage, [](ZWND page) {
    // The paragraphs have different stops, so none are listed. Clearing must still remove them
    // from both, after which the member is no longer mixed.
    EXPECT_EQ(List_Count(page, 186), 0);
    ClickControl(page, 161);
  });
  EXPECT_TRUE((GetParagraphFormat().mask & TAVPARA_TABS) && Stops().empty());
}

TEST_F(TextPages, AllowsAtMostFortyTabStops) {
  std::string format = "{para";
  // The stops are 0.1 inches apart, so the last of the 40 is at 4 inches and the 9 typed below
  // would be the 41st.
  for (int stop = 1; stop <= TAVPARA_MAX_TABS; ++stop) format += " tab=" + std::to_string(stop * 144);
  ShowRecords({format + "}text"});
  FormatSelection(kTabsPage, [](ZWND page) {
    TypeInto(page, 175, "9");
    ExpectMessageBox();
    ClickControl(Sheet_GetFromPage(page), kIdOk);
    EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kTooManyTabs, "bqrenu4")));
    ClickControl(page, 219);
    // 0.1 inches is 144, where a stop already exists. It is replaced by one of kind 1, so the
    // count stays at 40.
    TypeInto(page, 175, "0.1");
  });
  EXPECT_EQ(Stops().size(), 40u);
  EXPECT_EQ(Stops()[0], std::pair(144, 1));
}

TEST_F(TextPages, UpdatesControlsOfBorderPage) {
  ShowRecords({"{para shade=0xFFFFFF topborder=31:7:255}a{p}{para shade=0xFFFFFF topborder=60}b"});
  Select(0, 0, 3);
  FormatSelection(kBorderPage, [](ZWND page) {
    EXPECT_TRUE(Dlg_IsChecked(page, 219));
    const ZWND preview = Dlg_GetControl(page, 231);
    const ZPOINT middle = Wnd_GetClientRect(preview).Center();
    // A click beside the middle selects the left side, which has no line in either paragraph. With
    // Shift, the click on the right adds that side, so the width chosen next goes to both.
    Click(preview, {middle.x - 30, middle.y});
    EXPECT_TRUE(Dlg_IsChecked(page, 218) && !Dlg_IsEnabled(page, 219));
    EXPECT_EQ(Dlg_Text(page, 175), "None");
    Click(preview, {middle.x + 30, middle.y}, kShiftModifier);
    SelectEntry(page, 186, "1.5 pt");
    EXPECT_EQ(Dlg_Text(page, 175), "Automatic");
    Click(preview, {middle.x, middle.y - 20});
    TypeInto(page, 100, "1");
    ClickControl(page, 219);
    SelectEntry(page, 176, "None");
  });
  // Only the first paragraph, because the top borders of the two still differ. Its own top width
  // of 31 must have survived the steps.
  Select(0, 0, 0);
  tagTAVPARA format = GetParagraphFormat();
  EXPECT_THAT((std::vector{format.leftBorder.width, format.topBorder.width, format.rightBorder.width,
                           format.bottomBorder.width, format.shade.pattern}),
              ElementsAre(30, 31, 30, 0, 0));

  Select(0, 0, 3);
  FormatSelection(kBorderPage, [](ZWND page) {
    // Leaves no side selected. The button must work on the whole border all the same, and give
    // both paragraphs the same top border, so that its mask bit is set.
    PressKeyInField(page, 231, VK_RIGHT);
    ClickControl(page, 161);
  });
  format = GetParagraphFormat();
  EXPECT_TRUE(format.mask & TAVPARA_TOPBORDER);
  EXPECT_THAT((std::vector{format.leftBorder.width, format.topBorder.width, format.topBorder.space}),
              ElementsAre(0, 30, 43));
}

TEST_F(TextPages, TextPropertiesListsMostSpecificFormatFirst) {
  book_->AddLevel("Chapter", "size=300");
  book_->AddParaStyle("Quote", "italic=1");
  book_->AddCharStyle("Term", "bold=1");
  book_->AddLinkStyle("Jump", "underline=1");
  book_->AddHighlighter("Yellow", "back=0xFFFF");
  book_->AddField("Name", "");
  ShowRecords(
      {"plain",
       "{level Chapter}{parastyle Quote}{para left=99}{field Name}{highlighter Yellow}{link Web x Jump}"
       "{style Term}{char size=500}text{/link}{/highlighter Yellow}{/field Name}"});
  const auto layers = [&] {
    std::vector<std::string> texts;
    ExpectDialog(151, [&](ZWND dialog) {
      for (int index = 0; index < List_Count(dialog, 186); ++index) {
        texts.push_back(List_Text(dialog, 186, index));
        // Moves through the list while it is read, so that the details below it are updated for
        // the entries.
        PressKeyInField(dialog, 186, VK_DOWN);
      }
      EXPECT_EQ(Dlg_Text(dialog, 132), "Zoom: 60 %");
      ClickControl(dialog, kIdCancel);
    });
    TextPropertiesDialog(document_, infobase_, document_);
    return texts;
  };
  EXPECT_THAT(layers(), ElementsAre(HasSubstr("Level: ")));
  // A caret within "text", where eight settings overlap. Character formats come before paragraph
  // formats, and direct formatting comes before the styles in each group.
  Select(1, 2, 2);
  EXPECT_THAT(layers(), ElementsAre(HasMessage(msg::kOwnCharacterFormat, "bqrenu4"), "Link style: Jump",
                                    "Highlighter: Yellow", "Field: Name", "Character style: Term",
                                    HasMessage(msg::kOwnParagraphFormat, "bqrenu4"), "Paragraph style: Quote",
                                    "Level: Chapter"));
}

}  // namespace
}  // namespace reader
