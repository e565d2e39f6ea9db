// Sizes and dates of sources, found out in the background.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "production/projects/project.h"

namespace production {

// Its threads work on copies, and nobody waits for one that hangs. Files do not queue behind URLs.
class FileInfoWorker {
 public:
  // `wake` is called on any thread when there are answers again; never once the destructor has returned.
  explicit FileInfoWorker(std::function<void()> onAnswers);
  ~FileInfoWorker();

  // The paths are full ones.
  void RequestInfo(std::vector<tagSOURCEFILENODE> sources);
  // By the sources' `question`.
  std::map<uint64_t, FileInfo> TakeAnswers();

 private:
  struct Shared;
  std::shared_ptr<Shared> shared_;
};

}  // namespace production
