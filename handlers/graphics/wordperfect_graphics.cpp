// A WordPerfect graphic (WPG) is written as a prefix and four records. A record consists of its type (u8),
// the size of its data, and the data. Sizes below 255 are stored as a u8, and sizes below 32,768 as 0xFF and
// a u16. Larger sizes are stored as 0xFF and two u16: the upper half with the highest bit set, then the lower
// half.
//
//   prefix  0xFF "WPC", u32 16, then u8 1, 22, version 1 0, and 4 zeros
//   start   u8 version 1, 0; u16 width, height in 1/1200 inch
//   map     u16 0, 256; then 256 colors, each with red, green, blue
//   bitmap  u16 width, height, bits per pixel (8), horizontal and vertical pixels per inch;
//           then the rows from top to bottom
//   end     no data
//
// The rows are run-length encoded. A byte below 128 is the number of bytes that follow unchanged. Any other
// byte is 128 plus the number of times that the next byte is repeated.
#include "handlers/graphics/wordperfect_graphics.h"

#include <librevenge-stream/librevenge-stream.h>
#include <librevenge/librevenge.h>
#include <libwpg/libwpg.h>

#include <QBuffer>
#include <QImageReader>

#include "handlers/graphics/color_reduction.h"
#include "platform/little_endian_reader.h"

namespace handlers::graphics {
namespace {

constexpr int32_t kUnitsPerInch = 1200;
constexpr int kColors = 256;
enum Record : uint8_t {
  kBitmap = 0x0B,
  kColorMap = 0x0E,
  kStart = 0x0F,
  kEnd = 0x10,
  kPositionedBitmap = 0x14
};

struct Pages {
  // The generator writes to `pages`, so `pages` must be destroyed after it. Therefore, `Drawing` inherits
  // from this struct before it inherits from the generator.
  librevenge::RVNGStringVector pages;
};

// Converts a WPG file to SVG. Also determines the size of the page, and estimates how long drawing it will
// take.
class Drawing : private Pages, public librevenge::RVNGSVGDrawingGenerator {
  using Properties = librevenge::RVNGPropertyList;

 public:
  Drawing() : RVNGSVGDrawingGenerator(pages, "") {}

  bool Read(std::string_view file) {
    librevenge::RVNGStringStream in(reinterpret_cast<const unsigned char*>(file.data()),
                                    static_cast<unsigned>(file.size()));
    return libwpg::WPGraphics::parse(&in, this);
  }
  // Returns the drawing as an SVG. If the WPG file contains a metafile and nothing else that is visible,
  // returns this metafile instead, because an SVG can't contain it.
  std::string Result() const {
    if (isBlank_ && !metafile_.empty()) return metafile_;
    return pages.empty() ? "" : pages[0].cstr();
  }
  std::optional<TwipSize> Size() const { return size_; }
  // Reports whether drawing the picture would take too long. Even a file of a few kilobytes can take minutes.
  bool IsSlow() const { return effort_ > 1e5; }

  void startPage(const Properties& page) override {
    const auto twips = [&](const char* side) {
      const auto* length = page[side];
      return length ? std::llround(std::clamp(length->getDouble(), 0.0, 1000.0) * kTwipsPerInch) : 0;
    };
    size_ = {twips("svg:width"), twips("svg:height")};
    RVNGSVGDrawingGenerator::startPage(page);
  }
  void setStyle(const Properties& style) override {
    penWidth_ = std::abs(Inches(style, "svg:stroke-width").value_or(0));
    RVNGSVGDrawingGenerator::setStyle(style);
  }
  void drawRectangle(const Properties& rectangle) override {
    isBlank_ = false;
    RVNGSVGDrawingGenerator::drawRectangle(rectangle);
  }
  void drawEllipse(const Properties& ellipse) override {
    isBlank_ = false;
    RVNGSVGDrawingGenerator::drawEllipse(ellipse);
  }
  void startTextObject(const Properties& text) override {
    isBlank_ = false;
    RVNGSVGDrawingGenerator::startTextObject(text);
  }
  void drawGraphicObject(const Properties& object) override {
    if (const auto* data = object["office:binary-data"]) NotePicture(data->getStr().cstr());
    RVNGSVGDrawingGenerator::drawGraphicObject(object);
  }
  void drawPolyline(const Properties& line) override {
    NoteEffort(line.child("svg:points"));
    RVNGSVGDrawingGenerator::drawPolyline(line);
  }
  void drawPolygon(const Properties& area) override {
    NoteEffort(area.child("svg:points"));
    RVNGSVGDrawingGenerator::drawPolygon(area);
  }
  void drawPath(const Properties& path) override {
    NoteEffort(path.child("svg:d"));
    RVNGSVGDrawingGenerator::drawPath(path);
  }

 private:
  static std::optional<double> Inches(const Properties& properties, const char* name) {
    const auto* length = properties[name];
    return length ? std::optional(length->getDouble()) : std::nullopt;
  }

  void NotePicture(const char* base64) {
    QByteArray bytes = QByteArray::fromBase64(base64);
    const std::string_view picture(bytes.data(), static_cast<size_t>(bytes.size()));
    if (platform::IsWindowsMetafile(picture) || platform::IsEnhancedMetafile(picture)) {
      // libwpg omits the last byte of a metafile, which is always 0.
      if (metafile_.empty()) metafile_ = std::string(picture) + '\0';
    } else {
      QBuffer buffer(&bytes);
      buffer.open(QBuffer::ReadOnly);
      isBlank_ &= QImageReader::imageFormat(&buffer).isEmpty();
    }
  }

  // Estimates how long Qt needs to draw a shape, and adds this time to `effort_`. The time grows with the
  // square of the shape's length, which is measured in page widths.
  void NoteEffort(const librevenge::RVNGPropertyListVector* points) {
    isBlank_ = false;
    double length = 0, x = 0, y = 0;
    for (unsigned long i = 0; points && i < points->count(); ++i) {
      const double lastX = std::exchange(x, Inches((*points)[i], "svg:x").value_or(x));
      const double lastY = std::exchange(y, Inches((*points)[i], "svg:y").value_or(y));
      if (i > 0) length += std::hypot(x - lastX, y - lastY) + penWidth_;
    }
    const double pages = length * kTwipsPerInch / std::max<int64_t>(size_ ? size_->width : 0, 1);
    effort_ += pages * pages;
  }

  std::optional<TwipSize> size_;
  double penWidth_ = 0, effort_ = 0;
  bool isBlank_ = true;
  std::string metafile_;
};

// Changes the resolution of positioned bitmaps to 1200 pixels per inch. Their position is in 1/1200 inch, but
// libwpg divides it by their resolution, and would therefore draw them outside the page. Only version 1 has
// such records.
void CorrectBitmapPositions(std::string* file) {
  constexpr uint8_t kLonger = 0xFF, kVersion1 = 1;
  constexpr uint32_t kLongest = 0x8000, kSizeBeforeResolution = 16;
  platform::LittleEndianReader prefix(*file), records(*file);
  records.Skip(prefix.Skip(4).ReadU32());
  if (prefix.Skip(2).ReadU8() != kVersion1) return;
  std::string resolution;
  platform::AppendLittleEndian<uint16_t>(&resolution, {kUnitsPerInch, kUnitsPerInch});
  while (!records.GetRemainingBytes().empty()) {
    const uint8_t kind = records.ReadU8();
    uint32_t size = records.ReadU8();
    if (size == kLonger) size = records.ReadU16();
    if (size >= kLongest) size = (size - kLongest) << 16 | records.ReadU16();
    const size_t position = file->size() - records.GetRemainingBytes().size() + kSizeBeforeResolution;
    if (kind == kPositionedBitmap && position + resolution.size() <= file->size())
      file->replace(position, resolution.size(), resolution);
    records.Skip(size);
  }
}

void AppendRecord(std::string* file, Record kind, std::string_view data) {
  constexpr uint8_t kLonger = 0xFF;
  constexpr uint16_t kLongest = 0x8000;
  file->push_back(static_cast<char>(kind));
  if (data.size() < kLonger) {
    platform::AppendLittleEndian<uint8_t>(file, {std::ssize(data)});
  } else {
    platform::AppendLittleEndian<uint8_t>(file, {kLonger});
    if (data.size() < kLongest)
      platform::AppendLittleEndian<uint16_t>(file, {std::ssize(data)});
    else
      platform::AppendLittleEndian<uint16_t>(file,
                                             {std::ssize(data) >> 16 | kLongest, std::ssize(data) & 0xFFFF});
  }
  *file += data;
}

void AppendRuns(std::string* data, std::string_view row) {
  constexpr size_t kMaxRun = 127;
  constexpr uint8_t kRepeated = 0x80;
  const auto runAt = [&](size_t at) {
    return std::min(std::min(row.find_first_not_of(row[at], at), row.size()) - at, kMaxRun);
  };
  while (!row.empty()) {
    size_t count = runAt(0);
    if (count > 1) {
      data->push_back(static_cast<char>(kRepeated | count));
      data->push_back(row[0]);
    } else {
      while (count < std::min(row.size(), kMaxRun) && runAt(count) < 3) ++count;
      data->push_back(static_cast<char>(count));
      *data += row.substr(0, count);
    }
    row.remove_prefix(count);
  }
}

}  // namespace

// The size is usually at the beginning. So only this part is read first, because a large picture takes
// seconds.
std::optional<TwipSize> MeasureWpg(std::string_view file) {
  constexpr size_t kFirstPart = 1 << 16;
  for (const std::string_view part : {file.substr(0, kFirstPart), file}) {
    Drawing drawing;
    drawing.Read(part);
    if (drawing.Size()) return drawing.Size();
  }
  return std::nullopt;
}

std::string ReadWpg(std::string_view file) {
  std::string corrected(file);
  CorrectBitmapPositions(&corrected);
  Drawing drawing;
  return drawing.Read(corrected) && !drawing.IsSlow() ? drawing.Result() : "";
}

std::optional<std::string> WriteWpg(const Image& image, TwipSize size) {
  constexpr uint32_t kMaxRecordSize = INT32_MAX;
  const QImage pixels = ReduceColors(image, kColors);
  if (pixels.isNull() || std::max(image.width, image.height) > UINT16_MAX) return std::nullopt;
  const double longest = 1.0 * std::max(size.width, size.height) * kUnitsPerInch / kTwipsPerInch;
  const double scale = std::min(1.0, UINT16_MAX / longest);
  const auto units = [&](int64_t twips) {
    return std::max<int64_t>(std::llround(scale * twips * kUnitsPerInch / kTwipsPerInch), 1);
  };
  const auto perInch = [&](int32_t count, int64_t twips) {
    return std::clamp<int64_t>(std::llround(1.0 * count * kUnitsPerInch / units(twips)), 1, INT16_MAX);
  };

  std::string file = "\xFFWPC", start, map, bitmap;
  platform::AppendLittleEndian<uint32_t>(&file, {16});
  platform::AppendLittleEndian<uint8_t>(&file, {1, 22, 1, 0, 0, 0, 0, 0});
  platform::AppendLittleEndian<uint8_t>(&start, {1, 0});
  platform::AppendLittleEndian<uint16_t>(&start, {units(size.width), units(size.height)});
  platform::AppendLittleEndian<uint16_t>(&map, {0, kColors});
  for (int i = 0; i < kColors; ++i) {
    const QColor color(i < pixels.colorCount() ? pixels.color(i) : 0);
    platform::AppendLittleEndian<uint8_t>(&map, {color.red(), color.green(), color.blue()});
  }
  platform::AppendLittleEndian<uint16_t>(
      &bitmap,
      {image.width, image.height, 8, perInch(image.width, size.width), perInch(image.height, size.height)});
  for (int y = 0; y < image.height; ++y)
    AppendRuns(&bitmap, {reinterpret_cast<const char*>(pixels.constScanLine(y)), size_t(image.width)});
  if (bitmap.size() > kMaxRecordSize) return std::nullopt;
  AppendRecord(&file, kStart, start);
  AppendRecord(&file, kColorMap, map);
  AppendRecord(&file, kBitmap, bitmap);
  AppendRecord(&file, kEnd, "");
  return file;
}

}  // namespace handlers::graphics
