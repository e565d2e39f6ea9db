#include "dialogs/links/embedded_file_links.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <map>

#include "common/cryptography.h"
#include "common/infobase_locator.h"
#include "controls/embedded_file_opening_api.h"
#include "dialogs/links/link_target_dialogs.enu.h"
#include "dialogs/links/linked_infobase_lookup.h"
#include "dialogs/links/mime_type_lookup.h"
#include "platform/code_page.h"
#include "platform/file_replacement.h"
#include "platform/path.h"
#include "platform/temp_folder.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"
#include "uikit/progress/progress_dialog.enu.h"
#include "uikit/progress/progress_dialog.h"

namespace dialogs {
namespace {

using uikit::Brevio_Fail;
using uikit::CheckManagerResult;

constexpr uint32_t kChunkSize = 8192;
constexpr size_t kMaxFileNameLength = 200;  // in bytes; leaves room for the longer name of the temporary copy

uint64_t ToStoredTime(const timespec& time) {
  constexpr int64_t kSecondsFrom1601To1970 = 11'644'473'600, kTicksPerSecond = 10'000'000;
  return static_cast<uint64_t>((time.tv_sec + kSecondsFrom1601To1970) * kTicksPerSecond + time.tv_nsec / 100);
}

bool FailAsCanceled() {
  uikit::Brevio_SetError({});
  return false;
}

bool FailToRead(const std::string& path) {
  return Brevio_Fail(msg::kCannotReadFile, {path});
}

bool FailToWrite(const std::string& path) {
  return Brevio_Fail(msg::kCannotWriteFile, {path});
}

using TimeProperty = std::array<uint8_t, 8>;

// Returns the time when the file was stored (the property "TME"), or nullopt if the object doesn't have this
// property.
std::optional<TimeProperty> ReadStoredTime(tagTAV* infobase, const tagTAVID& object) {
  TimeProperty time{};
  uint32_t read = 0;
  const bool exists = Tav_ReadPropertyA(infobase, &object, kObjectProperty, "TME", time.data(), time.size(),
                                        &read) == TAV_OK &&
                      read == time.size();
  return exists ? std::optional(time) : std::nullopt;
}

uint32_t GetObjectSize(tagTAV* infobase, const tagTAVID& id) {
  uint32_t size = 0;
  tagTAVOBJECT* object = nullptr;
  if (Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &object) != TAV_OK) return 0;
  Tav_GetObjectSize(object, &size);
  Tav_CloseObject(object);
  return size;
}

// Reports whether the infobase is encrypted or rights-managed. A shadow (a separate file with a reader's
// changes) is protected if its master is, or if the master can't be opened without a pass phrase.
bool IsProtected(tagTAV* infobase) {
  tagTAVCREATEOPTIONSA made;
  TAV_INIT(made);
  uint32_t isRightsManaged = 0;
  if (Tav_GetOptionsA(infobase, &made, nullptr) != TAV_OK || made.encryption != 0 ||
      Tav_IsRightsManaged(infobase, &isRightsManaged) != TAV_OK || isRightsManaged)
    return true;

  char locator[TAV_PATH_SIZE] = "";
  if (Tav_GetMasterUILA(infobase, locator) != TAV_OK || !*locator) return false;
  tagTAVOPENOPTIONSA options;
  TAV_INIT(options);
  options.access = options.fixedAccess = 1;  // opens the master for reading only
  tagTAV* opened = nullptr;
  if (Tav_OpenInfobaseA(Tav_GetInfobaseSession(infobase), locator, &options, &opened) != TAV_OK) return true;
  const OtherInfobase master(opened);
  return IsProtected(opened);
}

// The temporary folders for files that are opened from protected infobases.
std::map<tagTAV*, platform::TempFolder>& GetPrivateFolders() {
  static auto* folders = new std::map<tagTAV*, platform::TempFolder>;
  return *folders;
}

bool CreateFolder(const std::string& path) {
  return mkdir(path.c_str(), S_IRWXU) == 0 || errno == EEXIST;
}

// Returns the folder in the user's cache that contains copies of files from infobases. The copies are kept so
// that they can be reused. Like the next two functions, returns an empty string if the folder can't be
// created.
std::string CreateCacheFolder() {
  const char* cache = getenv("XDG_CACHE_HOME");
  const char* home = getenv("HOME");
  const std::string folder = cache && *cache == '/' ? cache
                             : home && *home == '/' ? std::string(home) + "/.cache"
                                                    : "";
  const std::string own = folder + "/brixa";
  return !folder.empty() && CreateFolder(folder) && CreateFolder(own) ? own : "";
}

std::string CreatePrivateFolder(tagTAV* infobase) {
  platform::TempFolder& folder = GetPrivateFolders()[infobase];
  return folder.Create() == 0 ? folder.GetPath() : "";
}

// Returns the folder for the copy of this object, which only the current user can access. Its name depends on
// the infobase and on the object's ID, size and time. The ID isn't enough, because the next edition of an
// infobase may have the same file name, but contain different objects with the same IDs.
std::string CreateCopyFolder(tagTAV* infobase, const tagTAVID& object, bool isPrivate) {
  std::string folder = isPrivate ? CreatePrivateFolder(infobase) : CreateCacheFolder();
  char locator[TAV_PATH_SIZE] = "";
  std::string path;
  common::ByteWriter identity;
  if (folder.empty() || Tav_GetUILA(infobase, locator) != TAV_OK ||
      !platform::GetFullPath(std::string(common::SplitUIL(locator).path), &path))
    return {};
  for (const uint32_t word :
       {object.serial, object.second, object.replicaLow, object.replicaHigh, GetObjectSize(infobase, object)})
    identity.WriteU32(word);
  identity.Append(ReadStoredTime(infobase, object).value_or(TimeProperty{}));
  identity.Append(path);
  common::MD5Digest digest;
  if (!common::ComputeMD5({identity.Get()}, &digest)) return {};
  folder += '/';
  for (const uint8_t byte : digest) folder += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
  return CreateFolder(folder) ? folder : "";
}

// Reports whether a copy of this object already exists and can be reused, even if the user has changed it.
// Copies from different editions of the infobase are in different folders, whose names depend on the time
// when the object was stored. If this time is unknown, the copy may come from another edition, so it isn't
// reused.
bool IsCopyCurrent(tagTAV* infobase, const tagTAVID& object, const std::string& path) {
  return ReadStoredTime(infobase, object) && access(path.c_str(), F_OK) == 0;
}

bool ObjectToFile(tagTAVOBJECT* object, const std::string& path, bool isPrivate,
                  uikit::tagPROGRESSBAR* progress) {
  platform::FileReplacement copy;
  if (isPrivate) unlink(path.c_str());
  // Changes to a private copy would be lost when the copy is deleted. The copy is therefore read-only, so
  // that programs ask for another file name when the user saves changes.
  const mode_t mode = isPrivate ? S_IRUSR : S_IRUSR | S_IWUSR;
  if (copy.Begin(path) != 0 || chmod(copy.GetPath().c_str(), mode) != 0) return FailToWrite(path);
  uint64_t at = 0;
  const auto write = [&](std::string_view chunk, uint32_t percent) {
    if (!copy.GetFile().WriteAt(at, chunk.data(), chunk.size())) return FailToWrite(path);
    at += chunk.size();
    return uikit::ProgressStatusPercent(progress, percent) || FailAsCanceled();
  };
  return ReadObjectInChunks(object, write) && (copy.Commit() == 0 || FailToWrite(path));
}

bool FileToObject(platform::CFile& file, tagTAVOBJECT* object, uikit::tagPROGRESSBAR* progress) {
  const uint64_t size = file.GetSize();
  if (file.SystemError() != 0) return FailToRead(file.GetPath());
  char chunk[kChunkSize];
  for (uint64_t at = 0; at < size;) {
    const auto count =
        static_cast<uint32_t>(file.ReadAt(at, chunk, std::min<uint64_t>(sizeof chunk, size - at)));
    if (count == 0) return FailToRead(file.GetPath());
    if (!CheckManagerResult(Tav_WriteObject(object, chunk, count))) return false;
    at += count;
    if (!uikit::ProgressStatusPercent(progress, static_cast<uint32_t>(at * 100 / size)))
      return FailAsCanceled();
  }
  return true;
}

bool ExtractFile(ZWND owner, tagTAV* infobase, const tagTAVID& id, const std::string& path, bool isPrivate) {
  const uikit::Progress progress = uikit::StartProgressDialog(
      owner, nullptr, uikit::FormatResourceString(msg::kWritingFile, {platform::GetFileName(path)}),
      uikit::FastString(msg::kOpenFile));
  if (!progress) return Brevio_Fail(msg::kCannotShowProgress);
  tagTAVOBJECT* object = nullptr;
  if (!CheckManagerResult(Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &object))) return false;
  const bool copied = ObjectToFile(object, path, isPrivate, progress.get());
  Tav_CloseObject(object);
  return copied;
}

bool WriteProperties(tagTAV* infobase, const tagTAVID& id, const std::string& name, const std::string& path) {
  const auto write = [&](const char* property, const void* value, size_t size) {
    return CheckManagerResult(
        Tav_WritePropertyA(infobase, &id, kObjectProperty, property, value, static_cast<uint32_t>(size)));
  };
  timespec now{};
  clock_gettime(CLOCK_REALTIME, &now);
  uint8_t time[8];
  common::StoreLittleEndian(time, ToStoredTime(now));
  const std::string type = GetFileType(path).name;
  return write("NME", name.c_str(), name.size() + 1) && write("TYP", type.c_str(), type.size() + 1) &&
         write("TME", time, sizeof time);
}

}  // namespace

bool Data_ExecuteLink(ZWND owner, tagTAV* infobase, const tagTAVID& object) {
  const auto fail = [] {
    return *uikit::Brevio_GetError() &&
           Brevio_Fail(msg::kCannotOpenLinkedFile, {std::string(uikit::Brevio_GetError())});
  };
  const std::optional<std::string> name = Data_GetFileName(infobase, object);
  if (!name) return Brevio_Fail(msg::kCannotOpenLinkedFile, {uikit::FastString(msg::kMissingOrDamaged)});
  const bool isPrivate = IsProtected(infobase);
  const std::string folder = CreateCopyFolder(infobase, object, isPrivate);
  if (folder.empty())
    return Brevio_Fail(msg::kCannotOpenLinkedFile, {uikit::FastString(msg::kNoFolderInCache)});
  const std::string path = folder + '/' + *name;
  if (!IsCopyCurrent(infobase, object, path) && !ExtractFile(owner, infobase, object, path, isPrivate))
    return fail();
  const int32_t result = ZrCtrl_OpenStoredFile(owner, infobase, path.c_str());
  return result == ZRCTRL_CANCELLED ? FailAsCanceled() : uikit::CheckControlResult(result) || fail();
}

void Data_DeletePrivateCopies(tagTAV* infobase) {
  GetPrivateFolders().erase(infobase);
}

std::string GetObjectName(const std::string& path) {
  const std::string file = platform::GetFileName(path);
  return (platform::IsUtf8(file) ? platform::FromUtf8(file) : file).substr(0, TAV_NAME_SIZE - 1);
}

bool Data_AddFile(ZWND owner, tagTAV* infobase, const std::string& path, const std::string& name) {
  platform::CFile file;
  if (file.TryOpen(platform::kOpenShared | platform::kOpenSequential, path) != 0) return FailToRead(path);
  if (file.GetSize() > UINT32_MAX) return Brevio_Fail(msg::kFileIsTooLarge, {path});
  const uikit::Progress progress =
      uikit::StartProgressDialog(owner, nullptr, uikit::FormatResourceString(msg::kReadingFile, {path}),
                                 uikit::FastString(msg::kAddFile));
  if (!progress) return Brevio_Fail(msg::kCannotShowProgress);
  tagTAVID id{};
  tagTAVOBJECT* object = nullptr;
  if (!CheckManagerResult(
          Tav_CreateObjectA(infobase, kDataClass, name.c_str(), TAVOBJECT_REPLACE, nullptr, &id, &object)))
    return false;
  const bool copied = FileToObject(file, object, progress.get());
  const int32_t closed = Tav_CloseObject(object);
  if (copied && CheckManagerResult(closed) && WriteProperties(infobase, id, name, path)) return true;
  Tav_DestroyObjectA(infobase, kDataClass, name.c_str());
  return false;
}

std::optional<std::string> Data_GetFileName(tagTAV* infobase, const tagTAVID& object) {
  char stored[TAV_PATH_SIZE + 1] = "";
  if (IsNone(object) || Tav_ReadPropertyA(infobase, &object, kObjectProperty, "NME", stored,
                                          sizeof stored - 1, nullptr) != TAV_OK)
    return std::nullopt;
  const auto asUtf8 = [](const std::string& text) {
    return platform::IsUtf8(text) ? text : platform::ToUtf8(text);
  };
  // Long names are shortened at the beginning, because the extension at the end determines the file type.
  std::string name = MakeSafeFileName(stored);
  while (asUtf8(name).size() > kMaxFileNameLength) name.erase(0, 1);
  return MakeSafeFileName(asUtf8(name));
}

bool ReadObjectInChunks(tagTAVOBJECT* object,
                        const std::function<bool(std::string_view, uint32_t)>& handleChunk) {
  uint32_t size = 0;
  if (!CheckManagerResult(Tav_GetObjectSize(object, &size))) return false;
  char chunk[kChunkSize];
  for (uint32_t at = 0, read = 0; at < size; at += read) {
    if (!CheckManagerResult(Tav_ReadObject(object, chunk, std::min(kChunkSize, size - at), &read)))
      return false;
    if (read == 0) return Brevio_Fail(msg::kMissingOrDamaged);
    if (!handleChunk({chunk, read}, static_cast<uint32_t>((uint64_t{at} + read) * 100 / size))) return false;
  }
  return true;
}

}  // namespace dialogs
