// Showing files in other programs. Paths are full ones. A start that fails is told to the user.
#pragma once

#include <string>

namespace production {

constexpr char kReaderProgram[] = "brevio";

// The program is a path or a name on the search path; without one the desktop chooses.
bool AT_WinExec(const std::string& program, const std::string& file);
void ViewInfobase(const std::string& path);
inline void ViewMessageLog(const std::string& path) {
  AT_WinExec({}, path);
}

}  // namespace production
