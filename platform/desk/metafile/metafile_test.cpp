/*
 * Builds small metafiles byte by byte, plays them through `Draw_Metafile`, and compares the
 * outcome with positions or pixels worked out by hand. `Record` and `Long` make single records for
 * the two formats, and `Wmf` and `Emf` put them between a header and an end record. `Recorded`
 * lists the resulting drawing calls, while `PixelsAt` reads colors from a canvas. The last tests
 * cover time limits and damaged bytes, for which the drawing samples are used again as input.
 */
#include "platform/desk/metafile.h"

#include <gmock/gmock.h>

#include <chrono>
#include <numbers>
#include <random>

#include "platform/bitmap.h"
#include "platform/desk/drawing.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/little_endian_reader.h"
#include "platform/metafile_header.h"

namespace desk {
namespace {

using platform::AppendLittleEndian;
using testing::ElementsAre;
using Metafiles = test::DeskTest;
using Numbers = std::initializer_list<int64_t>;

constexpr uint32_t kRedPixel = 0xFFFF0000, kBluePixel = 0xFF0000FF, kBackgroundPixel = 0xFF00FF00;

// The size at the start counts 16-bit words and includes the three words before the parameters, so
// a record with one parameter begins with 4. A tail needs an even number of bytes to be counted in
// full. Parameters follow the order of the format, which puts the last coordinate first: bottom,
// right, top, left for a box.
std::string Record(int function, Numbers words, std::string tail = "") {
  std::string record;
  AppendLittleEndian<uint16_t>(&record, {3 + std::ssize(words) + std::ssize(tail) / 2, 0, function});
  AppendLittleEndian<uint16_t>(&record, words);
  return record + tail;
}

// Returns a Windows metafile with a size of 100 by 50 units.
std::string Wmf(const std::string& records) {
  std::string bytes = platform::WritePlaceableHeader({0, 0, 100, 50, 96});
  // The remaining words stay zero although some samples create objects, so the player has to
  // manage without counts from this header.
  AppendLittleEndian<uint16_t>(&bytes, {1, 9, 0x300, 0, 0, 0, 0, 0, 0});
  return bytes + records + Record(0, {});
}

// Unlike in `Record`, the size counts bytes and the type comes first. Two parameters give a size
// of 8 + 2 * 4 = 16.
std::string Long(int type, Numbers words) {
  std::string record;
  AppendLittleEndian<uint32_t>(&record, {type, 8 + 4 * std::ssize(words)});
  AppendLittleEndian<uint32_t>(&record, words);
  return record;
}

// Returns an enhanced metafile that shows the pixels from (10, 10) to (109, 59).
std::string Emf(const std::string& records) {
  // The frame is in hundredths of a millimeter, and the device has 500 pixels on 500 millimeters,
  // so 1000 stands for pixel 10 and 10900 for pixel 109. That last pixel belongs to the picture,
  // which makes it 100 pixels wide.
  return Long(1, {0, 0, 0, 0, 1000, 1000, 10900, 5900, 0x464D4520, 0, 0, 0, 0, 0, 0, 0, 500, 500, 500, 500}) +
         records + Long(14, {});
}

// The area is twice the size of the samples, so a coordinate of 10 in a `Wmf` is expected as 20.
// `sound` is the result that `Draw_Metafile` has to return.
std::vector<std::string> Recorded(const std::string& bytes, bool sound = true) {
  const DrawingRecorder recording;
  EXPECT_EQ(Draw_Metafile(recording.GetSurface(), bytes, {0, 0, 200, 100}), sound);
  return recording.Lines();
}

// Draws a metafile on a green background, and returns the pixels in these columns of the middle row.
std::vector<uint32_t> PixelsAt(const std::string& bytes, std::vector<uint32_t> columns) {
  // The canvas is 20 pixels wider than the area, so columns from 100 on reveal drawing that leaves
  // the area.
  const Canvas canvas({120, 50}, Rgb(0, 255, 0));
  EXPECT_TRUE(Draw_Metafile(canvas.GetSurface(), bytes, {0, 0, 100, 50}));
  // Playing must leave the clip of the caller as it was, even if saves and restores in the
  // metafile don't match.
  EXPECT_EQ(Draw_ClipBounds(canvas.GetSurface()), (ZRECT{0, 0, 120, 50}));
  for (uint32_t& column : columns) column = canvas.ToPicture().Pixels()[25 * 120 + column];
  return columns;
}

std::string Box(int left, int right) {
  return Record(0x41B, {50, right, 0, left});
}

// The first object takes slot 0, so the red brush gets slot 1. Deleting slot 0 frees it for the
// blue brush. The blue box from 20 to 60 has a gap from 30 to 40, and after the restore both the
// red brush and the full clip must be back. The last box extends far beyond the window, and the
// final save stays unmatched.
std::string Objects() {
  const std::string red = Record(0x2FC, {0, 0xFF, 0, 0}), blue = Record(0x2FC, {0, 0, 0xFF, 0});
  return Wmf(Record(0xF7, {}) + red + Record(0x12D, {1}) + Box(0, 20) + Record(0x1F0, {0}) + blue +
             Record(0x1E, {}) + Record(0x12D, {0}) + Record(0x415, {50, 40, 0, 30}) + Box(20, 60) +
             Record(0x127, {-1}) + Box(80, 900) + Record(0x1E, {}));
}

// The mask is black on the left and white on the right, and the picture is red on the left and
// black on the right. Together they must paint the left half red and leave the background on the
// right.
std::string MaskedPicture() {
  const auto blit = [](int64_t operation, uint32_t left, uint32_t right) {
    return Record(0xB41, {operation, operation >> 16, 1, 2, 0, 0, 50, 100, 0, 0},
                  platform::EncodeBitmap({2, 1, {left, right}}));
  };
  return Wmf(blit(0x8800C6, 0xFF000000, 0xFFFFFFFF) + blit(0x660046, kRedPixel, 0xFF000000));
}

// With the expected factor of 2, "cd" ends at x = 50 and has the widths 7 and 9, so it starts at
// 50 - 16 = 34, drawn at 68. The letters "e" and "f" ignore their own zero coordinates: "e" starts
// at the current position (0, 30), and "f" follows where "e" ended.
std::string Lettering() {
  return Wmf(Record(0x2FB, {-8, 0, 0, 0, 700, 0, 0, 0, 0}, std::string("Arial\0", 6)) + Record(0x12D, {0}) +
             Record(0x102, {1}) + Record(0x521, {2, 'a' | 'b' << 8, 10, 10}) + Record(0x12E, {24 | 2}) +
             Record(0xA32, {20, 50, 2, 0, 'c' | 'd' << 8, 7, 9}) + Record(0x12E, {24 | 1}) +
             Record(0x214, {30, 0}) + Record(0x521, {1, 'e', 0, 0}) + Record(0x521, {1, 'f', 0, 0}));
}

// The transform maps x to 2x + 10, and the frame starts at 10, so the rectangle covers the columns
// 0 to 80 and the ellipse cuts out 20 to 40. The big rectangle at the end shows through the clip
// in what remains.
std::string PathWithAHole() {
  constexpr int64_t kOne = 0x3F800000, kTwo = 0x40000000, kTen = 0x41200000;
  return Emf(Long(35, {kTwo, 0, 0, kOne, kTen, kTen}) + Long(39, {1, 0, 0xFF, 0}) + Long(37, {1}) +
             Long(59, {}) + Long(43, {0, 0, 40, 50}) + Long(42, {10, 10, 20, 40}) + Long(60, {}) +
             Long(67, {5}) + Long(43, {-9, -9, 99, 99}));
}

TEST_F(Metafiles, StretchesTheWindowToTheAreaInAnyDirection) {
  const std::string box = Record(0x41B, {20, 30, 10, 10});
  EXPECT_THAT(Recorded(Wmf(box)), ElementsAre("path 20,20,60,40"));
  // The window starts at (10, 100) and its y axis points up. The box from y = 10 to 20 is
  // therefore 80 to 90 below the top.
  EXPECT_THAT(Recorded(Wmf(Record(0x20B, {100, 10}) + Record(0x20C, {-100, 200}) + box)),
              ElementsAre("path 0,80,20,90"));
  // The slice runs from the right end of the ellipse to its top, so its bounds are the upper right
  // quarter of the area.
  EXPECT_THAT(Recorded(Wmf(Record(0x81A, {0, 50, 25, 100, 50, 100, 0, 0}))),
              ElementsAre("path 100,0,200,50"));
  EXPECT_THAT(Recorded(Emf(Long(43, {10, 10, 60, 35}))), ElementsAre("path 0,0,100,50"));
}

TEST_F(Metafiles, ReusesObjectSlotsAndRestoresObjectsAndClip) {
  EXPECT_THAT(PixelsAt(Objects(), {10, 25, 35, 50, 70, 90, 110}),
              ElementsAre(kRedPixel, kBluePixel, kBackgroundPixel, kBluePixel, kBackgroundPixel, kRedPixel,
                          kBackgroundPixel));
}

TEST_F(Metafiles, PositionsTextByAlignmentWidthsAndCurrentPosition) {
  EXPECT_THAT(Recorded(Lettering()), ElementsAre("text 20,32 ab [bold]", "text 68,40 cd [bold]",
                                                 "text 0,60 e [bold]", "text 10,60 f [bold]"));
}

TEST_F(Metafiles, CombinesAMaskAndItsPicture) {
  // One picture, not two, shows that both blits were merged before anything reached the surface.
  EXPECT_THAT(Recorded(MaskedPicture()), ElementsAre("picture 0,0,200,100"));
  EXPECT_THAT(PixelsAt(MaskedPicture(), {10, 90}), ElementsAre(kRedPixel, kBackgroundPixel));
}

TEST_F(Metafiles, ClipsToTransformedPaths) {
  EXPECT_THAT(PixelsAt(PathWithAHole(), {10, 30, 70, 90}),
              ElementsAre(kRedPixel, kBackgroundPixel, kRedPixel, kBackgroundPixel));
}

// Drawing programs create gradients from many shapes in the same clip. If the clip were calculated again for
// each shape, 200 shapes would take 200 times as long as a single one.
TEST_F(Metafiles, DrawsManyShapesQuicklyInTheSameClip) {
  constexpr int kCorners = 1000;
  std::string outline;
  AppendLittleEndian<uint32_t>(&outline, {3, 28 + 8 * kCorners, 0, 0, 0, 0, kCorners});
  for (int i = 0; i < kCorners; ++i) {
    // Alternating distances from the center make a star with 500 spikes, a clip that is expensive
    // to calculate.
    const double angle = i * 2 * std::numbers::pi / kCorners, length = i % 2 ? 40 : 10;
    AppendLittleEndian<uint32_t>(
        &outline, {std::lround(length * std::cos(angle)) + 50, std::lround(length * std::sin(angle)) + 25});
  }
  const auto timeOf = [&](int shapes) {
    std::string records = Long(59, {}) + outline + Long(60, {}) + Long(67, {5});
    for (int i = 0; i < shapes; ++i) records += Long(42, {i % 50, 0, 99, 50});
    const Canvas canvas({500, 250});
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(Draw_Metafile(canvas.GetSurface(), Emf(records), {0, 0, 500, 250}));
    return std::chrono::steady_clock::now() - start;
  };
  // The factor of 50 leaves room for drawing the shapes themselves, but is far below the 200 that
  // a new clip for each shape would cost.
  EXPECT_LT(timeOf(200), 50 * timeOf(1));
}

TEST_F(Metafiles, ShowsAnIncompletePictureWhenTimeRunsOut) {
  constexpr int kMany = 50000;
  std::string ellipses, windows;
  for (int i = 0; i < kMany; ++i) ellipses += Long(42, {10, 10, 110, 60});
  for (int i = 0; i < kMany; ++i) windows += Record(0x418, {50, 100, 0, 0});
  // Both samples end with a record that would make the result false if playing got that far.
  for (const std::string& bytes : {Emf(ellipses + Long(40, {99})), Wmf(windows + Record(0x41B, {9}))}) {
    uint32_t pixel = 0;
    // If nothing has been drawn, another program may be using the processor, so try again with more time.
    for (uint32_t timeLimit = 20; pixel == 0 && timeLimit < 1000; timeLimit *= 2) {
      const Canvas canvas({500, 250});
      // The result is true, because time runs out before the damaged record at the end.
      EXPECT_TRUE(Draw_Metafile(canvas.GetSurface(), bytes, {0, 0, 500, 250}, {}, timeLimit));
      pixel = canvas.ToPicture().Pixels()[125 * 500 + 250];
    }
    EXPECT_EQ(pixel, 0xFFFFFFFF);
  }
}

TEST_F(Metafiles, DrawsAnIncompleteShapeWhenTimeRunsOut) {
  constexpr int kLines = 700, kWidth = 500, kHeight = 250;
  const auto drawn = [](const std::string& records, uint32_t timeLimit) {
    const Canvas canvas({kWidth, kHeight}, kWhite);
    EXPECT_TRUE(Draw_Metafile(canvas.GetSurface(), Emf(records), {0, 0, kWidth, kHeight}, {}, timeLimit));
    return canvas.ToPicture().Pixels();
  };
  for (const int type : {3, 4}) {  // a filled shape, and an outline with a wide pen
    std::string shape = Long(38, {1, 0, 3, 0, 0xFF}) + Long(37, {1});
    AppendLittleEndian<uint32_t>(&shape, {type, 28 + 8 * (kLines + 2), 0, 0, 0, 0, kLines + 2});
    for (int i = 0; i < kLines; ++i)
      AppendLittleEndian<uint32_t>(&shape, {10 + i * 37 % 83, 10 + i * 29 % 50});
    AppendLittleEndian<uint32_t>(&shape, {109, 10, 109, 60});
    // A limit of 1 ms stops within the shape, 0 means no limit, and 1e9 ms is a limit that doesn't
    // run out, so the shape is drawn with the limited method but completely.
    const std::vector<uint32_t> begun = drawn(shape, 1), whole = drawn(shape, 0), parts = drawn(shape, 1e9);
    // The last line is at x = 109, which is (109 - 10) * 5 = 495 on the canvas. The pen is 15
    // pixels wide there, so column 492 is covered once the end of the shape has been drawn.
    const size_t atItsEnd = kHeight / 2 * kWidth + 492;
    EXPECT_EQ(begun[atItsEnd], 0xFFFFFFFF);
    EXPECT_NE(whole[atItsEnd], 0xFFFFFFFF);
    size_t others = 0;
    // Green tells the white background (255) from the red pen (0). Small differences at the edges
    // are accepted, as are larger ones in fewer than 250 of the 125000 pixels.
    for (size_t i = 0; i < whole.size(); ++i)
      others += std::abs(int(whole[i] >> 8 & 0xFF) - int(parts[i] >> 8 & 0xFF)) > 64;
    EXPECT_LT(others, whole.size() / 500) << type;
  }
}

TEST_F(Metafiles, LimitsTheTotalTimeOfAllMetafiles) {
  const auto isDrawn = [](uint32_t timeLimit) {
    const Canvas canvas({100, 50});
    Draw_Metafile(canvas.GetSurface(), Wmf(Box(0, 100)), {0, 0, 100, 50}, {}, timeLimit);
    return canvas.ToPicture().Pixels()[0] != 0;
  };
  EXPECT_FALSE(SharedTimeLimit::IsExpired());
  {
    // The inner limit must not replace the outer one, which has no time left. A metafile with its
    // own limit then draws nothing, but one without a limit isn't affected.
    const SharedTimeLimit none(0), inner;
    EXPECT_TRUE(SharedTimeLimit::IsExpired());
    EXPECT_FALSE(isDrawn(1000));
    EXPECT_TRUE(isDrawn(0));
  }
  EXPECT_TRUE(isDrawn(1000));
}

TEST_F(Metafiles, StopsAtDamagedRecords) {
  // The first box is drawn and the second isn't, because the record between them has two
  // parameters instead of four.
  EXPECT_THAT(Recorded(Wmf(Record(0x626, {1}) + Box(0, 5) + Record(0x41B, {9, 9}) + Box(5, 9)), false),
              ElementsAre("path 0,0,10,100"));
  // The fixed seed repeats the same damage in each run. Results aren't compared, since a changed
  // byte may still give a valid metafile; the calls just have to return. Cutting at 0 also covers
  // empty input.
  std::mt19937 random(1);
  const Canvas canvas({40, 20});
  for (const std::string& sample : {Objects(), MaskedPicture(), Lettering(), PathWithAHole()}) {
    for (size_t at = 0; at < sample.size(); ++at) {
      std::string changed = sample;
      changed[at] = static_cast<char>(random());
      for (const std::string& bytes : {changed, sample.substr(0, at)})
        Draw_Metafile(canvas.GetSurface(), bytes, {0, 0, 40, 20});
    }
  }
}

}  // namespace
}  // namespace desk
