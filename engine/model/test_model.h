// A fixture for tests that need a running engine with a session. Each test has its own folder.
#pragma once

#include <gmock/gmock.h>

#include <string>

#include "engine/engine_interface.h"
#include "platform/file.h"
#include "platform/test_folder.h"

namespace engine {

class ModelTest : public platform::TestFolder {
 protected:
  void SetUp() override {
    ASSERT_EQ(Srv_Initialize(1033, error), 0) << error;
    ASSERT_EQ(Srv_CreateSession("", nullptr, nullptr, &session, error), 0) << error;
  }
  void TearDown() override {
    Srv_DestroySession(session);
    Srv_Terminate();
  }

  // These functions store the result code and the message of their last call in `result` and `error`.
  tagSRVTAV* Create(const std::string& name, const tagTAVCREATEOPTIONSA* options = nullptr,
                    tagSRVTAV* masterOrTemplate = nullptr) {
    tagSRVTAV* tav;
    result = Srv_CreateInfobase(session, name.c_str(), masterOrTemplate, options, nullptr, nullptr, &tav,
                                &version, error);
    return tav;
  }
  static tagTAVCREATEOPTIONSA CreateOptions(uint32_t flags = 0, uint32_t compression = 0) {
    tagTAVCREATEOPTIONSA options{};
    options.size = sizeof options;
    options.flags = flags;
    options.compression = compression;
    return options;
  }
  // `access` is 1 for reading, 2 for editing together with others, and 3 for exclusive access.
  tagSRVTAV* Open(const std::string& name, uint32_t access = 1, const std::string& phrase = "",
                  uint32_t masterDepth = 0) {
    tagTAVOPENOPTIONSA options{};
    options.size = sizeof options;
    options.access = access;
    options.masterDepth = masterDepth;
    phrase.copy(options.passPhrase, sizeof options.passPhrase - 1);
    tagSRVTAV* tav;
    result = Srv_OpenInfobase(session, name.c_str(), &options, nullptr, nullptr, nullptr, nullptr, &tav,
                              &version, error);
    return tav;
  }
  void Commit(tagSRVTAV* tav) { ASSERT_EQ(Srv_Commit(tav, nullptr, nullptr, &version, error), 0) << error; }
  tagSRVTAV* CreateSaved(const std::string& name, const tagTAVCREATEOPTIONSA* options = nullptr,
                         tagSRVTAV* masterOrTemplate = nullptr) {
    tagSRVTAV* tav = Create(name, options, masterOrTemplate);
    EXPECT_EQ(result, 0) << error;
    if (tav) Commit(tav);
    return tav;
  }

  tagSRVSESSION* session = nullptr;
  int32_t result = 0;
  uint32_t version = 0;
  char error[SRV_ERROR_SIZE] = {};
};

// Simulates a disk that reports errors. The first `successfulChanges` changes to files succeed, the next
// `failures` changes fail, and all later ones succeed again.
class FailingDisk : public platform::FileJournal {
 public:
  FailingDisk(int successfulChanges, int failures)
      : successesLeft_(successfulChanges), failuresLeft_(failures) {
    platform::SetFileJournal(this);
  }
  ~FailingDisk() override { platform::SetFileJournal(nullptr); }
  int OnCreate(const std::string&) override { return Fail(); }
  int OnWrite(const std::string&, uint64_t, const void*, size_t) override { return Fail(); }
  int OnResize(const std::string&, uint64_t) override { return Fail(); }
  int OnFlush(const std::string&) override { return Fail(); }
  int OnFlushDirectory(const std::string&) override { return Fail(); }
  int OnDelete(const std::string&) override { return Fail(); }
  bool HasFailed() const { return successesLeft_ < 0; }

 private:
  int Fail() { return successesLeft_-- <= 0 && failuresLeft_-- > 0 ? platform::kDiskFull : 0; }
  int successesLeft_, failuresLeft_;
};

// Simulates a folder in which no lock files can be created.
class ReadOnlyFolder : public FailingDisk {
 public:
  ReadOnlyFolder() : FailingDisk(0, 0) {}
  int OnCreate(const std::string& path) override {
    return path.ends_with(".LCK") ? platform::kAccessDenied : 0;
  }
};

}  // namespace engine
