// One open infobase.
//
// Reads and changes go through the working transaction. It stands over the file's own transaction, and a
// shadow's over those of its masters: what one layer does not have, the next one answers. While the infobase
// is only read or is being created, the working transaction is the file's own.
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

#include "common/progress.h"
#include "common/tavid.h"
#include "engine/model/log_driver.h"
#include "engine/model/services.h"
#include "engine/model/sub_transaction.h"
#include "engine/srv.h"
#include "engine/storage/items/item_kinds.h"
#include "engine/storage/items/item_names.h"
#include "engine/storage/pages/memory_transaction.h"
#include "engine/storage/pages/page_file_transaction.h"
#include "engine/storage/sets/set_cache.h"
#include "engine/text/language_binding.h"
#include "language/enu/strings.h"

namespace engine {

class CSession;

// Why something that is kept decoded may no longer be true.
enum class Change {
  kRefreshed,   // others have saved
  kRolledBack,  // own changes are undone, all or those of one call
  kSaved,       // own changes are in the file
  kAccess,      // the infobase is open for something else
};

// What a client may ask of an infobase from the progress procedure of a job that goes through all of it.
enum class AllowedCalls { kEverything, kReading, kNothing };

// What a part of the model keeps with each open infobase: decoded definitions, open records. Comes with the
// first CInfobase::Get and goes when the infobase closes, the youngest first, while it can still be read.
class InfobasePart {
 public:
  virtual ~InfobasePart() = default;
  virtual void OnChange(Change) {}
  // A client is writing a record or an object: the infobase can be neither saved nor rolled back.
  virtual bool HasOpenHandles() const { return false; }
  // A save begins: the file's transaction is up to date and held against others, nothing is written yet. What
  // this throws ends the save and leaves everything as it was.
  virtual void PrepareSave() {}
};

STAVID MakeInfobaseID(const storage::FileIdentity& identity);

// Stored under these names.
constexpr char kMaxTumblerValue[] = "_MaxTumbler";
constexpr char kCompressionValue[] = "__Compression";
constexpr char kHeadingValue[] = "_Heading";
constexpr char kRevisionDateValue[] = "ird";
constexpr char kDefaultPartitionValue[] = "idp";
constexpr char kLanguageValue[] = "plid";

// The names of the built-in fields, in a class of their own.
constexpr uint16_t kSystemFieldClass = 1;
constexpr char kTextFieldName[] = "\1txt";
constexpr char kTagFieldName[] = "\1tag";

class CInfobase final : public std::enable_shared_from_this<CInfobase>,
                        private storage::CNotifyOfCacheCleanup {
 public:
  CInfobase(CSession& session, void* client, const tagRMOPT* rightsOptions);
  ~CInfobase() override;  // whatever was not saved is gone
  CInfobase(const CInfobase&) = delete;
  CInfobase& operator=(const CInfobase&) = delete;

  // ---- Once, after construction. When they throw, the object can only be destroyed.
  // `given`: the master of a shadow, or the infobase whose definitions are taken over.
  void Create(const std::string& path, CInfobase* masterOrTemplate, const tagTAVCREATEOPTIONSA* options);
  // The empty file into which `source` is copied. Without `security` it is protected as the source is.
  void CreateCopy(CInfobase& source, const std::string& path, const storage::ENCRYPTIONINFO* security);
  void Open(const std::string& path, const tagTAVOPENOPTIONSA& options, SrvLocateProc locate, void* user);

  // ---- Units of work.
  void Save(common::CompletionProc progress, void* user);  // with the index; afterwards open for reading
  void Commit(common::CompletionProc progress, void* user, storage::TAV_OPENTYPE accessAfterwards);
  void Rollback();
  void Refresh(TavQueryProc progress = nullptr, void* user = nullptr);
  // After a connection to its folders may have broken. False when they are none that go on afterwards.
  bool Reconnect();
  void UpdateIndex(common::CompletionProc progress, void* user);
  // Throws when there is work that was not saved, or that somebody is still at.
  void CheckIsSaved() const;

  // ---- The right to change. Entry points that change something get it from their frame.
  bool CanWrite();
  void PrepareWriteOperation();  // throws msg::kCannotOpenToWrite
  // Alone in the infobase, or throws the message.
  void PrepareExclusiveOperation(uint32_t message = msg::kNeedsExclusiveAccess);
  bool ChangeAccess(storage::TAV_OPENTYPE openType);
  void CheckStampdate();  // throws TAV_CHANGED when others have saved since this infobase was read
  // Throws it when another edition was copied over the file. For questions that memory could answer, with
  // what the old one has.
  void CheckEditionNotReplaced();
  // Throws when another file has taken the name of a layer, which no refresh could show. Below unsaved notes
  // that has time until they are saved: an import or a reconciling that ends here has not failed.
  void CheckFilesNotReplaced();
  // Throws when another infobase was copied over a master below unsaved notes. Once the master is put back
  // they can be saved; who closes them, as readers are told to, loses them.
  void CheckMastersNotReplaced();

  // ---- Layers.
  storage::CTransaction& GetWorkingTransaction() const { return *working_; }
  storage::CPageFileTransaction& GetFileTransaction() const { return *file_; }
  storage::CPageFileTransaction& GetBaseTransaction() const { return *base_; }  // the innermost master's
  storage::CMemTransaction& GetScratchTransaction() const { return *scratch_; }
  storage::CPageFileView& GetView() const { return file_->GetView(); }
  bool IsShadow() const { return file_->IsShadow(); }
  // Replica ID, then file ID: how clients, log drivers and shadows know it.
  STAVID GetID() const { return MakeInfobaseID(GetView().GetIdentity()); }
  bool IsNew() const { return GetView().IsNew(); }  // created and not saved yet
  uint32_t GetVersion() const { return file_->GetVersion(); }

  // ---- What everybody asks.
  const std::string& GetPath() const { return path_; }
  CSession& GetSession() const { return session_; }
  const LanguageInfo& GetLanguageInfo() const { return *language_; }  // words, keys and values
  const storage::LanguageInfo& GetNameLanguage() const;               // for the names of items
  const STAVID& GetTextField() const { return textField_; }
  const STAVID& GetTagField() const { return tagField_; }  // zero when the infobase has none
  uint16_t GetTextIndexOptions();
  uint32_t GetCreateFlags();                                // phrases, stop words, headings: as it was made
  uint16_t GetCompression() const { return compression_; }  // 0 plain, 1 compressed, 2 primed with the seed
  bool HasHeadings() const { return hasHeadings_; }
  void RaiseMaxTumbler(uint32_t partCount);  // a record position has so many
  uint32_t GetSizeInPages() const { return base_->GetView().GetFileSizeInPages(); }
  const storage::TAVUSERSESSIONRIGHTS& GetRights() const { return rights_; }
  void CheckRights() const;  // throws msg::kMissingRights unless every right was granted
  // Whether the master is another than when its shadow was made or last reconciled. An older one may be an
  // old copy, or an edition that was begun before the last correction of the one before.
  bool IsReconcileNeeded() const { return isReconcileNeeded_; }
  bool IsMasterOlder() const { return isMasterOlder_; }
  void UpdateReconcileNeeded();
  std::string GetMasterPath();          // of a shadow: where its master is, or would be looked for first
  const STAVID& GetDefaultPartition();  // a level; zero when there is none
  void SetDefaultPartition(const STAVID* level);
  uint32_t GetLocale() const { return locale_; }
  uint32_t GetMasterDepth() const { return masterDepth_; }  // as it was asked for
  bool IsAccessFixed() const { return isAccessFixed_; }
  void EnumFilesUsed(const std::function<void(const std::string&)>& visitFile) const;
  void* GetClientParam() const { return client_; }
  // The infobase whose definitions a new one was given, until that is saved: items of the same name take its
  // IDs. Null otherwise.
  CInfobase* GetTemplate() const { return template_.get(); }
  // Its first save gives the records their IDs and places after those of the template.
  bool ContinuesTemplate() const { return continuesTemplate_; }

  // ---- Small blocks of bytes under an ID: a style's definition, a level's record set. Without bytes there
  // is only the entry. Those that find nothing throw TAV_NOT_FOUND with msg::kIdNotFound.
  void CreateContainer(const STAVID& id, storage::VSTREAM_PARTITION partition,
                       std::optional<common::Bytes> bytes = {});
  storage::CBContainer FindContainer(const STAVID& id);
  std::vector<uint8_t> ReadContainer(const STAVID& id);
  void WriteContainer(const STAVID& id, storage::VSTREAM_PARTITION partition,
                      std::optional<common::Bytes> bytes = {});

  // ---- What is kept decoded.
  template <class Part>  // made as Part(CInfobase&)
  Part& Get() {
    for (auto& [type, part] : parts_)
      if (type == typeid(Part)) return static_cast<Part&>(*part);
    auto part = std::make_unique<Part>(*this);
    Part& made = *part;
    parts_.emplace_back(typeid(Part), std::move(part));
    return made;
  }
  storage::CSetCache& GetSetCache() { return sets_; }
  void ClearCaches(Change change);  // the cached sets, and tells every part

  // ---- Binders.
  void AddBinder(Binder& binder) { binders_.push_front(&binder); }
  void RemoveBinder(Binder& binder) { binders_.remove(&binder); }
  const std::list<Binder*>& GetBinders() const { return binders_; }
  // What one hears may make its client close others.
  template <class Tell>
  void NotifyBinders(Tell&& notify) {
    for (Binder* binder : std::list(binders_))
      if (std::find(binders_.begin(), binders_.end(), binder) != binders_.end()) notify(*binder);
  }
  void RefreshBinders(TavQueryProc progress = nullptr, void* user = nullptr);

  // The client has closed it, while one of its calls was at work: that may only come to its end.
  void MarkClosed() { isClosed_ = true; }
  bool IsClosed() const { return isClosed_; }

  // ---- Log drivers. A driver that refuses throws TAV_REFUSED with its text.
  void LogRecord(uint32_t kind, const STAVID& record, const std::string& text) const {
    if (log_) log_->LogRecord(kind, record, text);
  }
  void LogQuery(const std::string& text) const {
    if (log_) log_->LogQuery(text);
  }

  // ---- For the frame of entry points, and for the rooms below.
  AllowedCalls SetAllowedCalls(AllowedCalls allowed) { return std::exchange(allowedCalls_, allowed); }
  // Takes in what others saved. Throws msg::kClosedAfterError once a save has failed.
  void TestAndFlushCacheEnter();
  void TestAndFlushCacheExit() noexcept;
  void PrepareSave();  // of every part

 private:
  using Master = std::unique_ptr<storage::CPageFileTransaction>;

  void CheckFileExists();
  void PageCacheNeedsFlushing(storage::CPageFileView& view) override;
  void PageCacheFlushed() override;
  void Reconnected(bool isOurs) override;
  void FlushIfRequested();

  void CreateFile(const std::string& path, storage::PAGEFILE_TYPE type, const std::string& language,
                  CInfobase* masterOrTemplate, const storage::ENCRYPTIONINFO& security);
  void ContinueIdsFrom(CInfobase& source);
  void CopyRightsData(CInfobase& source);
  void CopyRegistry(CInfobase& source);
  void CopyDefinitionsFromMaster();
  void CopyDefinitions(CInfobase& source);
  void CreateDefinitions(uint32_t flags);

  Master Attach(storage::CPageFileView& view, storage::TAV_OPENTYPE access);
  storage::ENCRYPTIONINFO MakeSecurity(const std::string& passPhrase) const;
  void OpenMasters(const tagTAVOPENOPTIONSA& options, SrvLocateProc locate, void* user);
  std::string FindMaster(const storage::ShadowInfo& info) const;
  Master ConnectMaster(const storage::ShadowInfo& info, const std::string& passPhrase, SrvLocateProc locate,
                       void* user);
  bool IsMaster(const storage::CPageFileView& view) const;
  storage::CBField FindSystemField(std::string_view name);
  bool FindSystemFields();
  void SetWordRule(WordRule rule);  // before anything is made of words
  void ReadSettings();

  void StartWorkLevels();  // the levels of a new unit of work
  static std::unique_ptr<storage::CMemTransaction> CreateScratchTransaction();
  void SetUpWorkingTransaction();  // the working transaction that the access needs
  void DiscardWork() noexcept;
  void CheckNothingIsOpen() const;
  void CheckNotInCallback() const;
  uint64_t CountRecordsToIndex();
  void StoreRevisionDate();
  void ContinueTemplate(common::CompletionProc progress, void* user);
  void CommitFile(common::CompletionProc progress, void* user);
  void EndAccess(storage::TAV_OPENTYPE access);
  bool ContinueWork() noexcept;

  // In the order in which they must be destroyed, backwards.
  CSession& session_;
  void* client_;
  tagRMOPT rightsOptions_{};
  std::string path_;
  std::string userName_;
  storage::TAVUSERSESSIONRIGHTS rights_;
  std::unique_ptr<storage::CMemTransaction> scratch_;
  std::vector<Master> masters_;  // the innermost last
  std::unique_ptr<storage::CPageFileTransaction> ownFile_;
  std::unique_ptr<storage::CMemTransaction> ownWorking_;  // null: the file's own is the working transaction
  storage::CPageFileTransaction* file_ = nullptr;
  storage::CPageFileTransaction* base_ = nullptr;
  storage::CTransaction* working_ = nullptr;
  std::unique_ptr<const LanguageInfo> language_;
  std::unique_ptr<CInfobase> template_;
  std::unique_ptr<LogBinding> log_;

  bool continuesTemplate_ = false;
  bool isAccessFixed_ = false;
  bool hasFailedSave_ = false;  // a save could not be finished
  bool isClosed_ = false;
  AllowedCalls allowedCalls_ = AllowedCalls::kEverything;
  bool isWriting_ = false;   // what changes in the file is known
  uint32_t scopeDepth_ = 0;  // entry points at work, one called from the other
  bool isReconcileNeeded_ = false, isMasterOlder_ = false;
  bool hasHeadings_ = false;
  uint16_t compression_ = 1;
  uint32_t maxTumbler_ = 1;  // what is stored is no less
  uint32_t masterDepth_ = 0;
  uint32_t locale_ = 0;
  STAVID textField_{}, tagField_{};
  std::optional<STAVID> defaultPartition_;  // none: to be read

  storage::CPageFileView* flushRequest_ = nullptr;

  storage::CSetCache sets_;
  std::list<Binder*> binders_;
  std::vector<std::pair<std::type_index, std::unique_ptr<InfobasePart>>> parts_;
};

// Brackets the work of an entry point on an infobase.
class InfobaseScope {
 public:
  explicit InfobaseScope(CInfobase& infobase) : infobase_(infobase) { infobase.TestAndFlushCacheEnter(); }
  ~InfobaseScope() { infobase_.TestAndFlushCacheExit(); }
  InfobaseScope(const InfobaseScope&) = delete;
  InfobaseScope& operator=(const InfobaseScope&) = delete;

 private:
  CInfobase& infobase_;
};

// Holds for its lifetime. What is not allowed is refused with msg::kRefusedDuringQuery.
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
