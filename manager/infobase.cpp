/*
 * Carries out the operations on a whole infobase: creating, opening, closing, saving, refreshing,
 * rolling back, reconciling and querying its properties. The exported functions at the end convert
 * the client's handle and either pass the call straight to the server or run one of the helpers
 * above them. Successful server calls update the change version, which decides whether cached
 * information, names and properties are still valid. Helpers that change or reload content keep to
 * an order: first the server call, then the flags and caches, and finally the notification, so
 * that handlers see the new state.
 */
#include "manager/infobase.h"

#include "language/enu/strings.h"
#include "manager/binder.h"
#include "manager/infobase_record_writer.h"
#include "manager/infobase_rollback_api.h"
#include "manager/name_copying_to_client_buffer.h"
#include "manager/named_item_reading_and_writing.h"
#include "manager/object.h"

namespace manager {

CInfobase::CInfobase(CServer& server) : server(server), srv(server.srv) {}

// Defined here and not in the header, because the header only declares the classes of the writers,
// objects and binders. Destroying the lists of unique pointers needs their full definitions.
CInfobase::~CInfobase() = default;

// Works in two steps. The infobase is marked and taken from the server's list at once, so the
// client can't use it anymore. The work on the server is left to RunLater, because functions
// further up the call stack may still be using the infobase, for example if an event handler
// closes it.
void CInfobase::Close(CInfobase& infobase) {
  // A second call does nothing. Without this check, the infobase would be taken from the list
  // twice and closed twice on the server.
  if (infobase.isClosed) return;
  CSystem& system = CSystem::Get();
  infobase.MarkClosed();
  // The pointer is shared because both the function below and DestroyLater need to keep the
  // infobase alive.
  std::shared_ptr<CInfobase> closed = TakeFromList(infobase.server.infobases, infobase);
  // The parts go first, because discarding writers and destroying binders still needs the infobase
  // to be open on the server.
  system.RunLater([closed] {
    closed->CloseParts();
    closed->srv.Srv_CloseInfobase(closed->handle);
  });
  system.DestroyLater(closed);
}

void CInfobase::MarkClosed() {
  // Set before the binders are marked, so that code that runs meanwhile already sees the infobase
  // as closed.
  isClosed = true;
  // The loop below uses a copy of the pointers, so that it stays valid even if marking a binder
  // changes the list. For the same reason, each binder's flag is checked only when its turn comes.
  std::vector<CBinder*> open;
  for (const auto& binder : binders) open.push_back(binder.get());
  for (CBinder* binder : open)
    if (!binder->isClosed) binder->MarkClosed();
}

void CInfobase::CloseParts() {
  // Cancel asynchronous queries first, because the server rejects some calls while they are running.
  for (const auto& binder : binders) binder->CancelAsyncQuery();
  // Writers and objects are discarded, not flushed, so unfinished changes don't reach the
  // infobase.
  for (const auto& writer : writers) writer->Discard();
  for (const auto& object : objects) object->Discard();
  for (const auto& binder : binders) binder->DestroyOnServer();
}

// One matching right is enough. For example, a user who has only TAV_RIGHT_BOOKMARKS passes a
// check for kEditRights.
void CInfobase::RequireRight(uint32_t anyOf) const {
  if (!(rights & anyOf)) common::CException::Throw(TAV_REFUSED, msg::kMissingRights);
}

const tagBRIXASRVINFO& CInfobase::GetInfo() {
  if (!isInfoKnown_ || infoVersion_ != version_) {
    // The server fills a local structure, so a failed call leaves the previous information
    // untouched.
    tagBRIXASRVINFO info;
    TAV_INIT(info);
    CallServerMarkingErrors(&SrvTable::Srv_GetInfo, &info);
    info_ = info;
    // Must come after the call, which may itself advance the version. If the call moves it from 8
    // to 9, the information belongs to 9. Storing 8 would cause another request next time.
    infoVersion_ = version_;
    isInfoKnown_ = true;
  }
  return info_;
}

uint32_t CInfobase::GetInfobaseVersion() {
  // Unlike GetInfo, this accepts information from an older change version. It asks the server only
  // if nothing is known, such as before the first request or after InvalidateInfo.
  return isInfoKnown_ ? info_.infobaseVersion : GetInfo().infobaseVersion;
}

void CInfobase::SetDefPartition(const tagTAVID* level) {
  CallServerMarkingErrors(&SrvTable::Srv_SetInfo, level);
  // Updates the cached copy, so that Tav_GetDefPartitionID returns the new level even if the
  // server call didn't change the version.
  info_.defaultPartition = IdOrNone(level);
  // The setting counts as a change that needs saving only from infobase version 1024 on. With
  // version 1023, isModified keeps its value.
  if (GetInfobaseVersion() >= 1024) isModified = true;
}

// Page caches and term lists are dropped completely, because one changed record can affect the
// headings and hits of others.
void CInfobase::OnRecordsChanged() {
  for (const auto& binder : binders) binder->ClearPageCaches();
  iterators.ReloadTerms();
}

namespace {

// Adds the local server to a locator that contains no server. Throws an exception if the result doesn't fit
// into the buffers for locators, which all have 512 bytes.
std::string InfobaseLocator(const char* locator) {
  std::string full = AddServerToLocator(locator);
  // The comparison includes equality because the terminating zero needs a byte, too: 511
  // characters fit into 512 bytes, but 512 don't.
  if (full.size() >= TAV_PATH_SIZE) {
    throw common::CException(TAV_FAILED, "The name of the infobase is too long.");
  }
  return full;
}

// Hands the infobase over to its server's list, which owns it from then on. The client's handle is
// a plain pointer to the same object. It has to be read before the move, which empties the unique
// pointer.
void Adopt(std::unique_ptr<CInfobase> infobase, tagTAV** handle) {
  *handle = infobase.get();
  infobase->server.infobases.push_back(std::move(infobase));
}

void Create(CSession& session, const char* name, const tagTAVCREATEOPTIONSA* given, tagTAV** handle) {
  tagTAVCREATEOPTIONSA options;
  TAV_INIT(options);
  // This default applies only if the client passes no options. A given structure replaces all of
  // them, including the compression.
  options.compression = 1;
  if (given) {
    CheckArgument(given->size == sizeof options, 3);
    options = *given;
  }
  const std::string locator = InfobaseLocator(name);
  CServer& server = session.FindServer(locator);
  tagSRVTAV* master = nullptr;
  if (options.master) {
    CInfobase& open = Get(options.master);
    open.RequireRight(TAV_RIGHT_SHADOW);
    CheckArgument(&open.srv == &server.srv, 3);  // the master must be open in the same server plug-in,
                                                 // because plug-ins can't use each other's handles
    master = open.handle;
  }
  // The object must exist before the server call, because the server receives its address and
  // writes the rights and the handle directly into it. If the call fails, the object is destroyed
  // again, and the client's handle isn't set.
  auto infobase = std::make_unique<CInfobase>(server);
  // Uses the variant that doesn't add the infobase's handle, because there is none yet. The
  // server's handle is passed instead.
  infobase->CallServerMarkingErrors(server.srv.Srv_CreateInfobase, server.handle, locator.c_str(), master,
                                    const_cast<const tagTAVCREATEOPTIONSA*>(&options),
                                    static_cast<void*>(infobase.get()), &infobase->rights, &infobase->handle);
  // A new infobase counts as modified until it is first saved or rolled back.
  infobase->isModified = true;
  Adopt(std::move(infobase), handle);
}

void Open(CSession& session, const char* name, const tagTAVOPENOPTIONSA* given, tagTAV** handle) {
  constexpr uint32_t kOlderSize = 1040;  // size of this structure in an older version, which lacked the last
                                         // member
  tagTAVOPENOPTIONSA options;
  TAV_INIT(options);
  if (given) {
    // The size must be checked before the copy below, which trusts it as the number of bytes to
    // read and write.
    CheckArgument(given->size == sizeof options || given->size == kOlderSize, 3);
    // Copies only as many bytes as the client has. With the older size of 1040, the last member
    // keeps the value that TAV_INIT gave it.
    memcpy(&options, given, given->size);
    // The copy has overwritten the size with the client's. It is restored because the server gets
    // the complete structure, even if the client passed 1040 bytes.
    options.size = sizeof options;
  }
  const std::string locator = InfobaseLocator(name);
  CServer& server = session.FindServer(locator);
  auto infobase = std::make_unique<CInfobase>(server);
  infobase->CallServerMarkingErrors(server.srv.Srv_OpenInfobase, server.handle, locator.c_str(),
                                    const_cast<const tagTAVOPENOPTIONSA*>(&options),
                                    static_cast<void*>(infobase.get()), static_cast<SrvLocateProc>(nullptr),
                                    static_cast<void*>(nullptr), &infobase->rights, &infobase->handle);
  Adopt(std::move(infobase), handle);
}

// The lock flags must be cleared together with isModified, because Tav_IsModified reports an
// infobase as modified if either is set.
void MarkAsUnmodified(CInfobase& infobase) {
  infobase.isModified = false;
  for (const auto& binder : infobase.binders)
    for (const auto& page : binder->pages) page->hasLocks = false;
}

// Saves the infobase. If the client is changing a copy of an object, this copy is stored first. Saving fails
// if a record is open. It also fails if an object is open that the client accesses directly instead of
// through a copy.
void Commit(CInfobase& infobase, TavProgressProc progress, void* user) {
  const auto blocks = [](const auto& object) { return object->BlocksCommit(); };
  // Checked before any object is flushed, so a refused save has stored nothing.
  if (!infobase.writers.empty() || std::ranges::any_of(infobase.objects, blocks)) {
    common::CException::Throw(TAV_FAILED, msg::kRecordOrObjectIsOpen);
  }
  for (const auto& object : infobase.objects) object->Flush();
  infobase.CallServer(&SrvTable::Srv_Commit, progress, user);
  // Read after the server call, which can advance the version, and before handlers run, because
  // they may cause further changes. Tav_IsAsSaved compares against this number.
  infobase.savedVersion = infobase.GetVersion();
  MarkAsUnmodified(infobase);
  infobase.iterators.ReloadTerms();
  infobase.BroadcastEvent(TAV_EVENT_COMMITTED);
}

void Refresh(CInfobase& infobase, TavQueryProc progress, void* user) {
  // A server plug-in may lack the extended function, in which case its entry is null. The refresh
  // then runs without reporting progress, so the client can't cancel it that way.
  if (infobase.srv.Srv_RefreshInfobaseEx)
    infobase.CallServer(&SrvTable::Srv_RefreshInfobaseEx, progress, user);
  else
    infobase.CallServer(&SrvTable::Srv_RefreshInfobase);
  // Forces a new request even if the refresh has left the change version the same.
  infobase.InvalidateInfo();
  infobase.OnRecordsChanged();
  infobase.BroadcastEvent(TAV_EVENT_REFRESHED);
}

// Only open records prevent this. Open objects, which can make Commit fail, are not checked here.
// The term lists are reloaded because they depend on the index.
void UpdateIndex(CInfobase& infobase, TavProgressProc progress, void* user) {
  if (!infobase.writers.empty()) common::CException::Throw(TAV_FAILED, msg::kRecordOrObjectIsOpen);
  infobase.CallServer(&SrvTable::Srv_UpdateIndex, progress, user);
  infobase.iterators.ReloadTerms();
}

// Clears all cached names and settings. Usually, this happens automatically when the infobase gets a new
// change version. This function is for operations that may change items without changing the version.
void ForgetDefinitions(CInfobase& infobase) {
  infobase.InvalidateInfo();
  infobase.GetNameCache() = CNameIDCache();
  infobase.GetPropertyCache() = CPropertyCache();
  // Each call reloads the lists of one kind, so a kind that isn't named here keeps its lists.
  // Lists of terms are handled separately by OnRecordsChanged.
  for (const uint32_t kind :
       {SRV_HIGHLIGHTER, SRV_CHAR_STYLE, SRV_LINK_STYLE, SRV_PARA_STYLE, SRV_LEVEL, SRV_FIELD, SRV_GROUP,
        SRV_BOOKMARK, SRV_DESTINATION, SRV_OBJECTS, SRV_PROPERTIES})
    infobase.iterators.ReloadLists(kind);
}

// The names and settings are forgotten explicitly, because definitions may have gone back to an
// earlier state. Clients receive the same event as after a refresh.
void Rollback(CInfobase& infobase) {
  infobase.CallServer(&SrvTable::Srv_Rollback);
  MarkAsUnmodified(infobase);
  ForgetDefinitions(infobase);
  infobase.OnRecordsChanged();
  infobase.BroadcastEvent(TAV_EVENT_REFRESHED);
}

// When a shadow is reconciled, all queries are repeated at the end. This structure passes the progress
// function of `Tav_ReconcileShadowA` to these queries, so that the user can cancel them, too.
struct ForwardedProgress {
  TavProgressProc progress;
  void* user;

  // Translates between two conventions. The client's function returns nonzero to go on and 0 to
  // cancel, whereas the query function must return 0 to go on and -1 to cancel. Without a client
  // function, the queries always go on.
  static int32_t Report(void* context, uint32_t, uintptr_t) {
    constexpr int32_t kGoOn = 0, kCancel = -1;
    const auto& [progress, user] = *static_cast<const ForwardedProgress*>(context);
    return !progress || progress(user, 100, "Queries") ? kGoOn : kCancel;
  }
};

// Only repeats the queries. The caller must update the caches itself. The server receives the
// address of the parameter, which is valid only until this function returns.
void RefreshWithProgress(ForwardedProgress forwarded, CInfobase& infobase) {
  if (infobase.srv.Srv_RefreshInfobaseEx)
    infobase.CallServerMarkingErrors(&SrvTable::Srv_RefreshInfobaseEx,
                                     TavQueryProc{ForwardedProgress::Report}, static_cast<void*>(&forwarded));
  else
    infobase.CallServerMarkingErrors(&SrvTable::Srv_RefreshInfobase);
}

void ReconcileShadow(CInfobase& infobase, uint32_t kind, uint32_t options, TavProgressProc progress,
                     void* user) {
  infobase.CallServer(&SrvTable::Srv_ReconcileShadow, kind, options, progress, user);
  // Set immediately after the reconciliation, because the refresh below can fail or be cancelled.
  // The infobase has changed by then and must still count as modified.
  infobase.isModified = true;
  RefreshWithProgress({progress, user}, infobase);
  ForgetDefinitions(infobase);
  infobase.OnRecordsChanged();
  // The pages are collected before the first one is notified, because handlers may open or close
  // binders and pages, which would invalidate a loop over the lists.
  std::vector<CPage*> firstPages;
  for (const auto& binder : infobase.binders) {
    if (!binder->pages.empty()) firstPages.push_back(binder->pages.front().get());
  }
  for (CPage* page : firstPages) {
    // Checked just before each notification, because the handler of an earlier page may have
    // closed this one.
    if (!page->isClosed) page->NotifyHandlers(TAV_PAGE_CHANGED, 0, 0xFFFFFFFF);
  }
}

}  // namespace
}  // namespace manager

using namespace manager;

int32_t Tav_CreateInfobaseA(tagTAVSESSION* session, const char* locator, const tagTAVCREATEOPTIONSA* options,
                            tagTAV** infobase) {
  return RunApiCall([&] { Create(Get(session), locator, options, infobase); });
}

int32_t Tav_OpenInfobaseA(tagTAVSESSION* session, const char* locator, const tagTAVOPENOPTIONSA* options,
                          tagTAV** infobase) {
  return RunApiCall([&] { Open(Get(session), locator, options, infobase); });
}

void Tav_CloseInfobase(tagTAV* infobase) {
  RunApiCall([&] { CInfobase::Close(Get(infobase)); });
}

int32_t Tav_DestroyInfobaseA(tagTAVSESSION* session, const char* locator) {
  return RunApiCall([&] {
    const std::string full = AddServerToLocator(locator);
    CServer& server = Get(session).FindServer(full);
    server.CallServer(server.srv.Srv_DestroyInfobase, full.c_str());
  });
}

// Returns the version itself instead of a result code, so 0 stands for failure.
uint32_t Tav_GetFileVersionA(tagTAVSESSION* session, const char* locator) {
  return RunApiCallWithDefault(0u, [&] {
    const std::string full = AddServerToLocator(locator);
    CServer& server = Get(session).FindServer(full);
    char error[SRV_ERROR_SIZE] = "";
    const uint32_t version = server.srv.Srv_GetFileVersion(server.handle, full.c_str(), error);
    // The server reports a failure as version 0, with the message in the buffer. Throwing here
    // keeps that message and sends it down the same path as other errors.
    if (version == 0) ThrowServerError(TAV_FAILED, error);
    return version;
  });
}

int32_t Tav_RefreshInfobase(tagTAV* infobase) {
  return Tav_RefreshInfobaseEx(infobase, nullptr, nullptr);
}

int32_t Tav_RefreshInfobaseEx(tagTAV* infobase, TavQueryProc progress, void* user) {
  return RunApiCall([&] { Refresh(Get(infobase), progress, user); });
}

int32_t Tav_CommitA(tagTAV* infobase, TavProgressProc progress, void* user) {
  return RunApiCall([&] { Commit(Get(infobase), progress, user); });
}

// Compares change versions, whereas Tav_IsModified looks at flags. If the last save left version
// 12, the result is 1 while the version is still 12, and 0 once it is 13.
int32_t Tav_IsAsSaved(tagTAV* infobase) {
  return RunApiCallWithDefault(
      0, [&] { return int32_t{Get(infobase).GetVersion() == Get(infobase).savedVersion}; });
}

int32_t Tav_Rollback(tagTAV* infobase) {
  return RunApiCall([&] { Rollback(Get(infobase)); });
}

int32_t Tav_IsModified(tagTAV* infobase) {
  return RunApiCallWithDefault(0, [&] {
    // A null handle counts as unmodified and is not an error.
    if (!infobase) return 0;
    const CInfobase& open = Get(infobase);
    // If a page has locked records, the client has begun to change them. The infobase therefore counts as
    // modified.
    const auto hasLocks = [](const auto& binder) {
      return std::ranges::any_of(binder->pages, &CPage::hasLocks);
    };
    return static_cast<int32_t>(open.isModified || std::ranges::any_of(open.binders, hasLocks));
  });
}

int32_t Tav_UpdateIndexA(tagTAV* infobase, TavProgressProc progress, void* user) {
  return RunApiCall([&] { UpdateIndex(Get(infobase), progress, user); });
}

int32_t Tav_ChangePassPhraseA(tagTAV* infobase, const char* oldPhrase, const char* newPhrase) {
  return ForwardToServer(&SrvTable::Srv_ChangePassPhrase, infobase, oldPhrase, newPhrase);
}

int32_t Tav_Confirm(tagTAV* infobase, int32_t fast, TavProgressProc progress, void* user) {
  return ForwardToServer(&SrvTable::Srv_Confirm, infobase, fast, progress, user);
}

int32_t Tav_OptimizeA(tagTAV* infobase, const char* path, const tagTAVOPTIMIZEOPTIONSA* options,
                      TavProgressProc progress, void* user) {
  return ForwardToServer(&SrvTable::Srv_Optimize, infobase, path, options, progress, user);
}

int32_t Tav_ReconcileShadowA(tagTAV* infobase, uint32_t kind, uint32_t options, TavProgressProc progress,
                             void* user) {
  return RunApiCall([&] { ReconcileShadow(Get(infobase), kind, options, progress, user); });
}

// Addresses the record by its index in a page, so the call goes through the page. The infobase is
// then marked as modified, and its caches are cleared, because other pages may show the same
// record.
int32_t Tav_ReconcileRecordA(tagTAVPAGE* page, uint32_t kind, uint32_t options, uint32_t index,
                             uintptr_t unused1, uintptr_t unused2, uintptr_t unused3) {
  return RunApiCall([&] {
    Get(page).CallServer(&SrvTable::Srv_ReconcileRecord, kind, options, index, unused1, unused2, unused3);
    CInfobase& infobase = Get(page).infobase;
    infobase.isModified = true;
    infobase.OnRecordsChanged();
  });
}

// Reports only whether the manager has been started: 1 if so, otherwise 0. The handle plays no
// part in the answer.
int32_t Tav_Validate(tagTAV*) {
  const auto requireStart = [] {
    if (!CSystem::Get().IsStarted()) common::CException::Throw(TAV_FAILED, msg::kManagerNotStarted);
  };
  return RunApiCallAnytime(requireStart) == TAV_OK;
}

void Tav_Dump(tagTAV* infobase) {
  RunApiCall([&] { Get(infobase).srv.Srv_Dump(Get(infobase).handle); });
}

int32_t Tav_GetOptionsA(tagTAV* infobase, tagTAVCREATEOPTIONSA* createOptions,
                        tagTAVOPENOPTIONSA* openOptions) {
  return RunApiCall([&] {
    // The client may pass null for either structure. These substitutes then receive the data, so
    // the server gets a valid pointer for both. Only the substitutes are initialized here. The
    // client's structures are passed on as they are.
    tagTAVCREATEOPTIONSA unusedCreate;
    tagTAVOPENOPTIONSA unusedOpen;
    TAV_INIT(unusedCreate);
    TAV_INIT(unusedOpen);
    Get(infobase).CallServer(&SrvTable::Srv_GetOptions, createOptions ? createOptions : &unusedCreate,
                             openOptions ? openOptions : &unusedOpen);
  });
}

uint32_t Tav_GetInfobaseVersion(tagTAV* infobase) {
  return RunApiCallWithDefault(0u, [&] { return Get(infobase).GetInfobaseVersion(); });
}

int32_t Tav_GetID(tagTAV* infobase, tagTAVID* id) {
  return RunApiCall([&] { *id = Get(infobase).GetInfo().id; });
}

// The buffer must have room for TAV_PATH_SIZE bytes, because the function has no parameter for its
// size.
int32_t Tav_GetUILA(tagTAV* infobase, char* locator) {
  return RunApiCall([&] { common::CopyErrorText(Get(infobase).GetInfo().locator, locator, TAV_PATH_SIZE); });
}

int32_t Tav_GetMasterUILA(tagTAV* infobase, char* locator) {
  return RunApiCall(
      [&] { common::CopyErrorText(Get(infobase).GetInfo().masterLocator, locator, TAV_PATH_SIZE); });
}

// Each of the three results is optional. Null skips it.
int32_t Tav_GetLocaleA(tagTAV* infobase, char* name, uint32_t* locale, uint32_t* codePage) {
  return RunApiCall([&] {
    const tagBRIXASRVINFO& info = Get(infobase).GetInfo();
    if (name) CopyName(info.localeName, name);
    if (locale) *locale = info.locale;
    if (codePage) *codePage = info.codePage;
  });
}

// The client's buffer must have room for 128 bytes.
int32_t Tav_GetRevDateA(tagTAV* infobase, char* date) {
  return RunApiCall([&] { common::CopyErrorText(Get(infobase).GetInfo().revisionDate, date, 128); });
}

// Combines the server's answer with the client's own choice from Tav_SetReadOnly. A cached yes is
// used as it is. Only a no is requested again.
int32_t Tav_IsWriteable(tagTAV* infobase, uint32_t* canWrite) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    // The file is read-only while another user has exclusive access. Ask the server again, because that
    // access may have ended.
    if (!open.GetInfo().isWriteable) open.InvalidateInfo();
    *canWrite = open.GetInfo().isWriteable && !open.isReadOnly;
  });
}

// Sets a flag in the manager only, without a server call. Any nonzero value turns it on.
int32_t Tav_SetReadOnly(tagTAV* infobase, uint32_t readOnly) {
  return RunApiCall([&] { Get(infobase).isReadOnly = readOnly != 0; });
}

int32_t Tav_IsRightsManaged(tagTAV* infobase, uint32_t* hasRightsManagement) {
  return RunApiCall([&] { *hasRightsManagement = Get(infobase).GetInfo().isRightsManaged; });
}

int32_t Tav_IsOpenedAsOwner(tagTAV* infobase, uint32_t* isOwner) {
  return RunApiCall([&] { *isOwner = Get(infobase).GetInfo().isOpenedAsOwner; });
}

int32_t Tav_IsBound(tagTAV* infobase, uint32_t* boundFlag) {
  return RunApiCall([&] { *boundFlag = Get(infobase).GetInfo().isBound; });
}

// The return value is the answer, not a result code, so a failed request looks the same as 0.
int32_t Tav_IsReconcileNeeded(tagTAV* infobase) {
  return RunApiCallWithDefault(
      0, [&] { return static_cast<int32_t>(Get(infobase).GetInfo().isReconcileNeeded); });
}

int32_t Tav_GetDefPartitionID(tagTAV* infobase, tagTAVID* level) {
  return RunApiCall([&] { *level = Get(infobase).GetInfo().defaultPartition; });
}

int32_t Tav_SetDefPartitionID(tagTAV* infobase, const tagTAVID* level) {
  return RunApiCall([&] { Get(infobase).SetDefPartition(level); });
}

int32_t Tav_GetControlFilePathsA(tagTAV* infobase, char* logPath, char* lockPath) {
  return ForwardToServer(&SrvTable::Srv_GetControlFilePaths, infobase, logPath, lockPath);
}

int32_t Tav_SetControlFilePathsA(tagTAV* infobase, const char* logPath, const char* lockPath) {
  return ForwardToServer(&SrvTable::Srv_SetControlFilePaths, infobase, logPath, lockPath);
}

// A null infobase yields a null session and is not an error.
tagTAVSESSION* Tav_GetInfobaseSession(tagTAV* infobase) {
  return RunApiCallWithDefault<tagTAVSESSION*>(
      nullptr, [&] { return infobase ? &Get(infobase).server.session : nullptr; });
}

// Returns the rights that the server granted when the infobase was opened or created, without
// asking again. A null handle yields 0.
uint32_t Tav_GetSecurity(tagTAV* infobase) {
  return RunApiCallWithDefault(0u, [&] { return infobase ? Get(infobase).rights : 0; });
}

int32_t Tav_LogRecord(tagTAV* infobase, uint32_t kind, const tagTAVID* id) {
  return ForwardToServer(&SrvTable::Srv_LogRecord, infobase, kind, id);
}

// Called through the page, unlike Tav_LogRecord, because the records are given by their positions
// in it.
int32_t Tav_LogPageRecords(tagTAVPAGE* page, uint32_t kind, uint32_t first, uint32_t count) {
  return RunApiCall([&] { Get(page).CallServer(&SrvTable::Srv_LogPageRecords, kind, first, count); });
}
