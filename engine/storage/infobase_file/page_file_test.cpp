/*
 * These tests drive the page file and the page cache above it on real files in the working
 * directory. Tests mostly make an infobase with Create, then open it through several objects or
 * change its raw bytes, so that one object plays another program or a crash and a second one must
 * cope with the result. The header takes up the first 1792 bytes and is repeated in the next 1792,
 * which is why many tests damage or write the copies separately. In the cache tests, the first
 * byte values of a page tell whether it came from memory or from disk.
 */
#include "engine/storage/infobase_file/page_file.h"

#include <atomic>
#include <random>
#include <thread>

#include "engine/storage/infobase_file/active_user_table.h"
#include "engine/storage/infobase_file/cached_page_file.h"
#include "engine/storage/infobase_file/page_checksum.h"
#include "engine/storage/infobase_file/test_infobase.h"
#include "platform/error_text.h"

namespace storage {
namespace {

using testing::HasSubstr;

// Changes bytes in both copies of a header region, and corrects the checksums.
void Forge(Region region, size_t at, const std::string& bytes) {
  // The file must still open normally at this point, because the checksum of the later regions
  // depends on its identity.
  PageFile file;
  file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  const uint64_t id = file.GetIdentity().file;
  // Regions before offset 256 use seed 0, the one at 256 uses a constant, and later ones use the
  // file number folded to 16 bits. As the shift binds tighter than the XOR, the result is bits 0
  // to 15 combined with bits 32 to 47. A later region copied from another file would therefore
  // normally fail its check.
  const uint16_t seed = region.offset < 256    ? 0
                        : region.offset == 256 ? 0xED21
                                               : static_cast<uint16_t>(id ^ id >> 32);
  std::vector<uint8_t> stored(region.length);
  NetworkSharedFile& raw = file.GetMainFile();
  raw.Read(region.offset, stored);
  std::copy(bytes.begin(), bytes.end(), stored.begin() + static_cast<std::ptrdiff_t>(at));
  // The last two bytes of a region hold its checksum and are not part of the checked data. The
  // forged bytes must end before them, or they would be overwritten by the new checksum.
  const common::Bytes data(stored.data(), stored.size() - 2);
  common::StoreLittleEndian(&stored[data.size()], ComputePageChecksum(data, seed));
  raw.Write(region.offset, stored);
  raw.Write(region.offset + kRegionCopyOffset, stored);
}

TEST_F(PageFileTest, StoresAllHeaderData) {
  // The number must outlive the block below. Closing the first object there ensures that the later
  // checks read what was stored in the file, not what an object remembers.
  uint64_t id;
  {
    PageFile file;
    PageFileOptions options = MakeOptions(kOpenForCreating);
    // The title is longer than its field: of these 200 characters, 127 come back below.
    options.title = std::string(200, 'x');
    file.Construct(kInfobaseName, options);
    id = file.GetIdentity().file;
    EXPECT_NE(id, 0u);
    EXPECT_EQ(file.GetTransData().version, 1u);
    EXPECT_EQ(file.GetFileData().pageCount, 2u);
    TransData data;
    data.version = 7;
    data.stamps[255] = 9;
    data.roots.addresses = {{1, 70000}, {500, 3}};
    data.roots.streams = {{3, VHANDLE{}}, {5, VHANDLE{80000, 12}}};
    file.SetTransData(data);
    InfoBlock info;
    info.rightsData[47] = 5;
    info.reserved[9] = 6;
    file.SetInfo(info);
    UniqueIdTable ids{};
    ids[269] = 4;
    file.SetUniqueID(ids);
    file.SetIdentity({id, 42});
    // This call comes last because it marks the file as completely created. Without it, the next
    // open would report an unfinished file.
    file.SetDescOK();
  }
  PageFile file;
  file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  EXPECT_EQ(file.GetTitle(), std::string(127, 'x'));
  EXPECT_EQ(file.GetIdentity(), (FileIdentity{id, 42}));
  const TransData data = file.GetTransData();
  EXPECT_EQ(data.version, 7u);
  EXPECT_EQ(data.stamps[255], 9);
  EXPECT_EQ(data.roots.GetAddress(1), 70000u);
  EXPECT_EQ(data.roots.GetStream(5), (VHANDLE{80000, 12}));
  EXPECT_TRUE(data.roots.streams.contains(3)) << "a null handle keeps its entry";
  EXPECT_EQ(file.GetInfo().rightsData[47], 5);
  EXPECT_EQ(file.GetInfo().reserved[9], 6);
  EXPECT_EQ(file.GetUniqueID()[269], 4);

  const std::string line = ReadBytes(0, 80);
  // The character at offset 30 takes part in recognizing the version: a digit 3 or 4 there makes
  // the file unrecognized in the next test.
  EXPECT_TRUE(isalpha(line[30]) || line[30] == ' ') << line;
  EXPECT_THAT(line, HasSubstr(" Infobase "));
  EXPECT_EQ(line.substr(78), "\r\n");
  EXPECT_EQ(ReadBytes(1792, 1792), ReadBytes(0, 1792)) << "the second copy";
  EXPECT_EQ(ReadBytes(4096 + 40, 2), "\1\1");
}

TEST_F(PageFileTest, RejectsFilesThatAreNotInfobases) {
  Create();
  const std::string whole = ReadBytes(0, 40960);
  // The replacement has the same length as the replaced part, so that all other offsets and the
  // file size stay as they were.
  auto change = [&](size_t offset, const std::string& bytes) {
    return std::string(whole).replace(offset, bytes.size(), bytes);
  };
  // The first case is one byte shorter than a header copy. The others are an empty file and whole
  // files with a change at one place in the header, so that each check is reached separately.
  const struct {
    std::string content;
    const char* message;
  } cases[] = {
      {whole.substr(0, 1791), "is not an infobase"}, {"", "is not an infobase"},
      {change(30, "3"), "unrecognized version"},     {change(30, "4"), "unrecognized version"},
      {change(232, "x"), "is not an infobase"},      {change(226, "\x23"), "unrecognized version"},
      {change(224, "\5"), "unrecognized version"},   {change(78, "  "), "is not an infobase"},
  };
  for (const auto& wrong : cases) {
    // The temporary stream is destroyed at the end of the statement, which writes the content to
    // disk before the file is opened below.
    std::ofstream("Other.tav", std::ios::binary) << wrong.content;
    ExpectError(1, wrong.message, [] { PageFile::VerifyIsInfobase("Other.tav"); });
    ExpectError(1, wrong.message, [] { PageFile().Construct("Other.tav", MakeOptions(kOpenForReading)); });
  }
  // One complete header copy is enough for this check, even though the second copy and all the
  // pages are absent.
  std::ofstream("Other.tav", std::ios::binary) << whole.substr(0, 1792);
  PageFile::VerifyIsInfobase("Other.tav");
  ExpectError(1, "could not be opened", [] { PageFile::VerifyIsInfobase("Missing.tav"); });
}

TEST_F(PageFileTest, DoesNotCreateFileThroughSymbolicLink) {
  std::ofstream("precious") << "keep";
  std::filesystem::create_symlink("precious", kInfobaseName);
  ExpectError(1, platform::GetErrorText(platform::ErrorFromErrno(ELOOP)), [] { Create(); });
  // The four bytes of "keep" are still there, so the target was not truncated before the error was
  // noticed.
  EXPECT_EQ(std::filesystem::file_size("precious"), 4u);
}

TEST_F(PageFileTest, DeletesUnfinishedFileWhenItsCreatorIsGone) {
  {
    PageFile creator;
    creator.Construct(kInfobaseName, MakeOptions(kOpenForCreating));
    // While the creator has the file open, a failed open must leave the file alone. Only after the
    // creator has closed it may the next open conclude that nobody will finish it.
    ExpectError(1, "could not be opened",
                [] { PageFile().Construct(kInfobaseName, MakeOptions(kOpenForEditing)); });
    EXPECT_TRUE(std::filesystem::exists(kInfobaseName));
  }
  ExpectError(1, "did not finish creating",
              [] { PageFile().Construct(kInfobaseName, MakeOptions(kOpenForReading)); });
  EXPECT_FALSE(std::filesystem::exists(kInfobaseName));

  Create();
  // The state kDangerous means that a change was interrupted.
  Forge(kFileTypeRegion, 8, "\x62\x74\xBE\xAE\xFC\xAE\x56\x89");
  {
    // This handle stands for a program that still uses the file. As long as it is open, the
    // interrupted state is tolerated and the title can be read. After the block closes both
    // handles, the same state makes opening fail.
    CEZFile otherProgram;
    ASSERT_EQ(otherProgram.TryOpen(platform::kOpenShared, kInfobaseName), 0);
    PageFile file;
    file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
    EXPECT_EQ(file.GetTitle(), "The law");
  }
  ExpectError(1, "did not finish creating",
              [] { PageFile().Construct(kInfobaseName, MakeOptions(kOpenForReading)); });
}

TEST_F(PageFileTest, OpeningDoesNotDeleteFileThatIsBeingCreated) {
  for (int round = 0; round < 50; ++round) {
    std::atomic<bool> isCreated = false;
    std::thread creator([&isCreated] {
      Create();
      isCreated = true;
    });
    for (bool isLast = false; !isLast;) {
      // The flag is read before the attempt. If it was already set, the file was complete when the
      // attempt began and opening must succeed. Reading it afterwards would blame an attempt that
      // had failed just before creation ended.
      isLast = isCreated;
      try {
        PageFile().Construct(kInfobaseName, MakeOptions(kOpenForReading));
      } catch (const common::CException& error) {
        EXPECT_FALSE(isLast) << error.GetText();
        std::this_thread::sleep_for(std::chrono::microseconds(100));
      }
    }
    creator.join();
    // Removal returns false if the file does not exist, so this also detects an opener that
    // deleted the file under its creator.
    ASSERT_TRUE(std::filesystem::remove(kInfobaseName)) << "round " << round;
  }
}

// If random bytes in a header region have a correct checksum, they must cause an error or have no bad
// effects.
TEST_F(PageFileTest, SurvivesForgedHeaderRegions) {
  // The fixed seed makes each run use the same sequence, so a failure can be repeated.
  std::mt19937 random(1);
  for (int i = 0; i < 300; ++i) {
    // Forgeries pile up over ten rounds before the file is made anew. An earlier one can therefore
    // make the open inside Forge fail, which is why that call is within the try block, too.
    if (i % 10 == 0) Create();
    const Region regions[] = {kTitleRegion, kInfoRegion, kUniqueIdRegion, kFileDataRegion, kTransDataRegion};
    const Region region = regions[random() % std::size(regions)];
    std::string bytes(1 + random() % 8, 0);
    // About a third of the bytes become 0xFF, because large numbers are the likeliest to break
    // range checks.
    for (char& byte : bytes) byte = static_cast<char>(random() % 3 ? random() : 0xFF);
    try {
      // The position is at most length - 11 and there are at most 8 bytes, so the forged part ends
      // before the two checksum bytes.
      Forge(region, random() % (region.length - 10u), bytes);
      CachedPageFile file;
      file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
      file.GetTitle();
      file.GetUniqueID();
      const FileData data = file.GetFileData();
      // A forged mask may have no terminator, so the text must end at the size of the array at the
      // latest.
      EXPECT_LE(GetText(data.lockMask).size(), data.lockMask.size());
      EXPECT_LE(GetText(data.undoMask).size(), data.undoMask.size());
      Page page;
      file.ReadPage(5, page.data());
      // The number is at or after the end for both small and huge forged page counts: a count of 3
      // gives page 10, a count of 4,000,000,000 gives that number itself. So even a harmless
      // forgery must leave the block by an exception.
      file.ReadPage(std::max(data.pageCount, 10u), page.data());
      ADD_FAILURE() << "read a page after the end of the file";
    } catch (const common::CException& error) {
      EXPECT_FALSE(error.GetText().empty());
    }
  }
}

TEST_F(PageFileTest, RepairsHeaderRegionsFromSecondCopy) {
  Create();
  const std::string whole = ReadBytes(0, 1792);
  for (Region region : {kTitleRegion, kFileTypeRegion, kIdRegion, kInfoRegion, kUniqueIdRegion,
                        kFileDataRegion, kTransDataRegion}) {
    const size_t offset = region.offset + (region.offset == kFileTypeRegion.offset ? 28 : 20);
    OverwriteBytes(offset, "\xAA\xBB");
    {
      PageFile file;
      file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
      // The getters are called so that regions which are not needed for opening are read and
      // repaired as well.
      file.GetTitle();
      file.GetUniqueID();
      file.GetFileData();
    }
    EXPECT_EQ(ReadBytes(0, 1792), whole) << region.offset;
    // Now both copies are damaged at the same place, so there is nothing left to repair from.
    OverwriteBytes(offset + 1792, "\xAA\xBB");
    OverwriteBytes(offset, "\xAA\xBB");
    ExpectError(1, "file corruption", [] {
      PageFile file;
      file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
      file.GetTitle();
      file.GetUniqueID();
      file.GetFileData();
    });
    // Both copies are restored, so that the next region is tested with no other damage in the
    // file.
    OverwriteBytes(0, whole);
    OverwriteBytes(1792, whole);
  }
  // Only the first copy is damaged, but a file opened for reading cannot be repaired, so the error
  // asks for write access.
  OverwriteBytes(800, "\xAA\xBB");
  ExpectError(1, "Write access to the infobase is needed",
              [] { PageFile().Construct(kInfobaseName, MakeOptions(kOpenForReading, kLookupFile)); });
}

TEST_F(PageFileTest, ChecksPageNumberAndEndOfFile) {
  Create(10);
  CachedPageFile file;
  file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  Page page;
  // With ten pages, 9 is the last valid number.
  file.ReadPage(9, page.data());
  EXPECT_EQ(page[4000], 9);

  // Simulate that page 6 was written to the wrong position.
  OverwriteBytes(5 * kPageSize, ReadBytes(6 * kPageSize, kPageSize));
  // The copied page is intact in itself. It is still rejected, so the check must involve the page
  // number and not just the content.
  ExpectError(1, "CRC number 5.", [&] { file.ReadPage(5, page.data()); });
  // These are the header page, the first number after the end, and a number whose byte offset
  // would overflow 32 bits.
  for (uint32_t number : {0u, 10u, 0xFFFFFFFFu}) {
    ExpectError(1, "file corruption", [&] { file.ReadPage(number, page.data()); });
  }

  // Another program saves and makes the file shorter.
  PageFile other;
  other.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  TransData data = other.GetTransData();
  ++data.version;
  other.SetTransData(data);
  FileData size = other.GetFileData();
  size.pageCount = 8;
  // When the file shrinks, the page count is lowered before the size. When it grows again below,
  // the size comes first. In both orders, the count never promises pages that the file does not
  // have.
  other.SetFileData(size);
  other.SetSize(8);
  // Page 9 was valid for the version this object knows. Error 7 instead of 1 tells that somebody
  // else has saved, and not that the file is damaged.
  ExpectError(7, "", [&] { file.ReadPage(9, page.data()); });
  // The next save has already made the file longer again, but has not written the new pages yet.
  size.pageCount = 10;
  other.SetSize(10);
  other.SetFileData(size);
  ExpectError(7, "", [&] { file.ReadPage(9, page.data()); });
}

TEST_F(PageFileTest, DoesNotWaitForMissingPagesOfTruncatedFile) {
  Create(10);
  // Page 6 keeps only its first 100 bytes and page 9 is missing entirely, while the header still
  // counts ten pages.
  std::filesystem::resize_file(kInfobaseName, 6 * kPageSize + 100);
  PageFile file;
  file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  const auto start = std::chrono::steady_clock::now();
  Page page;
  // Both pages are read twice: the first failure of each reports the read error, the second one
  // the incomplete file.
  for (const char* text : {"An error occurred while reading 4096 bytes", "The file is incomplete."}) {
    for (uint32_t number : {6u, 9u}) ExpectError(1, text, [&] { file.ReadPage(number, page.data()); });
  }
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST_F(PageFileTest, WriterCombinesAdjacentPages) {
  Create(300);
  PageFile file;
  file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  PageFile::Writer writer(file);
  std::vector<uint32_t> numbers;
  // After each multiple of 50, two pages are left out: 50 is followed by 53. This gives runs such
  // as 2 to 50 and 53 to 100, and the gaps show whether a combined write spills over the end of a
  // run.
  for (uint32_t i = 2; i < 300; i += i % 50 == 0 ? 3 : 1) numbers.push_back(i);
  // The page is a temporary, so the pointer is valid only until Write returns.
  for (uint32_t i : numbers) writer.Write(i, MakePage(static_cast<uint8_t>(i + 1)).data());
  writer.Finish();
  for (uint32_t i = 2; i < 300; ++i) {
    Page page;
    file.ReadPage(i, page.data());
    const bool isWritten = std::find(numbers.begin(), numbers.end(), i) != numbers.end();
    // Written pages hold their number plus one and skipped ones still hold their number: page 50
    // gives 51, and so does page 51. The cast wraps like the stored byte, so page 255 gives 0.
    ASSERT_EQ(page[100], static_cast<uint8_t>(i + isWritten)) << i;
  }
}

TEST_F(PageFileTest, ReadersNeverSeePartialWrites) {
  Create();
  std::atomic<bool> stop = false;
  std::thread writer([&] {
    PageFile file;
    file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
    TransData data;
    for (uint32_t i = 2; !stop; ++i) {
      file.WritePage(3, MakePage(static_cast<uint8_t>(i), i).data());
      data.version = i;
      data.stamps.fill(static_cast<uint16_t>(i));
      file.SetTransData(data);
    }
  });
  CEZFile raw;
  ASSERT_EQ(raw.TryOpen(platform::kOpenShared, kInfobaseName), 0);
  PageFile file;
  file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(300);
  uint32_t last = 0;
  // The second condition keeps a slow machine reading until at least version 11 has been seen, so
  // that the test cannot pass without real overlap.
  while (std::chrono::steady_clock::now() < end || last <= 10) {
    Page page;
    file.ReadPage(3, page.data());
    // Each write uses one value for both places, so different values would mean that parts of two
    // writes were mixed.
    ASSERT_EQ(page[8], page[4095]);
    const TransData data = file.GetTransData();
    ASSERT_GE(data.version, last) << "read an outdated copy";
    last = data.version;
  }
  stop = true;
  writer.join();
}

TEST_F(PageFileTest, ChangingOpenTypeKeepsLocks) {
  Create();
  PageFile file;
  file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  // The lock lies in the first page, behind both header copies, which end at 3584. It must be
  // visible to other objects through all the changes of open type below.
  const CAFileLock mine = file.GetMainFile().Lock(3842, 1);
  {
    PageFile other;
    other.Construct(kInfobaseName, MakeOptions(kOpenForReading));
    EXPECT_EQ(other.GetOpenType(), kOpenForReading);
    // A sole writer is impossible while somebody else has the file open. The failed attempt must
    // restore the earlier type and keep the lock.
    EXPECT_FALSE(file.ChangeOpenType(kOpenAsSoleWriter));
    EXPECT_EQ(file.GetOpenType(), kOpenForEditing);
    EXPECT_TRUE(other.GetMainFile().IsLock(3842, 1));
  }
  EXPECT_TRUE(file.ChangeOpenType(kOpenAsSoleWriter));
  PageFile reader;
  reader.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  // Editing was requested, but next to a sole writer the file is opened for reading instead of
  // failing.
  EXPECT_EQ(reader.GetOpenType(), kOpenForReading);
  EXPECT_TRUE(reader.GetMainFile().IsLock(3842, 1)) << "users of a sole writer are active, too";
  EXPECT_FALSE(reader.ChangeOpenType(kOpenForEditing));
  // The sole writer has to step back first; only then can the reader get write access, which the
  // final write proves.
  EXPECT_TRUE(file.ChangeOpenType(kOpenForEditing));
  EXPECT_TRUE(reader.ChangeOpenType(kOpenForEditing));
  reader.WritePage(2, MakePage(1).data());
}

// ---- The page cache

TEST_F(PageFileTest, CacheDropsPagesThatOthersChanged) {
  Create(600);
  CachedPageFile mine;
  mine.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  for (uint32_t i = 2; i < 600; ++i) mine.GetPage(i);
  PageFile other;
  other.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  // Every page on disk now holds 77, so any other value read later must come from the cache.
  for (uint32_t i = 2; i < 600; ++i) other.WritePage(i, MakePage(77, 2).data());
  // The version in the header is unchanged, so the new pages still count as an unfinished save.
  EXPECT_FALSE(mine.FlushCache());
  TransData data = other.GetTransData();
  data.version = 2;
  // Pages share 256 stamps by their number modulo 256. Page 300 uses stamp 44, together with pages
  // 44 and 556, so exactly these three must be read again.
  data.stamps[300 % 256] = 2;
  other.SetTransData(data);
  // A changed header alone has no effect on cached pages before FlushCache is called; 300 is
  // stored as the byte 44.
  EXPECT_EQ(mine.GetPage(300).Bytes()[9], static_cast<uint8_t>(300));
  EXPECT_TRUE(mine.FlushCache());
  for (uint32_t i = 2; i < 600; ++i) {
    ASSERT_EQ(mine.GetPage(i).Bytes()[9], i % 256 == 44 ? 77 : static_cast<uint8_t>(i)) << i;
  }
}

// A backup was copied over the file, and somebody has saved since. The version is the same as before.
TEST_F(PageFileTest, CacheRecognizesPagesOfOtherSave) {
  Create();
  CachedPageFile mine;
  mine.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  mine.GetPage(9);
  PageFile other;
  other.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  other.WritePage(9, MakePage(77, 2).data());
  EXPECT_FALSE(mine.HasPagesOfOtherSave()) << "this save isn't finished yet";
  // The page now carries version 1, which is the current one, but differs from the cached page.
  // The version number alone could not reveal this.
  other.WritePage(9, MakePage(77, 1).data());
  EXPECT_TRUE(mine.HasPagesOfOtherSave());
  EXPECT_TRUE(mine.FlushCache());
  EXPECT_EQ(mine.GetPage(9).Bytes()[9], 77);
  EXPECT_FALSE(mine.HasPagesOfOtherSave());
  FileData data = other.GetFileData();
  // With nine pages, 8 is the last valid number, so the cached page 9 is now outside the file.
  data.pageCount = 9;
  other.SetFileData(data);
  EXPECT_FALSE(mine.HasPagesOfOtherSave()) << "nobody reads pages behind the end of the file any more";
}

TEST_F(PageFileTest, SaveBecomesVisibleWhenItCanNoLongerBeUndone) {
  Create();
  CachedPageFile mine;
  mine.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  PageFile other;
  other.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  // The table object works directly on the buffer of the page, so writing the page back stores the
  // changed name and state.
  const auto setState = [&other](uint8_t state) {
    Page page;
    other.ReadUserTable(page.data());
    ActiveUserTable users(page.data());
    users.SetName(5, "Ben");
    users.SetState(5, state);
    other.WritePage(kUserTablePage, page.data());
  };
  TransData data = other.GetTransData();
  data.version = 2;
  other.WriteFirstTransData(data);
  // The first copy already says version 2, but the second still says 1. In both of these states
  // the save can still be undone, so readers must stay at version 1.
  for (const uint8_t state : {kUserSaving, kUserUndone}) {
    setState(state);
    EXPECT_FALSE(mine.FlushCache());
  }
  EXPECT_EQ(mine.GetVersion(), 1u);
  other.WriteSecondTransData(data);
  EXPECT_TRUE(mine.FlushCache());

  // After a power loss, the second copy may be older than the first, although the save is complete.
  setState(kUserQueued);
  data.version = 3;
  // Only the first copy gets version 3. As no user is in the saving or undone state any more, it
  // is accepted although the second copy still says 2.
  other.WriteFirstTransData(data);
  EXPECT_TRUE(mine.FlushCache());
  EXPECT_EQ(mine.GetVersion(), 3u);
}

// Change stamps contain only the lower 16 bits of the version. Therefore, the same stamp is used again after
// 65,536 saves.
TEST_F(PageFileTest, CacheHandlesWraparoundOfChangeStamps) {
  struct Case {
    uint32_t changed, seen, changedAgain, now;
  };
  // 65543 is 65536 + 7 and 131079 is 2 * 65536 + 7, so all four cases end with the same stamp 7 as
  // before. In the first three, the page has changed again and must be dropped. In the last, the
  // next version with stamp 7 would be 65543, which is after the current 65542, so the cached page
  // is still valid.
  for (const Case& each : {Case{7, 7, 65543, 65543}, Case{7, 60000, 65543, 65600}, Case{7, 8, 131079, 140000},
                           Case{7, 8, 7, 65542}}) {
    SCOPED_TRACE(each.seen);
    Create(20);
    PageFile other;
    other.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
    const auto save = [&other](uint32_t version, uint32_t changed) {
      TransData data = other.GetTransData();
      data.version = version;
      data.stamps[9] = static_cast<uint16_t>(changed);
      other.SetTransData(data);
    };
    save(each.seen, each.changed);
    CachedPageFile mine;
    mine.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
    ASSERT_EQ(mine.GetPage(9).Bytes()[9], 9);
    other.WritePage(9, MakePage(77, each.changedAgain).data());
    save(each.now, each.changedAgain);
    ASSERT_TRUE(mine.FlushCache());
    // In the last case the page on disk holds 77 as well, so getting 9 proves that the cached page
    // was kept.
    EXPECT_EQ(mine.GetPage(9).Bytes()[9], each.changedAgain == each.changed ? 9 : 77);
  }
}

TEST_F(PageFileTest, PrefetchSkipsDamagedAndUnfinishedPages) {
  Create(100);
  PageFile other;
  other.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  other.WritePage(20, MakePage(77, 2).data());  // belongs to a save that is undone below
  OverwriteBytes(30 * kPageSize + 500, "xyz");
  CachedPageFile mine;
  mine.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  // Reading in ascending order invites the cache to read ahead, up to the two bad pages and
  // beyond.
  for (uint32_t i = 2; i < 20; ++i) ASSERT_EQ(mine.GetPage(i).Bytes()[9], i);
  // The save is undone by writing the old page back. If the cache had kept the unfinished page
  // while reading ahead, the loop below would get 77.
  other.WritePage(20, MakePage(20).data());
  for (uint32_t i = 20; i < 100; ++i) {
    // The damage must be reported when page 30 itself is requested, and must not affect its
    // neighbours.
    if (i == 30)
      EXPECT_THROW(mine.GetPage(i), common::CException);
    else
      ASSERT_EQ(mine.GetPage(i).Bytes()[9], i);
  }
}

TEST_F(PageFileTest, LogsOldImagesOfChangedPages) {
  Create();
  CachedPageFile file;
  file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
  CBackupFile backup;
  backup.Create("Law.???", {file.GetIdentity(), 2}, {kInfobaseName, [](uint8_t) { return false; }, [] {}});
  PageOwner owner(PageKind::kWork);
  file.GetPage(4);
  for (uint32_t number : {4u, 5u}) {  // page 4 is already in the cache, page 5 is not
    PageLock page = file.GetPageForWriting(number, owner, &backup);
    EXPECT_EQ(owner.Find(number), page.Id());
    page.Bytes()[9] = 99;
    // The page for writing is separate from the one that readers get, so the change stays
    // invisible until WritePage is called.
    EXPECT_EQ(file.GetPage(number).Bytes()[9], number);
    file.WritePage(number, page.Bytes());
    EXPECT_EQ(file.GetPage(number).Bytes()[9], 99);
  }
  std::string logged;
  backup.Read(CBackupFile::kFirstRecord, 10, 0, 15, [&](const CBackupFile::Record& record) {
    const size_t offset = record.number * kPageSize;
    // A record counts as old if byte 9 still holds the page number instead of 99. The joined text
    // also proves that each page was logged once and in order.
    logged += std::to_string(record.number) + (record.data[9] == record.number ? "old " : "new ");
    EXPECT_NE(ReadBytes(offset, kPageSize), std::string(record.data.begin(), record.data.end()));
  });
  EXPECT_EQ(logged, "4old 5old ");
}

}  // namespace
}  // namespace storage
