/*
 * Checks that stored texts survive a round trip, whole or split into arbitrary chunks, and that
 * the format itself stays fixed. Random texts go through `PackText` and `UnpackText` in each mode,
 * and through `TextPacker` and ChunkedTextDecompressor. Other tests compare exact compressed
 * bytes, vary how much of the seed is left out, and expect exceptions for cut or altered input.
 * The generators start from constants, so a failure repeats with the same index.
 */
#include "engine/storage/encoding/text_compression.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "engine/storage/encoding/chunked_text_decompressor.h"

namespace storage {
namespace {

using common::Bytes;
using Text = std::vector<uint8_t>;

Text FromHex(std::string_view hex) {
  Text bytes;
  for (size_t i = 0; i + 1 < hex.size(); i += 3)
    bytes.push_back(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  return bytes;
}

// Returns a random text that consists of common words, of only two letters, or of arbitrary bytes. Texts can
// be empty, or several times as long as the 4,096 bytes that copies can refer to.
Text RandomText(std::mt19937& random) {
  static constexpr std::string_view kWords[] = {"the ",   "of ",      "section ", "law ",
                                                "shall ", "\x80\xFF", "\0\0\0\0"};
  size_t size = random() % 3 ? random() % 300 : random() % 20000, kind = random() % 3;
  Text text;
  while (text.size() < size) {
    std::string_view word = kWords[random() % std::size(kWords)];
    if (kind == 0) text.insert(text.end(), word.begin(), word.end());
    if (kind == 1) text.push_back('a' + random() % 2);
    if (kind == 2) text.push_back(static_cast<uint8_t>(random()));
  }
  return text;
}

const std::string_view kCommon[] = {"the", "of", "and", "to", "a", "in", "shall", "section", "law"};

TEST(TextCompression, ReadsTextsCompressedByOtherPrograms) {
  // After the header come the characters A and I, then one copy of 11 bytes from distance 2. The
  // copy overlaps its own output, which gives 13 characters.
  Text text = ExpandText(FromHex("00 04 82 24 25 8F 80 7F "));
  EXPECT_EQ(std::string(text.begin(), text.end()), "AIAIAIAIAIAIA");
}

TEST(TextCompression, RestoresEveryText) {
  std::mt19937 random(1);
  TextSeed seed(MakeSeedText(kCommon));
  for (int i = 0; i < 300; ++i) {
    Text text = RandomText(random);
    for (TextMode mode : {TextMode::Plain, TextMode::Compressed, TextMode::WithSeed})
      for (LiteralCoding literals : {LiteralCoding::Plain, LiteralCoding::Compressed})
        ASSERT_EQ(UnpackText(mode, PackText(mode, text, literals, &seed), &seed), text) << i;
  }
  for (int i = 0; i < 30; ++i) {
    Text text, stored;
    TextPacker packer(LiteralCoding::Plain);
    const auto store = [&](Bytes bytes) { stored.insert(stored.end(), bytes.begin(), bytes.end()); };
    // The loop can end before the first chunk. `Finish` alone must then produce a complete empty
    // text.
    while (random() % 40) {
      const Text piece = RandomText(random);
      text.insert(text.end(), piece.begin(), piece.end());
      store(packer.Pack(piece));
    }
    store(packer.Finish());
    ASSERT_EQ(ExpandText(stored), text) << i;
    Text expanded;
    ChunkedTextDecompressor unpacker;
    const auto add = [&](Bytes bytes) { expanded.insert(expanded.end(), bytes.begin(), bytes.end()); };
    for (size_t at = 0, size; at < stored.size(); at += size) {
      // The size can be 0 or 1, so the decompressor can also get empty chunks and a header that is
      // split in two.
      size = std::min<size_t>(random() % 3 ? random() % 20 : random() % 9000, stored.size() - at);
      add(unpacker.Unpack(Bytes(stored).subspan(at, size)));
    }
    add(unpacker.Finish());
    ASSERT_EQ(expanded, text) << i;
  }
  // The 0 means that the whole compressed seed, end marker included, is shared and nothing follows
  // it.
  EXPECT_EQ(seed.Compress({}), Text{0});
  Text legal = MakeSeedText(kCommon);
  EXPECT_LT(seed.Compress(legal).size(), 30u) << "the seed is there to be copied from";
}

TEST(TextCompression, CompressedSeedNeverChanges) {
  static constexpr std::string_view kWords[] = {"the", "of"};
  Text text = MakeSeedText(kWords);
  EXPECT_EQ(std::string(text.end() - 8, text.end()), std::string("\0of the ", 8));
  TextSeed seed(text);
  EXPECT_EQ(Text(seed.GetCompressedSeed().begin(), seed.GetCompressedSeed().end()),
            FromHex("01 06 20 19 C0 3F 10 C0 3F 10 C0 3F 10 40 3E A0 D3 BC 42 B1 7D C0 3F "));

  // Compressing this text produces copies of all lengths, with short and long distances. Often, there are
  // several possible copies of the same length.
  uint32_t state = 1, sum = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    state = state * 1103515245 + 12345;
    // From position 601 on, about three of four bytes repeat one from 304 to 315 positions
    // earlier, as `state >> 28` is 4 to 15 whenever `state >> 30` isn't 0.
    text[i] = i > 600 && state >> 30 ? text[i - 300 - (state >> 28)] : "etaoin \n"[state >> 16 & 7];
  }
  TextSeed varied(text);
  for (uint8_t byte : varied.GetCompressedSeed()) sum = sum * 31 + byte;
  EXPECT_EQ(varied.GetCompressedSeed().size(), 1159u);
  EXPECT_EQ(sum, 2427975018u);
}

// Normally, a stored text leaves out the entire part that it shares with the compressed seed. It may also
// leave out less of this part, or nothing at all.
TEST(TextCompression, ReadsTextsThatLeaveOutAnyPartOfSeed) {
  TextSeed seed(MakeSeedText(kCommon));
  Text plain = MakeSeedText(kCommon), text{'t', 'h', 'e', ' ', 'l', 'a', 'w'};
  plain.insert(plain.end(), text.begin(), text.end());
  Text own = seed.Compress(text);
  Text whole(seed.GetCompressedSeed().begin(), seed.GetCompressedSeed().end() - own[0]);
  whole.insert(whole.end(), own.begin() + 1, own.end());
  // The first value of `cut` takes the direct path in `TextSeed::Expand`, larger ones the path
  // that expands the seed too. At the last value, nothing is left out, and even the header is
  // stored.
  for (size_t cut = own[0]; cut <= seed.GetCompressedSeed().size(); ++cut) {
    Text stored{static_cast<uint8_t>(cut)};
    stored.insert(stored.end(), whole.begin() + (seed.GetCompressedSeed().size() - cut), whole.end());
    ASSERT_EQ(seed.Expand(stored), text) << cut;
  }
}

TEST(TextCompression, NeverReturnsPartOfDamagedText) {
  std::mt19937 random(2);
  TextSeed seed(MakeSeedText(kCommon));
  Text text = RandomText(random), stored = CompressText(text, LiteralCoding::Compressed),
       seeded = seed.Compress(text);
  // The step is 1 below 50 bytes and then grows, so the header and the first tokens are cut at
  // each byte.
  for (size_t size = 0; size < stored.size(); size += 1 + size / 50) {
    const Bytes part = Bytes(stored).first(size);
    ChunkedTextDecompressor unpacker;
    EXPECT_THROW(ExpandText(part), common::CException) << size;
    // `Unpack` can't tell a cut text from one that continues, so the exception may come only from
    // `Finish`.
    EXPECT_THROW((unpacker.Unpack(part), unpacker.Finish()), common::CException) << size;
  }
  EXPECT_THROW(seed.Expand(Bytes(seeded).first(seeded.size() - 1)), common::CException);
  EXPECT_THROW(TextSeed(Text(2048, 'x')).Expand(seeded), common::CException) << "another seed";
  // The first bit after the header starts a copy while the text is still empty, so even distance 1
  // is too far.
  EXPECT_THROW(ExpandText(FromHex("00 06 01 01 01 01 ")), common::CException)
      << "copies from before the start";

  EXPECT_THROW(UnpackText(TextMode{3}, stored, &seed), common::CException) << "no such mode";

  for (int i = 0; i < 3000; ++i) {  // a changed bit causes a wrong text or an exception, but no crash
    Text& source = i % 2 ? stored : seeded;
    // Damages a fresh copy each time, so exactly one bit differs. The format has no checksum, so
    // the result isn't compared.
    Text damaged = source;
    damaged[random() % damaged.size()] ^= 1 << random() % 8;
    try {
      if (i % 2)
        ExpandText(damaged);
      else
        seed.Expand(damaged);
    } catch (const common::CException&) {
    }
  }
}

}  // namespace
}  // namespace storage
