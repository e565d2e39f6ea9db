/*
 * Checks the stream functions against memory blocks, constant data and real files in a test
 * folder. Most steps build on the state left by the previous one, such as the contents of a block
 * or the stream's position, so their order matters. Failures are expected as return values, not as
 * exceptions.
 */
#include <gmock/gmock.h>

#include <fstream>

#include "handlers/image_types/binary_stream_reading.h"
#include "platform/test_folder.h"

namespace handlers {
namespace {

using namespace std::string_view_literals;
using testing::ElementsAre;
using Streams = platform::TestFolder;

TEST_F(Streams, MemoryMarksItsEndAndGrowsOnlyIfAllowed) {
  std::vector<uint8_t> block{9, 9};
  ImsOpenInfo info{.memory = &block, .growth = 16};
  auto stream = imsOpen("", &info, kImsCreating | kImsWriting);
  EXPECT_EQ(imsWrite(stream.get(), "ab\0", 3), 3);
  EXPECT_EQ(imsClose(std::move(stream)), 0);
  stream = imsOpen("", &info, kImsReading);
  EXPECT_EQ(imsSeek(stream.get(), 0, kFromEnd), 3);
  EXPECT_EQ(stream->ReadAt(0, 9), "ab\0"sv);

  block.resize(4);
  info.growth = 0;
  stream = imsOpen("", &info, kImsWriting);
  // Five bytes don't fit in the block of four, which may not grow. The refused write leaves the
  // position unchanged, so the next four bytes still fit exactly. Closing then fails although that
  // write succeeded, so callers must check both results.
  EXPECT_EQ(imsWrite(stream.get(), "12345", 5), -1);
  EXPECT_EQ(imsWrite(stream.get(), "1234", 4), 4);
  EXPECT_EQ(imsClose(std::move(stream)), -1);
}

TEST_F(Streams, CopiesFileCompletelyOrFails) {
  std::ofstream("a") << std::string(5000, 'x');
  EXPECT_EQ(imsCopy("a", "b"), 0);
  // These fail because of identical paths, a missing source, a missing folder and a device that is
  // always full. The second pair must leave the existing "b" intact, since its 5000 bytes are
  // measured below.
  for (const auto& [source, target] :
       {std::pair{"a", "a"}, {"none", "b"}, {"a", "none/b"}, {"a", "/dev/full"}})
    EXPECT_EQ(imsCopy(source, target), -1) << source << ' ' << target;
  auto copy = imsOpen("b", nullptr, kImsReading);
  EXPECT_EQ(imsSeek(copy.get(), -1, kFromEnd), 4999);
  // From 4999, two more bytes would lead to 5001, which is past the end.
  EXPECT_EQ(imsSeek(copy.get(), 2, kFromHere), -1);
  copy.reset();
  EXPECT_TRUE(imsAsk("b", nullptr, kImsDeleting));
  EXPECT_FALSE(imsAsk("b", nullptr, kImsAskingExists));
}

TEST_F(Streams, ReadsValuesInDataFormatAndAlignsStructures) {
  auto stream = ImsStream::FromMemory("\x12\x34\0\1\x80\0!"sv);
  imsSetDataFormat(stream.get(), 1, 1);
  uint16_t word;
  float real;
  EXPECT_TRUE(imsReadShort(stream.get(), &word, 1) == 1 && word == 0x1234);
  // The bytes 00 01 80 00 are a fixed-point number: 1 + 0x8000 / 0x10000 = 1.5. After it only "!"
  // remains, too little for another short.
  EXPECT_TRUE(imsReadFloat(stream.get(), &real, 1) == 1 && real == 1.5);
  EXPECT_EQ(imsReadShort(stream.get(), &word, 1), 0);

  const std::tuple<const char*, int, std::string_view> cases[] = {
      {"CL", 2, "a\0\0\0bcdef\0\0\0ghij"sv},
      {"c(S|L|D)C", 1, "a\0\0\0\0\0\0\0????b\0\0\0"sv},
      {"C{CS}[2C]C", 1, "a\0b\0cd??e\0"sv},
      {"Cx", 0, "a"},
      {"11C", 0, "abcdefghij"}};
  for (const auto& [descriptor, answer, expected] : cases) {
    // The question marks reveal which bytes are left untouched, and the extra one at the end
    // reveals writing past the records.
    std::string records(expected.size() + 1, '?');
    EXPECT_EQ(imsReadStruct(ImsStream::FromMemory("abcdefghij").get(), descriptor, records.data(),
                            std::max(answer, 1)),
              answer)
        << descriptor;
    EXPECT_EQ(records, std::string(expected) + '?') << descriptor;
  }
}

TEST_F(Streams, RecognizesThreeTypesOfLineBreaks) {
  const auto stream = ImsStream::FromMemory("ab\r\n\rc\nde");
  EXPECT_EQ(imsGetLineFormat(stream.get()), kImsReturnAndFeed);
  std::vector<std::pair<int64_t, std::string>> lines;
  for (char line[8]; lines.size() < 4;) {
    const int64_t length = imsReadLine(stream.get(), line, sizeof line);
    lines.emplace_back(length, line);
  }
  using testing::Pair;
  // The last line has no line break, so its length is reported as -1, but its text is still
  // delivered.
  EXPECT_THAT(lines, ElementsAre(Pair(2, "ab"), Pair(0, ""), Pair(1, "c"), Pair(-1, "de")));
}

}  // namespace
}  // namespace handlers
