// Locks on items, as a lock file holds them: the keys of what is locked, and the user who holds the lock.
#pragma once

#include "engine/storage/items/item_kinds.h"

namespace storage {

constexpr size_t kMaxLockedName = 128;  // more characters do not count

struct CBLockItem : CInfobaseItem {
  uint16_t holder = 0;  // a slot of the user table
};

struct CBLockField : CBLockItem {
  uint16_t unused = 0;
  STAVID id{};
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kLogged = 16;  // the kind of its record in the holder's undo file
  static CBLockField Of(const CBField& field);
};
struct CBLockFieldName : CBLockItem {
  uint32_t fieldClass = 0;
  std::string name;
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kLogged = 17;
  static CBLockFieldName Of(const CBField& field);
};
struct CBLockResource : CBLockItem {
  uint16_t unused = 0;
  STAVID id{};
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kLogged = 18;
  static CBLockResource Of(const CBResource& resource);
};
struct CBLockResourceName : CBLockItem {
  uint32_t kind = 0;
  std::string type;
  std::string name;
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kLogged = 19;
  static CBLockResourceName Of(const CBResource& resource);
};
struct CBLockLevel : CBLockItem {
  uint16_t unused = 0;
  STAVID id{};
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kLogged = 20;
  static CBLockLevel Of(const CBLevel& level);
};
struct CBLockLevelName : CBLockItem {
  std::string name;
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kLogged = 21;
  static CBLockLevelName Of(const CBLevel& level);
};
struct CBLockRecord : CBLockItem {
  CTumbler position;
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kLogged = 22;
  static CBLockRecord Of(const CBRecord& record);
};
struct CBLockMisc : CBLockItem {  // anything that has a name
  std::string name;
  static const INFOITEMDESCRIPTOR kKind;
  static constexpr uint16_t kLogged = 23;
  static CBLockMisc Of(std::string_view name);
};

}  // namespace storage
