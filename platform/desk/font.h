// Fonts and their metrics. The metrics are proportional to the font size, because they come from the design
// of the font and not from its pixels. They are therefore the same on the screen, on a printer and at each
// zoom level, and can be determined without a surface.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

// Character sets, with the numbers that are used in file formats. 161, 162, 177, 178, 186, 204, 222 and 238
// stand for the code pages of other languages. Any other number stands for Windows-1252.
constexpr uint8_t kAnsiSet = 1;
constexpr uint8_t kOemSet = 2;
constexpr uint8_t kSymbolSet = 3;

// The kind of font to use if a face is not installed. The same numbers are used in file formats.
enum class FontFamily : uint8_t { kAny, kRoman, kSwiss, kModern, kScript, kDecorative };

struct FontSpec {
  std::string face;  // case-insensitive; if empty, `family` determines it, or the desktop if that is kAny
  double size = 16;  // the em size in surface units; see `PointsToPixels`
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

class FontFace;

// A small object that can be copied and created quickly, because each face is loaded only once. Creating a
// font never fails: if the face isn't installed, the most similar one is used.
class DESK_EXPORT Font {
 public:
  Font();  // the desktop's font for controls
  explicit Font(const FontSpec& spec);

  FontSpec GetSpec() const;  // as passed to the constructor, even if the face was replaced
  double Size() const { return size_; }
  bool IsUnderlined() const { return underline_; }
  bool IsStruckOut() const { return strikeout_; }
  Font WithSize(double size) const;
  Font WithBold(bool bold) const;
  bool operator==(const Font&) const = default;

  double Ascent() const;
  double Descent() const;
  double Leading() const;  // recommended space between lines
  double Height() const { return Ascent() + Descent(); }
  double AverageWidth() const;

  double Width(uint8_t character) const;
  // Returns the value that must be added to the width of `left` if `right` follows. It is usually 0 or
  // negative.
  double Kerning(uint8_t left, uint8_t right) const;
  // Returns the width of the text with kerning. `Draw_Text` draws it like this if no widths are specified.
  double Width(std::string_view text) const;

  // Fonts that differ only in size, underline or strikeout have the same face.
  const FontFace& GetFace() const { return *face_; }

 private:
  const FontFace* face_;
  double size_;
  bool underline_ = false;
  bool strikeout_ = false;
};

struct FaceInfo {
  std::string name;
  FontFamily family = FontFamily::kAny;
  bool symbol = false;
};

// Returns the installed scalable faces, sorted without regard to case. Also includes Arial, Times New Roman,
// Courier New and Symbol, because there is always a replacement for these. The list is created by the first
// call and then remains the same.
DESK_EXPORT const std::vector<FaceInfo>& Font_Faces();

// Returns the width of four horizontal dialog units and the height of eight vertical dialog units, in pixels.
// For 8-point "Helv", this is 6 by 12.
DESK_EXPORT ZSIZE Font_DialogBaseUnits(const Font& font);

}  // namespace desk
