// The question before a project starts programs that its file has brought along.
#pragma once

#include "production/projects/project.h"

class QWidget;

namespace production {

// True at once when there are none, or the user has agreed to them before. A Yes is remembered.
bool ConfirmCommands(QWidget* parent, tagATPROJECT& project);

}  // namespace production
