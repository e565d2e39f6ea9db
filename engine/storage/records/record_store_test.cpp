/*
 * Checks the record store and its streams against byte vectors held in memory. Random operations
 * come from fixed seeds, so a failing run can be repeated. The larger tests change records, have a
 * `BtreeChecker` look at the pages and compare the bytes, while fixed cases cover the splitting of
 * records, readers of deleted records and unfinished writers. One test damages pages on purpose
 * and accepts an exception as a result.
 */
#include "engine/storage/records/record_store.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "common/exception.h"
#include "engine/storage/records/free_space_lists.h"
#include "engine/storage/records/partial_record_in_page.h"
#include "engine/storage/records/record_stream.h"
#include "engine/storage/records/test_pages.h"

namespace storage {
namespace {

using Content = std::vector<uint8_t>;
using Random = std::mt19937;
using testing::ElementsAre;

constexpr VSTREAM_PARTITION kText = VSTREAM_PARTITION::kRecordText;

// The bounds are inclusive: `Pick(random, 4)` has five possible results, and `Pick(random, 1)` is
// a coin toss. To pick an index, pass the size minus 1; the container must not be empty, or the
// subtraction wraps around.
size_t Pick(Random& random, size_t max) {
  return std::uniform_int_distribution<size_t>(0, max)(random);
}

// Returns a random record. Most are short, many have a length near the limits at which records are split, and
// some are long.
Content RandomRecord(Random& random) {
  constexpr size_t kMaxLengths[] = {3, 30, 600, 4100, 20000};
  size_t length = Pick(random, kMaxLengths[Pick(random, 4)]);
  // One record in five gets a length from 4050 to 4090 instead. This range surrounds 4074, the
  // largest length that `SplitsLongRecordsConsistently` expects in a single block.
  if (Pick(random, 4) == 0) length = 4050 + Pick(random, 40);
  Content record(length);
  for (uint8_t& byte : record) byte = static_cast<uint8_t>(random());
  return record;
}

std::vector<size_t> GetBlockSizes(CTransaction& pages, VHANDLE record) {
  std::vector<size_t> sizes;
  for (RecordBlock block = RecordBlock::First(pages, record);; block = block.Next()) {
    sizes.push_back(block.Data().size());
    if (!block.HasNext()) return sizes;
  }
}

// Returns the positions of some blocks, as a caller could know them after reading the record.
std::vector<BlockPosition> GetSomeBlocks(Random& random, const CVRTLSession& session, VHANDLE record) {
  std::vector<BlockPosition> known;
  CReadBlob in(session, record);
  size_t at = 0;
  for (common::Bytes piece = in.ReadChunk(); !piece.empty(); piece = in.ReadChunk()) {
    // `at` is raised only after this line, so here it is still the offset at which the block
    // starts. Only `ReadChunk` moves the reader, so each piece is the whole data of one block.
    if (Pick(random, 2)) known.push_back({in.GetCurrentBlock(), at});
    at += piece.size();
  }
  return known;
}

struct RecordStoreTest : testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(, RecordStoreTest, testing::Bool(),
                         [](const auto& info) { return info.param ? "WhileCreating" : "Later"; });

TEST_P(RecordStoreTest, KeepsEveryRecordThroughRandomChanges) {
  for (uint32_t seed = 1; seed <= 6; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    TestPages pages(GetParam());
    std::map<std::pair<uint32_t, uint16_t>, std::pair<VSTREAM_PARTITION, Content>> stored;
    auto keep = [&](const CVRTLSession& session, VHANDLE at, const Content& record) {
      EXPECT_TRUE(stored.try_emplace({at.page, at.slot}, session.GetPartition(), record).second);
    };
    for (int step = 0; step < 500 && !HasFailure(); ++step) {
      CVRTLSession session(pages, static_cast<VSTREAM_PARTITION>(Pick(random, 2)));
      size_t choice = Pick(random, 99);
      if (choice < 45 && !stored.empty()) {
        auto record = std::next(stored.begin(), Pick(random, stored.size() - 1));
        CVRTLSession(pages, record->second.first).Free({record->first.first, record->first.second});
        stored.erase(record);
      } else if (choice < 60 && !stored.empty()) {
        // Replace parts of a record.
        auto record = std::next(stored.begin(), Pick(random, stored.size() - 1));
        auto [partition, content] = record->second;
        std::vector<ByteRangeReplacement> changes;
        for (size_t at = 0, count = 1 + Pick(random, 3); count > 0; --count) {
          at += Pick(random, content.size() - at);
          // Dividing by the number of changes still to make, including this one, leaves bytes for
          // the later ones: with 60 bytes left and 2 changes to go, at most 30 are removed. Moving
          // `at` past them keeps the changes sorted and free of overlaps.
          const size_t removed = Pick(random, (content.size() - at) / count);
          changes.push_back({at, removed, Pick(random, 1) ? RandomRecord(random) : Content(Pick(random, 9))});
          at += removed;
        }
        changes.back().inserted.push_back('!');  // so that the record doesn't become empty
        const VHANDLE before{record->first.first, record->first.second};
        const CVRTLSession owner(pages, partition);
        const VHANDLE now = owner.Replace(before, changes, GetSomeBlocks(random, owner, before));
        // The offsets refer to the unchanged record, so the expected content is edited from the
        // last change to the first. Going forward, inserting 5 bytes at offset 2 would shift a
        // later change from offset 10 to 15.
        for (auto change = changes.rbegin(); change != changes.rend(); ++change) {
          const auto place = content.erase(content.begin() + change->offset, content.begin() + change->End());
          content.insert(place, change->inserted.begin(), change->inserted.end());
        }
        // The old entry must go first: if the new handle equals the old one, `keep` would
        // otherwise report a duplicate.
        stored.erase(record);
        keep(CVRTLSession(pages, partition), now, content);
      } else if (choice < 95) {
        Content record = RandomRecord(random);
        keep(session, session.Alloc(record), record);
      } else {
        Reservation reservation(session);
        for (size_t i = Pick(random, 20); i > 0; --i) {
          const Content record = RandomRecord(random);
          keep(session, reservation.Store(record), record);
        }
        reservation.FinishReservation();
      }
      if (step == 400) FreeSpaceLists(pages).SplitListsBySize();

      BtreeChecker checker(pages);
      for (const auto& [at, record] : stored) checker.CheckRecord(record.first, {at.first, at.second});
      checker.CheckRecordStore();
      pages.ExpectValid(checker);
      // The checker looks at the pages after each step, but the bytes of the records are compared
      // only at steps 0, 20, 40 and so on.
      if (step % 20) continue;
      for (const auto& [at, record] : stored)
        ASSERT_EQ(CVRTLSession(pages, record.first).Read({at.first, at.second}), record.second);
    }
    for (const auto& [at, record] : stored) CVRTLSession(pages, record.first).Free({at.first, at.second});
    EXPECT_EQ(pages.GetLivePages().size(), 1u) << "only the page of the lists stays";
  }
}

// A record of up to 4074 bytes fills one block. In longer ones, each link to a neighbour takes 6
// bytes: the first and the last block hold up to 4068 bytes, and those between, with two links,
// 4062. So 8137 bytes become 4068, 4062 and 7. `Alloc`, a reservation and a writer fed byte by
// byte must split alike.
TEST(RecordStore, SplitsLongRecordsConsistently) {
  struct {
    size_t length;
    std::vector<size_t> blocks;
  } cases[] = {{0, {0}},
               {4074, {4074}},
               {4075, {4068, 7}},
               {4096, {4068, 28}},
               {4068 + 4068, {4068, 4068}},
               {4068 + 4069, {4068, 4062, 7}}};
  for (const auto& [length, blocks] : cases) {
    SCOPED_TRACE(length);
    TestPages pages;
    CVRTLSession session(pages, kText);
    Content record(length, 'x');
    EXPECT_EQ(GetBlockSizes(pages, session.Alloc(record)), blocks);
    Reservation reservation(session);
    EXPECT_EQ(GetBlockSizes(pages, reservation.Store(record)), blocks);
    CReadWriteBlob writer(session);
    for (uint8_t byte : record) writer.Write(byte);
    EXPECT_EQ(GetBlockSizes(pages, writer.Flush()), blocks);
  }
}

TEST(RecordStore, ReaderCanFinishDeletedRecord) {
  TestPages pages;
  CVRTLSession session(pages, kText);
  Content record(3000, 'x');
  VHANDLE at = session.Alloc(record), other = session.Alloc(Content(500, 'y'));
  {
    // The 3000 bytes are in a single block, so the reader already holds the page it needs and has
    // no further block to fetch after the deletion.
    CReadBlob reader(session, at);
    session.Free(at);
    // This record could go into the space that was just freed. The reader must return the old
    // bytes all the same.
    session.Alloc(Content(400, 'z'));
    Content read(3000);
    EXPECT_EQ(reader.Read(read.data(), read.size()), 3000u);
    EXPECT_EQ(read, record);
  }
  EXPECT_THROW(session.Free(at), common::CException) << "freed already";
  EXPECT_EQ(session.Read(other), Content(500, 'y'));
}

// Even if pages are damaged, every operation ends with a result or an exception.
TEST(RecordStore, SurvivesDamagedPages) {
  for (uint32_t seed = 1; seed <= 3000; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    TestPages pages(seed % 2);
    CVRTLSession session(pages, kText);
    std::vector<VHANDLE> records;
    for (int i = 0; i < 12; ++i) records.push_back(session.Alloc(RandomRecord(random)));
    // The deleted record's handle stays in `records`, so the loop below also uses a handle that is
    // no longer valid.
    session.Free(records.front());
    std::vector<uint32_t> live(pages.GetLivePages().begin(), pages.GetLivePages().end());
    for (int i = 0; i < 3; ++i) {
      PageHandle page = pages.GetPage(live[Pick(random, live.size() - 1)], Intent::kWrite);
      // Damages one byte at offset 8 to 48. The new value is random or the low byte of a live
      // page's number, so a damaged link can also lead to an existing page.
      size_t at = 8 + Pick(random, 40);
      page.WritableBytes()[at] =
          static_cast<uint8_t>(Pick(random, 1) ? random() : live[Pick(random, live.size() - 1)]);
    }
    for (VHANDLE record : records) {
      try {
        session.Read(record);
        CReadBlob reader(session, record);
        reader.SeekForward(SIZE_MAX);
        reader.SeekBackward(SIZE_MAX);
        if (Pick(random, 1)) session.Alloc(RandomRecord(random));
        session.Free(record);
      } catch (const common::CException& error) {
        EXPECT_EQ(error.GetCode(), 1);
      }
    }
    // The checker runs on the damaged pages too. Its findings aren't evaluated, as errors are
    // expected here; it only has to come to an end.
    BtreeChecker checker(pages);
    for (VHANDLE record : records) checker.CheckRecord(kText, record);
    checker.CheckRecordStore();
  }
}

TEST(RecordStream, ReadsForwardAndBackwardLikeArray) {
  Random random(7);
  TestPages pages;
  CVRTLSession session(pages, kText);
  Content plain;
  for (int i = 0; i < 3; ++i) {
    Content more = RandomRecord(random);
    plain.insert(plain.end(), more.begin(), more.end());
  }
  // 9000 bytes don't fit into two blocks, which hold 8136 at most, so at least one block has
  // neighbours on both sides.
  plain.resize(plain.size() + 9000, 'x');
  CReadWriteBlob writer(session);
  writer.Write(plain);
  VHANDLE record = writer.Flush();
  // The copy is in `kOldText` but is read through the session of `kText`: `Read` is expected to
  // find it by its handle alone.
  EXPECT_EQ(session.Read(CopyBlob(session, record, CVRTLSession(pages, VSTREAM_PARTITION::kOldText))), plain);

  CReadBlob reader(session, record);
  EXPECT_EQ(reader.Size(), plain.size());
  size_t at = 0;
  for (int step = 0; step < 20000; ++step) {
    size_t count = Pick(random, Pick(random, 1) ? 3 : 5000);
    uint8_t byte;
    switch (Pick(random, 4)) {
      case 0: {
        Content read(count), expected(plain.begin() + at, plain.begin() + std::min(at + count, plain.size()));
        read.resize(reader.Read(read.data(), count));
        ASSERT_EQ(read, expected);
        at += expected.size();
        break;
      }
      case 1:
        ASSERT_EQ(reader.ReadForward(byte), at < plain.size());
        if (at < plain.size()) {
          ASSERT_EQ(byte, plain[at++]);
        }
        break;
      case 2:
        ASSERT_EQ(reader.ReadBackward(byte), at > 0);
        if (at) {
          ASSERT_EQ(byte, plain[--at]);
        }
        break;
      case 3:
        ASSERT_EQ(reader.SeekForward(count), std::min(count, plain.size() - at));
        at = std::min(at + count, plain.size());
        break;
      case 4:
        ASSERT_EQ(reader.SeekBackward(count), std::min(count, at));
        at -= std::min(count, at);
        break;
    }
  }
}

TEST(RecordStream, ReadsNumbersForwardAndBackward) {
  TestPages pages;
  CVRTLSession session(pages, kText);
  CReadWriteBlob writer(session);
  std::vector<uint32_t> numbers;
  // Two of three numbers are small and take one or two bytes. The others wrap around at 2^32 and
  // mostly take five, so that short and long numbers are mixed.
  for (uint32_t i = 0; i < 5000; ++i) numbers.push_back(i % 3 ? i : 0x9E3779B9u * i);
  for (uint32_t number : numbers) writer.WriteNumber(number);
  CReadBlob reader(session, writer.Flush());
  uint32_t read;
  for (uint32_t number : numbers) {
    ASSERT_TRUE(reader.ReadForward(read));
    ASSERT_EQ(read, number);
  }
  EXPECT_FALSE(reader.ReadForward(read));
  for (size_t i = numbers.size(); i--;) {
    ASSERT_TRUE(reader.ReadBackward(read));
    ASSERT_EQ(read, numbers[i]);
  }
  EXPECT_FALSE(reader.ReadBackward(read));
}

TEST(RecordStream, DeletesUnfinishedRecord) {
  TestPages pages;
  {
    CReadWriteBlob writer(CVRTLSession(pages, kText));
    writer.Write(Content(30000, 'x'));
    // By now 7 blocks are stored, with 4068 + 6 * 4062 = 28440 bytes, and the other 1560 are still
    // in the buffer. Without `Flush`, the destructor has to delete the blocks.
    EXPECT_GT(pages.GetLivePages().size(), 5u);
  }
  EXPECT_EQ(pages.GetLivePages().size(), 1u);
}

}  // namespace
}  // namespace storage
