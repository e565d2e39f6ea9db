/*
 * Decides which files a document may pull in and collects what the log will say about them. A
 * reader asks first, includes the file and then registers it, since registration lets a hidden
 * file pass later. Files are compared by canonical path, so links don't make one file look like
 * two.
 */
#include "filters/kit/file_overwrite_protection.h"

#include <algorithm>
#include <filesystem>

#include "filters/kit/strings.enu.h"
#include "platform/paths_from_other_systems.h"

namespace flt {

namespace fs = std::filesystem;

// Hidden files are allowed if the same run has already included them. For example, an intermediate file may
// refer to pictures that were included when the intermediate file was created.
bool ReferencedFiles::MayIncludeFile(const std::string& document, const std::string& filePath) {
  if (!platform::IsFileHiddenFromDocument(document, filePath)) return true;
  std::error_code error;
  const std::string full = fs::canonical(filePath, error);
  if (included_.contains(full)) return true;
  hidden_.insert(full);
  return false;
}

void ReferencedFiles::AddIncludedFile(const std::string& document, const std::string& filePath) {
  std::error_code error;
  const fs::path full = fs::canonical(filePath, error);
  // If the path can't be resolved, it is empty here and nothing is stored. Repeated files count
  // once.
  if (!fs::is_regular_file(full, error) || !included_.insert(full).second) return;
  const fs::path home =
      fs::canonical(fs::absolute(platform::ToNativePath(document), error).parent_path(), error);
  // For a document in /w/doc and a picture /w/art/x/p.png, the parts "/" and "w" are shared, so
  // the key is {2, "/w/art"}. A file in the document's folder or below it reaches the end of home
  // and isn't listed.
  const auto [away, rest] = std::mismatch(full.begin(), full.end(), home.begin(), home.end());
  if (rest == home.end()) return;
  fs::path group;
  size_t shared = 0;
  for (auto step = full.begin(); step != away; ++step, ++shared) group /= *step;
  Group& found = fromOtherFolders_[{shared, group / *away}];
  if (found.count++ == 0) found.first = full;
}

void ReferencedFiles::LogIncludedFiles(const Messages& messages) {
  const auto report = [&](uint32_t message, const std::vector<std::string>& names) {
    std::string list;
    for (const std::string& name : names) list += (list.empty() ? "" : ", ") + name;
    if (!list.empty()) messages.FltLogMessage(message, {list});
  };
  std::vector<std::string> names;
  for (const auto& [place, group] : std::exchange(fromOtherFolders_, {}))
    names.push_back(group.count == 1 ? group.first
                                     : common::FormatPrintf(messages.GetString(msg::kFilesIn),
                                                            {place.second, group.count}));
  report(msg::kTakenFromElsewhere, names);
  const std::set<std::string> hidden = std::exchange(hidden_, {});
  report(msg::kHiddenLeftOut, {hidden.begin(), hidden.end()});
}

}  // namespace flt
