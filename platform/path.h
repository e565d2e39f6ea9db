// Paths of files and folders. They are bytes, exactly as the file system returns them. Both "/" and "\" are
// accepted as separators, but only "/" is written.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// Replaces all backslashes with slashes.
std::string ToNativePath(std::string_view path);

// Determines the unique absolute path of a file, with all links resolved. The file doesn't have to exist, but
// its folder does. Returns false if the system rejects the path. The path is never truncated.
bool GetFullPath(const std::string& path, std::string* fullPath);

// Returns the temporary folder without a separator at the end. It is taken from TEMP, TMP or TMPDIR, or else
// from the system's default.
std::string GetTempPath();
// Returns a temporary folder for large files. On many computers, the usual temporary folder is in memory.
std::string GetLargeTempPath();

// The drive is "X:", or the server and share of a path that begins with two backslashes. The directory has no
// separator at its end, unless it is the root directory. The extension includes the dot.
struct PathComponents {
  std::string_view drive, directory, name, extension;
};
PathComponents FindPathComponents(std::string_view path);
std::string CreatePath(const PathComponents& parts, std::string_view subdirectory = {});

std::string GetDir(std::string_view path);       // drive and directory
std::string GetRootDir(std::string_view path);   // drive and a separator
std::string GetFileName(std::string_view path);  // name and extension

struct MergeInput {
  std::string_view path, base;
};
// Returns `path`, with a missing drive, directory, name or extension taken from `base`. A relative directory
// starts at the directory of `base`.
std::string MergePaths(const MergeInput& input);

// Removes "." and ".." from a path. Returns an empty string if ".." leads above the beginning of the path.
std::string CondensePath(std::string_view path);

// Returns whether both paths lead to the same file. If neither file exists, compares the absolute paths.
bool ArePathsEquivalent(const std::string& a, const std::string& b);
bool IsOnSameVolume(const std::string& a, const std::string& b);

// Shortens the name to 8 bytes and the extension to 3, and removes characters that some systems don't allow.
std::string TruncateTo8Dot3(std::string_view path);

// Returns the path of the file in `directory` that has this name. An exact match is preferred to a name in a
// different case. Returns an empty string if there is no such file.
std::string FindFileAnyCase(const std::string& directory, std::string_view name);

}  // namespace platform
