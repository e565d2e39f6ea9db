// The pages of a tree.
//
// Leaf                                        Node
//   0  u16  kind 3                              0  u16  kind 2
//   2       check value and stamp               2       check value and stamp
//   8  u16  entries                             8  u16  children
//  10  i16  free bytes                         10  i16  free bytes
//  12  u32  previous leaf, 0: none             12       for each child
//  16  u32  next leaf, 0: none                      u32  its page
//  20  u16  for each entry its offset               u32  the offset of the separator behind it
//           ... free ...                                ... free ...
//           the entries, the first one highest          the separators, the first one highest
//
// An entry or separator ends where the one before it begins, the first one at 4096. Every key under a child
// sorts before the separator behind it; every key under the next child sorts with or after that separator.
// The last child's separator is empty. Bytes may follow the key in a separator: they mean nothing.
//
// Whatever would lead outside of the page, or cannot be, throws DamagedBytes.
#pragma once

#include <cstdint>

#include "common/bytes.h"
#include "engine/storage/encoding/item_encoding.h"
#include "engine/storage/pages/open_type.h"

namespace storage {

constexpr uint16_t kNodePage = 2;
constexpr uint16_t kLeafPage = 3;
constexpr size_t kTreePageCapacity = 4072;

// What leaves and nodes share: a table of `stride` bytes an entry, in which offsets of the given type stand
// from `firstOffset` on, and the spans of bytes that they delimit.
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
  // Bytes of the spans from `first` up to, but without, `last`.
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
    size_t index;  // of the entry with the key, or of the first one behind it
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
  // The child under which the key belongs.
  size_t Search(ElementTable elements, common::Bytes key, LeafPage::SearchHint hint) const;
  size_t Free() const;
};

// Changes a page. There must be room for what is put in.
template <typename Page>
class EditSpans : public Page {
 public:
  explicit EditSpans(uint8_t* page) : Page(page), edit_(page) {}

 protected:
  void InsertSpan(size_t i, common::Bytes bytes);
  void RemoveSpan(size_t i);
  // Keeps the first `count` entries of the table, and the first `spans` spans.
  void Truncate(size_t count, size_t spanCount);

  uint8_t* edit_;

 private:
  void SetStart(size_t i, size_t offset) {
    common::StoreLittleEndian(edit_ + Page::kFirstOffset + Page::kStride * i,
                              static_cast<typename Page::Offset>(offset));
  }
  void SetCount(size_t count);  // and the free bytes that follow from it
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
  void KeepFirst(size_t count) { Truncate(count, count); }
};

class EditNodePage : public EditSpans<NodePage> {
 public:
  using EditSpans::EditSpans;
  static EditNodePage Init(uint8_t* page, uint32_t child);

  // A child was split: `separator` and the new page go behind it.
  void InsertAfter(size_t i, common::Bytes separator, uint32_t child);
  void Remove(size_t i);  // not the only child
  void KeepFirst(size_t count) { Truncate(count, count - 1); }

 private:
  void SetChild(size_t i, uint32_t page) { common::StoreLittleEndian(edit_ + 12 + 8 * i, page); }
};

}  // namespace storage
