// Keeps track of the files that a run (an import, export or build) reads and writes. A run never overwrites a
// file that it or its project reads. It may overwrite files that it has created itself, unless they have
// changed since then. Any other file is overwritten only if the user agrees.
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

// Files that documents refer to, such as pictures. Documents may come from strangers, and the infobase may be
// passed on to others. Therefore, files in hidden folders are never included, and the log lists all files
// that were included from other folders.
class ReferencedFiles {
 public:
  // Messages that LogIncludedFiles writes to the log. The first one lists files that were included from other
  // folders, and the second one lists files that were left out.
  static constexpr const char *kIncludedMessage = "TavFlt:3927",
                              *kMessages[] = {kIncludedMessage, "TavFlt:3928"};

  // Returns whether a document may include a file that it refers to directly or indirectly. Hidden files are
  // not allowed (see platform::IsFileHiddenFromDocument). `document` is the file that the reader was asked to
  // import, not a file that it includes. Call this before you read the file.
  bool MayIncludeFile(const std::string& document, const std::string& filePath);
  // Call this after a file has been included.
  void AddIncludedFile(const std::string& document, const std::string& filePath);
  // Call this at the end of a run. Logs which files were included from other folders, and which were left
  // out.
  void LogIncludedFiles(const Messages& messages);

 private:
  struct Group {
    size_t count = 0;
    std::string first;
  };
  std::set<std::string> included_, hidden_;
  // Included files outside the document's folder. To keep the log short, files are grouped by the first
  // folder in their path that isn't also in the document's path. The key consists of the number of folders
  // above this folder, and the path of this folder.
  std::map<std::pair<size_t, std::string>, Group> fromOtherFolders_;
};

struct InputAndOutputFiles {
  void AddReadFile(const std::string& path) {
    struct stat file;
    if (std::string full; platform::GetFullPath(path, &full)) readPaths.insert(full);
    if (stat(path.c_str(), &file) == 0) readFiles.insert({file.st_dev, file.st_ino});
  }

  std::function<bool(const std::string& question)> askUser;  // if empty, all questions are answered with Yes
  std::set<std::string> readPaths;                           // full paths of the files that were read
  // Paths that may be overwritten without asking; a path that ends with "/" stands for all files in this
  // folder.
  std::set<std::string> replaceablePaths;
  // Device and inode of the files in `readPaths`. They identify a file even if another path leads to it.
  std::set<std::pair<dev_t, ino_t>> readFiles;
  std::map<std::string, bool> answers;  // the user's answers to questions that apply to several files
  // The final paths of the files in the last output. Set after the files have been moved there.
  std::vector<std::string> written;
  std::set<std::string> parts;  // the files in `written` that are parts of a split output
  ReferencedFiles referencedFiles;
};

// Returns the files of the current run. They are kept as long as an InteractiveRun exists. Without an
// InteractiveRun, each filter session starts with an empty list.
inline InputAndOutputFiles& GetInputAndOutputFiles(tagTOOLSESSION* tool) {
  return tool->GetOrCreate<InputAndOutputFiles>("RunFiles");
}

// If a program can ask the user questions, it creates this object before a run. The run's list of files is
// deleted together with this object.
class InteractiveRun {
 public:
  InteractiveRun(tagTOOLSESSION* tool, std::function<bool(const std::string& question)> ask,
                 std::set<std::string> agreed = {})
      : tool_(tool) {
    GetInputAndOutputFiles(tool) = {.askUser = std::move(ask), .replaceablePaths = std::move(agreed)};
  }
  ~InteractiveRun() { GetInputAndOutputFiles(tool_) = {}; }
  InteractiveRun(const InteractiveRun&) = delete;
  InteractiveRun& operator=(const InteractiveRun&) = delete;

 private:
  tagTOOLSESSION* tool_;
};

}  // namespace flt
