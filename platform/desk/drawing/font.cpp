/*
 * Gives fonts their sizes, lists the available faces and converts between `Font` and `QFont`. A
 * `Font` holds a pointer to a shared `FontFace` plus its own size, underline and strikeout. The
 * face measures in ems, and the methods here multiply by the size, so fonts of different sizes can
 * use one face.
 */
#include "platform/desk/font.h"

#include <QFontDatabase>
#include <QFontInfo>

#include "platform/code_page.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing/font_face.h"
#include "platform/desk/qt_interop.h"

namespace desk {
namespace {

std::vector<FaceInfo> ListFaces() {
  Desk_InitializeToolkit();
  std::vector<FaceInfo> faces = {{"Arial", FontFamily::kSwiss},
                                 {"Courier New", FontFamily::kModern},
                                 {"Symbol", FontFamily::kDecorative, true},
                                 {"Times New Roman", FontFamily::kRoman}};
  // The toolkit must be running before its font database is used. Bitmap fonts are left out, as
  // are names that don't survive the conversion to bytes and back, since a `FontSpec` could not
  // refer to them.
  for (const QString& listed : QFontDatabase::families()) {
    const QString name = listed.section(" [", 0, 0);  // without the name of the manufacturer
    if (QFontDatabase::isPrivateFamily(listed) || !QFontDatabase::isSmoothlyScalable(listed) ||
        ToQt(FromQt(name)) != name)
      continue;
    const bool symbol = QFontDatabase::writingSystems(listed) == QList{QFontDatabase::Symbol};
    const FontFamily family = symbol                                ? FontFamily::kDecorative
                              : QFontDatabase::isFixedPitch(listed) ? FontFamily::kModern
                                                                    : GuessFamily(listed);
    faces.push_back({FromQt(name), family, symbol});
  }
  std::ranges::stable_sort(
      faces, [](const auto& a, const auto& b) { return platform::CompareNoCase(a, b) < 0; }, &FaceInfo::name);
  // The sort is stable and the four fixed faces were added first, so they win over installed fonts
  // of the same name.
  const auto twice = std::ranges::unique(faces, platform::EqualNoCase, &FaceInfo::name);
  faces.erase(twice.begin(), twice.end());
  return faces;
}

}  // namespace

Font::Font(const FontSpec& spec)
    : face_(&FontFace::Get(spec)), size_(spec.size), underline_(spec.underline), strikeout_(spec.strikeout) {}

// The face may have been loaded for a font with another size or underline, so its spec is only
// right for the other fields.
FontSpec Font::GetSpec() const {
  FontSpec spec = face_->Spec();
  spec.size = size_;
  spec.underline = underline_;
  spec.strikeout = strikeout_;
  return spec;
}

Font Font::WithSize(double size) const {
  Font font = *this;
  font.size_ = size;
  return font;
}

// Bold glyphs have their own widths, so this needs another face, unlike `WithSize`.
Font Font::WithBold(bool bold) const {
  FontSpec spec = GetSpec();
  spec.bold = bold;
  return Font(spec);
}

double Font::Ascent() const {
  return face_->GetMeasures().ascent * size_;
}

double Font::Descent() const {
  return face_->GetMeasures().descent * size_;
}

double Font::Leading() const {
  return face_->GetMeasures().leading * size_;
}

double Font::AverageWidth() const {
  return face_->GetMeasures().averageWidth * size_;
}

double Font::Width(uint8_t character) const {
  return face_->GetGlyph(character).width * size_;
}

double Font::Kerning(uint8_t left, uint8_t right) const {
  return face_->Kerning(left, right) * size_;
}

// Kerning is added between neighbors only, not before the first character. Empty text has width 0.
double Font::Width(std::string_view text) const {
  double width = 0;
  for (size_t i = 0; i < text.size(); ++i)
    width += Width(text[i]) + (i > 0 ? Kerning(text[i - 1], text[i]) : 0);
  return width;
}

const std::vector<FaceInfo>& Font_Faces() {
  // Listed once and never deleted, so references stay valid, but fonts installed later don't
  // appear.
  static const auto* faces = new std::vector<FaceInfo>(ListFaces());
  return *faces;
}

ZSIZE Font_DialogBaseUnits(const Font& font) {
  constexpr std::string_view kLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
  return {qRound(font.Width(kLetters) / kLetters.size()), qRound(font.Height())};
}

QFont ToQt(const Font& font) {
  QFont result = font.GetFace().GetQtFont();
  result.setHintingPreference(QFont::PreferDefaultHinting);
  // This replaces the large pixel size of the face's font. Qt only accepts sizes above zero, hence
  // the minimum of one point.
  result.setPointSizeF(std::max(font.Size() / PointsToPixels(1), 1.0));
  result.setUnderline(font.IsUnderlined());
  result.setStrikeOut(font.IsStruckOut());
  return result;
}

Font FromQt(const QFont& font) {
  // Names such as "Sans Serif" don't refer to a certain font. Only Qt can determine which font is used for
  // them.
  const bool isGeneric =
      font.family().isEmpty() ||
      QStringList{"sans serif", "sans", "sans-serif", "serif", "monospace"}.contains(font.family().toLower());
  // `pointSizeF` is -1 if the font's size was set in pixels.
  return Font({.face = FromQt(isGeneric ? QFontInfo(font).family() : font.family()),
               .size = font.pointSizeF() > 0 ? PointsToPixels(font.pointSizeF()) : font.pixelSize(),
               .bold = font.bold(),
               .italic = font.italic(),
               .underline = font.underline(),
               .strikeout = font.strikeOut()});
}

}  // namespace desk
