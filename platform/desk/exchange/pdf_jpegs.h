// Inserts JPEG files into a PDF document without changing them. Qt would store their pixels instead, which
// take up much more space.
//
// Qt draws a placeholder of a single pixel for each file. After Qt has completed the document, `Append` adds
// an update to its end, as PDF documents can have them. The update replaces the placeholders with the JPEG
// files.
#pragma once

#include <QFile>
#include <QImage>
#include <QPainter>
#include <map>
#include <string>

namespace desk {

class PdfJpegEmbedder {
 public:
  // `document` is the file to which Qt writes the PDF document.
  explicit PdfJpegEmbedder(QFile& document) : document_(document) {}

  // Draws the placeholder for a JPEG file. Returns false and draws nothing if the file is damaged or of a
  // rare kind, such as one with four colors.
  bool Draw(QPainter& painter, const QRectF& rect, std::string_view jpegBytes);
  // Must be called when Qt has completed the document. Returns false if the document could not be written
  // completely, for example because the disk is full. Qt doesn't report this itself.
  bool Append();

 private:
  struct Placeholder {
    QImage pixel;
    uint32_t object = 0;
  };

  QFile& document_;
  std::map<std::string, Placeholder, std::less<>> files_;
};

}  // namespace desk
