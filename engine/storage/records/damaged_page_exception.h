// Exceptions for damaged pages.
#pragma once

#include "common/exception.h"
#include "engine/storage/infobase_file/transaction.h"

namespace storage {

class DamagedPageException : public common::CException {
 public:
  using CException::CException;
};

// Throws DamagedPageException with a message that names the file and the page. If another program has just
// saved the page, it isn't damaged but only newer than expected. In this case, the function throws
// TAV_CHANGED, so that the whole operation is started again.
[[noreturn]] void ThrowDamagedPage(const CTransaction& transaction, const PageHandle& page);
[[noreturn]] void ThrowDamagedPage(const CTransaction& transaction, uint32_t page);

// Returns the page with this number. Throws DamagedPageException if it doesn't exist.
PageHandle GetExistingPage(CTransaction& transaction, uint32_t pageNumber, Intent intent);

// Calls `work`, which reads the page. If `work` throws DamagedBytes, this is replaced with an exception that
// names the file and the page.
template <typename Work>
auto RunOnPage(const CTransaction& transaction, const PageHandle& page, Work work) {
  try {
    return work();
  } catch (const common::DamagedBytes&) {
    ThrowDamagedPage(transaction, page);
  }
}

}  // namespace storage
