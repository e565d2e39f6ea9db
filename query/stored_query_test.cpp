/*
 * Checks the stored form in both directions: typed English queries are encoded and then decoded
 * into German, and truncated or randomly damaged strings must still decode. Literals that contain
 * a zero byte need the s suffix, because otherwise the string would end there.
 */
#include "query/stored_query.h"

#include <gtest/gtest.h>

#include <random>

namespace query {
namespace {

using namespace std::string_literals;

TEST(StoredForm, ContainsCodesForKeywordsAndMarksNames) {
  const LocalizedKeywords german = LocalizedKeywords::Load(0x407).value();
  // Keyword bytes are octal, so \13 is token 11, "field". "#R102" is scanned as five blanks, which
  // is why the "not" directly behind it still becomes \3\6.
  const struct {
    std::string typed, stored, inGerman;
  } kCases[] = {
      {"a AND b & \"c or\" ", "a \3\3 b & \"c or\" ", "a und b & \"c or\" "},
      {"[F Title: x]", "[\3\13 \2\0Title\2: x]"s, "[Feld Title: x]"},
      {"[P 'a b'][H y][Group g][Headings L,not]",
       "[\3\22 \1\0'a b'\1][\3\14 \4\0y\4][\3\17 \5\0g\5][\3\33 \1\0L\1,not]"s,
       "[Abschnitt 'a b'][Textmarker y][Gruppe g][\xDC"
       "berschriften L,not]"},
      {"[S][field,F:a or b][Server] or", "[S][field,F:a or b][\3\32] \3\5",
       "[S][field,F:a or b][Server] oder"},
      {"[F From: #E1] #R102not [Group Drafts]#R102#R3or b#R3",
       "[\3\13 \2\0From\2: #E1] #R102\3\6 [\3\17 \5\0Drafts\5]#R102#R3\3\5 b#R3"s,
       "[Feld From: #E1] #R102nicht [Gruppe Drafts]#R102#R3oder b#R3"},
      {"a\3b [Field x\2y]", "a b [\3\13 \2\0x y\2]"s, "a b [Feld x y]"},
  };
  for (const auto& test : kCases) {
    EXPECT_EQ(EncodeQuery(test.typed, GetEnglishKeywords()), test.stored) << test.typed;
    EXPECT_EQ(DecodeQuery(test.stored, german), test.inGerman);
  }
}

TEST(StoredForm, DecodesIdsAndTruncatedQueries) {
  // The first ID itself contains the byte 2, so it must be taken before the search for the closing
  // marker 2. Tokens 200 (\310) and 1 decode to nothing.
  const std::pair<std::string, const char*> kCases[] = {
      {"[\3\13 \2\1\2\0\2\0Title\2]"s, "[Field Title]"},  // contains a 4-byte ID
      {"a \2\0Tit"s, "a Tit"},
      {"a \2\1\7", "a "},
      {"a \3", "a "},
      {"a\3\310\3\1b", "ab"},
  };
  for (const auto& [stored, typed] : kCases) EXPECT_EQ(DecodeQuery(stored, GetEnglishKeywords()), typed);
  EXPECT_EQ(DecodeOlderQuery("[Field \00217\2Title\2:a] [Group \0034\3g\3]"), "[Field Title:a] [Group g]");
}

TEST(StoredForm, DecodesAnyBytesToTextWithoutZeros) {
  const std::string whole =
      EncodeQuery("[P b][Level 'a':x or y] not [Field f] [Group g]", GetEnglishKeywords());
  std::mt19937 random(1);
  for (int round = 0; round < 20000; ++round) {
    // The buffer has exactly this size and is on the heap, so that the address sanitizer detects any read
    // beyond its end.
    std::vector<char> bytes(whole.begin(), whole.begin() + 1 + random() % whole.size());
    // The first change writes any byte; the other two write 0 to 5, a zero or a marker.
    for (int i = 0; i < 3; ++i) bytes[random() % bytes.size()] = static_cast<char>(random() % (i ? 6 : 256));
    const std::string_view stored(bytes.data(), bytes.size());
    ASSERT_EQ((DecodeQuery(stored, GetEnglishKeywords()) + DecodeOlderQuery(stored)).find('\0'),
              std::string::npos);
    // The first pass closes names that were cut off and gives each the same ID, so the second pass
    // must reproduce its input exactly.
    const std::string changed = ChangeNames(stored, [](StoredName& name) { name.id = {7}; });
    ASSERT_EQ(ChangeNames(changed, [](StoredName& name) { ASSERT_EQ(name.id, STAVID{7}); }), changed);
  }
}

}  // namespace
}  // namespace query
