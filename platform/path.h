// Names of files and folders. They are the file system's own bytes. "/" and "\" both separate when read; "/"
// is written.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// With every separator as the system wants it.
std::string ToNativePath(std::string_view path);

// The one full name of a file, whether or not it exists: from the root, links resolved. False when the system
// refuses the name; it is never cut.
bool GetFullPath(const std::string& path, std::string* full);

// The temporary folder without a separator at its end: TEMP, TMP, TMPDIR, then the system's.
std::string GetTempPath();
// The same for what may become large: where temporary files usually lie is memory on many machines.
std::string GetLargeTempPath();

// The drive is "X:" or the server and share of a name that begins with two backslashes. The directory is
// without its last separator, unless it is the root. The extension has its dot.
struct PathComponents {
  std::string_view drive, directory, name, extension;
};
PathComponents FindPathComponents(std::string_view path);
std::string CreatePath(const PathComponents& parts, std::string_view subdirectory = {});

std::string GetDir(std::string_view path);       // drive and directory
std::string GetRootDir(std::string_view path);   // drive and a separator
std::string GetFileName(std::string_view path);  // name and extension

// What `path` lacks of drive, directory, name and extension comes from `base`; a relative directory starts
// at the base's.
struct MergeInput {
  std::string_view path, base;
};
std::string MergePaths(const MergeInput& input);

// Takes out "." and ".." steps. Empty when they lead above the start or are malformed.
std::string CondensePath(std::string_view path);

// Whether both name the same file; for names that don't exist, whether they read the same.
bool ArePathsEquivalent(const std::string& a, const std::string& b);
bool IsOnSameVolume(const std::string& a, const std::string& b);

// At most 8 characters of the name and 3 of the extension, without those that some systems refuse.
std::string TruncateTo8Dot3(std::string_view path);

// The file in `directory` whose name equals `name` but for the case of its letters; the exact name first.
// Empty when there is none.
std::string FindFileAnyCase(const std::string& directory, std::string_view name);

}  // namespace platform
