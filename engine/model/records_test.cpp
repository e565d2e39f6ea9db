// Records as clients write them, one and many, alone and beside others.
#include "engine/model/records.h"

#include <random>

#include "engine/model/record_text.h"
#include "engine/model/session.h"
#include "engine/model/test_model.h"
#include "engine/storage/items/item_iterator.h"

namespace engine {
namespace {

using storage::CTumbler;
using testing::HasSubstr;

class RecordsTest : public ModelTest {
 protected:
  // Gives the ID of the new record, or the zero ID with `result` and `error`.
  STAVID Write(tagSRVTAV* tav, const STAVID& after, const std::string& text, const STAVID& level = {}) {
    tagSRVRECORD* record;
    result = Srv_CreateRecord(tav, nullptr, &after, nullptr, nullptr, &record, &version, error);
    return result == 0 ? Finish(record, text, level) : STAVID{};
  }
  STAVID Rewrite(tagSRVTAV* tav, const STAVID& id, const std::string& text, const STAVID& level = {}) {
    tagSRVRECORD* record;
    result = Srv_OpenRecord(tav, nullptr, &id, &record, &version, error);
    return result == 0 ? Finish(record, text, level) : STAVID{};
  }
  STAVID Finish(tagSRVRECORD* record, const std::string& text, const STAVID& level = {}) {
    STAVID id{};
    EXPECT_EQ(Srv_WriteRecord(record, text.data(), static_cast<uint32_t>(text.size()), &version, error), 0);
    result = Srv_CloseRecord(record, &level, &id, 1, error);
    return id;
  }
  void Destroy(tagSRVTAV* tav, const STAVID& id) {
    result = Srv_DestroyRecord(tav, nullptr, &id, &version, error);
  }

  static std::vector<std::string> Texts(tagSRVTAV* tav) {
    std::vector<std::string> texts;
    CInfobase& infobase = *tav->infobase;
    for (const auto& record : storage::AllItems<storage::CBRecord>(infobase.GetWorkingTransaction(), 1)) {
      const std::vector<uint8_t> text = LoadText(infobase, record);
      texts.emplace_back(text.begin(), text.end());
    }
    return texts;
  }
  static CTumbler PositionOf(tagSRVTAV* tav, const STAVID& id) {
    return RecordGet(*tav->infobase, id).position;
  }
};

TEST_F(RecordsTest, StandWhereTheyWerePut) {
  tagSRVTAV* tav = Create("Law.tav");
  ASSERT_EQ(result, 0) << error;
  const STAVID first = Write(tav, {}, "first");
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(PositionOf(tav, first), CTumbler({1}));
  const STAVID last = Write(tav, first, "last");
  STAVID at = first;
  for (int i = 0; i < 5; ++i) at = Write(tav, at, "between " + std::to_string(i));
  EXPECT_THAT(Texts(tav), testing::ElementsAre("first", "between 0", "between 1", "between 2", "between 3", "between 4", "last"));
  Commit(tav);
  Rewrite(tav, last, "");
  Destroy(tav, at);
  ASSERT_EQ(result, 0) << error;
  EXPECT_THAT(Texts(tav), testing::ElementsAre("first", "between 0", "between 1", "between 2", "between 3", ""));
}

}  // namespace
}  // namespace engine
