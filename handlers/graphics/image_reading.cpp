#include <QBuffer>
#include <QColorSpace>
#include <QColorTransform>
#include <QImageReader>
#include <QtEndian>

#include "handlers/graphics/image_file_reading_and_writing.h"
#include "handlers/graphics/raster_formats.h"
#include "handlers/graphics/wordperfect_graphics.h"
#include "handlers/qt_image_conversion.h"
#include "platform/little_endian_reader.h"
#include "platform/process_memory_limits.h"

namespace handlers::graphics {
namespace {

// Removes the text chunks from a PNG file. They are never displayed, but Qt would decompress all of them just
// to read the picture's size. A PNG file starts with a signature of 8 bytes. The rest consists of chunks.
// Each chunk contains the length of its data (4 bytes, big-endian), a name of four letters, the data and a
// checksum.
QByteArray WithoutTexts(std::string_view png) {
  constexpr std::string_view kTexts[] = {"tEXt", "zTXt", "iTXt"};
  constexpr size_t kMarkSize = 8, kFrameSize = 12;
  QByteArray kept;
  size_t copied = 0;
  for (size_t at = kMarkSize; at + kFrameSize <= png.size();) {
    const size_t end = at + kFrameSize + qFromBigEndian<uint32_t>(&png[at]);
    if (std::ranges::count(kTexts, png.substr(at + 4, 4)) > 0) {
      kept.append(png.substr(copied, at - copied));
      copied = std::min(end, png.size());
    }
    at = end;
  }
  if (copied == 0) return QByteArray::fromRawData(png.data(), std::ssize(png));
  return kept.append(png.substr(copied));
}

// Returns an image whose memory uses large pages.
QImage AllocateImage(QSize size, QImage::Format format) {
  QImage image(size, format);
  platform::UseLargePages(image.constBits(), static_cast<size_t>(image.sizeInBytes()));
  return image;
}

// Rotates or mirrors an image with 32 bits per pixel. For photos, this is several times faster than Qt, which
// allocates memory with small pages.
QImage Turn(const QImage& image, QImageIOHandler::Transformations transformation) {
  constexpr int kTileSize = 32;  // small enough for the processor's cache
  const int width = image.width(), height = image.height();
  const bool isRotated = transformation & QImageIOHandler::TransformationRotate90;
  QImage turned = AllocateImage(isRotated ? image.size().transposed() : image.size(), image.format());
  if (turned.isNull()) return turned;
  auto* const pixels = reinterpret_cast<uint32_t*>(turned.bits());
  const ptrdiff_t stride = turned.bytesPerLine() / 4;
  // Returns the new position of a pixel. It is mirrored first, and then rotated clockwise.
  const auto getPosition = [&](ptrdiff_t x, ptrdiff_t y) {
    if (transformation & QImageIOHandler::TransformationMirror) x = width - 1 - x;
    if (transformation & QImageIOHandler::TransformationFlip) y = height - 1 - y;
    return isRotated ? x * stride + height - 1 - y : y * stride + x;
  };
  const ptrdiff_t step = getPosition(1, 0) - getPosition(0, 0);
  for (int left = 0; left < width; left += kTileSize)
    for (int y = 0; y < height; ++y) {
      const auto* const row = reinterpret_cast<const uint32_t*>(image.constScanLine(y));
      ptrdiff_t position = getPosition(left, y);
      for (int x = left; x < std::min(left + kTileSize, width); ++x, position += step)
        pixels[position] = row[x];
    }
  return turned;
}

// Reports whether the colors of the picture would look wrong, usually dull, if its color profile were
// ignored. Many photos have a profile that hardly differs from sRGB. The gamma alone doesn't count, because
// some programs write a wrong one to PNG files.
bool NeedsColorProfile(const QImage& image) {
  constexpr int kMaxDifference = 5;
  const QColorSpace space = image.colorSpace();
  if (image.pixelFormat().colorModel() != QPixelFormat::RGB || !space.isValid() ||
      space.primaries() == QColorSpace::Primaries::SRgb)
    return false;
  const QColorTransform transform = space.transformationToColorSpace(QColorSpace::SRgb);
  return std::ranges::any_of(std::array{0xFFC06060, 0xFF60C060, 0xFF6060C0}, [&](QRgb stored) {
    const QRgb shown = transform.map(stored);
    return std::max({std::abs(qRed(shown) - qRed(stored)), std::abs(qGreen(shown) - qGreen(stored)),
                     std::abs(qBlue(shown) - qBlue(stored))}) > kMaxDifference;
  });
}

// Decodes a picture with Qt. Only the Qt plug-in for this image type is used, even if the data looks like
// another type.
class Decoder {
 public:
  Decoder(std::string_view type, std::string_view bytes)
      : bytes_(type == "PNG" ? WithoutTexts(bytes)
                             : QByteArray::fromRawData(bytes.data(), std::ssize(bytes))),
        buffer_(&bytes_) {
    // A pixel takes up to 8 bytes: 16 bits for each color and for the opacity.
    constexpr int kMaxMegabytes = platform::kMaxPixels * 8 / (1 << 20) + 1;
    QImageReader::setAllocationLimit(kMaxMegabytes);
    buffer_.open(QBuffer::ReadOnly);
    reader_.setDevice(&buffer_);
    reader_.setFormat(GetQtFormat(type));
    reader_.setAutoDetectImageFormat(false);
    reader_.setAutoTransform(false);
  }

  QSize StoredSize() const { return reader_.size(); }
  bool IsUpright() const { return reader_.transformation() == QImageIOHandler::TransformationNone; }
  bool IsTurned() const { return reader_.transformation() & QImageIOHandler::TransformationRotate90; }
  // Makes `Read` scale the picture down to `size`. If the file specifies that the picture must be rotated for
  // display, this is the size after the rotation.
  void LimitTo(QSize size) {
    const QSize limited = (IsTurned() ? size.transposed() : size).boundedTo(StoredSize());
    if (!limited.isEmpty() && limited != StoredSize()) reader_.setScaledSize(limited);
  }
  // Converts the colors to sRGB if necessary.
  Image Read() {
    QImage image =
        reader_.scaledSize().isValid() ? QImage() : AllocateImage(StoredSize(), reader_.imageFormat());
    if (!reader_.read(&image)) return {};
    hasChangedColors_ = NeedsColorProfile(image);
    if (hasChangedColors_) image.convertToColorSpace(QColorSpace::SRgb);
    Image decoded = FromQImage(std::move(image));
    return IsUpright() ? decoded : FromQImage(Turn(ToQImage(decoded), reader_.transformation()));
  }
  // Reports whether `Read` returned the pixels exactly as they are stored in the file.
  bool HasKeptPixels() const { return IsUpright() && !hasChangedColors_; }

 private:
  QByteArray bytes_;
  QBuffer buffer_;
  QImageReader reader_;
  bool hasChangedColors_ = false;
};

struct TiffPage {
  // Pixels per inch. Not read with Qt, which invents a resolution if the file doesn't specify one.
  std::optional<QSizeF> resolution;
  uint64_t numbersPerPixel = 1;  // values per pixel: one for each color, and any others that programs add for
                                 // their own use
};

// Reads the properties of the first page from its directory. The directory starts with a u16 number of
// entries. Each entry consists of a u16 tag, u16 type, u32 count, and u32 value or offset.
TiffPage ReadTiffPage(std::string_view bytes) {
  enum Tag { kNumbersOfPixel = 277, kAcross = 282, kDown = 283, kUnit = 296 };
  enum Kind { kShort = 3, kLong = 4 };
  enum Unit { kInch = 2, kCentimetre = 3 };
  const auto number = [&](uint64_t at, size_t width) {
    std::string field(platform::LittleEndianReader(bytes).Skip(at).ReadBytes(width));
    if (bytes.starts_with("MM")) std::ranges::reverse(field);
    field.resize(4);
    return uint64_t{platform::LittleEndianReader(field).ReadU32()};
  };
  const auto fraction = [&](uint64_t at) {
    return 1.0 * number(at, 4) / std::max<uint64_t>(number(at + 4, 4), 1);
  };

  TiffPage page;
  QSizeF resolution;
  uint64_t unit = kInch;
  const uint64_t directory = number(4, 4);
  for (uint64_t i = 0; i < number(directory, 2); ++i) {
    const uint64_t entry = directory + 2 + 12 * i, tag = number(entry, 2), kind = number(entry + 2, 2);
    if (tag == kAcross) resolution.setWidth(fraction(number(entry + 8, 4)));
    if (tag == kDown) resolution.setHeight(fraction(number(entry + 8, 4)));
    if (tag == kUnit) unit = number(entry + 8, 2);
    if (tag == kNumbersOfPixel)
      page.numbersPerPixel = std::max(page.numbersPerPixel, kind == kShort  ? number(entry + 8, 2)
                                                            : kind == kLong ? number(entry + 8, 4)
                                                                            : UINT64_MAX);
  }
  if (unit == kCentimetre) resolution *= 2.54;
  // Some programs write 1 if they don't know the resolution.
  if ((unit == kInch || unit == kCentimetre) && resolution.width() > 1 && resolution.height() > 1)
    page.resolution = resolution;
  return page;
}

// Returns the number of scans in a JPEG file. Files with too many scans are rejected, because decoding each
// scan may take as long as decoding a whole picture, even if the scan consists of only a few bytes.
int CountPasses(std::string_view bytes) {
  constexpr uint8_t kEnd = 0xD9, kScan = 0xDA, kFirstRestart = 0xD0, kPadding = 0xFF;
  int passes = 0;
  for (size_t at = 2; (at = bytes.find('\xFF', at)) < bytes.size() - 1;) {
    const auto marker = static_cast<uint8_t>(bytes[++at]);
    if (marker == kEnd) break;
    passes += marker == kScan;
    // These markers have no length field: escaped 0xFF bytes in the pixel data, padding and restart markers.
    if (marker < 2 || marker == kPadding || (marker >= kFirstRestart && marker < kEnd)) continue;
    if (at + 2 < bytes.size()) at += 1 + (uint8_t(bytes[at + 1]) << 8 | uint8_t(bytes[at + 2]));
  }
  return passes;
}

void SetPixelBox(QSize size, PICTINFO* info) {
  info->box = {0, 0, size.width(), size.height()};
  info->unitsPerInch = kPixelsPerInch;
}

bool MeasureMetafile(std::string_view bytes, PICTINFO* info) {
  if (!platform::IsWindowsMetafile(bytes) && !platform::IsEnhancedMetafile(bytes)) return false;
  const auto header = platform::ReadPlaceableHeader(bytes);
  if (header && !platform::IsEnhancedMetafile(bytes)) {
    info->box = {header->left, header->top, header->right, header->bottom};
    info->unitsPerInch = header->unitsPerInch;
  } else {
    info->SetSize(platform::GetMetafileSize(bytes).value_or(kHeaderlessSize));
  }
  return true;
}

bool MeasureRaster(const RasterFormat& format, std::string_view bytes, PICTINFO* info) {
  const std::optional<ZSIZE> size = format.measure(bytes);
  if (size) SetPixelBox({size->width, size->height}, info);
  return size.has_value();
}

bool ReadRaster(const RasterFormat& format, std::string_view bytes, PICTINFO* info) {
  auto raster = format.read(bytes);
  if (raster) info->picture = Image::FromRaster(std::move(*raster));
  return raster && MeasureRaster(format, bytes, info);
}

const RasterFormat* FindRasterFormat(std::string_view type) {
  for (const RasterFormat* format : {&kBmp, &kPcx, &kTarga})
    if (format->type == type) return format;
  return nullptr;
}

bool MeasureDrawing(std::string_view bytes, PICTINFO* info) {
  const std::optional<TwipSize> size = MeasureWpg(bytes);
  if (size) info->SetSize(*size);
  return size.has_value();
}

bool MeasureWith(const Decoder& decoder, std::string_view type, std::string_view bytes, PICTINFO* info) {
  constexpr int kMaxPasses = 100;  // normal files have ten at most
  constexpr uint64_t kMaxNumbersPerPixel = 8;
  if (type == "JPG" && CountPasses(bytes) > kMaxPasses) return false;
  const TiffPage page = type == "TIF" ? ReadTiffPage(bytes) : TiffPage();
  if (page.numbersPerPixel > kMaxNumbersPerPixel) return false;
  const QSize size = decoder.StoredSize();
  if (size.isEmpty()) return false;
  if (int64_t{size.width()} * size.height() > platform::kMaxPixels) throw TooManyPixels();
  SetPixelBox(size, info);
  info->isTurned = !decoder.IsUpright();
  if (page.resolution)
    info->SetSize({std::llround(size.width() / page.resolution->width() * kTwipsPerInch),
                   std::llround(size.height() / page.resolution->height() * kTwipsPerInch)});
  if (decoder.IsTurned()) std::swap(info->box.right, info->box.bottom);
  return true;
}

}  // namespace

bool MeasureGraphic(std::string_view type, std::string_view bytes, PICTINFO* info) {
  if (type == "WMF") return MeasureMetafile(bytes, info);
  if (type == "WPG") return MeasureDrawing(bytes, info);
  if (const RasterFormat* format = FindRasterFormat(type)) return MeasureRaster(*format, bytes, info);
  return MeasureWith(Decoder(type, bytes), type, bytes, info);
}

bool Read(std::string_view type, std::string_view bytes, ZSIZE minSize, PICTINFO* info) {
  if (type == "WMF") {
    info->picture = {std::string(bytes)};
    return MeasureMetafile(bytes, info);
  }
  if (type == "WPG") {
    info->picture = {ReadWpg(bytes)};
    return !info->picture.metafile.empty() && MeasureDrawing(bytes, info);
  }
  if (const RasterFormat* format = FindRasterFormat(type)) return ReadRaster(*format, bytes, info);
  Decoder decoder(type, bytes);
  if (!MeasureWith(decoder, type, bytes, info)) return false;
  if (type == "JPG") decoder.LimitTo({minSize.width, minSize.height});
  info->picture = decoder.Read();
  if (type == "JPG" && !minSize.width && info->picture.pixels) {
    std::optional<std::string> jpeg = decoder.HasKeptPixels() ? std::string(bytes) : Write("JPG", *info);
    if (jpeg) info->picture.jpeg = std::make_shared<const std::string>(std::move(*jpeg));
  }
  return info->picture.pixels != nullptr;
}

}  // namespace handlers::graphics
