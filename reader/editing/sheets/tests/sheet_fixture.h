// A document window on an infobase, and the sheets that format it.
#pragma once

#include "controls/document/text/formats.h"
#include "dialogs/testing/dialog_fixture.h"
#include "platform/desk/sheet.h"
#include "reader/editing/sheets/format_sheets.h"
#include "reader/editing/sheets/selection_apply.h"
#include "uikit/base/lengths.h"

namespace reader {

using namespace dialogs::test;
using document::Differences;
using PageSteps = std::function<void(ZWND page)>;

class SheetTest : public dialogs::test::DialogTest {
 protected:
  tagTAVCHARA Character() const { return FormatOf(document_, Document_GetCharFormat); }
  tagTAVPARA Paragraph() const { return FormatOf(document_, Document_GetParaFormat); }

  // The next sheet gets these steps on the page that it opens with, and then OK.
  static void OnSheet(PageSteps steps) {
    OnDialog(kSheetDialog, [steps](ZWND sheet) {
      steps(Sheet_CurrentPage(sheet));
      ClickItem(sheet, kIdOk);
    });
  }
  void Format(LayoutPage page, PageSteps steps, int32_t unit = uikit::kUnitInch) {
    OnSheet(std::move(steps));
    DoLayoutDialog(document_, document_, kAllLayoutPages, page, unit);
  }
  static ZWND Turn(ZWND page, int index) {
    const ZWND sheet = Sheet_OfPage(page);
    Sheet_SelectPage(sheet, index);
    Settle();
    return Sheet_CurrentPage(sheet);
  }
  // Shows each page, and goes through its controls.
  static void LookAround(ZWND page) {
    for (int index = 0; index < List_Count(Sheet_OfPage(page), kIdSheetTabs); ++index) {
      const ZWND shown = Turn(page, index);
      for (const int id : Dlg_Controls(shown)) Dlg_Focus(shown, id);
    }
    EXPECT_FALSE(Dlg_IsEnabled(Sheet_OfPage(page), kIdApply));
  }
  // With the arrow keys, so that the entries between are chosen too.
  static void Choose(ZWND page, int list, std::string_view entry) {
    const int wanted = List_Find(page, list, entry);
    ASSERT_NE(wanted, kNoItem) << entry;
    Dlg_Focus(page, list);
    for (int step = 0; step < 30 && Dlg_Text(page, list) != entry && List_Selection(page, list) != wanted;
         ++step)
      Press(List_Selection(page, list) < wanted ? VK_DOWN : VK_UP);
  }
  static void Step(ZWND page, int field, uint32_t key) {
    Dlg_Focus(page, field);
    Press(key);
  }
};

}  // namespace reader
