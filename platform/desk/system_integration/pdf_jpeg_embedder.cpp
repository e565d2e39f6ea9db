#include "platform/desk/system_integration/pdf_jpeg_embedder.h"

#include <QCryptographicHash>
#include <optional>

#include "platform/path.h"

namespace desk {
namespace {

struct Frame {
  int width = 0;
  int height = 0;
  const char* colors = nullptr;
};

// Reads the image size and the color space from a JPEG file. Returns nothing if the file is damaged, or if it
// doesn't have either one or three color components with 8 bits each.
//
// The file starts with the bytes FF D8. They are followed by several segments, all with the same structure.
// The segment of kind C0, C1 or C2 contains the size and the number of colors. Numbers are big-endian.
//
//   segment   FF, kind (1 byte), length (2 bytes), data
//   C0 to C2  bits per color (1 byte), height (2 bytes), width (2 bytes), number of colors (1 byte)
std::optional<Frame> ReadFrame(std::string_view file) {
  enum Kind { kBaseline = 0xC0, kProgressive = 0xC2, kScan = 0xDA, kFilling = 0xFF };
  const auto byte = [&](size_t at) { return at < file.size() ? static_cast<uint8_t>(file[at]) : 0; };
  const auto number = [&](size_t at) { return byte(at) << 8 | byte(at + 1); };
  if (number(0) != 0xFFD8) return std::nullopt;
  for (size_t at = 2; byte(at) == 0xFF && byte(at + 1) != kScan;) {
    const int kind = byte(at + 1);
    if (kind >= kBaseline && kind <= kProgressive) {
      const int count = byte(at + 9);
      const Frame frame{number(at + 7), number(at + 5), count == 1 ? "/DeviceGray" : "/DeviceRGB"};
      const bool isPlain = byte(at + 4) == 8 && (count == 1 || count == 3);
      return isPlain && frame.width && frame.height ? std::optional(frame) : std::nullopt;
    }
    at += kind == kFilling ? 1 : 2 + number(at + 2);
  }
  return std::nullopt;
}

}  // namespace

PdfJpegEmbedder::PdfJpegEmbedder(QFile& document)
    : document_(document), jpegs_(QFile::decodeName(platform::GetLargeTempPath().c_str()) + "/XXXXXX") {}

bool PdfJpegEmbedder::Draw(QPainter& painter, const QRectF& rect, std::string_view jpegBytes) {
  const QByteArray hash = QCryptographicHash::hash(jpegBytes, QCryptographicHash::Sha1);
  auto known = files_.find(hash);
  if (known == files_.end()) {
    Placeholder placeholder;
    if (!AddFile(jpegBytes, &placeholder)) return false;
    known = files_.emplace(hash, std::move(placeholder)).first;
  }
  // When an image is drawn for the first time, Qt adds it to the end of the document as a new object. The
  // object starts with its number, as in "7 0 obj".
  const qint64 end = document_.size();
  painter.drawImage(rect, known->second.pixel);
  if (!known->second.object) {
    document_.seek(end);
    known->second.object = document_.read(10).split(' ')[0].toUInt();
    document_.seek(document_.size());
  }
  return true;
}

bool PdfJpegEmbedder::AddFile(std::string_view jpegBytes, Placeholder* placeholder) {
  const std::optional<Frame> frame = ReadFrame(jpegBytes);
  if (!frame || (!jpegs_.isOpen() && !jpegs_.open())) return false;
  placeholder->pixel = QImage(1, 1, QImage::Format_RGB32);
  placeholder->pixel.fill(Qt::white);
  placeholder->properties = "/Width " + QByteArray::number(frame->width) + "\n/Height " +
                            QByteArray::number(frame->height) + "\n/BitsPerComponent 8\n/ColorSpace " +
                            frame->colors;
  placeholder->start = jpegs_.size();
  placeholder->size = std::ssize(jpegBytes);
  return jpegs_.seek(placeholder->start) &&
         jpegs_.write(jpegBytes.data(), placeholder->size) == placeholder->size && jpegs_.flush();
}

bool PdfJpegEmbedder::Append() {
  constexpr qint64 kBlockSize = 1 << 20;
  constexpr qint64 kMaxTrailerSize = 4096;
  document_.seek(std::max<qint64>(document_.size() - kMaxTrailerSize, 0));
  QByteArray end = document_.readAll();
  end.remove(0, end.lastIndexOf("trailer"));
  const QByteArray entries = end.left(end.indexOf(">>"));
  const QByteArray previousTable = end.mid(end.indexOf("startxref") + 9).simplified().split(' ')[0];
  if (!document_.seek(previousTable.toLongLong()) || document_.read(4) != "xref") return false;
  if (files_.empty()) return true;
  const auto text = [](auto number) { return QByteArray::number(number); };

  bool isComplete = document_.seek(document_.size());
  const auto write = [&](QByteArrayView bytes) {
    isComplete &= document_.write(bytes.data(), bytes.size()) == bytes.size();
  };
  QByteArray table = "xref\n";
  for (const auto& [hash, placeholder] : files_) {
    if (!placeholder.object) continue;
    table +=
        text(placeholder.object) + " 1\n" + text(document_.size()).rightJustified(10, '0') + " 00000 n \n";
    write(text(placeholder.object) + " 0 obj\n<<\n/Type /XObject\n/Subtype /Image\n" +
          placeholder.properties + "\n/Length " + text(placeholder.size) +
          "\n/Filter /DCTDecode\n>>\nstream\n");
    isComplete &= jpegs_.seek(placeholder.start);
    for (qint64 left = placeholder.size; left > 0 && isComplete; left -= std::min(left, kBlockSize)) {
      const QByteArray block = jpegs_.read(std::min(left, kBlockSize));
      isComplete &= block.size() == std::min(left, kBlockSize);
      write(block);
    }
    write("\nendstream\nendobj\n");
  }
  const QByteArray start = text(document_.size());
  write(table + entries + "/Prev " + previousTable + "\n>>\nstartxref\n" + start + "\n%%EOF\n");
  return document_.flush() && isComplete;
}

}  // namespace desk
