#include "platform/test_folder.h"
#include "uikit/base/infobase_title_and_path.h"
#include "uikit/base/linguistic_module_loader.h"
#include "uikit/base/loaded_object_handler.h"

namespace uikit {
namespace {

class PlugInsTest : public platform::TestFolder {
 protected:
  PlugInsTest() {
    EXPECT_EQ(Tav_Initialize(1033), 0);
    EXPECT_EQ(Tav_CreateSession(&session_), 0);
  }
  ~PlugInsTest() override { Tav_Terminate(); }

  tagTAV* Create(const char* name) {
    tagTAV* infobase = nullptr;
    EXPECT_EQ(Tav_CreateInfobaseA(session_, name, nullptr, &infobase), 0) << Tav_GetErrorA();
    return infobase;
  }

  tagTAVSESSION* session_ = nullptr;
};

std::string_view WordIn(const NLSINS& module, std::string_view text, uint32_t flags) {
  uint32_t start = 0, length = 0;
  const bool backward = flags & NL_BACKWARD;
  module.ParseWord(backward ? &text.back() : text.data(), text.size(), flags, &start, &length);
  return text.substr(backward ? text.size() - start - length : start, length);
}

TEST_F(PlugInsTest, InfobasesShareALanguageModule) {
  tagTAV *first = Create("first.tav"), *second = Create("second.tav");
  NLSOBJECT one, other;
  ASSERT_EQ(NlsMgr_LoadLanguageModule(first, &one), 0);
  ASSERT_EQ(NlsMgr_LoadLanguageModule(second, &other), 0);
  EXPECT_EQ(one, other);
  Tav_CloseInfobase(first);
  Tav_CloseInfobase(second);
  NlsMgr_Stop();
  EXPECT_EQ(WordIn(*one, " caf\xE9 au lait", 0), "caf\xE9");
}

TEST_F(PlugInsTest, ReplacesMissingFunctionsOfALanguageModule) {
  const NLSINS bare(common::CSharedLibrary("barelanguage"));
  EXPECT_EQ(WordIn(bare, "  abc def", NL_COMPLETE), "abc");
  EXPECT_EQ(WordIn(bare, "well-known", 0), "well");
  EXPECT_EQ(WordIn(bare, "abc", 0), "");
  EXPECT_EQ(WordIn(bare, "abc", NL_COMPLETE), "abc");
  EXPECT_EQ(WordIn(bare, "abc def ", NL_BACKWARD), "def");
  EXPECT_EQ(bare.CheckWord("xyzzy"), 1);
  EXPECT_NE(bare.AddWord("xyzzy"), 0);
  EXPECT_EQ(bare.GetDecimal(), '.');
}

TEST_F(PlugInsTest, UsesTheFileNameInsteadOfAnEmptyTitle) {
  tagTAV* infobase = Create("law.tav");
  ASSERT_EQ(Tav_WritePropertyA(infobase, nullptr, 0, "TTL", "", 0), 0);
  EXPECT_EQ(Tav_SplitUIL(Tav_GetTitleA(infobase)).name.size(), 3u);
  EXPECT_EQ(Tav_GetTitleLineA(infobase), "law.tav");
  EXPECT_EQ(Tav_GetTitleLineA(Create("Jahrgang \xC3\xA4.tav")), "Jahrgang \xE4.tav");
  ASSERT_EQ(Tav_WritePropertyA(infobase, nullptr, 0, "TTL", "Tax Code", 8), 0);
  EXPECT_EQ(Tav_GetTitleA(infobase), "Tax Code");
}

TEST_F(PlugInsTest, ShortensTitlesToOneLineInMessages) {
  tagTAV* infobase = Create("law.tav");
  std::string title = "Tax\nCode \xFC";
  for (const bool isLong : {false, true}) {
    if (isLong) title.append(5000, '\n');
    ASSERT_EQ(Tav_WritePropertyA(infobase, nullptr, 0, "TTL", title.data(), title.size()), 0);
    EXPECT_EQ(Tav_GetTitleLineA(infobase), "Tax Code \xFC" + (isLong ? std::string(190, ' ') + "..." : ""));
  }
}

TEST_F(PlugInsTest, LoadsOnlyRegisteredHandlers) {
  ObjectHandlersKey().GetSubkey("Square").Write("", "SquareHandler.dll,more");
  ObjectHandlersKey().GetSubkey("Square\\Import").Write("", "SquareHandler.dll");
  auto library = LoadedObjectHandler::Load("SQUARE");
  ASSERT_TRUE(library);
  auto* starts = library->Find<int32_t()>("Test_Starts");
  EXPECT_EQ(starts(), 1);
  library.reset();

  LoadedObjectHandler::Failure failure;
  for (const char* name : {"SquareHandler", "Square\\Import", ""}) {
    EXPECT_FALSE(LoadedObjectHandler::Load(name, &failure) || failure.startFailed) << name;
  }
  setenv("HANDLER_REFUSES", "1", 1);
  EXPECT_FALSE(LoadedObjectHandler::Load("Square", &failure));
  unsetenv("HANDLER_REFUSES");
  EXPECT_TRUE(failure.startFailed);
  EXPECT_EQ(failure.text, "100% refused");
  EXPECT_EQ(starts(), 0);
}

}  // namespace
}  // namespace uikit
