// Selects the import filter for each source
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

#include "production/base/tools.h"
#include "production/projects/project.h"

namespace production {

struct SourceType {
  std::string filter, description;
  FILESYSTEMTYPE type = kFile;
};

// Remembers filters and the user's decisions while several files are added, so that nothing is looked up or
// asked twice.
struct ADDFILES {
  // Finds a filter by its key or its name. Returns nullopt if there is no such filter.
  const std::optional<SourceType>& FindSourceType(const std::string& keyOrName);

  Tools fileFilters = ListFileFilters();
  // Keys of the filters that the user chose with "Apply to All": [0] for files that no filter recognizes, [1]
  // for others
  std::set<std::string> chosenForAll[2];
  std::set<std::string> skipped;  // groups of files that the user has skipped and that aren't documents
  std::map<std::string, std::optional<SourceType>> resolved;
  int32_t stopReason = kNotLoaded;  // message for a project that isn't complete because of kStopAdding
};

// Asks the user if several filters can read the file, or none. Returns 0, kSkipped or kStopAdding.
int32_t DetectFileType(const std::string& path, ADDFILES& addedFiles, std::string* filter);

// Appends a source to the project. If no filter is given, or if the filter of a file doesn't exist, the
// filter is detected from the file. The unknown filter of a URL is kept. Returns 0, kSkipped or kStopAdding.
int32_t ATProject_InsertFile(tagATPROJECT& project, ADDFILES& session, const std::string& path,
                             const std::string& filter, const std::string& options = {});

// Changes the filter of the source and clears the options, because they belonged to the old filter.
void SetNewFilter(tagSOURCEFILENODE& source, const Tool& filter);
// Call this after filters were renamed or removed. It updates the displayed type of each source, and selects
// a new filter if the old one no longer exists. Returns false if nothing changed.
bool ReplaceMissingFilters(tagATPROJECT& project);

}  // namespace production
