// Opens, reads and saves infobases that are damaged or forged, or that have damaged or forged undo files.
// This must always finish, either normally or with an error, and must not change any other file.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "common/exception.h"
#include "common/registry_options.h"
#include "engine/storage/infobase_file/page_checksum.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
#include "engine/storage/infobase_file/test_values.h"
#include "platform/dynamic_library_loading.h"
#include "platform/test_folder.h"
#include "platform/test_process.h"

namespace storage {
namespace {

// `Make` stores its pages under consecutive names that start here, so 12 pages get the names 1 to
// 12.
constexpr YELLOW_NAME kRoot = 1;
constexpr char kName[] = "a.tav", kUndo[] = "a.000";
constexpr uint32_t kPages = 12;

// Builds two starting files, one saved normally and one left by an interrupted save together with
// its undo file. Each round of the test damages copies of their bytes in memory, stores them under
// the same names and runs `ReadAndSave` on them.
class HostileFile : public platform::TestFolder {
 protected:
  HostileFile() {
    TestValues::Install();
    common::WriteOption(common::kUserRoot, "Software\\Brixa\\4\\Server", "TimeoutMilliseconds", "20");
  }
  ~HostileFile() override { SetTransactionCallbacksFactory(nullptr); }

  // Returns an empty string if the file can't be opened.
  static std::string Load(const char* name) {
    std::ifstream file(name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  static void Store(const char* name, const std::string& bytes) {
    std::ofstream(name, std::ios::binary).write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  }
  static CPageFileView& Open() { return CPageFileView::Connect(kName, kInfobaseFile, kOpenForEditing); }

  // Saves twice. The second save deletes the pages with the names 3, 5 and 7, so that the file
  // also contains free pages between used ones.
  static void Make() {
    CPageFileView& view = CPageFileView::Create(kName, kInfobaseFile, "Title", "ENU");
    {
      CPageFileTransaction first(view, nullptr, {"Maker", kOpenForCreating, false, true});
      first.StartSubtransaction();
      first.SetStream(3, {});
      for (uint32_t i = 0; i < kPages; ++i) {
        const PageHandle page = first.NewPage();
        common::StoreLittleEndian<uint16_t>(page.WritableBytes(), 7);
        first.SetAddress(static_cast<YELLOW_NAME>(kRoot + i), page.PageNumber());
      }
      first.Commit();
    }
    CPageFileTransaction second(Open(), nullptr, {"Maker", kOpenForEditing, false, true});
    second.StartSubtransaction();
    for (YELLOW_NAME name : {kRoot + 2, kRoot + 4, kRoot + 6}) {
      second.DeletePage(second.GetPage(second.GetAddress(name), Intent::kWrite));
      // Address 0 means that the name has no page. `ReadAndSave` skips such names.
      second.SetAddress(name, 0);
    }
    second.Commit();
  }
  // Leaves behind a user whose program was killed between the first and the last write of a save.
  static void CrashWhileSaving() {
    platform::TestProcess program({[] {
      CPageFileTransaction transaction(Open(), nullptr, {"dead", kOpenForEditing, false, true});
      transaction.StartSubtransaction();
      for (YELLOW_NAME name = kRoot; name < kRoot + 2; ++name)
        transaction.GetPage(transaction.GetAddress(name), Intent::kWrite);
      transaction.BackUpItemLocks({{22, 1, {1, 2, 3}}});
      // SIGKILL can't be caught, so no destructor runs in the child process and nothing is rolled
      // back. The undo file therefore stays behind.
      transaction.Commit(
          [](void*, uint32_t percent, const char*) { return percent == 81 ? raise(SIGKILL) : 1; }, nullptr);
      return 0;
    }});
    EXPECT_THROW(program.RunStep(0), std::runtime_error);
  }
  static void ReadAndSave() {
    CPageFileView& view = Open();
    CPageFileTransaction transaction(view, nullptr, {"User", kOpenForEditing, false, true});
    for (const auto& [name, page] : view.GetSavedRoots().addresses)
      if (page != 0) transaction.GetPage(page, Intent::kRead);
    transaction.StartSubtransaction();
    // Five pages are more than the three that `Make` deleted, so reusing those isn't enough.
    for (int i = 0; i < 5; ++i) common::StoreLittleEndian<uint16_t>(transaction.NewPage().WritableBytes(), 7);
    transaction.GetPage(transaction.GetAddress(kRoot), Intent::kWrite);
    view.GetNextUniqueID(kRecordIds, 5);
    transaction.Commit();
  }

  // Corrects all checksums, so that they match the damaged content. The file must not be encrypted.
  static void FixChecksums(std::string& file) {
    auto* bytes = reinterpret_cast<uint8_t*>(file.data());
    const uint32_t low = common::LoadLittleEndian<uint32_t>(bytes + 256),
                   high = common::LoadLittleEndian<uint32_t>(bytes + 260);
    // The seeds come from the file itself, so they must be read after the damage. Only the lower
    // 16 bits count: 0x00010002 and 0x00000005 result in 0x0007.
    const auto fileSeed = static_cast<uint16_t>(low ^ high);
    struct {
      size_t offset, length;
      uint16_t seed;
    } regions[] = {{80, 144, 0},         {224, 32, 0},        {256, 32, 0xED21},    {288, 144, fileSeed},
                   {432, 272, fileSeed}, {704, 64, fileSeed}, {768, 1024, fileSeed}};
    // Each region ends with its checksum, and a second copy of all regions follows 1792 bytes
    // later. For the region at 768, the checksums are at 1790 and 3582.
    for (auto [offset, length, seed] : regions)
      for (size_t copy : {0, 1792})
        common::StoreLittleEndian(bytes + offset + copy + length - 2,
                                  ComputePageChecksum({bytes + offset + copy, length - 2}, seed));
    // The header in page 0 was handled above. In other pages, the checksum is at offset 2 and
    // covers the bytes from offset 4. Its seed includes the page number, so equal pages at
    // different places have different seeds.
    for (size_t page = 1; page < file.size() / kPageSize; ++page) {
      uint8_t* at = bytes + page * kPageSize;
      common::StoreLittleEndian(
          at + 2, ComputePageChecksum({at + 4, kPageSize - 4}, static_cast<uint16_t>(high + page)));
    }
  }
  // Changes a few bytes in the header, the user table or other pages. Most of the new values are numbers that
  // are almost plausible.
  static void Damage(std::string& file, std::mt19937& random) {
    // Pairs of offset and length. Some ranges overlap, which makes hits there more likely, for
    // example in the first 12 bytes of a page, where a free page has its kind and the number of
    // the next free page.
    constexpr std::pair<size_t, size_t> kPlaces[] = {{224, 1568},  {704, 64},  {768, 1024}, {4096, 200},
                                                     {8192, 4096}, {8192, 12}, {0, 80},     {2016, 1568}};
    for (uint32_t n = 1 + random() % 4; n != 0; --n) {
      const auto [start, length] = kPlaces[random() % std::size(kPlaces)];
      size_t at = start + random() % length;
      // Moves the place to one of 12 pages, starting with page 2. A random 3 leads to page 5, at
      // 20480.
      if (start == 8192) at += random() % kPages * kPageSize;
      if (at + 4 > file.size()) continue;
      const auto any = static_cast<uint32_t>(random());
      const uint32_t values[] = {0, 1, any % 20, 0xFFFFFFFF, 0x7FFFFFFF, any};
      std::string number(4, 0);
      common::StoreLittleEndian(reinterpret_cast<uint8_t*>(number.data()),
                                values[random() % std::size(values)]);
      // Replaces only the lowest 1 to 4 bytes of the number, and the file keeps its length.
      const size_t width = 1 + random() % 4;
      file.replace(at, width, number, 0, width);
    }
  }
};

// The environment variable TEST_LENGTH multiplies the number of rounds.
TEST_F(HostileFile, CausesErrorAtWorst) {
  // The test runs in a separate process, because it needs a short timeout, and a process reads this setting
  // only once.
  if (!getenv("HOSTILE_FILE")) {
    const std::string program = platform::GetProgramPath();
    // A crash of the child process also results in a nonzero status.
    EXPECT_EQ(system(("HOSTILE_FILE=1 '" + program + "' --gtest_filter=HostileFile.*").c_str()), 0);
    return;
  }
  Make();
  const std::string undamaged = Load(kName);
  CrashWhileSaving();
  const std::string interrupted = Load(kName), undo = Load(kUndo);
  ASSERT_GT(undo.size(), 2 * kPageSize);
  const std::string otherContent = "A letter to nobody.";
  Store("b.txt", otherContent);

  const char* length = getenv("TEST_LENGTH");
  const uint32_t rounds = 1000 * (length ? static_cast<uint32_t>(std::stoul(length)) : 1);
  uint32_t opened = 0;
  for (uint32_t seed = 1; seed <= rounds; ++seed) {
    SCOPED_TRACE(seed);
    // Each round depends only on its seed, so a failed round can be repeated with the number from
    // the trace.
    std::mt19937 random(seed);
    const bool withUndo = seed % 2;
    std::string file = withUndo ? interrupted : undamaged, log = withUndo ? undo : "";
    if (!withUndo || random() % 2) Damage(file, random);
    if (withUndo && random() % 2) {
      for (uint32_t n = 1 + random() % 3; n != 0; --n) {
        // Half of the changes hit the 12 bytes at 100, 4208 or 8316, which are 12 bytes plus one
        // page apart. The log may end before the last of these.
        const size_t offset =
            random() % 2 ? 100 + random() % 12 + random() % 3 * (12 + kPageSize) : random() % log.size();
        if (offset < log.size()) log[offset] = static_cast<char>(random());
      }
      if (random() % 4 == 0) log.resize(random() % log.size());
    }
    if (random() % 3) FixChecksums(file);
    // Must come after `FixChecksums`, which writes at fixed offsets.
    if (random() % 10 == 0) file.resize(random() % file.size());
    Store(kName, file);
    // Otherwise a round without an undo file would find the one from the previous round.
    std::filesystem::remove(kUndo);
    if (withUndo) Store(kUndo, log);
    try {
      ReadAndSave();
      ++opened;
    } catch (const common::CException&) {
    }
    // A view that remained open could pass its state on to the next round.
    ASSERT_EQ(CPageFileView::Find(kName), nullptr);
  }
  // Checks the test itself: of 1000 rounds, 101 to 999 must succeed. Otherwise the damage is
  // either too heavy to get past opening or has no effect.
  EXPECT_GT(opened, rounds / 10);
  EXPECT_LT(opened, rounds);
  EXPECT_EQ(Load("b.txt"), otherContent);
}

}  // namespace
}  // namespace storage
