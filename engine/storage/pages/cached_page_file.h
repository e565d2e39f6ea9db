// A page file with a cache, which all transactions of the process share.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/storage/pages/page_cache.h"
#include "engine/storage/pages/page_file.h"
#include "engine/storage/pages/transaction.h"

namespace storage {

// The cached pages belong to one version of the transaction data. When the file has a newer version,
// `FlushCache` drops the pages that the saves since then may have changed; the change stamps tell which.
class CachedPageFile : public PageFile {
 public:
  void Construct(const std::string& path, const PageFileOptions& options);

  // Reads the transaction data again. True when another version stands there now.
  bool FlushCache();
  // After a save of this process: takes over its transaction data without dropping pages. No other program
  // can have saved meanwhile.
  void SetSavedState(const TransData& state);
  // The next `FlushCache` drops all pages, whatever version the file has.
  void MarkAllPagesOutdated() { state_.version = 0; }
  uint32_t GetVersion() const { return state_.version; }
  const TransData& GetState() const { return state_; }
  const NamedRoots& GetRoots() const { return state_.roots; }

  // Whether another edition was copied over the file. Its pages need not be newer than those in memory, and
  // would be taken for theirs. Looks only now and then; `FlushCache` takes the edition in.
  bool IsReplacedByOtherEdition();

  // The shared page, for reading only. Throws TAV_CHANGED when it is of another edition.
  PageLock GetPage(uint32_t pageNumber);
  // A copy of the page that `owner` may change, under the page's number. Writes the old image to the undo
  // file, if one is given.
  PageLock GetPageForWriting(uint32_t pageNumber, PageOwner& owner, CBackupFile* backup);
  void DropPage(uint32_t pageNumber);  // the next reader gets it from the file

 private:
  void OnPageChanged(uint32_t pageNumber) override { DropPage(pageNumber); }
  void PrefetchPages(uint32_t firstPage);
  bool IsNewerThanCached(uint16_t stamp, const TransData& currentState) const;

  TransData state_;
  uint64_t nextEditionCheck_ = 0;  // of `IsOtherEdition`
  std::unique_ptr<PageOwner> pages_;
  PageRun lastRead_;
  std::unique_ptr<uint8_t[]> prefetchBuffer_;  // room for pages that are read together
};

}  // namespace storage
