// Copies the items of a transaction to its master.
#pragma once

#include <set>
#include <string>
#include <utility>

#include "common/tavid.h"
#include "engine/storage/infobase_file/transaction.h"

namespace storage {

// Adds all items and record sets in `source` to `target`, which is its master. The caller must have started a
// subtransaction in `target`. `source` isn't changed; discard it after the save has succeeded.
// `textContainer` is the ID of the container that lists all records with text. The stored record lengths are
// in the same order as this list.
void CommitAllItems(CTransaction& source, CTransaction& target, const STAVID& textContainer,
                    common::CompletionProc progress = nullptr, void* user = nullptr);

// Words whose positions in the changed records are the same as before the change. Each is identified by its
// field and sort key. They don't have to be copied to a file without a master, because its index already
// contains them. The list is valid until the index of `source` changes again.
using UnchangedWords = std::set<std::pair<STAVID, std::string>>;
void SetUnchangedWords(CTransaction& source, UnchangedWords words);

}  // namespace storage
