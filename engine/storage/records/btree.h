// B+trees of sorted entries.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/encoding/item_encoding.h"
#include "engine/storage/infobase_file/transaction.h"

namespace storage {

constexpr size_t kMaxEntrySize = 1024;

// A tree in a transaction. The transaction stores the page number of the root under the number `name`.
// Entries are at most 1,024 bytes long, and each has a different key. A search key has the same form as an
// entry, but only the fields of the key are read.
//
// Objects of this class are cheap to create and keep no pages in use between calls. Damaged pages cause an
// exception.
class CBPlusTree {
 public:
  // `elements` describes the fields of the entries, including the key by which they are sorted.
  CBPlusTree(CTransaction& transaction, YELLOW_NAME name, ElementTable elements)
      : transaction_(&transaction), elements_(elements), name_(name) {}

  CTransaction& GetTransaction() const { return *transaction_; }
  YELLOW_NAME GetName() const { return name_; }
  ElementTable GetElements() const { return elements_; }

  // Returns false and changes nothing if the tree already contains the key.
  bool Insert(common::Bytes entry);
  // Inserts the entry, or replaces the one with the same key. Returns the status of the replaced entry, or
  // NotFound if there was none. The replaced entry is copied to `oldEntry`. `hasSplit` is set to true if
  // entries have moved to another page. All iterators over the tree must then be repositioned.
  EntryStatus Update(common::Bytes entry, bool* hasSplit = nullptr, std::vector<uint8_t>* oldEntry = nullptr);
  bool Delete(common::Bytes key, std::vector<uint8_t>* oldEntry = nullptr);

  bool Exists(common::Bytes key) const { return LogicalExists(key) != EntryStatus::NotFound; }
  EntryStatus LogicalExists(common::Bytes key) const;
  // Copies the entry with this key to `entry`, even if it is a deletion marker, and returns its status. If
  // there is no such entry, `entry` doesn't change.
  EntryStatus LogicalRetrieve(common::Bytes key, std::vector<uint8_t>& entry) const;

  uint32_t GetPages() const;  // number of leaf pages
  // Writes `nodeMark` to `pageMap` for each inner node of the tree, and `nodeMark | leafMark` for each leaf.
  // The index in the map is the page number. Returns the number of entries in the tree.
  uint64_t GetPageUsage(std::span<uint8_t> pageMap, uint8_t nodeMark, uint8_t leafMark) const;
  uint64_t Count() const { return GetPageUsage({}, 0, 0); }
  void DeletePages();

  static constexpr size_t kMaxDepth = 10;  // maximum number of nodes above a leaf

 private:
  friend class CBPIterator;
  struct Path;

  EntryStatus InsertOrReplace(common::Bytes entry, bool canReplace, bool* hasSplit,
                              std::vector<uint8_t>* oldEntry);
  void SplitLeaf(Path& path, PageHandle& leaf, size_t index, common::Bytes entry);
  void SplitNode(Path& path, PageHandle& node, size_t index, common::Bytes separator, uint32_t newChild);
  void AddToParent(Path& path, uint32_t page, common::Bytes separator, uint32_t newChild);
  void RemoveLeaf(Path& path, PageHandle leaf);
  void ShortenRoot();

  PageHandle FindLeaf(common::Bytes key, Path* path) const;
  PageHandle GetFirstLeaf() const;
  PageHandle GetLastLeaf() const;
  PageHandle GetLeafForWriting(PageHandle leaf) const;
  PageHandle GetLeaf(uint32_t pageNumber) const;
  PageHandle GetNode(uint32_t pageNumber, size_t child, uint32_t page) const;

  template <typename Choose>
  PageHandle DescendToLeaf(Choose choose, Path* path) const;
  template <typename Take>
  EntryStatus VisitEntry(common::Bytes key, Take visit) const;
  template <typename Visit>
  void VisitPages(uint32_t pageNumber, size_t depth, Visit& visit) const;
  template <typename Visit>
  void VisitPagesInKeyOrder(Visit visit) const;

  CTransaction* transaction_;
  ElementTable elements_;
  YELLOW_NAME name_;
};

// Iterates over a tree in the order of its keys. While the iterator is on an entry, it keeps the entry's page
// in use, so it must be destroyed before the current subtransaction ends. After a change to the tree, it must
// be repositioned.
class CBPIterator {
 public:
  // Selects the entries to visit: all of them (kPhysical), or all except deletion markers (kLogical).
  enum class Show { kLogical, kPhysical };

  explicit CBPIterator(const CBPlusTree& tree, Show show = Show::kLogical);  // starts before the first entry
  CBPIterator(const CBPIterator& other);
  CBPIterator& operator=(const CBPIterator& other);
  CBPIterator(CBPIterator&&) noexcept = default;
  CBPIterator& operator=(CBPIterator&&) noexcept = default;

  // These functions return false if there is no entry to move to.
  bool ToFirst();
  bool ToLast();
  bool Next();      // moves to the first entry if the iterator is before the start
  bool Previous();  // moves to the last entry if the iterator is past the end
  // Move to the entry with this key. If there is none, `SkipTo` moves to the next entry and `SkipBackTo` to
  // the previous one. Both return true if the tree contains the key, even if only in a deletion marker.
  bool SkipTo(common::Bytes key);
  bool SkipBackTo(common::Bytes key);

  bool IsOnEntry() const { return state_ == State::kEntry; }
  bool IsBeforeFirst() const { return state_ == State::kBeforeFirst; }
  bool IsPastLast() const { return state_ == State::kPastLast; }

  // Returns the current entry, which is valid until the iterator moves. The result is empty if the iterator
  // isn't on an entry.
  common::Bytes GetCompressed() const;
  // Returns a negative number if the current entry comes before the key, 0 if it has this key, and a positive
  // number if it comes after the key. The iterator must be on an entry.
  int CompareTo(common::Bytes key) const;

 private:
  enum class State : uint8_t { kBeforeFirst, kEntry, kPastLast };
  enum class Direction { kForward, kBack };

  bool MoveToEntry(PageHandle leaf, size_t index);
  bool MoveOneEntry(Direction direction);
  bool MoveToNextLeaf(Direction direction);
  bool MovePastEnd(Direction direction);
  bool SkipDeletionMarkers(Direction direction);
  bool Seek(common::Bytes key, Direction direction);

  CBPlusTree tree_;
  PageHandle leaf_;
  size_t index_ = 0;
  State state_ = State::kBeforeFirst;
  Show show_;
};

}  // namespace storage
