/*
 * Keeps the list of recent files in numbered values of the settings. Nothing is cached: each call
 * reads the values again, and each change rewrites all of them in one batch.
 */
#include "app_framework/documents/recent_files.h"

#include "app_framework/documents/file_reading_and_saving.h"
#include "platform/path.h"

namespace app_framework {
namespace {

std::string ValueName(size_t index) {
  return "File" + std::to_string(index + 1);
}

}  // namespace

std::vector<std::string> RecentFiles::List() const {
  std::vector<std::string> paths;
  for (size_t i = 0; i < maxCount_; ++i) {
    if (const auto path = key_.Read(ValueName(i)); path && !path->empty()) paths.push_back(*path);
  }
  // Only a list that has lost a file is written back, which also closes the gaps in the numbering.
  if (std::erase_if(paths, [](const std::string& path) { return !IsReadableFile(path); })) Store(paths);
  return paths;
}

void RecentFiles::Add(const std::string& path) const {
  std::vector<std::string> paths = List();
  // The same file may be listed under another spelling. Removing it first moves it to the front
  // instead of listing it twice.
  std::erase_if(paths, [&](const std::string& other) { return platform::ArePathsEquivalent(path, other); });
  paths.insert(paths.begin(), path);
  Store(paths);
}

void RecentFiles::Store(const std::vector<std::string>& paths) const {
  uikit::KeyBatch batch;
  const uikit::Key key = key_.InBatch(batch);
  // Goes through all numbers, not just the paths. With a maximum of 2, adding c to b, a writes c
  // and b and drops a, and a shorter list deletes the values left over.
  for (size_t i = 0; i < maxCount_; ++i) {
    if (i < paths.size()) {
      key.Write(ValueName(i), paths[i]);
    } else {
      key.DeleteValue(ValueName(i));
    }
  }
  batch.Commit();  // if the settings can't be written, the list just isn't updated
}

}  // namespace app_framework
