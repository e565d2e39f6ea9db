// Which project has built an infobase, as the user's settings know it, so that another one does not replace
// it by mistake.
#pragma once

#include <string>

#include "production/projects/project.h"

namespace production {

// The file of the project that has built what lies there. Empty when it is this project, or not known.
std::string FindOtherBuilder(const std::string& infobase, const tagATPROJECT& project);
// A project without a file leaves no note.
void RecordBuilder(const std::string& infobase, const tagATPROJECT& project);

}  // namespace production
