#include "platform/file_transaction.h"

#include <fcntl.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <mutex>
#include <optional>
#include <ranges>
#include <set>
#include <sstream>

#include "platform/atomic_text_file.h"
#include "platform/error_text.h"
#include "platform/file.h"
#include "platform/file_replacement.h"
#include "platform/path.h"
#include "platform/random_bytes.h"
#include "platform/user_and_machine_settings.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

constexpr char kNameStart[] = "~brixa-draft-", kOldSuffix[] = "~old", kMarkAttribute[] = "user.brixa.made";

// Committed files are marked, so that `IsCommittedFile` recognizes them. The mark contains the file's name,
// size and modification time. This function returns the mark for the current state of the file. If somebody
// has changed, renamed or copied the file, this mark differs from the stored one.
std::string MakeMark(const std::string& path, const std::string& name) {
  struct stat file;
  if (stat(path.c_str(), &file) != 0) return {};
  std::string text = name;
  for (const auto number : {file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec})
    text += ' ' + std::to_string(number);
  return text;
}

// Marks a file with an extended attribute. This has no effect if the file system doesn't support extended
// attributes. In that case, `Commit` stores the mark in `ListOfMarks`.
void Mark(const std::string& path, const std::string& name) {
  const std::string text = MakeMark(path, name);
  lsetxattr(path.c_str(), kMarkAttribute, text.data(), text.size(), 0);
}

// Stores the marks of files on file systems without extended attributes, such as FAT and some network file
// systems. The list is a file in the user's settings folder. New marks are added at the end. If the list gets
// too long, the oldest marks are removed.
class ListOfMarks {
 public:
  static bool IsNeededFor(const std::string& path) {
    return getxattr(path.c_str(), kMarkAttribute, nullptr, 0) < 0 && (errno == ENOTSUP || errno == ENOSYS);
  }

  void Add(const std::vector<std::string>& paths) {
    constexpr size_t kMaxListSize = 1 << 20;
    std::string added;
    for (const std::string& path : paths) added += MakeMark(path, path) + '\n';
    const std::lock_guard lock(mutex_);
    std::error_code error;
    fs::create_directories(GetDir(Open().GetPath()), error);
    file_.ChangeText(0600, [&](const std::string& old) {
      const std::string all = old + added;
      return all.size() <= kMaxListSize ? all : all.substr(all.find('\n', all.size() - kMaxListSize) + 1);
    });
  }

  bool Has(const std::string& path) {
    const std::lock_guard lock(mutex_);
    if (Open().Refresh()) {
      std::istringstream text(file_.Get());
      lines_.clear();
      for (std::string line; std::getline(text, line);) lines_.insert(line);
    }
    return lines_.contains(MakeMark(path, path));
  }

 private:
  AtomicTextFile& Open() {
    const std::string path = GetSettingsFolder(SettingsRoot::kUser) + "/made-files.txt";
    if (file_.GetPath() != path) file_ = AtomicTextFile(path);
    return file_;
  }

  std::mutex mutex_;
  AtomicTextFile file_;
  std::set<std::string> lines_;
};

ListOfMarks& GetListOfMarks() {
  static auto* list = new ListOfMarks;
  return *list;
}

// Returns whether the user can only change the content of a file in this folder, but can't replace the file.
// `file` is null if it doesn't exist yet.
bool CannotReplaceFile(const std::string& folder, const struct stat* file) {
  struct stat status;
  if (access(folder.c_str(), W_OK) != 0) return true;
  const uid_t user = geteuid();
  return file && user != 0 && file->st_uid != user && stat(folder.c_str(), &status) == 0 &&
         status.st_mode & S_ISVTX && status.st_uid != user;
}

// Starts writing a file to the disk without waiting until this is finished. This way, thousands of pictures
// are written at the same time, instead of one at a time.
void StartWriting(const std::string& path) {
  const int descriptor = open(path.c_str(), O_RDWR | O_CLOEXEC);
  if (descriptor < 0) return;
  sync_file_range(descriptor, 0, 0, SYNC_FILE_RANGE_WRITE);
  close(descriptor);
}

int Flush(const std::string& path, const std::string& model) {
  CFile file;
  int error = file.TryOpen(kOpenWrite | kOpenFallBackToRead, path);
  if (!error) error = file.Flush();
  if (!error) Mark(path, GetFileName(model));
  if (!error && access(model.c_str(), F_OK) == 0) error = file.CopyPermissionsFrom(model);
  return error;
}

// Sets the permissions of a file. On some file systems, all files have the same permissions, which nobody can
// change. In this case, returns true if they are the requested ones.
bool SetPermissions(int file, mode_t permissions) {
  struct stat own;
  return fchmod(file, permissions) == 0 || (fstat(file, &own) == 0 && (own.st_mode & 0777) == permissions);
}

// Copies the content of a file. An existing target keeps its permissions, because only its owner may change
// them. If `isNew` is true, creates the target with the permissions of `from`.
int CopyContent(const std::string& from, const std::string& to, bool isNew = false) {
  constexpr size_t kMost = 1 << 30;
  constexpr int kFlags = O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK;
  struct stat model;
  const int in = open(from.c_str(), O_RDONLY | kFlags);
  const int out = in < 0 || fstat(in, &model) != 0
                      ? -1
                      : open(to.c_str(), O_WRONLY | kFlags | (isNew ? O_CREAT | O_EXCL : O_TRUNC), 0600);
  ssize_t sent = out < 0 || (isNew && !SetPermissions(out, model.st_mode & 0777)) ? -1 : 1;
  while (sent > 0) sent = sendfile(out, in, nullptr, kMost);
  const int error = sent == 0 && fdatasync(out) == 0 ? 0 : ErrorFromErrno(errno);
  for (const int file : {in, out})
    if (file >= 0) close(file);
  return error;
}

int ReplaceFile(const std::string& from, const std::string& to) {
  CFile old;
  const auto move = [&] { return rename(from.c_str(), to.c_str()) == 0 ? 0 : ErrorFromErrno(errno); };
  if (const int error = old.TryOpen(kOpenWrite | kOpenShared, to))
    return error == kFileNotFound ? move() : error;
  // Replace the old file here, because nobody else can open it while `Delete` is calling this function. Then
  // return false, so that `Delete` itself doesn't delete anything. It would use the full path, which might
  // now lead to another file.
  std::optional<int> result;
  const int error = old.Delete([&] { return result = move(), false; });
  return result.value_or(error);
}

// Replaces only the content of a file, for folders in which the file itself can't be replaced. If this fails,
// restores the old content from the copy `kept`.
int ChangeContent(const std::string& from, const std::string& to, const std::string& kept) {
  CFile old;
  if (const int error = old.TryOpen(kOpenWrite | kOpenShared, to)) return error;
  if (const int error = CopyContent(from, to)) {
    CopyContent(kept, to);
    return error;
  }
  Mark(to, GetFileName(to));
  return 0;
}

void RestoreFile(const std::string& old, const std::string& to) {
  if (rename(old.c_str(), to.c_str()) != 0) CopyContent(old, to);
}

// Returns a function that undoes a step by calling `work`. By the time it is called, somebody may have
// replaced part of the folder's path with a link. In this case, it does nothing.
template <typename Work>
std::function<void()> MakeUndoStep(const std::string& path, Work work) {
  return [path, work] {
    FolderHandle folder;
    if (folder.Open(GetDir(path)) == 0) work(folder.GetPathOf(GetFileName(path)));
  };
}

// Opens a folder, and creates it and its parent folders if they are missing. Adds functions to `undo` that
// remove the created folders.
int OpenOrCreateFolder(const std::string& path, FolderHandle* folder,
                       std::vector<std::function<void()>>* undo) {
  int error = folder->Open(path);
  if (error != kFileNotFound || path == "/") return error;
  if ((error = OpenOrCreateFolder(GetDir(path), folder, undo))) return error;
  bool wasCreated = false;
  error = folder->Open(path, &wasCreated);
  if (wasCreated)
    undo->push_back(MakeUndoStep(path, [](const std::string& created) { rmdir(created.c_str()); }));
  return error;
}

// Returns whether this temporary file or folder was left behind by a crashed program. It must not have
// changed for a day, because newer ones may belong to a program on another computer. If the program crashed
// while it was replacing files, the folder contains the original files. Such a folder is never removed,
// because there may be no other copy.
bool IsAbandoned(const fs::path& tempFolder) {
  std::error_code error;
  const fs::file_status status = fs::symlink_status(tempFolder, error);
  const bool isFolder = fs::is_directory(status) && status.permissions() == fs::perms::owner_all;
  if (!tempFolder.filename().native().starts_with(kNameStart) || !(isFolder || fs::is_regular_file(status)))
    return false;
  const auto isOld = [&, dayAgo = fs::file_time_type::clock::now() - std::chrono::hours(24)](
                         const auto& path) { return fs::last_write_time(path, error) < dayAgo && !error; };
  if (isFolder)
    for (fs::recursive_directory_iterator entry(tempFolder, error), end; entry != end; entry.increment(error))
      if (!isOld(entry->path()) || entry->path().native().ends_with(kOldSuffix)) return false;
  return !error && isOld(tempFolder);
}

void RemoveAbandoned(const std::string& parent) {
  std::error_code error, ignored;
  for (fs::directory_iterator entry(parent, error), end; entry != end; entry.increment(error)) {
    if (IsAbandoned(entry->path())) fs::remove_all(entry->path(), ignored);
  }
}

}  // namespace

std::string FindSymbolicLink(const std::string& path, const std::string& checkedPath) {
  std::error_code error;
  const fs::path steps = fs::absolute(ToNativePath(path), error),
                 shared = fs::absolute(ToNativePath(checkedPath), error);
  const auto own = std::mismatch(steps.begin(), steps.end(), shared.begin(), shared.end()).first;
  fs::path reached;
  for (auto step = steps.begin(); step != own; ++step) reached /= *step;
  for (auto step = own; step != steps.end(); ++step)
    if (fs::is_symlink(fs::symlink_status(reached /= *step, error))) return reached;
  return {};
}

int FileTransaction::AddFile(const std::string& path, std::string* tempPath) {
  std::string full;
  std::error_code ignored;  // errors are reported when the file is written
  // `GetFullPath` fails if the file's folder doesn't exist yet. This happens if the caller has created the
  // folder only inside the temporary folder so far.
  if (!GetFullPath(path, &full)) full = ToNativePath(path);
  if (chosenPath_.empty()) {
    chosenPath_ = fs::absolute(ToNativePath(path), ignored);
    firstPath_ = full;
  } else if (full != firstPath_ && !FindSymbolicLink(path, chosenPath_).empty()) {
    return kIsLink;
  }
  const std::string parent = GetDir(full);
  struct stat old;
  const bool exists = stat(full.c_str(), &old) == 0;
  *tempPath = path;
  if (exists && !S_ISREG(old.st_mode))
    return full == firstPath_ && S_ISCHR(old.st_mode) ? 0 : static_cast<int>(kAccessDenied);
  if (const int error = exists ? CheckFileNotOpen(full) : 0) return error;

  const auto holds = [&](const Folder& folder) { return full.starts_with(folder.path + '/'); };
  auto folder = std::ranges::find_if(folders_, holds);
  if (folder == folders_.end()) {
    const bool cannotReplace = CannotReplaceFile(parent, exists ? &old : nullptr);
    if (cannotReplace && !exists) return errno == ENOENT ? int{kPathNotFound} : ErrorFromErrno(errno);
    if (!cannotReplace) RemoveAbandoned(parent);
    std::string tempFolder = parent;
    if (cannotReplace && !GetFullPath(GetTempPath(), &tempFolder)) return kPathNotFound;
    (tempFolder += '/').append(kNameStart).append("XXXXXX");
    if (!mkdtemp(tempFolder.data())) return ErrorFromErrno(errno);
    FolderHandle files;
    if (const int error = files.Open(tempFolder)) return rmdir(tempFolder.c_str()), error;
    folders_.push_back({parent, tempFolder, std::move(files)});
    folder = folders_.end() - 1;
  }
  *tempPath = folder->files.GetPath() + full.substr(folder->path.size());
  if (fs::is_directory(parent, ignored)) fs::create_directories(GetDir(*tempPath), ignored);
  return 0;
}

int FileTransaction::Commit() {
  int error = 0;
  const std::vector<Move> moves = ListMoves(&error);
  for (const Move& move : moves) StartWriting(move.from);
  for (const Move& move : moves) {
    if (!error && !FindSymbolicLink(move.to).empty()) error = kIsLink;
    if (!error) error = Flush(move.from, move.to);
  }
  if (!error) error = MoveFiles(moves);
  Discard();
  std::vector<std::string> filesWithoutMark;
  for (const Move& move : moves)
    if (!error && ListOfMarks::IsNeededFor(move.to)) filesWithoutMark.push_back(move.to);
  if (!filesWithoutMark.empty()) GetListOfMarks().Add(filesWithoutMark);
  return error;
}

std::vector<FileTransaction::Move> FileTransaction::ListMoves(int* failure) const {
  std::vector<Move> moves;
  std::error_code error, ignored;
  for (const Folder& folder : folders_) {
    const std::string tempFolder = folder.files.GetPath();
    for (fs::recursive_directory_iterator entry(tempFolder, error), end; entry != end; entry.increment(error))
      if (entry->is_regular_file(ignored))
        moves.push_back({entry->path(), folder.path + entry->path().string().substr(tempFolder.size())});
    if (error && failure) *failure = ErrorFromErrno(error.value());
  }
  std::ranges::stable_partition(moves, [this](const Move& move) { return move.to != firstPath_; });
  return moves;
}

std::vector<std::string> FileTransaction::ListTargetPaths() const {
  std::vector<std::string> paths;
  for (const Move& move : ListMoves()) paths.push_back(move.to);
  return paths;
}

std::string FileTransaction::ReplaceTempPaths(std::string message) const {
  for (const Folder& folder : folders_) {
    for (const std::string& tempPath : {folder.files.GetPath() + '/', folder.tempFolder + '/'}) {
      for (size_t at = 0; (at = message.find(tempPath, at)) != message.npos; at += folder.path.size())
        message.replace(at, tempPath.size(), folder.path + '/');
    }
  }
  return message;
}

// Moves all files to their final paths. The old files are kept until this has succeeded, so that they can be
// restored.
int FileTransaction::MoveFiles(const std::vector<Move>& moves) {
  Undo undo;
  int error = 0;
  for (const Move& move : moves)
    if (!error) error = MoveFile(move, &move == &moves.back(), &undo);
  if (error)
    for (const auto& step : undo | std::views::reverse) step();
  std::set<std::string> changed;
  for (const Move& move : moves)
    if (!error && changed.insert(GetDir(move.to)).second) error = FlushDirectoryOf(move.to);
  return error;
}

// Moves one file. Uses an open folder handle instead of the file's path, because other users with write
// access could replace any part of the path with a link at any moment.
int FileTransaction::MoveFile(const Move& move, bool isLast, Undo* undo) {
  FolderHandle folder;
  if (const int error = OpenOrCreateFolder(GetDir(move.to), &folder, undo)) return error;
  const std::string to = folder.GetPathOf(GetFileName(move.to)), old = move.from + kOldSuffix;
  struct stat status;
  const bool isNew = lstat(to.c_str(), &status) != 0;
  if (!isNew && !S_ISREG(status.st_mode)) return kIsLink;
  const bool staysInPlace = !isNew && CannotReplaceFile(folder.GetPath(), &status);
  // Keep the old file under a second name. If its content will be overwritten in place, or if the file system
  // doesn't support hard links, keep a copy instead.
  bool isKept = !isNew && !staysInPlace && link(to.c_str(), old.c_str()) == 0;
  if (!isNew && !isKept) {
    const int error = CopyContent(to, old, true);
    // Without a copy, the old file could not be restored after a failure in this step or in a later one.
    if (error && (staysInPlace || !isLast)) return error;
    isKept = !error;
  }
  if (const int error = staysInPlace ? ChangeContent(move.from, to, old) : ReplaceFile(move.from, to))
    return error;
  if (isNew)
    undo->push_back(MakeUndoStep(move.to, [](const std::string& created) { unlink(created.c_str()); }));
  if (isKept)
    undo->push_back(MakeUndoStep(move.to, [old](const std::string& changed) { RestoreFile(old, changed); }));
  return 0;
}

std::string FileTransaction::KeepInFolder(const std::string& folderName) {
  const std::vector<Move> moves = ListMoves();
  for (const Move& move : moves) Flush(move.from, move.to);
  std::string kept;
  for (const Folder& folder : folders_) {
    if (moves.empty()) continue;
    std::string path = folder.path + '/' + folderName;
    std::error_code ignored;
    for (int number = 2; fs::exists(fs::symlink_status(path, ignored)); ++number)
      path = folder.path + '/' + folderName + ' ' + std::to_string(number);
    if (rename(folder.tempFolder.c_str(), path.c_str()) != 0) path = folder.tempFolder;
    if (kept.empty()) kept = path;
  }
  if (!moves.empty()) folders_.clear();
  Discard();
  return kept;
}

void FileTransaction::Discard() {
  std::error_code ignored;
  for (const Folder& folder : folders_) {
    fs::remove_all(folder.tempFolder, ignored);
    // In KDE's WebDAV folders, the first attempt to delete the folder reports that it doesn't exist, so try
    // again.
    rmdir(folder.tempFolder.c_str());
  }
  folders_.clear();
  chosenPath_.clear();
  firstPath_.clear();
}

bool FileTransaction::IsCommittedFile(const std::string& path) {
  char mark[512];
  std::string full;
  if (!GetFullPath(path, &full)) return false;
  if (ListOfMarks::IsNeededFor(full)) return GetListOfMarks().Has(full);
  const ssize_t size = getxattr(full.c_str(), kMarkAttribute, mark, sizeof mark);
  return size > 0 && MakeMark(full, GetFileName(full)) == std::string_view(mark, static_cast<size_t>(size));
}

std::string FileTransaction::MakeTempPathFor(const std::string& path) {
  uint64_t random = 0;
  if (!FillRandomBytes(&random, sizeof random)) random = static_cast<uint64_t>(getpid());
  const fs::path model = ToNativePath(path);
  return fs::path(model).replace_filename(kNameStart + std::to_string(random) + model.extension().string());
}

}  // namespace platform
