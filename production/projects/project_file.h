// The project file: lines that end with CR, LF or both. Paths are the file system's bytes, all else
// Windows-1252.
//
//   // Project Title        a comment
//   /T Sales                "/" or "-", a letter of either case, and the rest of the line
//   /F BrixaFlatFile        the import filter of the sources that follow
//   /S 0f3c...              what that filter's settings were, if it is a variant
//   /O {Options: ...}       the options of the next source
//   /src/a.tmf              a source; "/." or "./" before it is taken off, and hides what would look like no
//   path
//   @more.atp               the lines of another file
//
//   T  title that is the infobase's too   t  title   N  infobase   B  default build   C  intermediate file
//   D  project directory   E  log directory   M  master   R  report   V  validator directory
//   P, A  the pass phrases of infobase and master, which are read and never written
//
// A relative path starts at the project directory, which is the file's own folder unless D says otherwise.
#pragma once

#include <string>

#include "production/projects/project.h"

namespace production {

// 0, or kNotLoaded with what could be read. The project's directory is a full path afterwards.
int32_t ATProject_Read(tagATPROJECT& project, const std::string& path);
// 0, or kNotWritten with the old file as it was.
int32_t ATProject_Write(const tagATPROJECT& project, const std::string& path);

}  // namespace production
