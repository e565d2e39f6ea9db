// For tests: a document window that displays an infobase, and functions that use the format dialogs.
#pragma once

#include "controls/document/text/format_merging_and_comparison.h"
#include "dialogs/testing/dialog_fixture.h"
#include "platform/desk/property_sheet.h"
#include "reader/editing/format_dialogs/selected_text_formatter.h"
#include "reader/editing/format_dialogs/text_and_table_format_dialogs.h"
#include "uikit/base/measurement_formatting.h"

namespace reader {

using namespace dialogs::test;
using document::GetDifferingMembers;
using PageSteps = std::function<void(ZWND page)>;

class SheetTest : public dialogs::test::DialogTest {
 protected:
  tagTAVCHARA GetCharacterFormat() const { return GetFormat(document_, Document_GetCharFormat); }
  tagTAVPARA GetParagraphFormat() const { return GetFormat(document_, Document_GetParaFormat); }

  // When the next dialog opens, calls `steps` with its current page, and then clicks OK.
  static void ExpectSheet(PageSteps steps) {
    ExpectDialog(kSheetDialog, [steps](ZWND sheet) {
      steps(Sheet_CurrentPage(sheet));
      ClickControl(sheet, kIdOk);
    });
  }
  void FormatSelection(LayoutPage page, PageSteps steps, int32_t unit = uikit::kUnitInch) {
    ExpectSheet(std::move(steps));
    DoLayoutDialog(document_, document_, kAllLayoutPages, page, unit);
  }
  static ZWND ShowPage(ZWND page, int index) {
    const ZWND sheet = Sheet_GetFromPage(page);
    Sheet_SelectPage(sheet, index);
    ProcessPendingEvents();
    return Sheet_CurrentPage(sheet);
  }
  // Displays each page, and moves the focus to each of its controls. This must not change anything.
  static void VisitAllPages(ZWND page) {
    for (int index = 0; index < List_Count(Sheet_GetFromPage(page), kIdSheetTabs); ++index) {
      const ZWND shown = ShowPage(page, index);
      for (const int id : Dlg_ControlIds(shown)) Dlg_FocusControl(shown, id);
    }
    EXPECT_FALSE(Dlg_IsEnabled(Sheet_GetFromPage(page), kIdApply));
  }
  // Selects an entry with the arrow keys, so that all entries in between are selected, too.
  static void SelectEntry(ZWND page, int list, std::string_view entry) {
    const int wanted = List_Find(page, list, entry);
    ASSERT_NE(wanted, kNoItem) << entry;
    Dlg_FocusControl(page, list);
    for (int step = 0; step < 30 && Dlg_Text(page, list) != entry && List_SelectedIndex(page, list) != wanted;
         ++step)
      PressAndReleaseKey(List_SelectedIndex(page, list) < wanted ? VK_DOWN : VK_UP);
  }
  static void PressKeyInField(ZWND page, int field, uint32_t key) {
    Dlg_FocusControl(page, field);
    PressAndReleaseKey(key);
  }
};

}  // namespace reader
