#include "engine/storage/infobase_file/page_file_view.h"

#include <algorithm>
#include <utility>

#include "common/exception.h"
#include "engine/storage/infobase_file/active_user_table_lock.h"
#include "engine/storage/infobase_file/language_module_loader_callback.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
#include "language/enu/strings.h"
#include "platform/path.h"

namespace storage {

using common::CException;

namespace {

constexpr char kOwnUser[] = "Owner";
constexpr char kLanguageValue[] = "plid";
constexpr char kLanguageModuleValue[] = "plf";
constexpr size_t kMaxLanguage = 127;
constexpr size_t kMaxLanguageModule = 259;

ItemLocksFactory makeItemLocks = nullptr;
LanguageBinder bindLanguage = nullptr;

WaitCallback& GetWaitCallback() {
  static auto* const callback = new WaitCallback;
  return *callback;
}

std::vector<CPageFileView*>& Views() {
  static auto* views = new std::vector<CPageFileView*>;
  return *views;
}

std::string ReadText(CTransaction& transaction, std::string_view name, size_t maximum,
                     bool* found = nullptr) {
  const auto value = transaction.GetCallbacks()->ReadValue(name);
  if (found) *found = value.has_value();
  if (!value) return {};
  const std::string text(value->begin(), value->end());
  return text.substr(0, std::min(maximum, text.find('\0')));
}

// Reads the identifier of the file's language and the name of the language module. Starts again if another
// program saves in the meantime.
std::pair<std::string, std::string> ReadLanguage(CTransaction& transaction) {
  for (RetryTimer timer;; transaction.FlushCache()) {
    try {
      bool found;
      std::string language = ReadText(transaction, kLanguageValue, kMaxLanguage, &found);
      if (!found) CException::Throw(TAV_FAILED, msg::kMissingLanguageModule, {""});
      return {std::move(language), ReadText(transaction, kLanguageModuleValue, kMaxLanguageModule)};
    } catch (const CException& failure) {
      if (failure.GetCode() != TAV_CHANGED || !timer.WaitForRetry()) throw;
    }
  }
}

// Loads what other programs have saved, because somebody is opening the file. Transactions in this process
// that already use the file are only notified. They load the changes after their current operation.
void LoadSavesOfOthers(CPageFileView& view) {
  const uint32_t before = view.GetVersion();
  view.DropStaleCachedContent();
  view.FlushCache(false);
  if (view.GetVersion() != before) view.NotifyStampDate();
}

void SaveText(CTransaction& transaction, std::string_view name, const std::string& text) {
  const auto* bytes = reinterpret_cast<const uint8_t*>(text.c_str());
  transaction.GetCallbacks()->SaveValue(name, {bytes, text.size() + 1});
}

}  // namespace

void SetItemLocksFactory(ItemLocksFactory factory) {
  makeItemLocks = factory;
}

void SetLanguageBinder(LanguageBinder binder) {
  bindLanguage = binder;
}

void SetWaitCallback(WaitCallback callback) {
  GetWaitCallback() = std::move(callback);
}

// ---- Connections.

CPageFileView* CPageFileView::Find(const std::string& path) {
  auto found = std::find_if(Views().begin(), Views().end(), [&path](CPageFileView* view) {
    return !view->IsInheritedFromParentProcess() && view->GetFile().IsSameFile(path) &&
           !view->HasContentBeenReplaced();
  });
  return found == Views().end() ? nullptr : *found;
}

CPageFileView& CPageFileView::Create(const std::string& path, PAGEFILE_TYPE type, const std::string& title,
                                     const std::string& language, CPageFileView* master,
                                     const ViewOptions& options) {
  if (CPageFileView* open = Find(path))
    CException::ThrowSystem(TAV_FAILED, platform::kSharingViolation, msg::kAlreadyOpen, {open->GetPath()});
  std::unique_ptr<CPageFileView> view(new CPageFileView);
  view->OpenNew(path, type, title, language, master, options);
  view->connections_[kOpenForCreating] = 1;
  Views().push_back(view.get());
  return *view.release();
}

CPageFileView& CPageFileView::Connect(const std::string& path, PAGEFILE_TYPE type, TAV_OPENTYPE openType,
                                      const ViewOptions& options) {
  if (CPageFileView* open = Find(path)) {
    open->Connect(open->CanUseControlFiles() ? openType : kOpenForReading);
    if (options.rights) *options.rights = open->rights_;
    if (options.locale) *options.locale = open->locale_;
    return *open;
  }
  std::unique_ptr<CPageFileView> view(new CPageFileView);
  view->Open(path, type, openType, options);
  view->connections_[view->access_] = 1;
  Views().push_back(view.get());
  return *view.release();
}

void CPageFileView::Connect(TAV_OPENTYPE openType) {
  if ((access_ >= kOpenWithoutItemLocks && openType != kOpenForReading) || access_ == kOpenForCreating)
    CException::ThrowSystem(TAV_FAILED, platform::kSharingViolation, msg::kOpenedExclusively, {GetPath()});
  LoadSavesOfOthers(*this);
  // If a USB drive was removed and plugged in again, `Reconnect` opened the file for reading only, even if
  // somebody was editing it.
  if (std::min(openType, access_) != kOpenForReading && !CanWrite()) TryReopenForWriting();
  if (openType > access_ && !SetAccess(openType, 0))
    CException::ThrowSystem(TAV_FAILED, platform::kSharingViolation, msg::kCannotUpgradeAccess, {GetPath()});
  ++connections_[openType];
}

bool CPageFileView::Disconnect(TAV_OPENTYPE openType) {
  if (connections_[openType] != 0) --connections_[openType];
  int highest = kOpenForCreating;
  while (highest >= 0 && connections_[highest] == 0) --highest;
  if (highest < 0) {
    delete this;
    return true;
  }
  if (IsInheritedFromParentProcess())
    return false;  // changing the access would also change it for the other process
  try {
    if (highest < openType) SetAccess(static_cast<TAV_OPENTYPE>(highest), 0);
    ReopenForUpload();
  } catch (const CException&) {  // the file stays open with more access than necessary
  }
  return false;
}

CPageFileView::~CPageFileView() {
  std::erase(Views(), this);
  own_.reset();
  itemLocks_.reset();
  if (new_ && !IsInheritedFromParentProcess()) DeleteOnClose();
}

// ---- Opening.

void CPageFileView::Open(const std::string& path, PAGEFILE_TYPE type, TAV_OPENTYPE openType,
                         const ViewOptions& options) {
  PageFileOptions file;
  file.openType = openType;
  file.fileType = type;
  file.security = options.security;
  file.passPhrase = options.passPhrase;
  file.rights = &rights_;
  Construct(path, file);
  if (makeItemLocks && IsInfobase(GetType())) itemLocks_ = makeItemLocks(*this);
  const bool isEmpty = IsInfobase(GetType()) && !GetSavedRoots().streams.contains(kUniverseStream);
  if (isEmpty || (openType != kOpenForReading && IsEditedElsewhere())) ChangeOpenType(kOpenForReading);
  if (openType != kOpenForReading && !CanUseControlFiles()) ChangeOpenType(kOpenForReading);
  access_ = GetOpenType();
  WaitForRecoveries();
  if (access_ != kOpenForReading) DeleteOrphanedBackups();

  own_ = std::make_unique<CPageFileTransaction>(
      *this, nullptr, CPageFileTransaction::Options{kOwnUser, kOpenForCreating, true, false});
  own_->StartSubtransaction();
  if (IsInfobase(GetType()) && own_->GetCallbacks()) {
    auto [language, module] = ReadLanguage(*own_);
    if (bindLanguage) language_ = bindLanguage(language, module, locale_);
  }
  if (options.rights) *options.rights = rights_;
  if (options.locale) *options.locale = locale_;
}

void CPageFileView::OpenNew(const std::string& path, PAGEFILE_TYPE type, const std::string& title,
                            const std::string& language, CPageFileView* master, const ViewOptions& options) {
  PageFileOptions file;
  file.openType = kOpenForCreating;
  file.fileType = type;
  file.title = title;
  if (master) file.fileId = master->GetIdentity().file;
  file.security = options.security;
  file.passPhrase = options.passPhrase;
  file.rights = &rights_;
  file.canOverwrite = options.canOverwrite;
  Construct(path, file);
  // Set this only after `Construct` has succeeded. When a view of a new file is destroyed, it deletes the
  // file. This must not happen to an existing file with the same name.
  new_ = true;
  access_ = GetOpenType();
  {
    CPageFileTransaction first(*this, nullptr, {kOwnUser, kOpenForCreating, false, false});
    first.StartSubtransaction();
    if (type == kShadowFile && master) {
      LoadSavesOfOthers(*master);
      CopyShadowInfo(first, *master);
    }
    if (IsInfobase(type) && first.GetCallbacks()) {
      std::string identifier = language.substr(0, kMaxLanguage), module;
      if (type == kShadowFile && master) {
        bool hasIdentifier, hasModule;
        identifier = ReadText(*master->own_, kLanguageValue, kMaxLanguage, &hasIdentifier);
        module = ReadText(*master->own_, kLanguageModuleValue, kMaxLanguageModule, &hasModule);
        if (!hasIdentifier || !hasModule) CException::Throw(TAV_FAILED, msg::kUnknownMasterModule);
      }
      if (bindLanguage) language_ = bindLanguage(identifier, module, locale_);
      SaveText(first, kLanguageValue, identifier);
      SaveText(first, kLanguageModuleValue, module);
    }
    const std::string lock = kLockMask, undo = kUndoMask;
    SetControlFileMasks(&lock, &undo);
    first.Commit();
  }
  own_ = std::make_unique<CPageFileTransaction>(
      *this, nullptr, CPageFileTransaction::Options{kOwnUser, kOpenForCreating, true, false});
  own_->StartSubtransaction();
  if (makeItemLocks && IsInfobase(type)) itemLocks_ = makeItemLocks(*this);
  if (options.rights) *options.rights = rights_;
  if (options.locale) *options.locale = locale_;
}

void CPageFileView::SetDescOK() {
  if (!new_) return;
  PageFile::SetDescOK();
  FlushToDiskIfNeeded();
  new_ = false;
}

// ---- Access.

bool CPageFileView::ChangeAccess(TAV_OPENTYPE oldAccess, TAV_OPENTYPE newAccess, uint16_t user) {
  if (oldAccess == newAccess) return true;
  if (connections_[kOpenWithoutItemLocks] != 0 && newAccess >= kOpenForEditing &&
      oldAccess != kOpenWithoutItemLocks)
    return false;
  const int editing = connections_[kOpenForEditing] - (oldAccess == kOpenForEditing);
  if (newAccess >= kOpenWithoutItemLocks && editing > 0) return false;
  auto connections = connections_;
  --connections[oldAccess];
  ++connections[newAccess];
  int highest = kOpenForCreating;
  while (connections[highest] == 0) --highest;
  if (!SetAccess(static_cast<TAV_OPENTYPE>(highest), user)) return false;
  connections_ = connections;
  return true;
}

bool CPageFileView::SetAccess(TAV_OPENTYPE access, uint16_t user) {
  TestUserConnections(0, access);
  if (access == access_) return true;
  if (access >= kOpenWithoutItemLocks && CountConnections(false, 0) > (user != 0)) return false;
  const TAV_OPENTYPE before = std::exchange(access_, access);
  try {
    if (itemLocks_ && before >= kOpenAsSoleWriter && access == kOpenForEditing) CreateItemLocksForEditor();
    if (ChangeOpenType(access)) {
      if (before == kOpenForReading) DeleteOrphanedBackups();
      return true;
    }
  } catch (...) {
    access_ = before;
    throw;
  }
  access_ = before;
  return false;
}

// Creates the lock file before a user who had exclusive access allows others to edit. The others find this
// user's item locks only in the lock file, so the file must already exist when they start.
void CPageFileView::CreateItemLocksForEditor() {
  ActiveUserTableLock users(*this);
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user) {
    if (!users.IsUserRegistered(user)) continue;
    const uint32_t before = GetFileData().GetLockFileId();
    itemLocks_->Create(users.GetName(user), !HasOtherLiveUsers(users, user));
    std::ranges::replace(lockNumbers_, before, GetFileData().GetLockFileId());
    return;
  }
}

// ---- Changes by other programs.

// Loads changes by other programs.
//
// If the version of the file is lower than before, somebody has copied a backup over the open file. The users
// who are editing must not save their changes into the backup, but can still export them. `CheckIsRegistered`
// usually detects the backup. However, if it was made after the users had registered, it contains the same
// users and the same lock number. This function therefore replaces the users' entries in `lockNumbers_` with
// an invalid number.
void CPageFileView::FlushCache(bool notifyTransactions) {
  const uint32_t before = GetVersion();
  CachedPageFile::FlushCache();
  if (GetVersion() < before) {
    notifiedVersion_ = 0;  // the transactions may have read a different save with the same version number
    if (!isOnlyEditor_) lockNumbers_.fill(~GetFileData().GetLockFileId());
  }
  if (own_) own_->ResetVersion();
  if (notifyTransactions) NotifyOfCacheFlush();
}

// Opens the file again after the connection was lost. Does nothing in the middle of a save, because
// `UndoSave` must undo the save first. Also does nothing for new files, which can no longer be saved.
//
// If a USB drive was removed and plugged in again, data that was written between saves may be missing, and
// others may have used the drive in the meantime. All users therefore start again as readers, and those who
// were editing can only read from now on.
bool CPageFileView::Reconnect() {
  const bool isLocalDrive = !file_.AreLocksHidden();
  if (IsNew() || (isLocalDrive && !GetFile().IsVolumeReplaced())) return false;
  if (isOnlyEditor_ || (!isLocalDrive && file_.TryFlush())) return !isLocalDrive;
  const bool isOurs = Reopen();
  if (isLocalDrive) {
    reservations_ = {};
    MarkAllPagesOutdated();
    notifiedVersion_ = 0;
    if (access_ == kOpenForReading) TryReopenForWriting();
  }
  for (CNotifyOfCacheCleanup* listener : std::list(listeners_)) listener->OnReconnected(isOurs);
  NotifyStampDate();
  return true;
}

void CPageFileView::ReconnectAll() {
  for (CPageFileView* view : std::vector(Views())) {
    try {
      view->Reconnect();
    } catch (const CException&) {  // the next call that uses the view reports the error
    }
  }
}

// Updates the version after a save of this process. The cached pages are still valid, because no other
// program can have saved at the same time.
void CPageFileView::ApplySavedFileState(const TransData& state) noexcept {
  try {
    SetSavedState(state);
    if (own_) own_->ResetVersion();
    NotifyOfCacheFlush();
  } catch (const CException&) {
    // The save is complete anyway. The next read notices that the version has changed.
  }
}

void CPageFileView::AskWhetherToKeepWaiting() {
  if (!GetWaitCallback() || !file_.GetLease() || CountConnections(false, kUserSaving) == 0) return;
  if (!file_.IsWrittenByOtherMachine(HasUsersWithoutLock(ActiveUserTableLock(*this)))) return;
  if (!GetWaitCallback()(GetPath())) CException::Throw(TAV_BEING_SAVED, msg::kSavedElsewhere, {GetPath()});
}

void CPageFileView::NotifyOfCacheFlush() {
  if (notifiedVersion_ == GetVersion()) return;
  const uint32_t before = std::exchange(notifiedVersion_, GetVersion());
  for (CNotifyOfCacheCleanup* listener : std::list(listeners_)) {
    try {
      listener->PageCacheFlushed();
    } catch (const CException& error) {
      if (error.GetCode() == TAV_CHANGED) continue;
      notifiedVersion_ = before;  // so that the remaining listeners are notified next time
      throw;
    }
  }
  // If a listener has detected another save, it has already loaded a newer version. In this case, notify all
  // listeners again.
  NotifyOfCacheFlush();
}

void CPageFileView::NotifyStampDate() {
  for (CNotifyOfCacheCleanup* listener : std::list(listeners_)) {
    try {
      listener->PageCacheNeedsFlushing(*this);
    } catch (const CException&) {
      // The other listeners must be notified anyway.
    }
  }
}

// Adds a listener. The first one has not read anything yet, so it doesn't have to be notified of earlier
// saves.
void CPageFileView::AddCacheNotifyClass(CNotifyOfCacheCleanup* object) {
  if (listeners_.empty()) notifiedVersion_ = GetVersion();
  listeners_.push_back(object);
}

void CPageFileView::RemoveCacheNotifyClass(CNotifyOfCacheCleanup* object) {
  auto found = std::find(listeners_.begin(), listeners_.end(), object);
  if (found != listeners_.end()) listeners_.erase(found);
}

// ---- Control files.

CPageFileView::ControlFileMasks CPageFileView::GetControlFileMasks() {
  const FileData data = GetFileData();
  return {GetText(data.lockMask), GetText(data.undoMask)};
}

void CPageFileView::SetControlFileMasks(const std::string* lockFileMask, const std::string* undoFileMask) {
  auto region = LockRegion(kFileDataRegion);
  FileData data = GetFileData();
  if (lockFileMask) data.SetLockMask(*lockFileMask);
  if (undoFileMask) StoreText(data.undoMask, *undoFileMask);
  SetFileData(data);
}

// Stores the number that identifies the current lock file. In network folders, the change is flushed. The
// next user on this machine then finds the lock file even if the connection is lost.
void CPageFileView::SetLockFileId(uint32_t number) {
  {
    auto region = LockRegion(kFileDataRegion);
    FileData data = GetFileData();
    data.SetLockFileId(number);
    SetFileData(data);
  }
  file_.FlushIfLocksHidden();
}

CPageFileView::ControlFileMasks CPageFileView::GetControlFilePaths(ControlFilePurpose purpose) {
  const auto [lock, undo] = GetControlFileMasks();
  if (GetType() == kLockFile)
    return {{}, MakeControlFilePath(GetPath(), undo == kUndoMask ? kUndoMask : kLockUndoMask)};
  return {ResolveControlFile(GetPath(), lock, ControlFile::kLock, purpose),
          ResolveControlFile(GetPath(), undo, ControlFile::kUndo, purpose)};
}

// Updates the path if the file was renamed or moved. Keeps the old path if this machine has a lease file for
// the infobase (`WriterLease`), or needs one in this folder. Other machines would look for the lease file
// next to the renamed infobase, and would not find it.
void CPageFileView::FollowRename() {
  WriterLease* const lease = file_.GetLease();
  if (!GetFile().IsNoLongerAtPath() || GetFile().IsReplaced() ||
      (lease && (lease->AreLocksHidden() || lease->HasLeaseFile())))
    return;
  if (itemLocks_)
    itemLocks_->FollowRename();
  else
    file_.FollowRename();
  if (lease) lease->SetInfobase(GetPath());
}

bool CPageFileView::CanUseControlFiles() {
  try {
    GetControlFilePaths();
    return true;
  } catch (const CException&) {
    return false;
  }
}

}  // namespace storage
