#include "platform/desk/exchange/pdf_jpegs.h"

#include <optional>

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

bool PdfJpegEmbedder::Draw(QPainter& painter, const QRectF& rect, std::string_view jpegBytes) {
  auto known = files_.find(jpegBytes);
  if (known == files_.end()) {
    if (!ReadFrame(jpegBytes)) return false;
    known = files_.emplace(jpegBytes, Placeholder{QImage(1, 1, QImage::Format_RGB32)}).first;
    known->second.pixel.fill(Qt::white);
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

bool PdfJpegEmbedder::Append() {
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
  for (const auto& [file, placeholder] : files_) {
    if (!placeholder.object) continue;
    table +=
        text(placeholder.object) + " 1\n" + text(document_.size()).rightJustified(10, '0') + " 00000 n \n";
    const Frame frame = *ReadFrame(file);
    write(text(placeholder.object) + " 0 obj\n<<\n/Type /XObject\n/Subtype /Image\n/Width " +
          text(frame.width) + "\n/Height " + text(frame.height) + "\n/BitsPerComponent 8\n/ColorSpace " +
          frame.colors + "\n/Length " + text(file.size()) + "\n/Filter /DCTDecode\n>>\nstream\n");
    write(file);
    write("\nendstream\nendobj\n");
  }
  const QByteArray start = text(document_.size());
  write(table + entries + "/Prev " + previousTable + "\n>>\nstartxref\n" + start + "\n%%EOF\n");
  return document_.flush() && isComplete;
}

}  // namespace desk
