// Entry points that create, open, save, check and close infobases.
#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/infobase_consistency_check.h"
#include "engine/model/infobase_opening_arguments.h"
#include "language/enu/strings.h"
#include "platform/file.h"
#include "platform/process_memory_limits.h"

using common::CException;
using engine::CInfobase;
using engine::kMaxRestarts;
using engine::RunForReading;
using engine::RunInSession;

namespace {

// Creates the object for a new or existing infobase. `prepare` creates or opens the file. If it succeeds, the
// infobase is added to the session.
template <class Prepare>
int32_t AddInfobase(tagSRVSESSION* session, void* client, const tagRMOPT* rightsOptions, uint32_t* rights,
                    tagSRVTAV** tav, uint32_t* version, char* error, Prepare&& prepare) {
  *tav = nullptr;
  // Each run of the lambda constructs a new `CInfobase`, so nothing is left over from a run that
  // failed. After a failure in `prepare`, the caller finds the null that was stored in `*tav`
  // above.
  return RunInSession(
      error,
      [&] {
        // This check is inside the lambda so that a null session is reported through
        // `RunInSession`, like the other errors.
        if (!session) CException::Throw(TAV_FAILED, msg::kInvalidData);
        // Until `Add` takes it over, the infobase belongs to this pointer, so an exception in
        // `prepare` destroys it and the session never holds a half-opened one.
        auto infobase = std::make_unique<CInfobase>(session->session, client, rightsOptions);
        try {
          prepare(*infobase);
        } catch (const common::DamagedBytes&) {
          // The exception doesn't contain the number of the damaged page, so the message contains 0.
          CException::Throw(TAV_FAILED, msg::kDamagedInfobase, {infobase->GetPath(), 0});
        }
        // Both outputs are optional. They are read after `prepare`, because opening is what fills
        // in the rights, and before the pointer is moved into the session.
        if (version) *version = infobase->GetVersion();
        if (rights) *rights = infobase->GetRights().privileges;
        *tav = session->session.Add(std::move(infobase));
      },
      kMaxRestarts);
}

engine::MaintenanceService& GetMaintenance() {
  // The maintenance service is optional. Without one, the caller gets TAV_NOT_POSSIBLE.
  if (!engine::GetServiceRegistry().maintenance) CException::Throw(TAV_NOT_POSSIBLE, msg::kNotImplemented);
  return *engine::GetServiceRegistry().maintenance;
}

}  // namespace

int32_t Srv_CreateInfobase(tagSRVSESSION* session, const char* locator, tagSRVTAV* master,
                           const tagTAVCREATEOPTIONSA* options, void* client, uint32_t* rights,
                           tagSRVTAV** infobaseHandle, uint32_t* changeVersion, char* error) {
  return AddInfobase(session, client, nullptr, rights, infobaseHandle, changeVersion, error,
                     [&](CInfobase& infobase) {
                       // `CopyOptions` turns null into a record of zeros, so the call of `Create`
                       // below tests the original pointer and passes on null if the client gave no
                       // options.
                       const tagTAVCREATEOPTIONSA copy = engine::CopyOptions(options);
                       CInfobase* given = master ? master->infobase.get() : nullptr;
                       // The scope is entered only if there is a master. It lasts until `Create`
                       // has returned or thrown.
                       std::optional<engine::InfobaseScope> scope;
                       if (given) scope.emplace(*given);
                       infobase.Create(engine::GetLocatorPath(locator), given, options ? &copy : nullptr);
                     });
}

// Null options are valid here: the copy then contains zeros, which `CInfobase::Open` takes as
// access for reading.
int32_t Srv_OpenInfobaseEx(tagSRVSESSION* session, const char* locator, const tagTAVOPENOPTIONSA* options,
                           void* client, SrvLocateProc locate, void* user, uint32_t* rights,
                           tagSRVTAV** infobaseHandle, const tagRMOPT* rightsOptions, uint32_t* changeVersion,
                           char* error) {
  return AddInfobase(
      session, client, rightsOptions, rights, infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
        // For the locator "<x>/home/a.tav", the path is "/home/a.tav". A null locator, or one with
        // "<" but no ">", results in an empty path.
        infobase.Open(engine::GetLocatorPath(locator), engine::CopyOptions(options), locate, user);
      });
}

int32_t Srv_OpenInfobase(tagSRVSESSION* session, const char* locator, const tagTAVOPENOPTIONSA* options,
                         void* client, SrvLocateProc locate, void* user, uint32_t* rights,
                         tagSRVTAV** infobaseHandle, uint32_t* changeVersion, char* error) {
  return Srv_OpenInfobaseEx(session, locator, options, client, locate, user, rights, infobaseHandle, nullptr,
                            changeVersion, error);
}

int32_t Srv_DestroyInfobase(tagSRVSESSION* session, const char* locator, char* error) {
  return RunInSession(error, [&] {
    if (!session) CException::Throw(TAV_FAILED, msg::kInvalidData);
    const std::string path = engine::GetLocatorPath(locator);
    // The system allows deleting a file that is still open. The infobase would then lose its file,
    // and `CheckFileExists` would make its next save fail.
    if (session->session.InfobaseIsOpen(path))
      CException::Throw(TAV_FAILED, msg::kCannotDestroyOpenInfobase, {path});
    // `DeleteFile` returns zero on success. Any other value is the system's error number, which
    // becomes part of the exception.
    if (const int problem = platform::DeleteFile(path))
      CException::ThrowSystem(TAV_FAILED, problem, msg::kCannotDelete, {path});
  });
}

void Srv_CloseInfobase(tagSRVTAV* infobaseHandle) {
  if (!infobaseHandle) return;
  // There is no error buffer and the result is dropped, so the caller doesn't learn whether
  // closing failed.
  RunInSession(nullptr, [&] { infobaseHandle->session->Close(infobaseHandle); });
  // This comes last, because the memory of the infobase can be given back only after it has been
  // closed.
  platform::ReleaseFreeMemory();
}

int32_t Srv_RefreshInfobase(tagSRVTAV* infobaseHandle, uint32_t* changeVersion, char* error) {
  return Srv_RefreshInfobaseEx(infobaseHandle, nullptr, nullptr, changeVersion, error);
}

int32_t Srv_RefreshInfobaseEx(tagSRVTAV* infobaseHandle, TavQueryProc proc, void* user,
                              uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [=](CInfobase& infobase) {
    // Refresh first, even if the infobase's file has been replaced by a different one with the same name. The
    // old file can still be read, and may contain new changes: the client may have been waiting until another
    // computer had finished saving it.
    try {
      // `proc` is null if the call came through `Srv_RefreshInfobase`.
      infobase.Refresh(proc, user);
    } catch (const CException&) {
      // If the file was replaced, report this instead. Some file servers don't allow reading the old file any
      // more.
      infobase.CheckFilesNotReplaced();
      // Reached only if the files were not replaced. The client then gets the original error of
      // the refresh.
      throw;
    }
    infobase.CheckFilesNotReplaced();
  });
}

// The unnamed number is ignored. `Srv_Commit` passes 0 for it.
int32_t Srv_CommitEx(tagSRVTAV* infobaseHandle, TavProgressProc progress, void* user, uint32_t,
                     uint32_t* changeVersion, char* error) {
  // The counter is outside the lambda and captured by reference, so it keeps its value if the
  // lambda runs again: `Save` gets 1 in the first run and 2 in the second.
  int attempt = 0;
  // Saving, rolling back and updating the index use this wrapper too, so its name doesn't mean
  // that the lambda leaves the infobase unchanged.
  const int32_t result = RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    infobase.Save(progress, user, ++attempt);
  });
  // The result is kept in a variable so that memory is also released after a commit that returned
  // an error.
  platform::ReleaseFreeMemory();
  return result;
}

int32_t Srv_Commit(tagSRVTAV* infobaseHandle, TavProgressProc progress, void* user, uint32_t* changeVersion,
                   char* error) {
  return Srv_CommitEx(infobaseHandle, progress, user, 0, changeVersion, error);
}

// `CInfobase::Rollback` does nothing if the file is open only for reading. A new infobase that was
// never saved has no earlier state to return to, so it causes an error.
int32_t Srv_Rollback(tagSRVTAV* infobaseHandle, uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error,
                       [](CInfobase& infobase) { infobase.Rollback(); });
}

// Succeeds without doing anything if there is no index service or no record is waiting to be
// indexed or unindexed. `CInfobase::Save` does the same work before it commits, so clients needn't
// call this before a save. Open records or objects cause an error if there is work to do.
int32_t Srv_UpdateIndex(tagSRVTAV* infobaseHandle, TavProgressProc progress, void* user,
                        uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error,
                       [&](CInfobase& infobase) { infobase.UpdateIndex(progress, user); });
}

int32_t Srv_Validate(tagSRVTAV*) {
  return 1;
}

void Srv_Dump(tagSRVTAV*) {}

void Srv_DumpTav() {}

int32_t Srv_Confirm(tagSRVTAV* infobaseHandle, int32_t fast, TavProgressProc progress, void* user,
                    uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    // Any nonzero `fast` limits the check to the pages.
    engine::Confirm(infobase, fast ? engine::Check::kPages : engine::Check::kEverything, progress, user);
  });
}

int32_t Srv_Optimize(tagSRVTAV* infobaseHandle, const char* path, const tagTAVOPTIMIZEOPTIONSA* options,
                     TavProgressProc progress, void* user, uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    // The rights are checked before the arguments and before the service is looked up.
    infobase.CheckRights();
    if (!path) CException::Throw(TAV_FAILED, msg::kInvalidData);
    // `path` is passed on as it is, without `GetLocatorPath`, so a prefix in angle brackets isn't
    // removed. `options` is the client's own pointer, not a copy as in creating and opening, so
    // the service receives null if the client passed null.
    GetMaintenance().Optimize(infobase, path, options, progress, user);
  });
}
