// The list of recently used infobases, starting with the latest. In the settings, its values are "Size",
// "File1", "File2" and so on.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "uikit/base/key.h"

namespace reader::shell {

class CRecentFileList {
 public:
  static constexpr int32_t kMaxSize = 9;

  const std::vector<std::string>& GetFiles() const { return files_; }
  int32_t GetSize() const { return size_; }
  void SetSize(int64_t size);  // limited to the range from 1 to 9

  // Adds a file at the top of the list, or moves it there if it is already in the list.
  void Add(const std::string& locator);
  void Remove(const std::string& locator);

  // Applies to this list all changes that were made to `other` after `other` was read from the settings.
  void ReplayChangesOf(const CRecentFileList& other);

  // Returns false and changes nothing if the settings don't contain a list.
  bool Read(const uikit::Key& key, std::string_view subkey);
  bool Write(const uikit::Key& key, std::string_view subkey) const;

  // Returns a name of at most 30 characters for menus. The folder is omitted if it is `currentFolder`.
  std::string GetDisplayName(size_t index, std::string_view currentFolder) const;

 private:
  struct Change {
    bool isAdded;
    std::string locator;
  };

  int32_t size_ = 4;
  std::vector<std::string> files_;
  std::vector<Change> changes_;
};

}  // namespace reader::shell
