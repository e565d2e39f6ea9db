/*
 * Drives the style dialogs as a user would, with clicks and key presses, and then checks the
 * document and the infobase. The fixture builds three short records and five styles, and its
 * helper registers the steps before it opens the dialog, because the dialog is over by the time
 * the call returns. Dialogs opened from inside those steps are likewise expected before the click
 * that brings them up. The chosen filter outlasts a dialog, so the fixture resets it after each
 * test.
 */
#include "common/test_message_matching.h"
#include "dialogs/testing/dialog_fixture.h"
#include "platform/desk/property_sheet.h"
#include "reader/editing/item_kinds/style_and_bookmark_kinds.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.enu.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.h"
#include "reader/editing/style_list/style_list.h"

namespace reader {
namespace {

using common::HasMessage;

using namespace dialogs::test;

// Control numbers for two dialogs: 10010 has the filter and the buttons, 10011 has the name and
// the kinds, and kList is used in both.
enum {
  kName = 100,
  kNew = 159,
  kDelete,
  kRename,
  kModify,
  kFilter = 175,
  kList = 186,
  kKinds,
  kSample = 229
};
// One bit for each kind of style. 15 - 4 = 11, so 4 is the bit for levels.
constexpr uint32_t kAllKinds = 15, kWithoutLevels = 11;

class Styles : public DialogTest {
 protected:
  Styles() {
    StyleList_Initialize();
    book_->AddLevel("Part", "size=333");
    // The indent of 721 and the italics are what a level made from this paragraph must show later.
    book_->AddParaStyle("Quote", "italic=1", "left=721");
    book_->AddCharStyle("Loud", "bold=1");
    for (const char* name : {"Old", "Fresh"}) book_->AddLinkStyle(name, "underline=1");
    // The text of record 2 is "go one2three on". The links aa, bb and cc cover the characters 3 to
    // 5, 6, and 7 to 11, and offsets in the tests count these characters, not the markup.
    ShowRecords({"{level Part}title", "{parastyle Quote}plain {style Loud}loud{/style}",
                 "go {link Web aa Old}one{/link}{link Web bb Old}2{/link}{link Web cc Old}three{/link} on"});
  }
  // Runs while the base fixture still exists. Without the return to row 0, a filter left by one
  // test would hide styles from the next.
  ~Styles() override {
    Run([](ZWND dialog) {
      List_Select(dialog, kFilter, 0);
      ClickControl(dialog, kIdCancel);
    });
  }

  // True means that a style was applied; a cancelled dialog gives false.
  bool Run(const std::function<void(ZWND)>& steps, uint32_t kinds = kAllKinds) {
    ExpectDialog(10010, steps);
    return StyleDialog(nullptr, infobase_, nullptr, document_, 0, kinds);
  }

  static std::string Selected(ZWND dialog) {
    tagTAVID id;
    std::string name;
    StyleList_GetCurSel(Dlg_GetControl(dialog, kList), &id, nullptr, &name);
    return name;
  }

  // Takes at most 20 steps down, so a missing name ends the loop. The failed assertion then leaves
  // only this function, and the caller's later steps still run.
  static void Pick(ZWND dialog, std::string_view name) {
    Dlg_FocusControl(dialog, kList);
    PressAndReleaseKey(VK_HOME);
    for (int rows = 0; rows < 20 && Selected(dialog) != name; ++rows) PressAndReleaseKey(VK_DOWN);
    ASSERT_EQ(Selected(dialog), name);
  }

  static void FilterBy(ZWND dialog, std::string_view kinds) {
    Dlg_FocusControl(dialog, kFilter);
    PressAndReleaseKey(VK_HOME);
    // The row's index is the number of Down presses. An index of 0 or less stays on the first row.
    for (int row = List_Find(dialog, kFilter, kinds); row > 0; --row) PressAndReleaseKey(VK_DOWN);
  }

  // Returns the data and the style of the link at each of these characters.
  std::string Links() {
    std::string links;
    // The ends of aa, the single character of bb and the ends of cc, so a style set on only part
    // of a link shows up.
    for (const uint32_t offset : {3, 5, 6, 7, 11}) {
      // This moves the selection, so a test must check the anchor and the caret before it calls
      // Links.
      Select(2, offset, offset + 1);
      tagTAVLINKA link[2];
      tagTAVID style{};
      EXPECT_EQ(Document_GetLink(document_, link, sizeof link), 1);
      Document_GetLinkStyle(document_, &style);
      links += std::string(static_cast<const char*>(link->data), link->dataLength) +
               kLinkStyles.FindName(infobase_, style) + " ";
    }
    return links;
  }
};

TEST_F(Styles, SelectsInnermostStyleAndStoresNothing) {
  // Offset 8 of "plain loud" is in both Quote and Loud, and the inner one wins. Offset 1 of the
  // last record has no style of its own, which selects Normal Level, the one that cannot be
  // deleted.
  const struct {
    uint32_t record, offset;
    const char* style;
  } cases[] = {{0, 1, "Part"}, {1, 1, "Quote"}, {1, 8, "Loud"}, {2, 4, "Old"}, {2, 1, "Normal Level"}};
  for (const auto& [record, offset, style] : cases) {
    Select(record, offset, offset);
    EXPECT_FALSE(Run([&](ZWND dialog) {
      EXPECT_EQ(Selected(dialog), style);
      EXPECT_EQ(Dlg_IsEnabled(dialog, kDelete), Selected(dialog) != "Normal Level");
      ExpectDialog(kSheetDialog, [](ZWND sheet) {
        // Visiting the pages and clicking OK without a change must store nothing.
        for (int page = 1; page < List_Count(sheet, kIdSheetTabs); ++page) Sheet_SelectPage(sheet, page);
        ClickControl(sheet, kIdOk);
      });
      ClickControl(dialog, kModify);
      Pick(dialog, "(No character style)");
      EXPECT_FALSE(Dlg_IsEnabled(dialog, kModify));
      ClickControl(dialog, kIdCancel);
    }));
  }
  ExpectNothingStored();
}

TEST_F(Styles, AppliesAllKindsAndStaysOpenAfterError) {
  const std::pair<const char*, int32_t (*)(ZWND, tagTAVID*)> cases[] = {
      {"Loud", Document_GetCharStyle}, {"Quote", Document_GetParaStyle}, {"Part", Document_GetLevel}};
  // Selected once for all cases, so the three styles pile up in the same place.
  Select(2, 0, 2);
  for (const auto& [name, get] : cases) {
    EXPECT_TRUE(Run([&](ZWND dialog) {
      Pick(dialog, name);
      // The refusal must leave the dialog open, because Enter then has to apply the same choice.
      Document_SetReadOnly(document_, true);
      EXPECT_THAT(GetMessageAfterClick(dialog, kIdOk), HasSubstr("cannot be applied. "));
      Document_SetReadOnly(document_, false);
      PressAndReleaseKey(VK_RETURN);
    }));
    tagTAVID applied{};
    get(document_, &applied);
    EXPECT_EQ(applied, book_->names[name]);
  }
  EXPECT_FALSE(Document_IsRecordDirty(document_));
}

TEST_F(Styles, AppliesLinkStyleToOneWholeLink) {
  const std::string unchanged = "aaOld aaOld bbOld ccOld ccOld ";
  // A caret in a link or a selection within one link, in either direction, is enough. The others
  // are refused: 1 is in plain text, 2 to 5 starts before "one", 5 to 7 touches aa and bb, and 9
  // to 14 runs past the end of cc.
  const struct {
    uint32_t from, to;
    std::string links;
  } cases[] = {{4, 4, "aaFresh aaFresh bbOld ccOld ccOld "},
               {6, 7, "aaOld aaOld bbFresh ccOld ccOld "},
               {9, 7, "aaOld aaOld bbOld ccFresh ccFresh "},
               {1, 1, unchanged},
               {2, 5, unchanged},
               {5, 7, unchanged},
               {9, 14, unchanged}};
  for (const auto& [from, to, links] : cases) {
    Select(2, from, to);
    const bool applied = Run([&](ZWND dialog) {
      Pick(dialog, "Fresh");
      if (links != unchanged) return ClickControl(dialog, kIdOk);
      EXPECT_THAT(GetMessageAfterClick(dialog, kIdOk), HasMessage(msg::kLinkStyleNeedsOneLink, "bqrenu4"));
      ClickControl(dialog, kIdCancel);
    });
    // Checked in this order so that a backward selection, such as 9 to 7, is seen to stay
    // backward.
    EXPECT_EQ(Document_GetAnchorPos(document_), from);
    EXPECT_EQ(Document_GetCaretPos(document_), to);
    EXPECT_EQ(Links(), links) << from << " to " << to;
    // Puts the old style back, so that each case starts from the same links.
    if (applied) RequireSuccess(Document_Undo(document_));
  }
}

TEST_F(Styles, AddsLevelWithCurrentFormatAboveChosenLevel) {
  Select(1, 1, 1);
  Run([&](ZWND dialog) {
    FilterBy(dialog, "Character styles");
    ExpectDialog(10011, [&](ZWND asking) {
      // Even the text of the row for no style counts as a taken name.
      TypeInto(asking, kName, "(No character style)");
      EXPECT_THAT(GetMessageAfterClick(asking, kIdOk), HasSubstr("already"));
      TypeInto(asking, kName, "Book");
      EXPECT_FALSE(Dlg_IsEnabled(asking, kList));
      Dlg_FocusControl(asking, kKinds);
      // End picks the last kind, levels. Only then does the list serve to choose the level that
      // the new one goes above.
      PressAndReleaseKey(VK_END);
      Pick(asking, "Part");
      ClickControl(asking, kIdOk);
    });
    ClickControl(dialog, kNew);
    // The filter for character styles would hide the new level, so it must have been given up.
    EXPECT_EQ(Dlg_Text(dialog, kFilter), "All styles");
    EXPECT_EQ(Selected(dialog), "Book");
    EXPECT_THAT(GetPaintedTexts(Dlg_GetControl(dialog, kSample)), testing::Contains(HasSubstr("Book")));
    ClickControl(dialog, kIdCancel);
  });
  tagTAVID top{};
  tagTAVPARA paragraph{.size = sizeof paragraph};
  tagTAVCHARA character{.size = sizeof character};
  // The level exists although the dialog was cancelled, and its depth of 1 puts it above Part.
  RequireSuccess(Tav_GetLevelByDepth(infobase_, 1, &top));
  EXPECT_EQ(kLevels.FindName(infobase_, top), "Book");
  RequireSuccess(Tav_ReadLevelA(infobase_, &top, nullptr, &paragraph, &character));
  EXPECT_EQ(paragraph.leftIndent, 721);
  EXPECT_TRUE(character.italic);
}

TEST_F(Styles, NewParagraphStyleCanBeModifiedBeforeItIsApplied) {
  Select(2, 1, 1);
  const auto getAlignment = [&] {
    tagTAVPARA format{.size = sizeof format};
    Document_GetParaFormat(document_, &format);
    return format.alignment;
  };
  // Set directly, so that the undo at the end has a value to return to that differs from the
  // style's.
  tagTAVPARA centered{.size = sizeof centered, .mask = TAVPARA_ALIGNMENT, .alignment = 1};
  RequireSuccess(Document_SetParaFormat(document_, &centered));
  EXPECT_TRUE(Run([&](ZWND dialog) {
    Pick(dialog, "Quote");
    ExpectDialog(10011, [&](ZWND asking) {
      TypeInto(asking, kName, "Mine");
      ClickControl(asking, kIdOk);
    });
    ClickControl(dialog, kNew);
    ExpectDialog(kSheetDialog, [](ZWND sheet) {
      constexpr int kParagraph = 1, kRight = 220;
      Sheet_SelectPage(sheet, kParagraph);
      ClickControl(Sheet_CurrentPage(sheet), kRight);
      ClickControl(sheet, kIdOk);
    });
    ClickControl(dialog, kModify);
    ClickControl(dialog, kIdOk);
  }));
  EXPECT_EQ(getAlignment(), 2);
  // A single undo takes back the whole style and brings back the direct alignment.
  RequireSuccess(Document_Undo(document_));
  EXPECT_EQ(getAlignment(), 1);
}

TEST_F(Styles, RemembersFilter) {
  const auto expectAndSet = [](const char* expected, const char* wanted) {
    return [=](ZWND dialog) {
      EXPECT_EQ(Dlg_Text(dialog, kFilter), expected);
      FilterBy(dialog, wanted);
      ClickControl(dialog, kIdCancel);
    };
  };
  Run(expectAndSet("All styles", "Paragraph styles"));
  Run(expectAndSet("Paragraph styles", "Paragraph styles"), kCharStyleKind | kParaStyleKind);
  Run(expectAndSet("Paragraph styles", "Levels"));
  // Levels are not offered in this run, so the remembered filter cannot be used and all styles are
  // shown.
  Run(expectAndSet("All styles", "All styles"), kWithoutLevels);
}

TEST_F(Styles, RejectsStyleThatAnotherUserHasDeleted) {
  // The other user can see only what has been committed.
  RequireSuccess(Tav_CommitA(infobase_, nullptr, nullptr));
  Select(2, 4, 4);
  Run([&](ZWND dialog) {
    Pick(dialog, "Fresh");
    // The deletion comes after the choice, so the dialog still has Fresh selected when OK is
    // clicked.
    tagTAV* other = OpenAsOtherUser(2);
    RequireSuccess(Tav_RemoveLinkStyleA(other, "Fresh"));
    RequireSuccess(Tav_CommitA(other, nullptr, nullptr));
    EXPECT_THAT(GetMessageAfterClick(dialog, kIdOk), HasSubstr("Another user has deleted this style"));
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_EQ(Links(), "aaOld aaOld bbOld ccOld ccOld ");
}

TEST_F(Styles, IgnoresStyleThatWasDeletedMeanwhile) {
  Run([&](ZWND dialog) {
    Pick(dialog, "Loud");
    RequireSuccess(Tav_RemoveCharStyleA(infobase_, "Loud"));
    ProcessPendingEvents();
    // Neither click may close the dialog or ask anything: the question is expected only further
    // down.
    ClickControl(dialog, kIdOk);
    ClickControl(dialog, kDelete);
    EXPECT_EQ(Selected(dialog), "Part");
    // The first record uses Part, so the deletion is refused even after the user has confirmed it.
    ExpectMessageBox("Yes");
    EXPECT_THAT(GetMessageAfterClick(dialog, kDelete), HasSubstr("not empty"));
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_EQ(Text(), "title|plain loud|go one2three on");
}

}  // namespace
}  // namespace reader
