/*
 * Converts the prefix of a file from bytes to fields and back, with the same order of fields in
 * both directions.
 */
#include "filters/wordperfect/shared/common_file_format_structures.h"

#include "filters/wordperfect/shared/byte_range.h"
#include "filters/wordperfect/shared/byte_writer.h"

namespace wp {

std::optional<Prefix> Prefix::Read(std::string_view bytes) {
  // The size is checked first, so the reads below, which end at offset 16, can't throw.
  if (bytes.size() < kSize || !bytes.starts_with(kSignature)) return std::nullopt;
  const ByteRange in(bytes);
  return Prefix{in.U32(4), in.U8(8), in.U8(9), in.U8(10), in.U8(11), in.U16(12), in.U16(14)};
}

std::string Prefix::ToBytes() const {
  return ByteWriter()
      .Append(kSignature)
      .U32(start)
      .U8s({product, type, major, minor})
      .U16(key)
      .U16(index)
      .Bytes();
}

}  // namespace wp
