// A folder for temporary files that only its user can enter. It goes with its owner, and so does all that is
// in it.
#pragma once

#include <string>

namespace platform {

class TempFolder {
 public:
  TempFolder() = default;
  ~TempFolder() { Remove(); }
  TempFolder(const TempFolder&) = delete;
  TempFolder& operator=(const TempFolder&) = delete;

  // Makes it unless it is there: 0 or a FileError.
  int Create();
  void Remove();
  // Without a separator at its end; empty until it is made.
  const std::string& GetPath() const { return path_; }

  // Removes those of this user whose programs were killed.
  static void RemoveAbandoned();

 private:
  std::string path_;
  int lock_ = -1;  // tells others that the owner lives
};

}  // namespace platform
