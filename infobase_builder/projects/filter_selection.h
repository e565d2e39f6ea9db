// Selects the import filter for each source
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

#include "infobase_builder/base/filter_and_build_step_registry.h"
#include "infobase_builder/projects/project.h"

namespace infobase_builder {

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
  std::set<std::string> skipped;  // kinds of files, such as pictures, that the user has skipped; later files
                                  // of the same kind are skipped without a question, unless they are
                                  // documents
  std::map<std::string, std::optional<SourceType>> resolved;
  int32_t stopReason = kNotLoaded;  // ID of the message to show if kStopAdding leaves a project incomplete
};

// Detects the filter for a file. If several filters can read the file, or none can, asks the user. Returns 0,
// kSkipped or kStopAdding.
int32_t DetectFileType(const std::string& path, ADDFILES& addedFiles, std::string* filter);

// Appends a source to the project. If `filter` is empty or doesn't exist, detects the filter from the file.
// If the source is a URL, keeps the unknown filter instead. Returns 0, kSkipped or kStopAdding.
int32_t ATProject_InsertFile(tagATPROJECT& project, ADDFILES& session, const std::string& path,
                             const std::string& filter, const std::string& options = {});

// Changes the filter of the source and clears the options, because they belonged to the old filter.
void SetNewFilter(tagSOURCEFILENODE& source, const Tool& filter);
// Call this after filters were renamed or removed. It updates the displayed type of each source, and selects
// a new filter if the old one no longer exists. Returns false if nothing changed.
bool ReplaceMissingFilters(tagATPROJECT& project);

}  // namespace infobase_builder
