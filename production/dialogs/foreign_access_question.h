// The questions before a project starts programs, takes in private files, or writes beyond its own folder, as
// its file wants it.
#pragma once

#include "production/projects/project.h"

class QWidget;

namespace production {

// True at once when there is nothing to ask, or the user has agreed to it before. A Yes is remembered.
bool ConfirmForeignAccess(QWidget* parent, tagATPROJECT& project, bool readsSources);

}  // namespace production
