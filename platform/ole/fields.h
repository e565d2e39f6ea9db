// The fields of which this room's streams are made. What passes the end throws common::DamagedBytes, which no
// function of the room lets out.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "common/bytes.h"

namespace ole {

inline common::ByteReader ReaderOf(std::string_view bytes) {
  return common::ByteReader({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
}

inline std::string ToString(const common::ByteWriter& writer) {
  return {writer.Get().begin(), writer.Get().end()};
}

inline std::string_view TakeBytes(common::ByteReader& reader, size_t count) {
  return {reinterpret_cast<const char*>(reader.Span(count).data()), count};
}

// A length of 32 bits, and so many bytes.
inline std::string_view TakeCounted(common::ByteReader& reader) {
  return TakeBytes(reader, reader.U32());
}

inline void PutCounted(common::ByteWriter& writer, std::string_view bytes) {
  writer.U32(static_cast<uint32_t>(bytes.size()));
  writer.Append(bytes);
}

// The same for a text with its zero; an empty one has none.
inline std::string TakeText(common::ByteReader& reader) {
  const std::string_view text = TakeCounted(reader);
  return std::string(text.substr(0, text.find('\0')));
}

inline void PutText(common::ByteWriter& writer, const std::string& text) {
  PutCounted(writer, {text.c_str(), text.empty() ? 0 : text.size() + 1});
}

// What `read` gives, or none when it meets damage.
template <class Read>
auto UnlessDamaged(Read&& read) -> decltype(read()) {
  try {
    return read();
  } catch (const common::DamagedBytes&) {
    return {};
  }
}

}  // namespace ole
