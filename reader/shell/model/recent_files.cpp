/*
 * Keeps the latest infobases in `files_`, newest first, and logs each addition and removal in
 * `changes_`. `Read` empties that log, so it then holds what has been done since, and
 * `ReplayChangesOf` can carry it over to a list freshly read from the settings. `Write` stores the
 * size and the files but not the log.
 */
#include "reader/shell/model/recent_files.h"

#include <ranges>

#include "platform/code_page.h"
#include "platform/path.h"
#include "reader/shell/model/list_valued_settings.h"
#include "uikit/base/file_filters_and_extensions.h"

namespace reader::shell {
namespace {

constexpr size_t kDisplayLength = 30;

std::string ShortenName(const std::string& name) {
  constexpr std::string_view kDots = "...";
  std::string_view rest = name;
  // The dots count towards the limit, so at most 27 characters remain: a name of 40 becomes 27
  // plus "...", which is 30. Whole UTF-8 characters are counted, so none is cut in half.
  for (size_t count = kDots.size(); count < kDisplayLength && !rest.empty(); ++count)
    platform::ReadUtf8Character(rest);
  return name.substr(0, name.size() - rest.size()).append(kDots);
}

}  // namespace

void CRecentFileList::SetSize(int64_t size) {
  // Clamping comes before the cast: 4294967297 becomes 9, where a bare cast would wrap to 1.
  size_ = static_cast<int32_t>(std::clamp<int64_t>(size, 1, kMaxSize));
  if (std::ssize(files_) > size_) files_.resize(size_);
}

void CRecentFileList::Add(const std::string& locator) {
  if (locator.empty()) return;
  Remove(locator);
  files_.insert(files_.begin(), locator);
  SetSize(size_);
  // `Remove` has just logged this locator as removed, even if it wasn't listed. That entry now
  // becomes the addition.
  changes_.back().isAdded = true;
}

void CRecentFileList::Remove(const std::string& locator) {
  std::erase_if(files_, [&](const std::string& file) {
    return file == locator || platform::ArePathsEquivalent(file, locator);
  });
  changes_.push_back({false, locator});
}

void CRecentFileList::ReplayChangesOf(const CRecentFileList& other) {
  for (const Change& change : other.changes_) {
    if (change.isAdded)
      Add(change.locator);
    else
      Remove(change.locator);
  }
}

bool CRecentFileList::Read(const uikit::Key& key, std::string_view subkey) {
  const uikit::Key stored = key.GetSubkey(subkey);
  const std::optional<int64_t> size = stored.ReadNumber("Size");
  if (!size) return false;
  files_.clear();
  SetSize(*size);
  const std::vector<std::string> files = ReadNumberedValues(stored, "File", 1);
  // `Add` inserts at the top, so the oldest file has to go first.
  for (const std::string& file : files | std::views::reverse) Add(file);
  changes_.clear();
  return true;
}

bool CRecentFileList::Write(const uikit::Key& key, std::string_view subkey) const {
  const std::optional<uikit::Key> stored = RecreateSubkey(key, subkey);
  return stored && stored->WriteNumber("Size", size_) && WriteNumberedValues(*stored, "File", files_, 1);
}

std::string CRecentFileList::GetDisplayName(size_t index, std::string_view currentFolder) const {
  std::string path = files_.at(index);
  // Without a '>', `find` returns npos, and npos + 1 wraps to 0, so nothing is erased.
  if (path.starts_with('<')) path.erase(0, path.find('>') + 1);  // remove the name of the server
  const std::string name = platform::GetFileName(path);
  const std::string shown =
      uikit::AbbreviateName(platform::GetDir(path) == currentFolder ? name : path, kDisplayLength, false);
  return shown.empty() ? ShortenName(name) : shown;
}

}  // namespace reader::shell
