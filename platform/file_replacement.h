// Replaces a file safely. The new content is written to a temporary file in the same folder, which is renamed
// when it is complete. An error or a crash therefore leaves the old file unchanged.
#pragma once

#include <string>

#include "platform/file.h"

namespace platform {

// Returns 0 if nobody has the file open, so that it could be replaced now. Otherwise, returns a FileError.
int CheckFileNotOpen(const std::string& path);

// Functions that return an int return 0 or a FileError.
class FileReplacement {
 public:
  FileReplacement() = default;
  ~FileReplacement() { Discard(); }
  FileReplacement(const FileReplacement&) = delete;
  FileReplacement& operator=(const FileReplacement&) = delete;

  // Creates the new file, which is empty and open for writing. If `targetPath` is a link, the file that it
  // leads to will be replaced. Fails if the target is not a regular file or can't be written.
  int Begin(const std::string& targetPath);
  CFile& GetFile() { return file_; }
  // Returns the path of the new file, for code that needs a path to write to. Close the file before you pass
  // the path to such code. No other file has the same name up to the first dot, so the code can also create
  // files with the same name and other extensions.
  const std::string& GetPath() const { return path_; }

  // Writes the new file to the disk and replaces the target with it. The new file gets the permissions of the
  // old one. Returns kSharingViolation if somebody has the old file open through CFile.
  int Commit();
  // Like the function above, but also prevents others from writing to the old file until it has been
  // replaced. `targetFile` is the old file, which the caller has opened for writing. It is closed afterward.
  int Commit(CFile& targetFile);
  // Keeps the new file after `Commit` has failed. Otherwise, the destructor would delete it. The file is
  // renamed to "book (suffix).tav", or "book (suffix 2).tav" if that name is taken. Returns its path.
  std::string KeepNextToTarget(const std::string& suffix);
  void Discard();

  // Deletes temporary files that crashed programs have left in the target's folder, if nobody has written to
  // them for a day. Newer ones may belong to a program on another computer.
  static void RemoveAbandonedFiles(const std::string& targetPath);

 private:
  int ReplaceTarget(CFile& oldFile);

  CFile file_;
  std::string target_, path_;
};

}  // namespace platform
