// Records as clients write them, one and many, alone and beside others.
#include <random>

#include "engine/model/test_records.h"

namespace engine {
namespace {

using storage::CTumbler;
using testing::HasSubstr;

TEST_F(RecordsTest, StandWhereTheyWerePut) {
  tagSRVTAV* tav = Create("Law.tav");
  ASSERT_EQ(result, 0) << error;
  const STAVID first = Write(tav, {}, "first");
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(PositionOf(tav, first), CTumbler({1}));
  const STAVID last = Write(tav, first, "last");
  STAVID at = first;
  for (int i = 0; i < 5; ++i) at = Write(tav, at, "between " + std::to_string(i));
  EXPECT_THAT(Texts(tav), testing::ElementsAre("first", "between 0", "between 1", "between 2", "between 3",
                                               "between 4", "last"));
  Commit(tav);
  Rewrite(tav, last, "");
  Destroy(tav, at);
  ASSERT_EQ(result, 0) << error;
  EXPECT_THAT(Texts(tav),
              testing::ElementsAre("first", "between 0", "between 1", "between 2", "between 3", ""));
}

}  // namespace
}  // namespace engine
