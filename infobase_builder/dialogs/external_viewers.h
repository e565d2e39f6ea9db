// Opens files in other programs without waiting for them. If a program can't be started, a message appears,
// even if the failure is detected later. All paths are absolute.
#pragma once

#include <string>

#include "infobase_builder/builds/build_run.h"

namespace infobase_builder {

constexpr char kReaderProgram[] = "brevio";

// `program` is a path or a name that is found with PATH; if it is empty, the desktop chooses a program.
// Returns false if the user declined, or if the program couldn't be started.
bool AT_WinExec(const std::string& program, const std::string& file);
void ViewInfobase(const std::string& path);
void ViewOutput(const BuildRun& run);
inline void ViewMessageLog(const std::string& path) {
  AT_WinExec({}, path);
}

}  // namespace infobase_builder
