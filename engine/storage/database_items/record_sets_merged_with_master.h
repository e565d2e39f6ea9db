// Combines the record sets and record lengths of a transaction with those of its masters, which are the
// layers below it.
//
// Each transaction adds its own records, and hides its masters' data about all records that it has changed.
// However, the transaction right above it can exclude positions from this (LocalSet::kReturnedToMaster). At
// those positions, the lower transaction neither adds nor hides anything, so its master's data is visible
// again.
#pragma once

#include <optional>

#include "engine/storage/database_items/item_types.h"
#include "engine/storage/record_sets/record_lengths_for_ranking.h"
#include "engine/storage/record_sets/smart_set.h"

namespace storage {

// These functions return the records that contain the term, or that belong to the container. The set is empty
// if there is no such item.
Set MergeSet(CTransaction& topLayer, const ItemKey<CBContainer>& key);
Set MergeSet(CTransaction& topLayer, const ItemKey<CBDoubleTerm>& key);
Set MergeSet(CTransaction& topLayer, const ItemKey<CBLongTerm>& key);
Set MergeSet(CTransaction& topLayer, const ItemKey<CBUserTerm>& key);
CSmartSet MergeSet(CTransaction& topLayer, const ItemKey<CBTextTerm>& key, HitData hitsToLoad = {});
// Like `MergeSet` above, but includes only records that are in `selection`.
CSmartSet MergeSet(CTransaction& topLayer, const ItemKey<CBTextTerm>& key, HitData hitsToLoad,
                   const Set& selection);
// Returns the number of records that contain the word, or std::nullopt if this number can't be determined
// without reading record sets.
std::optional<uint32_t> CountRecords(CTransaction& topLayer, const ItemKey<CBTextTerm>& key);

// Returns all records, including those that haven't been indexed yet. `textContainer` is the ID of the
// container that lists the indexed records with text.
Set GetAllRecords(CTransaction& topLayer, const STAVID& textContainer);

// Stores the lengths of the records that this transaction itself contains. There is one length code for each
// record with text, in the order of the records.
void StoreLengthCodes(CTransaction& layer, const std::vector<uint8_t>& lengthCodes);
LengthCodes LoadLayerLengthCodes(CTransaction& layer, const STAVID& textContainer);
// Removes the lengths of the hidden records, and adds record lengths from another transaction. Call this
// before updating the set of records with text.
void MergeRecordLengths(CTransaction& layer, const STAVID& textContainer, const LengthCodes& addedLengths,
                        const Set& hiddenRecords);
// Returns the lengths of all records.
RecordLengths LoadRecordLengths(CTransaction& topLayer, const STAVID& textContainer);
// Returns the lengths of the selected records, without keeping those of all records in memory. Returns
// std::nullopt unless all records are in one transaction.
std::optional<SelectedLengths> LoadSelectedLengths(CTransaction& topLayer, const STAVID& textContainer,
                                                   const Set& selection);

}  // namespace storage
