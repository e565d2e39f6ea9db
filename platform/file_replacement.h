// A file that is written beside its target and takes the target's name when it is complete, so that a failure
// or a kill leaves the old file as it was.
#pragma once

#include <string>

#include "platform/file.h"

namespace platform {

// 0 when nobody has the file open, so that it could be replaced now, or a FileError.
int CheckNotOpen(const std::string& path);

// All results are 0 or a FileError.
class FileReplacement {
 public:
  FileReplacement() = default;
  ~FileReplacement() { Discard(); }
  FileReplacement(const FileReplacement&) = delete;
  FileReplacement& operator=(const FileReplacement&) = delete;

  // Makes the new file, empty and open for writing. A link is followed to the file that it names; what is no
  // regular file, or may not be written, is refused.
  int Begin(const std::string& targetPath);
  CFile& GetFile() { return file_; }
  // For a writer that wants a name: close the file first. Up to its first dot the name is that of no other
  // file.
  const std::string& GetPath() const { return path_; }

  // Puts the file on the disk and in the target's place, with the old one's permissions. Not while somebody
  // has the old one open through CFile (kSharingViolation).
  int Commit();
  // The same for a caller who keeps others from writing the old file: `held` is open for writing, does so
  // until the place is taken, and is closed.
  int Commit(CFile& targetFile);
  // After a failed Commit the new file goes with this object, unless it is kept beside its target: as
  // "book (ending).tav", or with a number behind the ending. Gives its path.
  std::string KeepNextToTarget(const std::string& suffix);
  void Discard();

  // Deletes the new files that killed programs have left in the target's folder: those that nobody has
  // written to for a day. A younger one may belong to a program on another machine.
  static void RemoveAbandoned(const std::string& target);

 private:
  int ReplaceTarget(CFile& old);

  CFile file_;
  std::string target_, path_;
};

}  // namespace platform
