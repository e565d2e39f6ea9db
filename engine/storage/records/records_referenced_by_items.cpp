/*
 * Finds the handles of records in the fields of an item, and frees or copies these records.
 * `VisitReferencedRecords` works out the partition of each handle and passes the handle by
 * reference, so `CopyReferencedRecords` can replace it in the item itself.
 */
#include "engine/storage/records/records_referenced_by_items.h"

#include <algorithm>
#include <variant>

#include "engine/storage/records/record_stream.h"

namespace storage {

void VisitReferencedRecords(ElementTable elements, void* item,
                            const std::function<void(VHANDLE&, VSTREAM_PARTITION)>& visit) {
  const void* before = nullptr;  // the preceding field, which can contain the partition of the record
  for (const Element& element : elements) {
    void* field = const_cast<void*>(element.member(item));
    VHANDLE* record = nullptr;
    uint32_t partition = 0;
    if (element.type == ElementType::Value) {
      record =
          std::get_if<VHANDLE>(static_cast<std::variant<uint32_t, std::vector<uint8_t>, VHANDLE>*>(field));
      partition = static_cast<uint32_t>(VSTREAM_PARTITION::kRegistry);
    } else if (element.type == ElementType::StreamOfField) {
      record = static_cast<VHANDLE*>(field);
      partition = *static_cast<const uint32_t*>(before);
    } else if (element.IsStream()) {
      record = static_cast<VHANDLE*>(field);
      // The distance from `ElementType::Stream` is the partition: a type 9 above it means
      // `kStyle`.
      partition = static_cast<uint32_t>(element.type) - static_cast<uint32_t>(ElementType::Stream);
    }
    // Must come before `continue`: a field without a record is skipped there, but can hold the
    // partition for a `StreamOfField` that follows.
    before = field;
    if (!record || record->IsNull()) continue;
    if (partition >= kPartitionCount) throw common::DamagedBytes();
    visit(*record, static_cast<VSTREAM_PARTITION>(partition));
  }
}

// Frees only records that the new item no longer uses: if the old item refers to A and B and the
// new one to B and C, A is freed. Without a new item, all are freed.
void FreeReferences(ElementTable elements, void* oldItem, void* newItem, CTransaction& transaction) {
  std::vector<VHANDLE> kept;
  if (newItem)
    VisitReferencedRecords(elements, newItem,
                           [&](VHANDLE& record, VSTREAM_PARTITION) { kept.push_back(record); });
  VisitReferencedRecords(elements, oldItem, [&](VHANDLE& record, VSTREAM_PARTITION partition) {
    if (std::find(kept.begin(), kept.end(), record) == kept.end())
      CVRTLSession(transaction, partition).Free(record);
  });
}

void CopyReferencedRecords(ElementTable elements, void* item, CTransaction& source, CTransaction& target) {
  VisitReferencedRecords(elements, item, [&](VHANDLE& record, VSTREAM_PARTITION partition) {
    record = CopyBlob(CVRTLSession(source, partition), record, CVRTLSession(target, partition));
  });
}

}  // namespace storage
