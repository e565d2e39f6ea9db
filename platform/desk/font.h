// Fonts and their measures, which need no surface. They are those of the unhinted design, in proportion to
// the size, so that one measure serves screen, printer and every zoom.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

// Character sets, as formats number them. 161, 162, 177, 178, 186, 204, 222 and 238 are the national pages;
// any other is shown as Windows-1252.
constexpr uint8_t kAnsiSet = 1;
constexpr uint8_t kOemSet = 2;
constexpr uint8_t kSymbolSet = 3;

// What stands in for a face that is not there, as formats number it.
enum class FontFamily : uint8_t { kAny, kRoman, kSwiss, kModern, kScript, kDecorative };

struct FontSpec {
  std::string face;  // in any case; empty for the family's, or the desktop's
  double size = 16;  // of the em, in the units that are drawn in: see `PointsToPixels`
  bool bold = false;
  bool italic = false;
  bool underline = false;
  bool strikeout = false;
  uint8_t characterSet = kAnsiSet;
  FontFamily family = FontFamily::kAny;

  bool operator==(const FontSpec&) const = default;
};

constexpr double PointsToPixels(double points, double pixelsPerInch = 96) {
  return points * pixelsPerInch / 72;
}

class Face;

// A small value. Making one is a look-up: faces are loaded once and kept. It never fails, for a face that is
// missing is replaced by the nearest.
class DESK_EXPORT Font {
 public:
  Font();  // the desktop's, for controls
  explicit Font(const FontSpec& spec);

  FontSpec GetSpec() const;  // as it was asked for
  double Size() const { return size_; }
  bool IsUnderlined() const { return underline_; }
  bool IsStruckOut() const { return strikeout_; }
  Font WithSize(double size) const;
  Font WithBold(bool bold) const;
  bool operator==(const Font&) const = default;

  double Ascent() const;
  double Descent() const;
  double Leading() const;  // the room that the face wants between lines
  double Height() const { return Ascent() + Descent(); }
  double AverageWidth() const;

  double Width(uint8_t character) const;
  // What to add to the width of `left` when `right` follows; mostly 0 or less.
  double Kerning(uint8_t left, uint8_t right) const;
  // With kerning, as `Draw_Text` places it when it is given no widths.
  double Width(std::string_view text) const;

  const Face& GetFace() const { return *face_; }  // the same for fonts that differ only in size and lines

 private:
  const Face* face_;
  double size_;
  bool underline_ = false;
  bool strikeout_ = false;
};

struct FaceInfo {
  std::string name;
  FontFamily family = FontFamily::kAny;
  bool symbol = false;
};

// The scalable faces that are installed, sorted without case; also Arial, Times New Roman, Courier New and
// Symbol, for which there always is a stand-in. Listed once.
DESK_EXPORT const std::vector<FaceInfo>& Font_Faces();

// A quarter of the width and an eighth of the height are one dialog unit. "Helv" of 8 points gives 6 by 12.
DESK_EXPORT ZSIZE Font_BaseUnits(const Font& font);

}  // namespace desk
