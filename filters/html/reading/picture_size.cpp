/*
 * Pictures are measured from their header bytes, without decoding them, and the result is combined
 * with what the tag specifies. MeasurePicture yields pixels, ToPictureSize turns them into twips,
 * and ReadPictureSize and LimitPhotoSize take the picture's own size in that form. A measure of
 * zero means that it is unknown or not specified.
 */
#include "filters/html/reading/picture_size.h"

#include <algorithm>

#include "filters/html/text/attribute_values.h"
#include "filters/html/web/content_types.h"

namespace html {
namespace {

// Returns an unsigned number. Bytes after the end of the data count as zero.
uint32_t ReadInteger(std::string_view bytes, size_t at, size_t size, bool isBigEndian) {
  uint32_t number = 0;
  for (size_t i = 0; i < size; ++i) {
    // A little-endian number is read from its last byte backwards, so 01 2C in big-endian order
    // and 2C 01 in little-endian order both give 300.
    const size_t position = at + (isBigEndian ? i : size - 1 - i);
    number = number << 8 | (position < bytes.size() ? static_cast<uint8_t>(bytes[position]) : 0);
  }
  return number;
}

uint32_t ReadBigEndian(std::string_view bytes, size_t at, size_t size) {
  return ReadInteger(bytes, at, size, true);
}

// Reports whether a photo must be rotated by 90 degrees to be upright. Cameras store this in a TIFF
// directory, which consists of the number of its entries (2 bytes) and entries of 12 bytes: tag, type, count
// and value.
bool IsRotated(std::string_view cameraData) {
  constexpr uint32_t kOrientation = 0x112, kFirstRotated = 5, kLastRotated = 8;
  const auto read = [&](size_t at, size_t size) {
    return ReadInteger(cameraData, at, size, cameraData.starts_with("MM"));
  };
  // Offsets count from the start of the TIFF data, so the caller must remove the mark in front of
  // it. A directory at 8 has its entries at 10, 22 and so on. One past the end of the data reads
  // as empty.
  const size_t directory = read(4, 4);
  for (size_t i = 0; i < read(directory, 2); ++i) {
    const size_t entry = directory + 2 + 12 * i;
    if (read(entry, 2) != kOrientation) continue;
    const uint32_t orientation = read(entry + 8, 2);
    return orientation >= kFirstRotated && orientation <= kLastRotated;
  }
  return false;
}

// The size of a JPEG picture is stored in the header of its first frame.
PixelSize MeasureJpeg(std::string_view bytes) {
  constexpr std::string_view kCameraMark("Exif\0\0", 6);
  bool isRotated = false;
  // The first segment follows the two bytes of the start marker. A length includes its own two
  // bytes but not the marker, so a segment at 2 with length 16 is followed by one at 20. The 9
  // bytes reach to the end of the width in a frame header.
  for (size_t at = 2; at + 9 <= bytes.size() && bytes[at] == '\xFF';
       at += 2 + ReadBigEndian(bytes, at + 2, 2)) {
    const auto marker = static_cast<uint8_t>(bytes[at + 1]);
    const std::string_view content = bytes.substr(at + 4, ReadBigEndian(bytes, at + 2, 2));
    if (marker == 0xE1 && content.starts_with(kCameraMark))
      isRotated = IsRotated(content.substr(kCameraMark.size()));
    // These markers lie in the range of the frame headers, but contain no size.
    const bool isTable = marker == 0xC4 || marker == 0xC8 || marker == 0xCC;
    if (marker < 0xC0 || marker > 0xCF || isTable) continue;
    const PixelSize size{ReadBigEndian(bytes, at + 7, 2), ReadBigEndian(bytes, at + 5, 2)};
    return isRotated ? PixelSize{size.height, size.width} : size;
  }
  return {};
}

}  // namespace

PixelSize MeasurePicture(std::string_view bytes) {
  const std::string_view type = GetPictureExtension(bytes);
  if (type == "jpg") return MeasureJpeg(bytes);
  if (type == "png") return {ReadBigEndian(bytes, 16, 4), ReadBigEndian(bytes, 20, 4)};
  if (type == "gif") return {ReadInteger(bytes, 6, 2, false), ReadInteger(bytes, 8, 2, false)};
  return {};
}

PictureSize ToPictureSize(PixelSize size) {
  constexpr int64_t kMaxPixels = 2184;
  // Including the limit here keeps smaller pictures unscaled. A picture of 4368 by 1000 pixels
  // becomes 2184 by 500.
  const int64_t longest = std::max({size.width, size.height, kMaxPixels});
  const auto scaled = [&](int64_t pixels) {
    return PixelsToTwips(static_cast<int32_t>(pixels * kMaxPixels / longest));
  };
  return {scaled(size.width), scaled(size.height)};
}

PictureSize ReadPictureSize(const Token& tag, PictureSize own) {
  const std::string style = tag.SearchForAttr("style").value_or("");
  const auto read = [&](const char* name) {
    const std::string value = FindDeclaration(style, name);
    return value.empty() ? std::max(ReadColumnWidth(tag.SearchForAttr(name).value_or("")), 0)
                         : ReadLength(value);
  };
  PictureSize size{read("width"), read("height")};
  if (!size.height && own.width) size.height = ClampMeasure(int64_t{size.width} * own.height / own.width);
  if (!size.width && own.height) size.width = ClampMeasure(int64_t{size.height} * own.width / own.height);
  // A measure at the limit may have been cut off, so it is rejected.
  const bool isStorable = std::max(size.width, size.height) < ClampMeasure(INT32_MAX);
  return size.width && size.height && isStorable ? size : PictureSize();
}

PictureSize LimitPhotoSize(PictureSize requested, PictureSize own) {
  constexpr int32_t kMaxWidth = 8 * 1440;  // fits next to the table of contents
  const bool isReducedByPage = requested.width && requested.width < own.width;
  if (isReducedByPage || own.width <= kMaxWidth) return requested;
  // An own size of 23040 by 14400 twips becomes 11520 by 7200. The minimum of 1 keeps a very flat
  // picture from losing its height.
  return {kMaxWidth, std::max(static_cast<int32_t>(int64_t{own.height} * kMaxWidth / own.width), 1)};
}

}  // namespace html
