/*
 * Tests the query functions that work without a dialog, and the query map. The tests translate
 * queries and turn them back, look for the reason why a query finds nothing, store queries with a
 * syntax prefix, and watch a map redraw. They share the fixture's buffer, which often holds the
 * result of one call as the input of the next, so the order of the calls matters. Several sizes
 * are chosen to be exactly enough or one byte short.
 */
#include "common/message.h"
#include "common/test_message_matching.h"
#include "controls/queries/strings.enu.h"
#include "controls/query_dialogs/testing/query_test_base.h"
#include "language/enu/strings.h"
#include "query/strings.enu.h"

namespace controls {
namespace {

using common::HasMessage;

using namespace desk::test;
using namespace std::string_literals;

TEST_F(QueryTest, TranslatesWholeQueriesOrNone) {
  EXPECT_EQ(Query_TranslateA("a or b", buffer, sizeof buffer, 1), 0);
  EXPECT_STREQ(buffer, "[selected][or:a b] [comment,6:a or b]");
  // Passes a copy, because buffer also receives the result.
  Query_UnTranslateA(std::string(buffer).c_str(), buffer, sizeof buffer);
  EXPECT_STREQ(buffer, "a or b");
  EXPECT_EQ(Query_TranslateNaturalA("a", 7, buffer, sizeof buffer, 0), 0);
  EXPECT_STREQ(buffer, "[rank,7:[sum:[stem:a]]][comment,1:a]");
  // With this server argument, the unfinished query comes back unchanged, and its two characters
  // and the null just fill the 3 bytes. The same text fails in the plain translation below.
  EXPECT_EQ(Query_TranslateExA("(a", "[server,31]", buffer, 3, 0), 0);
  EXPECT_STREQ(buffer, "(a");
  EXPECT_EQ(Query_TranslateA("(a", buffer, sizeof buffer, 0), QUERY_FAILED);
  EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kMissingParenthesis, "zrcenu4"));
  // A result that doesn't fit leaves an empty string, not a part of the query.
  EXPECT_EQ(Query_TranslateA("[CQC:none]a b", buffer, 3, 0), QUERY_BUFFER_TOO_SMALL);
  EXPECT_STREQ(buffer, "");

  // The result has 12 characters, so 13 bytes are just enough with the null, and 12 bytes give
  // error 41.
  EXPECT_EQ(Query_Translate31To4A(library.tav, "[G g:a]", buffer, 13), 0);
  EXPECT_STREQ(buffer, "([Group g]a)");
  EXPECT_EQ(Query_Translate31To4A(library.tav, "[G g:a]", buffer, 12), 41);
  EXPECT_EQ(Query_Translate31To4A(nullptr, "]", buffer, 12), 44);
}

TEST_F(QueryTest, ExplainsWhyNothingWasFound) {
  const auto missing = [](uint32_t message, const char* name) {
    return common::FormatPrintf(common::ReadEnglishText("zrcenu4", message), {name});
  };
  const common::Insert may[] = {"May"};
  // Pairs a typed query with the expected explanation, which is empty if no name or value is at
  // fault. The two date queries differ in their quotes: without them, May is reported as not being
  // a date.
  const std::pair<const char*, std::string> kCases[] = {
      {"zebra", ""},
      {"[Highlighter Yellow: zebra]", ""},
      {"[Highlighter Green: ash]", missing(msg::kNoSuchHighlighter, "Green")},
      {"[Field Yellow: ash]", missing(msg::kNoSuchField, "Yellow")},
      {"[Field City: zebra] [Field 'a:b']", missing(msg::kNoSuchField, "a:b")},
      {"[Group Favourites] zebra", ""},
      {"[Group Others]", missing(msg::kNoSuchGroup, "Others")},
      {"[Note: oak] or [Highlighter G*]", ""},
      {"'[field,x]' zebra", ""},
      {"oak or [Field Colour: red]", ""},
      {"[Field Date: >= May 12, 1999]",
       common::FormatText(common::ReadEnglishText("tavenu4", msg::kNotADate), may)},
      {"[Field Date: > 'May 12, 1999']", ""},
  };
  for (const auto& [typed, fault] : kCases) {
    ASSERT_EQ(Query_TranslateA(typed, buffer, sizeof buffer, 0), 0);
    Tav_ChangeQueryA(library.binder, buffer, nullptr, nullptr);
    // Returns 0 whether or not there is a fault. The buffer still holds the translated query here,
    // so an empty expectation also checks that the call clears it.
    EXPECT_EQ(Query_FindFaultA(library.binder, buffer, sizeof buffer), 0);
    EXPECT_EQ(buffer, fault) << typed;
  }
}

TEST_F(QueryTest, KeepsThePrefix) {
  const std::string prefix = "[CQC:Brixa Natural Language Query Component]";
  // Counts the null: 5 characters and 1. The prefix has 44 characters, so 50 bytes are needed and
  // 49 are refused. The refused call must leave buffer and length as they were, because the next
  // call starts from them.
  uint32_t length = 6;
  strcpy(buffer, "[G g]");
  EXPECT_EQ(Query_InsertQuerySyntaxA(buffer, &length, 49, "Brixa Natural Language Query Component"), 20);
  EXPECT_EQ(Query_InsertQuerySyntaxA(buffer, &length, 50, "Brixa Natural Language Query Component"), 0);
  EXPECT_EQ(std::string(buffer, length), prefix + "[G g]\0"s);

  // Has room for Brixa and the null. The name is cut and the result is 20, but rest still points
  // behind the whole prefix.
  char name[6], stored[80];
  const char* rest = nullptr;
  EXPECT_EQ(Query_StripQuerySyntaxA(buffer, name, sizeof name, &rest), 20);
  EXPECT_EQ(name + " "s + rest, "Brixa [G g]");

  // Holds the capacity before the call and the size of the stored query after it, which decoding
  // needs.
  length = sizeof stored;
  ASSERT_EQ(Query_EncodeA(library.tav, buffer, stored, &length), 0);
  EXPECT_EQ(Query_DecodeA(nullptr, stored, length, buffer, sizeof buffer, 0), 0);
  EXPECT_EQ(buffer, prefix + "[Group g]");
  // Stored data that is cut after 4 bytes still decodes to the characters it has.
  EXPECT_EQ(Query_DecodeA(nullptr, stored, 4, buffer, sizeof buffer, 0), 0);
  EXPECT_STREQ(buffer, "[CQC");
}

TEST_F(QueryTest, MapFollowsItsBinder) {
  const ZWND map = Open(kQueryMapClass, {150, 100}, desk::WS_HSCROLL | desk::WS_VSCROLL);
  QueryMap_SetBinder(map, library.binder);
  EXPECT_EQ(GetMapTexts(map), "");
  // The map gets no call of its own here. It has to notice the change through its binder.
  Tav_ChangeQueryA(library.binder, "[or:ash elm tree]", nullptr, nullptr);
  EXPECT_EQ(GetPaintedTexts(map),
            (std::vector<std::string>{"5,17 ash - 1", "5,33 elm - 1", "5,49 tree - 2", "95,33 | - 3"}));
  desk::Wnd_Send(map, desk::WM_HSCROLL, desk::SB_BOTTOM);
  // At the far end, the position is the width of the content, 155, less the visible width.
  EXPECT_EQ(desk::Wnd_GetScrollPosition(map, desk::Bar::kHorizontal),
            155 - desk::Wnd_GetClientRect(map).Width());

  QueryMap_SetCreateProcA(
      map,
      [](void*, const char*, QUERYMAPNODEPROC node, void* context) { return node(context, 2, 9, "own"); },
      nullptr);
  // The map now paints what the callback supplies instead of the query's own nodes.
  EXPECT_EQ(GetMapTexts(map), "own;");
  desk::Wnd_Destroy(map);
  EXPECT_FALSE(QueryMap_Validate(map));
}

}  // namespace
}  // namespace controls
