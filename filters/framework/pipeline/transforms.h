// Transforms turn one file into another, before a From filter or behind a To filter.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "filters/framework/tools/attached.h"

namespace framework {

// Runs a list, each on the output of the one before. Other runs may work on the same source, so each file
// between two transforms, or before the reader, has a name of its own as long as it is needed; then it takes
// the usual one, unless the session's mode of deleting does not keep it.
class TransformRun {
 public:
  // `sources` are all those of the run, or none when this is the only one.
  TransformRun(tagTOOLSESSION* tool, std::string source, std::span<const tagFLTSOURCE> sources = {})
      : tool_(tool), source_(source), name_(source), file_(std::move(source)), sources_(sources) {}
  ~TransformRun() { EndFile(); }
  TransformRun(const TransformRun&) = delete;
  TransformRun& operator=(const TransformRun&) = delete;

  // 0, TFERR_NOTHING_TO_DO for an empty list, or the first other result. With a final name the last one
  // writes that.
  int32_t Run(const std::vector<AttachedTool>& transforms, const std::string& finalName = {});
  const std::string& GetFile() const { return file_; }

 private:
  struct Target {
    std::string path;
    enum { kNamed, kTemporary, kNumbered, kFinal } kind = kNamed;
    bool isShared = false;  // with other sources
  };

  Target ChooseTarget(const AttachedTool& transform);
  bool HasNamesake() const;
  bool SharesOptions() const;
  bool DeletesOutputOf(const AttachedTool& transform) const;
  int32_t RunOne(const AttachedTool& transform, const Target& target, std::string* written);
  void EndFile();

  tagTOOLSESSION* tool_;
  std::string source_, name_, file_;  // what the last has made: its usual name, and where it lies
  std::span<const tagFLTSOURCE> sources_;
  bool deletesFile_ = false, isNumbered_ = false;
  std::string kind_;  // of all the files that this transform writes, as the user is asked about them
  int numbered_ = 0;
};

}  // namespace framework
