// What a producer keeps: the infobase to build, the files and folders that builds use, and the sources.
#pragma once

#include <cstdint>
#include <ctime>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "filters/kit/session.h"

namespace production {

enum FILESYSTEMTYPE { kFile, kUrl };

struct FileInfo {
  enum Status { kUnchecked, kPresent, kMissing };
  Status status = kUnchecked;
  uint64_t size = 0;
  std::optional<std::time_t> modified;
};

struct tagSOURCEFILENODE {
  std::string path;
  std::string filter, options;  // an import filter's key, and its option string
  std::string description;      // that filter's name
  FILESYSTEMTYPE type = kFile;
  FileInfo info;
  uint64_t requestId = 0;  // the number under which its information was asked for last
  bool isForeign = false;  // the project's file has brought it along (foreign_items.h)

  std::string GetDisplayName() const;
};

// Paths are kept as they were given; a relative one starts at `directory`. Texts are Windows-1252.
struct tagATPROJECT {
  std::string file;  // in which it is kept, if any
  std::string title, defaultBuild;
  std::string directory, infobase, report, intermediate, logDirectory;
  // With the master, the validator directory and the pass phrases, which the pages of steps change too. Its
  // title is the project's when that is to be the infobase's, and else empty.
  _FLTBUILDINFO buildInfo{.capabilities = FLTBUILD_ALL};
  std::vector<tagSOURCEFILENODE> sources;  // in the order of building
  bool detectionUsed = false;              // its file does not say yet which filters are chosen now
  bool isHandwritten = false;              // its file has remarks or lists that saving does not keep
  std::set<std::string> foreign;           // what its file has brought along (foreign_items.h)
  std::string builtInfobase;               // the infobase that a run has made where there was none

  // Full paths, with the defaults for what is missing.
  std::string GetPath(const tagSOURCEFILENODE& source) const;
  std::string GetInfobase() const { return GetInfobase(infobase); }
  std::string GetIntermediate() const;
  std::string GetMaster() const { return GetMaster(buildInfo.master); }  // empty when there is none
  std::string GetValidatorDirectory() const { return GetValidatorDirectory(buildInfo.validatorDirectory); }
  std::string GetLogDirectory() const;
  // What they would be with another value.
  std::string GetInfobase(const std::string& path) const;
  std::string GetMaster(const std::string& path) const;
  std::string GetValidatorDirectory(const std::string& path) const;
  bool IsSameInfobase(const std::string& infobasePath, const std::string& masterPath) const;
};

constexpr size_t kMaxTitleLength = 127, kMaxPassPhraseLength = 1023;

// Named after the title, and after that with a number while the name is taken: for a project that may never
// be saved.
std::string GetFreeInfobasePath(const std::string& directory, const std::string& title);

// In the log directory while that exists, else beside the infobase.
std::string ATProject_GetLogFile(const tagATPROJECT& project);

// Positions in the source list, ascending.
using Rows = std::vector<size_t>;

// The entries keep their order among themselves, and `rows` follows them. False when none can move that way.
bool ATProject_Movetotop(tagATPROJECT& project, Rows& rows);
bool ATProject_Moveup(tagATPROJECT& project, Rows& rows);
bool ATProject_Movedown(tagATPROJECT& project, Rows& rows);
bool ATProject_Movetobottom(tagATPROJECT& project, Rows& rows);
bool CanMoveUp(const Rows& rows);
bool CanMoveDown(const tagATPROJECT& project, const Rows& rows);
void ATProject_DeleteFile(tagATPROJECT& project, const Rows& rows);
// Only the entries at these positions stay, in this order.
void ATProject_Reorder(tagATPROJECT& project, const std::vector<size_t>& order);

// "11263B", "11KB", "9MB".
std::string FormatSize(uint64_t size);

}  // namespace production
