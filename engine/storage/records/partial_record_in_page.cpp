/*
 * Loads one block of a record and steps to its neighbors, checking that links agree in both
 * directions. Links are copied out, but the data remains a view into the held page.
 */
#include "engine/storage/records/partial_record_in_page.h"

#include "engine/storage/records/damaged_page_exception.h"
#include "engine/storage/records/record_page.h"

namespace storage {

RecordBlock::RecordBlock(CTransaction& transaction, VHANDLE handle, Intent intent)
    : transaction_(&transaction),
      page_(GetExistingPage(transaction, handle.page, intent)),
      slot_(handle.slot) {
  RecordPage page(page_.Bytes());
  const std::optional<PageBlock> block = page.Find(slot_);
  // A freed block is still found, so callers must check `IsFreed` themselves.
  if (!block) ThrowDamagedPage(transaction, page_);
  freed_ = block->freed;
  if (block->hasPrevious) previous_ = page.PreviousLink(*block);
  if (block->hasNext) next_ = page.NextLink(*block);
  // `Find` ensured that the links fit. With both links, a 100-byte block has 100 - 12 = 88 data
  // bytes.
  data_ = common::Bytes(page_.Bytes() + block->offset, block->length).subspan(block->GetLinkSize());
}

RecordBlock RecordBlock::First(CTransaction& transaction, VHANDLE record, Intent intent) {
  RecordBlock block(transaction, record, intent);
  if (block.HasPrevious()) ThrowDamagedPage(transaction, block.page_);
  return block;
}

RecordBlock RecordBlock::Next(Intent intent) const {
  RecordBlock next(*transaction_, next_, intent);
  // A block names only one previous block and the first names none, so a walk from `First` can't
  // loop.
  if (next.previous_ != Handle()) ThrowDamagedPage(*transaction_, next.page_);
  return next;
}

RecordBlock RecordBlock::Previous() const {
  RecordBlock previous(*transaction_, previous_, Intent::kRead);
  if (previous.next_ != Handle()) ThrowDamagedPage(*transaction_, previous.page_);
  return previous;
}

}  // namespace storage
