#include "engine/model/api_call_locking_and_rollback.h"

#include <new>

#include "common/exception.h"
#include "engine/model/global_engine_lock.h"
#include "engine/model/infobase_access_mode_restorer.h"
#include "engine/storage/records/damaged_page_exception.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;

namespace {

// Undoes the changes of an API call if it fails. There are changes in two transactions: the file's
// transaction holds the locks on items, and the working transaction contains the changed data.
class ChangeScope {
 public:
  explicit ChangeScope(CInfobase& infobase) : infobase_(infobase), file_(infobase.GetFileTransaction()) {
    if (&infobase.GetWorkingTransaction() != &infobase.GetFileTransaction())
      working_.emplace(infobase.GetWorkingTransaction());
  }
  ~ChangeScope() {
    if (isDone_) return;
    working_.reset();
    file_.reset();
    infobase_.ClearCaches(Change::kRolledBack);
  }
  void Commit() {
    if (working_) working_->Commit();
    file_->Commit();
    isDone_ = true;
  }

 private:
  CInfobase& infobase_;
  std::optional<SubTransaction> file_, working_;
  bool isDone_ = false;
};

// Runs work that changes something. If it fails, restores the infobase's old open type, so that others can
// edit the infobase again.
int32_t RunChange(EntryKind kind, CInfobase& infobase, const std::function<int32_t(CInfobase&)>& work) {
  InfobaseAccessModeRestorer access(infobase);
  try {
    if (kind == EntryKind::kExclusive)
      infobase.PrepareExclusiveOperation();
    else
      infobase.PrepareWriteOperation();
    ChangeScope changes(infobase);
    const int32_t result = work(infobase);
    if (result != TAV_OK) return result;
    changes.Commit();
  } catch (const CException& failure) {
    if (failure.GetCode() == TAV_CHANGED && kind == EntryKind::kChange)
      access.KeepAccess();  // the work is started again and needs the same open type
    throw;
  }
  access.KeepAccess();
  return TAV_OK;
}

int32_t RunWork(EntryKind kind, CInfobase& infobase, uint32_t* version,
                const std::function<int32_t(CInfobase&)>& work) {
  const InfobaseScope scope(infobase);
  const int32_t result = kind == EntryKind::kRead ? work(infobase) : RunChange(kind, infobase, work);
  if (version && result == TAV_OK) *version = GetChangeVersion(infobase);
  return result;
}

// Called if the work found damaged data. This can happen if another edition was copied over the file while
// pages of the old edition were in the cache. If the new pages don't have higher versions than the cached
// ones, the cached pages are not recognized as outdated, and the mixture looks like damaged data. In this
// case, throws TAV_CHANGED, so that the work is started again.
void CheckEdition(const CInfobase& infobase) {
  const storage::CTransaction* changed = nullptr;
  for (storage::CTransaction* layer = &infobase.GetFileTransaction(); layer; layer = layer->GetMaster()) {
    auto& view = static_cast<storage::CPageFileTransaction*>(layer)->GetView();
    const bool isMixed = view.HasPagesOfOtherSave();
    if (!isMixed && view.GetAccess() != storage::kOpenForReading) continue;
    view.DropStaleCachedContent();
    view.FlushCache(false);
    if (!isMixed && view.GetVersion() == layer->GetVersion()) continue;
    view.NotifyStampDate();
    changed = layer;
  }
  if (changed) CException::Throw(TAV_CHANGED, msg::kStampOutOfDate, {changed->GetFilePath()});
}

void CopyText(const std::string& text, char* error) {
  if (error) common::CopyErrorText(text, error, SRV_ERROR_SIZE);
}

// Runs the work while holding the server lock. If the work throws TAV_CHANGED, `mayRestart` decides whether
// it is started again.
template <class Work, class MayRestart>
int32_t RunWithLock(char* error, Work&& work, MayRestart&& mayRestart) {
  for (;; GlobalEngineLock::Get().StampDateThrown()) {
    const ServerScope lock;
    try {
      return work();
    } catch (const CException& failure) {
      if (failure.GetCode() != TAV_CHANGED || !mayRestart()) {
        CopyText(failure.GetText(), error);
        return failure.GetCode();
      }
    } catch (const std::bad_alloc&) {
      return error ? common::SetErrorString(error, SRV_ERROR_SIZE, TAV_FAILED, msg::kOutOfMemory)
                   : TAV_FAILED;
    } catch (const std::exception& failure) {
      CopyText(failure.what(), error);
      return TAV_FAILED;
    } catch (...) {
      return common::SetErrorString(error, SRV_ERROR_SIZE, TAV_FAILED, msg::kCallbackFailed);
    }
  }
}

// Runs the work, and repeats it if it has failed because the connection to a network folder was lost.
// `reconnect` restores the connection. If it returns false, the work is not repeated.
template <class Work, class Reconnect>
int32_t RunWithReconnect(Work&& work, Reconnect&& reconnect) {
  constexpr int kMaxTries = 5;
  for (int tries = 1;; ++tries) {
    const uint32_t lostConnections = platform::CountBrokenConnections();
    try {
      return work();
    } catch (const CException& failure) {
      const bool isConnectionLost =
          failure.GetCode() == TAV_FAILED && platform::CountBrokenConnections() != lostConnections;
      if (!isConnectionLost || tries == kMaxTries || !reconnect()) throw;
    }
  }
}

}  // namespace

uint32_t GetChangeVersion(const CInfobase& infobase) {
  uint32_t version = 0;
  for (const storage::CTransaction* layer = &infobase.GetFileTransaction(); layer; layer = layer->GetMaster())
    version += layer->GetVersion();
  return version;
}

int32_t RunApiCall(EntryKind kind, CInfobase* infobase, uint32_t* changeVersion, char* error,
                   const std::function<int32_t(CInfobase&)>& work) {
  if (!infobase) return common::SetErrorString(error, SRV_ERROR_SIZE, TAV_FAILED, msg::kInvalidData);
  int restarts = 0;
  uint32_t lastVersion = 0;
  // Whether `CheckEdition` was called. It is called only once, because otherwise the work could be repeated
  // forever if others keep saving or replacing the file.
  bool isEditionChecked = false;
  const auto run = [&] {
    try {
      return RunWork(kind, *infobase, changeVersion, work);
    } catch (const common::DamagedBytes&) {
      if (!std::exchange(isEditionChecked, true)) CheckEdition(*infobase);
      // The exception doesn't contain the number of the damaged page, so the message contains 0.
      CException::Throw(TAV_FAILED, msg::kDamagedInfobase, {infobase->GetPath(), 0});
    } catch (const storage::DamagedPageException&) {
      if (!std::exchange(isEditionChecked, true)) CheckEdition(*infobase);
      throw;
    }
  };
  return RunWithLock(
      error,
      [&] {
        const std::shared_ptr<CInfobase> sharedInfobase = infobase->weak_from_this().lock();
        try {
          return RunWithReconnect(run,
                                  [&] { return sharedInfobase.use_count() != 1 && infobase->Reconnect(); });
        } catch (const CException& failure) {
          if (sharedInfobase.use_count() != 1) {
            if (failure.GetCode() == TAV_FAILED) infobase->CheckMastersNotReplaced();
            throw;
          }
          // A callback has closed the infobase, so the work must not be started again.
          throw CException(TAV_FAILED, failure.GetText());
        }
      },
      [&] {
        if (infobase->GetVersion() != lastVersion) restarts = 0;
        lastVersion = infobase->GetVersion();
        return restarts++ < kMaxRestarts;
      });
}

int32_t RunSessionApiCall(char* error, int maxRestarts, const std::function<int32_t()>& work) {
  const auto reconnect = [] {
    storage::CPageFileView::ReconnectAll();
    return true;
  };
  const auto run = [&] { return maxRestarts > 0 ? RunWithReconnect(work, reconnect) : work(); };
  return RunWithLock(error, run, [&maxRestarts] { return maxRestarts-- > 0; });
}

}  // namespace engine
