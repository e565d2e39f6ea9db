/*
 * Changes the user table only in the caller's page buffer. The queue is a ring of one-byte links
 * through cell 1, so adding and removing users needs no special case for an empty queue or its
 * ends. While a user is outside the queue, both links are 0, which `Register` and `Dequeue`
 * ensure.
 */
#include "engine/storage/infobase_file/active_user_table.h"

#include <algorithm>
#include <cstring>

namespace storage {

std::string ActiveUserTable::GetName(uint16_t user) const {
  const char* name = reinterpret_cast<const char*>(Cell(user) + 12);
  return std::string(name, strnlen(name, kMaxUserName));
}

void ActiveUserTable::SetName(uint16_t user, std::string_view name) {
  if (name.empty() || name[0] == 0) name = "Unknown";
  name = name.substr(0, kMaxUserName);
  uint8_t* stored = Cell(user) + 12;
  // These 28 bytes end at offset 7 of the next cell, just before its queue links. Clearing them
  // all removes the rest of a longer name.
  std::memset(stored, 0, kMaxUserName + 1);
  std::memcpy(stored, name.data(), name.size());
}

bool ActiveUserTable::IsUndoNumberTaken(uint8_t undoNumber) const {
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user)
    if (IsUserRegistered(user) && GetUndoNumber(user) == undoNumber) return true;
  return false;
}

uint16_t ActiveUserTable::Register(std::string_view name, const std::function<bool(uint16_t)>& tryClaim) {
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user) {
    // `tryClaim` may take a lock, so it is called only for free cells, and the first success ends
    // the search.
    if (IsUserRegistered(user) || !tryClaim(user)) continue;
    PreviousUserInQueue(user) = Next(user) = 0;
    SetUndoNumber(user, kNoUndoFile);
    SetState(user, kUserRegistered);
    SetName(user, name);
    return user;
  }
  return 0;
}

void ActiveUserTable::Unregister(uint16_t user) {
  // Without this, the neighbors in the queue would still link to the freed cell.
  Dequeue(user);
  SetUndoNumber(user, kNoUndoFile);
  SetState(user, kUserFree);
  Cell(user)[12] = 0;
}

bool ActiveUserTable::IsWaitingQueueValid() const {
  int queued = 0;
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user) {
    if ((PreviousUserInQueue(user) == 0) != (Next(user) == 0)) return false;
    queued += Next(user) != 0;
  }
  // With users 5 and 9 queued, the walk 1, 5, 9, 1 takes `queued` from 2 to 0. A remainder means
  // that some linked users can't be reached from cell 1.
  uint8_t previous = kAnchor;
  for (uint8_t user = Next(kAnchor); user != kAnchor; user = Next(user)) {
    if (user == 0 || user > kLastUser || !IsUserRegistered(user) || PreviousUserInQueue(user) != previous ||
        --queued < 0)
      return false;
    previous = user;
  }
  return queued == 0 && PreviousUserInQueue(kAnchor) == previous;
}

void ActiveUserTable::RebuildWaitingQueue(const std::function<bool(uint16_t)>& isAlive) {
  PreviousUserInQueue(kAnchor) = Next(kAnchor) = kAnchor;
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user) PreviousUserInQueue(user) = Next(user) = 0;
  // The loop ends at the first match, so at most one user is put back.
  for (uint16_t user = kFirstUser; user <= kLastUser; ++user)
    if (IsUserRegistered(user) && GetState(user) == kUserSaving && isAlive(user)) return Enqueue(user);
}

uint16_t ActiveUserTable::GetFirstWaitingUser() const {
  return Next(kAnchor) == kAnchor ? 0 : Next(kAnchor);
}

void ActiveUserTable::Enqueue(uint16_t user) {
  const uint8_t last = PreviousUserInQueue(kAnchor);
  Next(user) = kAnchor;
  PreviousUserInQueue(user) = last;
  Next(last) = static_cast<uint8_t>(user);
  PreviousUserInQueue(kAnchor) = static_cast<uint8_t>(user);
}

void ActiveUserTable::Dequeue(uint16_t user) {
  // With links of 0, the lines below would overwrite cell 0.
  if (!IsUserWaiting(user)) return;
  const uint8_t previous = PreviousUserInQueue(user), next = Next(user);
  Next(previous) = next;
  PreviousUserInQueue(next) = previous;
  PreviousUserInQueue(user) = Next(user) = 0;
}

}  // namespace storage
