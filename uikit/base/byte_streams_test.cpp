#include "uikit/base/byte_streams.h"

#include "platform/test_folder.h"

namespace uikit {
namespace {

using StreamTest = platform::TestFolder;

TEST_F(StreamTest, MemoryAndFileStreamsCanGrowAndBeTruncated) {
  const StreamPtr streams[] = {ZRCreateMStream(), ZRCreateFileStream("file")};
  for (const StreamPtr& stream : streams) {
    ASSERT_TRUE(ZRWriteString(stream.get(), "abc"));
    EXPECT_EQ(stream->Seek(-1, kSeekCurrent), 6u);
    EXPECT_EQ(stream->Write("CDE", 3), 3u);
    EXPECT_EQ(stream->Seek(-1, kSeekEnd), 8u);
    EXPECT_TRUE(stream->SetSize());
    EXPECT_EQ(stream->GetSize(), 8u);

    std::string text(20, 0);
    stream->Seek(0, kSeekStart);
    text.resize(stream->Read(text.data(), 20));
    EXPECT_EQ(text, std::string("\3\0\0\0abCD", 8));
    stream->Seek(0, kSeekStart);
    EXPECT_FALSE(ZRReadString(stream.get(), &text, 2));
    EXPECT_EQ(stream->Seek(-4, kSeekCurrent), 0u);
    EXPECT_TRUE(ZRReadString(stream.get(), &text, 3));
    EXPECT_EQ(text, "abC");
    EXPECT_FALSE(ZRReadString(stream.get(), &text, 3));
  }
  EXPECT_EQ(streams[0]->Seek(700, kSeekStart), 8u);
  EXPECT_EQ(streams[0]->Seek(-700, kSeekCurrent), 0u);
  EXPECT_EQ(streams[1]->Seek(-700, kSeekCurrent), kSeekFailed);
  EXPECT_FALSE(ZROpenFileStream("file"));  // the file is still open, and nobody else can open it
  EXPECT_FALSE(ZROpenFileStream("missing"));
}

}  // namespace
}  // namespace uikit
