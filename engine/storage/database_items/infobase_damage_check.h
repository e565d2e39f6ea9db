// Checks everything that a transaction stores.
#pragma once

#include "engine/storage/records/btree_checker.h"

namespace storage {

// Passes all trees, stored records and sets in this transaction to the checker, but not those in its masters
// (the layers below). Pages that only exist in files, such as the header, are not checked. Damage doesn't
// cause an exception, but is added to the checker's list of problems.
void CheckItems(CTransaction& transaction, BtreeChecker& checker);

}  // namespace storage
