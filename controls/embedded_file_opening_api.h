// Functions for files that were stored in an infobase. Anybody may have created these files, so they can be
// dangerous.
#pragma once

#include <string>
#include <string_view>

#include "controls/controls_library_startup.h"

// Asks the user whether to open the file with the program that the desktop uses for it, or to save a copy.
// Files that could run as a program can only be saved. Returns 0, ZRCTRL_CANCELLED or ZRCTRL_FAILED.
ZRCTRL_EXPORT int32_t ZrCtrl_OpenFile(ZWND owner, const char* path);
// Like ZrCtrl_OpenFile, but for the copy of a file that is stored in this infobase. Users who don't have the
// right to export from the infobase can only open the file.
ZRCTRL_EXPORT int32_t ZrCtrl_OpenStoredFile(ZWND owner, tagTAV* infobase, const char* path);

// Returns a name under which the file can safely be written to a folder. It contains no path, and the file
// isn't hidden.
inline std::string MakeSafeFileName(std::string_view storedName) {
  std::string name;
  for (const char c : storedName.substr(storedName.find_last_of("/\\") + 1)) {
    const bool isControl = static_cast<uint8_t>(c) < ' ' || c == '\x7F';
    if (!isControl && !(c == '.' && name.empty())) name += c;
  }
  return name.empty() ? "data" : name;
}
