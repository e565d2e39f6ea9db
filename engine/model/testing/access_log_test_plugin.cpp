// A log driver for tests. It writes all calls to the file "driver.log" and rejects the query "secret".
#include <cstring>
#include <fstream>

#include "common/tavid.h"

// C linkage keeps the plain function names, and default visibility exports them even if the
// library is built with hidden symbols.
#define EXPORT extern "C" __attribute__((visibility("default")))

namespace {

// Counts up before use, so the first handle is 1 and never null.
intptr_t opened = 0;

template <class... Parts>
int32_t Log(Parts... parts) {
  // Each call opens the file for appending and closes it on return, so a test can read complete
  // lines at once.
  std::ofstream file("driver.log", std::ios::app);
  (file << ... << parts) << '\n';
  return 0;
}

}  // namespace

EXPORT int32_t Log_Initialize(uint32_t locale) {
  return Log("initialize ", locale);
}
EXPORT void Log_Terminate() {
  Log("terminate");
}
EXPORT const char* Log_GetErrorA() {
  return "That is secret.";
}
EXPORT int32_t Log_OpenInfobaseA(const char* path, const tagTAVID*, void** handle) {
  *handle = reinterpret_cast<void*>(++opened);
  return Log("open ", path, " as ", opened);
}
EXPORT void Log_CloseInfobase(void* handle) {
  Log("close ", reinterpret_cast<intptr_t>(handle));
}
// The rejected query returns 9 and leaves no line in the log.
EXPORT int32_t Log_QueryA(void* handle, const char* query) {
  return std::strcmp(query, "secret") == 0 ? 9
                                           : Log("query ", reinterpret_cast<intptr_t>(handle), ' ', query);
}
EXPORT int32_t Log_RecordA(void* handle, uint32_t kind, const tagTAVID* record, const char* text) {
  return Log("record ", reinterpret_cast<intptr_t>(handle), ' ', kind, ' ', record->serial, ' ', text);
}
