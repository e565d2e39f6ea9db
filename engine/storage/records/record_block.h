// One block of a record, held in memory with its page.
#pragma once

#include <cstdint>

#include "common/bytes.h"
#include "engine/storage/pages/transaction.h"
#include "engine/storage/pages/vhandle.h"

namespace storage {

// A record is one block, or a chain of them that are linked both ways.
class RecordBlock {
 public:
  // The first block of a record.
  static RecordBlock First(CTransaction& transaction, VHANDLE record, Intent intent = Intent::kRead);

  // Any block of a record, as its neighbours name it.
  static RecordBlock At(CTransaction& transaction, VHANDLE block, Intent intent) {
    return RecordBlock(transaction, block, intent);
  }

  bool HasNext() const { return next_.page != 0; }
  bool HasPrevious() const { return previous_.page != 0; }
  // The neighbour, which must name this block in turn.
  RecordBlock Next(Intent intent = Intent::kRead) const;
  RecordBlock Previous() const;

  // Freed by its owner while somebody still held the page: its bytes stand.
  bool IsFreed() const { return freed_; }

  VHANDLE Handle() const { return {page_.Number(), slot_}; }
  // The record's bytes in this block, without its links.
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
