/*
 * Turns an entry of a document's font table into a `Font`. `FindFont` locates the entry by its
 * number, looks up the printer's name for the font, and has `CleanName` reduce it to the face and
 * `FamilyOf` classify the type flags. Bold and italic come from the style byte, not from the name.
 * `ExpandFaceName` is a separate step that works on a face alone.
 */
#include "filters/wordperfect/wp5/fonts.h"

#include "common/ascii_case.h"

namespace wp::v5 {
namespace {

constexpr size_t kMaxName = 60;
constexpr uint8_t kItalicStyle = 0x08, kBoldStyle = 0x80;

bool BelongsToFace(std::string_view word) {
  for (const char* part : {"cpi", "pt", "(", ")"})
    if (word.find(part) != word.npos) return false;
  for (const char* style : {"Bold", "Italic", "Pitch", "Regular"})
    if (common::EqualIgnoringAsciiCase(word, style)) return false;
  return word != "CG" && word != "PS" && word.find_first_not_of("0123456789") != word.npos;
}

// "CG Times 12pt Bold" becomes "Times". A name that has no other words, such as "12pt Bold", is
// returned whole.
std::string CleanName(std::string_view name) {
  std::string face;
  for (std::string_view rest = name; !rest.empty();) {
    const std::string_view word = rest.substr(0, rest.find(' '));
    if (BelongsToFace(word)) face.append(face.empty() ? "" : " ").append(word);
    rest.remove_prefix(std::min(word.size() + 1, rest.size()));
  }
  return face.empty() ? std::string(name) : face;
}

Family FamilyOf(uint32_t flags) {
  constexpr uint32_t kFixedPitch = 0x110000, kSerifs = 0xFF0000, kCasual = 0x40;
  constexpr std::pair<uint32_t, Family> kFirstSigns[] = {
      {0x20, kScript}, {0x1, kDecorative}, {0x2, kScript}, {0x4, kDecorative}, {kFixedPitch, kModern}};
  // The first match wins and needs all of its bits. The bits of kFixedPitch also lie within
  // kSerifs, so they must be tested before it.
  for (const auto& [bits, family] : kFirstSigns)
    if ((flags & bits) == bits) return family;
  return flags & kSerifs ? kRoman : flags & kCasual ? kScript : kSwiss;
}

}  // namespace

std::optional<Font> FindFont(ByteRange table, ByteRange names, uint8_t number) {
  const ByteRange entry = table.SliceAvailable(number * kFontEntrySize, kFontEntrySize);
  if (number > INT8_MAX || entry.Size() < kFontEntrySize || names.Size() == 0) return std::nullopt;
  return Font{.face = CleanName(names.SliceAvailable(entry.U16(kFontNameAt), kMaxName).Text()),
              .family = FamilyOf(entry.U16(35) | entry.U8(37) << 16),
              .fixedSize = entry.U16(25) * 5,
              .isBold = (entry.U8(49) & kBoldStyle) != 0,
              .isItalic = (entry.U8(49) & kItalicStyle) != 0};
}

std::string_view ExpandFaceName(std::string_view face) {
  using common::EqualIgnoringAsciiCase;
  if (EqualIgnoringAsciiCase(face, "Times") || EqualIgnoringAsciiCase(face, "Roman"))
    return "Times New Roman";
  return EqualIgnoringAsciiCase(face, "Courier") ? "Courier New" : face;
}

}  // namespace wp::v5
