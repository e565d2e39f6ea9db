// A folder for temporary files that only the current user can access. The destructor deletes the folder and
// everything in it.
#pragma once

#include <string>

namespace platform {

class TempFolder {
 public:
  TempFolder() = default;
  ~TempFolder() { Remove(); }
  TempFolder(const TempFolder&) = delete;
  TempFolder& operator=(const TempFolder&) = delete;

  // Creates the folder unless it already exists. Returns 0 or a FileError.
  int Create();
  void Remove();
  // Returns the path without a separator at its end, or an empty string until the folder is created.
  const std::string& GetPath() const { return path_; }

  // Removes the temporary folders that this user's crashed programs have left behind.
  static void RemoveAbandonedFolders();

 private:
  std::string path_;
  int lock_ = -1;  // shows other processes that the folder is in use
};

}  // namespace platform
