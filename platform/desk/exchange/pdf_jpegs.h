// JPEG files in a PDF document as they are, where the toolkit would write their pixels.
//
// It draws a stand-in of one pixel for each. Behind the finished document, an update as the format has them
// puts the file in that object's place.
#pragma once

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <map>
#include <string>

namespace desk {

class PdfJpegs {
 public:
  // The buffer in which the toolkit writes the document.
  explicit PdfJpegs(QBuffer& document) : document_(document) {}

  // False, and nothing is drawn, for the rare kinds of file that a document cannot hold.
  bool Draw(QPainter& painter, const QRectF& rect, std::string_view file);
  // Once the document is complete.
  void Append();

 private:
  struct StandIn {
    QImage pixel;
    uint32_t object = 0;
  };

  QBuffer& document_;
  std::map<std::string, StandIn, std::less<>> files_;
};

}  // namespace desk
