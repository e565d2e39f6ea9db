// Texts on their way to and from the toolkit.
#include <QTextDocument>

#include "platform/code_page.h"
#include "platform/desk/toolkit.h"

namespace desk {
namespace {

// The length of the well-formed multi-byte sequence at the start of the text, or 0.
size_t SequenceLength(std::string_view text) {
  const auto lead = static_cast<uint8_t>(text[0]);
  // Bytes from 0x80 to 0xC1 cannot begin a sequence, so they give 0, as ASCII does. The lead byte
  // 0xE4 needs three bytes; if only two are left, the result is 0 too.
  const size_t length = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : lead >= 0xC2 ? 2 : 0;
  if (length == 0 || length > text.size()) return 0;
  const QByteArray bytes(text.data(), static_cast<qsizetype>(length));
  return bytes.isValidUtf8() ? length : 0;
}

QChar Widen(char character) {
  return QChar(static_cast<char16_t>(platform::ToUnicode(static_cast<uint8_t>(character))));
}

}  // namespace

QString ToQt(std::string_view text) {
  QString wide;
  wide.reserve(static_cast<qsizetype>(text.size()));
  for (char character : text) wide += Widen(character);
  return wide;
}

std::string FromQt(const QString& text) {
  return platform::FromUtf8(text.toStdString());
}

// The bytes C3 A4 become one character, while a lone E4 goes through the code page. Code page
// characters that happen to form a valid sequence are read as UTF-8.
QString MixedToQt(std::string_view text) {
  QString wide;
  while (!text.empty()) {
    const size_t length = SequenceLength(text);
    if (length > 0)
      wide += QString::fromUtf8(text.data(), static_cast<qsizetype>(length));
    else
      wide += Widen(text[0]);
    text.remove_prefix(length > 0 ? length : 1);
  }
  return wide;
}

QString PlainTip(const QString& text) {
  // Qt would render such text as HTML. Escaping shows the tags literally, and `pre` keeps spaces
  // and line breaks.
  if (!Qt::mightBeRichText(text)) return text;
  return "<p style='white-space:pre'>" + text.toHtmlEscaped() + "</p>";
}

}  // namespace desk
