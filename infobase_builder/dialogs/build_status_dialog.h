// The window that shows the progress of a run, and the summary that follows
#pragma once

#include <string>

#include "infobase_builder/builds/build_run.h"

class QWidget;

namespace infobase_builder {

class CAtelierDoc;

// Call this before a run. If the run reads the sources, but another program has changed the project file
// since it was opened or saved here, asks whether to use the outdated list of sources. Returns false if the
// run must not start.
bool ConfirmOutdatedSources(QWidget* parent, const CAtelierDoc& document, const BuildRun& run);

// Starts the run immediately, unless it would destroy a file that the project needs. Returns true if the run
// completed and the user has closed the window.
bool RunWithStatusWindow(QWidget* parent, const std::string& caption, BuildRun& run);

}  // namespace infobase_builder
