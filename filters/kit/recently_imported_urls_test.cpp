/*
 * Adds addresses in steps, first before "HistoryCount" is written, when nothing is kept although
 * the call succeeds.
 */
#include "filters/kit/recently_imported_urls.h"

#include <gmock/gmock.h>

#include "filters/kit/testing/filter_fixture.h"
#include "filters/kit/url_parsing.h"

namespace flt {
namespace {

using testing::ElementsAre;

class RecentlyImportedUrlsTest : public FilterFixture {
 protected:
  const uikit::Key key_ = tool_.tools.GetSubkey("FromFlt\\Some");
};

TEST_F(RecentlyImportedUrlsTest, UrlHistoryBeginsWithNewestAddress) {
  EXPECT_TRUE(AddToUrlHistory(key_, {"a"}));
  EXPECT_THAT(ReadUrlHistory(key_), ElementsAre());
  key_.GetSubkey("Options").Write("HistoryCount", "11");
  // Twelve addresses for eleven places: "l" comes first, so it is the oldest and drops out.
  AddToUrlHistory(key_, SplitUrls(R"("l" "k" "j" "i""h" "g" "f" "e" "d" "c" "b" "a a)"));
  // "c" moves up instead of appearing twice, so only "k" drops out. The password contains an @
  // itself.
  AddToUrlHistory(key_, {"c", "ftp://me:p@ss@host:21/x:y@z"});
  EXPECT_THAT(ReadUrlHistory(key_),
              ElementsAre("ftp://me@host:21/x:y@z", "c", "a a", "b", "d", "e", "f", "g", "h", "i", "j"));
}

}  // namespace
}  // namespace flt
