/*
 * Reports pages that are missing or can't be right. GetExistingPage uses the overload with a page
 * number, as it has no bytes to look at; the other overload checks the page's stamp first.
 */
#include "engine/storage/records/damaged_page_exception.h"

#include "common/byte_reader_and_writer.h"
#include "common/exception.h"
#include "language/enu/strings.h"

namespace storage {

void ThrowDamagedPage(const CTransaction& transaction, const PageHandle& page) {
  uint32_t stamp = common::LoadLittleEndian<uint32_t>(page.Bytes() + 4);
  bool othersSave = !transaction.IsMemory() && transaction.GetAccess() <= kOpenForEditing;
  // With version 40, a stamp of 41 leads to TAV_CHANGED, but 40 or less counts as damage.
  if (othersSave && stamp > transaction.GetVersion())
    common::CException::Throw(TAV_CHANGED, msg::kPageOutOfDate, {page.PageNumber()});
  ThrowDamagedPage(transaction, page.PageNumber());
}

void ThrowDamagedPage(const CTransaction& transaction, uint32_t page) {
  char text[common::kMaxErrorText + 1];
  common::SetErrorString(text, sizeof text, TAV_FAILED, msg::kDamagedInfobase,
                         {transaction.GetFilePath(), page});
  throw DamagedPageException(TAV_FAILED, text);
}

PageHandle GetExistingPage(CTransaction& transaction, uint32_t pageNumber, Intent intent) {
  PageHandle page;
  // Number 0 is not looked up and ends like a missing page.
  if (pageNumber) page = transaction.GetPage(pageNumber, intent);
  if (!page) ThrowDamagedPage(transaction, pageNumber);
  return page;
}

}  // namespace storage
