// Completing what the user has typed of a path, and the folders that it needs. Nothing here changes the
// working folder, and no name is ever cut.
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

// A relative path starts at `base`.
std::string JoinPath(const std::string& base, std::string_view path);
// The file's name without its folder and what follows its last dot.
std::string GetFileStem(std::string_view path);
// The full path of a folder, without a separator at its end. Empty means `base`.
std::string GetQualifiedDirectory(std::string_view path, const std::string& base);

// The full path of a file. The defaults fill what it lacks, or has as "*"; they may be empty. The default
// name is a title, in Windows-1252.
std::string GetQualifiedPath(std::string_view path, const std::string& base, std::string_view defaultName,
                             std::string_view defaultExtension);
// Empty for "*.rtf"; "rtf" for "rtf;doc".
std::string GetQualifiedExtension(std::string_view extension);
// With at most three characters of the new one; an empty one removes the old.
std::string GiveNewExtension(std::string_view path, std::string_view extension);

// Both make the folder with its parents when it is missing, the first after asking. They tell the user when
// that fails, and answer whether it is there.
bool AT_CreateDirectory(const std::string& path);
bool AT_CreateDirectoryNoUserConfirm(const std::string& path);
// Offers to make a file's folder. When it is not there afterwards the file goes into `base`.
std::string EnsureDirectoryFor(const std::string& file, const std::string& fallbackDirectory);

// The last name of every validator directory.
constexpr std::string_view kValidatorDirectorySuffix = "/~VDB";
// Makes the directory and deletes its files. False, with nothing deleted, when it can't be made, or has
// another name once links are resolved.
bool DeleteValidatorFiles(const std::string& directory);

}  // namespace production
