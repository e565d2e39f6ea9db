// Allows programs to continue to run while the suite is updated.
#pragma once

namespace platform {

// Loads all libraries of the suite that are in the program's folder. `LoadModule` later returns these
// libraries, even if their files have been replaced in the meantime. The libraries of a new version would
// crash the program. Libraries by other people are only loaded when they are needed.
void LoadProductLibraries();

}  // namespace platform
