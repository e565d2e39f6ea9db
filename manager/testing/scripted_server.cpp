// The part of the scripted server, an in-memory engine for tests, that manages sessions and infobases.
#include "scripted_model.h"

// Never destroyed, because the manager still calls the server while the process exits.
Script& script = *new Script;

// The signature matches `GetScriptProc`, and `extern "C"` keeps the name unmangled, so a test that
// loads this library can find the function by name and share the one `Script` object.
extern "C" SRV_EXPORT Script* Scripted_GetScript() {
  return &script;
}

namespace {

// The committed contents by path, without the server part. Opening an infobase copies an entry and
// Srv_Commit writes it back. The map belongs to no session, so its contents outlive
// Srv_DestroySession.
std::map<std::string, Content>& Saved() {
  static auto* saved = new std::map<std::string, Content>;
  return *saved;
}

// Cuts off the server part: "<./a/>dir/x" becomes "dir/x", and a locator without ">" is returned
// whole. The result is the key for `Saved`, so locators that differ only in the server part mean
// the same infobase.
std::string GetPath(const char* locator) {
  const char* end = strchr(locator, '>');
  return end ? end + 1 : locator;
}

}  // namespace

// ---- The library and sessions ----

uint32_t Srv_GetServerVersion(void) {
  return 1024;
}
int32_t Srv_Initialize(uint32_t, char* error) {
  return Run("Srv_Initialize", error, [] {});
}
void Srv_Terminate(void) {
  ++script.calls["Srv_Terminate"];
}
int32_t Srv_GetFullServerName(const char* locator, char* name, char*) {
  ++script.calls["Srv_GetFullServerName"];
  // Adding 1 keeps the ">" in the name, so "<./A/>dir/x" becomes "<./a/>".
  const std::string server = ToLower(std::string(locator, strchr(locator, '>') - locator + 1));
  if (server != "<.//>" && server != "<.>" && server != "<./a/>") return TAV_NOT_FOUND;
  // The accepted spellings all yield this one name. For any other server, `name` stays untouched.
  strcpy(name, "<.//>");
  return TAV_OK;
}
int32_t Srv_CreateSession(const char*, SrvSessionProc, void*, tagSRVSESSION** session, char* error) {
  return Run("Srv_CreateSession", error, [&] { *session = new tagSRVSESSION; });
}
void Srv_DestroySession(tagSRVSESSION* session) {
  ++script.calls["Srv_DestroySession"];
  // Deletes the infobases directly, because Srv_CloseInfobase would erase entries from the set
  // that this loop walks, and would count calls that the manager never made. Uncommitted changes
  // are lost.
  for (auto* tav : session->infobases) delete tav;
  delete session;
}
int32_t Srv_ValidateSession(tagSRVSESSION*) {
  return 1;
}
void Srv_DumpSession(tagSRVSESSION*) {}
void Srv_SetContentSession(tagSRVSESSION*) {
  ++script.calls["Srv_SetContentSession"];
}
int32_t Srv_EnumInfobasesOnVolume(tagSRVSESSION* session, const char*, SrvInfobaseProc proc, void* user,
                                  char* error) {
  return Run("Srv_EnumInfobasesOnVolume", error, [&] {
    // Walks through a copy of the set, because `proc` may close the infobase it gets, and
    // Srv_CloseInfobase then erases it from the original. The volume is ignored: the loop reports
    // what this session has open, not what is saved.
    for (auto* tav : std::set(session->infobases)) proc(user, tav);
  });
}
int32_t Srv_EnumLanguageModules(tagSRVSESSION*, SrvModuleProc proc, void* user, char* error) {
  return Run("Srv_EnumLanguageModules", error, [&] { proc(user, "English"); });
}
int32_t Srv_GetLanguageModuleInfo(tagSRVSESSION*, const char*, char* file, uint32_t* locale,
                                  uint32_t* codePage, char* error) {
  return Run("Srv_GetLanguageModuleInfo", error, [&] {
    strcpy(file, "tavenu4.dll");
    *locale = 1;
    *codePage = 2;
  });
}
uint32_t Srv_GetFileVersion(tagSRVSESSION*, const char* locator, char* error) {
  // Knows committed infobases only. One that was just created is reported as missing until its
  // first Srv_Commit.
  if (Saved().count(GetPath(locator))) return 1024;
  strcpy(error, "This is no infobase.");
  return 0;
}

// ---- Infobases ----

static tagSRVTAV* OpenContent(tagSRVSESSION* session, const char* locator, Content content,
                              uint32_t* rights) {
  // The new object holds its own copy of the content, so changes stay invisible to other handles
  // until Srv_Commit. It also joins the session's set, where Srv_DestroySession finds it if nobody
  // closes it first.
  auto* tav = new tagSRVTAV;
  tav->session = session;
  tav->path = GetPath(locator);
  tav->current = std::move(content);
  session->infobases.insert(tav);
  *rights = script.rights;
  return tav;
}
int32_t Srv_CreateInfobase(tagSRVSESSION* session, const char* locator, tagSRVTAV*,
                           const tagTAVCREATEOPTIONSA*, void*, uint32_t* rights, tagSRVTAV** infobaseHandle,
                           uint32_t* changeVersion, char* error) {
  // Starts with an empty content and doesn't look at `Saved`. If the path already has a committed
  // content, that one stays in place until the new infobase is committed.
  return Run("Srv_CreateInfobase", error, [&] {
    *infobaseHandle = OpenContent(session, locator, Content(), rights);
    *changeVersion = (*infobaseHandle)->current.version;
  });
}
int32_t Srv_DestroyInfobase(tagSRVSESSION*, const char* locator, char* error) {
  // Removes the committed content only. Handles that are still open keep their copies, and a
  // commit through one of them saves the path again. A path that isn't saved is no error.
  return Run("Srv_DestroyInfobase", error, [&] { Saved().erase(GetPath(locator)); });
}
int32_t Srv_OpenInfobase(tagSRVSESSION* session, const char* locator, const tagTAVOPENOPTIONSA* options,
                         void*, SrvLocateProc, void*, uint32_t* rights, tagSRVTAV** infobaseHandle,
                         uint32_t* changeVersion, char* error) {
  return Run("Srv_OpenInfobase", error, [&] {
    // Recorded before the lookup, so that tests can check the options and the locator even if the
    // infobase isn't found.
    script.openOptions = *options;
    script.locator = locator;
    const auto saved = Saved().find(GetPath(locator));
    // Has to leave the lambda here, because `saved` points to no entry and is dereferenced below.
    if (saved == Saved().end()) ThrowNotFound();
    *infobaseHandle = OpenContent(session, locator, saved->second, rights);
    *changeVersion = (*infobaseHandle)->current.version;
  });
}
void Srv_CloseInfobase(tagSRVTAV* infobaseHandle) {
  ++script.calls["Srv_CloseInfobase"];
  // The session must forget the handle before it is deleted, or Srv_DestroySession would delete it
  // a second time. Changes since the last commit are dropped.
  infobaseHandle->session->infobases.erase(infobaseHandle);
  delete infobaseHandle;
}
int32_t Srv_RefreshInfobase(tagSRVTAV* infobaseHandle, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_RefreshInfobase", infobaseHandle, changeVersion, error, [] {});
}
int32_t Srv_Commit(tagSRVTAV* infobaseHandle, TavProgressProc progress, void* user, uint32_t* changeVersion,
                   char* error) {
  return RunOnInfobase("Srv_Commit", infobaseHandle, changeVersion, error, [&] {
    // Asks before anything changes. If `progress` returns 0 at version 5, the version stays 5 and
    // the saved content remains as it was. Without a callback, the commit can't be canceled.
    if (progress && !progress(user, 50, "")) throw Failure{TAV_FAILED, "Canceled."};
    ++infobaseHandle->current.version;
    // Saves after the increment, so the stored copy carries the new version: a commit at version 5
    // stores 6, and the next Srv_OpenInfobase reports 6. The whole content is replaced, so of two
    // handles for the same path, the last to commit wins.
    Saved()[infobaseHandle->path] = infobaseHandle->current;
  });
}
int32_t Srv_Rollback(tagSRVTAV* infobaseHandle, uint32_t* changeVersion, char* error) {
  // Goes back to the last commit, including version and partition. If the path was never
  // committed, `operator[]` supplies an empty content, the same state that Srv_CreateInfobase
  // starts with.
  return RunOnInfobase("Srv_Rollback", infobaseHandle, changeVersion, error,
                       [&] { infobaseHandle->current = Saved()[infobaseHandle->path]; });
}
int32_t Srv_UpdateIndex(tagSRVTAV* infobaseHandle, TavProgressProc, void*, uint32_t* changeVersion,
                        char* error) {
  return RunOnInfobase("Srv_UpdateIndex", infobaseHandle, changeVersion, error, [] {});
}
int32_t Srv_ChangePassPhrase(tagSRVTAV* infobaseHandle, const char*, const char*, uint32_t* changeVersion,
                             char* error) {
  return RunOnInfobase("Srv_ChangePassPhrase", infobaseHandle, changeVersion, error, [] {});
}
int32_t Srv_Confirm(tagSRVTAV* infobaseHandle, int32_t, TavProgressProc, void*, uint32_t* changeVersion,
                    char* error) {
  return RunOnInfobase("Srv_Confirm", infobaseHandle, changeVersion, error, [] {});
}
int32_t Srv_Optimize(tagSRVTAV* infobaseHandle, const char*, const tagTAVOPTIMIZEOPTIONSA*, TavProgressProc,
                     void*, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_Optimize", infobaseHandle, changeVersion, error, [] {});
}
int32_t Srv_GetOptions(tagSRVTAV* infobaseHandle, tagTAVCREATEOPTIONSA* create, tagTAVOPENOPTIONSA* open,
                       uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_GetOptions", infobaseHandle, changeVersion, error,
                       [&] { create->flags = open->access = 2; });
}
int32_t Srv_Validate(tagSRVTAV*) {
  return 1;
}
void Srv_Dump(tagSRVTAV*) {}
// This function and the next three return constants without touching `script`, so tests can
// neither count these calls nor make them fail.
int32_t Srv_ProcessInfobasePassPhrase(tagSRVTAV*, const char*, tagTAVSECURE_PASSBLK*, char*) {
  return 0;
}
int32_t Srv_ValidateInfobasePassPhrase(tagSRVTAV*, const char*, const tagTAVSECURE_PASSBLK*, char*) {
  return 1;
}
int32_t Srv_SetRightsManagerData(tagSRVTAV*, const char*, const void*, uint32_t*, char*) {
  return 0;
}
int32_t Srv_GetRightsManagerData(tagSRVTAV*, char*, void*, uint32_t*, char*) {
  return 0;
}
int32_t Srv_GetInfo(tagSRVTAV* infobaseHandle, tagBRIXASRVINFO* info, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_GetInfo", infobaseHandle, changeVersion, error, [&] {
    // The caller must set `size` beforehand. The check comes first, so a mismatch leaves the other
    // fields unwritten.
    if (info->size != sizeof *info) throw Failure{TAV_FAILED, "Wrong size."};
    info->infobaseVersion = 1024;
    info->id = {1, 2, 3, 4};
    // Read from the working copy, so a partition set by Srv_SetInfo shows up here even before a
    // commit.
    info->defaultPartition = infobaseHandle->current.partition;
    strcpy(info->locator, infobaseHandle->path.c_str());
    info->isWriteable = 1;
    info->codePage = 77;
  });
}
int32_t Srv_SetInfo(tagSRVTAV* infobaseHandle, const tagTAVID* partition, uint32_t* changeVersion,
                    char* error) {
  // Changes the working copy only: the partition is lost on closing or Srv_Rollback unless
  // Srv_Commit comes first.
  return RunOnInfobase("Srv_SetInfo", infobaseHandle, changeVersion, error,
                       [&] { infobaseHandle->current.partition = *partition; });
}
int32_t Srv_GetControlFilePaths(tagSRVTAV* infobaseHandle, char* log, char* lock, uint32_t* changeVersion,
                                char* error) {
  // Makes both paths empty strings by writing just their terminators.
  return RunOnInfobase("Srv_GetControlFilePaths", infobaseHandle, changeVersion, error,
                       [&] { *log = *lock = 0; });
}
int32_t Srv_SetControlFilePaths(tagSRVTAV* infobaseHandle, const char*, const char*, uint32_t* changeVersion,
                                char* error) {
  return RunOnInfobase("Srv_SetControlFilePaths", infobaseHandle, changeVersion, error, [] {});
}
int32_t Srv_ReconcileShadow(tagSRVTAV* infobaseHandle, uint32_t, uint32_t, TavProgressProc, void*,
                            uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_ReconcileShadow", infobaseHandle, changeVersion, error, [] {});
}
int32_t Srv_ReconcileRecord(tagSRVPAGE* page, uint32_t, uint32_t, uint32_t, uintptr_t, uintptr_t, uintptr_t,
                            uint32_t* changeVersion, char* error) {
  // The caller passes a page instead of an infobase handle, so the infobase has to be looked up
  // from it.
  return RunOnInfobase("Srv_ReconcileRecord", GetInfobase(page), changeVersion, error, [] {});
}
