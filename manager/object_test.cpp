/*
 * Checks what reaches the server when clients open, change and close objects through the `Tav_`
 * functions. A typical test stores an object with `Make`, changes it through a second handle in
 * some mode, closes it and compares what `Content` reads back. The fixture appends one letter to
 * `events` for each object event, so a test can also check what clients were told. Failures come
 * from the scripted server or from the temporary file, and the old content must survive them.
 */
#include "manager/embedded_object_edit_buffer.h"

#include <unistd.h>

#include <filesystem>

#include "common/exception.h"
#include "manager/testing/manager_test.h"

namespace manager {
namespace {

class ObjectTest : public ManagerTest {
 protected:
  ObjectTest() {
    // `events` arrives as the user pointer, so the lambda captures nothing and converts to a plain
    // function pointer. The low two bits of the event select the letter: an event that ends in
    // binary 10 appends 'm'.
    const auto listen = [](void* user, uint32_t event, uintptr_t, uintptr_t) {
      *static_cast<std::string*>(user) += "nrmw"[event & 3];  // new, removed, moved (renamed), written
    };
    tagTAVEVENT* handler;
    EXPECT_EQ(Tav_RegisterEventHandler(tav, TAV_EVENT_OBJECT, listen, &events, &handler), TAV_OK);
  }
  // The new object can be found by its name only once the close has succeeded, so all three calls
  // are checked. Together they raise a single "n" event; writing the first content adds no "w".
  tagTAVID Make(const char* name, const std::string& content) {
    tagTAVOBJECT* object = nullptr;
    tagTAVID id = {};
    EXPECT_EQ(Tav_CreateObjectA(tav, "Pictures", name, TAVOBJECT_REPLACE, nullptr, &id, &object), TAV_OK)
        << Tav_GetErrorA();
    EXPECT_EQ(Tav_WriteObject(object, content.data(), uint32_t(content.size())), TAV_OK);
    EXPECT_EQ(Tav_CloseObject(object), TAV_OK) << Tav_GetErrorA();
    return id;
  }
  // The default mode 0 reads directly from the server instead of through a copy, so it works even
  // when no temporary file can be created. If the object can't be opened, the error code is
  // returned in parentheses, which makes a failed comparison show the reason.
  std::string Content(const tagTAVID& id, uint32_t mode = 0) {
    tagTAVOBJECT* object = nullptr;
    if (int32_t result = Tav_OpenObject(tav, &id, mode, &object)) return "(" + std::to_string(result) + ")";
    // Must stay larger than the largest object in these tests, which has 2,500,000 bytes;
    // otherwise the content would be cut off.
    std::string content(3000000, 0);
    uint32_t read = 0;
    EXPECT_EQ(Tav_ReadObject(object, content.data(), uint32_t(content.size()), &read), TAV_OK);
    content.resize(read);
    EXPECT_EQ(Tav_CloseObject(object), TAV_OK);
    return content;
  }
  std::string events;
};

// Write mode alone starts with an empty copy, so "new" replaces everything. Together with read
// mode the copy starts with the old content, so the three bytes of "new" overwrite "old" and "
// content" remains.
TEST_F(ObjectTest, ModeDeterminesStoredContent) {
  const struct {
    uint32_t mode;
    std::string written, stored, events;
  } cases[] = {
      {TAVOBJECT_WRITE, "new", "new", "w"},
      {TAVOBJECT_WRITE, "", "old content", ""},  // opened but not changed
      {TAVOBJECT_READ | TAVOBJECT_WRITE, "new", "new content", "w"},
      {TAVOBJECT_REPLACE, "new", "new", "w"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.mode) + c.written);
    const tagTAVID id = Make("case", "old content");
    // Drops the event from creating the object, and in later rounds also the one from destroying
    // the previous object.
    events.clear();
    tagTAVOBJECT* object;
    ASSERT_EQ(Tav_OpenObject(tav, &id, c.mode, &object), TAV_OK);
    if (!c.written.empty()) {
      EXPECT_EQ(Tav_WriteObject(object, c.written.data(), uint32_t(c.written.size())), TAV_OK);
    }
    EXPECT_EQ(Tav_CloseObject(object), TAV_OK);
    EXPECT_EQ(Content(id), c.stored);
    EXPECT_EQ(events, c.events);
    // The next round creates an object with the same class and name.
    ASSERT_EQ(Tav_DestroyObjectA(tav, "Pictures", "case"), TAV_OK);
  }
}

TEST_F(ObjectTest, SeeksAndResizes) {
  const tagTAVID id = Make("a", "0123456789");
  tagTAVOBJECT* object;
  ASSERT_EQ(Tav_OpenObject(tav, &id, 3, &object), TAV_OK);
  uint32_t position = 0, size = 0;
  // Origin 2 counts from the end: 10 - 3 = 7. Origin 1 counts from the current position, so the
  // next seek would lead to 7 - 8 = -1 and is refused. The position stays at 7, where "abcd" then
  // overwrites three bytes and adds one, which gives 11 bytes.
  EXPECT_EQ(Tav_SeekObject(object, -3, 2, &position), TAV_OK);
  EXPECT_EQ(position, 7u);
  EXPECT_EQ(Tav_SeekObject(object, -8, 1, &position), TAV_FAILED);
  EXPECT_EQ(Tav_WriteObject(object, "abcd", 4), TAV_OK);
  EXPECT_EQ(Tav_GetObjectSize(object, &size), TAV_OK);
  EXPECT_EQ(size, 11u);
  EXPECT_EQ(Tav_SetObjectSize(object, 13), TAV_OK);
  ASSERT_EQ(Tav_CloseObject(object), TAV_OK);
  // The explicit length is needed because the literal contains zero bytes, which would otherwise
  // end the string. They are the two bytes added by growing from 11 to 13.
  EXPECT_EQ(Content(id), std::string("0123456abcd\0\0", 13));

  ASSERT_EQ(Tav_OpenObject(tav, &id, 2, &object), TAV_OK);
  EXPECT_EQ(Tav_SetObjectSize(object, 2), TAV_OK);  // changes only the size, without writing data
  ASSERT_EQ(Tav_CloseObject(object), TAV_OK);
  // Two zero bytes instead of "01", because write mode without read mode doesn't load the old
  // content.
  EXPECT_EQ(Content(id), std::string(2, 0));

  ASSERT_EQ(Tav_OpenObject(tav, &id, TAVOBJECT_REPLACE, &object), TAV_OK);
  // Replace mode sends data straight to the server, so even a seek to the current position is
  // refused.
  EXPECT_EQ(Tav_SeekObject(object, 0, 0, nullptr), TAV_FAILED);
  EXPECT_EQ(Tav_CloseObject(object), TAV_OK);
  ASSERT_EQ(Tav_OpenObject(tav, &id, TAVOBJECT_READ, &object), TAV_OK);
  EXPECT_EQ(Tav_WriteObject(object, "x", 1), TAV_FAILED);
  // A write that the mode forbids isn't remembered as a failed change, so closing still succeeds.
  EXPECT_EQ(Tav_CloseObject(object), TAV_OK);
}

TEST(ObjectCopyTest, ReportsUnreadableFile) {
  // With a memory limit of 0, the first write already moves the content to the temporary file.
  EmbeddedObjectEditBuffer copy(0);
  copy.Write(0, "0123456789", 10);
  for (const auto& open : std::filesystem::directory_iterator("/proc/self/fd")) {
    std::error_code gone;
    // Linux marks the link of an open file that has no name any more with this suffix, which is
    // how the copy's file is found. A descriptor that vanishes meanwhile gives an empty path and
    // is skipped.
    if (!read_symlink(open, gone).string().ends_with(" (deleted)")) continue;
    ASSERT_EQ(truncate(open.path().c_str(), 3), 0);
  }
  char buffer[10];
  // The copy still has a size of 10, so the missing bytes must be reported as an error and not as
  // a short read at the end.
  EXPECT_THROW(copy.Read(0, buffer, 10), common::CException);
}

TEST_F(ObjectTest, StoresLargeCopyInFile) {
  std::string large(2500000, 0);
  // `i * 7` alone repeats every 256 bytes, so exchanged blocks would go unnoticed. The second term
  // shifts the pattern by one in each block of 4096 bytes: block 0 starts with 0, block 1 with 1.
  for (size_t i = 0; i < large.size(); ++i) large[i] = char(i * 7 + i / 4096);
  const tagTAVID id = Make("large", large);
  tagTAVOBJECT* object;
  ASSERT_EQ(Tav_OpenObject(tav, &id, 3, &object), TAV_OK) << Tav_GetErrorA();
  ASSERT_EQ(Tav_SeekObject(object, 2000000, 0, nullptr), TAV_OK);
  ASSERT_EQ(Tav_WriteObject(object, "changed", 7), TAV_OK);
  ASSERT_EQ(Tav_CloseObject(object), TAV_OK);
  large.replace(2000000, 7, "changed");
  // Comparing inside `EXPECT_TRUE` keeps a failure from printing megabytes of data.
  EXPECT_TRUE(Content(id, TAVOBJECT_READ) == large);
}

// Saving stores the changed copies. If this fails halfway, the next attempt must send the whole content
// again. After that, nothing must be sent until the next change.
TEST_F(ObjectTest, CommitStoresOpenCopies) {
  const tagTAVID id = Make("a", "old");
  const std::string text(100000, 'n');
  tagTAVOBJECT* object;
  ASSERT_EQ(Tav_OpenObject(tav, &id, TAVOBJECT_WRITE, &object), TAV_OK);
  ASSERT_EQ(Tav_WriteObject(object, text.data(), uint32_t(text.size())), TAV_OK);
  // The scripted failure applies to one call, so the second commit succeeds without a reset.
  script->failingCalls["Srv_WriteObject"] = TAV_FAILED;
  EXPECT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_FAILED);
  EXPECT_EQ(Content(id), "old");
  EXPECT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);
  EXPECT_TRUE(Content(id) == text);
  script->calls.clear();
  EXPECT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);
  EXPECT_EQ(script->TakeCallCount("Srv_WriteObject"), 0);
  // Saving doesn't move the client's position, so this byte is appended at offset 100000.
  ASSERT_EQ(Tav_WriteObject(object, "!", 1), TAV_OK);
  ASSERT_EQ(Tav_CloseObject(object), TAV_OK);
  EXPECT_TRUE(Content(id) == text + "!");

  // Of these modes, only plain read mode works on a copy. The others access the object directly,
  // so `BlocksCommit` is true for them and saving is refused.
  for (uint32_t mode : {0, 1, 4, 8}) {
    ASSERT_EQ(Tav_OpenObject(tav, &id, mode, &object), TAV_OK);
    EXPECT_EQ(Tav_CommitA(tav, nullptr, nullptr), mode == TAVOBJECT_READ ? TAV_OK : TAV_FAILED) << mode;
    Tav_CloseObject(object);
  }
}

// The copy of a large object is stored in a temporary file, which can't be created here.
TEST_F(ObjectTest, StoresNothingAfterFailedChange) {
  const std::string large(2500000, 'n');
  const auto write = [&](tagTAVOBJECT* object) {
    return Tav_WriteObject(object, large.data(), uint32_t(large.size()));
  };
  const auto resize = [&](tagTAVOBJECT* object) { return Tav_SetObjectSize(object, uint32_t(large.size())); };
  const struct {
    uint32_t mode;
    std::function<int32_t(tagTAVOBJECT*)> change;
  } cases[] = {{TAVOBJECT_WRITE, write},
               {TAVOBJECT_READ | TAVOBJECT_WRITE, write},
               {TAVOBJECT_WRITE, resize},
               {TAVOBJECT_REPLACE, write}};
  const tagTAVID id = Make("a", "old");
  // Points to a directory that doesn't exist, so a copy that outgrows the memory can't move to a
  // file.
  setenv("TEMP", "missing", true);
  for (const auto& [mode, change] : cases) {
    SCOPED_TRACE(mode);
    tagTAVOBJECT* object;
    ASSERT_EQ(Tav_OpenObject(tav, &id, mode, &object), TAV_OK);
    // Replace mode needs no temporary file, so here the server has to fail instead.
    if (mode == TAVOBJECT_REPLACE) script->failingCalls["Srv_WriteObject"] = TAV_FAILED;
    EXPECT_EQ(change(object), TAV_FAILED);
    const std::string reason = Tav_GetErrorA();
    // Later writes are accepted, but the first failure is kept. Storing "end" alone would leave an
    // object with a hole in it.
    EXPECT_EQ(Tav_WriteObject(object, "end", 3), TAV_OK);
    // Saving skips a copy whose change has failed, so it succeeds. In replace mode it is refused
    // because the object is accessed directly.
    EXPECT_EQ(Tav_CommitA(tav, nullptr, nullptr) == TAV_OK, mode != TAVOBJECT_REPLACE);
    EXPECT_EQ(Tav_CloseObject(object), TAV_FAILED);
    // Closing reports the error of the first failed change, although other calls have succeeded
    // since.
    EXPECT_EQ(Tav_GetErrorA(), reason);
    EXPECT_EQ(Content(id), "old");
  }
  unsetenv("TEMP");
}

TEST_F(ObjectTest, FailedCloseKeepsOldContent) {
  const tagTAVID old = Make("old", "old");
  tagTAVOBJECT* object;
  ASSERT_EQ(Tav_OpenObject(tav, &old, TAVOBJECT_REPLACE, &object), TAV_OK);
  Tav_WriteObject(object, "new", 3);
  script->failingCalls["Srv_CloseObject"] = TAV_FAILED;
  EXPECT_EQ(Tav_CloseObject(object), TAV_FAILED);
  // The server had already received "new", but replaced content takes effect only with a
  // successful close.
  EXPECT_EQ(Content(old), "old");

  tagTAVID id, found;
  ASSERT_EQ(Tav_CreateObjectA(tav, "Pictures", "new", TAVOBJECT_REPLACE, nullptr, &id, &object), TAV_OK);
  script->failingCalls["Srv_CloseObject"] = TAV_FAILED;
  EXPECT_EQ(Tav_CloseObject(object), TAV_FAILED);
  EXPECT_EQ(Tav_GetObjectIDA(tav, "Pictures", "new", &found), TAV_NOT_FOUND);
}

TEST_F(ObjectTest, FindsNamesAndClasses) {
  const std::string longName(120, 'n');
  const tagTAVID id = Make(longName.c_str(), "x");
  tagTAVID found;
  char name[TAV_NAME_SIZE], className[TAV_NAME_SIZE];
  ASSERT_EQ(Tav_CommitA(tav, nullptr, nullptr), TAV_OK);
  script->calls.clear();
  for (int i = 0; i < 2; ++i) {
    ASSERT_EQ(Tav_GetObjectNameA(tav, &id, name), TAV_OK);
    ASSERT_EQ(Tav_GetObjectClassA(tav, &id, className), TAV_OK);
    // The class is written in lower case here, so the cached lookup must ignore case as well.
    ASSERT_EQ(Tav_GetObjectIDA(tav, "pictures", longName.c_str(), &found), TAV_OK);
  }
  EXPECT_EQ(std::string(className) + name, "Pictures" + longName);
  EXPECT_EQ(found, id);
  // Six lookups may cost one server call in total: what one of them fetches must also answer the
  // others, in both directions between name and ID.
  EXPECT_EQ(script->calls.size(), 1u);
  ASSERT_EQ(Tav_RenameObjectA(tav, "Pictures", longName.c_str(), "b"), TAV_OK);
  // The rename must also remove the old name from the cache, or this lookup would still succeed.
  EXPECT_EQ(Tav_GetObjectIDA(tav, "Pictures", longName.c_str(), &found), TAV_NOT_FOUND);
  EXPECT_EQ(Tav_GetObjectIDA(tav, "Pictures", "b", &found), TAV_OK);
  EXPECT_EQ(events, "nm");
}

}  // namespace
}  // namespace manager
