// What a transaction holds is passed on to its master.
#pragma once

#include "common/tavid.h"
#include "engine/storage/pages/transaction.h"

namespace storage {

// Tells the container of all records with text, whose lengths are kept. The room that opens infobases has it.
using GetTextContainer = STAVID (*)(engine::CInfobase& infobase);
void SetTextContainer(GetTextContainer get);

// Adds everything that `source` holds to `target`, its master, and leaves `source` as it is: drop it once the
// save that this belongs to has succeeded. Runs in a level of the target. `text`: that container.
void CommitAllItems(CTransaction& source, CTransaction& target, const STAVID& text,
                    common::CompletionProc progress = nullptr, void* user = nullptr);

}  // namespace storage
