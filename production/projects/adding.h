// Binding a source to the import filter that reads it.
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

// What the files of one insertion share, so that neither the settings nor the user are asked the same for
// each.
struct ADDFILES {
  // By a filter's key or name; none when there is no such filter.
  const std::optional<SourceType>& Resolve(const std::string& filter);

  Tools fileFilters = ListFileFilters();
  // The keys that the user chose for all files: of those that no filter recognizes, and of the others.
  std::set<std::string> chosenForAll[2];
  std::set<std::string> skipped;  // kinds of files that are no documents
  std::map<std::string, std::optional<SourceType>> resolved;
};

// Asks the user when several filters fit, or none. 0, kSkipped or kStopAdding.
int32_t DetectFileType(const std::string& path, ADDFILES& session, std::string* filter);

// Appends a source. Without a filter, or with one that is gone, a file's is detected. 0, kSkipped or
// kStopAdding.
int32_t ATProject_InsertFile(tagATPROJECT& project, ADDFILES& session, const std::string& path,
                             const std::string& filter, const std::string& options = {});

// The options belong to the old filter, and go.
void SetNewFilter(tagSOURCEFILENODE& source, const Tool& filter);
// After filters were renamed or removed: every source gets its filter's name, or another filter. False when
// nothing has changed.
bool RepairTypes(tagATPROJECT& project);

}  // namespace production
