/*
 * Checks the guessed plurals against a real sort table: the full ordered list for one noun, the
 * expected plural among the guesses for others, and an empty result for unsuitable input.
 */
#include "language/dictionary/german_plurals.h"

#include <gmock/gmock.h>

#include "language/test_language_module.h"

namespace language {
namespace {

using testing::Contains;
using testing::ElementsAre;

TEST(GermanPlurals, FollowCommonRules) {
  const TestLanguageModule german("tavdeu4");
  const std::string table = german.FindTable("SORT_TABLE");
  // The collation gets a pointer into `table`, which is declared first and therefore outlives it.
  const Collation collation({reinterpret_cast<const uint8_t*>(table.data()), table.size()});
  auto plurals = [&](const char* noun) { return GuessGermanPlurals(noun, collation); };

  // "Busse" comes first because of the final "s". ElementsAre also checks the order.
  EXPECT_THAT(plurals("Bus"), ElementsAre("Busse", "Buse", "Buser", "Busen", "Busn", "Buss", "Buses",
                                          "B\xFCs", "B\xFCse", "B\xFCser"));
  const struct {
    const char* noun;
    const char* plural;
  } cases[] = {{"Haus", "H\xE4user"},
               {"Lehrerin", "Lehrerinnen"},
               {"Fu\xDF",
                "F\xFC\xDF"
                "e"},
               {"Mutter", "M\xFCtter"},
               {"Kind", "Kinder"},
               {"Auto", "Autos"}};
  for (const auto& c : cases) EXPECT_THAT(plurals(c.noun), Contains(c.plural));
  // Only the endings e, er, en, n, s and es remain.
  EXPECT_EQ(plurals("Kind").size(), 6u);  // no vowel that can become an umlaut
  for (const char* noun : {"A", "A4", "z.B",
                           "\xA7"
                           "5"})
    EXPECT_TRUE(plurals(noun).empty()) << noun;
}

}  // namespace
}  // namespace language
