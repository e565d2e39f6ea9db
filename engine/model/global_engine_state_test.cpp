/*
 * Runs the engine's entry points against real infobases and checks locators, enumeration, language
 * modules and log drivers. The driver test works from outside: it registers libraries as machine
 * options, restarts the engine so that they are loaded, and compares the lines found in driver.log
 * with the calls it made.
 */
#include <fstream>

#include "common/registry_options.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/test_model.h"

namespace engine {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

class ServerTest : public ModelTest {
 protected:
  // Has to run before the Srv_Initialize that should load the driver. A failed ASSERT_TRUE only
  // leaves this function, so the calling test carries on.
  static void AddDriver(const char* name, const char* library) {
    ASSERT_TRUE(
        common::WriteOption(common::kMachineRoot, "Software\\Brixa\\4\\Server\\LogDrivers", name, library));
  }
  // Looks in the current directory. A missing file gives an empty list, not an error.
  static std::vector<std::string> ReadLog() {
    std::ifstream file("driver.log");
    std::vector<std::string> lines;
    for (std::string line; std::getline(file, line);) lines.push_back(line);
    return lines;
  }
};

TEST_F(ServerTest, RecognizesItsLocators) {
  const std::pair<const char*, int32_t> locators[] = {
      {"<.//>a.tav", 0}, {"<.>a.tav", 0},    {"a.tav", 5},       {"<..//>a.tav", 5},
      {"<//>a.tav", 5},  {"<./x/>a.tav", 5}, {"<.//x>a.tav", 5}, {"<other//>a.tav", 5}};
  for (const auto& [locator, expected] : locators) {
    char name[TAV_NAME_SIZE] = "unchanged";
    EXPECT_EQ(Srv_GetFullServerName(locator, name, error), expected) << locator;
    // A rejected locator must leave the caller's buffer as it was, and both accepted spellings
    // come back in the same form, "<.//>".
    EXPECT_STREQ(name, expected == 0 ? "<.//>" : "unchanged") << locator;
  }
}

TEST_F(ServerTest, ListsInfobasesAndLanguageModules) {
  std::vector<tagSRVTAV*> found;
  const SrvInfobaseProc add = [](void* user, tagSRVTAV* tav) {
    static_cast<std::vector<tagSRVTAV*>*>(user)->push_back(tav);
  };
  tagSRVTAV* first = CreateSaved("First.tav");
  tagSRVTAV* second = CreateSaved("Second.tav");
  // No infobase called none.tav is created here, yet both others are reported, the one created
  // last first.
  EXPECT_EQ(Srv_EnumInfobasesOnVolume(session, "none.tav", add, &found, error), 0) << error;
  EXPECT_THAT(found, ElementsAre(second, first));
  found.clear();
  EXPECT_EQ(Srv_EnumInfobasesOnVolume(session, "/proc/none.tav", add, &found, error), 0) << error;
  EXPECT_THAT(found, ElementsAre());

  std::vector<std::string> modules;
  const SrvModuleProc note = [](void* user, const char* name) {
    static_cast<std::vector<std::string>*>(user)->push_back(name);
  };
  EXPECT_EQ(Srv_EnumLanguageModules(session, note, &modules, error), 0) << error;
  ASSERT_FALSE(modules.empty());
  char file[TAV_PATH_SIZE];
  uint32_t locale, codePage;
  EXPECT_EQ(Srv_GetLanguageModuleInfo(session, modules[0].c_str(), file, &locale, &codePage, error), 0)
      << error;
  EXPECT_STRNE(file, "");
  EXPECT_EQ(Srv_GetLanguageModuleInfo(session, "None", file, &locale, &codePage, error), 1);
  EXPECT_THAT(error, StartsWith("Unable to locate the language module 'None'."));
}

TEST_F(ServerTest, NotifiesLogDrivers) {
  Srv_Terminate();
  AddDriver("1", "testlogdriver.dll");
  AddDriver("2", "testlogdriver.dll");
  // Both drivers start with 1033. The later start with 1031 reaches neither, and the Srv_Terminate
  // after it only takes back that second count, so the engine keeps running.
  ASSERT_EQ(Srv_Initialize(1033, error), 0) << error;
  ASSERT_EQ(Srv_Initialize(1031, error), 0) << error;  // already running, so this start is only counted
  Srv_Terminate();

  tagSRVTAV* tav = Create("Law.tav");
  const STAVID id{7};
  EXPECT_EQ(Srv_LogRecord(tav, 3, &id, &version, error), 0) << error;
  const auto ask = [&](const char* query) {
    return RunForReading(tav, &version, error, [&](CInfobase& infobase) { infobase.LogQuery(query); });
  };
  EXPECT_EQ(ask("law"), 0) << error;
  EXPECT_EQ(ask("secret"), TAV_REFUSED);
  EXPECT_STREQ(error, "That is secret.");
  Srv_CloseInfobase(tav);
  Srv_Terminate();
  // After "close 1" only the second driver is told about the record and the query. The refused
  // query "secret" leaves no line.
  EXPECT_THAT(ReadLog(), ElementsAre("initialize 1033", "initialize 1033", "open Law.tav as 1",
                                     "open Law.tav as 2", "close 1", "record 2 3 7 [include: [fulltext]]",
                                     "query 2 law", "close 2", "terminate", "terminate"));

  // One driver that can't be loaded makes the whole start fail, although the two before it are
  // still registered.
  AddDriver("3", "nosuchdriver.dll");
  EXPECT_EQ(Srv_Initialize(1033, error), 1);
  EXPECT_THAT(error, StartsWith("nosuchdriver.dll could not be loaded."));
}

}  // namespace
}  // namespace engine
