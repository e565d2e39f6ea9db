// Creates the folders for files that the program writes, and deletes the temporary files of the link checker.
#pragma once

#include <string>
#include <string_view>

namespace infobase_builder {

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

}  // namespace infobase_builder
