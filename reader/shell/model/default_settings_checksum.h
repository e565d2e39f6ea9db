// Distinguishes default settings from those that the user has changed. Menus, toolbars and keyboard shortcuts
// are stored together with a digest of the program's default at that time. If the stored values still match
// this digest, the user hasn't changed them. In this case, the reader uses its current default instead, so
// that the commands of a new version appear.
#pragma once

#include <string>
#include <vector>

#include "uikit/base/key.h"

namespace reader::shell {

// `WriteDefaultSettingsDigest` stores the digest of `values`, the program's default settings.
// `MatchesDefaultSettingsDigest` compares this digest with `values`, the settings that are stored under
// `key`. In both functions, `values` are the strings as they are stored, but without parts that can change by
// themselves, such as translated texts.
bool WriteDefaultSettingsDigest(const uikit::Key& key, const std::vector<std::string>& values);
bool MatchesDefaultSettingsDigest(const uikit::Key& key, const std::vector<std::string>& values);

}  // namespace reader::shell
