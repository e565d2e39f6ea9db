// Record sets and record lengths as a transaction and its masters show them together.
//
// Each transaction adds what it holds itself, and hides of the masters behind it what it has touched. What
// the transaction above it has given back counts as neither.
#pragma once

#include <optional>

#include "engine/storage/items/item_kinds.h"
#include "engine/storage/sets/record_lengths.h"
#include "engine/storage/sets/smart_set.h"

namespace storage {

// Empty when there is no such item.
Set MergeSet(CTransaction& top, const ItemKey<CBContainer>& key);
Set MergeSet(CTransaction& top, const ItemKey<CBDoubleTerm>& key);
Set MergeSet(CTransaction& top, const ItemKey<CBLongTerm>& key);
Set MergeSet(CTransaction& top, const ItemKey<CBUserTerm>& key);
CSmartSet MergeSet(CTransaction& top, const ItemKey<CBTextTerm>& key, HitData hitsToLoad = {});
// Only what stands in records of `among`.
CSmartSet MergeSet(CTransaction& top, const ItemKey<CBTextTerm>& key, HitData hitsToLoad,
                   const Set& selection);
// The number of records in the whole set, where no set has to be read to tell it.
std::optional<uint32_t> CountRecords(CTransaction& top, const ItemKey<CBTextTerm>& key);

// All records. `text` is the ID of the container of all records with text.
Set GetAllRecords(CTransaction& top, const STAVID& textContainer);

// One length code for each record in the transaction's own set of records with text, in their order.
void StoreLengthCodes(CTransaction& layer, const std::vector<uint8_t>& codes);
LengthCodes LoadOwnLengths(CTransaction& layer, const STAVID& textContainer);
// Takes in the lengths of another transaction. What this one knew of the hidden records counts no longer. The
// set of records with text is still the old one.
void MergeLengths(CTransaction& layer, const STAVID& textContainer, const LengthCodes& added,
                  const Set& hiddenRecords);
// Those of all records.
RecordLengths LoadRecordLengths(CTransaction& top, const STAVID& textContainer);
// The same for some of them, without all being kept in memory. None where several transactions have a part.
std::optional<SelectedLengths> LoadSelectedLengths(CTransaction& top, const STAVID& textContainer,
                                                   const Set& selection);

}  // namespace storage
