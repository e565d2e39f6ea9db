#include "engine/model/infobase_consistency_check.h"

#include <algorithm>

#include "common/ascii_case.h"
#include "common/exception.h"
#include "common/registry_options.h"
#include "engine/model/consistency_report.h"
#include "engine/model/heading_levels.h"
#include "engine/model/record_text_loading.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/infobase_file/root_page_table.h"
#include "engine/storage/records/btree_checker.h"
#include "engine/storage/records/btree_page.h"
#include "engine/storage/records/free_space_lists.h"
#include "engine/storage/records/partial_record_in_page.h"
#include "engine/storage/records/record_page.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using storage::CBContainer;
using storage::CTransaction;
using storage::CTumbler;
using storage::kPageSize;
using storage::Listing;
using storage::VHANDLE;
using storage::VSTREAM_PARTITION;

namespace {

constexpr uint32_t kReportLine = 0xFFFFFFFF;
constexpr uint16_t kFreePage = 1;
constexpr size_t kLeafCapacity = 4086;

// Types of errors. The error message contains the number of the first one that was found.
enum class Fault : uint32_t {
  kRecordTrees = 421,
  kHeadingRange = 506,
  kHeadingTrees = 541,
  kFieldTrees = 612,
  kResourceTrees = 680,
  kTree = 700,
  kFreePages = 701,
  kNoStream = 1338,
  kStream = 1359,
  kPageOwner = 1378,
  kNoContainer = 1440,
  kPartition = 1448,
};

// Calls the client's progress callback. The percentage never decreases, even if a part of the check is
// repeated.
class Progress {
 public:
  Progress(TavProgressProc proc, void* user) : proc_(proc), user_(user) {}

  bool HasCallback() const { return proc_ != nullptr; }
  void Begin(uint32_t from, uint32_t to, const char* step) {
    from_ = from;
    to_ = to;
    step_ = step;
    Report(0, 1);
  }
  void Report(uint64_t done, uint64_t total) {
    const uint64_t share = total ? std::min(done, total) * (to_ - from_) / total : 0;
    highest_ = std::max(highest_, from_ + static_cast<uint32_t>(share));
    Send(highest_, step_);
  }
  void Send(uint32_t percent, const char* text) {
    isCanceled_ = proc_ && proc_(user_, percent, text) == 0;
    if (isCanceled_) CException::Throw(TAV_FAILED, msg::kProcessCanceled);
  }
  bool IsCanceled() const { return isCanceled_; }

 private:
  TavProgressProc proc_;
  void* user_;
  uint32_t from_ = 0, to_ = 0, highest_ = 0;
  const char* step_ = "";
  bool isCanceled_ = false;
};

// Prevents others from changing the file, if possible, as long as this object exists.
class ExclusiveFileAccess {
 public:
  explicit ExclusiveFileAccess(storage::CPageFileTransaction& file) : file_(file), before_(file.GetAccess()) {
    if (before_ < storage::kOpenWithoutItemLocks && file.GetView().CanWrite())
      Change(storage::kOpenWithoutItemLocks);
  }
  ~ExclusiveFileAccess() { Change(before_); }

 private:
  // Ignores errors, which occur, for example, if no lock file can be created in the folder. If the old open
  // type can't be restored, others can't edit the infobase until this process closes it.
  void Change(storage::TAV_OPENTYPE access) noexcept {
    try {
      file_.ChangeAccess(access);
    } catch (const CException&) {
    }
  }

  storage::CPageFileTransaction& file_;
  const storage::TAV_OPENTYPE before_;
};

// Reports whether an apparent error may have been caused by another user's save. Such a save writes pages
// first, then the new version number, and then frees pages, so the file may look inconsistent in between.
class ConcurrentSaves {
 public:
  explicit ConcurrentSaves(storage::CPageFileView& view) : view_(view) {
    for (storage::RetryTimer timer; IsSaveInProgress() && timer.WaitForRetry();) view_.TestUserConnections();
    view_.FlushCache(true);
    wasSaveInProgress_ = IsSaveInProgress();
    version_ = view_.GetVersion();
  }
  bool MayHaveInterfered() const {
    return wasSaveInProgress_ || IsSaveInProgress() || view_.GetTransData().version != version_;
  }

 private:
  bool IsSaveInProgress() const {
    const auto count = [this](bool crashedOnly) {
      return view_.CountConnections(crashedOnly, storage::kUserQueued);
    };
    return count(false) != count(true);
  }

  storage::CPageFileView& view_;
  bool wasSaveInProgress_;
  uint32_t version_;
};

// Returns the pages that can't be read. They are not necessarily errors: an interrupted save may have
// allocated a page without writing it, or a power loss may have damaged a page that was free.
std::vector<uint32_t> ReadAllPages(storage::CPageFileView& view, Progress& progress) {
  view.GetTitle();
  view.ReadIdentity();
  view.GetUniqueID();
  view.GetInfo();
  view.GetTransData();
  const uint32_t pages = view.GetFileSizeInPages();
  std::array<uint8_t, kPageSize> bytes;
  std::vector<uint32_t> unreadable;
  for (uint32_t page = storage::kFirstDataPage; page < pages; ++page) {
    if (page % 128 == 0) progress.Report(page, pages);
    try {
      view.ReadPage(page, bytes.data());
    } catch (const CException& damage) {
      if (damage.GetCode() != TAV_FAILED) throw;
      unreadable.push_back(page);
    }
  }
  return unreadable;
}

// Checks everything that the infobase's own file contains. If the infobase is a shadow, which is a separate
// file with a reader's notes and changes, its masters are not checked.
class Confirmation {
 public:
  Confirmation(CInfobase& infobase, Progress& progress, bool hasUnreadablePages);
  void Run();
  bool HasFault() const { return firstFault_ != Fault{}; }
  void Report();  // throws if an error was found

 private:
  void Fail(Fault fault);
  void Require(bool holds, Fault fault) {
    if (!holds) Fail(fault);
  }
  template <class Work>
  void RunCheck(Fault fault, Work&& work);

  bool Claim(uint32_t page, uint8_t owner);
  template <class Item>
  void ClaimTrees();
  void TestStream(VHANDLE stream, VSTREAM_PARTITION partition);
  void TestContainer(const STAVID& id, VSTREAM_PARTITION partition, bool isRequired);
  template <class Item, class CheckItem>
  uint64_t Walk(size_t tree, CheckItem&& checkItem);
  template <class Item, class CheckItem>
  void CheckKind(uint32_t from, uint32_t to, const char* step, CheckItem&& checkItem);
  template <class Item, class CheckItem>
  void CheckPair(uint32_t from, uint32_t to, const char* step, size_t mainTree, Fault fault,
                 CheckItem&& checkItem);

  void CheckRecords();
  void CheckDefinitions();
  void CheckHeadings();
  void CheckTerms();
  void CheckRest();
  void CheckFreePages();
  void CheckPagesWithSpace();
  void MeasurePages();

  CInfobase& infobase_;
  CTransaction& file_;
  storage::CPageFileView& view_;
  Progress& progress_;
  const bool hasUnreadablePages_;
  ConfirmInfo info_;
  // For each page with stored records, the slots that are used by the records checked so far. No slot may be
  // used twice.
  std::vector<std::vector<bool>> blocks_;
  Fault firstFault_{};
  bool isEnding_ = false;
};

Confirmation::Confirmation(CInfobase& infobase, Progress& progress, bool hasUnreadablePages)
    : infobase_(infobase),
      file_(infobase.GetFileTransaction()),
      view_(infobase.GetView()),
      progress_(progress),
      hasUnreadablePages_(hasUnreadablePages) {
  const auto option = common::ReadOption(common::kBothRoots, "SOFTWARE\\Brixa\\4\\Server", "ConfirmReport");
  info_.isDetailed = option.has_value();
  info_.hasTextBytes = option && common::EqualIgnoringAsciiCase(*option, "Compress");
  info_.isShadow = infobase.IsShadow();
  info_.owners.resize(view_.GetFileSizeInPages());
  blocks_.resize(info_.owners.size());
}

// Throws immediately, unless a detailed report was requested. In that case, the error is thrown only after
// the whole file has been checked.
void Confirmation::Fail(Fault fault) {
  if (firstFault_ == Fault{}) firstFault_ = fault;
  if (info_.isDetailed && !isEnding_) return;
  isEnding_ = true;
  CException::Throw(TAV_FAILED, msg::kConfirmFoundErrors, {static_cast<uint32_t>(firstFault_)});
}

// Runs a part of the check. If it throws because some data can't be read, reports an error of type `fault`.
template <class Work>
void Confirmation::RunCheck(Fault fault, Work&& work) {
  try {
    work();
  } catch (const CException& damage) {
    if (damage.GetCode() != TAV_FAILED || isEnding_ || progress_.IsCanceled()) throw;
    Fail(fault);
  }
}

// ---- Owners of pages.

bool Confirmation::Claim(uint32_t page, uint8_t owner) {
  const bool exists = page >= storage::kFirstDataPage && page < info_.owners.size();
  const bool isShared = (owner & kOwnerMask) == kRecordsPage;
  const bool isFree = exists && (info_.owners[page] == 0 || (isShared && info_.owners[page] == owner));
  if (isFree) info_.owners[page] = owner;
  return isFree;
}

template <class Item>
void Confirmation::ClaimTrees() {
  const uint8_t owner = MakeOwnerByte(kTreePage, Item::kKind.kind);
  for (const storage::BITEMDESCRIPTOR& tree : Item::kKind.trees) {
    storage::BtreeChecker checker(file_);
    checker.CheckTree({file_, tree.root, tree.elements});
    Require(checker.Problems().empty(), Fault::kTree);
    for (const auto& [page, kind] : checker.Pages())
      Require(Claim(page, kind == storage::kLeafPage ? owner | kLeaf : owner), Fault::kPageOwner);
  }
}

void Confirmation::TestStream(VHANDLE stream, VSTREAM_PARTITION partition) {
  const auto number = static_cast<uint32_t>(partition);
  StorageUsage& records = info_.records[number];
  ++records.count;
  RunCheck(Fault::kStream, [&] {
    for (auto block = storage::RecordBlock::First(file_, stream);; block = block.Next()) {
      const auto [page, slot] = block.Handle();
      if (!Claim(page, MakeOwnerByte(kRecordsPage, number)) || block.IsFreed())
        return Fail(Fault::kPageOwner);
      std::vector<bool>& taken = blocks_[page];
      if (taken.size() <= slot) taken.resize(slot + 1u);
      if (taken[slot]) return Fail(Fault::kPageOwner);
      taken[slot] = true;
      records.bytes += block.Data().size();
      if (!block.HasNext()) return;
    }
  });
}

void Confirmation::TestContainer(const STAVID& id, VSTREAM_PARTITION partition, bool isRequired) {
  const auto container = storage::Retrieve(file_, CBContainer::KeyForId(id));
  if (!container) return Require(!isRequired, Fault::kNoContainer);
  Require(container->partition == static_cast<uint32_t>(partition), Fault::kPartition);
  Require(!isRequired || !container->stream.IsNull(), Fault::kNoStream);
}

// ---- Items.

// Reads all items in a tree, checks the stored data to which they refer, and calls `checkItem` for each item.
// Returns the number of items.
template <class Item, class CheckItem>
uint64_t Confirmation::Walk(size_t tree, CheckItem&& checkItem) {
  const auto& [root, elements] = Item::kKind.trees[tree];
  const uint64_t entries = storage::CBPlusTree(file_, root, elements).Count();
  storage::CInfoItemIterator<Item> items(file_, tree, Listing::kThisLayer);
  uint64_t count = 0;
  while (items.Next()) {
    if (++count % 2048 == 0) progress_.Report(count, entries);
    Item item = *items;
    storage::VisitReferencedRecords(elements, &item, [this](VHANDLE& stream, VSTREAM_PARTITION partition) {
      TestStream(stream, partition);
    });
    checkItem(item);
  }
  return count;
}

// Checks items that are stored in only one tree.
template <class Item, class CheckItem>
void Confirmation::CheckKind(uint32_t from, uint32_t to, const char* step, CheckItem&& checkItem) {
  progress_.Begin(from, to, step);
  RunCheck(Fault::kTree, [&] {
    ClaimTrees<Item>();
    info_.items[Item::kKind.kind].count = Walk<Item>(0, checkItem);
  });
}

// Checks items that are stored in two trees. Only the tree with the index `mainTree` contains their
// references to other data.
template <class Item, class CheckItem>
void Confirmation::CheckPair(uint32_t from, uint32_t to, const char* step, size_t mainTree, Fault fault,
                             CheckItem&& checkItem) {
  progress_.Begin(from, to, step);
  RunCheck(Fault::kTree, [&] {
    ClaimTrees<Item>();
    const uint64_t count = Walk<Item>(mainTree, checkItem);
    const uint64_t other = Walk<Item>(1 - mainTree, [](const Item&) {});
    info_.items[Item::kKind.kind].count = count;
    Require(count == other, fault);
  });
}

void Confirmation::CheckRecords() {
  using storage::CBRecord;
  CheckPair<CBRecord>(19, 43, "Record", 1, Fault::kRecordTrees, [this](const CBRecord& record) {
    CBRecord byId;
    const auto found = storage::PhysicalRetrieve(file_, CBRecord::KeyForId(record.id), &byId);
    Require(found != storage::EntryStatus::NotFound && !IsDeletionMarker(found) &&
                byId.position == record.position,
            Fault::kRecordTrees);
    Require(!record.text.IsNull(), Fault::kNoStream);
    if (info_.hasTextBytes)
      RunCheck(Fault::kStream, [&] { info_.textBytes += LoadText(infobase_, record).size(); });
  });
}

void Confirmation::CheckDefinitions() {
  CheckKind<storage::CBLevel>(43, 44, "Level", [this](const storage::CBLevel& level) {
    const STAVID records = storage::NextId(level.id);
    TestContainer(level.id, VSTREAM_PARTITION::kStyle, true);
    TestContainer(records, VSTREAM_PARTITION::kTumblerSet, false);
    TestContainer(storage::NextId(records), VSTREAM_PARTITION::kTumblerSet, false);
  });
  CheckHeadings();
  using storage::CBField;
  CheckPair<CBField>(46, 60, "Field", 0, Fault::kFieldTrees, [this](const CBField& field) {
    TestContainer(field.id, VSTREAM_PARTITION::kStyle, false);
    TestContainer(storage::NextId(field.id), VSTREAM_PARTITION::kTumblerSet, false);
  });
  using storage::CBResource;
  CheckPair<CBResource>(60, 61, "Resource", 0, Fault::kResourceTrees, [this](const CBResource& resource) {
    TestContainer(resource.id, VSTREAM_PARTITION::kResource, true);
  });
}

// Headings are stored in two trees: one is sorted by position, and the other one by level. In a shadow, these
// trees may contain different numbers of headings. If only the range of a master's heading has changed, the
// shadow contains the heading in just one of them.
void Confirmation::CheckHeadings() {
  using storage::CBHeading;
  progress_.Begin(44, 46, "Heading");
  RunCheck(Fault::kTree, [&] {
    ClaimTrees<CBHeading>();
    const uint64_t count = Walk<CBHeading>(0, [this](const CBHeading& heading) {
      Require(heading.position < heading.end, Fault::kHeadingRange);
    });
    const uint64_t other = Walk<CBHeading>(1, [](const CBHeading&) {});
    info_.items[CBHeading::kKind.kind].count = count;
    Require(count == other || info_.isShadow, Fault::kHeadingTrees);
  });
}

void Confirmation::CheckTerms() {
  using storage::CBTextTerm;
  CheckKind<CBTextTerm>(61, 81, "Text term", [this](const CBTextTerm& term) {
    if (IsNone(term.field) || !infobase_.Get<LevelList>().LevelIdInUse(term.field)) return;
    common::ByteWriter stored;
    storage::Compress(CBTextTerm::kKind.trees[0].elements, storage::EntryStatus::Live, &term,
                      storage::Fields::All, stored);
    info_.headingBytes += stored.Size();
  });
  // If a term occurs in any records, it must have a set of these records.
  const auto hasRecords = [this](const auto& term) {
    Require(term.count == 0 || !term.set.IsNull(), Fault::kNoStream);
  };
  CheckKind<storage::CBLongTerm>(81, 82, "Long term", hasRecords);
  CheckKind<storage::CBDoubleTerm>(82, 83, "Double term", hasRecords);
  CheckKind<storage::CBUserTerm>(83, 84, "User term", hasRecords);
}

void Confirmation::CheckRest() {
  const auto ignoreItem = [](const auto&) {};
  CheckKind<CBContainer>(84, 85, "Container", ignoreItem);
  RunCheck(Fault::kFreePages, [this] {
    CheckFreePages();
    CheckPagesWithSpace();
  });
  CheckKind<storage::CBRegistryEntry>(86, 90, "Registry", ignoreItem);
  // Check the old texts that must still be removed from the index, and the data for reconciling a shadow with
  // a new edition of its master.
  CheckKind<storage::CBUnindexRecord>(90, 90, "Registry", ignoreItem);
  CheckKind<storage::CBOldRecord>(90, 90, "Registry", ignoreItem);
  CheckKind<storage::CBShadowRecordPosition>(90, 90, "Registry", ignoreItem);
}

// After an interrupted save, the list of free pages may contain a page that is in use or damaged. In this
// case, the rest of the list can't be used until the infobase is optimized. This does no harm, so it is not
// reported as an error.
void Confirmation::CheckFreePages() {
  progress_.Begin(85, 86, "Free page list");
  if (const uint32_t lists = file_.GetAddress(storage::kFreeListsName))
    Require(Claim(lists, kUnusedPage), Fault::kPageOwner);
  std::array<uint8_t, kPageSize> bytes;
  for (uint32_t page = view_.GetFileData().firstFreePage; page != 0;) {
    if (page < storage::kFirstDataPage || page >= info_.owners.size()) return Fail(Fault::kFreePages);
    try {
      view_.ReadPage(page, bytes.data());
    } catch (const CException& damage) {
      if (damage.GetCode() != TAV_FAILED) throw;
      return;
    }
    if (storage::GetPageKind(bytes.data()) != kFreePage) return;
    if (!Claim(page, kUnusedPage)) return Fail(Fault::kFreePages);
    page = common::LoadLittleEndian<uint32_t>(&bytes[8]);
  }
}

// Checks the lists of pages that have space for more records. The next save may use any of these pages.
// Therefore, all of them must be readable, even if they are empty now.
void Confirmation::CheckPagesWithSpace() {
  const uint32_t lists = file_.GetAddress(storage::kFreeListsName);
  if (!hasUnreadablePages_ || lists == 0) return;
  const storage::PageHandle heads = file_.GetPage(lists, storage::Intent::kRead);
  const size_t count =
      storage::kPartitionCount * (common::LoadLittleEndian<uint32_t>(heads.Bytes() + 8) ? 16 : 1);
  std::vector<bool> seen(info_.owners.size());
  for (size_t list = 0; list < count; ++list) {
    for (uint32_t page = common::LoadLittleEndian<uint32_t>(heads.Bytes() + 12 + 4 * list); page != 0;) {
      if (page >= seen.size() || seen[page]) return Fail(Fault::kFreePages);
      seen[page] = true;
      page = storage::RecordPage(file_.GetPage(page, storage::Intent::kRead).Bytes()).NextPage();
    }
  }
}

void Confirmation::MeasurePages() {
  progress_.Begin(90, 100, "Pages");
  for (const auto& [name, stream] : view_.GetTransData().roots.streams)
    if (!stream.IsNull() && name < std::size(storage::kStreamPartitions))
      TestStream(stream, storage::kStreamPartitions[name]);

  for (uint32_t page = storage::kFirstDataPage; page < info_.owners.size(); ++page) {
    if (page % 128 == 0) progress_.Report(page, info_.owners.size());
    const uint8_t owner = info_.owners[page];
    if ((owner & kOwnerMask) == 0 || (owner & kOwnerMask) == kUnusedPage) continue;
    const storage::PageHandle handle = file_.GetPage(page, storage::Intent::kRead);
    RunCheck(Fault::kTree, [&] {
      if ((owner & kOwnerMask) == kRecordsPage) {
        info_.records[owner >> 4].free += storage::RecordPage(handle.Bytes()).GetFreeBytes();
      } else if (owner & kLeaf) {
        const storage::LeafPage leaf(handle.Bytes());
        StorageUsage& items = info_.items[owner >> 4];
        items.free += leaf.Free();
        items.bytes += kLeafCapacity - 2 * leaf.Count() - leaf.Free();
      } else {
        info_.items[owner >> 4].free += storage::NodePage(handle.Bytes()).Free();
      }
    });
  }
}

void Confirmation::Run() {
  CheckRecords();
  CheckDefinitions();
  CheckTerms();
  CheckRest();
  MeasurePages();
}

void Confirmation::Report() {
  progress_.Send(99, "Cleaning");
  if (progress_.HasCallback())
    SendReport(info_, [this](const std::string& line) { progress_.Send(kReportLine, line.c_str()); });
  progress_.Send(100, "Confirm complete");
  isEnding_ = true;
  if (HasFault()) Fail(firstFault_);
}

// Returns false if errors were found, but others may have saved in the meantime. Their changes may be the
// reason for the errors, so the check must be repeated.
bool TryConfirm(CInfobase& infobase, Check check, Progress& progress) {
  storage::CPageFileView& view = infobase.GetView();
  const ConcurrentSaves saves(view);
  std::vector<uint32_t> unreadable;
  try {
    progress.Begin(0, check == Check::kPages ? 100 : 19, "Reading pages");
    unreadable = ReadAllPages(view, progress);
    if (check == Check::kPages && unreadable.empty()) return true;
    Confirmation all(infobase, progress, !unreadable.empty());
    all.Run();
    if (all.HasFault() && saves.MayHaveInterfered()) return false;
    if (check == Check::kEverything || all.HasFault()) all.Report();
    return true;
  } catch (const CException&) {
    if (progress.IsCanceled()) throw;
    if (saves.MayHaveInterfered()) return false;
    std::array<uint8_t, kPageSize> bytes;
    // Throws an error that contains the page number.
    for (const uint32_t page : unreadable) view.ReadPage(page, bytes.data());
    throw;
  }
}

}  // namespace

void Confirm(CInfobase& infobase, Check checksToRun, TavProgressProc proc, void* user) {
  constexpr int kMaxTries = 10;
  storage::CPageFileTransaction& file = infobase.GetFileTransaction();
  if (&infobase.GetWorkingTransaction() != &file || file.GetAccess() > storage::kOpenWithoutItemLocks)
    CException::Throw(TAV_FAILED, msg::kMustBeSavedFirst);
  const ExclusiveFileAccess alone(file);
  const CallbackScope unchanged(infobase, AllowedCalls::kReading);
  Progress progress(proc, user);
  for (int tries = 0; !TryConfirm(infobase, checksToRun, progress); ++tries)
    if (tries == kMaxTries) CException::Throw(TAV_FAILED, msg::kOthersKeptSaving, {infobase.GetPath()});
}

}  // namespace engine
