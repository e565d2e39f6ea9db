// What kind of file somebody has put into an infobase, or sent with a project.
#pragma once

#include <string>
#include <string_view>

namespace controls {

struct FileKind {
  std::string description;  // UTF-8, in the desktop's language
  bool couldRun;  // a program, script, desktop entry or installation package, by its name or by its content
};

constexpr size_t kBytesToJudge = 16384;

// `beginning` is that much of the file, or all of it.
FileKind JudgeFile(std::string_view name, std::string_view beginning);

}  // namespace controls
