// Functions that complete the paths that users type, and create the folders that these paths need. They never
// change the working folder and never shorten names.
#pragma once

#include <string>
#include <string_view>

namespace production {

std::string GetWorkingFolder();
bool IsDirectory(const std::string& path);
bool PathExists(const std::string& path);
inline bool HasLineBreak(std::string_view text) {
  return text.find_first_of("\r\n") != std::string_view::npos;
}

// Appends `path` to `base`, unless `path` is absolute.
std::string JoinPath(const std::string& base, std::string_view path);
// Returns the file name without its folder and without its extension.
std::string GetFileStem(std::string_view path);
// Returns the full path of a folder, without a trailing separator. An empty path means `base`.
std::string GetQualifiedDirectory(std::string_view path, const std::string& base);

// Returns the full path of a file. If the name or extension is missing or given as "*", it is replaced by its
// default, which may be empty. The default name is a title in Windows-1252.
std::string GetQualifiedPath(std::string_view path, const std::string& base, std::string_view defaultName,
                             std::string_view defaultExtension);
// Returns the part before the first separator or wildcard: "rtf" for "rtf;doc", and an empty string for
// "*.rtf".
std::string GetQualifiedExtension(std::string_view extension);
// Replaces the extension of the path. Only the first three characters of the new extension are used; an empty
// one removes the old extension.
std::string GiveNewExtension(std::string_view path, std::string_view extension);

// Both functions create the folder and its parents if they are missing; the first one asks the user before it
// does so. They show a message if this fails, and return whether the folder exists.
bool AT_CreateDirectory(const std::string& path);
bool AT_CreateDirectoryNoUserConfirm(const std::string& path);
// If the folder for this file is missing, asks the user whether to create it. If the folder still doesn't
// exist, returns a path with the same file name in `fallbackDirectory`. Otherwise, returns `filePath`.
std::string EnsureParentDirectory(const std::string& filePath, const std::string& fallbackDirectory);

// The name of every validator directory. These directories contain the temporary files of the link checker.
constexpr std::string_view kValidatorDirectorySuffix = "/~VDB";
// Creates the directory if necessary and deletes the files in it. Deletes nothing and returns false if the
// directory can't be created or doesn't have the name above. If the directory is a link, its target must have
// this name, too.
bool DeleteValidatorFiles(const std::string& directory);

}  // namespace production
