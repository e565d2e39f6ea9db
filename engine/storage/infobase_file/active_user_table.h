// The user table of a page file. It contains the users who are editing the file, and the order in which they
// get the right to save.
//
// The table is stored in page 1, which is divided into cells of 32 bytes. Cells 2 to 125 contain one user
// each. The users who are waiting to save form a circular list, which starts and ends at cell 1:
//
//   offset  size
//        8     1  cell of the previous user in the queue, 1 for the first user,
//                 0 if this user isn't in the queue. In cell 1: the last user in the queue
//        9     1  cell of the next user in the queue, 1 for the last user,
//                 0 if this user isn't in the queue. In cell 1: the first user, who may save now
//       10     1  number of the user's undo file, 255 if there is none
//       11     1  state (`UserState`)
//       12    28  name, terminated by a zero. It may extend into the first 8 bytes of the next cell.
//                 If the name is empty, the cell is free
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace storage {

constexpr uint16_t kFirstUser = 2;
constexpr uint16_t kLastUser = 125;
constexpr uint8_t kNoUndoFile = 255;
constexpr size_t kMaxUserName = 27;

enum UserState : uint8_t {
  kUserFree = 0,
  kUserRegistered = 1,
  kUserQueued = 2,  // is waiting for the right to save, or has it
  // The file may be only partly written. If the user has crashed, the save must be undone with the user's
  // undo file.
  kUserSaving = 3,
  kUserUndone = 4,  // another program is undoing the save
};

// Accesses the user table in a buffer that contains page 1. The caller reads this page from the file, writes
// it back, and keeps it locked in the meantime.
class ActiveUserTable {
 public:
  explicit ActiveUserTable(uint8_t* page) : page_(page) {}

  bool IsUserRegistered(uint16_t user) const { return Cell(user)[12] != 0; }
  std::string GetName(uint16_t user) const;
  void SetName(uint16_t user, std::string_view name);  // an empty name is stored as "Unknown"
  uint8_t GetState(uint16_t user) const { return Cell(user)[11]; }
  void SetState(uint16_t user, uint8_t state) { Cell(user)[11] = state; }
  uint8_t GetUndoNumber(uint16_t user) const { return Cell(user)[10]; }
  void SetUndoNumber(uint16_t user, uint8_t undoNumber) { Cell(user)[10] = undoNumber; }
  bool IsUndoNumberTaken(uint8_t undoNumber) const;

  // Adds a user in the first free cell for which `tryClaim` returns true, and returns the number of this
  // cell. Returns 0 if there is no such cell.
  uint16_t Register(std::string_view name, const std::function<bool(uint16_t)>& tryClaim);
  void Unregister(uint16_t user);

  // Returns false if the links in the queue are damaged. In this case, call `RebuildWaitingQueue` before you
  // use the queue.
  bool IsWaitingQueueValid() const;
  // Clears the queue, except for a user who is in the middle of a save and has not crashed. All other users
  // join the queue again automatically.
  void RebuildWaitingQueue(const std::function<bool(uint16_t)>& isAlive);
  uint16_t GetFirstWaitingUser() const;  // returns 0 if the queue is empty
  bool IsUserWaiting(uint16_t user) const { return Next(user) != 0; }
  uint8_t GetNext(uint16_t user) const { return Next(user); }
  void Enqueue(uint16_t user);
  void Dequeue(uint16_t user);

 private:
  static constexpr uint8_t kAnchor = 1;
  uint8_t* Cell(uint16_t user) const { return page_ + 32 * user; }
  uint8_t& PreviousUserInQueue(uint16_t user) const { return Cell(user)[8]; }
  uint8_t& Next(uint16_t user) const { return Cell(user)[9]; }

  uint8_t* page_;
};

}  // namespace storage
