// Defines the trees for the different kinds of locks. In the entries, the holder follows the key fields.
#include "engine/storage/database_items/record_and_field_lock_entries.h"

namespace storage {
namespace {

// Assigns each type of lock to a tree of its own and makes lock entries from the items to be
// locked. An element array says which members form the key, a descriptor pairs the array with a
// number, and kKind refers to the descriptor. The holder isn't part of the key, so an item's lock
// has the same key whoever holds it. Logged locks are decoded with the same elements, so changing
// an array also changes how undo file entries are read. The MakeLock functions leave the holder at
// 0.
template <class Lock>
constexpr Element kById[] = {Elements<Lock>::template Key<&Lock::unused>,
                             Elements<Lock>::template Key<&Lock::id>,
                             Elements<Lock>::template Field<&Lock::holder>};
template <class Lock>
constexpr Element kByName[] = {Elements<Lock>::template Key<&Lock::name, kMaxLockedName>,
                               Elements<Lock>::template Field<&Lock::holder>};

using FieldName = Elements<CBLockFieldName>;
// The class comes before the name, so equal names in different classes are separate locks.
constexpr Element kFieldName[] = {FieldName::Key<&CBLockFieldName::fieldClass>,
                                  FieldName::Key<&CBLockFieldName::name, kMaxLockedName>,
                                  FieldName::Field<&CBLockFieldName::holder>};
using ResourceName = Elements<CBLockResourceName>;
constexpr Element kResourceName[] = {ResourceName::Key<&CBLockResourceName::kind>,
                                     ResourceName::Key<&CBLockResourceName::type, kMaxLockedName>,
                                     ResourceName::Key<&CBLockResourceName::name, kMaxLockedName>,
                                     ResourceName::Field<&CBLockResourceName::holder>};
using Record = Elements<CBLockRecord>;
constexpr Element kRecord[] = {Record::Key<&CBLockRecord::position>, Record::Field<&CBLockRecord::holder>};

constexpr BITEMDESCRIPTOR kFields[] = {{32, kById<CBLockField>}};
constexpr BITEMDESCRIPTOR kFieldNames[] = {{33, kFieldName}};
constexpr BITEMDESCRIPTOR kResources[] = {{34, kById<CBLockResource>}};
constexpr BITEMDESCRIPTOR kResourceNames[] = {{35, kResourceName}};
constexpr BITEMDESCRIPTOR kLevels[] = {{36, kById<CBLockLevel>}};
constexpr BITEMDESCRIPTOR kLevelNames[] = {{37, kByName<CBLockLevelName>}};
constexpr BITEMDESCRIPTOR kRecords[] = {{38, kRecord}};
constexpr BITEMDESCRIPTOR kMisc[] = {{39, kByName<CBLockMisc>}};

// Names that differ only after the first 128 characters get the same key, so a lock on one also
// blocks the other. Shorter names stay as they are.
std::string Cut(std::string_view name) {
  return std::string(name.substr(0, kMaxLockedName));
}

}  // namespace

// These numbers are not those in kUndoRecordKind: a field lock has 15 here and 16 there.
constexpr INFOITEMDESCRIPTOR CBLockField::kKind{15, kFields, false};
constexpr INFOITEMDESCRIPTOR CBLockFieldName::kKind{16, kFieldNames, false};
constexpr INFOITEMDESCRIPTOR CBLockLevel::kKind{17, kLevels, false};
constexpr INFOITEMDESCRIPTOR CBLockLevelName::kKind{18, kLevelNames, false};
constexpr INFOITEMDESCRIPTOR CBLockResource::kKind{19, kResources, false};
constexpr INFOITEMDESCRIPTOR CBLockResourceName::kKind{20, kResourceNames, false};
constexpr INFOITEMDESCRIPTOR CBLockRecord::kKind{21, kRecords, false};
constexpr INFOITEMDESCRIPTOR CBLockMisc::kKind{22, kMisc, false};

// `unused` stays 0. It is part of the key, so two locks on one field must agree in it.
CBLockField CBLockField::MakeLock(const CBField& field) {
  return {.id = field.id};
}
CBLockFieldName CBLockFieldName::MakeLock(const CBField& field) {
  return {.fieldClass = field.fieldClass, .name = Cut(field.nameKey)};
}
CBLockResource CBLockResource::MakeLock(const CBResource& resource) {
  return {.id = resource.id};
}
CBLockResourceName CBLockResourceName::MakeLock(const CBResource& resource) {
  return {.kind = resource.kind, .type = Cut(resource.typeKey), .name = Cut(resource.nameKey)};
}
CBLockLevel CBLockLevel::MakeLock(const CBLevel& level) {
  return {.id = level.id};
}
CBLockLevelName CBLockLevelName::MakeLock(const CBLevel& level) {
  return {.name = Cut(level.name)};
}
CBLockRecord CBLockRecord::MakeLock(const CBRecord& record) {
  return {.position = record.position};
}
CBLockMisc CBLockMisc::MakeLock(std::string_view name) {
  return {.name = Cut(name)};
}

}  // namespace storage
