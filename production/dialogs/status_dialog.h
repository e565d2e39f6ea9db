// The window under which a run takes place, and the report that follows it.
#pragma once

#include <string>

#include "production/builds/run.h"

class QWidget;

namespace production {

// Starts it at once, unless it would destroy a file that the project needs. True when it has come to its end
// and the user has closed the window then.
bool RunWithStatusWindow(QWidget* parent, const std::string& caption, Run& run);

}  // namespace production
