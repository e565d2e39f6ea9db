#include "common/popup_sections_in_record_text.h"

#include "common/text_attribute_serialization.h"

namespace common {
namespace {

constexpr uint8_t kBegin = 0;
constexpr uint8_t kEnd = 1;
constexpr size_t kEndSize = 5;
constexpr size_t kUnknownLength = 0xFFFF;  // stored instead of a length that doesn't fit into 16 bits

uint8_t Low(size_t value) {
  return static_cast<uint8_t>(value);
}
uint8_t High(size_t value) {
  return static_cast<uint8_t>(value >> 8);
}

void AppendBegin(std::vector<uint8_t>& out, uint16_t number, size_t contentSize) {
  const size_t length = std::min(contentSize + kEndSize, kUnknownLength);
  out.insert(out.end(), {kSifBlock, kBegin, 4, Low(number), High(number), Low(length), High(length)});
}

void AppendEnd(std::vector<uint8_t>& out, uint16_t number) {
  out.insert(out.end(), {kSifBlock, kEnd, 2, Low(number), High(number)});
}

bool EndsWithMark(Bytes block, uint16_t number) {
  if (block.size() < kEndSize) return false;
  const uint8_t* mark = block.data() + block.size() - kEndSize;
  return mark[0] == kSifBlock && mark[1] == kEnd && mark[2] == 2 &&
         LoadLittleEndian<uint16_t>(mark + 3) == number;
}

}  // namespace

std::optional<SifBlock> ReadBlock(const SifItem& begin, Bytes following) {
  SifContent mark(begin.content);
  const uint16_t number = mark.ReadU16();
  const size_t length = mark.ReadU16();
  // Use the stored length only if it leads to the end mark of this block. In text from other programs, a
  // block may have become shorter since its length was stored. In this case, search for the end mark.
  if (length != kUnknownLength && length <= following.size() &&
      EndsWithMark(following.first(length), number)) {
    return SifBlock{number, following.first(length - kEndSize), following.data() + length};
  }
  size_t depth = 0;
  RecordTextIterator walk(following);
  for (SifItem item; walk.Next(item);) {
    if (item.code != kSifBlock) continue;
    if (item.kind == kBegin) ++depth;
    if (item.kind == kEnd && depth-- == 0) {
      return SifBlock{number, {following.data(), item.stored.data()}, walk.Remaining().data()};
    }
  }
  return std::nullopt;
}

bool HasHit(Bytes text) {
  RecordTextIterator walk(text);
  for (SifItem item; walk.Next(item);) {
    if (item.code == kSifHit) return true;
  }
  return false;
}

std::vector<uint8_t> CopyAsBlockContent(Bytes text, bool keepTransient) {
  struct Open {
    uint16_t number;
    size_t lengthAt;
  };
  std::vector<Open> open;
  std::vector<uint8_t> copy;
  copy.reserve(text.size());
  const auto close = [&] {
    const auto [number, lengthAt] = open.back();
    open.pop_back();
    AppendEnd(copy, number);
    StoreLittleEndian(&copy[lengthAt],
                      static_cast<uint16_t>(std::min(copy.size() - lengthAt - 2, kUnknownLength)));
  };

  RecordTextIterator walk(text);
  for (SifItem item; walk.Next(item);) {
    if (item.code == kSifBlock && item.kind == kBegin) {
      const uint16_t number = SifContent(item.content).ReadU16();
      AppendBegin(copy, number, 0);
      open.push_back({number, copy.size() - 2});
    } else if (item.code == kSifBlock && item.kind == kEnd) {
      if (!open.empty()) close();
    } else if (keepTransient || !IsTransient(item.code, item.kind)) {
      copy.insert(copy.end(), item.stored.begin(), item.stored.end());
    }
  }
  while (!open.empty()) close();
  return copy;
}

void AppendBlock(std::vector<uint8_t>& out, uint16_t number, Bytes content) {
  AppendBegin(out, number, content.size());
  out.insert(out.end(), content.begin(), content.end());
  AppendEnd(out, number);
}

}  // namespace common
