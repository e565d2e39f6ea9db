// Tests several threads in one process, each with its own session, as in a server that answers queries
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "manager/tav.h"
#include "platform/test_folder.h"

namespace {

using ThreadsTest = platform::TestFolder;

// Doesn't commit, so the caller can write many records and commit once.
void Write(tagTAV* infobase, const std::string& text) {
  tagTAVRECORD* record;
  ASSERT_EQ(Tav_CreateRecord(infobase, nullptr, nullptr, &record), 0) << Tav_GetErrorA();
  Tav_WriteRecordA(record, TXR_TEXT, reinterpret_cast<uintptr_t>(text.data()), text.size());
  ASSERT_EQ(Tav_CloseRecord(record, nullptr), 0) << Tav_GetErrorA();
}

// Returns the text of all records that match the query.
std::string Ask(tagTAV* infobase, const std::string& query) {
  const char* hits = "[include:[hitrecords][fulltext]]";
  tagTAVPAGE* page;
  tagTAVBINDER* binder;
  tagTAVCOUNT count;
  TAV_INIT(count);
  // Returning the error text makes the caller's comparison fail with the reason in its message.
  if (Tav_CreateBinderA(infobase, query.c_str(), 1, &hits, &page, &binder) != 0) return Tav_GetErrorA();
  std::string text;
  Tav_GetCount(page, &count);
  // Only a lambda without captures converts to a function pointer, so the string is passed as the
  // context.
  const TXRPROC take = [](void* found, uint32_t token, uintptr_t bytes, uintptr_t size) {
    if (token == TXR_TEXT)
      static_cast<std::string*>(found)->append(reinterpret_cast<const char*>(bytes), size);
    return 1;
  };
  // Reads the same page twice, so a single match "anna7" gives "anna7anna7".
  for (int again = 0; again < 2; ++again) Tav_ReadPageRecordsA(page, 0, count.view, take, &text);
  Tav_DestroyBinder(binder);
  return text;
}

TEST_F(ThreadsTest, CanUseSeparateSessionsAtTheSameTime) {
  // Initialization and termination happen once for the process, before the threads start and after
  // all have joined.
  ASSERT_EQ(Tav_Initialize(0x409), 0) << Tav_GetErrorA();
  const auto work = [](const std::string& name) {
    constexpr int kRecords = 50, kRounds = 1000;
    tagTAVSESSION* session;
    tagTAV *own, *missing;
    ASSERT_EQ(Tav_CreateSession(&session), 0);
    ASSERT_EQ(Tav_CreateInfobaseA(session, (name + ".tav").c_str(), nullptr, &own), 0) << Tav_GetErrorA();
    for (int i = 0; i < kRecords; ++i) Write(own, name + std::to_string(i));
    ASSERT_EQ(Tav_CommitA(own, nullptr, nullptr), 0) << Tav_GetErrorA();
    for (int round = 0; round < kRounds; ++round) {
      // Each word comes up 20 times. Round 57 asks for "anna7", which must not match "anna17" as
      // well.
      const std::string word = name + std::to_string(round % kRecords);
      ASSERT_EQ(Ask(own, word), word + word);
      ASSERT_NE(Tav_OpenInfobaseA(session, (word + ".none").c_str(), nullptr, &missing), 0);
      // The file name is unique to this thread, so an error text overwritten by another thread
      // would be noticed.
      ASSERT_NE(std::string(Tav_GetErrorA()).find(word), std::string::npos) << Tav_GetErrorA();
    }
    Tav_DestroySession(session);
  };
  std::vector<std::thread> threads;
  for (const char* name : {"anna", "ben", "clara", "david"}) threads.emplace_back(work, name);
  for (std::thread& thread : threads) thread.join();
  Tav_Terminate();
}

TEST_F(ThreadsTest, MayStillRunWhenTheProgramExits) {
  const auto work = [](const std::string& name) {
    tagTAVSESSION* session;
    tagTAV* own;
    if (Tav_CreateSession(&session) != 0) return;
    if (Tav_CreateInfobaseA(session, (name + ".tav").c_str(), nullptr, &own) != 0) return;
    // Has no end of its own, so the threads are still busy when the process exits.
    for (;;) {
      tagTAVRECORD* record;
      if (Tav_CreateRecord(own, nullptr, nullptr, &record) == 0) Tav_CloseRecord(record, nullptr);
      Ask(own, "word");
    }
  };
  for (int round = 0; round < 20; ++round) {
    // Each round needs its own process, because the exit is what is tested.
    const pid_t program = fork();
    if (program == 0) {
      Tav_Initialize(0x409);
      for (const char* name : {"anna", "ben", "clara"}) std::thread(work, name).detach();
      // Waits from 0 to 38 ms, in steps of 2 ms, so that the exit meets the threads at different
      // stages of their work.
      usleep(2000 * static_cast<useconds_t>(round));
      // Unlike _exit, this runs exit handlers and static destructors while the detached threads
      // continue.
      exit(0);
    }
    int status;
    waitpid(program, &status, 0);
    // The status is 0 only after a normal exit with code 0, so a crash by a signal fails here too.
    ASSERT_EQ(status, 0) << "round " << round;
  }
}

}  // namespace
