// The entries in a lock file. Each contains the key of a locked item and the user who has locked it.
#pragma once

#include "engine/storage/database_items/item_types.h"

namespace storage {

constexpr size_t kMaxLockedName = 128;  // longer names are cut off

struct CBLockItem : CInfobaseItem {
  uint16_t holder = 0;  // the user's slot in the user table
};

struct CBLockField : CBLockItem {
  uint16_t unused = 0;
  STAVID id{};
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kUndoRecordKind = 16;  // type of this lock's entry in the holder's undo file
  static CBLockField MakeLock(const CBField& field);
};
struct CBLockFieldName : CBLockItem {
  uint32_t fieldClass = 0;
  std::string name;
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kUndoRecordKind = 17;
  static CBLockFieldName MakeLock(const CBField& field);
};
struct CBLockResource : CBLockItem {
  uint16_t unused = 0;
  STAVID id{};
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kUndoRecordKind = 18;
  static CBLockResource MakeLock(const CBResource& resource);
};
struct CBLockResourceName : CBLockItem {
  uint32_t kind = 0;
  std::string type;
  std::string name;
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kUndoRecordKind = 19;
  static CBLockResourceName MakeLock(const CBResource& resource);
};
struct CBLockLevel : CBLockItem {
  uint16_t unused = 0;
  STAVID id{};
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kUndoRecordKind = 20;
  static CBLockLevel MakeLock(const CBLevel& level);
};
struct CBLockLevelName : CBLockItem {
  std::string name;
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kUndoRecordKind = 21;
  static CBLockLevelName MakeLock(const CBLevel& level);
};
struct CBLockRecord : CBLockItem {
  CTumbler position;
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kUndoRecordKind = 22;
  static CBLockRecord MakeLock(const CBRecord& record);
};
struct CBLockMisc : CBLockItem {  // for other things that have a name
  std::string name;
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kUndoRecordKind = 23;
  static CBLockMisc MakeLock(std::string_view name);
};

}  // namespace storage
