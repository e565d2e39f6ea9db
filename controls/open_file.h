// Files that come out of an infobase, which may come from anybody.
#pragma once

#include <string>
#include <string_view>

#include "controls/zrctrl.h"

// Asks the user, and then has the desktop open the file, or saves a copy. What could run as a program can
// only be saved. Answers 0, ZRCTRL_CANCELLED or ZRCTRL_FAILED.
ZRCTRL_EXPORT int32_t ZrCtrl_OpenFile(ZWND owner, const char* path);

// The name under which such a file may be written into a folder of ours: it leads nowhere else and is not
// hidden.
inline std::string MakeSafeFileName(std::string_view storedName) {
  std::string name;
  for (const char c : storedName.substr(storedName.find_last_of("/\\") + 1)) {
    const bool isControl = static_cast<uint8_t>(c) < ' ' || c == '\x7F';
    if (!isControl && !(c == '.' && name.empty())) name += c;
  }
  return name.empty() ? "data" : name;
}
