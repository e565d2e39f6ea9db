// An access list, as the system gives and takes it:
//
//     u32 2, then for each entry  u16 kind, u16 rights, u32 user or group
//
// Its mask limits all users and groups on it, and stands in `st_mode` where the group's rights are else.
#include "platform/permissions.h"

#include <linux/limits.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <map>
#include <utility>

#include "platform/cursor.h"

namespace platform {
namespace {

constexpr char kName[] = "system.posix_acl_access";
constexpr uint32_t kVersion = 2, kNoId = UINT32_MAX;
constexpr size_t kEntrySize = 8;
constexpr uint32_t kRead = 4, kWrite = 2, kAll = kRead | kWrite;

using Who = std::pair<uint32_t, uint32_t>;  // kind, and user or group
constexpr uint32_t kUser = 2, kNamedGroup = 8, kNamed = kUser | kNamedGroup;
constexpr Who kOwner{1, kNoId}, kGroup{4, kNoId}, kMask{16, kNoId}, kOthers{32, kNoId};
using Rights = std::map<Who, uint32_t>;  // has a mask only if there is a list

Rights FromMode(mode_t mode) {
  return {{kOwner, mode >> 6 & kAll}, {kGroup, mode >> 3 & kAll}, {kOthers, mode & kAll}};
}

mode_t ToMode(Rights& rights) {
  return rights[kOwner] << 6 | rights[rights.contains(kMask) ? kMask : kGroup] << 3 | rights[kOthers];
}

// Of a list that can't be read only the owner's rights are certain.
Rights Read(const std::string& path, mode_t mode) {
  std::string bytes(XATTR_SIZE_MAX, 0);
  const ssize_t size = getxattr(path.c_str(), kName, bytes.data(), bytes.size());
  if (size < 0 && (errno == ENODATA || errno == ENOTSUP || errno == ENOSYS)) return FromMode(mode);
  bytes.resize(size < 0 ? 0 : static_cast<size_t>(size));
  Cursor in(bytes);
  Rights rights = {{kOwner, mode >> 6 & kAll}};
  if (in.ReadU32() != kVersion || in.Remaining().size() % kEntrySize != 0) return rights;
  while (!in.Remaining().empty()) {
    Who who{in.ReadU16(), kNoId};
    const uint32_t allowed = in.ReadU16() & kAll, id = in.ReadU32();
    if (who.first & kNamed) who.second = id;
    rights.try_emplace(who, allowed).first->second &= allowed;  // a container may give several the same ID
  }
  rights.try_emplace(kMask, rights[kGroup]);
  return rights;
}

// Also true for a file of another user that has this very list.
bool Write(int file, const Rights& rights) {
  std::string bytes;
  AppendLittleEndian<uint32_t>(&bytes, {kVersion});
  for (const auto& [who, allowed] : rights) {
    AppendLittleEndian<uint16_t>(&bytes, {who.first, allowed});
    AppendLittleEndian<uint32_t>(&bytes, {who.second});
  }
  if (fsetxattr(file, kName, bytes.data(), bytes.size(), 0) == 0) return true;
  std::string present(bytes.size(), 0);
  return fgetxattr(file, kName, present.data(), present.size()) > 0 && present == bytes;
}

// The rights that each named entry of these kinds gives.
uint32_t CommonTo(uint32_t kinds, const Rights& rights) {
  uint32_t common = kAll;
  for (const auto& [who, allowed] : rights)
    if (who.first & kinds) common &= allowed & rights.at(kMask);
  return common;
}

// For where lists can't be written. Whoever was named counts there as one of the group or of the others, so
// these get no more than he had.
Rights WithoutNames(Rights rights) {
  const uint32_t common = CommonTo(kNamed, rights);
  if (rights.contains(kMask)) rights[kGroup] &= rights[kMask];
  return {{kOwner, rights[kOwner]}, {kGroup, rights[kGroup] & common}, {kOthers, rights[kOthers] & common}};
}

// When the mask has to grow for him, the others keep what it left them.
void AddUser(Rights& rights, uid_t user, uint32_t allowed) {
  const uint32_t mask = rights[kMask];
  if (allowed & ~mask)
    for (auto& [who, limited] : rights)
      if (who.first & kNamed || who == kGroup) limited &= mask;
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
    for (auto& [who, allowed] : rights) allowed = allowed & kWrite ? kRead | kWrite : 0;
  if (isListed && !hasOwner) AddUser(rights, model.st_uid, rights[kOwner]);
  if (!hasGroup) {
    if (isListed) rights[{kNamedGroup, model.st_gid}] |= rights[kGroup];
    // Our own group gets no more than everybody, nor than a group on the list: somebody may be in both.
    rights[kGroup] = rights[kOthers] & CommonTo(kNamedGroup, rights);
  }

  // The folder may have given the file a list of its own.
  const bool hasList = fgetxattr(targetDescriptor, kName, nullptr, 0) > 0;
  if ((isListed || hasList) && !Write(targetDescriptor, rights)) {
    rights = WithoutNames(rights);
    if (!Write(targetDescriptor, rights) && hasList) rights[kGroup] = 0;  // as its mask
  }
  // Some file systems give all files the same rights, which nobody may change. These only have to be as
  // wanted.
  const mode_t mode = ToMode(rights) & 0666;
  return fchmod(targetDescriptor, mode) == 0 || (own.st_mode & 0666) == mode ? 0 : errno;
}

}  // namespace platform
