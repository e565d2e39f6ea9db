#include "engine/model/entry_frame.h"

#include <new>

#include "common/exception.h"
#include "engine/model/access_scope.h"
#include "engine/model/server_lock.h"
#include "engine/storage/records/damage.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;

namespace {

// The changes of one call, in the file's transaction (where its item locks stand) and in the working one.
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

// Who is refused keeps nobody else out afterwards.
int32_t RunChange(EntryKind kind, CInfobase& infobase, const std::function<int32_t(CInfobase&)>& work) {
  RestoreAccessScope access(infobase);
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
      access.KeepAccess();  // it begins again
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

// Another edition may have been copied over a file that is only read. Its pages need not be newer, and look
// damaged beside what is known of the old one: then the work has to begin again.
void CheckEdition(const CInfobase& infobase) {
  const storage::CTransaction* changed = nullptr;
  for (storage::CTransaction* layer = &infobase.GetFileTransaction(); layer; layer = layer->GetMaster()) {
    auto& view = static_cast<storage::CPageFileTransaction*>(layer)->GetView();
    if (view.GetAccess() != storage::kOpenForReading) continue;
    view.DropStaleContent();
    view.FlushCache(false);
    if (view.GetVersion() == layer->GetVersion()) continue;
    view.NotifyStampDate();
    changed = layer;
  }
  if (changed) CException::Throw(TAV_CHANGED, msg::kStampOutOfDate, {changed->GetFilePath()});
}

void CopyText(const std::string& text, char* error) {
  if (error) common::CopyErrorText(text, error, SRV_ERROR_SIZE);
}

// Runs the work under the lock until it ends in another way than with TAV_CHANGED. `mayRestart` decides
// whether it begins again.
template <class Work, class MayRestart>
int32_t RunFrame(char* error, Work&& work, MayRestart&& mayRestart) {
  for (;; ServerLock::Get().StampDateThrown()) {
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

// Runs the work again when it failed because the connection to a network folder broke, and `reconnect` says
// that it may.
template <class Work, class Reconnect>
int32_t RunConnected(Work&& work, Reconnect&& reconnect) {
  constexpr int kMostTries = 5;
  for (int tries = 1;; ++tries) {
    const uint32_t broken = platform::CountBrokenConnections();
    try {
      return work();
    } catch (const CException& failure) {
      const bool mayBeBroken =
          failure.GetCode() == TAV_FAILED && platform::CountBrokenConnections() != broken;
      if (!mayBeBroken || tries == kMostTries || !reconnect()) throw;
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

int32_t RunEntry(EntryKind kind, CInfobase* infobase, uint32_t* version, char* error,
                 const std::function<int32_t(CInfobase&)>& work) {
  if (!infobase) return common::SetErrorString(error, SRV_ERROR_SIZE, TAV_FAILED, msg::kInvalidData);
  int restarts = 0;
  uint32_t seen = 0;
  bool isEditionKnown = false;  // looked at once: others may save as often as this finds damage
  const auto run = [&] {
    try {
      return RunWork(kind, *infobase, version, work);
    } catch (const common::DamagedBytes&) {
      if (!std::exchange(isEditionKnown, true)) CheckEdition(*infobase);
      // Whoever found it knows no page.
      CException::Throw(TAV_FAILED, msg::kDamagedInfobase, {infobase->GetPath(), 0});
    } catch (const storage::DamagedPage&) {
      if (!std::exchange(isEditionKnown, true)) CheckEdition(*infobase);
      throw;
    }
  };
  return RunFrame(
      error,
      [&] {
        const std::shared_ptr<CInfobase> kept = infobase->weak_from_this().lock();
        try {
          return RunConnected(run, [&] { return kept.use_count() != 1 && infobase->Reconnect(); });
        } catch (const CException& failure) {
          if (kept.use_count() != 1) {
            if (failure.GetCode() == TAV_FAILED) infobase->CheckMastersNotReplaced();
            throw;
          }
          throw CException(TAV_FAILED, failure.GetText());  // a callback has closed it: it can't begin again
        }
      },
      [&] {
        if (infobase->GetVersion() != seen) restarts = 0;
        seen = infobase->GetVersion();
        return restarts++ < kMaxRestarts;
      });
}

int32_t RunSessionEntry(char* error, int maxRestarts, const std::function<int32_t()>& work) {
  const auto reconnect = [] {
    storage::CPageFileView::ReconnectAll();
    return true;
  };
  const auto run = [&] { return maxRestarts > 0 ? RunConnected(work, reconnect) : work(); };
  return RunFrame(error, run, [&maxRestarts] { return maxRestarts-- > 0; });
}

}  // namespace engine
