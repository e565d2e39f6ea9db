// Finds the shadow files of an infobase. A shadow file contains a reader's notes and changes. It can only be
// opened together with the infobase for which it was created, or with a new edition of it.
#pragma once

#include <string>
#include <vector>

namespace infobase_builder {

// Returns the names of the shadow files that are in the same folder as the infobase and can be opened with
// it. If the pass phrase of the infobase is wrong, returns all shadow files in this folder that need a pass
// phrase, because it isn't known to which infobase they belong.
std::vector<std::string> FindShadowFiles(const std::string& infobase, const std::string& passPhrase);

}  // namespace infobase_builder
