// A project: the infobase to build, the files and folders that builds use, and the list of sources
#pragma once

#include <cstdint>
#include <ctime>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "filters/kit/session.h"

namespace infobase_builder {

enum FILESYSTEMTYPE { kFile, kUrl };

struct FileInfo {
  enum Status { kUnchecked, kPresent, kMissing };
  Status status = kUnchecked;
  uint64_t size = 0;
  std::optional<std::time_t> modified;
};

struct tagSOURCEFILENODE {
  std::string path;
  std::string filter, options;  // the key of an import filter, and its option string
  std::string description;      // the name of the filter
  FILESYSTEMTYPE type = kFile;
  FileInfo info;
  uint64_t requestId = 0;  // identifies the latest request for `info`; older results are ignored
  // The source came with the project file, and the user hasn't confirmed it yet (see
  // unsafe_project_content_scan.h).
  bool isForeign = false;
  // The position in the original order, which the user can restore after sorting the list; nullopt if the
  // list wasn't sorted since the source was added or moved
  std::optional<size_t> unsortedPosition;

  std::string GetDisplayName() const;
};

// Paths are stored as the user entered them; relative paths are based on `directory`. Texts are encoded in
// Windows-1252.
struct tagATPROJECT {
  std::string file;  // the project file; empty if the project was never saved
  std::string title, defaultBuild;
  std::string directory, infobase, report, intermediate, logDirectory;
  // Contains the master, the validator directory and the passwords. The option pages of steps can also change
  // the master and the passwords. `buildInfo.title` is empty unless the infobase has the same title as the
  // project.
  _FLTBUILDINFO buildInfo{.capabilities = FLTBUILD_ALL};
  std::vector<tagSOURCEFILENODE> sources;  // in the order in which they are added to the infobase
  bool detectionUsed = false;  // filters were detected or have changed, so the project file is outdated
  // The project file contains comments or includes other files, which are lost when it is saved.
  bool isHandwritten = false;
  // Commands and paths that came with the project file, and that the user hasn't confirmed yet (see
  // unsafe_project_content_scan.h)
  std::set<std::string> foreign;
  std::string builtInfobase;  // an infobase that a build has created where none existed before

  // These functions return absolute paths, with defaults for missing values.
  std::string GetPath(const tagSOURCEFILENODE& source) const;
  std::string GetInfobase() const { return GetInfobase(infobase); }
  std::string GetIntermediate() const;
  std::string GetMaster() const { return GetMaster(buildInfo.master); }  // empty if there is no master
  std::string GetValidatorDirectory() const { return GetValidatorDirectory(buildInfo.validatorDirectory); }
  std::string GetLogDirectory() const;
  // These functions return the path that would result if the setting had this value.
  std::string GetInfobase(const std::string& path) const;
  std::string GetMaster(const std::string& path) const;
  std::string GetValidatorDirectory(const std::string& path) const;
  bool IsSameInfobase(const std::string& infobasePath, const std::string& masterPath) const;
};

constexpr size_t kMaxTitleLength = 127, kMaxPassPhraseLength = 1023;

// Returns the path for an infobase that is named after the title. If this file already exists, adds a number
// to the name. Used for projects that haven't been saved yet, so that they don't replace an existing
// infobase.
std::string GetFreeInfobasePath(const std::string& directory, const std::string& title);

// Returns a path in the log directory if that exists, and next to the infobase otherwise.
std::string ATProject_GetLogFile(const tagATPROJECT& project);

// Positions in the list of sources, in ascending order
using Rows = std::vector<size_t>;

// These functions move the sources at `rows` without changing their relative order, and update `rows` to the
// new positions. They return false if none of these sources can move in this direction.
bool ATProject_Movetotop(tagATPROJECT& project, Rows& rows);
bool ATProject_Moveup(tagATPROJECT& project, Rows& rows);
bool ATProject_Movedown(tagATPROJECT& project, Rows& rows);
bool ATProject_Movetobottom(tagATPROJECT& project, Rows& rows);
bool CanMoveSourcesUp(const Rows& rows);
bool CanMoveSourcesDown(const tagATPROJECT& project, const Rows& rows);
void ATProject_DeleteFile(tagATPROJECT& project, const Rows& rows);
// Rearranges the sources. Only the sources at these positions are kept, in this order.
void ATProject_KeepInOrder(tagATPROJECT& project, const std::vector<size_t>& newOrder);

// Returns, for example, "11263B", "11KB" or "9MB".
std::string FormatSize(uint64_t size);

}  // namespace infobase_builder
