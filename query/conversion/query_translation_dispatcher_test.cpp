#include "query/conversion/query_translation_dispatcher.h"

#include <thread>

#include "common/registry_options.h"
#include "common/test_message_matching.h"
#include "platform/test_folder.h"
#include "query/strings.enu.h"

namespace query {
namespace {

using common::HasMessage;

using namespace std::string_literals;

constexpr uint32_t kEnglish = 0x409, kGerman = 0x407;

using ComponentsTest = platform::TestFolder;

TEST_F(ComponentsTest, BothComponentsAreRegistered) {
  const QueryComponentBinding advanced(kAdvancedComponent, kEnglish), natural(kNaturalComponent, kEnglish);
  ASSERT_TRUE(advanced.IsLoaded() && natural.IsLoaded());
  EXPECT_TRUE(advanced.GetEntryPoints().Query_TypeaheadA && !natural.GetEntryPoints().Query_TypeaheadA);

  tagQUERYPROPERTIESA properties{};
  EXPECT_EQ(natural.GetEntryPoints().Query_GetPropertiesA(&properties, kGerman), QUERY_OK);
  EXPECT_STREQ(properties.name, "Suchanfrage in eigenen Worten");
  EXPECT_EQ(properties.version >> 24, 4u);
}

TEST_F(ComponentsTest, PrefixSelectsComponentAndIsPreserved) {
  QueryTranslationDispatcher components(kEnglish);
  const std::string natural = "[ CQC: " + std::string(kNaturalComponent) + "]";
  EXPECT_EQ(components.Translate(natural + "a", MakeMaxHitsOption(20) + "[x][SELECTED]").text,
            "[selected][rank,20:[sum:[stem:a]]][comment,1:a]");
  EXPECT_EQ(components.TranslateNatural("a").text, "[rank,50:[sum:[stem:a]]][comment,1:a]");
  EXPECT_EQ(QueryTranslationDispatcher(kGerman).TranslateNatural("Wo finde ich a").text,
            "[rank,50:[sum:[stem:a]]][comment,14:Wo finde ich a]");
  EXPECT_EQ(components.Translate("a", "[maxhits,3][selected] [server,31]").text, "[selected]a [comment,1:a]");
  EXPECT_EQ(components.UnTranslate("a [comment,1:b]").text, "b");

  const ComponentResult stored = components.Encode(natural + "[Group g] or b");
  EXPECT_EQ(stored.text, MakePrefix(kNaturalComponent) + "[\3\17 \5\0g\5] \3\5 b"s);
  EXPECT_EQ(QueryTranslationDispatcher(kGerman).Decode(stored.text).text,
            MakePrefix(kNaturalComponent) + "[Gruppe g] oder b");
  EXPECT_EQ(components.Decode("\0031\3a\3", kOlderStoredOption).text, "a");

  const ComponentResult faulty = components.Translate("(a");
  EXPECT_EQ(faulty.code, QUERY_FAILED);
  EXPECT_THAT(FindErrorMessage(faulty.text), HasMessage(msg::kMissingParenthesis, "zrcenu4"));
  components.SetInfobaseVersion(0x310);
  EXPECT_EQ(components.Translate("(a").text, "(a");
}

TEST_F(ComponentsTest, LoadsOnlyListedComponents) {
  ASSERT_TRUE(
      common::WriteOption(common::kMachineRoot, std::string(kComponentsKey) + "\\a", "b", "ZrAdvQC.dll"));
  QueryTranslationDispatcher components(kEnglish);
  for (const char* query : {"[CQC:a\\b]x y", "[CQC:a]x y", "[CQC:]x y"}) {
    EXPECT_EQ(components.Translate(query).text, "x y");
    EXPECT_EQ(components.Encode(query).code, QUERY_FAILED);
  }
  EXPECT_EQ(SplitPrefix("[CQC:a b").query, "");
}

TEST_F(ComponentsTest, ReportsBufferThatIsTooSmall) {
  const QueryComponentBinding component(kAdvancedComponent, kEnglish);
  const EntryPoints& entry = component.GetEntryPoints();
  tagQUERYCOMPONENT* handle = component.Handle();
  uint32_t length = 0;
  const std::pair<std::string, std::function<int32_t(char*, uint32_t)>> kCalls[] = {
      {"a [comment,1:a]",
       [&](char* to, uint32_t n) { return entry.Query_ClientToServerA(handle, "a", "", to, n); }},
      {"ab",
       [&](char* to, uint32_t n) { return entry.Query_ClientToServerA(handle, "ab", "[server,31]", to, n); }},
      {"ab",
       [&](char* to, uint32_t n) { return entry.Query_ServerToClientA(handle, "[comment,2:ab]", to, n); }},
      {"\3\6", [&](char* to, uint32_t n) { return entry.Query_EncodeQueryA(handle, "not", to, n, &length); }},
      {"not", [&](char* to, uint32_t n) { return entry.Query_DecodeQueryA(handle, "\3\6x", 2, "", to, n); }},
      {"[CQC:x]oak ", [&](char* to, uint32_t n) {
         char typed[] = "[CQC:x]o";
         tagQUERYSTRINGA in{.text = typed, .start = 7, .length = 1, .caret = 1},
             out{.text = to, .capacity = n};
         return entry.Query_TypeaheadA(handle, "oak", 0, &in, &out);
       }}};
  for (const auto& [expected, call] : kCalls) {
    std::vector<char> buffer(expected.size() + 1);
    EXPECT_EQ(call(buffer.data() + 1, static_cast<uint32_t>(expected.size())), QUERY_BUFFER_TOO_SMALL)
        << expected;
    EXPECT_EQ(call(buffer.data(), static_cast<uint32_t>(buffer.size())), QUERY_OK);
    EXPECT_EQ(buffer.data(), expected);
  }

  std::string synonyms;
  for (int i = 0; i < 1000; ++i) synonyms += "a$ ";
  EXPECT_EQ(UnTranslateQuery(component.ClientToServer(synonyms).text), synonyms);
}

TEST_F(ComponentsTest, EachHandleKeepsItsLanguage) {
  ASSERT_TRUE(common::WriteOption(common::kUserRoot, "Software\\Brixa\\4", "DefaultLocale", "1031"));
  std::vector<std::jthread> threads;
  for (const uint32_t locale : {kEnglish, kGerman, 0u, kEnglish})
    threads.emplace_back([locale] {
      for (int i = 0; i < 50; ++i)
        EXPECT_EQ(QueryTranslationDispatcher(locale).Decode("\3\5").text, locale == kEnglish ? "or" : "oder");
    });
}

}  // namespace
}  // namespace query
