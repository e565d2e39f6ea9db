// Detects the type of a file that somebody has stored in an infobase, or sent with a project.
#pragma once

#include <string>
#include <string_view>

namespace controls {

struct FileType {
  std::string description;  // UTF-8, in the desktop's language
  // The name or the content is that of a program, a script, a desktop entry or an installation package.
  bool mayBeExecutable;
};

constexpr size_t kDetectionBytes = 16384;

// `beginning` contains the first `kDetectionBytes` of the file, or the whole file if it is shorter.
FileType DetectFileType(std::string_view name, std::string_view beginning);

}  // namespace controls
