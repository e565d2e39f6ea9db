// Looks over everything that a transaction stores.
#pragma once

#include "engine/storage/records/tree_checker.h"

namespace storage {

// Shows the checker each tree, record and set of this transaction alone, but none of the pages that only a
// file has. The checker collects what is wrong; it never throws for damage.
void CheckItems(CTransaction& transaction, TreeChecker& checker);

}  // namespace storage
