// The process to which an open file belongs.
#pragma once

#include <unistd.h>

namespace storage {

// After `fork`, both processes share the locks on the open files. A file therefore belongs only to the
// process that has opened it. If this process has exited, for example because it called `daemon`, the file
// belongs to the new process.
class FileOwnerProcess {
 public:
  bool IsOther() const { return id_ != getpid() && !TakeOver(); }

 private:
  // Makes this process the owner of the file. Returns false if the process that has opened the file is still
  // running.
  bool TakeOver() const;

  mutable int id_ = getpid();
};

}  // namespace storage
