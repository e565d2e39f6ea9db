/*
 * Holds what the encoders for both versions share: reading the size of a picture, converting text,
 * switching character formats and checking limits. The bytes that differ between versions come
 * from traits, so the logic stays the same. Styles use the same path as direct changes, by
 * comparing two complete formats.
 */
#include "filters/wordperfect/writing/document_encoder_base.h"

#include <bit>

#include "filters/kit/special_character_search.h"
#include "filters/wordperfect/shared/byte_range.h"
#include "filters/wordperfect/wordperfect.enu.h"

namespace wp {

// In version 1 of the WPG format, a picture begins with a record of six bytes: version, flags, u16 width, u16
// height. For other versions, the size remains unknown.
std::optional<Picture> Picture::Read(std::string bytes) {
  // Record type and length. With these two bytes in front, the width is at offset 4 and the height
  // at 6, so eight bytes are needed.
  constexpr std::string_view kStartRecord = "\x0F\x06";
  const std::optional<Prefix> prefix = Prefix::Read(bytes);
  if (!prefix || !prefix->IsType(Prefix::kPicture) || prefix->start < Prefix::kSize ||
      prefix->start > bytes.size())
    return std::nullopt;
  // The range below must refer to picture.bytes, as the parameter has been moved from.
  Picture picture{std::move(bytes), *prefix};
  const ByteRange records = ByteRange(picture.bytes).SliceFrom(prefix->start);
  if (prefix->major == 1 && records.Size() >= 8 && records.Bytes().starts_with(kStartRecord)) {
    picture.width = ToTwips(records.U16(4));
    picture.height = ToTwips(records.U16(6));
  }
  return picture;
}

void DocumentEncoderBase::Text(ByteWriter& out, std::string_view text, uint8_t characterSet) {
  while (!text.empty()) {
    // Bytes below 0x80 are copied in runs, and each remaining byte is handled singly.
    const size_t plain = flt::CountUntil(text, [](uint8_t byte) { return byte >= 0x80; });
    out.AppendEach(text.substr(0, plain),
                   [blank = traits.blank](uint8_t byte) { return byte <= ' ' ? blank : byte; });
    if (plain == text.size()) return;
    if (const uint8_t byte = text[plain]; byte == kHardSpace || byte == kSoftHyphen) {
      out.U8(byte == kHardSpace ? traits.hardSpace : traits.softHyphen);
    } else {
      const Character character = ToCharacter(byte, characterSet, traits.version);
      // Only bytes from 0x80 get here, so a question mark in the original text isn't counted as a
      // replacement.
      replacedCount_ += character.set == 0 && character.number == '?';
      out.U8s({traits.extendedCharacter, character.number, character.set, traits.extendedCharacter});
    }
    text.remove_prefix(plain + 1);
  }
}

// Attributes are turned off before the font changes and turned on after it, because the size of superscripts
// and subscripts depends on the font.
void DocumentEncoderBase::WriteFormatChanges(ByteWriter& out, const tagTAVCHARA& current,
                                             const tagTAVCHARA& target, uint32_t mask) {
  const auto write = [&](uint8_t code, uint32_t attributes) {
    // Each round clears the lowest bit that is set: for binary 101, codes are written for
    // attributes 0 and 2.
    for (; attributes != 0; attributes &= attributes - 1)
      out.U8(code).U8(std::countr_zero(attributes)).U8(code);
  };
  const uint32_t before = GetAttributeBits(current), after = GetAttributeBits(target);
  // Attributes set in both formats appear in neither list and stay on. From bold to bold and
  // italic, only italic is written.
  write(traits.attributeOff, before & ~after);
  // A mask with nothing but switched attributes needs no font, as the codes around it do all the
  // work.
  if (mask & ~kSwitchedAttributes) Font(out, target, mask);
  write(traits.attributeOn, after & ~before);
}

void DocumentEncoderBase::WriteStyleStart(ByteWriter& out, const Style& style) {
  WriteFormatChanges(out, MakeFullCharacterFormat(), MakeFullCharacterFormat(&style.characters),
                     style.characters.mask);
}

// Swaps the two formats of WriteStyleStart but keeps the mask, so whatever the style changed is
// set back to the default.
void DocumentEncoderBase::WriteStyleEnd(ByteWriter& out, const Style& style) {
  WriteFormatChanges(out, MakeFullCharacterFormat(&style.characters), MakeFullCharacterFormat(),
                     style.characters.mask);
}

void DocumentEncoderBase::FailIfTooLarge(uint64_t value, uint64_t max) const {
  // The limit itself is still allowed.
  if (value <= max) return;
  filter_.FltLogMessage(msg::kDocumentTooLarge);
  flt::Fail(TFERR_GENERAL);
}

}  // namespace wp
