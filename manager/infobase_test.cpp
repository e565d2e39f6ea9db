#include "manager/infobase.h"

#include "manager/testing/manager_test.h"

namespace manager {
namespace {

using InfobaseTest = ManagerTest;

TEST_F(InfobaseTest, CountsStarts) {
  EXPECT_EQ(Tav_Initialize(0x409), TAV_OK);
  Tav_Terminate();
  EXPECT_TRUE(Tav_Validate(tav));
  EXPECT_EQ(script->TakeCallCount("Srv_Terminate"), 0);
  Tav_Terminate();
  EXPECT_EQ(script->TakeCallCount("Srv_Terminate"), 1);
  EXPECT_FALSE(Tav_Validate(nullptr));
  EXPECT_EQ(FirstLine(), "The Infobase Manager has not been properly initialized.");
  EXPECT_EQ(Tav_CreateSession(&session), TAV_FAILED);
  EXPECT_EQ(Tav_Initialize(0x409), TAV_OK);
}

TEST_F(InfobaseTest, RejectsNullHandles) {
  const std::function<int32_t()> calls[] = {
      [] { return Tav_CommitA(nullptr, nullptr, nullptr); },
      [] { return Tav_OpenInfobaseA(nullptr, "a.tav", nullptr, nullptr); },
      [] { return Tav_WriteRecordA(nullptr, TXR_TEXT, 0, 0); },
      [] { return Tav_CloseRecord(nullptr, nullptr); },
      [] { return Tav_GetCount(nullptr, nullptr); },
      [] { return Tav_CloseObject(nullptr); },
      [] { return Tav_GetObjectSize(nullptr, nullptr); },
      [] { return Tav_WriteTxr(nullptr, TXR_TEXT, 0, 0); },
      [] { return Tav_ChangeQueryA(nullptr, "", nullptr, nullptr); },
  };
  for (const auto& call : calls) {
    Tav_Validate(tav);
    EXPECT_EQ(call(), TAV_FAILED);
    EXPECT_EQ(FirstLine(), "Argument 1 is invalid.");
  }
  Tav_CloseInfobase(nullptr);
  EXPECT_FALSE(Tav_IsModified(nullptr));
  EXPECT_EQ(Tav_GetInfobaseSession(nullptr), nullptr);
  EXPECT_EQ(Tav_GetBinderTav(nullptr), nullptr);
  EXPECT_EQ(Tav_GetPageBinder(nullptr), nullptr);
  EXPECT_EQ(Tav_GetPageDescriptionA(nullptr, nullptr, 0), 0u);
}

// Client objects that are destroyed when the program exits may close their handles after the manager has
// stopped.
TEST_F(InfobaseTest, IgnoresHandlesAfterStop) {
  tagTAVBINDER* binder = nullptr;
  tagTAVPAGE* page = MakePage("[universe]", &binder);
  tagTAVITERATOR* iterator = nullptr;
  tagTAVRECORD* record = nullptr;
  tagTAVOBJECT* object = nullptr;
  tagTAVEVENT* event = nullptr;
  tagTAVPAGEEVENT* pageEvent = nullptr;
  ASSERT_EQ(Tav_CreateGroupIteratorA(tav, "*", &iterator), TAV_OK);
  ASSERT_EQ(Tav_CreateRecord(tav, nullptr, nullptr, &record), TAV_OK);
  ASSERT_EQ(Tav_CreateObjectA(tav, "Class", "Name", TAVOBJECT_WRITE, nullptr, nullptr, &object), TAV_OK);
  ASSERT_EQ(Tav_RegisterEventHandler(tav, 0, nullptr, nullptr, &event), TAV_OK);
  ASSERT_EQ(Tav_RegPageEventHandler(page, nullptr, nullptr, &pageEvent), TAV_OK);
  Tav_Terminate();

  EXPECT_EQ(Tav_CloseRecord(record, nullptr), TAV_NOT_STARTED);
  EXPECT_EQ(Tav_CloseObject(object), TAV_NOT_STARTED);
  EXPECT_EQ(Tav_ReadPageRecordsA(page, 0, 1, TakeText, nullptr), TAV_NOT_STARTED);
  EXPECT_EQ(FirstLine(), "The Infobase Manager has not been properly initialized.");
  EXPECT_EQ(Tav_ChangeEventHandlerFlags(event, 1), 0u);
  EXPECT_EQ(Tav_GetPageBinder(page), nullptr);
  EXPECT_EQ(Tav_GetPageDescriptionA(page, nullptr, 0), 0u);
  EXPECT_STREQ(Tav_GetBinderQueryA(binder), "");
  EXPECT_FALSE(Tav_IsModified(tav));
  Tav_UnregPageEventHandler(pageEvent);
  Tav_UnregisterEventHandler(event);
  Tav_DestroyIterator(iterator);
  Tav_DestroyBinder(binder);
  Tav_CloseInfobase(tav);
  Tav_DestroySession(session);
}

TEST_F(InfobaseTest, ClosesEverythingAtExit) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // starts a new process for the test, because a forked copy
                                                   // of this one would not close anything
  AddRecord("not saved");
  EXPECT_EXIT(exit(0), testing::ExitedWithCode(0), "");
}

TEST_F(InfobaseTest, FailsToStartWithoutPlugIns) {
  Tav_Terminate();
  RegisterPlugIn("Other", "nowhere.dll");
  EXPECT_EQ(Tav_Initialize(0x409), TAV_FAILED);
  EXPECT_EQ(FirstLine(), "nowhere.dll could not be loaded.  It probably could not be found.");
  EXPECT_EQ(Tav_CreateSession(&session), TAV_FAILED);
  RegisterPlugIn("Other", "tinyserver1.dll");
  EXPECT_EQ(Tav_Initialize(0x409), TAV_FAILED);
  EXPECT_EQ(FirstLine(),
            "Srv_GetServerVersion was not found in tinyserver1.dll.  tinyserver1.dll is probably outdated.");
  RegisterPlugIn("Other", "ScriptedServer.dll");

  // If a plug-in reports an error when it is started, the client gets its unchanged message. The manager is
  // started anyway.
  script->failingCalls["Srv_Initialize"] = 9;
  script->failureText = std::string(600, 'x') + "%1";
  EXPECT_EQ(Tav_Initialize(0x409), 9);
  EXPECT_EQ(Tav_GetErrorA(), std::string(511, 'x'));
  EXPECT_EQ(Tav_CreateSession(&session), TAV_OK);
}

#ifndef THROUGH_BINDING  // the binding supports only one server with one name
TEST_F(InfobaseTest, FindsServerForLocator) {
  tagTAV* other;
  ASSERT_EQ(Tav_OpenInfobaseA(session, "a.tav", nullptr, &other), TAV_OK);
  EXPECT_EQ(script->locator, "<.//>a.tav");
  // "./A/" is another name for the same server.
  ASSERT_EQ(Tav_OpenInfobaseA(session, "<./A/>a.tav", nullptr, &other), TAV_OK);
  EXPECT_EQ(Get(session).servers.size(), 1u);
  EXPECT_EQ(Tav_OpenInfobaseA(session, "<far//>a.tav", nullptr, &other), TAV_FAILED);
  EXPECT_EQ(FirstLine(), "Communication drivers cannot find 'far//'.");
  EXPECT_EQ(Tav_OpenInfobaseA(session, "", nullptr, &other), TAV_FAILED);
  EXPECT_EQ(Tav_EnumLanguageModulesA(session, "a.tav", nullptr, nullptr), TAV_FAILED);
  EXPECT_EQ(FirstLine(), "'a.tav' is an invalid infobase identifier.");
  EXPECT_EQ(Tav_OpenInfobaseA(session, std::string(600, 'a').c_str(), nullptr, &other), TAV_FAILED);
  EXPECT_EQ(Tav_OpenInfobaseA(session, "none.tav", nullptr, &other), TAV_NOT_FOUND);
  EXPECT_EQ(Tav_GetFileVersionA(session, "a.tav"), 1024u);
  EXPECT_EQ(Tav_GetFileVersionA(session, "none.tav"), 0u);
}
#endif

TEST_F(InfobaseTest, AcceptsOlderOpenOptions) {
  tagTAVOPENOPTIONSA options;
  TAV_INIT(options);
  options.size = 1040;
  options.access = 2;
  options.reserved = 0xFFFFFFFF;
  tagTAV* other;
  ASSERT_EQ(Tav_OpenInfobaseA(session, "a.tav", &options, &other), TAV_OK);
  EXPECT_EQ(script->openOptions.size, 1044u);
  EXPECT_EQ(script->openOptions.access, 2u);
  EXPECT_EQ(script->openOptions.reserved, 0u);
  options.size = 2000;
  EXPECT_EQ(Tav_OpenInfobaseA(session, "a.tav", &options, &other), TAV_FAILED);
}

TEST_F(InfobaseTest, RequestsInformationAgainWhenVersionChanges) {
  tagTAVID id;
  char locator[TAV_PATH_SIZE];
  uint32_t module = 0;
  ASSERT_EQ(Tav_GetID(tav, &id), TAV_OK);
  ASSERT_EQ(Tav_GetUILA(tav, locator), TAV_OK);
  ASSERT_EQ(Tav_GetLocaleA(tav, nullptr, nullptr, &module), TAV_OK);
  EXPECT_EQ(module, 77u);
  EXPECT_EQ(script->TakeCallCount("Srv_GetInfo"), 1);
  const tagTAVID level = {9, 0, 0, 0};
  ASSERT_EQ(Tav_SetDefPartitionID(tav, &level), TAV_OK);
  ASSERT_EQ(Tav_GetDefPartitionID(tav, &id), TAV_OK);
  EXPECT_EQ(id, level);
  EXPECT_TRUE(Tav_IsModified(tav));
  ASSERT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);
  EXPECT_FALSE(Tav_IsModified(tav));
  EXPECT_EQ(Tav_GetInfobaseVersion(tav), 1024u);
  EXPECT_EQ(script->TakeCallCount("Srv_GetInfo"), 0);
  ASSERT_EQ(Tav_GetID(tav, &id), TAV_OK);
  EXPECT_EQ(script->TakeCallCount("Srv_GetInfo"), 1);
  // Reconciling changes the information about the infobase, but the change version stays the same until the
  // next save. The manager must nevertheless request the information again.
  ASSERT_EQ(Tav_ReconcileShadowA(tav, 0, 0, nullptr, nullptr), TAV_OK);
  EXPECT_FALSE(Tav_IsReconcileNeeded(tav));
  EXPECT_EQ(script->TakeCallCount("Srv_GetInfo"), 1);
}

TEST_F(InfobaseTest, ChecksRightToCreateShadow) {
  tagTAVCREATEOPTIONSA options;
  TAV_INIT(options);
  options.flags = TAVCREATE_SHADOW;
  options.master = OpenWithRights(TAV_RIGHT_WRITE);
  tagTAV* shadow;
  EXPECT_EQ(Tav_CreateInfobaseA(session, "b.sdw", &options, &shadow), TAV_REFUSED);
  options.master = tav;
  EXPECT_EQ(Tav_CreateInfobaseA(session, "b.sdw", &options, &shadow), TAV_OK);
}

TEST_F(InfobaseTest, SplitsAndBuildsLocators) {
  tagTAVUILPARTS parts = {};
  ASSERT_EQ(Tav_SplitUILA("<./x/>/data/law.tav", &parts), TAV_OK);
  EXPECT_EQ(std::string(parts.second.text, parts.second.length), "x");
  EXPECT_EQ(std::string(parts.fileName.text, parts.fileName.length), "law");
  EXPECT_EQ(std::string(parts.extension.text, parts.extension.length), ".tav");
  char locator[TAV_PATH_SIZE];
  uint32_t length = 0;
  ASSERT_EQ(Tav_BuildUILA(&parts, locator, sizeof locator, &length), TAV_OK);
  EXPECT_STREQ(locator, "<./x/>/data/law.tav");
  EXPECT_EQ(length, strlen(locator));
  ASSERT_EQ(Tav_BuildUILA(&parts, locator, 8, &length), TAV_OK);
  EXPECT_STREQ(locator, "<./x/>/");
}

TEST_F(InfobaseTest, ListsInfobasesOnVolume) {
  std::vector<tagTAV*> listed;
  const auto list = [](void* user, tagTAV* infobase) {
    static_cast<std::vector<tagTAV*>*>(user)->push_back(infobase);
  };
  tagTAV* other = OpenWithRights(0);
  EXPECT_EQ(Tav_EnumInfobasesOnVolumeA(session, "<.//>", "/", nullptr, nullptr), TAV_OK);
  ASSERT_EQ(Tav_EnumInfobasesOnVolumeA(session, "<.//>", "/", list, &listed), TAV_OK) << Tav_GetErrorA();
  EXPECT_EQ(std::set(listed.begin(), listed.end()), (std::set{tav, other}));
}

}  // namespace
}  // namespace manager
