// What the program gives and the user can change is stored with a digest of what the program gave then. While
// the two are alike, nothing was changed, and what the program gives now takes the place of what is stored.
#pragma once

#include <string>
#include <vector>

#include "uikit/base/key.h"

namespace reader::shell {

// The values as they are stored, without what may change by itself.
bool WriteProgramDefault(const uikit::Key& key, const std::vector<std::string>& values);
bool IsProgramDefault(const uikit::Key& key, const std::vector<std::string>& values);

}  // namespace reader::shell
