/*
 * Each conversion reads its whole input into memory, changes it there and writes the result in one
 * go. Failures travel as empty optionals until Write or the caller turns them into -1, so an
 * output file isn't opened before its content is complete. FltOleCacheMetafile alone writes back
 * to its input, and therefore goes through a FileReplacement.
 */
#include "platform/ole/embedded_object_file_conversion.h"

#include "platform/file_replacement.h"
#include "platform/metafile_header.h"
#include "platform/ole/ole1_object_conversion.h"
#include "platform/ole/storage.h"

namespace ole {
namespace {

constexpr int32_t kDone = 0, kNotDone = -1;

std::optional<StorageTree> ReadStorage(const std::string& path) {
  CStorage storage;
  return storage.Construct(path) == kOk ? storage.Load() : std::nullopt;
}

int32_t Write(const std::string& path, const std::optional<std::string>& bytes) {
  return bytes && WriteFile(path, *bytes) ? kDone : kNotDone;
}

}  // namespace

int32_t FltOleStreamToStorage(const std::string& streamPath, const std::string& storagePath) {
  // A file that can't be read is treated like an empty one.
  const std::optional<Ole1Object> object = ReadOle1Object(ReadFile(streamPath).value_or(""));
  if (!object || object->kind == Ole1Object::Kind::kLinked) return kNotDone;
  const std::optional<StorageTree> tree = Ole1ToStorage(*object);
  return tree ? Write(storagePath, WriteCompoundFile(*tree)) : kNotDone;
}

int32_t FltOleStorageToStream(const std::string& storagePath, const std::string& streamPath) {
  const std::optional<StorageTree> tree = ReadStorage(storagePath);
  return tree ? Write(streamPath, StorageToOle1(*tree)) : kNotDone;
}

int32_t FltOleCacheMetafile(const std::string& storagePath, const ObjectPicture* defaultPicture) {
  std::optional<StorageTree> tree = ReadStorage(storagePath);
  if (!tree) return kNotDone;
  // An object with a readable picture is left alone, and its file isn't rewritten.
  if (FindObjectPicture(*tree)) return kDone;
  const std::optional<ObjectPicture> wordPicture = FindWordObjectPicture(*tree);
  if (!wordPicture && !defaultPicture) return kNotDone;
  CacheObjectPicture(wordPicture ? *wordPicture : *defaultPicture, &*tree);

  // The bytes are made before the replacement begins, and Commit is reached only after all of them
  // have been written.
  const std::optional<std::string> bytes = WriteCompoundFile(*tree);
  platform::FileReplacement replacement;
  const bool isWritten = bytes && replacement.Begin(storagePath) == 0 &&
                         replacement.GetFile().WriteAt(0, bytes->data(), bytes->size()) &&
                         replacement.Commit() == 0;
  return isWritten ? kDone : kNotDone;
}

int32_t FltOleGetMetafile(const std::string& storagePath, const std::string& metafilePath,
                          MetafileHeader* header) {
  const std::optional<StorageTree> tree = ReadStorage(storagePath);
  const std::optional<ObjectPicture> picture = tree ? FindObjectPicture(*tree) : std::nullopt;
  // Bitmaps and EMF are refused here. The picture has already lost any placeable header in
  // MakeObjectPicture. The header is filled in before the file is written, so it is set even if
  // writing fails, but untouched after earlier failures.
  if (!picture || !platform::IsWindowsMetafile(picture->bytes)) return kNotDone;
  *header = {kAnisotropicMapping, picture->width, picture->height};
  return Write(metafilePath, picture->bytes);
}

}  // namespace ole
