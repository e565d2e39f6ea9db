#include "engine/maintenance/access_rights_plugin_loader.h"

#include <cstring>
#include <fstream>

#include "common/registry_options.h"
#include "engine/model/infobase.h"
#include "engine/model/session.h"
#include "engine/model/test_model.h"
#include "engine/retrieval/permitted_records_query.h"

namespace engine {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

constexpr char kServers[] = "Software\\Brixa\\4\\Server\\RightsManager";

class RightsServerTest : public ModelTest {
 protected:
  void SetUp() override {
    ModelTest::SetUp();
    GetServiceRegistry().queries = &retrieval::GetQueryService();
    storage::SetRightsServerLoader(LoadRightsServer);
    tagTAVCREATEOPTIONSA asked = CreateOptions();
    asked.encryption = 2;
    std::strcpy(asked.passPhrase, "Sesame");
    tagSRVTAV* tav = CreateSaved("Law.tav", &asked);
    char name[17] = "Another library", data[48] = {};
    ASSERT_EQ(Srv_SetRightsManagerData(tav, name, data, &version, error), 0) << error;
    Srv_CloseInfobase(tav);
  }
  static void UseServer(const char* library) {
    ASSERT_TRUE(common::WriteOption(common::kMachineRoot, kServers, "RMServe", library));
  }
  tagSRVTAV* OpenAs(uint32_t kind) {
    const tagRMOPT asker{kind, nullptr};
    tagTAVOPENOPTIONSA options{};
    options.size = sizeof options;
    tagSRVTAV* tav;
    result = Srv_OpenInfobaseEx(session, "Law.tav", &options, nullptr, nullptr, nullptr, &rights, &tav,
                                &asker, &version, error);
    return tav;
  }
  static std::vector<std::string> ReadLog() {
    std::ifstream file("rights.log");
    std::vector<std::string> lines;
    for (std::string line; std::getline(file, line);) lines.push_back(line);
    return lines;
  }

  uint32_t rights = 0;
};

TEST_F(RightsServerTest, DecidesWhoCanOpenInfobases) {
  UseServer("testrightsserver.dll");
  OpenAs(1);
  EXPECT_EQ(result, 3);
  EXPECT_STREQ(error, "Only the judge may read this.");
  tagSRVTAV* tav = OpenAs(3);
  ASSERT_EQ(result, 0) << error;
  EXPECT_EQ(rights, 5u);
  EXPECT_EQ(tav->infobase->GetRights().userName, "[not:secret]");
  const tagTAVCREATEOPTIONSA asked = CreateOptions(TAVCREATE_SHADOW);
  tagSRVTAV* shadow = CreateSaved("Mine.sdw", &asked, tav);
  EXPECT_FALSE(shadow->infobase->GetView().IsEncrypted()) << "its reader knows no pass phrase";
  Srv_CloseInfobase(shadow);
  Srv_CloseInfobase(tav);
  EXPECT_THAT(ReadLog(), ElementsAre("initialize 1033", "open Law.tav for 1", "terminate", "initialize 1033",
                                     "open Law.tav for 3", "close", "terminate"));
}

TEST_F(RightsServerTest, InfobasesStayClosedIfTheServerFails) {
  OpenAs(3);  // uses the default library, not the one that the infobase names
  EXPECT_EQ(result, 1);
  EXPECT_THAT(error, StartsWith("grantsrv4.dll could not be loaded."));
  EXPECT_EQ(common::ReadOption(common::kBothRoots, kServers, "RMServe"), "grantsrv4.dll");

  UseServer("tavenu4.dll");
  OpenAs(3);
  EXPECT_EQ(result, 1);
  EXPECT_THAT(error, StartsWith("RM_Permission was not found"));

  UseServer("testrightsserver.dll");
  for (const char* fault : {"rights.broken", "rights.small"}) {
    std::ofstream(fault) << fault;
    OpenAs(3);
    EXPECT_EQ(result, 1) << fault;
    EXPECT_THAT(error, StartsWith("The rights manager failed to initialize.")) << fault;
    std::remove(fault);
  }
  EXPECT_THAT(ReadLog(), ElementsAre());
}

}  // namespace
}  // namespace engine
