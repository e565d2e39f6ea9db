// Transforms are tools that convert one file to another, before an import filter reads it or after an export
// filter has written it.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "filters/framework/tools/attached_filter_settings.h"

namespace framework {

// A file that a transform has written for the next transform or for the import filter. While it is in use, it
// has a unique name, because other runs may be converting the same source.
struct IntermediateFile {
  std::string path;       // the current path
  std::string finalName;  // the path to which `FinishIntermediateFile` moves the file
  std::string kind;       // kind of file; shown when the user is asked whether files of this kind may replace
                          // existing ones
  bool isNumbered = false;
  bool isDeleted = false;  // whether `FinishIntermediateFile` deletes the file instead of moving it
};

// Runs a list of transforms. Each one converts the output of the previous one.
class FileTransformChain {
 public:
  // `sources` contains all sources of the run. It may be empty if `source` is the only one.
  FileTransformChain(tagTOOLSESSION* tool, std::string source, std::span<const tagFLTSOURCE> sources = {})
      : tool_(tool), source_(source), currentFile_{source, source}, sources_(sources) {}
  // Deletes the last intermediate file unless `FinishIntermediateFile` has moved it to its final name.
  ~FileTransformChain();
  FileTransformChain(const FileTransformChain&) = delete;
  FileTransformChain& operator=(const FileTransformChain&) = delete;

  // Returns 0, TFERR_NOTHING_TO_DO for an empty list, or the first result that isn't 0. If `finalName` is
  // given, the last transform writes this file, and `FinishIntermediateFile` need not be called.
  int32_t Run(const std::vector<AttachedTool>& transforms, const std::string& finalName = {});
  const std::string& GetFile() const { return currentFile_.path; }
  // Call this after the output of the last transform has been read, even if reading failed. Moves this file
  // to its final path, which may require asking the user. If the session's delete mode (FLTDELETE_*) says so,
  // deletes the file instead.
  void FinishIntermediateFile();

 private:
  struct Target {
    std::string path;
    enum { kNamed, kTemporary, kNumbered, kFinal } kind = kNamed;
    bool isShared = false;  // whether transforms for other sources write to the same path
  };

  Target ChooseOutputFile(const AttachedTool& transform);
  bool HasSourceWithSameName() const;
  bool SharesOptionsWithOtherSource() const;
  bool ShouldDeleteOutput(const AttachedTool& transform) const;
  int32_t RunTransform(const AttachedTool& transform, const Target& target, std::string* writtenPath);

  tagTOOLSESSION* tool_;
  std::string source_;
  IntermediateFile currentFile_;  // the output of the last transform or, before the first one, the source
  std::span<const tagFLTSOURCE> sources_;
  int lastNumber_ = 0;
};

}  // namespace framework
