// The folder of a project can be copied as a whole. When the project names its files in full, as one does
// whose folder is another than that of its file, the copy still reads and writes the old ones.
#pragma once

#include <string>

#include "production/projects/project.h"

namespace production {

// The folder from which the project reads its sources though most of them lie beside its own file, too.
// Empty when there is none, or when the user has said that it is meant.
std::string FindOriginalFolder(const tagATPROJECT& project);
void KeepUsingOriginals(const tagATPROJECT& project, const std::string& originalFolder);
// From now on the project reads what lies beside its file, and writes there.
void SwitchToCopies(tagATPROJECT& project, const std::string& originalFolder);

}  // namespace production
