// The list of recently used files. It is stored only in the settings, so that several running instances of
// the program share it.
#pragma once

#include <string>
#include <vector>

#include "uikit/base/key.h"

namespace app_framework {

class RecentFiles {
 public:
  // The list is stored in the subkey "Recent File List", in the values "File1" to "File" + `maxCount`.
  RecentFiles(const uikit::Key& programKey, size_t maxCount)
      : key_(programKey.GetSubkey("Recent File List")), maxCount_(maxCount) {}

  // Returns the most recent file first. Files that can no longer be read are removed from the list
  // permanently.
  std::vector<std::string> List() const;
  void Add(const std::string& path) const;

 private:
  void Store(const std::vector<std::string>& paths) const;

  uikit::Key key_;
  size_t maxCount_;
};

}  // namespace app_framework
