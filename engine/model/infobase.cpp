#include "engine/model/infobase.h"

#include <algorithm>
#include <utility>

#include "common/exception.h"
#include "engine/model/infobase_language.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"
#include "engine/model/session.h"
#include "engine/model/storage_callback_registration.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "engine/storage/infobase_file/share_time.h"
#include "language/enu/strings.h"
#include "platform/clock.h"

namespace engine {

using common::CException;
using storage::CPageFileView;
using storage::TAV_OPENTYPE;

namespace {

// Open type for operations during which nobody else may edit the infobase. These operations therefore don't
// need to lock items.
constexpr TAV_OPENTYPE kExclusive = storage::kOpenWithoutItemLocks;

}  // namespace

CInfobase::CInfobase(CSession& session, void* client, const tagRMOPT* rightsOptions)
    : session_(session), client_(client) {
  if (rightsOptions) rightsOptions_ = *rightsOptions;
  RegisterStorageHooks();
}

CInfobase::~CInfobase() {
  log_.reset();
  template_.reset();
  while (!parts_.empty()) parts_.pop_back();
  sets_.Flush();
  if (base_) base_->RemoveCacheNotifyClass(this);
  if (file_ && file_ != base_) file_->RemoveCacheNotifyClass(this);
  for (auto& master : masters_)
    if (master.get() != base_) master->RemoveCacheNotifyClass(this);
  DiscardUnsavedChanges();
  ownFile_.reset();
  while (!masters_.empty()) masters_.erase(masters_.begin());
}

// ---- Saving and undoing changes.

void CInfobase::StartTransactionLevels() {
  if (file_->StartSubtransaction() != 1) throw CException(TAV_FAILED, "A unit of work began inside another.");
  SetUpWorkingTransaction();
}

void CInfobase::SetUpWorkingTransaction() {
  const TAV_OPENTYPE access = file_->GetAccess();
  const bool needsOwnLayer = access != storage::kOpenForReading && access != storage::kOpenForCreating;
  if (needsOwnLayer && !ownWorking_) {
    auto working = std::make_unique<storage::CMemTransaction>(file_);
    working->StartSubtransaction();
    ownWorking_ = std::move(working);
    working_ = ownWorking_.get();
    // If two copies of an infobase are edited independently, they must not get the same version number.
    // Otherwise, a program that has cached pages of one copy could mistake the other copy for the same
    // version. Therefore, version numbers are at least as high as the number of seconds since 2000.
    file_->SetMinNextVersion(platform::SecondsSince2000());
  } else if (!needsOwnLayer) {
    working_ = file_;
    ownWorking_.reset();
  }
}

void CInfobase::DiscardUnsavedChanges() noexcept {
  working_ = file_;
  ownWorking_.reset();
}

// ---- Write access.

bool CInfobase::CanWrite() {
  return !hasUnknownWordRule_ && GetView().CanReopenForWriting();
}

void CInfobase::CheckWordRuleIsKnown() const {
  if (hasUnknownWordRule_) CException::Throw(TAV_FAILED, msg::kCreatedWithLaterVersion, {path_});
}

bool CInfobase::ChangeAccess(TAV_OPENTYPE openType) {
  const TAV_OPENTYPE before = file_->GetAccess();
  if (before == openType) return true;
  if (isAccessFixed_) return false;
  // If another edition was copied over the file, load it before this user gets write access. Otherwise, it
  // would look as if the user had changed the old edition, and the changes could not be saved.
  if (before == storage::kOpenForReading) {
    GetView().RequestEditionCheck();
    CheckEditionNotReplaced();
  }
  if (!file_->ChangeAccess(openType)) return false;
  try {
    SetUpWorkingTransaction();
  } catch (...) {
    DiscardUnsavedChanges();
    file_->ChangeAccess(before);
    throw;
  }
  ClearCaches(Change::kAccess);
  return true;
}

void CInfobase::PrepareWriteOperation() {
  if (allowedCalls_ == AllowedCalls::kReading) CException::Throw(TAV_REFUSED, msg::kRefusedDuringQuery);
  CheckWordRuleIsKnown();
  if (file_->GetAccess() != storage::kOpenForReading) return;
  if (!CanWrite()) {
    const int error = GetView().GetFile().SystemError();
    const bool isInUse = error == platform::kSharingViolation;
    CException::ThrowSystem(TAV_FAILED, error, isInUse ? msg::kOpenedExclusively : msg::kCannotOpenToWrite,
                            {path_});
  }
  if (!ChangeAccess(storage::kOpenForEditing))
    CException::ThrowSystem(TAV_FAILED, platform::kSharingViolation, msg::kCannotOpenToWrite, {path_});
}

void CInfobase::PrepareExclusiveOperation(uint32_t message) {
  if (allowedCalls_ == AllowedCalls::kReading) CException::Throw(TAV_REFUSED, msg::kRefusedDuringQuery);
  CheckWordRuleIsKnown();
  if (file_->GetAccess() >= kExclusive) return;
  if (ChangeAccess(kExclusive)) return GetView().FlushCache(true);  // load what others have saved so far
  // A caller that passes its own message gets the code TAV_FAILED, as for all other errors of its operation.
  const int32_t code = message == msg::kNeedsExclusiveAccess ? TAV_IN_USE : TAV_FAILED;
  CException::ThrowSystem(code, platform::kSharingViolation, message, {path_});
}

void CInfobase::CheckEditionNotReplaced() {
  for (storage::CTransaction* layer = file_; layer; layer = layer->GetMaster()) {
    CPageFileView& view = static_cast<storage::CPageFileTransaction*>(layer)->GetView();
    if (!view.IsReplacedByOtherEdition()) continue;
    view.NotifyStampDate();
    CException::Throw(TAV_CHANGED, msg::kStampOutOfDate, {view.GetPath()});
  }
}

void CInfobase::CheckFilesNotReplaced() {
  for (storage::CTransaction* layer = file_; layer; layer = layer->GetMaster()) {
    CPageFileView& view = static_cast<storage::CPageFileTransaction*>(layer)->GetView();
    const bool isEdited = layer->GetAccess() != storage::kOpenForReading;
    if (view.GetFile().IsReplaced())
      CException::Throw(TAV_FAILED, isEdited ? msg::kRemovedOrReplaced : msg::kReplacedByAnother,
                        {view.GetPath()});
    if (isEdited) return;
  }
}

void CInfobase::CheckMastersNotReplaced() {
  if (file_->GetAccess() == storage::kOpenForReading) return;
  for (storage::CTransaction* layer = file_->GetMaster(); layer; layer = layer->GetMaster())
    if (static_cast<storage::CPageFileTransaction*>(layer)->GetView().HasContentBeenReplaced())
      CException::Throw(TAV_FAILED, msg::kRemovedOrReplaced, {layer->GetFilePath()});
}

void CInfobase::CheckStampdate() {
  if (file_->GetVersion() >= GetView().GetTransData().version) return;
  GetView().NotifyStampDate();
  CException::Throw(TAV_CHANGED, msg::kStampOutOfDate, {path_});
}

void CInfobase::CheckRights() const {
  if (!rights_.granted) CException::Throw(TAV_FAILED, msg::kMissingRights);
}

// ---- Properties.

const storage::LanguageInfo& CInfobase::GetNameLanguage() const {
  return *base_->GetLanguageInfo();
}

void CInfobase::SetWordRule(WordRule rule) {
  const auto& bound = static_cast<const InfobaseLanguage&>(*base_->GetLanguageInfo());
  language_ = std::make_unique<const LanguageInfo>(bound.GetModule(), rule);
}

void CInfobase::RaiseMaxTumbler(uint32_t positionPartCount) {
  if (positionPartCount <= maxTumbler_) return;
  maxTumbler_ = storage::RegistryLongRetrieve(*working_, kMaxTumblerValue).value_or(1);
  if (positionPartCount <= maxTumbler_) return;
  storage::RegistryLongSave(*working_, kMaxTumblerValue, positionPartCount);
  maxTumbler_ = positionPartCount;
}

STAVID MakeInfobaseID(const storage::FileIdentity& identity) {
  return {static_cast<uint32_t>(identity.replica), static_cast<uint32_t>(identity.replica >> 32),
          static_cast<uint32_t>(identity.file), static_cast<uint32_t>(identity.file >> 32)};
}

storage::CBField CInfobase::FindSystemField(std::string_view name) {
  const std::string key = GetNameLanguage().ConvertStringToSortKey(name);
  const auto field = storage::Retrieve(*working_, storage::CBField::KeyForName(kSystemFieldClass, key));
  return field ? *field : storage::CBField{};
}

bool CInfobase::FindSystemFields() {
  textField_ = FindSystemField(kTextFieldName).id;
  tagField_ = FindSystemField(kTagFieldName).id;
  return !IsNone(textField_);
}

uint16_t CInfobase::GetTextIndexOptions() {
  const auto field = storage::Retrieve(*working_, storage::CBField::KeyForId(textField_));
  if (!field) ThrowNotFound(msg::kFieldWord, textField_);
  return field->indexOptions;
}

void CInfobase::SetDefaultPartition(const STAVID* level) {
  defaultPartition_ = level ? *level : STAVID{};
  if (!level) return storage::RegistryItemRemove(*working_, kDefaultPartitionValue);
  common::ByteWriter out;
  for (uint32_t word : {level->serial, level->second, level->replicaLow, level->replicaHigh})
    out.WriteU32(word);
  storage::RegistryBinarySave(*working_, kDefaultPartitionValue, out.Get());
}

// Returns the ID of the level by which results are grouped. Returns zero if no level is stored, or if the
// stored level no longer exists.
const STAVID& CInfobase::GetDefaultPartition() {
  if (defaultPartition_) return *defaultPartition_;
  const auto value = storage::RegistryBinaryRetrieve(*working_, kDefaultPartitionValue);
  if (!value || value->size() != sizeof(STAVID)) return defaultPartition_.emplace();
  common::ByteReader in(*value);
  const uint32_t serial = in.ReadU32(), second = in.ReadU32(), replicaLow = in.ReadU32(),
                 replicaHigh = in.ReadU32();
  const STAVID level{serial, second, replicaLow, replicaHigh};
  return defaultPartition_.emplace(storage::RetrieveLevel(*working_, level) ? level : STAVID{});
}

void CInfobase::EnumFilesUsed(const std::function<void(const std::string&)>& visitFile) const {
  for (storage::CTransaction* layer = file_; layer; layer = layer->GetMaster())
    visitFile(layer->GetFilePath());
}

// ---- Changes by other users.

void CInfobase::PageCacheNeedsFlushing(storage::CPageFileView& view) {
  flushRequest_ = &view;
}

// Called after the page cache has loaded a newer version of one of the infobase's files. At this point, the
// file's own transaction already reads the new version. This function discards older data that is cached in
// the layers above and in the infobase.
void CInfobase::PageCacheFlushed() {
  if (!working_ || isWriting_) return;
  const storage::DisableTimeSharing off(*scratch_);
  for (storage::CTransaction* layer = working_; layer; layer = layer->GetMaster()) {
    if (layer->IsMemory())
      layer->FlushCache();
    else
      layer->ResetVersion();
  }
  // Others may have created record positions with more parts, and stored the new maximum number of parts. The
  // next save must not replace this number with a lower one.
  if (const auto parts = storage::RegistryLongRetrieve(*file_, kMaxTumblerValue, storage::FromMaster::kNo))
    RaiseMaxTumbler(*parts);
  UpdateWordRuleState();  // a later version of the suite may have created the new edition
  UpdateReconcileNeeded();
  ClearCaches(Change::kRefreshed);
}

// Called after a file of this infobase was opened again because its folder had been unreachable. If the file
// belongs to the master of a shadow, the shadow may be on the same USB drive, so its own file is opened
// again, too. Otherwise, not even the master could be read, because each refresh of the master makes its open
// shadows read their own files.
void CInfobase::OnReconnected(bool /*isOurs*/) {
  if (!file_ || GetView().GetMainFile().AreLocksHidden()) return;
  try {
    GetView().Reconnect();
  } catch (const CException&) {  // the next call that uses the shadow reports the error
  }
}

void CInfobase::UpdateReconcileNeeded() {
  if (masters_.empty()) return;
  auto shadow = CPageFileView::GetShadowInfo(*working_);
  if (!shadow) shadow = CPageFileView::GetShadowInfo(*file_);
  const uint32_t version = masters_.front()->GetVersion();
  isReconcileNeeded_ = shadow && version != shadow->masterVersion;
  isMasterOlder_ = shadow && version < shadow->masterVersion;
}

void CInfobase::FlushCacheIfRequested() {
  storage::CPageFileView* const view = std::exchange(flushRequest_, nullptr);
  if (!view) return;
  try {
    view->FlushCache(true);
  } catch (...) {
    flushRequest_ = view;  // cached data may be outdated until this succeeds, so the next call tries again
    throw;
  }
}

void CInfobase::TestAndFlushCacheEnter() {
  if (hasFailedSave_) CException::Throw(TAV_FAILED, msg::kClosedAfterError);
  if (allowedCalls_ == AllowedCalls::kNothing) CException::Throw(TAV_REFUSED, msg::kRefusedDuringQuery);
  FlushCacheIfRequested();
  ++scopeDepth_;
}

void CInfobase::TestAndFlushCacheExit() noexcept {
  --scopeDepth_;
  try {
    FlushCacheIfRequested();
  } catch (const CException&) {  // the next call tries again
  }
}

void CInfobase::ClearCaches(Change change) {
  sets_.Flush();
  if (change == Change::kRolledBack) maxTumbler_ = 1;
  defaultPartition_.reset();
  for (auto& part : parts_) part.second->OnChange(change);
}

void CInfobase::RefreshBinders(TavQueryProc progress, void* user) {
  NotifyBinders([=](Binder& binder) { binder.Refresh(progress, user); });
}

// Loads what others have saved. Also checks whether other users of the file have crashed, and undoes their
// interrupted saves, so that they don't block anybody.
void CInfobase::Refresh(TavQueryProc progress, void* user) {
  for (storage::CTransaction* layer = file_; layer; layer = layer->GetMaster()) {
    auto& view = static_cast<storage::CPageFileTransaction*>(layer)->GetView();
    if (view.GetAccess() == storage::kOpenForCreating) continue;
    view.DropStaleCachedContent();
    view.TestUserConnections();
    view.AskWhetherToKeepWaiting();
    view.FlushCache(true);
    if (view.MayVersionRepeat() && view.HasPagesOfOtherSave()) view.FlushCache(true);
  }
  RefreshBinders(progress, user);
}

bool CInfobase::Reconnect() {
  bool isPossible = false;
  try {
    for (storage::CTransaction* layer = file_; layer; layer = layer->GetMaster())
      isPossible |= static_cast<storage::CPageFileTransaction*>(layer)->GetView().Reconnect();
  } catch (const CException&) {
    if (!file_->HasFailed()) throw;
    // This exception would ask the user to wait for the connection and save again. However, an earlier save
    // could neither be completed nor undone, so saving again can't succeed. Therefore, the caller reports the
    // original error instead.
    return false;
  }
  return isPossible;
}

// ---- Simple containers.

void CInfobase::CreateContainer(const STAVID& id, storage::VSTREAM_PARTITION partition,
                                std::optional<common::Bytes> bytes) {
  storage::CBContainer container{.id = id, .partition = static_cast<uint32_t>(partition)};
  if (bytes) container.stream = storage::CVRTLSession(*working_, partition).Alloc(*bytes);
  storage::Store(*working_, container);
}

storage::CBContainer CInfobase::FindContainer(const STAVID& id) {
  if (auto container = storage::Retrieve(*working_, storage::CBContainer::KeyForId(id)))
    return std::move(*container);
  ThrowNotFound(msg::kContainerWord, id);
}

std::vector<uint8_t> CInfobase::ReadContainer(const STAVID& id) {
  const storage::CBContainer container = FindContainer(id);
  const auto partition = static_cast<storage::VSTREAM_PARTITION>(container.partition);
  return storage::CVRTLSession(*container.source, partition).Read(container.stream);
}

// If only a master contains the container, the master isn't changed. Instead, the shadow gets a container
// with the same ID, which hides the master's container.
void CInfobase::WriteContainer(const STAVID& id, storage::VSTREAM_PARTITION partition,
                               std::optional<common::Bytes> bytes) {
  FindContainer(id);
  SubTransaction change(*working_);
  CreateContainer(id, partition, bytes);
  change.Commit();
}

}  // namespace engine
