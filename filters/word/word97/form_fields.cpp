// The data of form fields. It is in the stream "Data", after a header like that of a picture:
//
//   FFFFFFFF | kind in 2 bits, result in 5 bits | 4 bytes | name | default value (16 bits) |
//   five texts | choices
//
// The name and the texts are preceded by their length and followed by a null character.
#include <algorithm>

#include "filters/word/word97/parsed_document.h"

namespace word::modern {

std::optional<std::u32string> ParsedDocument97::ReadFormFieldText(uint32_t location) const {
  enum : uint32_t { kTickBox = 1, kChoice = 2, kUntouched = 25, kVersion = 0xFFFFFFFF, kLargest = 0x10000 };
  constexpr int kTextsBeforeChoices = 5;
  if (!data_) return std::nullopt;
  LittleEndianReader header(SliceAvailable(*data_, location));
  const uint32_t size = header.ReadU32(), headerSize = header.ReadU16();
  LittleEndianReader in(SliceAvailable(*data_, location, std::min<uint32_t>(size, kLargest)));
  const auto skipText = [&] { in.Skip(2 * (in.ReadU16() + 1)); };

  const bool isKnown = in.Skip(headerSize).ReadU32() == kVersion;
  const uint16_t flags = in.ReadU16();
  in.Skip(4);
  skipText();
  const uint32_t kind = flags & 3, given = flags >> 2 & 31, byDefault = in.ReadU16();
  const uint32_t result = given == kUntouched ? byDefault : given;
  if (!isKnown || in.HasReadPastEnd()) return std::nullopt;
  if (kind == kTickBox) return result ? U"[x]" : U"[ ]";
  if (kind != kChoice) return std::nullopt;
  for (int i = 0; i < kTextsBeforeChoices; ++i) skipText();
  const std::vector<std::u32string> choices = ReadStringsSinceWord97(in.GetRemainingBytes());
  return result < choices.size() ? std::optional(choices[result]) : std::nullopt;
}

}  // namespace word::modern
