// A synchronization program keeps copies of an infobase identical on several computers. It replaces old files
// with complete new ones.
#include <fstream>

#include "common/test_message_matching.h"
#include "engine/model/test_records.h"
#include "language/enu/strings.h"

namespace engine {
namespace {

namespace fs = std::filesystem;
using common::HasMessage;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr char kLocalPath[] = "here/law.tav", kCopyPath[] = "there/law.tav";

std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Calls a function before each write to the disk, or before each flush if `flushes` is true.
class AtWrites : public FailingDisk {
 public:
  AtWrites(bool flushes, std::function<void()> act)
      : FailingDisk(0, 0), flushes_(flushes), act_(std::move(act)) {}
  int OnWrite(const std::string&, uint64_t, const void*, size_t) override { return flushes_ ? 0 : Act(); }
  int OnResize(const std::string&, uint64_t) override { return flushes_ ? 0 : Act(); }
  int OnFlush(const std::string&) override { return flushes_ ? Act() : 0; }

 private:
  int Act() {
    act_();
    return 0;
  }
  const bool flushes_;
  const std::function<void()> act_;
};

class SynchronizedFolder : public RecordsTest {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    fs::create_directory("here");
    fs::create_directory("there");
    tagSRVTAV* law = CreateSaved(kLocalPath);
    Write(law, {}, "first");
    Commit(law);
    Srv_CloseInfobase(law);
  }
};

// According to its user table, the copy on the other computer is being edited by a user. This user doesn't
// exist on that computer.
TEST_F(SynchronizedFolder, ReadingDoesntChangeCopy) {
  tagSRVTAV* law = Open(kLocalPath, 2);
  std::vector<std::string> copies;
  {
    AtWrites copying(false, [&] { copies.push_back(ReadFile(kLocalPath)); });
    Write(law, {}, "second");
    Commit(law);
  }
  copies.push_back(ReadFile(kLocalPath));
  int opened = 0;
  for (size_t i = 0; i < copies.size(); ++i) {
    SCOPED_TRACE("copy " + std::to_string(i) + " of " + std::to_string(copies.size()));
    const std::string& copy = copies[i];
    std::ofstream(kCopyPath, std::ios::binary) << copy;
    if (tagSRVTAV* read = Open(kCopyPath)) {
      ++opened;
      EXPECT_EQ(Srv_RefreshInfobase(read, &version, error), 0) << error;
      EXPECT_THAT(GetTexts(read), testing::AnyOf(ElementsAre("first"), ElementsAre("second", "first")));
      Srv_CloseInfobase(read);
    } else {
      EXPECT_THAT(error, HasSubstr("could not be found"));
    }
    EXPECT_TRUE(ReadFile(kCopyPath) == copy);
  }
  EXPECT_GT(opened, 5);
}

TEST_F(SynchronizedFolder, RefreshReportsReplacedFile) {
  const auto replace = [](const char* name) {
    fs::copy_file(name, "new");
    fs::rename("new", name);
  };
  tagSRVTAV* read = Open(kLocalPath);
  tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_SHADOW);
  tagSRVTAV* notes = CreateSaved("here/notes.sdw", &options, read);
  replace(kLocalPath);
  for (tagSRVTAV* tav : {read, notes}) {
    EXPECT_NE(Srv_RefreshInfobase(tav, &version, error), 0);
    EXPECT_THAT(error, HasMessage(msg::kReplacedByAnother));
  }
  Write(notes, {}, "imported");
  EXPECT_EQ(Srv_RefreshInfobase(notes, &version, error), 0) << error;
  Srv_CloseInfobase(notes);
  Srv_CloseInfobase(read);

  tagSRVTAV* edited = Open(kLocalPath, 2);
  Write(edited, {}, "second");
  replace(kLocalPath);
  EXPECT_NE(Srv_RefreshInfobase(edited, &version, error), 0);
  EXPECT_THAT(error, HasMessage(msg::kRemovedOrReplaced));
  EXPECT_THAT(GetTexts(edited), ElementsAre("second", "first"));
}

// Copies an edition over the open file, as "cp" does. Each time, this happens at a different moment: while a
// save prepares its pages, or during one of its flushes.
TEST_F(SynchronizedFolder, SavingDoesntDamageCopiedEdition) {
  fs::copy_file(kLocalPath, "edition.tav");
  tagSRVTAV* edition = Open("edition.tav", 2);
  for (const char letter : {'a', 'b', 'c'}) {
    Write(edition, {}, std::string(20000, letter));
    Commit(edition);
  }
  Write(edition, {}, "not saved");
  fs::copy_file("edition.tav", "open.tav");  // contains a user in the same slot of the user table
  Srv_CloseInfobase(edition);
  const std::string before = ReadFile(kLocalPath);
  bool isCopied = true;
  int failed = 0;
  for (int moment = 1; isCopied; ++moment) {
    SCOPED_TRACE(moment);
    tagSRVTAV* law = Open(kLocalPath, 2);
    Write(law, {}, std::string(30000, 'd'));
    isCopied = false;
    std::function<void(const char*)> act = [&, left = moment](const char* edition) mutable {
      if (--left != 0) return;
      isCopied = true;
      fs::copy_file(edition, kLocalPath, fs::copy_options::overwrite_existing);
    };
    const auto progress = [](void* act, uint32_t percent, const char*) {
      if (percent < 60) (*static_cast<std::function<void(const char*)>*>(act))("edition.tav");
      return 1;
    };
    {
      const AtWrites copying(true, [&] { act("open.tav"); });
      failed += Srv_Commit(law, progress, &act, &version, error) != 0;
    }
    Srv_CloseInfobase(law);
    tagSRVTAV* now = Open(kLocalPath);
    ASSERT_EQ(result, 0) << error;
    EXPECT_EQ(GetTexts(now).size(), isCopied ? 4 : 2);
    EXPECT_EQ(Confirm(now), "");
    Srv_CloseInfobase(now);
    fs::remove_all("here");
    fs::create_directory("here");
    std::ofstream(kLocalPath, std::ios::binary) << before;
  }
  EXPECT_GT(failed, 20);
}

}  // namespace
}  // namespace engine
