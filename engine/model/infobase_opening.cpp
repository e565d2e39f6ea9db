// Opens an infobase: its file, the masters of a shadow, and the settings.
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <utility>

#include "common/exception.h"
#include "engine/model/global_engine_state.h"
#include "engine/model/index_tokenizer_version.h"
#include "engine/model/infobase.h"
#include "engine/model/protection_flags.h"
#include "engine/model/records_visible_to_user.h"
#include "engine/model/revision_author_and_date.h"
#include "engine/model/session.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "language/enu/strings.h"
#include "platform/path.h"

namespace engine {

using common::CException;
using storage::CPageFileTransaction;
using storage::CPageFileView;
using storage::ENCRYPTIONINFO;
using storage::FromMaster;

namespace {

constexpr uint32_t kMaxAttempts = 2;

// Returns false for files that exist but can't be accessed.
bool IsMissing(const char* path) {
  std::error_code ignored;
  return std::filesystem::status(platform::ToNativePath(path), ignored).type() ==
         std::filesystem::file_type::not_found;
}

// Reports whether the file has the same file ID as the shadow. A shadow has the file ID of its master.
bool HasSameFileId(CPageFileView& shadow, const std::string& path) {
  const auto identity = shadow.ReadFileIdentity(path);
  return identity && identity->file == shadow.GetIdentity().file;
}

// Finds a master that was moved together with its shadow, for example to a computer on which the home folder
// has a different name. If the shadow is now in "/home/new/notes" and the old path of the master was
// "/home/old/books/law.tav", the result is "/home/new/books/law.tav". If there are several copies of the
// master, returns the one whose path has the most in common with the old path.
std::optional<std::string> FindMovedMaster(CPageFileView& shadow, const std::string& oldPath) {
  for (size_t begin = oldPath.find('/', 1); begin != oldPath.npos; begin = oldPath.find('/', begin + 1)) {
    std::filesystem::path folder = shadow.GetPath();
    while ((folder = folder.parent_path()).has_relative_path()) {
      std::string path = folder.string() + oldPath.substr(begin);
      if (HasSameFileId(shadow, path)) return path;
    }
  }
  return {};
}

}  // namespace

std::unique_ptr<storage::CMemTransaction> CInfobase::CreateScratchTransaction() {
  auto scratch = std::make_unique<storage::CMemTransaction>();
  scratch->StartSubtransaction();
  return scratch;
}

// Creates a transaction that owns the connection to the file. The connection ends when the transaction is
// destroyed.
std::unique_ptr<CPageFileTransaction> CInfobase::Attach(CPageFileView& file, storage::TAV_OPENTYPE access) {
  std::unique_ptr<CPageFileTransaction> transaction;
  try {
    transaction = std::make_unique<CPageFileTransaction>(
        file, nullptr, CPageFileTransaction::Options{userName_, access, false, true});
  } catch (...) {
    file.Disconnect(std::min(access, file.GetAccess()));
    throw;
  }
  transaction->AddCacheNotifyClass(this);
  return transaction;
}

ENCRYPTIONINFO CInfobase::MakeSecurity(const std::string& passPhrase) const {
  ENCRYPTIONINFO security;
  security.passPhrase = passPhrase;
  common::ByteWriter rightsFields;
  rightsFields.WriteU32(rightsOptions_.kind);
  rightsFields.WriteU64(reinterpret_cast<uintptr_t>(rightsOptions_.session));
  rightsFields.WriteU32(session_.IsContentSession());
  std::copy(rightsFields.Get().begin(), rightsFields.Get().end(), security.rightsServerFields.begin());
  return security;
}

void CInfobase::Open(const std::string& path, const tagTAVOPENOPTIONSA& options, SrvLocateProc locate,
                     void* user) {
  path_ = path;
  userName_ = GetUserName();
  masterDepth_ = options.masterDepth;
  isAccessFixed_ = options.fixedAccess != 0;
  scratch_ = CreateScratchTransaction();

  const auto requestedAccess = options.access == 2   ? storage::kOpenForEditing
                               : options.access == 3 ? storage::kOpenWithoutItemLocks
                                                     : storage::kOpenForReading;
  const ENCRYPTIONINFO security = MakeSecurity(options.passPhrase);
  CPageFileView& view = CPageFileView::Connect(path, storage::kInfobaseFile, requestedAccess,
                                               {&security, {}, &rights_, &locale_});
  ownFile_ = Attach(view, std::min(requestedAccess, view.GetAccess()));
  file_ = base_ = ownFile_.get();
  if (view.IsShadow() && masterDepth_ != 1) OpenMasters(options, locate, user);
  StartTransactionLevels();
  UpdateReconcileNeeded();

  SetWordRule(ReadWordRule(*base_));  // a shadow uses the index of its master, so it needs the same word rule
  if (!FindSystemFields()) CException::Throw(TAV_FAILED, msg::kMissingTextField);
  log_ = std::make_unique<LogBinding>(GetLogDrivers(), path_, GetID());
  ReadSettings();
  if (!rights_.userName.empty()) SetSecuritySet(*this, rights_.userName);
}

void CInfobase::ReadSettings() {
  compression_ =
      static_cast<uint16_t>(storage::RegistryLongRetrieve(*working_, kCompressionValue).value_or(1));
  maxTumbler_ = storage::RegistryLongRetrieve(*working_, kMaxTumblerValue).value_or(1);
  const auto headings = storage::RegistryBinaryRetrieve(*working_, kHeadingValue);
  hasHeadings_ = headings && !headings->empty();
  UpdateWordRuleState();
}

// A shadow can always be changed, because it has an index of its own for the texts that it contains.
void CInfobase::UpdateWordRuleState() {
  hasUnknownWordRule_ = !IsNew() && !IsShadow() && ReadStoredWordRule(*file_) > kNewestWordRule;
}

// ---- The masters of a shadow. A master can be a shadow itself, so there may be a chain of masters.

void CInfobase::OpenMasters(const tagTAVOPENOPTIONSA& options, SrvLocateProc locate, void* user) {
  for (uint32_t depth = options.masterDepth;;) {
    CPageFileTransaction& shadow = *base_;
    const auto info = shadow.GetView().GetShadowInfo();
    if (!info) CException::Throw(TAV_FAILED, msg::kMissingMaster, {std::string()});
    masters_.push_back(ConnectMaster(*info, options.passPhrase, locate, user));
    base_ = masters_.back().get();
    shadow.SetMaster(base_);
    base_->StartSubtransaction();
    if (!base_->IsShadow() || --depth == 0) return;
  }
}

// Reports whether an opened file is the master. The path of the master is stored in the shadow and may lead
// to any file. Therefore, this function compares the IDs, and makes sure that the file isn't already open as
// a layer of this infobase.
bool CInfobase::IsMaster(const CPageFileView& view) const {
  for (storage::CTransaction* layer = file_; layer; layer = layer->GetMaster())
    if (&static_cast<CPageFileTransaction*>(layer)->GetView() == &view) return false;
  return view.GetIdentity().file == GetView().GetIdentity().file;
}

// Returns the first path at which to look for the master. If a folder with a master and its shadow was
// copied, the copied shadow belongs to the copied master next to it, but still contains the path of the
// original master. This function assumes that the shadow is a copy if the original folder contains a shadow
// with the same name and the same IDs, or if the original master doesn't exist, for example because the copy
// is on another computer.
std::string CInfobase::FindMaster(const storage::ShadowInfo& info) const {
  const auto replaceFileName = [](const std::string& path, const std::string& other) {
    return platform::GetDir(path) + '/' + platform::GetFileName(other);
  };
  CPageFileView& view = GetView();
  const std::string original = replaceFileName(info.masterPath, view.GetPath());
  const bool isCopy =
      !view.GetFile().IsSameFile(original) && view.ReadFileIdentity(original) == view.GetIdentity();
  if (!isCopy && access(info.masterPath.c_str(), F_OK) == 0) return info.masterPath;
  const std::string copiedMaster = replaceFileName(view.GetPath(), info.masterPath);
  if (HasSameFileId(view, copiedMaster)) return copiedMaster;
  return isCopy ? info.masterPath : FindMovedMaster(view, info.masterPath).value_or(info.masterPath);
}

std::string CInfobase::GetMasterPath() {
  if (!masters_.empty()) return masters_.front()->GetFilePath();
  const auto info = GetView().GetShadowInfo();
  return info ? FindMaster(*info) : std::string();
}

std::unique_ptr<CPageFileTransaction> CInfobase::ConnectMaster(const storage::ShadowInfo& info,
                                                               const std::string& passPhrase,
                                                               SrvLocateProc locate, void* user) {
  const STAVID master = MakeInfobaseID({GetView().GetIdentity().file, info.masterReplica});
  char path[TAV_PATH_SIZE] = {};
  const std::string first = FindMaster(info);
  first.copy(path, sizeof path - 1);
  // If `FindMaster` found a copy of the master, this copy may not be complete yet, for example because it is
  // still being downloaded. Outside the shadow's folder, it may also be an old copy, while the current
  // edition is on a USB drive that isn't plugged in. Saving would permanently connect the shadow to the old
  // copy. In both cases, the path that is stored in the shadow is tried next.
  bool mayBeWrongCopy = first != info.masterPath;
  const uint32_t minVersion =
      platform::GetDir(first) == platform::GetDir(GetView().GetPath()) ? 0 : info.masterVersion;
  uint32_t attempt = 0;
  const auto mustGiveUp = [&] {
    if (std::exchange(mayBeWrongCopy, false)) {
      path[info.masterPath.copy(path, sizeof path - 1)] = 0;
      --attempt;
      return false;
    }
    path[sizeof path - 1] = 0;
    return !locate || locate(user, &master, nullptr, attempt, path, nullptr) != 0;
  };

  ENCRYPTIONINFO security = MakeSecurity("");
  for (;; ++attempt) {
    try {
      storage::TAVUSERSESSIONRIGHTS rights;
      CPageFileView& view = CPageFileView::Connect(path, storage::kInfobaseFile, storage::kOpenForReading,
                                                   {&security, {}, &rights, nullptr});
      const bool isWrongCopy =
          mayBeWrongCopy && (view.GetSize() < view.GetFileSizeInPages() || view.GetVersion() < minVersion);
      if (IsMaster(view) && !isWrongCopy) {
        auto transaction = Attach(view, storage::kOpenForReading);
        if (view.IsRightsManaged() && !rights.granted)
          rights_ = {rights.privileges, rights.privileges, rights.userName, false};
        return transaction;
      }
      view.Disconnect(storage::kOpenForReading);
    } catch (const CException& failure) {
      if (failure.GetCode() == TAV_REFUSED || failure.GetCode() == TAV_CHANGED) throw;
      if (failure.GetCode() == TAV_PASS_PHRASE && security.passPhrase.empty() && !passPhrase.empty()) {
        security.passPhrase = passPhrase;
        --attempt;
        continue;
      }
      if (!(mayBeWrongCopy && failure.GetCode() == TAV_PASS_PHRASE) && !mustGiveUp()) continue;
      // The code TAV_PASS_PHRASE makes the client ask the user for the master's pass phrase again. This is
      // only possible if the shadow has no pass phrase of its own. Most shadows have none.
      const bool canAskForPassPhrase = failure.GetCode() == TAV_PASS_PHRASE && GetProtectionFlags(*this) == 0;
      if (!security.passPhrase.empty())
        CException::Throw(canAskForPassPhrase ? TAV_PASS_PHRASE : TAV_FAILED, msg::kMasterPassPhraseDiffers,
                          {path});
      if (failure.GetCode() == TAV_PASS_PHRASE)
        CException::Throw(TAV_PASS_PHRASE, msg::kMasterNeedsPassPhrase, {path});
      if (attempt < kMaxAttempts) continue;
      if (!IsMissing(path)) throw CException(TAV_FAILED, failure.GetText());
      CException::Throw(TAV_FAILED, msg::kMissingMaster, {path});
    }
    if (mustGiveUp()) CException::Throw(TAV_FAILED, msg::kMissingMaster, {path});
  }
}

}  // namespace engine
