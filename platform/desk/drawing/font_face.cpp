/*
 * Finds out which glyph each of the 256 bytes is in a requested font, and how wide it is.
 * `FontFace::Get` looks for a loaded face; otherwise, the constructor picks a family with
 * `ChooseFamily`, turns each byte into a Unicode character by code page or symbol table, and lets
 * `FindGlyph` look it up, if necessary in another font. Kerning and fonts of a certain size are
 * only determined when they are requested, and are then kept. The caches have no locks, so all
 * calls must come from one thread.
 */
#include "platform/desk/drawing/font_face.h"

#include <QApplication>
#include <QFontDatabase>
#include <QFontMetricsF>
#include <QGlyphRun>
#include <QRegularExpression>
#include <QTextLayout>

#include "platform/code_page.h"
#include "platform/desk/desktop.h"
#include "platform/desk/font_character_set.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window_system/qt_application.h"
#include "platform/symbol_fonts.h"

namespace desk {
namespace {

constexpr int kDesignSize = 2048;  // pixels; so large that hinting doesn't affect the metrics
constexpr size_t kMaxSizes = 24;
// At this size, the test font has characters 10 wide, an ascent of 12 and a descent of 4. In ems,
// these are 0.625, 0.75 and 0.25, which a double stores exactly, so tests can compare positions
// without a tolerance.
constexpr double kTestSize = 16;
constexpr double kTestWidth = 10 / kTestSize;
constexpr FontFace::Measures kTestMeasures{12 / kTestSize, 4 / kTestSize, 0,
                                           kTestWidth,     1 / kTestSize, 1 / kTestSize};

// Replacements for Arial, Times New Roman and Courier New, in this order. Each character has the same width
// as in the original font.
constexpr char kSans[] = "Liberation Sans";
constexpr char kSerif[] = "Liberation Serif";
constexpr char kMono[] = "Liberation Mono";

bool testFace = false;

// Expects a name in lowercase. The patterns cover the whole name, so "arial" matches but "arial
// black" doesn't. Returns null if there is no replacement.
const char* FindReplacement(const QString& name) {
  static const QRegularExpression kSansNames(
      "^(arial|helv|helvetica|ms sans serif|microsoft sans serif|ms shell dlg.*|swiss|system|small "
      "fonts|geneva|"
      "univers|tahoma)$");
  static const QRegularExpression kSerifNames(
      "^(times.*|tms rmn|ms serif|cg times|roman|dutch|new york|symbol)$");
  static const QRegularExpression kMonoNames(
      "^(courier.*|fixedsys|terminal|lucida console|letter gothic|monaco)$");
  return kSansNames.match(name).hasMatch()    ? kSans
         : kSerifNames.match(name).hasMatch() ? kSerif
         : kMonoNames.match(name).hasMatch()  ? kMono
                                              : nullptr;
}

// Bitmap fonts don't count, because the metrics are taken at `kDesignSize` and then scaled.
bool IsInstalled(const QString& name) {
  return QFontDatabase::families().contains(name, Qt::CaseInsensitive) &&
         QFontDatabase::isSmoothlyScalable(name);
}

// Tries, in this order, the installed font, a replacement with the same widths, the system's
// suggestion, and finally the kind of font. The ending is removed first: "Times New Roman Cyr" is
// looked up as "times new roman", and its character set is handled separately.
QString ChooseFamily(const FontSpec& spec) {
  if (spec.face.empty() && spec.family == FontFamily::kAny) return QApplication::font().family();
  static const QRegularExpression kNationalEnding(" (ce|cyr|greek|tur|baltic|\\(.*\\))$");
  const QString name = ToQt(spec.face).toLower().remove(kNationalEnding);
  if (IsInstalled(name)) return name;
  if (const char* replacement = FindReplacement(name)) return replacement;

  // For many fonts that are not installed, the system suggests a similar one. But if it doesn't recognize the
  // name, it returns a default font that is much wider than most. That font isn't used.
  const QString similar = QFontInfo(QFont(name)).family();
  if (!name.isEmpty() && similar != QFontInfo(QFont("no such face")).family()) return similar;
  // LibreOffice marks all fonts in a .docx file as `kRoman`, even Calibri.
  FontFamily family = spec.family;
  // Only these two values are doubted; any other family is used as specified. The guess needs the
  // name with its capitals, so it doesn't use `name`.
  if (family == FontFamily::kAny || family == FontFamily::kRoman) {
    if (const FontFamily guess = GuessFamily(ToQt(spec.face)); guess != FontFamily::kAny) family = guess;
  }
  // `kAny` and the remaining families end up as sans serif.
  return family == FontFamily::kRoman ? kSerif : family == FontFamily::kModern ? kMono : kSans;
}

uint32_t GetCodePage(uint8_t characterSet) {
  static const std::map<uint8_t, uint32_t> kPages = {{kOemSet, platform::kOem},
                                                     {161, 1253},
                                                     {162, 1254},
                                                     {177, 1255},
                                                     {178, 1256},
                                                     {186, 1257},
                                                     {204, 1251},
                                                     {222, 874},
                                                     {238, 1250}};
  // Sets that aren't listed are read as Windows Latin.
  const auto found = kPages.find(characterSet);
  return found == kPages.end() ? platform::kWindowsLatin : found->second;
}

// The names "Symbol" and "Wingdings" are enough, whatever the character set. Other symbol fonts
// must be requested with `kSymbolSet`.
bool IsSymbolFace(const FontSpec& spec) {
  return spec.characterSet == kSymbolSet || platform::EqualNoCase(spec.face, "Symbol") ||
         platform::EqualNoCase(spec.face, "Wingdings");
}

FontCharacterSet MakeCodePageSet(uint32_t codePage) {
  FontCharacterSet set;
  for (size_t character = ' '; character < set.codes.size(); ++character) {
    const std::u32string codes = platform::Decode(std::string(1, static_cast<char>(character)), codePage);
    // Bytes that have no single character in the code page, or that are control characters, are
    // not entered in the set.
    if (codes.size() == 1 && QChar::category(codes[0]) != QChar::Other_Control)
      set.codes[character] = codes[0];
  }
  return set;
}

FontCharacterSet MakeSymbolSet(platform::SignToUnicode toUnicode) {
  FontCharacterSet set{.isSymbol = true};
  for (size_t character = ' '; character < set.codes.size(); ++character)
    set.codes[character] = toUnicode(static_cast<uint8_t>(character));
  return set;
}

char32_t GetCharacterCode(uint8_t character, const FontSpec& spec, const QRawFont& font) {
  if (character < ' ') return 0;
  // Symbol fonts such as Wingdings don't store their glyphs under the Unicode characters for the symbols. The
  // code of a glyph is this number plus the byte.
  constexpr char32_t kSymbolArea = 0xF000;
  const FontCharacterSet& set = Font_CharacterSet(spec);
  // "A" serves as a probe. If the font has a glyph at 0xF041, it is a real symbol font. A
  // replacement font lacks it, and the symbols are then looked up by their Unicode characters.
  if (set.isSymbol && font.supportsCharacter(kSymbolArea + 'A')) return kSymbolArea + character;
  constexpr char32_t kSoftHyphen = 0xAD;  // only marks where a word can be divided, so it isn't drawn
  // This compares the character and not the byte, because byte 0xAD can be something else, such as
  // an arrow in the Symbol encoding.
  return set.codes[character] == kSoftHyphen ? 0 : set.codes[character];
}

}  // namespace

// The order decides if several words match: "DejaVu Sans Mono" is `kModern`, and "MS Sans Serif"
// is `kSwiss`. A word counts only if no lowercase letter follows it, and capitals matter.
FontFamily GuessFamily(const QString& name) {
  static const std::pair<QRegularExpression, FontFamily> kWords[] = {
      {QRegularExpression("(Mono|Typewriter|Console|Consolas|Code)(?![a-z])"), FontFamily::kModern},
      {QRegularExpression("(Sans|Gothic|Grotesk|Aptos|Calibri|Candara|Corbel|Roboto|Segoe|Tahoma|Trebuchet|"
                          "Verdana)(?![a-z])"),
       FontFamily::kSwiss},
      {QRegularExpression("(Serif|Roman)(?![a-z])"), FontFamily::kRoman}};
  for (const auto& [words, family] : kWords)
    if (words.match(name).hasMatch()) return family;
  return FontFamily::kAny;
}

// Symbol sets are kept per converter and the others per code page, so many fonts share one set.
// Entries are never removed, and a map doesn't move them, so the returned references stay valid.
const FontCharacterSet& Font_CharacterSet(const FontSpec& spec) {
  if (IsSymbolFace(spec)) {
    static auto* const faces = new std::map<platform::SignToUnicode, FontCharacterSet>;
    const platform::SignToUnicode known = platform::FindSymbolConverter(spec.face),
                                  toUnicode = known ? known : platform::SymbolToUnicode;
    const auto face = faces->find(toUnicode);
    return face != faces->end() ? face->second : (*faces)[toUnicode] = MakeSymbolSet(toUnicode);
  }
  static auto* const pages = new std::map<uint32_t, FontCharacterSet>;
  const uint32_t page = GetCodePage(spec.characterSet);
  const auto known = pages->find(page);
  return known != pages->end() ? known->second : (*pages)[page] = MakeCodePageSet(page);
}

// Affects only fonts that are created afterwards. Existing ones keep their face.
void UseTestFont(bool enable) {
  testFace = enable;
}

const FontFace& FontFace::Get(const FontSpec& spec) {
  using Key = std::tuple<std::string, bool, bool, uint8_t, FontFamily, bool>;
  static auto* faces = new std::map<Key, std::unique_ptr<FontFace>>;
  // `testFace` is part of the key, so test faces and real ones never mix. A new key creates an
  // empty entry, which the next line fills. Faces are never deleted, so a `Font` can hold a plain
  // pointer.
  auto& face = (*faces)[{spec.face, spec.bold, spec.italic, spec.characterSet, spec.family, testFace}];
  if (!face) face.reset(new FontFace(spec, testFace));
  return *face;
}

FontFace::FontFace(const FontSpec& spec, bool forTests) : spec_(spec), forTests_(forTests) {
  Desk_InitializeToolkit();
  font_ = QFont(forTests ? kMono : ChooseFamily(spec));
  font_.setBold(spec.bold);
  font_.setItalic(spec.italic);
  font_.setPixelSize(kDesignSize);
  // With full hinting, every glyph would start at a whole pixel, so the gaps between the letters would vary.
  font_.setHintingPreference(QFont::PreferVerticalHinting);
  // The font's own source must come first: `FindGlyph` and `Kerning` treat source 0 as the font
  // itself, and higher numbers as fallbacks.
  sources_.push_back(QRawFont::fromFont(font_));

  for (size_t character = 0; character < glyphs_.size(); ++character) {
    glyphs_[character] = FindGlyph(GetCharacterCode(static_cast<uint8_t>(character), spec, sources_[0]));
    // The test width applies to all bytes, even those that show nothing.
    if (forTests) glyphs_[character].width = kTestWidth;
  }

  double letters = 0;
  for (uint8_t letter = 'a'; letter <= 'z'; ++letter) letters += glyphs_[letter].width / 26;
  // This reference may only be taken after the loop, because `FindGlyph` can add to `sources_` and
  // thereby move its elements.
  const QRawFont& own = sources_[0];
  measures_ = forTests ? kTestMeasures
                       : Measures{own.ascent() / kDesignSize,
                                  own.descent() / kDesignSize,
                                  std::max(own.leading(), 0.0) / kDesignSize,
                                  letters,
                                  own.underlinePosition() / kDesignSize,
                                  own.lineThickness() / kDesignSize};
}

FontFace::Glyph FontFace::FindGlyph(char32_t code) {
  if (code == 0 || !sources_[0].isValid()) return {};
  const QString text = QString::fromUcs4(&code, 1);
  Glyph glyph{code, sources_[0].glyphIndexesForString(text).value(0)};
  // Index 0 means that the font lacks the character. Laying out the text makes Qt choose another
  // font that has it. Test faces skip this, so that they don't depend on what else is installed.
  if (glyph.index == 0 && !forTests_) {
    QTextLayout layout(text, font_);
    layout.beginLayout();
    layout.createLine();
    layout.endLayout();
    if (const QRawFont other = layout.glyphRuns().value(0).rawFont(); other.isValid()) {
      const auto known = std::ranges::find(sources_, other);
      // For a new font, this is the current size of `sources_`, and therefore its index once it
      // has been added. The number fits into a byte, since at most 224 bytes have a character to
      // look up. If Qt finds no font, the glyph for missing characters remains.
      glyph.source = static_cast<uint8_t>(known - sources_.begin());
      glyph.index = other.glyphIndexesForString(text).value(0);
      if (known == sources_.end()) sources_.push_back(other);
    }
  }
  const QRawFont& source = sources_[glyph.source];
  // Design metrics aren't rounded by hinting, so the width is right at every size.
  glyph.width =
      source.advancesForGlyphIndexes({glyph.index}, QRawFont::UseDesignMetrics).value(0).x() / kDesignSize;
  return glyph;
}

double FontFace::Kerning(uint8_t left, uint8_t right) const {
  if (forTests_) return 0;
  // The key consists of both bytes: "A" and "V" give 0x4156. The 0 is stored at once, so pairs
  // without kerning are also measured only once.
  const auto [place, isNew] = kerning_.try_emplace(left << 8 | right, 0);
  if (!isNew) return place->second;

  // Scripts that connect their letters or are written from right to left aren't kerned. Qt would measure them
  // as properly arranged text, but here, their glyphs are simply drawn one after another.
  const auto kerns = [](const Glyph& glyph) {
    // Both glyphs must come from the font itself, as a pair from two fonts has no common kerning.
    // The comparison uses the order of Qt's scripts, in which Latin and Greek come before
    // Cyrillic.
    return glyph.code != 0 && glyph.source == 0 && QChar::script(glyph.code) <= QChar::Script_Cyrillic;
  };
  if (!kerns(glyphs_[left]) || !kerns(glyphs_[right])) return 0;
  QFont font = font_;
  font.setLetterSpacing(QFont::AbsoluteSpacing, 1);  // with any letter spacing, Qt doesn't use ligatures
  const QFontMetricsF metrics(font);
  const QString first = QString::fromUcs4(&glyphs_[left].code, 1);
  const QString second = QString::fromUcs4(&glyphs_[right].code, 1);
  // The kerning is the difference between the pair and its separate letters. For "AV" in Arial, it
  // is about -152 of 2048 pixels, which is stored as -0.074. Differences of up to 1.5 pixels count
  // as none.
  const double units = metrics.horizontalAdvance(first + second) - metrics.horizontalAdvance(first) -
                       metrics.horizontalAdvance(second);
  if (std::abs(units) > 1.5) place->second = static_cast<float>(units / kDesignSize);
  return place->second;
}

const std::vector<QRawFont>& FontFace::GetRawFonts(double size) const {
  if (const auto found = sourcesBySize_.find(size); found != sourcesBySize_.end()) return found->second;
  // A 25th size discards all the others, so callers must not keep the returned reference beyond
  // the next call.
  if (sourcesBySize_.size() >= kMaxSizes) sourcesBySize_.clear();
  // The copies keep the order of `sources_`, so the source number of a glyph is also valid here.
  // `sources_` itself stays at the design size.
  std::vector<QRawFont>& fonts = sourcesBySize_[size] = sources_;
  // Unlike `QFont`, `QRawFont` also supports fractional sizes.
  for (QRawFont& font : fonts) font.setPixelSize(size);
  return fonts;
}

Font::Font() {
  Desk_InitializeToolkit();
  *this = FromQt(QApplication::font());
  // The size of the system's font would make test results depend on the computer.
  if (testFace) size_ = kTestSize;
}

}  // namespace desk
