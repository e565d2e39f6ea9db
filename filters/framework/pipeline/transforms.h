// Transforms turn one file into another, before a From filter or behind a To filter.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "filters/framework/tools/attached.h"

namespace framework {

// Runs a list, each on the output of the one before. What the last has made goes with this object, when it is
// an intermediate file that the session's mode of deleting does not keep.
class TransformRun {
 public:
  // `sources` are all those of the run, or none when this is the only one.
  TransformRun(tagTOOLSESSION* tool, std::string source, std::span<const tagFLTSOURCE> sources = {})
      : tool_(tool), source_(source), file_(std::move(source)), sources_(sources) {}
  ~TransformRun() { DeleteIntermediate(); }
  TransformRun(const TransformRun&) = delete;
  TransformRun& operator=(const TransformRun&) = delete;

  // 0, TFERR_NOTHING_TO_DO for an empty list, or the first other result. With a final name the last one
  // writes that.
  int32_t Run(const std::vector<AttachedTool>& transforms, const std::string& finalName = {});
  const std::string& GetFile() const { return file_; }

 private:
  struct Target {
    std::string path;
    enum { kNamed, kTemporary, kNumbered } kind = kNamed;
    bool isShared = false;  // with other sources
  };

  Target ChooseTarget(const AttachedTool& transform);
  bool HasNamesake() const;
  bool SharesOptions() const;
  int32_t RunOne(const AttachedTool& transform, const Target& target);
  void DeleteIntermediate();

  tagTOOLSESSION* tool_;
  std::string source_, file_;
  std::span<const tagFLTSOURCE> sources_;
  bool deletesFile_ = false;
  int numbered_ = 0;
};

}  // namespace framework
