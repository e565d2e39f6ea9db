// What a transaction holds is passed on to its master.
#pragma once

#include "common/tavid.h"
#include "engine/storage/pages/transaction.h"

namespace storage {

// Adds everything that `source` holds to `target`, its master, and leaves `source` as it is: drop it once the
// save that this belongs to has succeeded. Runs in a level of the target. `text`: the container of all
// records with text, whose lengths are kept.
void CommitAllItems(CTransaction& source, CTransaction& target, const STAVID& text,
                    common::CompletionProc progress = nullptr, void* user = nullptr);

}  // namespace storage
