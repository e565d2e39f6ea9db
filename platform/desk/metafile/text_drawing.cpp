// The `Player` functions for text. Letters are never mirrored, even if the metafile's coordinates are. They
// are only stretched together with the whole picture, or if the font specifies a width.
#include <QFontMetricsF>
#include <numbers>
#include <numeric>

#include "platform/code_page.h"
#include "platform/desk/drawing/surface.h"
#include "platform/desk/metafile/player.h"
#include "platform/desk/qt_interop.h"

namespace desk::metafile {
namespace {

// Turns text into positioned characters and draws them on the surface. Text that is stored as
// bytes is first decoded into characters with matching advances, and then takes the same path as
// Unicode text. This path chooses a font size for the surface, determines the width of each
// character, and then moves, stretches and rotates the surface so that the text can be drawn as a
// simple horizontal line. Characters in the font's character set are drawn together as bytes, and
// the others one by one with Qt. Depending on the alignment flags, the current position is used as
// the origin and then moved.
constexpr uint8_t kWindowsSymbolSet = 2;
// The values overlap: kCenter contains the bit of kRight, and kBaseline that of kBottom. They must
// therefore be compared with all masked bits, and not tested as single flags.
constexpr uint32_t kMovesPosition = 1, kHorizontalBits = 6, kRight = 2, kCenter = 6;
constexpr uint32_t kVerticalBits = 24, kBottom = 8, kBaseline = 24;
constexpr size_t kMaxFaces = 48;  // limited, because each face remains in memory
constexpr double kDefaultPoints = 10;
constexpr double kMaxSize = 1e5;
constexpr double kDegrees = 180 / std::numbers::pi;
// In a metafile, the width of a font is a weighted average of the widths of all letters and the space, in
// which frequent characters have more weight. This is the usual ratio between that average and
// `Font::AverageWidth`.
constexpr double kWeightedShare = 0.9;
constexpr int kQtFontSize = 256;

// Returns the byte for a character in the font's character set. If the character set doesn't contain the
// character, returns 0, and Qt has to draw the character.
char ToFontByte(char32_t code, bool symbol) {
  constexpr char32_t kSymbolArea = 0xF000;
  // Control characters become spaces. Returning 0 would pass them on to Qt.
  if (code < ' ') return ' ';
  // Symbol fonts can be addressed in two ways: 0x41 and 0xF041 both give the byte 0x41.
  if (symbol) return code <= 0xFF || (code & ~0xFF) == kSymbolArea ? static_cast<char>(code) : 0;
  return static_cast<char>(platform::FromUnicode(code, 0));
}

QFont MakeQtFont(const Font& font) {
  QFont result = ToQt(font);
  result.setPixelSize(kQtFontSize);
  return result;
}

double MeasureCharacter(const Font& font, char32_t code, bool symbol) {
  // This must choose between the font and Qt in the same way as `DrawCharacters`, or the widths
  // wouldn't match the drawn letters. The cast is needed because `char` may be signed, and bytes
  // from 0x80 would then be negative.
  if (const char byte = ToFontByte(code, symbol)) return font.Width(static_cast<uint8_t>(byte));
  // Qt measures and draws at a fixed size, and the result is scaled. An advance of 128 at size 256
  // is 6 for a font of size 12.
  return QFontMetricsF(MakeQtFont(font)).horizontalAdvance(QString::fromUcs4(&code, 1)) * font.Size() /
         kQtFontSize;
}

void DrawWithQt(ZDC surface, const Font& font, PointF origin, char32_t code, ZCOLOR color) {
  const PainterState state(surface->painter);
  surface->painter.translate(ToQt(origin));
  surface->painter.scale(font.Size() / kQtFontSize, font.Size() / kQtFontSize);
  surface->painter.setFont(MakeQtFont(font));
  surface->painter.setPen(ToQColor(color));
  surface->painter.drawText(QPointF(), QString::fromUcs4(&code, 1));
}

void DrawCharacters(ZDC surface, const Font& font, PointF origin, std::u32string_view text,
                    std::span<const double> widths, ZCOLOR color, bool symbol) {
  for (size_t i = 0; i < text.size();) {
    std::string bytes;
    // Collects the longest run of characters that have a byte in the character set. If only the
    // third of four characters has none, the first two are drawn together, then one with Qt, then
    // the last.
    while (i + bytes.size() < text.size() && ToFontByte(text[i + bytes.size()], symbol))
      bytes += ToFontByte(text[i + bytes.size()], symbol);
    if (bytes.empty())
      DrawWithQt(surface, font, origin, text[i], color);
    else
      Draw_Text(surface, font, origin, bytes, color, widths.subspan(i, bytes.size()));
    // `widths` must have an entry for each character. At least one character is consumed in each
    // round, so the loop ends.
    for (const size_t end = i + std::max<size_t>(bytes.size(), 1); i < end; ++i) origin.x += widths[i];
  }
}

}  // namespace

void LogicalFont::ReadStyle(platform::LittleEndianReader& record) {
  spec.italic = record.ReadU8() != 0;
  spec.underline = record.ReadU8() != 0;
  spec.strikeout = record.ReadU8() != 0;
  characterSet = record.ReadU8();
  // The order of these reads is the order of the bytes in the record. The family is in the upper
  // four bits of the last byte, so 0x22 gives 2.
  const auto family = static_cast<FontFamily>(record.Skip(3).ReadU8() >> 4);
  spec.family = family == FontFamily::kAny || family > FontFamily::kDecorative ? FontFamily::kSwiss : family;
}

bool LogicalFont::IsSymbol() const {
  return characterSet == kWindowsSymbolSet || platform::EqualNoCase(spec.face, "Symbol") ||
         platform::EqualNoCase(spec.face, "Wingdings");
}

uint32_t LogicalFont::CodePage() const {
  static constexpr std::pair<uint8_t, uint32_t> kPages[] = {{77, platform::kMacintosh},
                                                            {128, 932},
                                                            {129, 949},
                                                            {134, 936},
                                                            {136, 950},
                                                            {161, 1253},
                                                            {162, 1254},
                                                            {163, 1258},
                                                            {177, 1255},
                                                            {178, 1256},
                                                            {186, 1257},
                                                            {204, 1251},
                                                            {222, 874},
                                                            {238, 1250},
                                                            {255, platform::kOem}};
  for (const auto& [set, page] : kPages)
    if (set == characterSet) return page;
  // Sets that aren't in the table, such as 0, use this page. For symbol fonts, `Text` doesn't
  // decode with the page at all.
  return platform::kWindowsLatin;
}

Font Player::MakeFontOfSize(double size) {
  FontSpec spec = state.font.spec;
  // Once the set is full, new faces are replaced by Arial, while those already in it remain
  // usable.
  if (faces_.size() < kMaxFaces) faces_.insert(spec.face);
  if (spec.face.empty() || !faces_.contains(spec.face)) spec.face = "Arial";
  spec.characterSet = state.font.IsSymbol() ? kSymbolSet : kAnsiSet;
  spec.size = size;
  const Font font(spec);
  // A positive height is the height of the line, so the font size has to be reduced or enlarged to
  // match it. If a font of size 20 has a line height of 25, 20 * 20 / 25 = 16 gives a line height
  // of 20.
  return state.font.height > 0 && font.Height() > 0 ? font.WithSize(size * size / font.Height()) : font;
}

void Player::Text(TextRun run, std::string_view bytes, std::span<const double> byteAdvances) {
  const uint32_t page = state.font.CodePage();
  const bool symbol = state.font.IsSymbol();
  for (size_t i = 0; i < bytes.size();) {
    size_t length = 1;
    std::u32string codes = symbol ? std::u32string(1, static_cast<uint8_t>(bytes[i]))
                                  : platform::Decode(bytes.substr(i, 1), page);
    // A byte that isn't a character by itself may be the first half of one. In code page 932, 0x82
    // is followed by 0xA0 to form a single character. If two bytes don't give exactly one
    // character either, only one byte is replaced, and decoding continues with the next.
    if (codes.size() != 1 || codes[0] == platform::kReplacementCharacter) {
      const std::u32string ofTwo = platform::Decode(bytes.substr(i, 2), page);
      length = ofTwo.size() == 1 && i + 1 < bytes.size() ? 2 : 1;
      codes = length == 2 ? ofTwo : std::u32string(1, platform::kReplacementCharacter);
    }
    run.text += codes;
    // Widths are used for all bytes or for none. A character of two bytes gets the sum of both
    // widths.
    if (byteAdvances.size() >= bytes.size())
      run.advances.push_back(byteAdvances[i] + (length == 2 ? byteAdvances[i + 1] : 0));
    i += length;
  }
  Text(run);
}

void Player::Text(const TextRun& run) {
  // This may change the clip of the surface, so it must come before the surface state is saved.
  if (!PrepareDrawing()) return;
  const SavedState saved(surface_);
  const Path box = Path().AddRect(run.box);
  // Box and clip are in surface coordinates, so they must be handled before the surface is
  // transformed below. The box is also filled if the text is empty.
  if (run.options & TextRun::kFillsBox) FillArea(box, {{state.background}});
  if (run.options & TextRun::kClipsToBox) Draw_Clip(surface_, TransformPath(box, GetLogicalToSurface()));

  // From here on, all lengths are measured in vertical units of the surface. If the picture is stretched more
  // in one direction than in the other, `stretch` corrects the difference.
  const QTransform toDevice = GetLogicalToDevice();
  // If logical units are scaled by (2, 3) to the device, and the device by (0.5, 0.25) to the
  // surface, `zoom` is 0.25, `along` 0.5, `upwards` 0.75 and `stretch` 2. A horizontal unit then
  // covers 0.5 * 2 = 1 on the surface.
  const double zoom = std::abs(deviceToSurface_.m22());
  const double along = std::hypot(toDevice.m11(), toDevice.m12()) * zoom;
  const double upwards = std::hypot(toDevice.m21(), toDevice.m22()) * zoom;
  const double size = state.font.height != 0 ? std::abs(state.font.height) * upwards
                                             : PointsToPixels(kDefaultPoints, unitsPerInch_.y()) * zoom;
  // The condition is negated as a whole so that it also rejects NaN. Since `along` is greater than
  // 0, `zoom` can't be 0 either, and both can be used as divisors below.
  if (run.text.empty() || !(size > 0 && size < kMaxSize && along > 0 && along < kMaxSize)) return;
  const Font font = MakeFontOfSize(size);
  const double stretch = std::abs(deviceToSurface_.m11()) / zoom;
  // This is a ratio of the requested width to the font's normal width, not a length. A font width
  // of 0 keeps the normal proportions.
  const double wantedWidth = std::abs(state.font.width) * along / (kWeightedShare * font.AverageWidth());
  const double widening = wantedWidth > 0 ? std::clamp(wantedWidth, 0.1, 10.0) : 1;

  std::vector<double> widths;
  for (size_t i = 0; i < run.text.size(); ++i)
    widths.push_back(i < run.advances.size() ? run.advances[i] * along / widening
                                             : MeasureCharacter(font, run.text[i], state.font.IsSymbol()) +
                                                   state.characterExtra * along / widening);
  const double width = std::accumulate(widths.begin(), widths.end(), 0.0);
  const uint32_t horizontal = state.textAlign & kHorizontalBits, vertical = state.textAlign & kVerticalBits;
  const PointF start(horizontal == kCenter  ? -width / 2
                     : horizontal == kRight ? -width
                                            : 0,
                     vertical == kBaseline ? 0
                     : vertical == kBottom ? -font.Descent()
                                           : font.Ascent());

  const PointF origin = state.textAlign & kMovesPosition ? state.position : run.origin;
  const PointF place = TransformPath(Path().MoveTo(origin), GetLogicalToSurface()).points[0];
  // If an axis is only mirrored, `atan2` could return 180 degrees and turn the text upside down,
  // so the angle is only used for real rotations.
  const double turned = toDevice.isRotating() ? std::atan2(toDevice.m12(), toDevice.m11()) * kDegrees : 0;
  const double escapement = state.font.escapement / 10;
  Draw_Translate(surface_, place.x, place.y);
  Draw_Scale(surface_, stretch, 1);
  // If one axis is mirrored, angles turn in the opposite direction, so the sign of the escapement
  // changes. Widening follows the rotation because it applies along the line of text, whereas
  // `stretch` applies to the horizontal direction of the surface.
  Draw_Rotate(surface_, turned + (toDevice.determinant() < 0 ? escapement : -escapement));
  Draw_Scale(surface_, widening, 1);
  if (state.opaque)
    Draw_Fill(surface_, {start.x, start.y - font.Ascent(), start.x + width, start.y + font.Descent()},
              state.background);
  DrawCharacters(surface_, font, start, run.text, widths, state.textColor, state.font.IsSymbol());

  if (state.textAlign & kMovesPosition) {
    // For a width of 100, `start.x` is 0, -50 or -100, so the position moves by 100, 0 or -100
    // before the conversion to logical units. The rotation of the world transform is left out, as
    // it is applied whenever the position is used.
    const double distance = (width + 2 * start.x) * widening / along;
    state.position = {origin.x + distance * std::cos(escapement / kDegrees),
                      origin.y - distance * std::sin(escapement / kDegrees)};
  }
}

}  // namespace desk::metafile
