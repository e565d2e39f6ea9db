/*
 * Checks that an installed query narrows a set of records, and that a query that can't be used
 * leaves the previous state alone. Queries stands in for the query service, and the lambdas of the
 * test set a query and count what remains of the records 1 and 2.
 */
#include "engine/model/records_visible_to_user.h"

#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/test_model.h"

namespace engine {
namespace {

using storage::CTumbler;
using storage::Set;

// Supports only the query "public", which finds the records 2 and 3.
class Queries : public QueryService {
 public:
  // The service is registered only as long as this object lives, so the test can begin without
  // one.
  Queries() { GetServiceRegistry().queries = this; }
  ~Queries() override { GetServiceRegistry().queries = nullptr; }
  std::unique_ptr<SecurityQuery> ParseSecurityQuery(CInfobase&, const std::string& text) override {
    struct Query : SecurityQuery {
      std::shared_ptr<const storage::CBasicSet> Evaluate() override {
        return std::make_shared<Set>(Set{CTumbler{2}, CTumbler{3}});
      }
    };
    return text == "public" ? std::make_unique<Query>() : nullptr;
  }
};

class SecuritySetTest : public ModelTest {};

TEST_F(SecuritySetTest, HidesRecordsThatQueryDoesntFind) {
  tagSRVTAV* tav = CreateSaved("Law.tav");
  const auto all = std::make_shared<const Set>(Set{CTumbler{1}, CTumbler{2}});
  const auto restrict = [&](const std::string& text) {
    // Returns the call's code, because some queries here must be refused.
    return RunForReading(tav, &version, error, [&](CInfobase& infobase) { SetSecuritySet(infobase, text); });
  };
  const auto count = [&] {
    uint32_t records = 0;
    EXPECT_EQ(
        RunForReading(tav, &version, error,
                      [&](CInfobase& infobase) { records = ApplySecuritySet(infobase, all)->GetCount(); }),
        0);
    return records;
  };
  // If there is no service that can evaluate the query, setting it must fail. Otherwise, all records would be
  // visible.
  EXPECT_EQ(restrict("public"), 1);
  const Queries queries;
  EXPECT_EQ(count(), 2u);
  ASSERT_EQ(restrict("public"), 0) << error;
  // Of the records 1 and 2, the query finds only 2.
  EXPECT_EQ(count(), 1u);
  EXPECT_EQ(restrict("[nothing"), 1);
  EXPECT_THAT(error, testing::StartsWith("'[nothing' is an invalid security query."));
  // The refused text hasn't replaced "public".
  EXPECT_EQ(count(), 1u);
  ASSERT_EQ(restrict(""), 0) << error;
  EXPECT_EQ(count(), 2u);
}

}  // namespace
}  // namespace engine
