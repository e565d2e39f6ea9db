/*
 * Compares the first bytes of a stream with a table of tests and reports the type as an index, a
 * code or a name. IMSGetFileType turns the table into a list of candidates and passes it to
 * IMSGetFileTypeInstalled, which looks up each code again, runs its test and returns the index of
 * the first match. The tests share no state, but their order matters: loose tests stand after
 * stricter ones, and the last row accepts everything. Most tests need only the head. Those for
 * compound files go back to the stream, because the class ID may lie far beyond the head.
 */
#include "handlers/image_types/image_type_detection.h"

#include <algorithm>
#include <vector>

#include "handlers/image_types/image_type_recognizers.h"
#include "platform/little_endian_reader.h"

namespace handlers {
namespace {

using namespace std::string_view_literals;

constexpr size_t kMacBinarySize = 128;
constexpr size_t kClassIdSize = 16;
constexpr uint16_t kDesignerCode = 0x0600;

// False if the head ends before `at + count`, because the whole run of zeros must be present.
bool IsZeros(Head head, size_t at, size_t count) {
  return head.HasTextAt(at, std::string(count, '\0'));
}

// The header consists of 32-bit big-endian numbers, and each test looks at the lowest byte of one
// of them. Byte 7, for example, ends the version number at 4 to 7. The size is checked first
// because a missing byte reads as -1, which would pass `h[11] < 3`.
bool imsIsXWD(Head h) {
  return h.Size() >= 100 && h[7] == 7 && h[11] < 3 && h.IsByteOneOf(15, {8, 24}) &&
         h.IsByteOneOf(35, {8, 16, 32}) && h.IsByteOneOf(43, {8, 16, 32}) && h.IsByteOneOf(55, {0, 3, 4});
}

bool imsIsCDR(Head h) {
  return h.Size() >= 12 &&
         ((h.HasTextAt(0, "RIFF") && h.HasTextAt(8, "CDR") && h.IsByteOneOf(11, {' ', '4', '5', '6'})) ||
          h.HasTextAt(0, "WL  "));
}

bool imsIsCMX(Head h) {
  return h.Size() >= 60 && h.HasTextAt(12, "cont") && h.HasTextAt(20, "{Corel Binary Meta File}") &&
         IsZeros(h, 44, 8);
}

// The third form is a header without the special key: a 16-bit type of 1 or 2, then the header
// size of 9 words, both little-endian. The text needs the `sv` suffix, since a plain literal would
// end at its first zero.
bool imsIsWMF(Head h) {
  return h.Size() >= 40 && (h.HasTextAt(0, "\xD7\xCD\xC6\x9A") || h.HasTextAt(40, " EMF") ||
                            (h.IsByteOneOf(0, {1, 2}) && h.HasTextAt(1, "\0\x09\0"sv)));
}

// `h[17] < 64` requires the two highest bits of the descriptor to be clear. The lower bits hold
// the opacity depth and the row order, so 0x28 (40) passes. Without a color map, bytes 3 to 7 must
// be zero. With one, byte 7 is the size of its entries in bits.
bool imsIsTGA(Head h) {
  return h.Size() >= 18 && h.IsByteOneOf(2, {0, 1, 2, 3, 9, 10, 11}) && h[16] != 0 && h[17] < 64 &&
         (h[1] == 0 ? IsZeros(h, 3, 5) : h[1] == 1 && h.IsByteOneOf(7, {15, 16, 24, 32}));
}

bool imsIsPCT(Head h) {
  // The version opcode follows 512 bytes of header, a 2-byte size and an 8-byte frame, hence 522.
  // A MacBinary header begins with a zero and the length of the file name, which can't be zero; it
  // moves the opcode to 650.
  const size_t start = 522 + (h[0] == 0 && h[1] != 0 ? kMacBinarySize : 0);
  return h.HasTextAt(start, "\0\x11\x02\xFF"sv) || h.HasTextAt(start, "\x11\x01");
}

bool imsIsPS_(Head h) {
  const size_t start = h[0] == 0 ? kMacBinarySize : 0;
  return h.HasTextInAnyCaseAt(start, "%!PS-ADOBE") || h.HasTextAt(start, "\xC5\xD0\xD3\xC6");
}

// Reports whether the root entry of a compound file has this class ID.
bool imsisMyFile(ImsStream& stream, std::string_view classId) {
  // The header stores the number of the first directory sector at 48. Sectors have 512 bytes and
  // are counted after the header, which takes up one more, and the class ID is 80 bytes into the
  // root entry. Sector 3 thus gives (3 + 1) * 512 + 80 = 2128. The number is widened before 1 is
  // added, so that 0xFFFFFFFF doesn't wrap to 0.
  const std::string sector = stream.ReadAt(48, 4);
  return sector.size() == 4 &&
         stream.ReadAt((uint64_t{platform::LittleEndianReader(sector).ReadU32()} + 1) * 512 + 80,
                       kClassIdSize) == classId;
}

bool imsIsDSF(ImsStream& stream) {
  return imsisMyFile(stream, "\x80\x31\x34\x07\x60\x38\xCE\x11\x84\xB9\0\0\xC0\xAA\x27\x56"sv);
}

// Each signature is accepted in both byte orders. The first pair is sufficient by itself, while
// the second only shows that this is a compound file, so the class ID must decide.
bool imsIsPPT(ImsStream& stream) {
  const std::string start = stream.ReadAt(0, 4);
  if (start == "\x0B\xAD\xDE\xED" || start == "\xED\xDE\xAD\x0B") return true;
  return (start == "\xD0\xCF\x11\xE0" || start == "\xE0\x11\xCF\xD0") &&
         (imsisMyFile(stream, std::string(kClassIdSize, '\0')) ||
          imsisMyFile(stream, "\x51\x48\x04\0\0\0\0\0\xC0\0\0\0\0\0\0\x46"sv) ||
          imsisMyFile(stream, "\x70\xAE\x7B\xEA\x3B\xFB\xCD\x11\xA9\x03\0\xAA\0\x51\x0E\xA3"sv));
}

// A row has a test for the head, a test for the stream, or neither. Rows without a test, such as
// DDF and PS, never match, but they still give their codes a name. PostScript data is therefore
// reported as AI.
struct Type {
  uint16_t code;
  std::string_view name;
  bool (*inHead)(Head) = nullptr;
  bool (*inStream)(ImsStream&) = nullptr;
};

// Types are tested in this order. WMF comes before PCT because a metafile may contain the signature of PCT by
// chance.
// clang-format off
constexpr Type kTypes[] = {
    {0xF001, "", [](Head h) { return h.HasTextAt(0, "ZIDOVIZI"); }},
    {0xF002, "", [](Head h) { return h.HasTextAt(0, "BRIXAIIM"); }},
    {0x6100, "BMP", [](Head h) { return h.HasTextAt(0, "BM") || h.HasTextAt(0, "BA"); }},
    {0x6200, "GIF", [](Head h) { return h.Size() >= 9 && h.HasTextAt(0, "GIF"); }},
    {0x6300, "GP4", [](Head h) { return h.HasTextAt(0, "srcdocid:"); }},
    {0x6400, "IMG", [](Head h) { return h.Size() >= 8 && h[1] == 1 && h.IsByteOneOf(3, {8, 9}); }},
    {0x6500, "JPG", [](Head h) { return h.HasTextAt(0, "\xFF\xD8"); }},
    {0x6600, "PCD", [](Head h) { return h.bytes.find_first_not_of('\xFF') == 32; }},
    {0x6700, "PCX", [](Head h) { return h.Size() >= 4 && h[0] == 10 && h.IsByteOneOf(1, {0, 2, 3, 4, 5}); }},
    {0x6800, "PNG", [](Head h) { return h.HasTextAt(0, "\x89PNG\r\n\x1A\n"); }},
    {0x6900, "RAS", [](Head h) { return h.Size() >= 32 && h.HasTextAt(0, "\x59\xA6\x6A\x95"); }},
    {0x6B00, "TIF", [](Head h) { return h.Size() >= 8 && (h.HasTextAt(0, "II*\0"sv) || h.HasTextAt(0, "MM\0*"sv)); }},
    {0x6C00, "XBM", imsIsXBM},
    {0x6D00, "XPM", imsIsXPM},
    {0x6E00, "XWD", imsIsXWD},
    {0x0100, "CDR", imsIsCDR},
    {0x0200, "CGM", imsIsCGM},
    {0x0300, "CMX", imsIsCMX},
    {0x0400, "DDF"},
    {0x0500, "DRW", [](Head h) { return h.HasTextAt(0, "\x01\xFF") && h.HasTextAt(3, "\x04\x03") && h[7] > 0; }},
    {kDesignerCode, "DSF", nullptr, imsIsDSF},
    {0x0700, "DWG", [](Head h) { return h.HasTextAt(0, "AC1009") || h.HasTextAt(0, "AC1012"); }},
    {0x0800, "DXF", imsIsDXF},
    {0x0900, "FMV", [](Head h) { return h.Size() >= 20 && h.HasTextInAnyCaseAt(1, "MakerVector"); }},
    {0x0A00, "GAL", [](Head h) { return h.Size() >= 7 && h.HasTextAt(0, "\x1B*t1gW"); }},
    {0x0B00, "GDF", [](Head h) { return h[0] == 1 && ((h[1] == 18 && h[3] == 4) || (h[1] == 10 && h[3] == 2)); }},
    {0x0C00, "GEM", [](Head h) { return h.Size() >= 8 && h.HasTextAt(0, "\xFF\xFF") && h.IsByteOneOf(6, {0, 2}); }},
    {0x0D00, "HG2", [](Head h) { return h.HasTextAt(0, "Falc") || h.HasTextAt(0, "tplt") || h.HasTextAt(0, "smbl"); }},
    {0x0E00, "CH3", [](Head h) { return h.HasTextAt(0, "HGB3"); }},
    {0x0F00, "HGL", imsIsHGL},
    {0x1000, "IGS", imsIsIGS},
    {0x1100, "MET", [](Head h) { return h.HasTextAt(2, "\xD3\xA8\xA8"); }},
    {0x1A00, "WMF", imsIsWMF},
    {0x1300, "PCT", imsIsPCT},
    {0x1400, "PDF", [](Head h) { return h.HasTextAt(0, "%PDF-1.0") || h.HasTextAt(0, "%PDF-1.1"); }},
    {0x1500, "PIC", [](Head h) { return h.HasTextAt(0, "\x01\0\0\0\x01\0\x08\0\x44\0\0\0\0\x0C\x7F\x09\x06"sv); }},
    {0x1600, "PIF", imsIsPIF},
    {0x1700, "PS"},
    {0x1800, "AI", imsIsPS_},
    {0x1900, "RND", [](Head h) { return h.HasTextInAnyCaseAt(0, "AUTOSHADE RENDERING SLIDE"); }},
    {0x1B00, "WPG", [](Head h) { return h.Size() >= 16 && h.HasTextAt(0, "\xFFWPC") && h[8] == 1 && h[9] == 22; }},
    {0xE100, "FLW", [](Head h) { return h.HasTextAt(4, "DEBR@\0\x04\0"sv); }},
    {0xE200, "HGW", [](Head h) { return h.HasTextAt(0, "\xDC\xFE\xD2\x01") || h.HasTextAt(0, "\xDC\xFE\x18\x02"); }},
    {0xE300, "PPT", nullptr, imsIsPPT},
    {0xE400, "SH2", [](Head h) { return h.HasTextAt(0, "SHOW"); }},
    {0xE500, "SH3", [](Head h) { return h.HasTextAt(0, "HGB1"); }},
    {0x6A00, "TGA", imsIsTGA},
    {0x1200, "NAP", [](Head) { return true; }},
};
// clang-format on

const Type* FindType(uint16_t code) {
  // The result points into the constant table, so it stays valid for the whole run of the program.
  const auto* found = std::ranges::find(kTypes, code, &Type::code);
  return found == std::end(kTypes) ? nullptr : found;
}

}  // namespace

// Candidates are tested in the order of the caller's list, not in that of the table. A caller who
// puts "NAP" anywhere but last hides the candidates after it.
uint16_t IMSGetFileTypeInstalled(ImsStream* stream, std::span<const uint16_t> candidates) {
  // A null stream and an unreadable one both produce an empty head, which skips the loop. The
  // tests can therefore rely on at least one byte.
  const std::string head = stream ? stream->ReadAt(0, kDetectedHeadSize) : "";
  for (size_t i = 0; i < candidates.size() && !head.empty(); ++i) {
    const Type* type = FindType(candidates[i]);
    // Codes that aren't in the table are skipped, but they still count for the index that is
    // returned.
    if (type && ((type->inHead && type->inHead({head})) || (type->inStream && type->inStream(*stream))))
      return static_cast<uint16_t>(i);
  }
  return kNoImageType;
}

uint16_t IMSGetFileType(ImsStream* stream) {
  std::vector<uint16_t> candidates;
  // With the designer code left out, such a file usually falls through to "NAP". Only callers who
  // list the code themselves can find it.
  for (const Type& type : kTypes)
    if (type.code != kDesignerCode) candidates.push_back(type.code);
  const uint16_t index = IMSGetFileTypeInstalled(stream, candidates);
  // The index refers to `candidates`, which lacks one row of the table, so it must not be used
  // with kTypes.
  return index == kNoImageType ? kNoImageType : candidates[index];
}

// The low byte is ignored: 0x6101 gives "BMP" like 0x6100. The codes 0xF001 and 0xF002 become
// 0xF000, which has no row, and kNoImageType becomes 0xFF00, which has none either. All three give
// an empty name.
std::string_view ims_GetTypeString(uint16_t code) {
  const Type* type = FindType(code & 0xFF00);
  return type ? type->name : "";
}

std::string_view ims_GetFileType(std::string_view bytes) {
  // The temporary stream only refers to `bytes`. The name that is returned comes from the table
  // and doesn't depend on either of them.
  return ims_GetTypeString(IMSGetFileType(ImsStream::FromMemory(bytes).get()));
}

}  // namespace handlers
