// An open infobase.
//
// All reads and changes go through the working transaction. It contains the unsaved changes and is the top
// layer of a stack. The transaction of the infobase's own file is below it. If the infobase is a shadow (a
// separate file with a reader's notes and changes), the transactions of its masters follow. Data that a layer
// doesn't contain is read from the next layer below. While the infobase is only read, or is being created,
// the transaction of the file is also the working transaction.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <typeindex>
#include <utility>
#include <vector>

#include "common/progress_callbacks.h"
#include "common/tavid.h"
#include "engine/engine_interface.h"
#include "engine/model/access_log_plugins.h"
#include "engine/model/service_registry.h"
#include "engine/model/sub_transaction.h"
#include "engine/storage/database_items/field_and_style_names.h"
#include "engine/storage/database_items/item_types.h"
#include "engine/storage/infobase_file/in_memory_transaction.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
#include "engine/storage/record_sets/set_cache.h"
#include "engine/text/language_specific_parsing_and_sorting.h"
#include "language/enu/strings.h"

namespace engine {

class CSession;

// Reasons why cached data that was decoded from the file may be outdated.
enum class Change {
  kRefreshed,   // other users have saved
  kRolledBack,  // unsaved changes were undone: all of them, or those of one call
  kSaved,       // the unsaved changes were saved
  kAccess,      // the open type has changed, for example from reading to editing
};

// What a client can do with an infobase in a progress callback, while a long operation on this infobase is
// running.
enum class AllowedCalls { kEverything, kReading, kNothing };

// Data that a component keeps in memory for an open infobase, such as decoded definitions or open records.
// `CInfobase::Get` creates the object when it is first needed. The objects are destroyed when the infobase is
// closed, the newest first, while the infobase can still be read.
class InfobasePart {
 public:
  virtual ~InfobasePart() = default;
  virtual void OnChange(Change) {}
  // Reports whether a client is still writing a record or an object. Until the client has finished, the
  // infobase can be neither saved nor rolled back.
  virtual bool HasOpenHandles() const { return false; }
  // Called at the beginning of a save. At this point, the file's transaction is up to date, nobody else can
  // save, and nothing has been written yet. An exception cancels the save and leaves everything unchanged.
  virtual void PrepareForSaving() {}
};

STAVID MakeInfobaseID(const storage::FileIdentity& identity);

// Names of values that are stored in the infobase.
constexpr char kMaxTumblerValue[] = "_MaxTumbler";
constexpr char kCompressionValue[] = "__Compression";
constexpr char kHeadingValue[] = "_Heading";
constexpr char kRevisionDateValue[] = "ird";
constexpr char kDefaultPartitionValue[] = "idp";
constexpr char kLanguageValue[] = "plid";

// Names of the built-in fields, which have a field class of their own.
constexpr uint16_t kSystemFieldClass = 1;
constexpr char kTextFieldName[] = "\1txt";
constexpr char kTagFieldName[] = "\1tag";

class CInfobase final : public std::enable_shared_from_this<CInfobase>,
                        private storage::CNotifyOfCacheCleanup {
 public:
  CInfobase(CSession& session, void* client, const tagRMOPT* rightsOptions);
  ~CInfobase() override;  // discards unsaved changes
  CInfobase(const CInfobase&) = delete;
  CInfobase& operator=(const CInfobase&) = delete;

  // ---- Initialization.

  // `Create`, `CreateCopy` or `Open` must be called once after construction. If the function throws, the
  // object can only be destroyed.

  // Creates a new infobase. `masterOrTemplate` is the master if the new infobase is a shadow, or the infobase
  // whose definitions are copied to the new one. Otherwise, it is null.
  void Create(const std::string& path, CInfobase* masterOrTemplate, const tagTAVCREATEOPTIONSA* options);
  // Creates the empty file to which the content of `source` will be copied. The new file gets the protection
  // of the source if `security` is null, or if the source is rights-managed.
  void CreateCopy(CInfobase& source, const std::string& path, const storage::ENCRYPTIONINFO* security);
  void Open(const std::string& path, const tagTAVOPENOPTIONSA& options, SrvLocateProc locate, void* user);

  // ---- Saving and undoing changes.

  // Updates the index and saves. Afterwards, the infobase is open for reading only. `attempt` is 1 unless the
  // save had to start again because others have saved in the meantime. From the fourth attempt on, all others
  // who want to save wait until this save is done. Otherwise, it might never end.
  void Save(common::CompletionProc progress, void* user, int attempt = 1);
  void Commit(common::CompletionProc progress, void* user, storage::TAV_OPENTYPE newAccess);
  void Rollback();
  void Refresh(TavQueryProc progress = nullptr, void* user = nullptr);
  // Opens the files of the infobase again after the connection to their folders was lost. Returns false if it
  // is pointless to repeat the operation that has failed. This is the case if none of the files is in a
  // network folder or on a drive that was removed and plugged in again. It is also the case if the files
  // can't be opened again after a save that could neither be completed nor undone.
  bool Reconnect();
  void UpdateIndex(common::CompletionProc progress, void* user);
  // Throws if there are unsaved changes, if a client is still writing a record or an object, or if this is
  // called from a callback of another operation.
  void CheckIsSaved() const;

  // ---- The right to make changes.

  // Entry points that change something call these functions through `RunForChanging` or `RunExclusively`
  // (api_call_locking_and_rollback.h).

  bool CanWrite();
  // On failure, throws msg::kCreatedWithLaterVersion, msg::kCannotOpenToWrite or msg::kOpenedExclusively.
  void PrepareWriteOperation();
  // Ensures that nobody else is editing the infobase, or throws an error with this message.
  void PrepareExclusiveOperation(uint32_t message = msg::kNeedsExclusiveAccess);
  bool ChangeAccess(storage::TAV_OPENTYPE openType);
  // Throws TAV_CHANGED if others have saved since this infobase was last read.
  void CheckStampdate();
  // Throws TAV_CHANGED if another edition was copied over the file of this infobase or of a master. Call this
  // before you answer a request from cached data, which may belong to the old edition.
  void CheckEditionNotReplaced();
  // Throws if the file of this infobase or of a master was replaced by a different file with the same name. A
  // refresh can't show the new file, because the old one is still open. While a shadow is being edited, its
  // masters are not checked. Otherwise, if a master was replaced, imports and reconciliations would be
  // reported as failed, because they end with a refresh.
  void CheckFilesNotReplaced();
  // Called after an operation has failed. If another infobase was copied over the master of a shadow that is
  // being edited, throws an error that asks the user to put the master back. After that, the changes to the
  // shadow can be saved. The original error might tell the user to close the infobase, and this would discard
  // the changes.
  void CheckMastersNotReplaced();

  // ---- Layers.
  storage::CTransaction& GetWorkingTransaction() const { return *working_; }
  storage::CPageFileTransaction& GetFileTransaction() const { return *file_; }
  // Returns the transaction of the last master in the chain of masters. If there is no master, returns the
  // transaction of the infobase's own file.
  storage::CPageFileTransaction& GetBaseTransaction() const { return *base_; }
  storage::CMemTransaction& GetScratchTransaction() const { return *scratch_; }
  storage::CPageFileView& GetView() const { return file_->GetView(); }
  bool IsShadow() const { return file_->IsShadow(); }
  // Returns the replica ID followed by the file ID. Clients, log drivers and shadows identify the infobase by
  // this value.
  STAVID GetID() const { return MakeInfobaseID(GetView().GetIdentity()); }
  bool IsNew() const { return GetView().IsNew(); }  // whether the infobase has never been saved
  uint32_t GetVersion() const { return file_->GetVersion(); }

  // ---- Properties.
  const std::string& GetPath() const { return path_; }
  CSession& GetSession() const { return session_; }
  const LanguageInfo& GetLanguageInfo() const { return *language_; }  // for the words and values in texts
  const storage::LanguageInfo& GetNameLanguage() const;               // for the names of items
  const STAVID& GetTextField() const { return textField_; }
  const STAVID& GetTagField() const { return tagField_; }  // zero if no field boundaries are indexed
  uint16_t GetTextIndexOptions();
  // Returns the TAVCREATE_ flags for phrases, stop words and headings that were set when the infobase was
  // created.
  uint32_t GetCreateFlags();
  // Returns 0 for plain texts, 1 for compressed texts, or 2 for texts that are compressed with the
  // compression table of the infobase (stored_compression_table.h).
  uint16_t GetCompression() const { return compression_; }
  bool HasHeadings() const { return hasHeadings_; }
  // Must be called for each new record position. A position consists of one or more numbers, and
  // `positionPartCount` specifies how many. The infobase stores the highest of these counts.
  void RaiseMaxTumbler(uint32_t positionPartCount);
  const storage::TAVUSERSESSIONRIGHTS& GetRights() const { return rights_; }
  void CheckRights() const;  // throws msg::kMissingRights if the user doesn't have all rights
  // These functions compare the version of the master with the one that it had when the shadow was created or
  // last reconciled. `IsReconcileNeeded` reports whether it is different, and `IsMasterOlderThanExpected`
  // whether it is lower. A master with a lower version isn't always an old copy. It can also be a new
  // edition, if work on it began before the previous edition was corrected for the last time.
  bool IsReconcileNeeded() const { return isReconcileNeeded_; }
  bool IsMasterOlderThanExpected() const { return isMasterOlder_; }
  void UpdateReconcileNeeded();
  // Returns the path of a shadow's master. If the master isn't open, returns the first path at which the
  // engine would look for it.
  std::string GetMasterPath();
  const STAVID& GetDefaultPartition();  // the level by which results are grouped; zero for none
  void SetDefaultPartition(const STAVID* level);
  uint32_t GetLocale() const { return locale_; }
  uint32_t GetMasterDepth() const { return masterDepth_; }  // maximum number of masters (0: all, 1: none)
  bool IsAccessModeFixed() const { return isAccessFixed_; }
  void EnumFilesUsed(const std::function<void(const std::string&)>& visitFile) const;
  void* GetClientParam() const { return client_; }
  // Until the first save, returns the infobase whose definitions were copied to this new one. Items that are
  // added here get the same IDs as the template's items with the same names. If there is no template, or
  // after the first save, returns null.
  CInfobase* GetTemplate() const { return template_.get(); }
  // Whether this infobase is a new edition of its template. In this case, the first save assigns the IDs and
  // positions of the template's records to the corresponding records of this infobase.
  bool ContinuesTemplate() const { return continuesTemplate_; }

  // ---- Containers.

  // A container is a small block of bytes that is stored under an ID, such as the definition of a style or
  // the record set of a level. If `bytes` is not set, only the entry is created. All functions except
  // `CreateContainer` throw TAV_NOT_FOUND with msg::kIdNotFound if there is no container with the ID.

  void CreateContainer(const STAVID& id, storage::VSTREAM_PARTITION partition,
                       std::optional<common::Bytes> bytes = {});
  storage::CBContainer FindContainer(const STAVID& id);
  std::vector<uint8_t> ReadContainer(const STAVID& id);
  void WriteContainer(const STAVID& id, storage::VSTREAM_PARTITION partition,
                      std::optional<common::Bytes> bytes = {});

  // ---- Cached data.

  // Returns the infobase's object of type `Part`. The first call creates this object.
  template <class Part>
  Part& Get() {
    for (auto& [type, part] : parts_)
      if (type == typeid(Part)) return static_cast<Part&>(*part);
    auto part = std::make_unique<Part>(*this);
    Part& made = *part;
    parts_.emplace_back(typeid(Part), std::move(part));
    return made;
  }
  storage::CSetCache& GetSetCache() { return sets_; }
  void ClearCaches(Change change);  // discards the cached sets and notifies all parts

  // ---- Binders.

  // Each binder holds a client's open query and the pages that show its results.

  void AddBinder(Binder& binder) { binders_.push_front(&binder); }
  void RemoveBinder(Binder& binder) { binders_.remove(&binder); }
  const std::list<Binder*>& GetBinders() const { return binders_; }
  // Calls `notify` for each binder. During a call, the client may close other binders. These are then
  // skipped.
  template <class Notify>
  void NotifyBinders(Notify&& notify) {
    for (Binder* binder : std::list(binders_))
      if (std::find(binders_.begin(), binders_.end(), binder) != binders_.end()) notify(*binder);
  }
  void RefreshBinders(TavQueryProc progress = nullptr, void* user = nullptr);

  // Called when the client closes the infobase. If the client does this in a callback, the operation that has
  // called the callback is still running. The operation must then end without using the infobase any further.
  void MarkClosed() { isClosed_ = true; }
  bool IsClosed() const { return isClosed_; }

  // ---- Log drivers.

  // If a log driver denies access to a record or a query, these functions throw TAV_REFUSED with its message.

  void LogRecord(uint32_t kind, const STAVID& record, const std::string& text) const {
    if (log_) log_->LogRecord(kind, record, text);
  }
  void LogQuery(const std::string& text) const {
    if (log_) log_->LogQuery(text);
  }

  // ---- Used by the scope classes below and when saving.

  AllowedCalls SetAllowedCalls(AllowedCalls allowedCalls) {
    return std::exchange(allowedCalls_, allowedCalls);
  }
  // Both functions update the caches if cached data may be outdated because others have saved.
  // `TestAndFlushCacheEnter` throws msg::kClosedAfterError if a save has failed in such a way that the
  // infobase can't be used any more.
  void TestAndFlushCacheEnter();
  void TestAndFlushCacheExit() noexcept;
  void PrepareForSaving();  // calls `PrepareForSaving` of each part

 private:
  using Master = std::unique_ptr<storage::CPageFileTransaction>;

  void CheckFileExists();
  void PageCacheNeedsFlushing(storage::CPageFileView& view) override;
  void PageCacheFlushed() override;
  void OnReconnected(bool isOurs) override;
  void FlushCacheIfRequested();

  void CreateFile(const std::string& path, storage::PAGEFILE_TYPE type, const std::string& language,
                  CInfobase* masterOrTemplate, const storage::ENCRYPTIONINFO& security);
  void ContinueIdsFrom(CInfobase& source);
  void CopyRightsData(CInfobase& source);
  void CopyRegistry(CInfobase& source);
  void CopyDefinitionsFromMaster();
  void CopyDefinitions(CInfobase& source);
  void CreateDefinitions(uint32_t flags);

  Master Attach(storage::CPageFileView& file, storage::TAV_OPENTYPE access);
  storage::ENCRYPTIONINFO MakeSecurity(const std::string& passPhrase) const;
  void OpenMasters(const tagTAVOPENOPTIONSA& options, SrvLocateProc locate, void* user);
  std::string FindMaster(const storage::ShadowInfo& info) const;
  Master ConnectMaster(const storage::ShadowInfo& info, const std::string& passPhrase, SrvLocateProc locate,
                       void* user);
  bool IsMaster(const storage::CPageFileView& view) const;
  storage::CBField FindSystemField(std::string_view name);
  bool FindSystemFields();
  void SetWordRule(WordRule rule);  // must be called before any text is divided into words
  void ReadSettings();
  void UpdateWordRuleState();
  void CheckWordRuleIsKnown() const;

  void StartTransactionLevels();  // starts new transaction levels after opening, saving or undoing
  static std::unique_ptr<storage::CMemTransaction> CreateScratchTransaction();
  // Creates or removes the separate layer for unsaved changes, depending on the open type.
  void SetUpWorkingTransaction();
  void DiscardUnsavedChanges() noexcept;
  void CheckNothingIsOpen() const;
  void CheckNotInCallback() const;
  uint64_t CountRecordsToIndex();
  void StoreRevisionDate();
  void ContinueTemplate(common::CompletionProc progress, void* user);
  void CommitFile(common::CompletionProc progress, void* user);
  void TryChangeAccess(storage::TAV_OPENTYPE access);
  bool KeepUnsavedChanges() noexcept;

  // The members are destroyed in reverse order, so each one can still use those above it.
  CSession& session_;
  void* client_;
  tagRMOPT rightsOptions_{};
  std::string path_;
  std::string userName_;
  storage::TAVUSERSESSIONRIGHTS rights_;
  std::unique_ptr<storage::CMemTransaction> scratch_;
  std::vector<Master> masters_;  // the chain of masters, starting with the master of this shadow
  std::unique_ptr<storage::CPageFileTransaction> ownFile_;
  // The layer for unsaved changes. If it is null, the file's transaction is the working transaction.
  std::unique_ptr<storage::CMemTransaction> ownWorking_;
  storage::CPageFileTransaction* file_ = nullptr;
  storage::CPageFileTransaction* base_ = nullptr;
  storage::CTransaction* working_ = nullptr;
  std::unique_ptr<const LanguageInfo> language_;
  std::unique_ptr<CInfobase> template_;
  std::unique_ptr<LogBinding> log_;

  bool continuesTemplate_ = false;
  bool isAccessFixed_ = false;
  bool hasFailedSave_ = false;  // a save has failed, and the infobase can't be used any more
  bool isClosed_ = false;
  AllowedCalls allowedCalls_ = AllowedCalls::kEverything;
  bool isWriting_ = false;  // the infobase is currently being saved, so the caches must not be refreshed
  // Number of running entry points. It is greater than 1 if a callback has called another entry point.
  uint32_t scopeDepth_ = 0;
  bool isReconcileNeeded_ = false, isMasterOlder_ = false;
  bool hasHeadings_ = false;
  // Whether a later version of the suite has created this infobase with a word rule that doesn't exist yet.
  // It must not be changed, because words of deleted texts would remain in the index.
  bool hasUnknownWordRule_ = false;
  uint16_t compression_ = 1;
  // Highest known number of parts in a record position. The number that is stored in the infobase is never
  // lower.
  uint32_t maxTumbler_ = 1;
  uint32_t masterDepth_ = 0;
  uint32_t locale_ = 0;
  STAVID textField_{}, tagField_{};
  std::optional<STAVID> defaultPartition_;  // not set until it has been read

  storage::CPageFileView* flushRequest_ = nullptr;

  storage::CSetCache sets_;
  std::list<Binder*> binders_;
  std::vector<std::pair<std::type_index, std::unique_ptr<InfobasePart>>> parts_;
};

// Each entry point creates this object before it uses an infobase, and destroys it afterwards. The
// constructor throws an exception if the infobase can't be used now. Both the constructor and the destructor
// update the caches if cached data may be outdated because others have saved.
class InfobaseScope {
 public:
  explicit InfobaseScope(CInfobase& infobase) : infobase_(infobase) { infobase.TestAndFlushCacheEnter(); }
  ~InfobaseScope() { infobase_.TestAndFlushCacheExit(); }
  InfobaseScope(const InfobaseScope&) = delete;
  InfobaseScope& operator=(const InfobaseScope&) = delete;

 private:
  CInfobase& infobase_;
};

// Restricts the calls that a client can make for the infobase until this object is destroyed. Other calls
// fail with msg::kRefusedDuringQuery.
class CallbackScope {
 public:
  CallbackScope(CInfobase& infobase, AllowedCalls allowed)
      : infobase_(infobase), previous_(infobase.SetAllowedCalls(allowed)) {}
  ~CallbackScope() { infobase_.SetAllowedCalls(previous_); }
  CallbackScope(const CallbackScope&) = delete;
  CallbackScope& operator=(const CallbackScope&) = delete;

 private:
  CInfobase& infobase_;
  const AllowedCalls previous_;
};

}  // namespace engine
