// Functions that higher layers add to a transaction.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "common/progress_callbacks.h"

namespace engine {
class CInfobase;
}

namespace storage {

class CTransaction;
class PageHandle;

// The items, named values and record sets of one transaction. The transaction owns this object, which stores
// its data in the pages of the transaction.
class TransactionCallbacks {
 public:
  virtual ~TransactionCallbacks() = default;

  // Called after a new level was started.
  virtual void StartTransactionLevel() {}
  // Called before a level is committed. Data that is kept in memory in decoded form must be written to the
  // pages now.
  virtual void Commit() = 0;
  // Called before a level is rolled back, while its pages still exist. Decoded data in memory must be
  // discarded.
  virtual void Rollback() = 0;
  // Called after the pages were changed from outside, for example because another program has saved. Decoded
  // data in memory must be read again when it is next needed.
  virtual void FlushCache() = 0;
  // Reports whether decoded data in memory contains changes that have not been written to the pages yet.
  virtual bool HasChanges() const { return false; }
  // Moves all data of this transaction to its master, and commits it there.
  virtual void CommitToMaster(engine::CInfobase* infobase, common::CompletionProc progress, void* user) = 0;

  // Small values that are stored under a name. Only the values of this transaction are returned, not those of
  // its masters.
  virtual void SaveValue(std::string_view name, common::Bytes value) = 0;
  virtual std::optional<std::vector<uint8_t>> ReadValue(std::string_view name) = 0;
};

// Creates the callbacks for a new transaction. A higher layer sets this function once, before the first
// transaction is created. If it is null, transactions have no callbacks.
using TransactionCallbacksFactory = std::unique_ptr<TransactionCallbacks> (*)(CTransaction& transaction);
void SetTransactionCallbacksFactory(TransactionCallbacksFactory factory);

// Called for each page of a certain type (0 to 63) before the page is written to its file, so that unused
// space in the page can be removed. Returns false if the page doesn't have to be written.
using PageFlushProc = bool (*)(CTransaction& transaction, PageHandle& page);
void SetPageFlushProc(uint16_t kind, PageFlushProc proc);
PageFlushProc GetPageFlushProc(uint16_t kind);  // returns null if there is none

// Called once for each new file, by the commit that completes the file, before this commit writes any pages.
using FinishNewFileProc = void (*)(CTransaction& transaction);
void SetFinishNewFileProc(FinishNewFileProc proc);
FinishNewFileProc GetFinishNewFileProc();

}  // namespace storage
