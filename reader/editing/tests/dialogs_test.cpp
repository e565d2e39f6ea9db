// What holds for all dialogs of the commands.
#include "reader/editing/tests/command_fixture.h"
#include "uikit/base/lengths.h"

namespace reader::test {
namespace {

using Dialogs = CommandTest;

TEST_F(Dialogs, LookingAtEveryPageAndPressingOkChangesNothing) {
  const struct {
    const char* command;
    int32_t dialog;
    uint32_t record, from, to;
  } cases[] = {
      {"Font", kSheetDialog, kPlain, 0, 16},       {"Border", kSheetDialog, kParagraphs, 0, 15},
      {"Tabs", kSheetDialog, kTable, 0, 5},        {"Table Format", kSheetDialog, kTable, 0, 0},
      {"Cell Border", kSheetDialog, kTable, 0, 5}, {"Object Properties", kSheetDialog, kPicture, 0, 1},
      {"Properties", kSheetDialog, kPlain, 0, 0},  {"Text Properties", 151, kMarked, 1, 1},
      {"Page Setup", 129, kPlain, 0, 0},           {"Web Link", 10024, kMarked, 1, 3},
  };
  StartOnSample();
  for (const int32_t unit : {uikit::kUnitInch, uikit::kUnitCentimetre}) {
    TavView_SetUnits(View(), unit);
    for (const auto& test : cases) {
      Select(test.record, test.from, test.to);
      OnDialog(test.dialog, [&](ZWND dialog) {
        constexpr int kMostPages = 4;
        for (int page = 0; test.dialog == kSheetDialog && page < kMostPages; ++page) Press(VK_TAB, kWithCtrl);
        ClickItem(dialog, Dlg_Window(dialog, kIdOk) ? kIdOk : kIdCancel);
      });
      Command(test.command);
      ASSERT_FALSE(IsEnabled("Save") || IsEnabled("Undo")) << test.command << " in unit " << unit;
    }
  }
}

}  // namespace
}  // namespace reader::test
