// The files that were used last. They live in the settings alone, so that several running copies share them.
#pragma once

#include <string>
#include <vector>

#include "uikit/base/key.h"

namespace workbench {

class RecentFiles {
 public:
  // They are the values "File1" to "File<most>" of the subkey "Recent File List".
  RecentFiles(const uikit::Key& programKey, size_t maxCount)
      : key_(programKey.GetSubkey("Recent File List")), maxCount_(maxCount) {}

  // The newest first. Those that can't be read any more are dropped for good.
  std::vector<std::string> List() const;
  void Add(const std::string& path) const;

 private:
  void Store(const std::vector<std::string>& paths) const;

  uikit::Key key_;
  size_t maxCount_;
};

}  // namespace workbench
