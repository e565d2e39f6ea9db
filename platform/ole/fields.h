// The fields of which this room's streams are made. What passes the end throws common::DamagedBytes, which no
// function of the room lets out.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "common/bytes.h"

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

// A length of 32 bits, and so many bytes.
inline std::string_view ReadSizedBytes(common::ByteReader& reader) {
  return ReadBytes(reader, reader.ReadU32());
}

inline void WriteSizedBytes(common::ByteWriter& writer, std::string_view bytes) {
  writer.WriteU32(static_cast<uint32_t>(bytes.size()));
  writer.Append(bytes);
}

// The same for a text with its zero; an empty one has none.
inline std::string ReadSizedText(common::ByteReader& reader) {
  const std::string_view text = ReadSizedBytes(reader);
  return std::string(text.substr(0, text.find('\0')));
}

inline void WriteSizedText(common::ByteWriter& writer, const std::string& text) {
  WriteSizedBytes(writer, {text.c_str(), text.empty() ? 0 : text.size() + 1});
}

// What `read` gives, or none when it meets damage.
template <class Read>
auto ReadIfIntact(Read&& read) -> decltype(read()) {
  try {
    return read();
  } catch (const common::DamagedBytes&) {
    return {};
  }
}

}  // namespace ole
