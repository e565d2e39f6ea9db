// What a run reads and writes. It never replaces what it or its project reads. What else it has not made
// itself, or somebody has changed since, it replaces only when the user agrees.
#pragma once

#include <sys/stat.h>

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "filters/kit/session.h"
#include "platform/path.h"

namespace flt {

// A program that asks begins this anew with each of its runs; else each filter session does.
struct RunFiles {
  void NoteRead(const std::string& path) {
    struct stat file;
    if (std::string full; platform::GetFullPath(path, &full)) read.insert(full);
    if (stat(path.c_str(), &file) == 0) readFiles.insert({file.st_dev, file.st_ino});
  }

  std::function<bool(const std::string& question)> ask;  // none: the answer is Yes
  std::set<std::string> read;                            // full paths
  std::set<std::string> agreed;  // may be replaced; with "/" at the end all in a folder
  std::set<std::pair<dev_t, ino_t>> readFiles;           // the same as `read`, whatever their names
  std::map<std::string, bool> answers;                   // to questions that stand for several files
  std::vector<std::string> written;                      // by the last output, which took their places
  std::set<std::string> parts;                           // of them, the outputs that it was split into
};

inline RunFiles& FilesOfRun(tagTOOLSESSION* tool) {
  return tool->Kept<RunFiles>("RunFiles");
}

}  // namespace flt
