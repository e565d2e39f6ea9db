// Remembers in the user's settings which project has built an infobase, so that another project doesn't
// replace the infobase by mistake.
#pragma once

#include <string>

#include "infobase_builder/projects/project.h"

namespace infobase_builder {

// Returns the project file that has built the existing infobase. Returns an empty string if it was this
// project, or if it isn't known.
std::string FindOtherBuilder(const std::string& infobase, const tagATPROJECT& project);
// Stores that this project has built the infobase. If the project has no file yet, only deletes the old
// entry.
void RecordBuilder(const std::string& infobase, const tagATPROJECT& project);

}  // namespace infobase_builder
