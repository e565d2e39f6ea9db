#include <gmock/gmock.h>

#include "filters/filter_framework_interface.h"
#include "filters/kit/file_and_path_utilities.h"
#include "filters/kit/option_string.h"
#include "filters/kit/recently_imported_urls.h"
#include "platform/desk/property_sheet.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/user_and_machine_settings.h"

namespace framework {
namespace {

using namespace desk;
using namespace desk::test;
using testing::ElementsAre;

class SheetsTest : public DeskTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(Tav_Initialize(0x409), 0);
    ASSERT_EQ(Tav_CreateSession(&manager_), 0);
    ASSERT_EQ(TavFlt_RegisterLibraryA(platform::GetBuildPath("tests/linesfilter.so").c_str()), 0);
    ASSERT_EQ(TavFlt_BeginToolSession(manager_, nullptr, 0x409, &tool_), 0);
    tool_->buildInfo = &build_;
  }
  void TearDown() override {
    TavFlt_EndToolSession(tool_);
    Tav_Terminate();
  }

  static ZWND Page(ZWND sheet, int index) {
    EXPECT_TRUE(Sheet_SelectPage(sheet, index));
    return Sheet_CurrentPage(sheet);
  }
  static void ExpectSheet(std::function<void(ZWND)> work, int button = kIdOk) {
    ExpectDialog(kSheetDialog, [=](ZWND sheet) {
      work(sheet);
      ClickControl(sheet, button);
    });
  }
  // Shows the option sheet of a tool. Returns the option string with the user's changes. If the sheet doesn't
  // return an option string, returns its result code.
  std::string Edit(const char* type, const char* name, const char* options) {
    char* changed = nullptr;
    const int32_t result = TavFlt_OptionDialogA(tool_, nullptr, type, name, 1, options, &changed);
    const std::string text = changed ? changed : std::to_string(result);
    TavFlt_DestroyOptionStringA(changed);
    return text;
  }
  static std::string UserSettings() {
    return flt::ReadFileStart(platform::GetSettingsFolder(platform::SettingsRoot::kUser) + "/user.txt")
        .value_or("");
  }

  tagTAVSESSION* manager_ = nullptr;
  tagTOOLSESSION* tool_ = nullptr;
  _FLTBUILDINFO build_{.capabilities = FLTBUILD_ALL, .passPhrase = "secret"};
};

TEST_F(SheetsTest, ViewingPagesChangesNoOptions) {
  int shown = 0;
  for (const char* type : {FLTTYPE_FROM, FLTTYPE_TO, FLTTYPE_CHAIN, FLTTYPE_TRANSFORM, FLTTYPE_STEP}) {
    for (const std::string& name : tool_->tools.GetSubkey(type).GetSubkeyNames()) {
      const uikit::Key key = tool_->tools.GetSubkey(type).GetSubkey(name);
      int32_t pages = -1;
      EXPECT_EQ(TavFlt_OptionDialogPageCountA(tool_, type, name.c_str(), &pages), 0) << name;
      if (!pages) continue;
      shown += pages;
      ExpectSheet([&](ZWND sheet) {
        for (int i = 0; i < pages; ++i) Page(sheet, i);
      });
      const std::string options = Edit(type, name.c_str(), "{Options:Unknown=1}");
      const flt::OptionReader before = flt::OpenOptions(&key, "{Options:Unknown=1}");
      std::vector<flt::OptionBlock> blocks = flt::ParseOptionString(options);
      ASSERT_EQ(blocks.size(), 1u) << name << options;
      for (const flt::OptionSection& section : blocks[0].sections) {
        for (const auto& [option, text] : section.entries)
          EXPECT_EQ(before->Read(section.name, option), text) << name << " " << option;
      }
    }
  }
  EXPECT_GE(shown, 11);
  EXPECT_EQ(build_.changes, 0u);
}

TEST_F(SheetsTest, StoresOptionsOfEachAttachedTool) {
  const uikit::Key key(uikit::KeyRoot::kMachine, tool_->tools.GetPath() + "\\FromFlt\\Lines");
  key.GetSubkey("ChainFlt\\Remapper").Write("", "0");
  key.GetSubkey("ChainFlt\\Remapper\\Field Styles").Write("a", "b");
  key.GetSubkey("ChainFlt\\FileSplitter").Write("", "1");
  key.GetSubkey("Transform\\CmdLine").Write("CmdLine", "cp");
  const auto changeLevel = [](ZWND sheet) {
    EXPECT_EQ(Dlg_Text(Page(sheet, 3), 100), "cp");
    TypeInto(Page(sheet, 2), 100, "A;B");
  };
  ExpectSheet(changeLevel, kIdCancel);
  EXPECT_EQ(Edit(FLTTYPE_FROM, "Lines", nullptr), "-906");
  ExpectSheet(changeLevel);
  EXPECT_EQ(Edit(FLTTYPE_FROM, "Lines", "{Other:x=1}"),
            "{Other: x=1; } {Options: NoEmptyRecord=0; } {ChainFlt\\Remapper: [Field Styles] a=b; } "
            "{ChainFlt\\FileSplitter: Level=A;;B; } ");
  EXPECT_EQ(UserSettings(), "");

  ExpectSheet(changeLevel);
  EXPECT_EQ(TavFlt_OptionDialogA(tool_, nullptr, FLTTYPE_FROM, "Lines", 0, nullptr, nullptr), 0);
  const uikit::Key user(uikit::KeyRoot::kUser, key.GetPath());
  EXPECT_EQ(user.GetSubkey("ChainFlt\\FileSplitter").Read("Level"), "A;B");
  EXPECT_EQ(user.GetSubkey("Options").Read("NoEmptyRecord"), std::nullopt);
}

TEST_F(SheetsTest, AddsMovesAndRemovesLevelStyles) {
  tool_->tools.GetSubkey("ChainFlt\\Remapper\\Options\\Level Styles\\2").Write("C", "3");
  ExpectSheet([](ZWND sheet) {
    const ZWND page = Page(sheet, 1);
    TypeInto(page, 100, "a");
    EXPECT_FALSE(Dlg_IsEnabled(page, 102));
    for (int i = 0; i < 2; ++i) ClickControl(page, 104);
    TypeInto(page, 100, "D");
    TypeInto(page, 101, "4");
    for (const int button : {102, 105}) ClickControl(page, button);
  });
  EXPECT_THAT(Edit(FLTTYPE_FROM, "Lines", "{ChainFlt\\Remapper:[Level Styles\\0]A=1;[Level Styles\\1]B=2}"),
              testing::StartsWith("{ChainFlt\\Remapper: Use Level Styles=1; [Level Styles] [Level Styles\\0] "
                                  "D=4; [Level Styles\\1] C=3; [Level Styles\\2] } "));
}

TEST_F(SheetsTest, RequiresPasswordConfirmationAndStoresItInBuild) {
  ExpectSheet([](ZWND sheet) {
    const ZWND page = Page(sheet, 1);
    ClickControl(page, 102);
    TypeInto(page, 103, "new");
    ExpectMessageBox();
    ClickControl(sheet, kIdOk);
    TypeInto(page, 104, "new");
  });
  EXPECT_EQ(Edit(FLTTYPE_STEP, "Create", ""), "{Options: Security=2; } ");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre("The password does not match"));
  EXPECT_EQ(std::tuple(build_.passPhrase, build_.changes), std::tuple("new", FLTBUILD_PASSPHRASE));

  ExpectSheet([](ZWND sheet) {
    for (const int field : {103, 104}) TypeInto(Page(sheet, 1), field, "typed");
  });
  EXPECT_EQ(Edit(FLTTYPE_STEP, "Create", ""), "{Options: Security=1; } ");

  ExpectSheet([](ZWND sheet) { TypeInto(Page(sheet, 0), 10152, "a}b"); });
  EXPECT_EQ(Edit(FLTTYPE_FROM, "Infobase", ""), "{Options: RecID=0; PassPhrase=a}}b; } ");
  ExpectSheet([](ZWND sheet) { EXPECT_FALSE(Dlg_IsShown(Page(sheet, 0), 10152)); });
  EXPECT_EQ(TavFlt_OptionDialogA(tool_, nullptr, FLTTYPE_FROM, "Infobase", 1, nullptr, nullptr), 0);
}

TEST_F(SheetsTest, StartsWithPageOfCaller) {
  flt::OptionBlock own{"Mine"};
  const auto writer = flt::MakeBlockOptionWriter(&own);
  const flt::OptionPage page{.module = platform::LoadModule("linesfilter"),
                             .dialog = 1,
                             .rows = {flt::CheckRow(100, "Box")},
                             .writer = writer.get()};
  const tagFLTSHEETENTRY entries[] = {
      {0, FLTTYPE_STEP, "Confirm"},
      {0, FLTTYPE_STEP, "Unknown"},
      {.flags = FLTENTRY_PAGES | FLTENTRY_START, .pages = &page, .pageCount = 1},
      {}};
  ExpectSheet([](ZWND sheet) {
    EXPECT_EQ(Wnd_GetText(sheet), "Book Properties");
    ClickControl(Sheet_CurrentPage(sheet), 100);
  });
  const tagFLTSHEET frame{.flags = FLTSHEET_PROPERTIES_OF, .caption = "Book"};
  EXPECT_EQ(TavFlt_BuildOptionDialogA(tool_, &frame, entries, -1), 0);
  EXPECT_EQ(flt::FormatOptionString({own}), "{Mine: Box=1; } ");
}

TEST_F(SheetsTest, EditsNumbersPathsAndTrees) {
  flt::OptionBlock own{"Mine"};
  const auto writer = flt::MakeBlockOptionWriter(&own);
  const flt::OptionPage page{
      .module = platform::LoadModule("rowspage"),
      .dialog = 1,
      .rows = {flt::NumberRow(100, "Size", 40, 0, 50, 5, 20), flt::FileRow(101, 102, "File", "All|*|"),
               flt::TreeRow(103, "Checks",
                            {{.text = "Links",
                              .children = {{"A", "Jumps"},
                                           {.value = "B", .text = "Queries", .isCheckedByDefault = true}}}})},
      .writer = writer.get()};
  const std::string file = platform::GetBuildPath("bin/ValRpt.STY");
  ExpectSheet([&](ZWND sheet) {
    const ZWND shown = Sheet_CurrentPage(sheet);
    Dlg_FocusControl(shown, 100);
    PressAndReleaseKey(VK_UP);
    ExpectFileDialog(file);
    ClickControl(shown, 102);
    const TreeItem links = Tree_Children(shown, 103, 0).at(0);
    EXPECT_EQ(Tree_CheckState(shown, 103, links), Check::kPartly);
    Tree_SetChecked(shown, 103, links, true);
  });
  const tagFLTSHEETENTRY entry{.flags = FLTENTRY_PAGES, .pages = &page, .pageCount = 1};
  EXPECT_EQ(TavFlt_BuildOptionDialogA(tool_, nullptr, &entry, 1), 0);
  EXPECT_EQ(flt::FormatOptionString({own}), "{Mine: Size=140; File=" + file + "; [Checks] A=1; } ");
}

TEST_F(SheetsTest, ListsLanguagesAndSwitchesPagesFromChoice) {
  ExpectSheet([](ZWND sheet) {
    const ZWND first = Sheet_CurrentPage(sheet);
    EXPECT_GT(List_Count(first, 106), 1);
    Dlg_FocusControl(first, 106);
    PressAndReleaseKey(VK_TAB, kCtrlModifier);
    EXPECT_NE(Sheet_CurrentPage(sheet), first);
  });
  EXPECT_EQ(Edit(FLTTYPE_STEP, "Create", ""), "");
}

TEST_F(SheetsTest, ChecksQuotesAndRemembersUrls) {
  const uikit::Key key = tool_->tools.GetSubkey("FromFlt\\Lines");
  key.GetSubkey("Options").Write("HistoryCount", "3");
  const char *const filters[] = {"Infobase", "Lines"}, *const names[] = {"Z", "A"};
  const auto ask = [&](uint32_t flags) {
    char url[100] = "";
    tagFLTURLREQUEST request{.url = url,
                             .urlSize = sizeof url,
                             .tool = tool_,
                             .filters = filters,
                             .displayNames = names,
                             .filterCount = 2,
                             .flags = flags};
    return TavFlt_OpenUrlDlgA(&request) == 1 ? url + std::to_string(request.chosenFilter) : "cancelled";
  };
  ExpectDialog(103, [](ZWND dialog) {
    ClickControl(dialog, kIdOk);
    for (const char* wrong : {"a b", "\"file:a\" \"http:///x\""}) {
      TypeInto(dialog, 1062, wrong);
      ExpectMessageBox();
      ClickControl(dialog, kIdOk);
    }
    TypeInto(dialog, 1062, "http://me:secret@host/");
    ClickControl(dialog, kIdOk);
  });
  EXPECT_EQ(ask(FLTURL_CHECK_SYNTAX), "\"http://me:secret@host/\"1");
  EXPECT_THAT(UserSettings(), testing::Not(testing::HasSubstr("secret")));

  flt::AddToUrlHistory(key, {"b"});
  ExpectDialog(103, [](ZWND dialog) {
    ExpectSheet([](ZWND) {});
    ClickControl(dialog, 10006);
    Dlg_FocusControl(dialog, 1067);
    PressAndReleaseKey('A', kCtrlModifier);
    ClickControl(dialog, kIdOk);
  });
  EXPECT_EQ(ask(FLTURL_SEVERAL | FLTURL_CONFIGURE), "\"b\" \"http://me@host/\"1");
  ExpectDialog(103, [](ZWND dialog) {
    TypeInto(dialog, 1062, "\"www.example.org\" \"/a.html\"");
    ClickControl(dialog, kIdOk);
  });
  EXPECT_EQ(ask(FLTURL_CHECK_SYNTAX | FLTURL_SEVERAL), "\"https://www.example.org\" \"/a.html\"1");
  ExpectDialog(103, [](ZWND dialog) { ClickControl(dialog, kIdCancel); });
  EXPECT_EQ(ask(0), "cancelled");
}

}  // namespace
}  // namespace framework
