// The queue of users who want to save. Only one user at a time has edit control, which is the right to save.
#include "common/exception.h"
#include "engine/storage/infobase_file/active_user_table_lock.h"
#include "engine/storage/infobase_file/page_file_view.h"
#include "language/enu/strings.h"

namespace storage {

using common::CException;

void CPageFileView::GetEditControl(uint16_t user) {
  std::string holderName;
  for (RetryTimer timer(GetTimeoutMilliseconds(), 3);;) {
    uint16_t crashed = 0;
    bool hasControl;
    {
      ActiveUserTableLock users(*this);
      CheckIsRegistered(users, user);
      if (!users.IsUserWaiting(user)) {
        // This also adds the user again if the queue was damaged and had to be cleared.
        users.Enqueue(user);
        users.SetState(user, kUserQueued);
        users.Write();
      }
      const uint16_t holder = users.GetFirstWaitingUser();
      holderName = users.GetName(holder);
      hasControl = holder == user;
      // While a user is saving, nobody else gets edit control, even if that user is no longer in the queue
      // because the queue was damaged.
      for (uint16_t other = kFirstUser; other <= kLastUser; ++other) {
        if (other == user || !users.IsUserRegistered(other)) continue;
        const bool saving = users.GetState(other) >= kUserSaving;
        if (saving) hasControl = false;
        if ((saving || other == holder) && !IsUserAlive(other)) crashed = other;
      }
    }
    if (hasControl) break;
    try {
      if (crashed != 0 && RollbackUser(crashed)) continue;
      if (!timer.WaitForRetry())
        CException::Throw(TAV_FAILED, msg::kOtherUserIsSaving, {holderName, GetPath()});
    } catch (...) {
      ReleaseEditControl(user);
      throw;
    }
  }
  FlushCache(true);
}

void CPageFileView::ReleaseEditControl(uint16_t user) {
  ActiveUserTableLock users(*this);
  users.Dequeue(user);
  users.SetState(user, kUserRegistered);
  users.Write();
}

}  // namespace storage
