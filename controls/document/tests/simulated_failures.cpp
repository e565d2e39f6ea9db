// Replaces functions of the manager and the system clock, so that tests can simulate missing rights, failed
// writes, and other users who change the infobase at a certain moment.
#include <dlfcn.h>

#include <ctime>

#include "controls/document/tests/editing_test.h"

document::SimulatedFailures document::simulated;

namespace {

template <class... Arguments>
int32_t Call(const char* name, Arguments... arguments) {
  return reinterpret_cast<int32_t (*)(Arguments...)>(dlsym(RTLD_NEXT, name))(arguments...);
}

template <class... Arguments>
int32_t Write(const char* name, Arguments... arguments) {
  int& left = document::simulated.writesBeforeFailure;
  if (left >= 0 && left-- == 0) return TAV_FAILED;
  return Call(name, arguments...);
}

void RunOnce(std::function<void()>& action) {
  if (const auto act = std::exchange(action, nullptr)) act();
}

}  // namespace

__attribute__((visibility("default"))) int clock_gettime(clockid_t clock, timespec* time) noexcept {
  const int result = Call(__func__, clock, time);
  if (clock == CLOCK_MONOTONIC) time->tv_sec += document::simulated.secondsPassed;
  return result;
}

uint32_t Tav_GetSecurity(tagTAV*) {
  return document::simulated.rights;
}

int32_t Tav_OpenPageRecord(tagTAVPAGE* page, const tagTAVID* id, tagTAVRECORD** record) {
  return Write(__func__, page, id, record);
}

int32_t Tav_CreatePageRecord(tagTAVPAGE* page, const tagTAVID* after, const tagTAVID* wanted,
                             tagTAVRECORD** record, uint32_t* index) {
  return Write(__func__, page, after, wanted, record, index);
}

int32_t Tav_DestroyPageRecord(tagTAVPAGE* page, const tagTAVID* id) {
  return Write(__func__, page, id);
}

int32_t Tav_FindRecordByID(tagTAVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* flag) {
  return document::simulated.findsNoRecord ? TAV_FAILED : Call(__func__, page, id, index, flag);
}

int32_t Tav_LockPageRecords(tagTAVPAGE* page, uint32_t first, uint32_t count) {
  RunOnce(document::simulated.beforeLock);
  return Call(__func__, page, first, count);
}

int32_t Tav_ReadPageRecordsA(tagTAVPAGE* page, uint32_t first, uint32_t count, TXRPROC proc, void* user) {
  RunOnce(document::simulated.beforeReading);
  return Call(__func__, page, first, count, proc, user);
}
