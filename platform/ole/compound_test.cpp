/*
 * Checks compound files by round trips, against the gsf tool, with a file laid out by hand, and
 * with deliberate damage. A StorageTree goes through WriteCompoundFile to bytes, and
 * ReadCompoundFile has to give back an equal tree or refuse. The tests that patch single fields
 * with SetNumber rely on the order in which the writer lays out its sectors: the stream, then the
 * directory, then the table. Random input comes from fixed seeds, so a failure can be repeated.
 */
#include <gtest/gtest.h>

#include <random>

#include "common/byte_reader_and_writer.h"
#include "platform/ole/storage.h"
#include "platform/test_folder.h"

namespace ole {
namespace {

using CompoundTest = platform::TestFolder;
using common::StoreLittleEndian;

// The content repeats after a prime number of bytes, so that sectors in the wrong order are detected.
std::string Noise(size_t size) {
  std::minstd_rand random(size + 1);
  std::string bytes(std::min<size_t>(size, 65521), '\0');
  // The pattern's length is a multiple of 65521 after each doubling, so the period survives until
  // the final cut to size.
  for (char& byte : bytes) byte = static_cast<char>(random() >> 8);
  while (bytes.size() < size) bytes += bytes;
  return bytes.substr(0, size);
}

StorageTree RandomTree(std::mt19937& random, int depth) {
  // The sizes lie around the edges of a mini sector (64) and of the cutoff (4096), where a stream
  // moves from mini sectors to ordinary ones.
  constexpr size_t kSizes[] = {0, 1, 63, 64, 65, 512, 4095, 4096, 4097, 9000};
  StorageTree tree;
  for (uint8_t& byte : tree.classId) byte = static_cast<uint8_t>(random());
  for (size_t left = random() % 12; left > 0; --left)
    tree.SetStream("\1aB\xE4"[random() % 4] + std::to_string(random() % 200), Noise(kSizes[random() % 10]));
  for (StorageTree& child : tree.children) {
    // About a quarter of the streams are turned into storages; at depth 0 all stay streams, which
    // ends the recursion.
    if (depth == 0 || random() % 4 != 0) continue;
    // The assignment below replaces the whole child including its name, so the name is kept and
    // put back. Siblings thus keep their names and their order.
    const std::u16string name = child.name;
    child = RandomTree(random, depth - 1);
    child.name = name;
  }
  return tree;
}

// The type of the value decides how many bytes are overwritten, so callers name it where a literal
// would give the wrong width. Only the first byte's offset is checked, by at().
template <class Word>
void SetNumber(std::string& bytes, size_t offset, Word value) {
  StoreLittleEndian(reinterpret_cast<uint8_t*>(&bytes.at(offset)), value);
}

TEST_F(CompoundTest, WritesAndReadsAnyTree) {
  for (uint32_t seed = 0; seed < 40; ++seed) {
    std::mt19937 random(seed);
    const StorageTree tree = RandomTree(random, 2);
    EXPECT_TRUE(ReadCompoundFile(*WriteCompoundFile(tree)) == tree) << seed;
  }
  StorageTree tree;
  // 32 characters and the zero take 66 bytes in UTF-16, but the name field has 64, so 31
  // characters are the most that fit.
  tree.SetStream(std::string(32, 'n'), "");
  EXPECT_FALSE(WriteCompoundFile(tree));
}

// The longest stream is large enough to require two index sectors.
TEST_F(CompoundTest, IsCompatibleWithGsf) {
  if (std::system("command -v gsf >/dev/null") != 0) GTEST_SKIP() << "gsf is not installed";
  StorageTree tree;
  std::string names;
  // 16,000,000 bytes fill 31250 sectors, which need at least 245 table sectors of 128 numbers
  // each. The header lists 109 of them, and the remaining 136 exceed the 127 that one index sector
  // holds beside its link.
  for (const size_t size : {0, 70, 4095, 4096, 16'000'000}) {
    const std::string name = "s" + std::to_string(size);
    tree.SetStream(name, Noise(size));
    ASSERT_TRUE(WriteFile(name, *tree.FindStream(name)));
    names += " " + name;
  }
  ASSERT_TRUE(WriteFile("ours", *WriteCompoundFile(tree)));
  // The pipe's status is that of cmp, so the first stream that differs ends the loop with 1.
  EXPECT_EQ(std::system(("for n in" + names + "; do gsf cat ours $n | cmp - $n || exit 1; done").c_str()), 0);
  ASSERT_EQ(std::system(("gsf createole theirs" + names + " >/dev/null 2>&1").c_str()), 0);
  EXPECT_TRUE(ReadCompoundFile(*ReadFile("theirs")) == tree);
}

TEST_F(CompoundTest, ReadsLargeSectorsInAnyOrder) {
  StorageTree tree;
  tree.SetStream("a", Noise(5000));
  // Sector 0 contains the table, and sector 1 contains the directory. The stream begins in sector 3 and
  // continues in sector 2.
  const std::string small = *WriteCompoundFile(tree);
  // 5000 bytes take 10 sectors of 512, and the header takes the room of one more, so the directory
  // is at 11 * 512. A table full of 0xFF marks all sectors as free until the chains are entered.
  std::string file = small.substr(0, 512), table(4096, '\xFF'), directory = small.substr(11 * 512, 512);
  file.resize(4096);
  directory.resize(4096);
  // Offset 30 is the log2 of the sector size, 48 the directory's first sector and 76 the first
  // sector of the table.
  SetNumber<uint16_t>(file, 30, 12);
  SetNumber<uint32_t>(file, 48, 1);
  SetNumber<uint32_t>(file, 76, 0);
  // Entry 1 is the stream, and 116 is the offset of its first sector. The chain runs from 3 to 2
  // and ends there.
  SetNumber<uint32_t>(directory, 128 + 116, 3);
  for (const size_t sector : {1, 2}) SetNumber<uint32_t>(table, 4 * sector, 0xFFFFFFFE);
  SetNumber<uint32_t>(table, 4 * 3, 2);
  std::string tail = tree.FindStream("a")->substr(4096);
  tail.resize(4096);
  EXPECT_TRUE(ReadCompoundFile(file + table + directory + tail + tree.FindStream("a")->substr(0, 4096)) ==
              tree);
}

TEST_F(CompoundTest, ReadsStreamsPieceByPiece) {
  StorageTree inner{.name = u"ObjectPool", .classId = {7}};
  inner.SetStream("Text", "0123456789");
  ASSERT_TRUE(WriteFile("doc", *WriteCompoundFile({.children = {inner}})));
  ASSERT_TRUE(WriteFile("plain", "0123456789"));

  CStorage root, pool;
  EXPECT_EQ(root.Construct("missing"), kNotFound);
  EXPECT_EQ(root.Construct("plain"), kNotCompound);
  ASSERT_EQ(root.Construct("doc"), kOk);
  ASSERT_EQ(pool.Construct("OBJECTpool", &root), kOk);
  EXPECT_EQ(pool.GetClassId(), inner.classId);
  EXPECT_EQ(CStream().Construct("ObjectPool", &root), kNotFound);
  // The pool has to stay usable after its parent is closed.
  root.Close();
  ASSERT_EQ(pool.DumpToFile("object"), kOk);
  // The dumped storage is the root of its own file, and a root is read back without a name.
  inner.name.clear();
  EXPECT_TRUE(ReadCompoundFile(*ReadFile("object")) == inner);
  EXPECT_EQ(pool.DumpToFile("missing/object"), kFailed);

  for (const bool isPlain : {false, true}) {
    CStream stream, clone;
    ASSERT_EQ(isPlain ? stream.Construct("plain") : stream.Construct("text", &pool), kOk);
    // Three before the end of 10 bytes is 7. Four further would be 11, past the end, so that seek
    // has to fail without moving. After the EvenSeek calls the position is 8.
    EXPECT_EQ(stream.Seek(-3, kSeekEnd), kOk);
    EXPECT_EQ(stream.Seek(4, kSeekCurrent), kFailed);
    EXPECT_FALSE(stream.EvenSeek(1));
    EXPECT_TRUE(stream.EvenSeek(2));
    stream.Clone(clone);
    char buffer[] = "xxxx";
    uint32_t read = 0;
    // Only two bytes are left at 8: a short read still succeeds, reports 2 and fills the rest of
    // the buffer with zeros. The clone keeps its own position.
    EXPECT_EQ(stream.Read(buffer, 4, &read), kOk);
    EXPECT_EQ(read, 2u);
    EXPECT_EQ(std::string(buffer, 4), std::string("89\0\0", 4));
    EXPECT_EQ(clone.GetPosition(), 8u);
    EXPECT_EQ(stream.DumpToFile("part", 2, 11), kFailed);
    // The second number is the end of the range, not a length: 2 to 5 gives three bytes.
    EXPECT_EQ(stream.DumpToFile("part", 2, 5), kOk);
    EXPECT_EQ(ReadFile("part"), "234");
  }
}

TEST_F(CompoundTest, RejectsLoopsAndWrongSizes) {
  StorageTree tree;
  tree.SetStream("a", Noise(4096));
  const std::string intact = *WriteCompoundFile(tree);
  // The stream fills sectors 0 to 7, so the directory is sector 8 and the table sector 9, each one
  // sector further on in the file because of the header. Entry 0 is the root, hence the 128 for
  // the stream's entry.
  constexpr size_t kEntry = 9 * 512 + 128, kTable = 10 * 512;
  const std::pair<size_t, uint32_t> kChanges[] = {
      {kTable + 4, 0},           // the stream's chain is a loop
      {kTable + 4, 100},         // the stream's chain leads to a sector after the end of the file
      {kTable + 4 * 8, 8},       // the directory's chain is a loop
      {kEntry + 68, 1},          // an entry is its own sibling
      {kEntry + 72, 4},          // an entry has a sibling that doesn't exist
      {kEntry + 120, 4097},      // a stream is longer than its chain
      {kEntry + 120, INT32_MAX}  // a stream is longer than the file
  };
  for (const auto& [offset, value] : kChanges) {
    std::string bytes = intact;
    SetNumber(bytes, offset, value);
    EXPECT_FALSE(ReadCompoundFile(bytes)) << offset << " " << value;
  }
}

TEST_F(CompoundTest, HandlesTruncatedAndDamagedFiles) {
  // The variable sets the number of seeds; each seed always gets 100 rounds.
  const char* rounds = std::getenv("OLE_FUZZ_ROUNDS");
  for (int seed = 0; seed < (rounds ? std::atoi(rounds) : 12); ++seed) {
    std::mt19937 random(seed);
    const std::string intact = *WriteCompoundFile(RandomTree(random, 1));
    for (int round = 0; round < 100; ++round) {
      std::string bytes = intact;
      // Change the header, or the end of the file, which contains the directory and the tables.
      for (int i = 0; i < 3; ++i) {
        // Even a file without streams has a header, a directory sector and a table sector, 1536
        // bytes in all, so the subtraction can't go below 0.
        const size_t offset = random() % 3 == 0 ? random() % 80 : bytes.size() - 1 - random() % 1536;
        // Half of the new values are below 8, since small numbers are likely to pass as sectors or
        // entries and so get deeper into the reader.
        bytes[offset] = static_cast<char>(random() % 2 ? random() % 8 : random());
      }
      if (round % 8 == 0) bytes.resize(random() % bytes.size());
      // Damage may go unnoticed, for example in a stream's content, but any tree that is accepted
      // must survive being written and read again.
      if (const std::optional<StorageTree> tree = ReadCompoundFile(bytes)) {
        EXPECT_TRUE(ReadCompoundFile(*WriteCompoundFile(*tree)) == tree) << seed;
      }
    }
  }
}

}  // namespace
}  // namespace ole
