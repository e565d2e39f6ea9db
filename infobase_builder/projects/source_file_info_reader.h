// Determines the sizes and dates of sources in the background
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "infobase_builder/projects/project.h"

namespace infobase_builder {

// The threads work on copies of the sources, so the project can be changed or closed while a thread hangs.
// Files and URLs have separate threads, so that slow servers don't delay the results for files.
class SourceFileInfoReader {
 public:
  // `onAnswers` is called when the first result since the last call to `TakeAnswers` is available. It may be
  // called on any thread, but never after the destructor has returned.
  explicit SourceFileInfoReader(std::function<void()> onAnswers);
  ~SourceFileInfoReader();

  // All paths must be absolute.
  void RequestInfo(std::vector<tagSOURCEFILENODE> sources);
  // Returns the results that have arrived. The keys are the `requestId`s of the sources.
  std::map<uint64_t, FileInfo> TakeAnswers();

 private:
  struct Shared;
  std::shared_ptr<Shared> shared_;
};

}  // namespace infobase_builder
