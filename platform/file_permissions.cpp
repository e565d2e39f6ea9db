// An access control list (ACL), as the system reads and writes it:
//
//   u32 2, then for each entry: u16 kind, u16 rights, u32 user or group
//
// The mask of a list limits the rights of all users and groups in it. If a file has a list, the group bits of
// `st_mode` contain the mask instead of the group's rights.
#include "platform/file_permissions.h"

#include <linux/limits.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <map>
#include <utility>

#include "platform/little_endian_reader.h"

namespace platform {
namespace {

constexpr char kName[] = "system.posix_acl_access";
constexpr uint32_t kVersion = 2, kNoId = UINT32_MAX;
constexpr size_t kEntrySize = 8;
constexpr uint32_t kRead = 4, kWrite = 2, kAll = kRead | kWrite;

using EntryKey = std::pair<uint32_t, uint32_t>;  // kind of the entry, and user or group ID
constexpr uint32_t kUser = 2, kNamedGroup = 8, kNamed = kUser | kNamedGroup;
constexpr EntryKey kOwner{1, kNoId}, kGroup{4, kNoId}, kMask{16, kNoId}, kOthers{32, kNoId};
using Rights = std::map<EntryKey, uint32_t>;  // contains a mask only if the file has an access list

Rights GetRightsFromMode(mode_t mode) {
  return {{kOwner, mode >> 6 & kAll}, {kGroup, mode >> 3 & kAll}, {kOthers, mode & kAll}};
}

mode_t MakeMode(Rights& rights) {
  return rights[kOwner] << 6 | rights[rights.contains(kMask) ? kMask : kGroup] << 3 | rights[kOthers];
}

// Reads the rights to a file. If the access list can't be read, returns only the rights of the owner, because
// the rights of all other users are unknown.
Rights Read(const std::string& path, mode_t mode) {
  std::string bytes(XATTR_SIZE_MAX, 0);
  const ssize_t size = getxattr(path.c_str(), kName, bytes.data(), bytes.size());
  if (size < 0 && (errno == ENODATA || errno == ENOTSUP || errno == ENOSYS)) return GetRightsFromMode(mode);
  bytes.resize(size < 0 ? 0 : static_cast<size_t>(size));
  LittleEndianReader in(bytes);
  Rights rights = {{kOwner, mode >> 6 & kAll}};
  if (in.ReadU32() != kVersion || in.GetRemainingBytes().size() % kEntrySize != 0) return rights;
  while (!in.GetRemainingBytes().empty()) {
    EntryKey key{in.ReadU16(), kNoId};
    const uint32_t allowed = in.ReadU16() & kAll, id = in.ReadU32();
    if (key.first & kNamed) key.second = id;
    // In a container, several users or groups may have the same ID. They only get the rights that all of them
    // have.
    rights.try_emplace(key, allowed).first->second &= allowed;
  }
  rights.try_emplace(kMask, rights[kGroup]);
  return rights;
}

// Stores the access list of an open file. Also returns true if the list can't be changed but is already the
// same, which can happen if the file belongs to another user.
bool Write(int file, const Rights& rights) {
  std::string bytes;
  AppendLittleEndian<uint32_t>(&bytes, {kVersion});
  for (const auto& [key, allowed] : rights) {
    AppendLittleEndian<uint16_t>(&bytes, {key.first, allowed});
    AppendLittleEndian<uint32_t>(&bytes, {key.second});
  }
  if (fsetxattr(file, kName, bytes.data(), bytes.size(), 0) == 0) return true;
  std::string stored(bytes.size(), 0);
  return fgetxattr(file, kName, stored.data(), stored.size()) > 0 && stored == bytes;
}

// Returns the rights that all entries of these kinds have in common. The mask is taken into account.
uint32_t GetCommonRights(uint32_t kinds, const Rights& rights) {
  uint32_t common = kAll;
  for (const auto& [key, allowed] : rights)
    if (key.first & kinds) common &= allowed & rights.at(kMask);
  return common;
}

// Removes the named users and groups, for file systems that can't store access lists. Without the list, these
// users belong to the file's group or to the others. So the group and the others only get rights that all
// named users had.
Rights RemoveNamedEntries(Rights rights) {
  const uint32_t common = GetCommonRights(kNamed, rights);
  if (rights.contains(kMask)) rights[kGroup] &= rights[kMask];
  return {{kOwner, rights[kOwner]}, {kGroup, rights[kGroup] & common}, {kOthers, rights[kOthers] & common}};
}

// Adds a user to the access list. If the mask has to grow for this user, the other entries are reduced to the
// rights that they had with the old mask.
void AddUser(Rights& rights, uid_t user, uint32_t allowed) {
  const uint32_t mask = rights[kMask];
  if (allowed & ~mask)
    for (auto& [key, limited] : rights)
      if (key.first & kNamed || key == kGroup) limited &= mask;
  rights[kMask] |= allowed;
  rights[{kUser, user}] = allowed;
}

}  // namespace

int CopyPermissions(const std::string& sourcePath, int targetDescriptor, bool writersOnly) {
  struct stat model, own;
  if (stat(sourcePath.c_str(), &model) != 0 || fstat(targetDescriptor, &own) != 0) return errno;
  constexpr auto kSame = static_cast<uid_t>(-1);
  const bool hasOwner =
      own.st_uid == model.st_uid || (geteuid() == 0 && fchown(targetDescriptor, model.st_uid, kSame) == 0);
  const bool hasGroup = own.st_gid == model.st_gid || fchown(targetDescriptor, kSame, model.st_gid) == 0;

  Rights rights = Read(sourcePath, model.st_mode);
  const bool isListed = rights.contains(kMask);
  if (writersOnly)
    for (auto& [key, allowed] : rights) allowed = allowed & kWrite ? kRead | kWrite : 0;
  if (isListed && !hasOwner) AddUser(rights, model.st_uid, rights[kOwner]);
  if (!hasGroup) {
    if (isListed) rights[{kNamedGroup, model.st_gid}] |= rights[kGroup];
    // The file now belongs to this process's group. This group only gets the rights that everybody has and
    // that each group in the list has. Otherwise, members who also belong to a group in the list could get
    // more rights than before.
    rights[kGroup] = rights[kOthers] & GetCommonRights(kNamedGroup, rights);
  }

  // The file may have inherited an access list from its folder.
  const bool hasList = fgetxattr(targetDescriptor, kName, nullptr, 0) > 0;
  if ((isListed || hasList) && !Write(targetDescriptor, rights)) {
    rights = RemoveNamedEntries(rights);
    // If the inherited list can't be changed, disable it by setting its mask to 0. The group bits of the mode
    // determine the mask.
    if (!Write(targetDescriptor, rights) && hasList) rights[kGroup] = 0;
  }
  // On some file systems, all files have the same permissions, which nobody can change. This is fine if they
  // are the requested ones.
  const mode_t mode = MakeMode(rights) & 0666;
  return fchmod(targetDescriptor, mode) == 0 || (own.st_mode & 0666) == mode ? 0 : errno;
}

}  // namespace platform
