/*
 * Keeps process-wide hooks through which higher rooms add services, page flushing and file
 * completion to transactions, and passes a time object down the layers.
 */
#include "engine/storage/pages/transaction.h"

#include <array>

namespace storage {

namespace {

MakeTransactionServices makeServices = nullptr;
std::array<PageFlushProc, 64> pageFlush{};
DoneCreatingProc doneCreating = nullptr;

}  // namespace

void SetTransactionServices(MakeTransactionServices make) {
  makeServices = make;
}

void SetPageFlush(uint16_t kind, PageFlushProc flush) {
  // Kind 64 or more throws std::out_of_range here, whereas `GetPageFlush` answers null for it.
  pageFlush.at(kind) = flush;
}

PageFlushProc GetPageFlush(uint16_t kind) {
  return kind < pageFlush.size() ? pageFlush[kind] : nullptr;
}

void SetDoneCreating(DoneCreatingProc done) {
  doneCreating = done;
}

DoneCreatingProc GetDoneCreating() {
  return doneCreating;
}

CTransaction::~CTransaction() = default;

void CTransaction::AttachServices() {
  if (makeServices) services_ = makeServices(*this);
}

ShareTime* CTransaction::SetTimeObj(ShareTime* object) {
  ShareTime* last = timeObject_;
  // Masters lose their own earlier objects: only this layer's is returned.
  for (CTransaction* layer = this; layer; layer = layer->master_) layer->timeObject_ = object;
  return last;
}

}  // namespace storage
