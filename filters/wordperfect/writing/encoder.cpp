/*
 * Turns text, attributes and style formats into code bytes for one version, with the byte values
 * taken from `traits`. A format change is written as the difference between two complete formats,
 * and the start and end of a style definition use the same path with the two formats swapped. A
 * picture is accepted only if its prefix checks out, and its size is read from the first record
 * where possible. Question marks that stand in for characters are counted along the way.
 */
#include "filters/wordperfect/writing/encoder.h"

#include <bit>

#include "filters/kit/count_until.h"
#include "filters/wordperfect/shared/stretch.h"
#include "filters/wordperfect/wordperfect.enu.h"

namespace wp {

// Version 1 begins with a record of six bytes: version, flags, u16 width, u16 height.
std::optional<Picture> Picture::Read(std::string bytes) {
  // Two bytes precede the six of the record, so 8 bytes are needed: width is at 2 + 1 + 1 = 4 and
  // height at 6.
  constexpr std::string_view kStartRecord = "\x0F\x06";
  const std::optional<Prefix> prefix = Prefix::Read(bytes);
  if (!prefix || !prefix->Is(Prefix::kPicture) || prefix->start < Prefix::kSize ||
      prefix->start > bytes.size())
    return std::nullopt;
  Picture picture{std::move(bytes), *prefix};
  // The view must cover `picture.bytes`, because `bytes` has just been moved from.
  const Stretch records = Stretch(picture.bytes).From(prefix->start);
  if (prefix->major == 1 && records.Size() >= 8 && records.Bytes().starts_with(kStartRecord)) {
    picture.width = ToTwips(records.U16(4));
    picture.height = ToTwips(records.U16(6));
  }
  return picture;
}

void Encoder::Text(Fields& out, std::string_view text, uint8_t characterSet) {
  while (!text.empty()) {
    const size_t plain = flt::CountUntil(text, [](uint8_t byte) { return byte >= 0x80; });
    out.AppendEach(text.substr(0, plain),
                   [blank = traits.blank](uint8_t byte) { return byte <= ' ' ? blank : byte; });
    if (plain == text.size()) return;
    if (const uint8_t byte = text[plain]; byte == kHardSpace || byte == kSoftHyphen) {
      out.U8(byte == kHardSpace ? traits.hardSpace : traits.softHyphen);
    } else {
      const Character character = ToCharacter(byte, characterSet, traits.version);
      // A real question mark is below 0x80 and was copied above, so this counts only replacements.
      replaced_ += character.set == 0 && character.number == '?';
      out.U8s({traits.extendedCharacter, character.number, character.set, traits.extendedCharacter});
    }
    text.remove_prefix(plain + 1);
  }
}

// Attributes go off before the font changes, and on after it: scripts take their size from the font.
void Encoder::Characters(Fields& out, const tagTAVCHARA& from, const tagTAVCHARA& to, uint32_t which) {
  const auto write = [&](uint8_t code, uint32_t attributes) {
    // `attributes & (attributes - 1)` clears the lowest set bit: 0b101 writes attribute 0, then 2.
    for (; attributes != 0; attributes &= attributes - 1)
      out.U8(code).U8(std::countr_zero(attributes)).U8(code);
  };
  const uint32_t before = AttributesOf(from), after = AttributesOf(to);
  write(traits.attributeOff, before & ~after);
  if (which & ~kSwitchedAttributes) Font(out, to, which);
  write(traits.attributeOn, after & ~before);
}

void Encoder::OpeningCharacters(Fields& out, const Style& style) {
  Characters(out, WholeCharacters(), WholeCharacters(&style.characters), style.characters.mask);
}

void Encoder::ClosingCharacters(Fields& out, const Style& style) {
  Characters(out, WholeCharacters(&style.characters), WholeCharacters(), style.characters.mask);
}

void Encoder::CheckLimit(uint64_t value, uint64_t most) const {
  if (value <= most) return;
  filter_.FltLogMessage(msg::kDocumentTooLarge);
  flt::Fail(TFERR_GENERAL);
}

}  // namespace wp
