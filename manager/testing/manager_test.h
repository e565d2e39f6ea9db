// For tests: a started manager whose one plug-in is the scripted server, with an infobase open in it.
#pragma once

#include "common/options.h"
#include "manager/tav.h"
#include "manager/testing/scripted_server.h"
#include "platform/module.h"
#include "platform/test_folder.h"

namespace manager {

class ManagerTest : public platform::TestFolder {
 protected:
  ManagerTest() {
    void* module = platform::LoadModule("scriptedserver");
    script = reinterpret_cast<GetScriptProc>(platform::FindInModule(module, "Scripted_GetScript"))();
    render = reinterpret_cast<RenderProc (*)()>(platform::FindInModule(module, "Scripted_GetRender"))();
    *script = Script();
    RegisterPlugIn("BrixaServer", "ScriptedServer.DLL");
    EXPECT_EQ(Tav_Initialize(0x409), TAV_OK) << Tav_GetErrorA();
    EXPECT_EQ(Tav_CreateSession(&session), TAV_OK);
    EXPECT_EQ(Tav_CreateInfobaseA(session, "a.tav", nullptr, &tav), TAV_OK) << Tav_GetErrorA();
    EXPECT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);
    script->calls.clear();
  }
  ~ManagerTest() override {
    Tav_Terminate();
    EXPECT_TRUE(script->handles.empty()) << "the server still has open handles";
    // The server's library stays loaded, as it keeps what it has for the whole process.
  }

  static void RegisterPlugIn(const char* name, const char* library) {
    ASSERT_TRUE(
        common::WriteOption(common::kUserRoot, "SOFTWARE\\Brixa\\4\\Server\\ClientPlugs", name, library));
  }

  // Opens another handle on the saved infobase, with these rights.
  tagTAV* OpenWithRights(uint32_t rights, tagTAVSESSION* in = nullptr) {
    script->rights = rights;
    tagTAV* other = nullptr;
    EXPECT_EQ(Tav_OpenInfobaseA(in ? in : session, "a.tav", nullptr, &other), TAV_OK) << Tav_GetErrorA();
    script->rights = 0xFFFFFFFF;
    return other;
  }

  // The error text without the mark behind it.
  static std::string FirstLine() {
    const std::string text = Tav_GetErrorA();
    return text.substr(0, text.find('\n'));
  }

  // Writes a record behind another one, or at the end.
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
    tagTAVBINDER* made = nullptr;
    tagTAVPAGE* page = nullptr;
    EXPECT_EQ(Tav_CreateBinderA(tav, nullptr, 1, &description, &page, &made), TAV_OK) << Tav_GetErrorA();
    if (binder) *binder = made;
    return page;
  }

  // The texts of records with "|" between them.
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
  RenderProc render = nullptr;
  tagTAVSESSION* session = nullptr;
  tagTAV* tav = nullptr;
};

}  // namespace manager
