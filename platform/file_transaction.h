// Replaces several files as one. An export writes its files into temporary folders beside their final places,
// and `Commit` then moves all of them there: a failure or a kill before that leaves the old files as they
// were.
//
// The path of the first file was chosen by the user, and may be a link or lead through one. The names of the
// others may come from a document of anybody, and are refused when they lead through links.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/folder_handle.h"

namespace platform {

// Returns the first link in `path`, without the folders that it has in common with `known`. Empty when there
// is none.
std::string FindLink(const std::string& path, const std::string& known = {});

// All results are 0 or a FileError.
class FileTransaction {
 public:
  FileTransaction() = default;
  ~FileTransaction() { Discard(); }
  FileTransaction(const FileTransaction&) = delete;
  FileTransaction& operator=(const FileTransaction&) = delete;

  // Sets `place` to the temporary path where the caller writes the file for `path`; to `path` itself when the
  // first file is a device. Returns an error when the old file there may not be written or is open elsewhere,
  // and kIsLink for a link.
  int AddFile(const std::string& path, std::string* tempPath);

  // Flushes the files and moves them to their places, the first one last. They get the permissions of the old
  // files. After a failure the old files are in their places again, and the new ones are deleted.
  int Commit();
  // The paths to which `Commit` will move files.
  std::vector<std::string> ListTargetPaths() const;
  // Returns a message that names each file where `Commit` will move it, and not where it is written now.
  std::string ReplaceTempPaths(std::string message) const;
  // Whether `Commit` has moved this file here, and nobody has changed, renamed or replaced it since.
  static bool IsCommittedFile(const std::string& path);
  // Returns a new path in the folder of `path`, with the same extension, for a temporary file. If the program
  // is killed, a later draft deletes that file.
  static std::string MakeTempPathFor(const std::string& path);
  // Instead of `Commit`: leaves the files in a folder of this name beside their places, with a number if the
  // name is taken. Returns its path; empty when there are no files.
  std::string KeepInFolder(const std::string& name);
  void Discard();

 private:
  struct Folder {
    std::string path, draft;
    FolderHandle
        files;  // the temporary one, which nobody can replace by a link while files are written there
  };
  using Undo = std::vector<std::function<void()>>;
  struct Move {
    std::string from, to;
  };
  std::vector<Move> ListMoves(int* failure = nullptr) const;
  int MoveFiles(const std::vector<Move>& moves);
  static int MoveFile(const Move& move, bool isLast, Undo* undo);

  std::vector<Folder> folders_;
  std::string chosenPath_, firstPath_;  // the path of the first file, as it was given, and without links
};

}  // namespace platform
