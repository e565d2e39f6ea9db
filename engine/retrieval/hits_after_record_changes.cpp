/*
 * Lets the members of a query's results change while the word positions of its hits are still read
 * from the original results, which all changed copies share.
 */
#include "engine/retrieval/hits_after_record_changes.h"

namespace retrieval {

using storage::CSmartSet;
using storage::CTumbler;

// A set that was changed before is copied together with its pointer to the original results, so
// repeated changes don't form a chain.
std::shared_ptr<HitsAfterRecordChanges> HitsAfterRecordChanges::CreateFrom(const AnySetPtr& hits) {
  if (const auto* const changed = dynamic_cast<const HitsAfterRecordChanges*>(hits.get()))
    return std::make_shared<HitsAfterRecordChanges>(*changed);
  const auto found = std::dynamic_pointer_cast<const CSmartSet>(hits);
  if (!found || !found->GetHitData().offsets) return nullptr;
  return std::shared_ptr<HitsAfterRecordChanges>(new HitsAfterRecordChanges(*found, found));
}

std::vector<uint32_t> HitsAfterRecordChanges::GetHitOffsets(const storage::CBasicSet& hits,
                                                            const CTumbler& record) {
  const auto* const changed = dynamic_cast<const HitsAfterRecordChanges*>(&hits);
  const auto* const found = changed ? changed->found_.get() : dynamic_cast<const CSmartSet*>(&hits);
  if (!found || !found->GetHitData().offsets) return {};
  // Records that the original results don't contain, such as ones added since, have no known
  // positions.
  const storage::SearchResult place = found->FindTumbler(record);
  if (place.order != 0) return {};
  storage::OffsetReader reader(found->Offsets());
  const auto offsets = reader.GetOffsets(place.ordinal);
  return {offsets.begin(), offsets.end()};
}

}  // namespace retrieval
