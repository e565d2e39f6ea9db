/*
 * Searches and edits tree pages in place. The offset table grows upwards and the byte sequences
 * grow down from the end of the page, so an edit moves the sequences with higher indexes as one
 * block and corrects their offsets. Each edit ends by storing the new count and free bytes. Nodes
 * move their child numbers separately, since the shared code only knows offsets.
 */
#include "engine/storage/records/btree_page.h"

#include <cstring>

#include "engine/storage/records/record_page.h"

namespace storage {

using common::Bytes;
using common::DamagedBytes;
using common::StoreLittleEndian;

LeafPage::EntryPosition LeafPage::Search(ElementTable elements, Bytes key, SearchHint hint) const {
  size_t low = 0, high = Count();
  // If entries arrive in ascending order, this finds the place with one comparison.
  if (hint == SearchHint::kAtEnd && high) {
    int order = CompareKeys(elements, key, Span(high - 1));
    if (order > 0) return {high, false};
    --high;
    if (order == 0) return {high, true};
  }
  while (low < high) {
    size_t middle = (low + high) / 2;
    int order = CompareKeys(elements, key, Span(middle));
    if (order == 0) return {middle, true};
    if (order > 0)
      low = middle + 1;
    else
      high = middle;
  }
  return {low, false};
}

// Returns the number of separators that are not greater than the key. With separators 10 and 20,
// key 5 leads to child 0, key 10 to child 1, and key 20 to child 2.
size_t NodePage::Search(ElementTable elements, Bytes key, LeafPage::SearchHint hint) const {
  size_t low = 0, high = Count() - 1;
  if (hint == LeafPage::SearchHint::kAtEnd && high) {
    if (CompareKeys(elements, key, Span(high - 1)) >= 0) return high;
    --high;
  }
  while (low < high) {
    size_t middle = (low + high) / 2;
    if (CompareKeys(elements, key, Span(middle)) >= 0)
      low = middle + 1;
    else
      high = middle;
  }
  return low;
}

size_t LeafPage::Free() const {
  // Each entry also costs 2 bytes for its offset. Three entries of 100 bytes use 306 bytes and
  // leave 3766.
  size_t used = CountBytes(0, Count()) + 2 * Count();
  return used < kTreePageCapacity ? kTreePageCapacity - used : 0;
}

size_t NodePage::Free() const {
  // The first child isn't counted, which agrees with the full capacity that Init stores for a node
  // with one child.
  size_t used = CountBytes(0, Count()) + 8 * (Count() - 1);
  return used < kTreePageCapacity ? kTreePageCapacity - used : 0;
}

template <typename Page>
void EditSpans<Page>::SetCount(size_t count) {
  // Free() reads both the count and the offsets, so these must be up to date before it is called.
  this->count_ = count;
  StoreLittleEndian(edit_ + 8, static_cast<uint16_t>(count));
  StoreLittleEndian(edit_ + 10, static_cast<uint16_t>(this->Free()));
}

template <typename Page>
void EditSpans<Page>::InsertSpan(size_t i, Bytes bytes) {
  size_t count = this->Count(), size = bytes.size(), lowest = this->End(count), above = this->End(i);
  if (lowest > above || above > kPageSize || lowest < this->TableEnd() + Page::kStride + size)
    throw DamagedBytes();
  std::memmove(edit_ + lowest - size, edit_ + lowest, above - lowest);
  // Goes downwards so that each offset is read before it is overwritten. If the starts are 4000
  // and 3900, inserting 50 bytes at index 1 gives 4000, 3950 and 3850.
  for (size_t j = count; j > i; --j) SetStart(j, this->Start(j - 1) - size);
  SetStart(i, above - size);
  if (size) std::memcpy(edit_ + above - size, bytes.data(), size);
  SetCount(count + 1);
}

template <typename Page>
void EditSpans<Page>::RemoveSpan(size_t i) {
  size_t count = this->Count(), size = this->Span(i).size(), lowest = this->End(count),
         start = this->Start(i);
  if (lowest > start || lowest < this->TableEnd()) throw DamagedBytes();
  std::memmove(edit_ + lowest + size, edit_ + lowest, start - lowest);
  std::memset(edit_ + lowest, 0, size);
  // Goes upwards for the same reason, and adds the size because the remaining sequences moved
  // towards the end of the page.
  for (size_t j = i; j + 1 < count; ++j) SetStart(j, this->Start(j + 1) + size);
  SetStart(count - 1, 0);
  SetCount(count - 1);
}

template <typename Page>
void EditSpans<Page>::Truncate(size_t count, size_t spans) {
  size_t lowest = this->End(this->Count()), kept = this->End(spans);
  if (lowest > kept || kept > kPageSize || lowest < this->TableEnd()) throw DamagedBytes();
  std::memset(edit_ + lowest, 0, kept - lowest);
  size_t table = this->TableEnd() - Page::kStride * (this->Count() - count);
  std::memset(edit_ + table, 0, this->TableEnd() - table);
  // A node keeps one child more than separators. The offset of its last child is set to the start
  // of the preceding separator, which makes its own separator empty.
  if (count > spans) SetStart(spans, kept);
  SetCount(count);
}

// The templates are defined here and not in the header, so other source files depend on these
// instantiations.
template class EditSpans<LeafPage>;
template class EditSpans<NodePage>;

EditLeafPage EditLeafPage::Init(uint8_t* page) {
  SetPageKind(page, kLeafPage);
  std::memset(page + 8, 0, kPageSize - 8);
  EditLeafPage leaf(page);
  StoreLittleEndian<uint16_t>(page + 10, kTreePageCapacity);
  return leaf;
}

// `entry` must not point into this page, because removing the old entry moves the bytes.
void EditLeafPage::Replace(size_t i, Bytes entry) {
  if (Span(i).size() == entry.size()) {
    if (!entry.empty()) std::memcpy(edit_ + Start(i), entry.data(), entry.size());
    return;
  }
  RemoveSpan(i);
  InsertSpan(i, entry);
}

EditNodePage EditNodePage::Init(uint8_t* page, uint32_t child) {
  SetPageKind(page, kNodePage);
  std::memset(page + 8, 0, kPageSize - 8);
  // The constructor at the end rejects a node without children, so the count must be stored before
  // it runs.
  StoreLittleEndian<uint16_t>(page + 8, 1);
  StoreLittleEndian<uint16_t>(page + 10, kTreePageCapacity);
  StoreLittleEndian(page + 12, child);
  StoreLittleEndian<uint32_t>(page + 16, kPageSize);
  return EditNodePage(page);
}

void EditNodePage::InsertAfter(size_t i, Bytes separator, uint32_t child) {
  InsertSpan(i, separator);
  // If A and B are separated by s, inserting C after A with separator t gives A t C s B.
  for (size_t j = Count() - 1; j > i + 1; --j) SetChild(j, GetChild(j - 1));
  SetChild(i + 1, child);
}

void EditNodePage::Remove(size_t i) {
  for (size_t j = i; j + 1 < Count(); ++j) SetChild(j, GetChild(j + 1));
  SetChild(Count() - 1, 0);
  // The separator before the child goes with it, so the range of the preceding child grows. The
  // first child has none before it and takes the one after it.
  RemoveSpan(i ? i - 1 : 0);
}

}  // namespace storage
