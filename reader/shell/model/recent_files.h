// The infobases that were used last, the newest first. Stored as "Size", "File1", "File2" and so on.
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

  const std::vector<std::string>& Files() const { return files_; }
  int32_t GetSize() const { return size_; }
  void SetSize(int64_t size);  // kept to 1 to 9

  // To the top; a file that is in the list moves there.
  void Add(const std::string& locator);
  void Remove(const std::string& locator);

  // Does here what was done to the other list since it was read.
  void ReplayChanges(const CRecentFileList& other);

  // False, and nothing changed, when there is no stored list.
  bool Read(const uikit::Key& key, std::string_view subkey);
  bool Write(const uikit::Key& key, std::string_view subkey) const;

  // At most 30 characters; a file in the given folder shows without it.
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
