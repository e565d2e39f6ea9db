/*
 * Checks the detection with small handmade files. One test runs a table of expected names and
 * bytes, and then repeats the detection with shortened and altered copies of each input. The other
 * supplies a compound file through a callback, to cover the caller's own list and streams that
 * can't be opened. The helpers put signatures at the offsets that the recognizers examine and fill
 * the rest with dots.
 */
#include "handlers/image_types/image_type_detection.h"

#include <gtest/gtest.h>

#include <cstring>

namespace handlers {
namespace {

using namespace std::string_literals;

// Returns a string of dots that contains these texts at the given positions.
std::string Bytes(size_t size, std::initializer_list<std::pair<size_t, std::string>> texts) {
  std::string bytes(size, '.');
  // Texts must fit within `size`. One that crosses the end makes the string longer, and a position
  // beyond the end throws an exception.
  for (const auto& [at, text] : texts) bytes.replace(at, text.size(), text);
  return bytes;
}

// With a number of one digit, the card has 72 + 1 + 6 + 1 = 80 columns before the line end. A
// second digit would make it too long.
std::string Card(char section, int number) {
  return std::string(72, '.') + section + "      " + std::to_string(number) + "\r\n";
}

// Sector 3 puts the class ID at (3 + 1) * 512 + 80 = 2128. This is beyond the 2000 bytes of the
// head, so it is found only if the stream is read again.
std::string Compound(const std::string& classId) {
  return Bytes(2600, {{0, "\xD0\xCF\x11\xE0"}, {48, "\3\0\0\0"s}, {2128, classId}});
}

TEST(ImageTypes, AreDetectedFromFirstBytes) {
  // The "NAP" entries next to similar valid ones are near misses. The second CGM file, for
  // instance, has an element of class 2 where class 1 is expected, and the second IGS file jumps
  // from card 2 to card 4.
  const std::pair<const char*, std::string> cases[] = {
      {"", ""},
      {"", "ZIDOVIZI"},
      {"", "BRIXAIIM"},
      {"BMP", "BM"},
      {"GIF", "GIF89a..."},
      {"GP4", "srcdocid:"},
      {"IMG", "\0\1\0\x08...."s},
      {"JPG", "\xFF\xD8"},
      {"PCD", std::string(32, '\xFF') + "."},
      {"PCX", "\x0A\x05.."},
      {"PNG", "\x89PNG\r\n\x1A\n"},
      {"RAS", Bytes(32, {{0, "\x59\xA6\x6A\x95"}})},
      {"TIF", "MM\0*...."s},
      {"XBM", "/* a */\n#define a_width 1\n#define a_height 1\nstatic char"},
      {"XPM", " /* xpm */"},
      {"XWD", Bytes(100, {{7, "\7"}, {11, "\2"}, {15, "\x08"}, {35, " "}, {43, " "}, {55, "\3"}})},
      {"CDR", "RIFF....CDR5"},
      {"CGM", "\0\x21x\0\x10\x22\0\1....."s},
      {"NAP", "\0\x21x\0\x20\x22\0\1....."s},
      {"CGM", "  BegMF"},
      {"DXF", "  0\r\nSECTION\r\n"},
      {"HGL", "\x1B.P12IN;DT*;LBno code*PA10,20;pd;"},
      {"NAP", "PA10;DT*;LBa*Plain prose"},
      {"IGS", Card('S', 1) + Card('S', 2) + Card('G', 1)},
      {"NAP", Card('S', 1) + Card('S', 2) + Card('S', 4)},
      {"WMF", Bytes(600, {{0, "\xD7\xCD\xC6\x9A"}, {522, "\x11\x01"}})},
      {"WMF", Bytes(44, {{40, " EMF"}})},
      {"PCT", Bytes(524, {{522, "\x11\x01"}})},
      {"PDF", "%PDF-1.1"},
      {"NAP", "%PDF-1.2"},
      {"PIF", "\2\2\1\x7E\2\3\1\x01.\2\2\1\x7F\2\2\2\x7E"},
      {"AI", Bytes(140, {{0, "\0"s}, {128, "%!PS-Adobe"}})},
      {"WPG", Bytes(16, {{0, "\xFFWPC"}, {8, "\1\x16"}})},
      {"PPT", Compound(std::string(16, '\0'))},
      {"TGA", Bytes(18, {{0, "\0\0\x0A\0\0\0\0\0"s}, {16, "\x18\0"s}})},
      {"TGA", Bytes(18, {{0, "\0\0\2\0\0\0\0\0"s}, {16, "\x20\x28"}})},  // with opacity, top row first
  };
  for (const auto& [type, bytes] : cases) {
    EXPECT_EQ(ims_GetFileType(bytes), type) << testing::PrintToString(bytes);
    // The results of these calls don't matter; they only have to return. The limit of 100 keeps
    // large inputs from being processed thousands of times.
    for (size_t at = 0; at < std::min<size_t>(bytes.size(), 100); ++at) {
      // The copy has exactly `at` bytes, so a memory checker can notice a read beyond the end.
      // With a view of the full string, such a read would find valid bytes.
      const std::vector<char> cut(bytes.begin(), bytes.begin() + at);
      ims_GetFileType({cut.data(), cut.size()});
      ims_GetFileType(std::string(bytes).replace(at, 1, "\xFF"));
    }
  }
}

TEST(ImageTypes, ReturnsIndexInCallersListAndReadsThroughCallback) {
  static const std::string file = Compound("\x80\x31\x34\x07\x60\x38\xCE\x11\x84\xB9\0\0\xC0\xAA\x27\x56"s);
  // The file and the position are static because a lambda that captures variables can't be
  // converted to a function pointer.
  static size_t place = 0;
  const auto procedure = [](uintptr_t first, uint32_t operation, uintptr_t a, uintptr_t b) -> intptr_t {
    if (operation == kImsSeek) return place = *reinterpret_cast<int32_t*>(a);
    // Opening returns the context as the handle. The context 1 thus opens a stream, while 0 means
    // that the data can't be opened.
    return operation == kImsRead ? file.copy(reinterpret_cast<char*>(a), b, place) : first;
  };
  // The first code is unknown and the second is BMP, which doesn't match, so the expected index is
  // 2. This shows that skipped codes are counted.
  const uint16_t list[] = {0x7777, 0x6100, 0x0600};
  const ImsOpenInfo willing{.procedure = procedure, .context = 1}, declining{.procedure = procedure};
  EXPECT_EQ(IMSGetFileTypeInstalled(imsOpen("", &willing, kImsReading).get(), list), 2);
  EXPECT_EQ(IMSGetFileType(imsOpen("", &declining, kImsReading).get()), kNoImageType);
  EXPECT_EQ(IMSGetFileType(imsOpen("/no/such/file", nullptr, kImsReading).get()), kNoImageType);
  // The same file is unknown here, since IMSGetFileType doesn't try the code 0x0600.
  EXPECT_EQ(ims_GetFileType(file), "NAP");
}

}  // namespace
}  // namespace handlers
