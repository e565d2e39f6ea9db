/*
 * Converts between the font name and size that a user sees and the members of a tagTAVCHARA.
 * SetFontFace writes the font members and sets their mask bit, while ParseFontSize only returns a
 * value for the caller to store.
 */
#include "reader/editing/formats/font_name_and_size_formats.h"

#include <algorithm>
#include <cstring>

#include "common/ascii_case.h"
#include "platform/desk/font.h"

namespace reader {

std::string_view GetFontFaceName(const tagTAVCHARA& format) {
  // The length is limited because a name that fills the array has no terminator. The result points
  // into `format` and must not outlive it.
  return {format.fontName, strnlen(format.fontName, sizeof format.fontName)};
}

void SetFontFace(std::string_view face, const tagTAVCHARA& previousFormat, tagTAVCHARA* format) {
  const std::vector<desk::FaceInfo>& faces = desk::Font_Faces();
  const auto installed = std::ranges::find_if(
      faces, [face](const desk::FaceInfo& info) { return common::EqualIgnoringAsciiCase(info.name, face); });
  const desk::FaceInfo info = installed != faces.end() ? *installed : desk::FaceInfo{std::string(face)};
  // The old character set only counts if the previous format specifies a font.
  const bool isNational = (previousFormat.mask & TAVCHAR_FONT) && previousFormat.charSet > desk::kSymbolSet;
  format->charSet = info.symbol ? desk::kSymbolSet : isNational ? previousFormat.charSet : desk::kAnsiSet;
  format->fontFamily = static_cast<uint8_t>(info.family);
  // Clears the rest of a longer old name and provides the terminator, which `copy` doesn't write.
  // Long names are cut to leave room for it.
  std::ranges::fill(format->fontName, 0);
  info.name.copy(format->fontName, sizeof format->fontName - 1);
  format->mask |= TAVCHAR_FONT;
}

std::optional<int32_t> ParseFontSize(std::string_view text) {
  constexpr int32_t kMaxTwips = INT16_MAX;
  int32_t points = 0;
  // Stops at the first character that isn't a digit, so "12.5" gives 12. Blank text never enters
  // the loop. Limiting the value at each step prevents an overflow, however many digits there are.
  for (size_t i = text.find_first_not_of(' '); i < text.size() && text[i] >= '0' && text[i] <= '9'; ++i)
    points = std::min(points * 10 + (text[i] - '0'), kMaxTwips);
  if (points == 0) return std::nullopt;
  // 12 points become 240 twips, while 2000 points would be 40000 and are limited to 32767.
  return std::min(points * kTwipsPerPoint, kMaxTwips);
}

}  // namespace reader
