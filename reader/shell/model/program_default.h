// Distinguishes default settings from those that the user has changed. Menus, toolbars and keyboard shortcuts
// are stored together with a digest of the program's default at that time. If the stored values still match
// this digest, the user hasn't changed them. In this case, the reader uses its current default instead, so
// that the commands of a new version appear.
#pragma once

#include <string>
#include <vector>

#include "uikit/base/key.h"

namespace reader::shell {

// `values` are the strings as they are stored, but without parts that can change by themselves, such as
// translated texts. `WriteDefaultSettingsDigest` stores the digest of the default, and
// `MatchesDefaultSettingsDigest` compares the stored values with that digest.
bool WriteDefaultSettingsDigest(const uikit::Key& key, const std::vector<std::string>& values);
bool MatchesDefaultSettingsDigest(const uikit::Key& key, const std::vector<std::string>& values);

}  // namespace reader::shell
