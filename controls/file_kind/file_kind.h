// What kind of file somebody has put into an infobase, or sent with a project.
#pragma once

#include <string>
#include <string_view>

namespace controls {

struct FileKind {
  std::string description;  // UTF-8, in the desktop's language
  bool mayBeExecutable;     // a program, script, desktop entry or installation package, by its name or by its
                            // content
};

constexpr size_t kDetectionBytes = 16384;

// `beginning` is that much of the file, or all of it.
FileKind DetectFileKind(std::string_view name, std::string_view beginning);

}  // namespace controls
