// Showing files in other programs, without waiting for them. A start that fails is told to the user, also
// when that turns out later. Paths are full ones.
#pragma once

#include <string>

#include "production/builds/run.h"

namespace production {

constexpr char kReaderProgram[] = "brevio";

// The program is a path or a name on the search path; without one the desktop chooses. False when the user
// has declined, or it has failed at once.
bool AT_WinExec(const std::string& program, const std::string& file);
void ViewInfobase(const std::string& path);
void ViewOutput(const Run& run);
inline void ViewMessageLog(const std::string& path) {
  AT_WinExec({}, path);
}

}  // namespace production
