/*
 * Keeps the program-wide hooks of the storage layer and the parts of a transaction that all
 * implementations share. Hooks are plain globals that stay null until they are set, and
 * `CreateServices` uses the factory that is installed at that moment.
 */
#include "engine/storage/infobase_file/transaction.h"

#include <array>

namespace storage {

namespace {

TransactionCallbacksFactory makeCallbacks = nullptr;
std::array<PageFlushProc, 64> pageFlush{};
FinishNewFileProc finishNewFile = nullptr;

}  // namespace

void SetTransactionCallbacksFactory(TransactionCallbacksFactory factory) {
  makeCallbacks = factory;
}

void SetPageFlushProc(uint16_t kind, PageFlushProc proc) {
  pageFlush.at(kind) = proc;
}

// Returns null for kinds from 64 on, whereas `SetPageFlushProc` throws std::out_of_range for them.
PageFlushProc GetPageFlushProc(uint16_t kind) {
  return kind < pageFlush.size() ? pageFlush[kind] : nullptr;
}

void SetFinishNewFileProc(FinishNewFileProc proc) {
  finishNewFile = proc;
}

FinishNewFileProc GetFinishNewFileProc() {
  return finishNewFile;
}

CTransaction::~CTransaction() = default;

void CTransaction::CreateServices() {
  if (makeCallbacks) callbacks_ = makeCallbacks(*this);
}

ShareTime* CTransaction::SetTimeObj(ShareTime* timeSharing) {
  // Only this layer's previous task is returned, so restoring it gives all masters the same task.
  ShareTime* last = timeObject_;
  for (CTransaction* layer = this; layer; layer = layer->master_) layer->timeObject_ = timeSharing;
  return last;
}

}  // namespace storage
