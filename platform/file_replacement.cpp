#include "platform/file_replacement.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <ctime>
#include <filesystem>

#include "platform/error_text.h"
#include "platform/folder_handle.h"
#include "platform/path.h"
#include "platform/random_bytes.h"

namespace platform {
namespace {

constexpr std::string_view kNameStart = "~new", kNameEnd = ".tmp";  // a random number goes between them

bool IsTemporaryName(std::string_view name) {
  const size_t end = name.find_first_not_of("0123456789", std::min(kNameStart.size(), name.size()));
  return name.starts_with(kNameStart) && end > kNameStart.size() && end != name.npos &&
         name.substr(end) == kNameEnd;
}

// Renames a file, but never replaces an existing one.
bool RenameWithoutReplacing(const std::string& from, const std::string& to) {
  if (link(from.c_str(), to.c_str()) == 0) return unlink(from.c_str()) == 0;
  // If the error isn't EEXIST, the file system may not support hard links, so rename the file instead.
  const bool nameExists = errno == EEXIST;
  return !nameExists && access(to.c_str(), F_OK) != 0 && rename(from.c_str(), to.c_str()) == 0;
}

}  // namespace

int CheckFileNotOpen(const std::string& path) {
  CFile file;
  if (const int error = file.TryOpen(kOpenWrite | kOpenShared, path)) return error;
  bool isUnused = false;
  const int error = file.Delete([&isUnused] {
    isUnused = true;
    return false;
  });
  return isUnused ? 0 : error;
}

int FileReplacement::Begin(const std::string& targetPath) {
  Discard();
  if (!GetFullPath(targetPath, &target_)) return kPathNotFound;
  struct stat old;
  const bool exists = stat(target_.c_str(), &old) == 0;
  if (exists && (!S_ISREG(old.st_mode) || access(target_.c_str(), W_OK) != 0)) return kAccessDenied;

  const uint32_t flags = kOpenWrite | kOpenCreateNew | kOpenSequential | (exists ? kOpenPrivate : 0u);
  while (true) {
    uint64_t random;
    if (!FillRandomBytes(&random, sizeof random)) return kAccessDenied;
    const std::string path = target_.substr(0, target_.rfind('/') + 1)
                                 .append(kNameStart)
                                 .append(std::to_string(random))
                                 .append(kNameEnd);
    int error = file_.TryOpen(flags, path);
    if (error == kFileExists) continue;
    if (error) return error;
    path_ = path;
    if (exists && (error = file_.CopyPermissionsFrom(target_))) Discard();
    return error;
  }
}

int FileReplacement::Commit() {
  CFile old;
  return Commit(old);
}

int FileReplacement::Commit(CFile& targetFile) {
  const int error = path_.empty() ? kFileNotFound : ReplaceTarget(targetFile);
  targetFile.Close();
  file_.Close();
  return error;
}

std::string FileReplacement::KeepNextToTarget(const std::string& suffix) {
  constexpr int kMaxNumber = 100;
  const PathComponents parts = FindPathComponents(target_);
  const std::string extension(parts.extension),
      stem = target_.substr(0, target_.size() - extension.size()) + " (" + suffix;
  std::string newPath;
  for (int number = 1; number <= kMaxNumber; ++number) {
    newPath = stem + (number > 1 ? ' ' + std::to_string(number) : "") + ')' + extension;
    if (RenameWithoutReplacing(path_, newPath)) break;
    newPath = path_;
  }
  path_.clear();
  return newPath;
}

// Anybody else with write access to the folder could replace the old or the new file with a link at any time,
// so links are rejected here. Links in the path that the caller specified have already been resolved by
// `Begin`.
int FileReplacement::ReplaceTarget(CFile& oldFile) {
  if (!file_.IsOpen())
    if (const int error = file_.TryOpen(kOpenWrite | kOpenNoLink, path_)) return error;
  if (const int error = file_.Flush()) return error;
  int error = oldFile.IsOpen() ? 0 : oldFile.TryOpen(kOpenWrite | kOpenShared | kOpenNoLink, target_);
  // If the target is a link to a file that no longer exists, replace the link itself.
  if (error == kIsLink && access(target_.c_str(), F_OK) != 0 && errno == ENOENT) error = kFileNotFound;
  if (error == kFileNotFound) {
    error = rename(path_.c_str(), target_.c_str()) == 0 ? 0 : ErrorFromErrno(errno);
  } else if (error == 0 && (error = file_.CopyPermissionsFrom(target_)) == 0) {
    file_.Close();
    error = oldFile.ReplaceWith(path_);
  }
  if (error) return error;
  path_.clear();
  return FlushDirectoryOf(target_);
}

void FileReplacement::Discard() {
  file_.Close();
  if (!path_.empty()) unlink(path_.c_str());
  path_.clear();
}

void FileReplacement::RemoveAbandonedFiles(const std::string& targetPath) {
  constexpr time_t kDay = 24 * 60 * 60;
  std::string full;
  if (!GetFullPath(targetPath, &full)) return;
  std::error_code error;
  for (std::filesystem::directory_iterator entry(GetDir(full), error), end; entry != end;
       entry.increment(error)) {
    const std::string path = entry->path();
    struct stat status;
    if (IsTemporaryName(GetFileName(path)) && lstat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode) &&
        status.st_mtime < time(nullptr) - kDay)
      DeleteFile(path);
  }
}

}  // namespace platform
