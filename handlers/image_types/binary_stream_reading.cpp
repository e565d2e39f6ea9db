/*
 * Reads numbers, structures and text lines from a stream, and stores integers in either byte
 * order. The number functions and the structure reader share ReadValues, which applies the byte
 * order and real format kept in the stream, so these must be set before reading. Layout interprets
 * a descriptor character by character, either to read records or, without a stream, to measure the
 * alternatives of a union. Lines are read as single bytes, whatever the number format.
 */
#include "handlers/image_types/binary_stream_reading.h"

#include <algorithm>
#include <bit>
#include <cctype>
#include <cstring>
#include <utility>

namespace handlers {
namespace {

// On another machine, ReadValues would swap in the wrong cases, and imsNativeToLE would copy the
// highest bytes instead of the lowest.
static_assert(std::endian::native == std::endian::little);

// Returns the size in bytes of the type that the letter stands for, or 0 if it doesn't stand for a type.
size_t GetWidth(char type) {
  constexpr size_t kWidths[] = {1, 2, 4, 4, 8};
  const size_t index =
      std::string_view("CSLFD").find(static_cast<char>(std::toupper(static_cast<uint8_t>(type))));
  return index < std::size(kWidths) ? kWidths[index] : 0;
}

// Rounds up to a multiple of the width, which must not be 0: offset 5 with width 4 gives 8, and 8
// stays 8.
size_t Aligned(size_t offset, size_t width) {
  return (offset + width - 1) / width * width;
}

int64_t ReadValues(ImsStream* stream, char type, void* values, size_t count) {
  const size_t width = GetWidth(type);
  auto* value = static_cast<uint8_t*>(values);
  const int64_t read = imsRead(stream, values, width * count);
  if (read != static_cast<int64_t>(width * count)) return read < 0 ? -1 : 0;
  for (size_t i = 0; i < count; ++i, value += width) {
    // The swap comes first, because the conversion below needs the number in native order.
    if (stream->byteOrder == 1) std::reverse(value, value + width);
    if (std::toupper(type) != 'F' || stream->realFormat != 1) continue;
    int32_t fixed;
    std::memcpy(&fixed, value, width);
    // Fixed point with 16 fractional bits: 0x00018000 is 98304, and 98304 / 65536 = 1.5.
    const float real = static_cast<float>(fixed) / 65536;
    std::memcpy(value, &real, width);
  }
  return count;
}

// Calculates the positions of a structure's members from its descriptor. If `stream` is set, also reads the
// members.
struct Layout {
  // Processes the descriptor up to its end. In a union, processes only the current alternative, up to the
  // character that ends it.
  void Walk(std::string_view& text, bool inUnion) {
    // The repeat count, built digit by digit. 0 means that there was no number, and becomes 1.
    size_t count = 0;
    for (bool reads = true; !text.empty() && result > 0; text.remove_prefix(!text.empty())) {
      const char sign = text.front();
      if (inUnion && (sign == '|' || sign == ')')) return;
      if (sign >= '0' && sign <= '9') {
        count = count * 10 + (sign - '0');
      } else if (const size_t width = GetWidth(sign)) {
        count = std::max<size_t>(count, 1);
        // Only memory is aligned. For "C2S", C lies at 0 and the S values at 2 and 4, so 6 bytes
        // are filled from 5 in the stream.
        Pad(width);
        if (stream && reads) result = ReadValues(stream, sign, records + offset, count);
        offset += width * std::exchange(count, 0);
      } else if (sign == '{' || sign == '(') {
        Pad(GetPadWidth(text));
        size_t size = 0;
        // Stops at the closing parenthesis, which the loop then removes. The union's bytes are
        // neither read nor cleared.
        if (sign == '(') text.remove_prefix(GetUnionSize(text, &size));
        offset += size;
      } else if (sign == '[' || sign == ']') {
        // Any closing bracket turns reading on again, so brackets can't be nested.
        reads = sign == ']';
      } else if (!std::strchr("}|Pp", sign)) {
        // The walk continues and still reads the remaining members. imsReadStruct reports the
        // problem at the end.
        isUnderstood = false;
      }
    }
  }

  void Pad(size_t width) {
    const size_t end = Aligned(offset, width);
    if (records) std::fill(records + offset, records + end, 0);
    offset = end;
  }

  ImsStream* stream = nullptr;
  uint8_t* records = nullptr;
  size_t offset = 0;
  // The latest result of ReadValues. 0 or -1 ends the walk and becomes the caller's result.
  int64_t result = 1;
  bool isUnderstood = true;
};

// Called after a carriage return. Skips the line feed if there is one.
bool TakeFeed(ImsStream* stream) {
  const bool follows = stream->ReadAt(stream->position, 1) == "\n";
  stream->position += follows;
  return follows;
}

}  // namespace

// Only the value 1 has an effect: as byte order it reverses each number, as real format it marks
// floats as fixed point.
void imsSetDataFormat(ImsStream* stream, uint16_t byteOrder, uint16_t realFormat) {
  stream->byteOrder = byteOrder;
  stream->realFormat = realFormat;
}

void imsGetDataFormat(const ImsStream* stream, uint16_t* byteOrder, uint16_t* realFormat) {
  *byteOrder = stream->byteOrder;
  *realFormat = stream->realFormat;
}

int64_t imsReadChar(ImsStream* stream, uint8_t* values, size_t count) {
  return ReadValues(stream, 'C', values, count);
}

int64_t imsReadShort(ImsStream* stream, uint16_t* values, size_t count) {
  return ReadValues(stream, 'S', values, count);
}

int64_t imsReadLong(ImsStream* stream, uint32_t* values, size_t count) {
  return ReadValues(stream, 'L', values, count);
}

int64_t imsReadFloat(ImsStream* stream, float* values, size_t count) {
  return ReadValues(stream, 'F', values, count);
}

int64_t imsReadDouble(ImsStream* stream, double* values, size_t count) {
  return ReadValues(stream, 'D', values, count);
}

size_t GetPadWidth(std::string_view descriptor) {
  const bool isGroup = descriptor.starts_with('{') || descriptor.starts_with('(');
  size_t widest = 1;
  int depth = 0;
  for (const char sign : descriptor) {
    depth += (sign == '{' || sign == '(') - (sign == '}' || sign == ')');
    // A group ends at its own closing sign, a plain list at that of the group around it. "{CS}L"
    // gives 2, because L is no longer counted.
    if (depth < isGroup) break;
    widest = std::max(widest, GetWidth(sign));
  }
  return widest;
}

size_t GetUnionSize(std::string_view descriptor, size_t* size) {
  std::string_view rest = descriptor;
  *size = 0;
  while (!rest.empty() && rest.front() != ')') {
    rest.remove_prefix(1);
    Layout alternative;
    alternative.Walk(rest, true);
    // An alternative counts only if a bar ends it. "(C|2S|)" measures 1 and then 4 bytes, so the
    // size is 4 and the returned position is 6.
    if (rest.starts_with('|')) *size = std::max(*size, alternative.offset);
  }
  return descriptor.size() - rest.size();
}

int64_t imsReadStruct(ImsStream* stream, std::string_view descriptor, void* records, size_t count) {
  Layout layout{stream, static_cast<uint8_t*>(records)};
  for (size_t i = 0; i < count; ++i) {
    std::string_view rest = descriptor;
    layout.Walk(rest, false);
    if (layout.result <= 0) return layout.result;
    // The added brace makes the whole descriptor one group. Without it, "{C}L" would give 1
    // instead of 4. The padding aligns the next record: "LS" takes 6 bytes, so the second record
    // starts at 8.
    layout.Pad(GetPadWidth("{" + std::string(descriptor)));
  }
  return layout.isUnderstood ? count : 0;
}

int64_t imsReadLine(ImsStream* stream, char* buffer, size_t size) {
  for (size_t length = 0; length < size; ++length) {
    // Written before each read, so that the text is terminated even if the data ends here. With
    // size 4, "abcd" fills the buffer without a zero, and the next call returns 0 for its line
    // break.
    buffer[length] = '\0';
    char next;
    if (imsRead(stream, &next, 1) < 1) return -1;
    if (next == '\r') TakeFeed(stream);
    if (next == '\r' || next == '\n') return length;
    buffer[length] = next;
  }
  return size;
}

ImsLineFormat imsGetLineFormat(ImsStream* stream) {
  char next = 0;
  while (next != '\r' && next != '\n' && imsRead(stream, &next, 1) == 1) continue;
  // If the data ended first, `next` is no line break. TakeFeed may move the position, but it is
  // reset below.
  const ImsLineFormat format = next == '\n'       ? kImsFeed
                               : next != '\r'     ? kImsNoLines
                               : TakeFeed(stream) ? kImsReturnAndFeed
                                                  : kImsReturn;
  stream->position = 0;
  return format;
}

void imsSetLineFormat(ImsStream* stream, ImsLineFormat format) {
  stream->lineFormat = format;
}

size_t imsNativeToLE(void* destination, uint64_t value, size_t width) {
  std::memcpy(destination, &value, std::min(width, sizeof value));
  return width;
}

void imsNativeToBE(void* destination, uint64_t value, size_t width) {
  auto* bytes = static_cast<uint8_t*>(destination);
  // The inner call stores the value before the reversal begins: 0x1234 with width 2 is first 34
  // 12, then 12 34.
  std::reverse(bytes, bytes + imsNativeToLE(bytes, value, width));
}

}  // namespace handlers
