// A document window on an infobase, and the sheets that format it.
#pragma once

#include <gmock/gmock.h>

#include "controls/document/testing/sample_infobase.h"
#include "controls/document/text/formats.h"
#include "platform/desk/sheet.h"
#include "platform/desk/testing/driver.h"
#include "reader/editing/sheets/format_sheets.h"
#include "reader/editing/sheets/selection_apply.h"
#include "uikit/base/lengths.h"
#include "uikit/base/locale_resources.h"

namespace reader {

using namespace desk;
using namespace desk::test;
using document::Differences;
using document::Must;
using testing::ElementsAre;
using testing::HasSubstr;
using PageSteps = std::function<void(ZWND page)>;

class SheetTest : public DeskTest {
 protected:
  SheetTest() {
    uint32_t english = 0x409;
    uikit::g_hinstResource = uikit::Locale_LoadResourceDLL(reinterpret_cast<const void*>(&Tav_Initialize), {},
                                                           "Bqr%s%s", &english, nullptr);
    document::RegisterTestPictures();
    Must(ZrCtrl_Initialize(english));
    book_.emplace("sample.tav");
    window_ = Open(kDocumentClass, {600, 400});
    Document_SetUndoLevels(window_, 10);
  }
  ~SheetTest() override {
    Wnd_Destroy(window_);
    book_.reset();
    ZrCtrl_Terminate();
  }

  void Show(const std::vector<std::string>& records) {
    book_->Fill(records);
    Must(Document_SetBinderPage(window_, book_->page));
  }
  void Select(uint32_t from, uint32_t to, uint32_t record = 0) {
    Document_SetSelection(window_, record, to, record, from);
  }
  tagTAVCHARA Character() const { return FormatOf(window_, Document_GetCharFormat); }
  tagTAVPARA Paragraph() const { return FormatOf(window_, Document_GetParaFormat); }
  bool IsUntouched() const {
    return !Document_CanUndo(window_) && Document_Flush(window_) == 0 && !Tav_IsModified(book_->infobase);
  }

  // The next sheet gets these steps on the page that it opens with, and then OK.
  static void OnSheet(PageSteps steps) {
    OnDialog(kSheetDialog, [steps](ZWND sheet) {
      steps(Sheet_CurrentPage(sheet));
      ClickItem(sheet, kIdOk);
    });
  }
  void Format(LayoutPage page, PageSteps steps, int32_t unit = uikit::kUnitInch) {
    OnSheet(std::move(steps));
    DoLayoutDialog(window_, window_, kAllLayoutPages, page, unit);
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

  std::optional<document::SampleInfobase> book_;
  ZWND window_;
};

}  // namespace reader
