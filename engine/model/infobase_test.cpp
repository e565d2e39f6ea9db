// Infobases as clients make, open, save and close them.
#include <fstream>

#include "engine/model/test_model.h"

namespace engine {
namespace {

using testing::HasSubstr;
using InfobaseTest = ModelTest;

TEST_F(InfobaseTest, IsThereAfterItsFirstSaveAndNotBefore) {
  tagSRVTAV* tav = Create("Law.tav");
  ASSERT_EQ(result, 0) << error;
  Srv_CloseInfobase(tav);
  EXPECT_FALSE(std::ifstream("Law.tav"));

  tav = CreateSaved("Law.tav");
  Srv_CloseInfobase(tav);
  tav = Open("Law.tav");
  ASSERT_EQ(result, 0) << error;
  tagBRIXASRVINFO info{};
  info.size = sizeof info;
  ASSERT_EQ(Srv_GetInfo(tav, &info, &version, error), 0) << error;
  EXPECT_EQ(info.infobaseVersion, 1024u);
}

}  // namespace
}  // namespace engine
