// What the rooms above the pages add to a transaction.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "common/bytes.h"
#include "common/progress.h"

namespace engine {
class CInfobase;
}

namespace storage {

class CTransaction;
class PageHandle;

// Items, named values and record sets of one transaction. It belongs to its transaction and works through it.
class TransactionServices {
 public:
  virtual ~TransactionServices() = default;

  // A level has started.
  virtual void StartLevel() {}
  // A level is about to be committed: what is kept decoded goes into its pages.
  virtual void Commit() = 0;
  // A level is about to be rolled back, while its pages still stand: what is kept decoded is forgotten.
  virtual void Rollback() = 0;
  // The pages changed under the transaction: what is kept decoded is read again when next needed.
  virtual void FlushCache() = 0;
  // Whether something is kept decoded that the pages do not show yet.
  virtual bool HasChanges() const { return false; }
  // Moves all that this transaction holds into its master, and commits it there.
  virtual void CommitToMaster(engine::CInfobase* infobase, common::CompletionProc progress, void* user) = 0;

  // Small named values of this transaction alone, without its masters.
  virtual void SaveValue(std::string_view name, common::Bytes value) = 0;
  virtual std::optional<std::vector<uint8_t>> ReadValue(std::string_view name) = 0;
};

// Set once by the room that has them, before the first transaction is made. Null: transactions have none.
using TransactionServicesFactory = std::unique_ptr<TransactionServices> (*)(CTransaction& transaction);
void SetTransactionServicesFactory(TransactionServicesFactory factory);

// Called for a page of the given kind (0 to 63) before it is written to its file, to put it in order.
// Returns false when the page need not be written.
using PageFlushProc = bool (*)(CTransaction& transaction, PageHandle& page);
void SetPageFlushProc(uint16_t kind, PageFlushProc proc);
PageFlushProc GetPageFlushProc(uint16_t kind);  // null: none

// Called once, by the commit that finishes a file being created, before any page is written.
using DoneCreatingProc = void (*)(CTransaction& transaction);
void SetDoneCreatingProc(DoneCreatingProc proc);
DoneCreatingProc GetDoneCreatingProc();

}  // namespace storage
