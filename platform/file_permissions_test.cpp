/*
 * Gives files access lists, replaces the files or copies their permissions to new ones, and checks
 * who can still open them. Lists are written and read as raw extended attributes, while a person's
 * rights are measured by opening the file as that person. This needs root, so two of the tests are
 * skipped without it, and all are skipped where access lists can't be stored.
 */
#include "platform/file_permissions.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <grp.h>
#include <sys/stat.h>

#include <fstream>
#include <random>

#include "platform/file_replacement.h"
#include "platform/little_endian_reader.h"
#include "platform/test_folder.h"
#include "platform/test_seed.h"

namespace platform {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;

constexpr char kList[] = "system.posix_acl_access", kListForNewFiles[] = "system.posix_acl_default";
constexpr uint32_t kOwner = 1, kUser = 2, kGroup = 4, kNamedGroup = 8, kMask = 16, kOthers = 32;

struct Entry {
  uint32_t kind, rights;
  // Only `kUser` and `kNamedGroup` entries have an ID. The others keep -1, which becomes
  // 0xFFFFFFFF in the 32-bit field.
  int64_t id = -1;
};

struct Person {
  uid_t user;
  std::vector<gid_t> groups;  // the first one becomes the group of new files
};

// Runs this process as another user until the object is destroyed. Only root can do this.
class RunAs {
 public:
  // The groups must be set before the user, because changing them needs root. Only the effective
  // user changes, so the destructor can become root again. `person.groups` must not be empty.
  explicit RunAs(const Person& person) {
    if (setgroups(person.groups.size(), person.groups.data()) != 0 || setegid(person.groups[0]) != 0 ||
        seteuid(person.user) != 0)
      abort();
  }
  ~RunAs() {
    if (seteuid(0) != 0 || setegid(0) != 0 || setgroups(0, nullptr) != 0) abort();
  }
};

class PermissionsTest : public TestFolder {
 protected:
  // Writes the entries in the given order. The system rejects a list whose kinds are not in
  // ascending order, and the tests would then be skipped instead of failing.
  static bool SetList(const char* path, const std::vector<Entry>& entries, const char* list = kList) {
    std::string bytes;
    AppendLittleEndian<uint32_t>(&bytes, {2});
    for (const Entry& entry : entries) {
      AppendLittleEndian<uint16_t>(&bytes, {entry.kind, entry.rights});
      AppendLittleEndian<uint32_t>(&bytes, {entry.id});
    }
    return setxattr(path, list, bytes.data(), bytes.size(), 0) == 0;
  }

  static std::string GetList(const char* path) {
    // Has room for 124 entries, as a list takes 4 bytes plus 8 for each entry. A longer list would
    // be returned as empty, like a missing one.
    std::string bytes(1000, 0);
    const ssize_t size = getxattr(path, kList, bytes.data(), bytes.size());
    return bytes.substr(0, size < 0 ? 0 : static_cast<size_t>(size));
  }

  static void Replace(const char* path) {
    FileReplacement replacement;
    ASSERT_EQ(replacement.Begin(path), 0);
    ASSERT_EQ(replacement.Commit(), 0);
  }

  // Returns "r", "w", "rw" or an empty string.
  static std::string GetRights(const Person& person, const char* path) {
    const RunAs user(person);
    std::string rights;
    // Reading is tried first, so that both rights together always give "rw", which the callers
    // compare with.
    for (const auto& [mode, right] : {std::pair(O_RDONLY, 'r'), {O_WRONLY, 'w'}}) {
      const int file = open(path, mode);
      if (file < 0) continue;
      rights += right;
      close(file);
    }
    return rights;
  }
};

TEST_F(PermissionsTest, CopiesAccessListOfFileButNotOfFolder) {
  for (const char* file : {"listed", "plain"}) {
    std::ofstream(file) << "old";
    fs::permissions(file, fs::perms(0640));
  }
  const std::vector<Entry> list = {{kOwner, 6}, {kUser, 6, 12345}, {kGroup, 0}, {kMask, 4}, {kOthers, 0}};
  if (!SetList("listed", list) || !SetList(".", list, kListForNewFiles))
    GTEST_SKIP() << "no access lists here";
  const std::string before = GetList("listed");
  for (const char* file : {"listed", "plain"}) Replace(file);
  EXPECT_EQ(GetList("listed"), before);
  // The replacement is created in the same folder and inherits the folder's list, so this is only
  // empty if copying the permissions removes that list.
  EXPECT_EQ(GetList("plain"), "");
  for (const char* file : {"listed", "plain"}) EXPECT_EQ(fs::status(file).permissions(), fs::perms(0640));

  CFile newFile;
  ASSERT_EQ(newFile.TryOpen(kOpenWrite | kOpenCreateNew, "beside"), 0);
  EXPECT_EQ(newFile.CopyPermissionsFrom("listed", true), 0);
  EXPECT_EQ(fs::status("beside").permissions(), fs::perms(0600)) << "the mask lets nobody write";
}

TEST_F(PermissionsTest, AcceptsForeignFileWithCorrectAccessList) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can be somebody else";
  constexpr uid_t kAnna = 10001, kBert = 10002, kCarla = 10003;
  fs::permissions(folder_, fs::perms(0777));
  std::ofstream("book") << "old";
  ASSERT_EQ(chown("book", kAnna, kAnna), 0);
  if (!SetList("book",
               {{kOwner, 6}, {kUser, 7, kBert}, {kUser, 6, kCarla}, {kGroup, 0}, {kMask, 7}, {kOthers, 0}}))
    GTEST_SKIP() << "no access lists here";
  CFile newFile;
  {
    // Bert must be gone before Carla's turn, because `RunAs` aborts unless it starts as root.
    const RunAs bert({kBert, {kBert}});
    ASSERT_EQ(newFile.TryOpen(kOpenWrite | kOpenCreateNew, "beside"), 0);
    EXPECT_EQ(newFile.CopyPermissionsFrom("book"), 0);
    newFile.Close();
  }
  const RunAs carla({kCarla, {kCarla}});
  ASSERT_EQ(newFile.TryOpen(kOpenWrite, "beside"), 0);
  // Carla can write to Bert's file but can't change its list or mode. The copy succeeds because
  // both already have the requested values.
  EXPECT_EQ(newFile.CopyPermissionsFrom("book"), 0);
}

TEST_F(PermissionsTest, ReplacedFileGrantsSameRights) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can be somebody else";
  constexpr uid_t kAnna = 10001, kBert = 10002, kCarla = 10003, kEmil = 10004;
  constexpr gid_t kOffice = 20001, kGuests = 20002, kBerts = 20003;
  // Bert can only give the new file the group `kOffice` while he is a member. With `kBerts` alone,
  // the file keeps his own group, and the office needs an entry in the list.
  const Person anna{kAnna, {kAnna}}, writers[] = {{0, {0}}, {kBert, {kBerts, kOffice}}, {kBert, {kBerts}}};
  const Person others[] = {{kCarla, {kOffice}}, {kCarla, {kBerts}}, {kEmil, {kEmil}},
                           {kEmil, {kOffice}},  {kEmil, {kGuests}}, {kEmil, {kOffice, kGuests}}};
  // These people belong to Bert's group, which may become the group of the new file. The group must not give
  // any of them a right that they didn't have before.
  const Person berts[] = {{kEmil, {kBerts}}, {kEmil, {kBerts, kOffice}}, {kEmil, {kBerts, kGuests}}};
  fs::permissions(folder_, fs::perms(0777));
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE("seed " + std::to_string(seed));
  std::mt19937 random(seed);
  // Yields 0, 2, 4 or 6, which the formula for the mask below turns into 2, 4, 6 or 2.
  const auto any = [&random] { return static_cast<uint32_t>(random() % 4 * 2); };
  for (int round = 0; round < 300 && !HasFailure(); ++round) {
    fs::remove("book");
    std::ofstream("book") << "old";
    // The mask is never 0, because the system ignores access lists with such a mask.
    std::vector<Entry> list = {{kOwner, 6},
                               {kUser, any(), kCarla},
                               {kGroup, any()},
                               {kNamedGroup, any(), kGuests},
                               {kMask, any() % 6 + 2},
                               {kOthers, any()}};
    if (random() % 2) list.insert(list.begin() + 1, {kUser, 6, kBert});
    ASSERT_EQ(chown("book", kAnna, kOffice), 0);
    if (!SetList("book", list)) GTEST_SKIP() << "no access lists here";
    std::vector<std::string> before;
    for (const Person& person : others) before.push_back(GetRights(person, "book"));
    for (const Person& person : berts) before.push_back(GetRights(person, "book"));

    // If Bert can't both read and write the file in this round, root replaces it instead.
    const bool mayWrite = GetRights(writers[round % 3], "book") == "rw";
    const Person& writer = writers[mayWrite ? round % 3 : 0];
    {
      const RunAs user(writer);
      Replace("book");
    }
    SCOPED_TRACE(testing::PrintToString(GetList("book")));
    // If Bert becomes the owner, Anna needs an entry of her own. With a mask of 2, it has to grow
    // to 6 for her, and an entry for Carla with 6 must shrink to 2.
    EXPECT_EQ(GetRights(anna, "book"), "rw");
    auto had = before.begin();
    for (const Person& person : others) EXPECT_EQ(GetRights(person, "book"), *had++) << &person - others;
    // Bert's group may lose rights but not gain any: "r" is part of "rw", but not the reverse.
    // `had` continues after the rights of `others`, so the loops must keep the order in which
    // `before` was filled.
    for (const Person& person : berts)
      EXPECT_THAT(*had++, HasSubstr(GetRights(person, "book"))) << &person - berts;
    struct stat status {};
    ASSERT_EQ(stat("book", &status), 0);
    EXPECT_EQ(status.st_uid, writer.user == 0 ? kAnna : kBert);
  }
}

}  // namespace
}  // namespace platform
