/*
 * Tests the small dialogs by operating them like a user. Each dialog is modal, so its script is
 * registered with ExpectDialog before the call that opens it, and runs while that call is waiting.
 * Afterwards, the tests check the returned value, the files and the texts of the message boxes.
 * Controls are addressed by number, since the enums of the dialog classes are private.
 */
#include <gmock/gmock.h>

#include <fstream>

#include "controls/contents.h"
#include "controls/document/testing/sample_infobase.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/file.h"
#include "reader/editing/style_list/style_list.h"
#include "reader/view/file_commands.h"
#include "reader/view/small_dialogs/date_and_number_format_page.h"
#include "reader/view/small_dialogs/missing_infobase_dialogs.h"
#include "reader/view/small_dialogs/query_template_import_and_export.h"
#include "uikit/dialog/length_field.h"

namespace reader {
namespace {

using namespace desk;
using namespace desk::test;
using testing::ElementsAre;
using testing::HasSubstr;

std::string Contents(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

class SmallDialogs : public DeskTest {
 protected:
  SmallDialogs() {
    uint32_t english = 0x409;
    uikit::g_hinstResource = uikit::Locale_LoadResourceDLL(nullptr, "", "Bqr%s%s", &english, nullptr);
    Tav_Initialize(english);
    ZrCtrl_Initialize(english);
    StyleList_Initialize();
    book_.emplace("book.tav");
  }
  ~SmallDialogs() override {
    // The infobase must be closed before the libraries are terminated. A plain member would be
    // destroyed only after this body, which is why `book_` is optional.
    book_.reset();
    ZrCtrl_Terminate();
    Tav_Terminate();
  }

  std::optional<document::SampleInfobase> book_;
};

TEST_F(SmallDialogs, ZoomRejectsAndCorrectsValuesOutOfRange) {
  ExpectDialog(107, [](ZWND dialog) {
    EXPECT_EQ(Dlg_CheckedRadio(dialog, 218, 221), 219);
    // Typing selects the button for a custom value, 221. OK then shows a message, corrects 9 to 10
    // or 501 to 500, and leaves the dialog open for the next attempt.
    for (const auto& [typed, corrected] : {std::pair{"9", 10}, {"501", 500}}) {
      TypeInto(dialog, 100, typed);
      EXPECT_EQ(Dlg_CheckedRadio(dialog, 218, 221), 221);
      ExpectMessageBox();
      ClickControl(dialog, kIdOk);
      EXPECT_EQ(uikit::Length_GetValue(dialog, 100), corrected);
    }
    ClickControl(dialog, 220);
    ClickControl(dialog, kIdOk);
  });
  // The 75 comes from button 220, which takes precedence over the 500 left in the field.
  EXPECT_EQ(ZoomDialog(nullptr, 0), 75);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("10 to 500"), HasSubstr("10 to 500")));
}

TEST_F(SmallDialogs, ExpandToLevelStartsAtTheCurrentLevel) {
  for (const char* level : {"Volume", "Book", "Chapter"}) book_->AddLevel(level, "");
  const ZWND contents = Open(kContentsClass);
  ExpectDialog(168, [](ZWND) {
    PressAndReleaseKey(VK_DOWN);
    PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_TRUE(ExpandToLevelDialog(nullptr, book_->infobase, contents));
  // Depth 2 is expected because Down moves one entry on from the level at depth 1.
  EXPECT_EQ(Contents_GetHeadingDepth(contents), 2u);
  Wnd_Destroy(contents);
}

TEST_F(SmallDialogs, FormatPageStaysOpenIfTheChoiceIsRejected) {
  constexpr uint32_t kDateField = 4;
  std::vector<uint32_t> applied;
  DateAndNumberFormatPage page(book_->infobase, kDateField, 1, [&](uint32_t index) {
    applied.push_back(index);
    // Rejects the first call and accepts the second.
    return applied.size() > 1;
  });
  ExpectDialog(kSheetDialog, [](ZWND sheet) {
    Dlg_FocusControl(Sheet_CurrentPage(sheet), 186);
    PressAndReleaseKey(VK_DOWN);
    ClickControl(sheet, kIdOk);
    EXPECT_TRUE(Dlg_IsEnabled(sheet, kIdApply));
    SavePng(sheet, "pictures");
    ClickControl(sheet, kIdOk);
  });
  PropertySheet sheet{.pages = {page.Page()}};
  EXPECT_EQ(Sheet_Run(&sheet, nullptr), kIdOk);
  // Down moves from format 1 to 2. The first OK is rejected, so the page still regards 1 as
  // current and offers 2 again at the second OK.
  EXPECT_THAT(applied, ElementsAre(2, 2));
}

TEST_F(SmallDialogs, LocateReturnsTheSelectedFile) {
  ExpectDialog(158, [](ZWND dialog) {
    EXPECT_EQ(Dlg_Text(dialog, 102), "/gone/book.tav");
    // Must be set up before the click, which opens the file dialog and waits for it.
    ExpectFileDialog(std::filesystem::absolute("book.tav"));
    ClickControl(dialog, 159);
    ClickControl(dialog, kIdOk);
  });
  EXPECT_EQ(LocateTavDialog(nullptr, "Book", "/gone/book.tav"),
            std::filesystem::absolute("book.tav").string());
}

TEST_F(SmallDialogs, ImportsAndExportsTemplatesUnchanged) {
  enum { kList = 186, kImport = 159, kExport, kDelete, kRename };
  std::string bytes;
  // Since 7 is odd, the bytes run through all 256 values, including zeros and line ends. At 20000
  // bytes, the copy needs two full pieces of 8192 and a partial one.
  for (int i = 0; i < 20000; ++i) bytes += static_cast<char>(i * 7);
  // The first import stores this draft, so that the second has a template to replace. Likewise,
  // "out.tem" exists already so that the export has to overwrite it.
  std::ofstream("Fälle.tem") << "draft";
  std::ofstream("out.tem") << "older";

  ExpectDialog(167, [&](ZWND dialog) {
    EXPECT_EQ(Dlg_FocusedControlId(dialog), kImport);
    EXPECT_FALSE(Dlg_IsEnabled(dialog, kExport));
    ExpectFileDialog(std::filesystem::absolute("Fälle.tem"));
    ClickControl(dialog, kImport);
    std::ofstream("Fälle.tem", std::ios::binary) << bytes;
    ExpectFileDialog(std::filesystem::absolute("Fälle.tem"));
    ExpectMessageBox("Yes");
    ClickControl(dialog, kImport);
    EXPECT_EQ(List_Text(dialog, kList, List_SelectedIndex(dialog, kList)), "F\xE4lle.tem");

    ExpectDialog(10003, [](ZWND) {
      TypeCharacters("Cases");
      PressAndReleaseKey(VK_RETURN);
    });
    ClickControl(dialog, kRename);
    // A single entry shows that neither the replaced template, nor the temporary one, nor the old
    // name is left.
    EXPECT_EQ(List_Count(dialog, kList), 1);

    // The name is given without an extension; the dialog's default extension turns it into
    // "out.tem". The "Yes" answers the question about overwriting that file.
    ExpectFileDialog(std::filesystem::absolute("out"));
    ExpectMessageBox("Yes");
    ClickControl(dialog, kExport);
    ExpectMessageBox("Yes");
    ClickControl(dialog, kDelete);
    EXPECT_EQ(Dlg_FocusedControlId(dialog), kImport);
    ClickControl(dialog, kIdOk);
  });
  EXPECT_TRUE(QueryTemplateDialog(nullptr, book_->infobase));
  EXPECT_TRUE(Contents("out.tem") == bytes);
  EXPECT_THAT(GetMessageBoxTexts(),
              ElementsAre(HasSubstr("replace it"), HasSubstr("out.tem"), HasSubstr("\"Cases\"")));
}

TEST_F(SmallDialogs, FailedImportOrExportLeavesNothingBehind) {
  std::filesystem::create_directory("folder.tem");
  EXPECT_FALSE(ImportQueryTemplate(book_->infobase, "folder.tem", "A"));
  std::ofstream("kept.tem") << "kept";
  // Fails because the import above left no template "A" behind. By then the replacement of
  // "kept.tem" has begun, but without a commit its content must survive.
  EXPECT_FALSE(ExportQueryTemplate(book_->infobase, "A", "kept.tem"));
  EXPECT_EQ(Contents("kept.tem"), "kept");
}

}  // namespace
}  // namespace reader
