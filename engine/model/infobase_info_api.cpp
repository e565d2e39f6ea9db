// Entry points that return information about an open infobase, or change its settings.
#include <cstring>

#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/global_engine_state.h"
#include "engine/model/infobase_access_mode_restorer.h"
#include "engine/model/protection_flags.h"
#include "engine/model/revision_author_and_date.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "engine/storage/infobase_file/record_and_field_locks.h"
#include "language/enu/strings.h"

using common::CException;
using common::CopyErrorText;
using engine::CInfobase;
using engine::RunForChanging;
using engine::RunForReading;

namespace {

constexpr size_t kMaxLogMask = 24;
// Also includes the extension: \".LCK\" leaves 19 characters for the caller's path.
constexpr size_t kMaxLockMask = 23;

// Returns an empty text if the value is missing. The value ends at its first null character or, if
// it has none, at its last byte.
std::string ReadText(CInfobase& infobase, std::string_view name) {
  const auto value = storage::RegistryBinaryRetrieve(infobase.GetWorkingTransaction(), name);
  if (!value) return {};
  const std::string text(value->begin(), value->end());
  return text.substr(0, text.find('\0'));
}

// Clears the whole field first, so no old bytes remain after a shorter text. Longer texts are cut
// off silently to leave room for the terminating null: a field of 4 receives \"abc\" from
// \"abcde\".
template <size_t N>
void PutText(char (&field)[N], const std::string& text) {
  std::memset(field, 0, N);
  text.copy(field, N - 1);
}

// Removes the extension if the last part of the path has one.
std::string GetControlPath(const std::string& mask) {
  // Separators are searched together with the dot, so that a dot in a folder name isn't taken for
  // an extension. \"a.b/LAW\" stays as it is, while \"a.b/LAW.LCK\" becomes \"a.b/LAW\".
  const size_t end = mask.find_last_of(".:/\\");
  return end != std::string::npos && mask[end] == '.' ? mask.substr(0, end) : mask;
}

// Changes the names of the lock file and the undo files. This is not possible while there are unsaved
// changes, because other programs would not find the current undo file and item locks under the new names.
void SetControlFileMasks(CInfobase& infobase, const std::string& log, const std::string& lock) {
  // A new infobase has never been saved, so requiring saved changes would always refuse it.
  if (!infobase.IsNew()) {
    infobase.CheckIsSaved();
    infobase.Rollback();
  }
  // Must be declared before the access changes, so that its destructor also runs if one of the
  // checks below throws.
  const engine::InfobaseAccessModeRestorer access(infobase);
  infobase.PrepareExclusiveOperation();
  // The question marks are counted anywhere in the mask. The extension that
  // Srv_SetControlFilePaths appends already supplies the required three.
  if (std::count(log.begin(), log.end(), '?') < 3 || log.size() > kMaxLogMask)
    CException::Throw(TAV_FAILED, msg::kInvalidLogMask, {log});
  if (lock.size() < 2 || lock.size() > kMaxLockMask)
    CException::Throw(TAV_FAILED, msg::kInvalidLockMask, {lock});
  storage::CPageFileView& view = infobase.GetView();
  for (const std::string& mask : {lock, log}) storage::AllowControlFolder(view.GetPath(), mask);
  // Both names are resolved before the old lock file is deleted. If this throws, the current names
  // and lock file stay in use.
  storage::ResolveControlFile(view.GetPath(), lock, storage::ControlFile::kLock,
                              storage::ControlFilePurpose::kEditing);
  storage::ResolveControlFile(view.GetPath(), log, storage::ControlFile::kUndo,
                              storage::ControlFilePurpose::kEditing);
  // Delete the current lock file, because nobody would find it any more.
  if (storage::ItemLocks* locks = view.GetItemLocks()) locks->Delete();
  view.SetControlFileMasks(&lock, &log);
}

// Shadows are refused, and bit 0 of the protection flags must be set: 1 and 3 pass, 0 and 2 don't.
void CheckMayBeManaged(CInfobase& infobase) {
  if (infobase.IsShadow()) CException::Throw(TAV_FAILED, msg::kShadowWithoutRightsManager);
  if (!(GetProtectionFlags(infobase) & 1)) CException::Throw(TAV_FAILED, msg::kRightsNeedPassPhrase);
}

}  // namespace

int32_t Srv_GetInfo(tagSRVTAV* infobaseHandle, tagBRIXASRVINFO* info, uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    // The caller must set `size` before the call, and it must match exactly.
    if (!info || info->size != sizeof *info) CException::Throw(TAV_FAILED, msg::kInvalidData);
    // The result is collected in a local structure and copied at the end, so an exception leaves
    // the caller's structure unchanged. Fields that aren't set, such as the master's path for an
    // infobase that isn't a shadow, are zero.
    tagBRIXASRVINFO found{};
    found.size = sizeof found;
    found.infobaseVersion = engine::kServerVersion;
    found.id = infobase.GetID();
    found.defaultPartition = infobase.GetDefaultPartition();
    PutText(found.locator, infobase.GetPath());
    if (infobase.IsShadow()) PutText(found.masterLocator, infobase.GetMasterPath());
    PutText(found.revisionDate, engine::ExpandYear(ReadText(infobase, engine::kRevisionDateValue)));
    found.isWriteable = infobase.CanWrite();
    // An older master takes precedence over the plain yes or no of IsReconcileNeeded, so callers
    // must expect a third value here.
    found.isReconcileNeeded =
        infobase.IsMasterOlderThanExpected() ? uint32_t{TAV_MASTER_IS_OLDER} : infobase.IsReconcileNeeded();
    found.isOpenedAsOwner = infobase.GetRights().granted;
    found.isRightsManaged = infobase.GetView().IsRightsManaged();
    PutText(found.localeName, infobase.GetLanguageInfo().GetFile());
    found.locale = infobase.GetLocale();
    found.codePage = infobase.GetLanguageInfo().GetCodePage();
    *info = found;
  });
}

// The only function here that uses RunForChanging. The other two setters use RunForReading and
// call PrepareExclusiveOperation themselves.
int32_t Srv_SetInfo(tagSRVTAV* infobaseHandle, const tagTAVID* defaultPartition, uint32_t* changeVersion,
                    char* error) {
  return RunForChanging(infobaseHandle, changeVersion, error,
                        [&](CInfobase& infobase) { infobase.SetDefaultPartition(defaultPartition); });
}

int32_t Srv_GetOptions(tagSRVTAV* infobaseHandle, tagTAVCREATEOPTIONSA* create, tagTAVOPENOPTIONSA* open,
                       uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    // Either structure may be null, and then it is skipped.
    if (create) {
      create->flags = infobase.GetCreateFlags();
      create->compression = infobase.GetCompression();
      create->master = nullptr;
      PutText(create->language, ReadText(infobase, engine::kLanguageValue));
      std::memset(create->text, 0, sizeof create->text);
      const uint16_t protection = GetProtectionFlags(infobase);
      // Protection flags of 1 are returned as 1 and flags of 3 as 2. All others give 0.
      create->encryption = protection == 1 ? 1 : protection == 3 ? 2 : 0;
    }
    if (open) {
      const storage::TAV_OPENTYPE access = infobase.GetFileTransaction().GetAccess();
      open->masterDepth = infobase.GetMasterDepth();
      // Depends on the order of the TAV_OPENTYPE values: reading gives 1, other modes up to
      // kOpenAsSoleWriter give 2, and higher ones give 3.
      open->access = access == storage::kOpenForReading ? 1 : access <= storage::kOpenAsSoleWriter ? 2 : 3;
      open->fixedAccess = infobase.IsAccessModeFixed();
      // The pass phrase is not returned; its field is only cleared.
      std::memset(open->passPhrase, 0, sizeof open->passPhrase);
      // A caller may pass a shorter structure that ends before `reserved`. Writing this field
      // without checking `size` would then overwrite memory after the structure.
      if (open->size > offsetof(tagTAVOPENOPTIONSA, reserved)) open->reserved = 0;
    }
  });
}

int32_t Srv_GetControlFilePaths(tagSRVTAV* infobaseHandle, char* logPath, char* lockPath,
                                uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    const auto masks = infobase.GetView().GetControlFileMasks();
    // Removes the extension that Srv_SetControlFilePaths adds, so a path that was set as \"LAW\"
    // is returned as \"LAW\". Both buffers need TAV_PATH_SIZE bytes.
    CopyErrorText(GetControlPath(masks.undo), logPath, TAV_PATH_SIZE);
    CopyErrorText(GetControlPath(masks.lock), lockPath, TAV_PATH_SIZE);
  });
}

int32_t Srv_SetControlFilePaths(tagSRVTAV* infobaseHandle, const char* logPath, const char* lockPath,
                                uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    // Both paths are required, so to change just one, pass the current value of the other.
    if (!logPath || !lockPath) CException::Throw(TAV_FAILED, msg::kInvalidData);
    SetControlFileMasks(infobase, std::string(logPath) + ".???", std::string(lockPath) + ".LCK");
  });
}

// Reads the old data only after locking the header region, so that changes by others are not lost.
int32_t Srv_SetRightsManagerData(tagSRVTAV* infobaseHandle, const char* name, const void* data,
                                 uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    if (!name || !data) CException::Throw(TAV_FAILED, msg::kInvalidData);
    CheckMayBeManaged(infobase);
    const engine::InfobaseAccessModeRestorer access(infobase);
    infobase.PrepareExclusiveOperation(msg::kCannotOpenToWrite);
    storage::CPageFileView& view = infobase.GetView();
    // The lock is held until the lambda ends, after SetInfo. Being declared after `access`, it is
    // released before the access mode is restored.
    const auto lock = view.LockRegion(storage::kInfoRegion);
    storage::InfoBlock info = view.GetInfo();
    // Clears the old name, because a shorter new one would otherwise leave its end behind.
    info.rightsManager = {};
    // A name that is longer than the array is cut off, and one that fills it is stored without a
    // terminating null.
    std::copy_n(name, strnlen(name, info.rightsManager.size()), info.rightsManager.begin());
    // There is no length parameter: `data` must point to at least as many bytes as `rightsData`
    // holds.
    std::memcpy(info.rightsData.data(), data, info.rightsData.size());
    view.SetInfo(info);
  });
}

int32_t Srv_GetRightsManagerData(tagSRVTAV* infobaseHandle, char* name, void* data, uint32_t* changeVersion,
                                 char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    if (!name || !data) CException::Throw(TAV_FAILED, msg::kInvalidData);
    CheckMayBeManaged(infobase);
    const storage::InfoBlock info = infobase.GetView().GetInfo();
    // Copies the whole arrays, whatever the length of the name, so both buffers must be as large
    // as the fields. A name that fills its field arrives without a terminating null.
    std::memcpy(name, info.rightsManager.data(), info.rightsManager.size());
    std::memcpy(data, info.rightsData.data(), info.rightsData.size());
  });
}
