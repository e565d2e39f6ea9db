// Inserts JPEG files into a PDF document without changing them. Qt would store their pixels instead, which
// take up much more space.
//
// For each file, Qt draws a single-pixel placeholder. After Qt has completed the document, `Append` adds an
// incremental update to the end of the document. It replaces the placeholders with the JPEG files. Until
// then, these files are kept in a temporary file, because a document can contain hundreds of photos.
#pragma once

#include <QFile>
#include <QImage>
#include <QPainter>
#include <QTemporaryFile>
#include <map>
#include <string>

namespace desk {

class PdfJpegEmbedder {
 public:
  // `document` is the file to which Qt writes the PDF document.
  explicit PdfJpegEmbedder(QFile& document);

  // Draws the placeholder for a JPEG file. Returns false and draws nothing if the file is damaged, if it is
  // an unusual type of JPEG file, such as one with four colors, or if there is no space for it on the disk.
  bool Draw(QPainter& painter, const QRectF& rect, std::string_view jpegBytes);
  // Must be called when Qt has completed the document. Returns false if the document could not be written
  // completely, for example because the disk is full. Qt doesn't report this itself.
  bool Append();

 private:
  struct Placeholder {
    QImage pixel;
    QByteArray properties;  // entries of the PDF object that describe the picture
    qint64 start, size;     // position in `jpegs_`
    uint32_t object = 0;
  };

  bool AddFile(std::string_view jpegBytes, Placeholder* placeholder);

  QFile& document_;
  QTemporaryFile jpegs_;
  std::map<QByteArray, Placeholder> files_;  // by the hash of their bytes
};

}  // namespace desk
