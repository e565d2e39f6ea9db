/*
 * Checks the bitmap and metafile header functions with byte strings built in memory. `Samples`
 * combines the output of `Header` and `Noise` into small bitmaps, which one test compares with the
 * Netpbm tools and another truncates and damages. The random generator in `Noise` has a fixed seed
 * and is shared, so adding or reordering calls changes the bytes that later calls receive.
 */
#include "platform/bitmap.h"

#include <fstream>
#include <random>
#include <sstream>

#include "platform/little_endian_reader.h"
#include "platform/metafile_header.h"
#include "platform/test_folder.h"

namespace platform {
namespace {

using namespace std::string_literals;
using Bitmaps = TestFolder;

// The ten fields take 40 bytes, and the masks follow them directly. With `size` 40 the masks lie
// behind the header; with 108 they are part of it. A `size` below 40 changes only the size field,
// because the string isn't cut.
std::string Header(int width, int height, int depth, int compression = 0, int colors = 0, size_t size = 40,
                   std::initializer_list<int64_t> masks = {}) {
  std::string bytes;
  AppendLittleEndian<uint32_t>(
      &bytes, {static_cast<int64_t>(size), width, height, depth << 16 | 1, compression, 0, 0, 0, colors, 0});
  AppendLittleEndian<uint32_t>(&bytes, masks);
  bytes.resize(std::max(size, bytes.size()));
  return bytes;
}

std::string Noise(size_t count) {
  static std::mt19937 random(1);
  std::string bytes(count, '\0');
  for (char& byte : bytes) byte = static_cast<char>(random());
  return bytes;
}

// Returns bitmaps in various formats, each with 13 by 3 pixels.
std::vector<std::string> Samples() {
  // Both strings encode one row of 13 pixels as a run, literal pixels, another run and an
  // end-of-line code: 5 + 3 + 5 pixels in `rows8`, 5 + 5 + 3 in `rows4`.
  const std::string rows8 = "\x05\x07\0\x03\x01\x02\x03\0\x05\x09\0\0"s,
                    rows4 = "\x05\x7A\0\x05\x12\x34\x50\0\x03\x9C\0\0"s;
  // Without compression, the noise covers the color table, if there is one, and three rows padded
  // to 4 bytes. With 4 bits, 16 colors take 64 bytes, and 13 pixels take 7 bytes, padded to 8,
  // which makes 24.
  return {Header(13, 3, 1) + Noise(8 + 12),
          Header(13, 3, 2) + Noise(16 + 12),
          Header(13, 3, 4) + Noise(64 + 24),
          Header(13, -3, 8) + Noise(1024 + 48),
          Header(13, 3, 8, 0, 0, 124) + Noise(1024 + 48),
          Header(13, 3, 24, 0, 0, 108) + Noise(120),
          Header(13, 3, 32) + Noise(156),
          Header(13, 3, 32, 3, 0, 40, {0xFF0000, 0xFF00, 0xFF}) + Noise(156),
          Header(13, 3, 8, 1) + Noise(1024) + rows8 + rows8 + rows8 + "\0\1"s,
          Header(13, 3, 4, 2) + Noise(64) + rows4 + rows4 + rows4 + "\0\1"s,
          "\x0C\0\0\0\x0D\0\x03\0\x01\0\x04\0"s + Noise(48 + 24)};
}

TEST_F(Bitmaps, MatchIndependentDecoder) {
  for (const std::string& packed : Samples()) {
    SCOPED_TRACE(testing::PrintToString(packed.substr(0, 20)));
    std::ofstream("a.bmp") << *MakeBitmapFile(packed);
    // The last 117 bytes are 13 * 3 pixels with 3 bytes each, without the PPM header.
    ASSERT_EQ(system("bmptopnm -quiet a.bmp | ppmtoppm | pamdepth -quiet 255 | tail -c 117 > a.rgb"), 0);
    std::string ours;
    const Raster raster = DecodeBitmap(packed).value();
    for (const uint32_t pixel : raster.pixels)
      for (const int shift : {16, 8, 0}) ours += static_cast<char>(pixel >> shift);
    EXPECT_EQ(ours, (std::stringstream() << std::ifstream("a.rgb").rdbuf()).str());
    EXPECT_EQ(DecodeBitmap(EncodeBitmap(raster)), raster);
  }
}

TEST_F(Bitmaps, UseMasksForColorsAndOpacity) {
  const auto first = [](const std::string& packed) { return DecodeBitmap(packed)->pixels[0]; };
  EXPECT_EQ(first(Header(1, 1, 16) + "\x1F\x7C\0\0"s), 0xFFFF00FF);
  EXPECT_EQ(first(Header(1, 1, 16, 3, 1, 40, {0xF800, 0x7E0, 0x1F}) + "tabl\xE0\x07\0\0"s), 0xFF00FF00);
  // The pixel is 0x04030201, so these masks take red from 01, green from 03 and blue from 02.
  EXPECT_EQ(first(Header(1, 1, 32, 3, 0, 40, {0xFF, 0xFF0000, 0xFF00}) + "\1\2\3\4"), 0xFF010302);
  EXPECT_EQ(first(Header(1, 1, 32) + "\1\2\3\4"), 0xFF030201);
  EXPECT_EQ(first(Header(1, 1, 32, 3, 0, 108, {0xFF0000, 0xFF00, 0xFF, 0xFF000000}) + "\1\2\3\4"),
            0x04030201u);
}

TEST_F(Bitmaps, RemoveGapBeforePixels) {
  const auto packed = [](int offset, const std::string& rest) {
    std::string file = "BM";
    AppendLittleEndian<uint32_t>(&file, {0, 0, offset});
    return ExtractPackedBitmap(file + Header(1, 1, 1) + rest).value().substr(40);
  };
  // Both headers and two colors take 14 + 40 + 8 = 62 bytes. Offset 65 therefore leaves a gap of 3
  // bytes, 58 leaves room for only one color, and 20 points into the header.
  EXPECT_EQ(packed(65, "tabltablgapbits"), "tabltablbits");
  EXPECT_EQ(packed(58, "tablbits"), "tabl\0\0\0\0bits"s);
  EXPECT_EQ(packed(20, "tabltablbits"), "tabltablbits");
}

TEST_F(Bitmaps, RejectDamageOrSkipPixels) {
  for (const std::string& header :
       {Header(10001, 10000, 1), Header(1, INT32_MIN, 1), Header(-1, 1, 1), Header(1, 1, 7),
        Header(1, 1, 24, 1), Header(1, 1, 8, 0, -1), Header(1, 1, 8, 0, 0, 20)})
    EXPECT_FALSE(DecodeBitmap(header));
  // Rows are stored from the bottom up, so the 3 bytes fill the lower pixel and the upper one
  // stays transparent.
  EXPECT_EQ(DecodeBitmap(Header(1, 2, 24) + "\1\2\3")->pixels, (std::vector<uint32_t>{0, 0xFF030201}));
  for (const std::string& sample : Samples()) {
    for (size_t offset = 0; offset < sample.size(); offset += offset < 60 ? 1 : 7) {
      DecodeBitmap(sample.substr(0, offset));
      std::string changed = sample;
      // If these bytes belong to a 32-bit width or height, random high bytes could produce images with
      // millions of pixels. The fixed values keep the image small, or make it so large that it is rejected.
      changed[offset] = offset % 4 < 2 ? Noise(1)[0] : offset % 4 == 2 ? '\1' : '\x7F';
      if (const auto file = MakeBitmapFile(changed)) DecodeBitmap(ExtractPackedBitmap(*file).value_or(""));
    }
  }
}

TEST(MetafileHeaders, FitsAnySize) {
  EXPECT_EQ(MakePlaceableHeader({2880, 1440}).unitsPerInch, 1440);
  // At 1440 units per inch, a width of 144000 would exceed the 16-bit coordinates of the header,
  // so the scale has to shrink.
  EXPECT_EQ(GetMetafileSize(WritePlaceableHeader(MakePlaceableHeader({144000, 1440}))),
            (TwipSize{144000, 1440}));
  EXPECT_EQ(GetMetafileSize(WritePlaceableHeader({1000, 500, -1000, -500, 1000})), (TwipSize{2880, 1440}));
}

TEST(MetafileHeaders, EstimatesSizeFromDrawing) {
  const auto metafile = [](std::initializer_list<int64_t> records) {
    std::string bytes;
    AppendLittleEndian<uint16_t>(&bytes, {1, 9, 0x300, 0, 0, 0, 0, 0, 0});
    AppendLittleEndian<uint16_t>(&bytes, records);
    return bytes;
  };
  // Each record starts with its length in words and stores y before x. Text at y = 70 with font
  // height 20 gives bottom 91, and the line to x = 99 gives right 100.
  const auto box = EstimatePlaceableHeader(
      metafile({4, 0, 0x2FB, 20, 7, 0, 0x521, 2, 0x6161, 70, 30, 5, 0, 0x213, 9, 99}));
  ASSERT_TRUE(box);
  EXPECT_EQ(box->right, 100);
  EXPECT_EQ(box->bottom, 91);
  EXPECT_FALSE(EstimatePlaceableHeader(metafile({5, 0, 0x213, 9, 99, 5, 0, 0x20C, 9, 99})));
  EXPECT_FALSE(EstimatePlaceableHeader(metafile({3, 0, 0})));
}

}  // namespace
}  // namespace platform
