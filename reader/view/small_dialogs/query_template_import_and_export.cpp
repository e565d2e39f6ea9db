/*
 * Copies templates piece by piece between a file and an object in the infobase, so their size
 * isn't limited by the buffer. Both directions write to something provisional first: an import
 * that replaces a template fills a temporary object, and an export fills a replacement file that
 * takes effect on Commit. Errors are passed to Brevio_Fail, whose result the functions return as
 * their own failure.
 */
#include "reader/view/small_dialogs/query_template_import_and_export.h"

#include <algorithm>
#include <memory>

#include "platform/file_replacement.h"
#include "reader/view/small_dialogs/strings.enu.h"
#include "uikit/base/system_error_text.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using platform::CFile;
using uikit::Brevio_Fail;
using uikit::GetErrorReason;

constexpr uint32_t kPiece = 8192;

bool CannotRead(const std::string& path, int error) {
  return Brevio_Fail(msg::kCannotReadTemplateFile, {path, GetErrorReason(error)});
}

bool CannotWrite(int error) {
  return error == platform::kDiskFull ? Brevio_Fail(msg::kNoRoomForTemplateFile)
                                      : Brevio_Fail(msg::kCannotWriteTemplateFile, {GetErrorReason(error)});
}

bool Copy(CFile& file, tagTAVOBJECT* object) {
  const uint64_t size = file.GetSize();
  // A size of 0 can mean an empty file or an error, and only SystemError tells them apart. An
  // empty file skips the loop and gives an empty template.
  if (size == 0 && file.SystemError()) return CannotRead(file.GetPath(), file.SystemError());
  char piece[kPiece];
  for (uint64_t done = 0; done < size;) {
    const auto count = static_cast<uint32_t>(file.ReadAt(done, piece, kPiece));
    // Reading nothing before `size` is reached, for example because the file has shrunk, must end
    // the loop, which would otherwise never advance.
    if (count == 0) return CannotRead(file.GetPath(), file.SystemError());
    if (Tav_WriteObject(object, piece, count) != 0)
      return Brevio_Fail(msg::kCannotStoreTemplate, {Tav_GetErrorA()});
    done += count;
  }
  return true;
}

bool Copy(tagTAVOBJECT* object, CFile& file) {
  uint32_t size = 0;
  if (Tav_GetObjectSize(object, &size) != 0) return Brevio_Fail(msg::kCannotReadTemplate, {Tav_GetErrorA()});
  char piece[kPiece];
  // An object of 20000 bytes is read in pieces of 8192, 8192 and 3616 bytes; the last request is
  // cut to what remains.
  for (uint32_t done = 0, count = 0; done < size; done += count) {
    if (Tav_ReadObject(object, piece, std::min(kPiece, size - done), &count) != 0 || count == 0)
      return Brevio_Fail(msg::kCannotReadTemplate, {Tav_GetErrorA()});
    if (!file.WriteAt(done, piece, count)) return CannotWrite(file.SystemError());
  }
  return true;
}

}  // namespace

bool ImportQueryTemplate(tagTAV* infobase, const std::string& path, const std::string& name) {
  CFile file;
  // The file is opened before anything is created, so an unreadable path leaves the infobase
  // untouched.
  if (const int error = file.TryOpen(platform::kOpenSequential, path)) return CannotRead(path, error);
  tagTAVID existing;
  const bool replaces = Tav_GetObjectIDA(infobase, templates::kTemplateClass, name.c_str(), &existing) == 0;
  // An existing template must remain if the import fails, so its replacement is first imported under a
  // temporary name.
  const std::string newName = replaces ? "~import" : name;
  tagTAVOBJECT* object = nullptr;
  if (Tav_CreateObjectA(infobase, templates::kTemplateClass, newName.c_str(), TAVOBJECT_REPLACE, nullptr,
                        nullptr, &object) != 0)
    return Brevio_Fail(msg::kCannotCreateTemplate, {Tav_GetErrorA()});
  bool whole = Copy(file, object);
  // The object is closed even if copying failed. An error in closing is reported only if there was
  // none before, so the first cause isn't overwritten.
  if (Tav_CloseObject(object) != 0 && whole)
    whole = Brevio_Fail(msg::kCannotStoreTemplate, {Tav_GetErrorA()});
  // The old template is destroyed only after the new one has been stored and closed. This also
  // frees the name for the renaming below.
  if (whole && replaces && Tav_DestroyObjectA(infobase, templates::kTemplateClass, name.c_str()) != 0)
    whole = Brevio_Fail(msg::kCannotStoreTemplate, {Tav_GetErrorA()});
  // Removes only what this import created: `newName` is the temporary name whenever a template
  // called `name` was found.
  if (!whole) return Tav_DestroyObjectA(infobase, templates::kTemplateClass, newName.c_str()), false;
  // If the new template can't be renamed, keep it, because the old one no longer exists.
  return !replaces ||
         Tav_RenameObjectA(infobase, templates::kTemplateClass, newName.c_str(), name.c_str()) == 0 ||
         Brevio_Fail(msg::kCannotStoreTemplate, {Tav_GetErrorA()});
}

bool ExportQueryTemplate(tagTAV* infobase, const std::string& name, const std::string& path) {
  platform::FileReplacement target;
  if (const int error = target.Begin(path))
    return Brevio_Fail(msg::kCannotCreateTemplateFile, {path, GetErrorReason(error)});
  tagTAVID id;
  tagTAVOBJECT* object = nullptr;
  if (Tav_GetObjectIDA(infobase, templates::kTemplateClass, name.c_str(), &id) != 0 ||
      Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &object) != 0)
    return Brevio_Fail(msg::kCannotOpenTemplate, {Tav_GetErrorA()});
  const std::unique_ptr<tagTAVOBJECT, decltype(&Tav_CloseObject)> closer(object, Tav_CloseObject);
  // Returning before Commit leaves the existing file at `path` as it was.
  if (!Copy(object, target.GetFile())) return false;
  const int error = target.Commit();
  return !error || CannotWrite(error);
}

}  // namespace reader
