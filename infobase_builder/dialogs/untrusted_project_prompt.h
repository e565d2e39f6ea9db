// A project file may come from someone else. These questions appear before such a project starts programs,
// reads private files, or writes outside its own folder.
#pragma once

#include "infobase_builder/projects/project.h"

class QWidget;

namespace infobase_builder {

// Returns true without a question if there is nothing to confirm, or if the user has already agreed. The
// user's consent is remembered.
bool ConfirmForeignAccess(QWidget* parent, tagATPROJECT& project, bool readsSources);

}  // namespace infobase_builder
