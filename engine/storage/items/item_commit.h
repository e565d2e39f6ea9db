// What a transaction holds is passed on to its master.
#pragma once

#include "common/tavid.h"
#include "engine/storage/pages/transaction.h"

namespace storage {

// What a commit asks of the open infobase whose work it passes on. The room that opens infobases fills it in.
struct InfobaseHooks {
  // The container of all records with text, whose lengths are kept.
  STAVID (*getTextContainer)(engine::CInfobase& infobase) = nullptr;
  // Brings the stored parents and ends of headings up to date, in the transaction that is committed. May be
  // null.
  void (*generateFastSet)(engine::CInfobase& infobase) = nullptr;
};
void SetInfobaseHooks(const InfobaseHooks& hooks);

// Adds everything that `source` holds to `target`, its master, and leaves `source` as it is: drop it once the
// save that this belongs to has succeeded. Runs in a level of the target; `text` as above.
void CommitAllItems(CTransaction& source, CTransaction& target, const STAVID& text,
                    common::CompletionProc progress = nullptr, void* user = nullptr);

}  // namespace storage
