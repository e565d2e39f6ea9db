#include "engine/model/stored_compression_table.h"

#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/test_model.h"

namespace engine {
namespace {

class TextSeedTest : public ModelTest {
 protected:
  std::string Seed(tagSRVTAV* tav) {
    std::string text;
    EXPECT_EQ(RunForReading(tav, &version, error,
                            [&](CInfobase& infobase) {
                              const common::Bytes seed = GetTextSeed(infobase).Text();
                              text.assign(seed.begin(), seed.end());
                            }),
              0)
        << error;
    return text;
  }
};

TEST_F(TextSeedTest, IsStoredInInfobase) {
  const tagTAVCREATEOPTIONSA options = CreateOptions(0, 2);
  tagSRVTAV* tav = CreateSaved("Law.tav", &options);
  const std::string seed = Seed(tav);
  EXPECT_THAT(seed, testing::EndsWith(" of the "));
  // If the table in the infobase is different from the one in the language module, the infobase and its
  // shadows use their own table.
  std::string other = seed;
  other[0] = '!';
  ASSERT_EQ(
      RunForChanging(
          tav, &version, error,
          [&](CInfobase& infobase) {
            storage::CTransaction& file = infobase.GetFileTransaction();
            const storage::CVRTLSession session(file, storage::VSTREAM_PARTITION::kCompression);
            EXPECT_FALSE(file.GetStream(1).IsNull());
            file.SetStream(1, session.Alloc({reinterpret_cast<const uint8_t*>(other.data()), other.size()}));
          }),
      0)
      << error;
  Commit(tav);
  const tagTAVCREATEOPTIONSA shadow = CreateOptions(TAVCREATE_SHADOW, 2);
  EXPECT_EQ(Seed(CreateSaved("Notes.tav", &shadow, tav)), other);
}

}  // namespace
}  // namespace engine
