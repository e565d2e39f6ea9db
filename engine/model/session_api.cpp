// Entry points for sessions, and those that return information without an open infobase.
#include <cstring>

#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/global_engine_state.h"
#include "engine/model/infobase_opening_arguments.h"
#include "engine/storage/infobase_file/page_file.h"
#include "language/enu/strings.h"
#include "platform/path.h"

using common::CException;
using engine::CInfobase;
using engine::RunInSession;

// `*session` is cleared first, so that it is null when the call fails. The unnamed arguments have
// no effect.
int32_t Srv_CreateSession(const char*, SrvSessionProc, void*, tagSRVSESSION** session, char* error) {
  *session = nullptr;
  return RunInSession(error, [&] { *session = new tagSRVSESSION; });
}

// Closes the infobases that are still open, without saving them. A null session is allowed.
void Srv_DestroySession(tagSRVSESSION* session) {
  RunInSession(nullptr, [&] { delete session; });
}

int32_t Srv_ValidateSession(tagSRVSESSION*) {
  return 1;
}

void Srv_DumpSession(tagSRVSESSION*) {}

void Srv_SetContentSession(tagSRVSESSION* session) {
  if (session) session->session.SetContentSession();
}

int32_t Srv_EnumInfobasesOnVolume(tagSRVSESSION* session, const char* path, SrvInfobaseProc proc, void* user,
                                  char* error) {
  return RunInSession(error, [&] {
    if (!session || !path) CException::Throw(TAV_FAILED, msg::kInvalidData);
    // The matches are collected before the first callback runs. A callback that closes the
    // infobase it is given erases it from the session's list, which would break a loop that is
    // still walking that list.
    std::vector<tagSRVTAV*> found;
    for (const auto& tav : session->session.GetInfobases()) {
      bool isThere = false;
      // One file on the volume is enough, and `|=` keeps an earlier match when later files are
      // elsewhere.
      tav->infobase->EnumFilesUsed(
          [&](const std::string& file) { isThere |= platform::IsOnSameVolume(file, path); });
      if (isThere) found.push_back(tav.get());
    }
    for (tagSRVTAV* tav : found)
      if (proc) proc(user, tav);
  });
}

int32_t Srv_EnumLanguageModules(tagSRVSESSION*, SrvModuleProc proc, void* user, char* error) {
  return RunInSession(error, [&] {
    for (const std::string& name : engine::LanguageInfo::EnumerateLanguageModules())
      if (proc) proc(user, name.c_str());
  });
}

// A null `module` is looked up as an empty name, and a name that isn't found gives TAV_FAILED.
// `file` needs room for TAV_PATH_SIZE characters, while `locale` and `codePage` may be null.
int32_t Srv_GetLanguageModuleInfo(tagSRVSESSION*, const char* module, char* file, uint32_t* locale,
                                  uint32_t* codePage, char* error) {
  return RunInSession(error, [&] {
    const std::string name = module ? module : "";
    const auto info = engine::LanguageInfo::GetModuleInfoByID(name);
    if (!info) CException::Throw(TAV_FAILED, msg::kMissingLanguageModule, {name});
    common::CopyErrorText(info->file, file, TAV_PATH_SIZE);
    if (locale) *locale = info->locale;
    if (codePage) *codePage = info->codePage;
  });
}

// The result doesn't depend on the file's contents beyond the check: whatever passes as an
// infobase gives kServerVersion, and 0 means that the check failed.
uint32_t Srv_GetFileVersion(tagSRVSESSION*, const char* locator, char* error) {
  const int32_t result =
      RunInSession(error, [&] { storage::PageFile::VerifyIsInfobase(engine::GetLocatorPath(locator)); });
  return result == TAV_OK ? engine::kServerVersion : 0;
}
