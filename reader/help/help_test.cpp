#include <set>

#include "controls/queries.h"
#include "platform/desk/resources.h"
#include "platform/test_folder.h"
#include "uikit/base/locale_resources.h"

namespace {

class Help : public platform::TestFolder, public testing::WithParamInterface<uint32_t> {
 protected:
  static uint32_t CountHits(tagTAV* help, const char* typed) {
    char query[1024];
    const char* hits = "[include:[hitrecords]]";
    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
    tagTAVCOUNT count{.size = sizeof count};
    if (Query_TranslateA(typed, query, sizeof query, 0) != 0 ||
        Tav_CreateBinderA(help, query, 1, &hits, &page, &binder) != 0)
      return 0;
    Tav_GetCount(page, &count);
    Tav_DestroyBinder(binder);
    return count.hits;
  }
};

TEST_P(Help, EveryTopicOfEveryModuleFindsSomething) {
  constexpr uint32_t kLastText = 65535;
  tagTAVSESSION* session = nullptr;
  tagTAV* help = nullptr;
  const tagTAVOPENOPTIONSA reading{.size = sizeof reading};
  ASSERT_TRUE(ZrCtrl_Initialize(GetParam()) == 0 && Tav_Initialize(GetParam()) == 0 &&
              Tav_CreateSession(&session) == 0);
  ASSERT_EQ(Tav_OpenInfobaseA(session, platform::BuiltFile("bin/BrixaHlp.TAV").c_str(), &reading, &help), 0)
      << Tav_GetErrorA();
  int topics = 0;
  for (const char* pattern : {"Atl%s%s", "Bqr%s%s", "Fxr%s%s", "Stn%s%s", "Zrc%s%s"}) {
    const uikit::ResourceModule* module = uikit::LoadLocaleDLL(nullptr, GetParam(), pattern);
    for (uint32_t number = 0; number <= kLastText; ++number) {
      const std::string text = module->String(number);
      const bool isOwnHelpOfAnInfobase = text.ends_with(" Help]");
      if (!text.starts_with("[Group ") || isOwnHelpOfAnInfobase) continue;
      EXPECT_GT(CountHits(help, text.c_str()), 0) << pattern << ' ' << number << ' ' << text;
      ++topics;
    }
  }
  EXPECT_GT(topics, 100);
  Tav_CloseInfobase(help);
  Tav_DestroySession(session);
  Tav_Terminate();
  ZrCtrl_Terminate();
}

TEST_P(Help, EveryDialogOfTheReaderHasATopic) {
  constexpr uint32_t kFirstDialogTopic = 25000;
  // The splash and the forms of progress take no F1.
  const std::set<uint32_t> without{118, 10019, 10020, 10021, 10022};
  const uikit::ResourceModule* module = uikit::LoadLocaleDLL(nullptr, GetParam(), "Bqr%s%s");
  for (const uint32_t dialog : desk::Res_Numbers(module->Handle(), "dialog"))
    EXPECT_TRUE(without.contains(dialog) || desk::Res_Text(module->Handle(), kFirstDialogTopic + dialog))
        << dialog;
}

TEST_P(Help, ThePassPhraseOfAQueryLinkHasItsTopic) {
  EXPECT_STREQ(uikit::LoadLocaleDLL(nullptr, GetParam(), "Zrc%s%s")->String(35023), "[Group Reader-35023]");
}

INSTANTIATE_TEST_SUITE_P(Languages, Help, testing::Values(1033, 1031));

}  // namespace
