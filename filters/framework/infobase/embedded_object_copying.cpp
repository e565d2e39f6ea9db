/*
 * Moves the bytes of objects between an infobase, memory and files. Reading goes through
 * ReadPieces, which passes limited pieces to a callback that collects, compares or writes them. In
 * the other direction, FileToObject fills a new object piece by piece, while ReplaceObject
 * overwrites an existing one with a single write. An OpenObject owns the open handle, so early
 * returns close it. Functions that take a FilterErrorLogger turn most manager errors into TFERR
 * codes, while the others return the manager's codes unchanged.
 */
#include "filters/framework/infobase/embedded_object_copying.h"

#include <algorithm>
#include <functional>
#include <memory>

#include "filters/framework/infobase/adding_items_with_unique_names.h"
#include "filters/framework/infobase/properties_and_name_lists.h"
#include "filters/framework/infobase/strings.enu.h"
#include "filters/kit/strings.enu.h"
#include "platform/file.h"

namespace framework::infobase {
namespace {

// 1 MiB. Limits the memory needed for large objects and files.
constexpr size_t kPieceSize = 1 << 20;

// Closes the object automatically after reading or a failed write. After a successful write, close it
// explicitly, and check the result.
using OpenObject = std::unique_ptr<tagTAVOBJECT, decltype(&Tav_CloseObject)>;

// Leaves `object` unchanged on failure, so callers can return at once.
int32_t Open(tagTAV* infobase, const tagTAVID& id, uint32_t mode, OpenObject* object) {
  tagTAVOBJECT* opened = nullptr;
  const int32_t result = Tav_OpenObject(infobase, &id, mode, &opened);
  if (result == TAV_OK) object->reset(opened);
  return result;
}

// Writing nothing succeeds without calling the manager. The size is passed as 32 bits, so `bytes`
// must be shorter than 4 GiB.
int32_t Write(const OpenObject& object, std::string_view bytes) {
  return bytes.empty() ? TAV_OK
                       : Tav_WriteObject(object.get(), bytes.data(), static_cast<uint32_t>(bytes.size()));
}

// Reads an object in pieces and passes them to `processPiece`. Stops if `processPiece` doesn't return 0, and
// returns its result.
int32_t ReadPieces(tagTAV* infobase, const tagTAVID& id, size_t maxSize,
                   const std::function<int32_t(std::string_view)>& processPiece) {
  OpenObject object(nullptr, Tav_CloseObject);
  uint32_t size = 0;
  if (const int32_t result = Open(infobase, id, TAVOBJECT_DIRECT, &object)) return result;
  if (const int32_t result = Tav_GetObjectSize(object.get(), &size)) return result;
  std::string piece;
  // An object of 2.5 MiB arrives as pieces of 1, 1 and 0.5 MiB. An empty object, or a `maxSize` of
  // 0, never calls `processPiece` and returns TAV_OK.
  for (size_t left = std::min<size_t>(size, maxSize); left > 0; left -= piece.size()) {
    piece.resize(std::min(left, kPieceSize));
    uint32_t read = 0;
    if (const int32_t result =
            Tav_ReadObject(object.get(), piece.data(), static_cast<uint32_t>(piece.size()), &read))
      return result;
    // A short read is an error, because the caller would otherwise take incomplete bytes for the
    // whole object.
    if (read != piece.size()) return TAV_END_OF_DATA;
    if (const int32_t result = processPiece(piece)) return result;
  }
  return TAV_OK;
}

// Makes the target's properties match in two passes: the first removes those that the source
// doesn't have, and the second writes those that it has. Stops at the first error.
int32_t CopyProperties(const Properties& source, const Properties& target) {
  for (const std::string& name : target.ListNames()) {
    if (source.Size(name.c_str())) continue;
    if (const int32_t result = target.Destroy(name.c_str())) return result;
  }
  for (const std::string& name : source.ListNames()) {
    // A property that is listed but can't be read ends the copying with TAV_FAILED instead of
    // being left out silently.
    const std::optional<std::string> value = source.Read(name.c_str());
    if (const int32_t result = value ? target.Write(name.c_str(), *value) : TAV_FAILED) return result;
  }
  return TAV_OK;
}

// Gives a missing file its own message and code, so that callers can tell it from a file that
// exists but can't be opened.
int32_t OpenSource(const FilterErrorLogger& host, const char* path, platform::CFile& file) {
  const int error = file.TryOpen(platform::kOpenSequential, NullToEmpty(path));
  if (error == 0) return 0;
  if (error == platform::kFileNotFound || error == platform::kPathNotFound) {
    host.Log(msg::kFileNotFound, path);
    return TFERR_NOT_FOUND;
  }
  host.LogFileError(msg::kCannotOpenForReading, path, error);
  return TFERR_FILE;
}

int32_t ReadFilePiece(const FilterErrorLogger& host, platform::CFile& file, uint64_t offset, size_t count,
                      std::string* piece) {
  piece->resize(count);
  // A count of 0 succeeds without reading, which is how an empty file gives an empty piece. Fewer
  // bytes than requested is an error.
  if (count == 0 || file.ReadAt(offset, piece->data(), count) == count) return 0;
  host.LogFileError(msg::kCannotReadFile, file.GetPath(), file.SystemError());
  return TFERR_FILE;
}

// Takes over the open object and closes it on every path.
int32_t FillFromFile(const FilterErrorLogger& host, platform::CFile& file, size_t skippedBytes,
                     OpenObject object) {
  const uint64_t size = file.GetSize();
  std::string piece;
  // With 250 bytes and 100 skipped, one piece of 150 bytes is read from offset 100. If the file
  // isn't longer than the skipped part, the object stays empty, and this is a success.
  for (uint64_t offset = skippedBytes; offset < size; offset += piece.size()) {
    if (const int32_t error =
            ReadFilePiece(host, file, offset, std::min<uint64_t>(size - offset, kPieceSize), &piece))
      return error;
    if (Write(object, piece) != TAV_OK) return host.LogFailure(TFERR_GENERAL, msg::kManagerError);
  }
  // `release` gives up ownership first, so that the destructor doesn't close the object a second
  // time.
  return Tav_CloseObject(object.release()) == TAV_OK ? 0 : host.LogFailure(TFERR_GENERAL, msg::kManagerError);
}

}  // namespace

// After an error, `bytes` holds the pieces that were read before it.
int32_t ReadObject(tagTAV* infobase, const tagTAVID& id, std::string* bytes, size_t maxSize) {
  bytes->clear();
  return ReadPieces(infobase, id, maxSize, [&](std::string_view piece) {
    bytes->append(piece);
    return TAV_OK;
  });
}

bool HasFileContent(tagTAV* infobase, const tagTAVID& id, const char* path, size_t skippedBytes) {
  platform::CFile file;
  // A file that can't be opened counts as different.
  if (file.TryOpen(platform::kOpenShared | platform::kOpenSequential, NullToEmpty(path)) != 0) return false;
  uint64_t offset = skippedBytes;
  std::string bytes;
  const int32_t result = ReadPieces(infobase, id, SIZE_MAX, [&](std::string_view piece) {
    bytes.resize(piece.size());
    const bool isSame = file.ReadAt(offset, bytes.data(), bytes.size()) == bytes.size() && bytes == piece;
    offset += piece.size();
    // Any result other than 0 would do here. It makes ReadPieces stop at the first difference.
    return isSame ? TAV_OK : TAV_END_OF_DATA;
  });
  // The file must also end where the object ends. With 4 bytes skipped and an object of 10 bytes,
  // `offset` ends at 14, so a file of 20 bytes doesn't match even if the compared bytes do.
  return result == TAV_OK && offset == file.GetSize();
}

int32_t ReplaceObject(tagTAV* infobase, const tagTAVID& id, std::string_view bytes) {
  OpenObject object(nullptr, Tav_CloseObject);
  if (const int32_t result = Open(infobase, id, TAVOBJECT_REPLACE, &object)) return result;
  if (const int32_t result = Write(object, bytes)) return result;
  return Tav_CloseObject(object.release());
}

int32_t CreateEmptyObject(tagTAV* infobase, const char* className, const char* name, tagTAVID* id) {
  tagTAVOBJECT* object = nullptr;
  const int32_t result =
      Tav_CreateObjectA(infobase, className, name, TAVOBJECT_REPLACE, nullptr, id, &object);
  // The manager returns the new object open, so it has to be closed even though nothing is
  // written.
  return result != TAV_OK ? result : Tav_CloseObject(object);
}

// Reads the whole source before opening the target, because the target would lose its old bytes if reading
// failed after that.
int32_t CopyObject(tagTAV* infobase, const tagTAVID& source, const tagTAVID& target) {
  std::string bytes;
  if (const int32_t result = ReadObject(infobase, source, &bytes)) return result;
  if (const int32_t result = ReplaceObject(infobase, target, bytes)) return result;
  return CopyProperties(Properties(infobase, source), Properties(infobase, target));
}

int32_t ReadFileHead(const FilterErrorLogger& host, const char* path, size_t maxSize, std::string* bytes) {
  platform::CFile file;
  if (const int32_t error = OpenSource(host, path, file)) return error;
  // A file shorter than `maxSize` is read whole, without an error.
  return ReadFilePiece(host, file, 0, std::min<uint64_t>(file.GetSize(), maxSize), bytes);
}

int32_t FileToObject(const FilterErrorLogger& host, tagTAV* infobase, const char* path, size_t skippedBytes,
                     const char* className, const char* name, tagTAVID* id) {
  platform::CFile file;
  if (const int32_t error = OpenSource(host, path, file)) return error;
  // The manager handles object sizes as 32-bit numbers. The check counts the skipped bytes too.
  if (file.GetSize() > UINT32_MAX) return host.Log(msg::kFileIsTooLarge, path), TFERR_FILE;
  tagTAVOBJECT* object = nullptr;
  const int32_t created =
      Tav_CreateObjectA(infobase, className, name, TAVOBJECT_REPLACE, nullptr, id, &object);
  // These are the codes on which AddWithFreeName tries another name, so they are returned
  // unchanged and without a message.
  if (IsNameTaken(created)) return created;
  if (created != TAV_OK) return host.LogFailure(TFERR_GENERAL, msg::kManagerError);
  const int32_t error = FillFromFile(host, file, skippedBytes, OpenObject(object, Tav_CloseObject));
  // FillFromFile has already closed the object, so only the incomplete item is left to remove.
  if (error != 0) Tav_DestroyObjectA(infobase, className, name);
  return error;
}

int32_t ObjectToFile(const FilterErrorLogger& host, tagTAV* infobase, const tagTAVID& id, const char* path) {
  platform::CFile file;
  if (const int error = file.TryOpen(platform::kOpenWrite | platform::kOpenReplace, path)) {
    host.LogFileError(msg::kCannotCreateFile, path, error);
    return TFERR_FILE;
  }
  uint64_t written = 0;
  // TFERR_FILE comes only from this callback. ReadPieces passes it on unchanged, so below it
  // separates file errors from the manager's.
  const int32_t result = ReadPieces(infobase, id, SIZE_MAX, [&](std::string_view piece) -> int32_t {
    if (!file.WriteAt(written, piece.data(), piece.size())) return TFERR_FILE;
    written += piece.size();
    return 0;
  });
  if (result == 0) return 0;
  if (result == TFERR_FILE) {
    host.LogFileError(msg::kCannotWriteFile, path, file.SystemError());
  } else {
    host.LogFailure(result, msg::kManagerError);
  }
  file.Delete();
  // The manager's codes are replaced, because callers expect 0 or a TFERR.
  return result == TFERR_FILE ? TFERR_FILE : TFERR_GENERAL;
}

}  // namespace framework::infobase
