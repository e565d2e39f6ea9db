/*
 * Loads the user table under a lock on its page, and writes it back if the queue had to be
 * rebuilt.
 */
#include "engine/storage/infobase_file/active_user_table_lock.h"

namespace storage {

// The buffer belongs to the first base class, so it exists before `ActiveUserTable` gets its
// address.
ActiveUserTableLock::ActiveUserTableLock(CPageFileView& view)
    : ActiveUserTable(bytes.data()),
      view_(view),
      lock_(view.file_.Lock(kUserTablePage * kPageSize, kPageSize,
                            view.CanWrite() ? CAFileLock::kExclusive : CAFileLock::kShared)) {
  Read();
}

void ActiveUserTableLock::Read() {
  const bool whole = view_.ReadUserTable(bytes.data());
  if (!whole) view_.CheckContentNotReplaced();
  // Without write access the lock is only shared, so a damaged queue is left as it is.
  if (!view_.CanWrite() || view_.IsInheritedFromParentProcess() || (whole && IsWaitingQueueValid()) ||
      !view_.file_.CanRepairFile())
    return;
  RebuildWaitingQueue([this](uint16_t user) { return view_.IsUserAlive(user); });
  Write();
}

void ActiveUserTableLock::Write() {
  view_.WritePage(kUserTablePage, bytes.data());
}

}  // namespace storage
