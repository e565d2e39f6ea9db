// The one answer to pages that cannot be what was written.
#pragma once

#include "engine/storage/pages/transaction.h"

namespace storage {

// Names the file and the page. A page that somebody else has just saved is no damage: then the whole operation
// is to be started again.
[[noreturn]] void ThrowDamaged(const CTransaction& transaction, uint32_t page, const uint8_t* bytes);
[[noreturn]] void ThrowDamaged(const CTransaction& transaction, const PageHandle& page);

// The page, which must exist.
PageHandle TakePage(CTransaction& transaction, uint32_t number, Intent intent);

}  // namespace storage
