// A page file with a cache that is shared by all transactions of the process.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/storage/infobase_file/page_cache.h"
#include "engine/storage/infobase_file/page_file.h"
#include "engine/storage/infobase_file/transaction.h"

namespace storage {

// All pages in the cache belong to the same version of the file. When another program has saved a newer
// version, `FlushCache` drops the pages that may have changed. To find them, it uses the transaction data in
// the file's header, which contains the version number and change stamps for groups of pages.
class CachedPageFile : public PageFile {
 public:
  void Construct(const std::string& path, const PageFileOptions& options);

  // Reads the transaction data in the file's header again, and drops outdated pages. Returns true if the
  // version has changed.
  bool FlushCache();
  // Sets the transaction data after this process has saved. All pages stay in the cache, because no other
  // program can have saved at the same time.
  void SetSavedState(const TransData& state);
  // Makes the next `FlushCache` drop all pages, even if the version number of the file has not changed.
  void MarkAllPagesOutdated() { state_.version = 0; }
  // Reports whether the cached pages don't match the file, although the file has no newer version. This
  // happens, for example, if a backup was copied over the file and somebody has saved since then. After this
  // function has returned true, the next `FlushCache` drops all pages.
  //
  // The function reads a part of every cached page from the file. Call it only if there is a reason to
  // suspect a difference, for example after finding damaged data.
  bool HasPagesOfOtherSave();
  uint32_t GetVersion() const { return state_.version; }
  // Reports whether a backup that was copied over the file can have the same version number as the cached
  // pages, but different changes.
  //
  // Version numbers are based on the time. If somebody saves on a computer whose clock is ahead, the number
  // is higher than the current time. Later saves then only add 1 to it, so both copies of the file can reach
  // the same number. If the number was at most a minute ahead, this function returns true only until the time
  // has caught up. Otherwise, it returns true until the file is closed.
  bool MayVersionRepeat() const;
  const TransData& GetSavedState() const { return state_; }
  const RootPageTable& GetSavedRoots() const { return state_.roots; }

  // Reports whether another edition of the infobase was copied over the file. Its pages may have lower
  // version numbers than the cached ones, and would then be mistaken for pages of the old edition. To save
  // time, most calls return false without reading the file. After this function has returned true,
  // `FlushCache` loads the new edition. If a different infobase was copied over the file, throws
  // msg::kReplacedByAnother, unless this program is editing.
  bool IsReplacedByOtherEdition();
  void RequestEditionCheck() { nextEditionCheck_ = 0; }  // the next `IsReplacedByOtherEdition` reads the file

  // Returns a page for reading only, because all transactions share the cached pages. Throws TAV_CHANGED if
  // another edition was copied over the file.
  PageLock GetPage(uint32_t pageNumber);
  // Returns a copy of the page that may be changed. The copy belongs to `owner`, and its key is the page
  // number. If `backup` is given, the old image of the page is written to this undo file.
  PageLock GetPageForWriting(uint32_t pageNumber, PageOwner& owner, CBackupFile* backup);
  void DropCachedPage(uint32_t pageNumber);  // the next reader reads the page from the file again

 private:
  void OnPageChanged(uint32_t pageNumber) override { DropCachedPage(pageNumber); }
  void PrefetchPagesFrom(uint32_t firstPage);
  std::optional<uint32_t> GetStampIfDifferent(uint32_t pageNumber, const uint8_t* cachedPage);
  void CheckBelongsToFile(uint32_t pageNumber, const uint8_t* cachedPage);
  bool IsNewerThanCached(uint16_t stamp, const TransData& currentState) const;

  TransData state_;
  bool wasVersionFarAheadOfClock_ = false;
  std::vector<bool> checkedPages_;  // pages that `CheckBelongsToFile` has checked since the last `FlushCache`
  // Time in microseconds before which `IsReplacedByOtherEdition` doesn't read the file again.
  uint64_t nextEditionCheck_ = 0;
  std::unique_ptr<PageOwner> pages_;
  PageRun lastRead_;
  std::unique_ptr<uint8_t[]> prefetchBuffer_;  // buffer for reading several pages with one call
};

}  // namespace storage
