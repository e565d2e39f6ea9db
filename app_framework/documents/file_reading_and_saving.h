// Reads and saves whole files.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace app_framework {

// Returns nullopt if this is not a regular file or if it can't be read completely.
std::optional<std::string> ReadWholeFile(const std::string& path);
// Writes a new file, and then replaces the existing one. If an error occurs, the existing file remains
// unchanged. Returns 0 or a `platform::FileError`.
int SaveWholeFile(const std::string& path, std::string_view bytes);

// Reports whether this is a regular file that the user may read.
bool IsReadableFile(const std::string& path);
// Reports whether the path ends with this extension, ignoring case. The extension begins with a dot.
bool HasExtension(std::string_view path, std::string_view extension);

}  // namespace app_framework
