// Converts text to and from Qt strings.
#include <QCollator>
#include <QTextDocument>

#include "platform/code_page.h"
#include "platform/desk/qt_interop.h"
#include "platform/mixed_text.h"

namespace desk {
namespace {

// The cast to `uint8_t` matters where `char` is signed: without it, the byte 0xE9 would be passed
// on as a negative number.
QChar ToQChar(char character) {
  return QChar(static_cast<char16_t>(platform::ToUnicode(static_cast<uint8_t>(character))));
}

}  // namespace

QString ToQt(std::string_view text) {
  QString wide;
  wide.reserve(static_cast<qsizetype>(text.size()));
  for (char character : text) wide += ToQChar(character);
  return wide;
}

// Goes through UTF-32, so that a character stored as a surrogate pair is transliterated as one
// code point.
std::string FromQt(const QString& text) {
  return platform::Transliterate(text.toStdU32String());
}

QString DisplayedTextToQt(std::string_view text) {
  return QString::fromStdString(platform::MixedToUtf8(text));
}

const QCollator& GetNameCollator() {
  static const QCollator* const order = [] {
    const QLocale own = QCollator().locale();
    // The locale "C" only compares character codes, so English is used instead.
    auto* made = new QCollator(own.language() == QLocale::C ? QLocale(QLocale::English) : own);
    made->setCaseSensitivity(Qt::CaseInsensitive);
    // Compares runs of digits as numbers, so that "file9" comes before "file10".
    made->setNumericMode(true);
    return made;
  }();
  return *order;
}

// Text that Qt would take for HTML is escaped so that its tags appear literally, and `pre` keeps
// its line breaks.
QString EscapeTipText(const QString& text) {
  if (!Qt::mightBeRichText(text)) return text;
  return "<p style='white-space:pre'>" + text.toHtmlEscaped() + "</p>";
}

}  // namespace desk
