// Reads and writes project files. Their lines end with CR, LF or both. Paths are stored as the bytes that the
// file system uses, and other texts in UTF-8; older files contain texts in Windows-1252.
//
//   // Project Title        a comment
//   /T Sales                an option: "/" or "-", a letter in upper or lower case, and its value
//   /F BrixaFlatFile        the import filter for the following sources
//   /S 0f3c...              a hash of this filter's settings, if it is a variant that a user has created
//   /O {Options: ...}       the options for the next source
//   /src/a.tmf              a source; "/." or "./" precedes it if it would look like another kind of line
//   @more.atp               another file whose lines are inserted here
//
//   T  title, also used for the infobase   t  title   N  infobase   B  default build   C  intermediate file
//   D  project directory   E  log directory   M  master   R  report   V  validator directory
//   P, A  the passwords of the infobase and the master; they are read, but never written
//
// Relative paths are based on the project directory. This is the folder of the project file, unless D
// specifies another one.
#pragma once

#include <string>

#include "infobase_builder/projects/project.h"

namespace infobase_builder {

// Returns 0, or the ID of an error message if only part of the project could be read. Afterwards, the
// project's directory is an absolute path.
int32_t ATProject_Read(tagATPROJECT& project, const std::string& path);
// Returns 0, or kNotWritten if the project couldn't be saved. In this case, the old file is unchanged, and
// `reason` receives a sentence for the user.
int32_t ATProject_Write(const tagATPROJECT& project, const std::string& path, std::string* reason = nullptr);

}  // namespace infobase_builder
