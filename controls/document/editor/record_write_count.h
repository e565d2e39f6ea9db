#pragma once

#include <cstdint>

namespace document {

// Returns how many times the document windows of this program have written or deleted records in any
// infobase. Until the next save, the version number of a record doesn't show whether another window has
// changed it.
uint64_t GetRecordWriteCount();

}  // namespace document
