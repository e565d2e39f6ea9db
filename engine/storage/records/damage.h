// The one answer to pages that cannot be what was written.
#pragma once

#include "common/exception.h"
#include "engine/storage/pages/transaction.h"

namespace storage {

class DamagedPage : public common::CException {
 public:
  using CException::CException;
};

// Throws DamagedPage, whose text names the file and the page. A page that somebody else has just saved is no
// damage: then the whole operation is to be started again, which TAV_CHANGED says.
[[noreturn]] void ThrowDamaged(const CTransaction& transaction, const PageHandle& page);
[[noreturn]] void ThrowDamaged(const CTransaction& transaction, uint32_t page);

// The page with this number, which must exist.
PageHandle GetExistingPage(CTransaction& transaction, uint32_t pageNumber, Intent intent);

// Does work that looks into a page, and names file and page when it throws DamagedBytes.
template <typename Work>
auto RunOnPage(const CTransaction& transaction, const PageHandle& page, Work work) {
  try {
    return work();
  } catch (const common::DamagedBytes&) {
    ThrowDamaged(transaction, page);
  }
}

}  // namespace storage
