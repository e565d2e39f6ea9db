// Where the item locks of one infobase are kept: in a small page file beside it while several programs may
// edit, in memory when there is one writer.
#pragma once

#include <memory>
#include <string>

#include "engine/storage/pages/item_locks.h"
#include "engine/storage/pages/page_file_view.h"

namespace storage {

class CLockFile {
 public:
  virtual ~CLockFile() = default;
  // Between these two calls the caller alone reads and changes the locks. Calls may be nested.
  virtual void Open() = 0;
  virtual void Close() noexcept = 0;
  virtual CTransaction& GetTransaction() = 0;
};

// The locks of the infobase that the view has open, opened for the time of one operation.
class OpenLockFile {
 public:
  explicit OpenLockFile(CLockFile& file) : file_(file) { file_.Open(); }
  ~OpenLockFile() { file_.Close(); }
  OpenLockFile(const OpenLockFile&) = delete;
  OpenLockFile& operator=(const OpenLockFile&) = delete;

  CTransaction& GetTransaction() const { return file_.GetTransaction(); }

 private:
  CLockFile& file_;
};

// Null when the view needs no item locks.
CLockFile* GetLockFile(CPageFileView& view);

}  // namespace storage
