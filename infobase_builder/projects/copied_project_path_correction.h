// Users copy the folder of a project, for example to prepare the next edition. If the project file contains
// absolute paths, the copied project still uses the files in the original folder. Older projects have such
// paths, and so have projects whose directory isn't the folder of their file.
#pragma once

#include <string>

#include "infobase_builder/projects/project.h"

namespace infobase_builder {

// Returns the original folder if this project is a copy that still reads its sources from there, although
// most of them also exist next to the project file. Returns an empty string if this isn't the case, or if the
// user has decided to keep using the original folder.
std::string FindOriginalFolder(const tagATPROJECT& project);
void KeepUsingOriginals(const tagATPROJECT& project, const std::string& originalFolder);
// Changes the project so that it reads the files next to the project file, and writes its output there.
void SwitchToCopies(tagATPROJECT& project, const std::string& originalFolder);

}  // namespace infobase_builder
