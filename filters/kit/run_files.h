// What a run reads and writes. It never replaces what it or its project reads. What else it has not made
// itself, or somebody has changed since, it replaces only when the user agrees.
#pragma once

#include <sys/stat.h>

#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "filters/kit/messages.h"
#include "filters/kit/session.h"
#include "platform/path.h"

namespace flt {

// The files that documents name, such as pictures. A stranger may have written a document, and the infobase
// may be passed on: so none comes along from a hidden folder, and the log names those from other folders.
class ReferencedFiles {
 public:
  // The messages of `Report`: which files have come from other folders, and which were left out.
  static constexpr const char *kIncludedMessage = "TavFlt:3927",
                              *kMessages[] = {kIncludedMessage, "TavFlt:3928"};

  // Whether the document that a reader has begun with may bring along a file that it, or what it leads to,
  // names. To be asked before the file is read.
  bool MayInclude(const std::string& document, const std::string& path);
  // To be called when the file has come in.
  void AddIncluded(const std::string& document, const std::string& path);
  // Logs, at the end of a run, which files have come from other folders and which were left out.
  void LogReport(const Messages& messages);

 private:
  struct Group {
    size_t count = 0;
    std::string first;
  };
  std::set<std::string> included_, hidden_;
  // Files from other folders, by the first folder of their path that does not hold the document too. Its
  // number says how many folders stand before it.
  std::map<std::pair<size_t, std::string>, Group> fromOtherFolders_;
};

struct RunFiles {
  void AddReadFile(const std::string& path) {
    struct stat file;
    if (std::string full; platform::GetFullPath(path, &full)) readPaths.insert(full);
    if (stat(path.c_str(), &file) == 0) readFiles.insert({file.st_dev, file.st_ino});
  }

  std::function<bool(const std::string& question)> askUser;  // none: the answer is Yes
  std::set<std::string> readPaths;                           // full paths
  std::set<std::string> replaceablePaths;       // may be replaced; with "/" at the end all in a folder
  std::set<std::pair<dev_t, ino_t>> readFiles;  // the same as `read`, whatever their names
  std::map<std::string, bool> answers;          // to questions that stand for several files
  std::vector<std::string> written;             // the files of the last output, which are in their places
  std::set<std::string> parts;                  // of them, the outputs that it was split into
  ReferencedFiles referencedFiles;
};

// Those of the `AskingRun`; without one, each filter session begins them anew.
inline RunFiles& GetRunFiles(tagTOOLSESSION* tool) {
  return tool->GetOrCreate<RunFiles>("RunFiles");
}

// A run of a program that asks the user: its files are known as long as this lives.
class InteractiveRun {
 public:
  InteractiveRun(tagTOOLSESSION* tool, std::function<bool(const std::string& question)> ask,
                 std::set<std::string> agreed = {})
      : tool_(tool) {
    GetRunFiles(tool) = {.askUser = std::move(ask), .replaceablePaths = std::move(agreed)};
  }
  ~InteractiveRun() { GetRunFiles(tool_) = {}; }
  InteractiveRun(const InteractiveRun&) = delete;
  InteractiveRun& operator=(const InteractiveRun&) = delete;

 private:
  tagTOOLSESSION* tool_;
};

}  // namespace flt
