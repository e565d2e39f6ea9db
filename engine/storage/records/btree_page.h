// The pages of a B+tree.
//
//   Leaf                                        Node
//      0  u16  page type 3                         0  u16  page type 2
//      2       checksum and version                2       checksum and version
//      8  u16  number of entries                   8  u16  number of children
//     10  i16  free bytes                         10  i16  free bytes
//     12  u32  previous leaf, or 0                12       for each child:
//     16  u32  next leaf, or 0                         u32  its page
//     20  u16  for each entry: its offset              u32  the offset of the separator after it
//              ... free space ...                          ... free space ...
//              the entries, in reverse order               the separators, in reverse order
//
// The first entry or separator ends at the end of the page. Each of the others ends where the preceding one
// starts.
//
// All keys under a child are smaller than the separator after it. All keys under the next child are greater
// than this separator or equal to it. The separator after the last child is empty. A separator can contain
// more bytes after its key, which have no meaning.
//
// Invalid offsets and numbers in a page cause a DamagedBytes exception.
#pragma once

#include <cstdint>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/encoding/item_encoding.h"
#include "engine/storage/infobase_file/open_mode.h"

namespace storage {

constexpr uint16_t kNodePage = 2;
constexpr uint16_t kLeafPage = 3;
constexpr size_t kTreePageCapacity = 4072;

// The common part of leaves and nodes: a table of offsets, and the byte sequences (entries or separators)
// that start there. The first offset is at `firstOffset`, and the next ones follow at intervals of `stride`
// bytes.
template <typename OffsetType, size_t firstOffset, size_t stride>
class SpanPage {
 public:
  using Offset = OffsetType;
  static constexpr size_t kFirstOffset = firstOffset;
  static constexpr size_t kStride = stride;

  explicit SpanPage(const uint8_t* page) : page_(page), count_(common::LoadLittleEndian<uint16_t>(page + 8)) {
    if (TableEnd() > kPageSize) throw common::DamagedBytes();
  }

  size_t Count() const { return count_; }
  common::Bytes Span(size_t i) const {
    size_t start = Start(i), end = End(i);
    if (start < TableEnd() || start > end || end > kPageSize) throw common::DamagedBytes();
    return {page_ + start, end - start};
  }
  // Returns the total length of the byte sequences from `first` to `end`, excluding `end`.
  size_t CountBytes(size_t first, size_t end) const { return End(first) - End(end); }

 protected:
  size_t Start(size_t i) const { return common::LoadLittleEndian<Offset>(page_ + firstOffset + stride * i); }
  size_t End(size_t i) const { return i ? Start(i - 1) : kPageSize; }
  size_t TableEnd() const { return firstOffset + stride * count_; }

  const uint8_t* page_;
  size_t count_;
};

class LeafPage : public SpanPage<uint16_t, 20, 2> {
 public:
  struct EntryPosition {
    size_t index;  // index of the entry with the key, or of the first entry after it
    bool found;
  };
  enum class SearchHint { kAnywhere, kAtEnd };

  using SpanPage::SpanPage;

  uint32_t PreviousLeaf() const { return common::LoadLittleEndian<uint32_t>(page_ + 12); }
  uint32_t NextLeaf() const { return common::LoadLittleEndian<uint32_t>(page_ + 16); }
  EntryPosition Search(ElementTable elements, common::Bytes key,
                       SearchHint hint = SearchHint::kAnywhere) const;
  size_t Free() const;
};

class NodePage : public SpanPage<uint32_t, 16, 8> {
 public:
  explicit NodePage(const uint8_t* page) : SpanPage(page) {
    if (!count_) throw common::DamagedBytes();
  }

  uint32_t GetChild(size_t i) const { return common::LoadLittleEndian<uint32_t>(page_ + 12 + 8 * i); }
  // Returns the index of the child that can contain the key.
  size_t Search(ElementTable elements, common::Bytes key, LeafPage::SearchHint hint) const;
  size_t Free() const;
};

// Changes a page. It must have enough free space for everything that is inserted.
template <typename Page>
class EditSpans : public Page {
 public:
  explicit EditSpans(uint8_t* page) : Page(page), edit_(page) {}

 protected:
  void InsertSpan(size_t i, common::Bytes bytes);
  void RemoveSpan(size_t i);
  // Keeps only the first `count` entries of the table, and the first `spanCount` byte sequences.
  void Truncate(size_t count, size_t spanCount);

  uint8_t* edit_;

 private:
  void SetStart(size_t i, size_t offset) {
    common::StoreLittleEndian(edit_ + Page::kFirstOffset + Page::kStride * i,
                              static_cast<typename Page::Offset>(offset));
  }
  void SetCount(size_t count);  // also updates the number of free bytes
};

class EditLeafPage : public EditSpans<LeafPage> {
 public:
  using EditSpans::EditSpans;
  static EditLeafPage Init(uint8_t* page);

  void SetPreviousLeaf(uint32_t page) { common::StoreLittleEndian(edit_ + 12, page); }
  void SetNextLeaf(uint32_t page) { common::StoreLittleEndian(edit_ + 16, page); }
  void Insert(size_t i, common::Bytes entry) { InsertSpan(i, entry); }
  void Remove(size_t i) { RemoveSpan(i); }
  void Replace(size_t i, common::Bytes entry);
  void KeepFirstEntries(size_t entryCount) { Truncate(entryCount, entryCount); }
};

class EditNodePage : public EditSpans<NodePage> {
 public:
  using EditSpans::EditSpans;
  static EditNodePage Init(uint8_t* page, uint32_t child);

  // Inserts a new child after child `i`, which was split, and `separator` between them.
  void InsertAfter(size_t i, common::Bytes separator, uint32_t child);
  void Remove(size_t i);  // removes child `i`, which must not be the only one
  void KeepFirstChildren(size_t childCount) { Truncate(childCount, childCount - 1); }

 private:
  void SetChild(size_t i, uint32_t page) { common::StoreLittleEndian(edit_ + 12 + 8 * i, page); }
};

}  // namespace storage
