// Base class for tests of the manager. Starts the manager and creates an infobase. The manager's only plug-in
// is the scripted server, an engine that keeps all data in memory. If THROUGH_BINDING is defined, the plug-in
// is the binding instead, which uses the scripted server as its engine.
#pragma once

#include "common/registry_options.h"
#include "manager/tav.h"
#include "manager/testing/scripted_server.h"
#include "platform/dynamic_library_loading.h"
#include "platform/test_folder.h"
#ifdef THROUGH_BINDING
#include "manager/engine_routing/engine_handle_wrappers.h"
#endif

namespace manager {

class ManagerTest : public platform::TestFolder {
 protected:
  ManagerTest() {
    void* module = platform::LoadModule("scriptedserver");
    script = reinterpret_cast<GetScriptProc>(platform::FindModuleProcedure(module, "Scripted_GetScript"))();
    render_ =
        reinterpret_cast<RenderProc (*)()>(platform::FindModuleProcedure(module, "Scripted_GetRender"))();
    *script = Script();
#ifdef THROUGH_BINDING
    EXPECT_TRUE(common::WriteOption(common::kMachineRoot, "Software\\Brixa\\4\\Server\\Servers",
                                    "1:Brixa 4 Infobase Server", "ScriptedServer.DLL"));
#else
    RegisterPlugIn("BrixaServer", "ScriptedServer.DLL");
#endif
    EXPECT_EQ(Tav_Initialize(0x409), TAV_OK) << Tav_GetErrorA();
    EXPECT_EQ(Tav_CreateSession(&session), TAV_OK);
    EXPECT_EQ(Tav_CreateInfobaseA(session, "a.tav", nullptr, &tav), TAV_OK) << Tav_GetErrorA();
    EXPECT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);
    script->calls.clear();
  }
  ~ManagerTest() override {
    Tav_Terminate();
    EXPECT_TRUE(script->handles.empty()) << "the server still has open handles";
    // The server's library is not unloaded. Its global data is never freed, so it would be leaked.
  }

  static void RegisterPlugIn(const char* name, const char* library) {
    ASSERT_TRUE(
        common::WriteOption(common::kUserRoot, "SOFTWARE\\Brixa\\4\\Server\\ClientPlugs", name, library));
  }

  // Opens the saved infobase a second time, with these rights.
  tagTAV* OpenWithRights(uint32_t rights, tagTAVSESSION* otherSession = nullptr) {
    script->rights = rights;
    tagTAV* other = nullptr;
    EXPECT_EQ(Tav_OpenInfobaseA(otherSession ? otherSession : session, "a.tav", nullptr, &other), TAV_OK)
        << Tav_GetErrorA();
    script->rights = 0xFFFFFFFF;
    return other;
  }

  // Returns the error message without its suffix, such as "(113,1)", which is on a separate line.
  static std::string FirstLine() {
    const std::string text = Tav_GetErrorA();
    return text.substr(0, text.find('\n'));
  }

  // Writes a record after another one, or at the end of the infobase.
  tagTAVID AddRecord(const std::string& text, const tagTAVID* after = nullptr) {
    tagTAVRECORD* record = nullptr;
    EXPECT_EQ(Tav_CreateRecord(tav, after, nullptr, &record), TAV_OK) << Tav_GetErrorA();
    EXPECT_EQ(WriteText(record, text), TAV_OK);
    tagTAVID id = {};
    EXPECT_EQ(Tav_CloseRecord(record, &id), TAV_OK) << Tav_GetErrorA();
    return id;
  }
  static int32_t WriteText(tagTAVRECORD* record, const std::string& text) {
    return Tav_WriteRecordA(record, TXR_TEXT, reinterpret_cast<uintptr_t>(text.data()), text.size());
  }

  tagTAVPAGE* MakePage(const char* description = "[universe]", tagTAVBINDER** binder = nullptr) {
    tagTAVBINDER* newBinder = nullptr;
    tagTAVPAGE* page = nullptr;
    EXPECT_EQ(Tav_CreateBinderA(tav, nullptr, 1, &description, &page, &newBinder), TAV_OK) << Tav_GetErrorA();
    if (binder) *binder = newBinder;
    return page;
  }

  // Returns the current text of a record directly from the server, without using any cache.
  std::string Render(tagSRVPAGE* page, uint32_t index) const {
#ifdef THROUGH_BINDING
    page = engine_routing::GetEngineHandle(page);
#endif
    return render_(page, index);
  }

  // Returns the text of the records, separated by "|".
  static std::string ReadPage(tagTAVPAGE* page, uint32_t first = 0, uint32_t count = 100) {
    std::string text;
    EXPECT_EQ(Tav_ReadPageRecordsA(page, first, count, TakeText, &text), TAV_OK) << Tav_GetErrorA();
    return text;
  }
  static int TakeText(void* user, uint32_t token, uintptr_t a, uintptr_t b) {
    auto& text = *static_cast<std::string*>(user);
    if (token == TXR_RECORD_BREAK) text += '|';
    if (token == TXR_TEXT) text.append(reinterpret_cast<const char*>(a), b);
    return 1;
  }

  Script* script = nullptr;
  tagTAVSESSION* session = nullptr;
  tagTAV* tav = nullptr;

 private:
  RenderProc render_ = nullptr;
};

}  // namespace manager
