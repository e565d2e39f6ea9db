// Reads and writes the fields of compound files and embedded objects. Reading past the end throws
// common::DamagedBytes. Callers outside this folder never get this exception, because the functions that they
// call catch it.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "common/byte_reader_and_writer.h"

namespace ole {

inline common::ByteReader MakeReader(std::string_view bytes) {
  return common::ByteReader({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
}

inline std::string ToString(const common::ByteWriter& writer) {
  return {writer.Get().begin(), writer.Get().end()};
}

inline std::string_view ReadBytes(common::ByteReader& reader, size_t count) {
  return {reinterpret_cast<const char*>(reader.ReadBytes(count).data()), count};
}

// Reads a 32-bit length, and then this number of bytes.
inline std::string_view ReadSizedBytes(common::ByteReader& reader) {
  return ReadBytes(reader, reader.ReadU32());
}

inline void WriteSizedBytes(common::ByteWriter& writer, std::string_view bytes) {
  writer.WriteU32(static_cast<uint32_t>(bytes.size()));
  writer.Append(bytes);
}

// Text is stored like other bytes, with a zero at the end that is included in the length. Empty text has no
// zero.
inline std::string ReadSizedText(common::ByteReader& reader) {
  const std::string_view text = ReadSizedBytes(reader);
  return std::string(text.substr(0, text.find('\0')));
}

inline void WriteSizedText(common::ByteWriter& writer, const std::string& text) {
  WriteSizedBytes(writer, {text.c_str(), text.empty() ? 0 : text.size() + 1});
}

// Returns the result of `read`, or an empty result if the data is damaged.
template <class Read>
auto ReadIfIntact(Read&& read) -> decltype(read()) {
  try {
    return read();
  } catch (const common::DamagedBytes&) {
    return {};
  }
}

}  // namespace ole
