// Transforms turn one file into another, before a From filter or behind a To filter.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "filters/framework/tools/attached.h"

namespace framework {

// A file between two transforms, or between the last one and the reader. Other runs may work on the same
// source, so it has a name of its own as long as it is needed.
struct IntermediateFile {
  std::string path;       // where it lies
  std::string finalName;  // that it takes in the end
  std::string kind;       // what the question about replacing calls all files of this transform
  bool isNumbered = false;
  bool isDeleted = false;  // instead of taking its name
};

// Runs a list of transforms, each on the output of the one before.
class TransformRun {
 public:
  // `sources` are all those of the run, or none when this is the only one.
  TransformRun(tagTOOLSESSION* tool, std::string source, std::span<const tagFLTSOURCE> sources = {})
      : tool_(tool), source_(source), currentFile_{source, source}, sources_(sources) {}
  // Deletes a file that `Finish` has not given its name.
  ~TransformRun();
  TransformRun(const TransformRun&) = delete;
  TransformRun& operator=(const TransformRun&) = delete;

  // 0, TFERR_NOTHING_TO_DO for an empty list, or the first other result. With `finalName` the last transform
  // writes that file, and `Finish` need not be called.
  int32_t Run(const std::vector<AttachedTool>& transforms, const std::string& finalName = {});
  const std::string& GetFile() const { return currentFile_.path; }
  // To be called when the last file has been read, also when that failed. It takes its usual name, about
  // which the user may be asked, unless the session's mode of deleting does not keep it.
  void Finish();

 private:
  struct Target {
    std::string path;
    enum { kNamed, kTemporary, kNumbered, kFinal } kind = kNamed;
    bool isShared = false;  // with other sources
  };

  Target ChooseTarget(const AttachedTool& transform);
  bool HasSourceWithSameName() const;
  bool SharesOptions() const;
  bool ShouldDeleteOutput(const AttachedTool& transform) const;
  int32_t RunTransform(const AttachedTool& transform, const Target& target, std::string* writtenPath);

  tagTOOLSESSION* tool_;
  std::string source_;
  IntermediateFile currentFile_;  // the output of the last transform; at first the source
  std::span<const tagFLTSOURCE> sources_;
  int lastNumber_ = 0;
};

}  // namespace framework
