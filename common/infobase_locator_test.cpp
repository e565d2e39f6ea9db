/*
 * Checks the splitting, merging and changing of locators, mostly with a table that includes an
 * unclosed prefix, a prefix with too many parts and an empty string.
 */
#include "common/infobase_locator.h"

#include <gtest/gtest.h>

namespace common {
namespace {

TEST(Locator, SplitsAndMerges) {
  const struct {
    std::string_view text, server, second, third, path, merged;
  } cases[] = {
      {"c:\\data\\law.tav", "", "", "", "c:\\data\\law.tav", "<.//>c:\\data\\law.tav"},
      {"<./>c:\\x.tav", ".", "", "", "c:\\x.tav", "<.//>c:\\x.tav"},
      {"<srv", "", "", "", "<srv", "<.//><srv"},
      {"<a/b/c/d>p>q", "a", "b", "c", "p>q", "<a/b/c>p>q"},
      {"", "", "", "", "", "<.//>"},
  };
  for (const auto& c : cases) {
    const InfobaseLocator parts = SplitUIL(c.text);
    EXPECT_EQ(parts.server, c.server) << c.text;
    EXPECT_EQ(parts.second, c.second) << c.text;
    EXPECT_EQ(parts.third, c.third) << c.text;
    EXPECT_EQ(parts.path, c.path) << c.text;
    // The merged text can differ from the input, because a missing server becomes "." and surplus
    // parts are gone.
    EXPECT_EQ(MergeUIL(parts), c.merged);
    EXPECT_EQ(DoesServerExist(c.text), !c.server.empty());
  }
  EXPECT_EQ(BuildUIL("<a/b/c>p", {.path = "q"}), "<a/b/c>q");
  // An empty server is a replacement too, and is not taken as "keep the old one".
  EXPECT_EQ(BuildUIL("<a/b/c>p", {.server = ""}), "<./b/c>p");
}

}  // namespace
}  // namespace common
