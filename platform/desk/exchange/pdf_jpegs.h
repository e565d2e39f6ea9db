// JPEG files in a PDF document as they are, where the toolkit would write their pixels.
//
// It draws a stand-in of one pixel for each. Behind the finished document, an update as the format has them
// puts the file in that object's place.
#pragma once

#include <QFile>
#include <QImage>
#include <QPainter>
#include <map>
#include <string>

namespace desk {

class PdfJpegs {
 public:
  // The file to which the toolkit writes the document.
  explicit PdfJpegs(QFile& document) : document_(document) {}

  // False, and nothing is drawn, for the rare kinds of file that a document cannot hold.
  bool Draw(QPainter& painter, const QRectF& rect, std::string_view file);
  // Once the document is complete. False when the disk has not taken all of it, since the toolkit does not
  // tell.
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
