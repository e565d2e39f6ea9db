// A block: a contiguous part of a stored record within a page.
#pragma once

#include <cstdint>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/infobase_file/transaction.h"
#include "engine/storage/infobase_file/vhandle.h"

namespace storage {

// A record is stored in one block, or in a chain of blocks in which each one refers to its neighbors.
class RecordBlock {
 public:
  // Returns the first block of a record.
  static RecordBlock First(CTransaction& transaction, VHANDLE record, Intent intent = Intent::kRead);

  // Returns the block with this handle, which doesn't have to be the first one of its record.
  static RecordBlock At(CTransaction& transaction, VHANDLE block, Intent intent) {
    return RecordBlock(transaction, block, intent);
  }

  bool HasNext() const { return next_.page != 0; }
  bool HasPrevious() const { return previous_.page != 0; }
  // These functions return the next or previous block. They throw an exception if that block doesn't refer
  // back to this one.
  RecordBlock Next(Intent intent = Intent::kRead) const;
  RecordBlock Previous() const;

  // Returns true if the record was deleted while somebody was still using the page. The block's data then
  // stays in the page until `EditRecordPage::RemoveGaps` is called.
  bool IsFreed() const { return freed_; }

  VHANDLE Handle() const { return {page_.PageNumber(), slot_}; }
  // Returns the bytes of the record in this block, without the links.
  common::Bytes Data() const { return data_; }
  uint8_t* EditData() const { return page_.WritableBytes() + (data_.data() - page_.Bytes()); }
  PageHandle& Page() { return page_; }

 private:
  RecordBlock(CTransaction& transaction, VHANDLE handle, Intent intent);

  CTransaction* transaction_;
  PageHandle page_;
  common::Bytes data_;
  VHANDLE next_;
  VHANDLE previous_;
  uint16_t slot_;
  bool freed_ = false;
};

}  // namespace storage
