// Sorted entries in a tree of pages.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/bytes.h"
#include "engine/storage/encoding/item_encoding.h"
#include "engine/storage/pages/transaction.h"

namespace storage {

constexpr size_t kMaxEntrySize = 1024;

// The tree whose root a transaction keeps under a name. Entries are at most 1,024 bytes long and have
// different keys. A key to look for is an entry too, of which nothing behind the key is read.
//
// Cheap to make; it holds no page between calls. Pages that cannot be a tree's end in an exception.
class CBPlusTree {
 public:
  // `elements` says what the entries hold, and by which key they are sorted.
  CBPlusTree(CTransaction& transaction, YELLOW_NAME name, ElementTable elements)
      : transaction_(&transaction), elements_(elements), name_(name) {}

  CTransaction& GetTransaction() const { return *transaction_; }
  YELLOW_NAME GetName() const { return name_; }
  ElementTable GetElements() const { return elements_; }

  // False, and nothing changes, when the key is there already.
  bool Insert(common::Bytes entry);
  // Inserts, or replaces the entry with the same key. Returns the status of the entry that was there.
  // `split` is set to tell whoever walks the tree that entries have moved to another page.
  // `before` receives that entry itself.
  EntryStatus Update(common::Bytes entry, bool* hasSplit = nullptr, std::vector<uint8_t>* oldEntry = nullptr);
  bool Delete(common::Bytes key, std::vector<uint8_t>* oldEntry = nullptr);

  bool Exists(common::Bytes key) const { return LogicalExists(key) != EntryStatus::NotFound; }
  EntryStatus LogicalExists(common::Bytes key) const;
  // Copies the stored entry, whatever its status; leaves `entry` alone when there is none.
  EntryStatus LogicalRetrieve(common::Bytes key, std::vector<uint8_t>& entry) const;

  uint32_t GetPages() const;  // leaves
  // Marks each node's page with `node` and each leaf's with `node | leaf`; returns the number of entries.
  uint64_t GetPageUsage(std::span<uint8_t> pageMap, uint8_t nodeMark, uint8_t leafMark) const;
  uint64_t Count() const { return GetPageUsage({}, 0, 0); }
  void DeletePages();

  static constexpr size_t kMaxDepth = 10;  // nodes above a leaf

 private:
  friend class CBPIterator;
  struct Path;

  EntryStatus InsertOrReplace(common::Bytes entry, bool replace, bool* hasSplit,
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
  PageHandle Descend(Choose choose, Path* path) const;
  template <typename Take>
  EntryStatus VisitEntry(common::Bytes key, Take visit) const;
  template <typename Visit>
  void Walk(uint32_t pageNumber, size_t depth, Visit& visit) const;
  template <typename Visit>
  void WalkInOrder(Visit visit) const;

  CTransaction* transaction_;
  ElementTable elements_;
  YELLOW_NAME name_;
};

// Walks a tree in the order of its keys. While it stands on an entry it holds that entry's page, so it is
// done with before the level of its transaction ends; after a change to the tree it is positioned anew.
class CBPIterator {
 public:
  // Every entry, or only those that are no deletion markers.
  enum class Show { kLogical, kPhysical };

  explicit CBPIterator(const CBPlusTree& tree, Show show = Show::kLogical);  // stands before the first entry
  CBPIterator(const CBPIterator& other);
  CBPIterator& operator=(const CBPIterator& other);
  CBPIterator(CBPIterator&&) noexcept = default;
  CBPIterator& operator=(CBPIterator&&) noexcept = default;

  // Each returns whether the iterator stands on an entry now.
  bool ToFirst();
  bool ToLast();
  bool Next();      // from before the start: the first
  bool Previous();  // from past the end: the last
  // To the entry with the key or the next one after it; `SkipBack`: or the next one before it.
  // Returns whether the tree holds the very key.
  bool SkipTo(common::Bytes key);
  bool SkipBackTo(common::Bytes key);

  bool IsOnEntry() const { return state_ == State::kEntry; }
  bool IsBeforeFirst() const { return state_ == State::kBeforeFirst; }
  bool IsPastLast() const { return state_ == State::kPastLast; }

  // The stored entry, until the next move; empty when the iterator stands on none.
  common::Bytes GetCompressed() const;
  // How the entry here sorts against the key: negative, 0 or positive. Only while on an entry.
  int CompareTo(common::Bytes key) const;

 private:
  enum class State : uint8_t { kBeforeFirst, kEntry, kPastLast };
  enum class Direction { kForward, kBack };

  bool MoveToEntry(PageHandle leaf, size_t index);
  bool MoveOneEntry(Direction direction);
  bool MoveToNextLeaf(Direction direction);
  bool MoveOutside(Direction direction);
  bool SkipMarkers(Direction direction);
  bool Seek(common::Bytes key, Direction direction);

  CBPlusTree tree_;
  PageHandle leaf_;
  size_t index_ = 0;
  State state_ = State::kBeforeFirst;
  Show show_;
};

}  // namespace storage
