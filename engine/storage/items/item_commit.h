// What a transaction holds is passed on to its master.
#pragma once

#include <set>
#include <string>
#include <utility>

#include "common/tavid.h"
#include "engine/storage/pages/transaction.h"

namespace storage {

// Adds everything that `source` holds to `target`, its master, and leaves `source` as it is: drop it once the
// save that this belongs to has succeeded. Runs in a level of the target. `text`: the container of all
// records with text, whose lengths are kept.
void CommitAllItems(CTransaction& source, CTransaction& target, const STAVID& textContainer,
                    common::CompletionProc progress = nullptr, void* user = nullptr);

// Words, by field and sort key, that stand in the changed records where the master says that they stand: they
// need not be passed on to a file without a master. Known until the index of `source` changes again.
using UnchangedWords = std::set<std::pair<STAVID, std::string>>;
void SetUnchangedWords(CTransaction& source, UnchangedWords words);

}  // namespace storage
