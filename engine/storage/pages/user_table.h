// The user table of a page file: who edits the file, and in which order users get the right to save.
//
// Page 1 is divided into cells of 32 bytes. Cell 1 is the anchor of the queue, cells 2 to 125 are the users:
//
//   8      previous user in the queue; of the anchor the last one. 1 is the anchor, 0 not queued
//   9      next user in the queue; of the anchor the first one, who may save
//   10     number of the user's undo file, 255 without one
//   11     state
//   12-39  name, ended by a zero: it may run over the first 8 bytes of the next cell. Empty: the cell is free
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
  kUserQueued = 2,  // waits for edit control, or has it
  kUserSaving = 3,  // the file may be half written: if this user is dead, his undo file has to be put back
  kUserUndone = 4,  // another program is putting it back
};

// Works on the bytes of page 1, which the caller has read and will write under the lock on that page.
class UserTable {
 public:
  explicit UserTable(uint8_t* page) : page_(page) {}

  bool IsSlotTaken(uint16_t user) const { return Cell(user)[12] != 0; }
  std::string GetName(uint16_t user) const;
  void SetName(uint16_t user, std::string_view name);  // an empty one is stored as "Unknown"
  uint8_t GetState(uint16_t user) const { return Cell(user)[11]; }
  void SetState(uint16_t user, uint8_t state) { Cell(user)[11] = state; }
  uint8_t GetUndoNumber(uint16_t user) const { return Cell(user)[10]; }
  void SetUndoNumber(uint16_t user, uint8_t number) { Cell(user)[10] = number; }
  bool IsUndoNumberTaken(uint8_t number) const;

  // Takes the first free cell that `claim` agrees to; 0 when there is none.
  uint16_t Register(std::string_view name, const std::function<bool(uint16_t)>& tryClaim);
  void Unregister(uint16_t user);

  // False when the links of the queue are damaged. `RebuildQueue` then comes before any other use of it.
  bool IsQueueValid() const;
  // Empties the queue, but keeps a living user first who is in the middle of a save. All others queue again
  // by themselves.
  void RebuildQueue(const std::function<bool(uint16_t)>& isAlive);
  uint16_t GetFirstInQueue() const;  // 0 when it is empty
  bool IsQueued(uint16_t user) const { return Next(user) != 0; }
  uint8_t GetNext(uint16_t user) const { return Next(user); }
  void Enqueue(uint16_t user);
  void Dequeue(uint16_t user);

 private:
  static constexpr uint8_t kAnchor = 1;
  uint8_t* Cell(uint16_t user) const { return page_ + 32 * user; }
  uint8_t& PreviousInQueue(uint16_t user) const { return Cell(user)[8]; }
  uint8_t& Next(uint16_t user) const { return Cell(user)[9]; }

  uint8_t* page_;
};

}  // namespace storage
