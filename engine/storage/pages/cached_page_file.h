// A page file whose pages are read once for all transactions of the process.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/storage/pages/page_cache.h"
#include "engine/storage/pages/page_file.h"
#include "engine/storage/pages/transaction.h"

namespace storage {

// The pages belong to one version of the transaction data. When the file has a newer one, `FlushCache` drops
// the pages that commits since may have changed, by the change stamps.
class CachedPageFile : public PageFile {
 public:
  void Construct(const std::string& path, const PageFileOptions& options);

  // Reads the transaction data again. True when another version stands there now.
  bool FlushCache();
  // The same after an own save, which held the right to save throughout: only what it wrote has changed, and
  // that is known already.
  void TakeOver(const TransData& written);
  uint32_t GetVersion() const { return state_.version; }
  const TransData& GetState() const { return state_; }
  const NamedRoots& GetRoots() const { return state_.roots; }

  // The shared page, for reading only.
  PageLock GetPage(uint32_t number);
  // A copy for somebody who changes it, keyed by the page's number. With an undo file the old image is
  // logged.
  PageLock GetPageToChange(uint32_t number, PageOwner& owner, CBackupFile* backup);
  void ForgetPage(uint32_t number);  // the next reader gets it from the file

 private:
  void OnPageChanged(uint32_t number) override { ForgetPage(number); }
  void CacheAhead(uint32_t first);

  TransData state_;
  std::unique_ptr<PageOwner> pages_;
  PageRun lastRead_;
  std::unique_ptr<uint8_t[]> ahead_;  // where pages that are read together arrive
};

}  // namespace storage
