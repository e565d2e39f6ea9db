// Checks everything that a transaction stores.
#pragma once

#include "engine/storage/records/tree_checker.h"

namespace storage {

// Passes all trees, stored records and sets of this transaction to the checker, without those of its masters.
// Pages that only exist in files, such as the header, are not checked. Damage doesn't cause an exception, but
// is added to the checker's list of problems.
void CheckItems(CTransaction& transaction, TreeChecker& checker);

}  // namespace storage
