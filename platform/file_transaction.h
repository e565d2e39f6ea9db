// Replaces several files in a single step. An export writes its files to temporary folders next to the final
// ones, and `Commit` then moves all files to their final paths. If an error or a crash occurs before that,
// the old files remain unchanged.
//
// The user has chosen the path of the first file, so it may contain links. The names of the other files may
// come from a document that anybody could have written. Their paths are therefore rejected if they contain
// links.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/folder_handle.h"

namespace platform {

// Returns the first link in `path`, or an empty string if there is none. Does not check the folders at the
// beginning of the path that are also part of `checkedPath`.
std::string FindSymbolicLink(const std::string& path, const std::string& checkedPath = {});

// Functions that return an int return 0 or a FileError.
class FileTransaction {
 public:
  FileTransaction() = default;
  ~FileTransaction() { Discard(); }
  FileTransaction(const FileTransaction&) = delete;
  FileTransaction& operator=(const FileTransaction&) = delete;

  // Sets `tempPath` to the temporary path to which the caller must write the new content of `path`. If the
  // first file is a device, this is `path` itself. Returns an error if an existing file can't be written or
  // is open elsewhere, and kIsLink if the path contains a link.
  int AddFile(const std::string& path, std::string* tempPath);

  // Writes the files to the disk and moves them to their final paths. The first file is moved last. The new
  // files get the permissions of the old ones. After a failure, the old files are restored, and the new ones
  // are deleted.
  int Commit();
  // Returns the paths to which `Commit` will move the files.
  std::vector<std::string> ListTargetPaths() const;
  // Replaces the temporary paths in a message with the final paths of the files.
  std::string ReplaceTempPaths(std::string message) const;
  // Returns whether `Commit` has written this file, and nobody has changed, renamed or replaced it since.
  static bool IsCommittedFile(const std::string& path);
  // Returns a path for a new temporary file in the same folder as `path`, with the same extension. If the
  // program crashes, a later transaction deletes the file.
  static std::string MakeTempPathFor(const std::string& path);
  // Call this instead of `Commit` to keep the files in a separate folder next to their final paths. If
  // `folderName` is taken, a number is added to it. Returns the path of the folder, or an empty string if
  // there are no files.
  std::string KeepInFolder(const std::string& folderName);
  void Discard();

 private:
  struct Folder {
    std::string path, tempFolder;
    // An open handle to the temporary folder, so that nobody can replace the folder with a link while files
    // are written.
    FolderHandle files;
  };
  using Undo = std::vector<std::function<void()>>;
  struct Move {
    std::string from, to;
  };
  std::vector<Move> ListMoves(int* failure = nullptr) const;
  int MoveFiles(const std::vector<Move>& moves);
  static int MoveFile(const Move& move, bool isLast, Undo* undo);

  std::vector<Folder> folders_;
  std::string chosenPath_, firstPath_;  // path of the first file: as specified, and then with links resolved
};

}  // namespace platform
