// A rights server for tests, which grants only requests of kind 3. It writes a log to "rights.log".
#include <cstring>
#include <fstream>
#include <string>

#include "engine/maintenance/access_rights_plugin_interface.h"

namespace {

template <class... Parts>
int32_t Log(Parts... parts) {
  std::ofstream file("rights.log", std::ios::app);
  (file << ... << parts) << '\n';
  return 0;
}

int32_t Initialize(uint32_t locale) {
  return std::ifstream("rights.broken") ? 1 : Log("initialize ", locale);
}
void Terminate() {
  Log("terminate");
}
const char* GetError() {
  return "Only the judge may read this.";
}

int32_t RequestOpen(const tagTAVID*, const void*, const char* path, tagRMOPENINFOA* rights, void** handle) {
  const std::string file = std::string(path).substr(std::string(path).rfind('/') + 1);
  Log("open ", file, " for ", rights->options.kind);
  if (rights->size != sizeof *rights || rights->options.kind != 3) return 3;
  rights->privileges = 5;
  std::strcpy(rights->userName, "[not:secret]");
  const uint16_t plain = 528;
  std::memcpy(rights->passPhrase.bytes, &plain, sizeof plain);
  std::strcpy(reinterpret_cast<char*>(rights->passPhrase.bytes + 2), "Sesame");
  *handle = rights;
  return 0;
}
int32_t RequestClose(void*) {
  return Log("close");
}

}  // namespace

// Older rights servers have a smaller function table. If the file "rights.small" exists, this server
// simulates an older one.
extern "C" __attribute__((visibility("default"))) const tagRMPERMISSION RM_Permission = {
    std::ifstream("rights.small") ? 24u : static_cast<uint32_t>(sizeof(tagRMPERMISSION)),
    Initialize,
    Terminate,
    GetError,
    RequestOpen,
    RequestClose};
