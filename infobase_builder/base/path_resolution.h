// Functions that complete the paths that users type. They never change the working folder and never shorten
// names.
#pragma once

#include <string>
#include <string_view>

namespace infobase_builder {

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

}  // namespace infobase_builder
