/*
 * Turns items into compact tree entries and back, and compares or shortens entries without
 * decoding whole items. Compress and Decompress walk an element table and call each element's
 * function pointers, which lead to the MemberCodec functions. CompareKeys and MakeSeparator go
 * through CompareElement instead, which picks a comparison by element type. Both paths must agree
 * on the bytes of a type, because only the reader's position tells where the next field starts.
 */
#include "engine/storage/encoding/item_encoding.h"

#include <bit>
#include <cstring>

namespace storage {

using common::ByteReader;
using common::Bytes;
using common::ByteWriter;
using common::DamagedBytes;

void WriteId(ByteWriter& out, const STAVID& id) {
  // The high bit of the first byte tells the two forms apart, so only the low 31 bits of
  // replicaHigh are kept. It also makes long forms sort after one-byte forms, which CompareIds
  // relies on.
  if (!id.replicaHigh && id.replicaLow < 0x80) {
    out.WriteU8(static_cast<uint8_t>(id.replicaLow));
  } else {
    uint32_t words[] = {id.replicaHigh | 0x80000000, id.replicaLow};
    for (uint32_t word : words)
      for (int shift = 24; shift >= 0; shift -= 8) out.WriteU8(static_cast<uint8_t>(word >> shift));
  }
  WriteVarint(out, static_cast<uint64_t>(id.second) << 32 | id.serial);
}

STAVID ReadId(ByteReader& in) {
  STAVID id{};
  uint8_t first = in.ReadU8();
  if (first & 0x80) {
    Bytes rest = in.ReadBytes(7);
    auto big = [](uint32_t high, const uint8_t* low) {
      return high << 24 | low[0] << 16 | low[1] << 8 | low[2];
    };
    id.replicaHigh = big(first & 0x7F, rest.data());
    id.replicaLow = big(rest[3], rest.data() + 4);
  } else {
    id.replicaLow = first;
  }
  uint64_t serial = ReadVarint64(in);
  id.serial = static_cast<uint32_t>(serial);
  id.second = static_cast<uint32_t>(serial >> 32);
  return id;
}

void MemberCodec<double>::Write(ByteWriter& out, double value) {
  out.WriteU64(std::bit_cast<uint64_t>(value));
}
void MemberCodec<double>::Read(ByteReader& in, double& value, uint32_t) {
  value = std::bit_cast<double>(in.ReadU64());
}

namespace {

Bytes ReadZeroTerminatedText(ByteReader& in) {
  const void* end = in.Remaining() ? std::memchr(in.Position(), 0, in.Remaining()) : nullptr;
  if (!end) throw DamagedBytes();
  Bytes text = in.ReadBytes(static_cast<const uint8_t*>(end) - in.Position());
  in.Skip(1);
  return text;
}

int Order(Bytes a, Bytes b) {
  size_t both = std::min(a.size(), b.size());
  int order = both ? std::memcmp(a.data(), b.data(), both) : 0;
  return order ? order : a.size() < b.size() ? -1 : a.size() > b.size();
}

template <class T>
int Order(const T& a, const T& b) {
  return a < b ? -1 : b < a;
}

// Searches compare thousands of IDs and strings. To be fast, `CompareIds` and `CompareTexts` compare the
// stored bytes up to the first difference instead of decoding the values.
int CompareIds(ByteReader& a, ByteReader& b) {
  const uint8_t first = a.ReadU8();
  // After a difference the readers stand in the middle of the ID, so callers must not read on
  // unless the result is 0.
  if (int order = Order(first, b.ReadU8())) return order;
  if (first & 0x80)
    if (int order = Order(a.ReadBytes(7), b.ReadBytes(7))) return order;
  return Order(ReadVarint64(a), ReadVarint64(b));
}

// For "ab" and "abc", the loop stops at index 2, where the 0 byte is less than "c", so the shorter
// text comes first. For equal texts it stops at the shared 0 byte, and both readers end up behind
// it.
int CompareTexts(ByteReader& a, ByteReader& b) {
  const uint8_t *inA = a.Position(), *inB = b.Position();
  const size_t max = std::min(a.Remaining(), b.Remaining());
  size_t i = 0;
  while (i < max && inA[i] == inB[i] && inA[i]) ++i;
  // The texts agree up to `max` without a 0 byte, so the shorter remainder lacks its terminator.
  if (i == max) throw DamagedBytes();
  a.Skip(i + 1);
  b.Skip(i + 1);
  return Order(inA[i], inB[i]);
}

int CompareElement(ElementType type, ByteReader& a, ByteReader& b) {
  switch (type) {
    case ElementType::Byte:
      return Order(a.ReadU8(), b.ReadU8());
    case ElementType::U16:
    case ElementType::U32:
      return Order(ReadVarint32(a), ReadVarint32(b));
    case ElementType::I32:
      return Order(static_cast<int32_t>(ReadVarint32(a)), static_cast<int32_t>(ReadVarint32(b)));
    case ElementType::U64:
      return Order(ReadVarint64(a), ReadVarint64(b));
    case ElementType::Double:
      return Order(std::bit_cast<double>(a.ReadU64()), std::bit_cast<double>(b.ReadU64()));
    case ElementType::Id:
      return CompareIds(a, b);
    case ElementType::Text:
      return CompareTexts(a, b);
    case ElementType::Position: {
      auto order = CTumbler::CompareCompressed(a, b);
      return order < 0 ? -1 : order > 0;
    }
    case ElementType::Bytes: {
      // The length only delimits the contents. {2} is stored as 1, 2 and {1, 5} as 2, 1, 5: the
      // contents put {1, 5} first, while the stored bytes would put {2} first.
      Bytes inA = a.ReadBytes(ReadVarint32(a));
      return Order(inA, b.ReadBytes(ReadVarint32(b)));
    }
    default:
      throw DamagedBytes();
  }
}

// Moves past a key field by comparing it with itself: the result is 0, and an equal comparison
// reads both copies to the end of the field.
void SkipKey(ElementType type, ByteReader& in) {
  ByteReader same = in;
  CompareElement(type, in, same);
}

bool IsIncluded(Fields fields, KeyPart key) {
  return fields == Fields::All || key == KeyPart::Own ||
         (fields == Fields::BothKeys && key == KeyPart::Other);
}

}  // namespace

void MemberCodec<std::string>::Write(ByteWriter& out, const std::string& value) {
  // `c_str()` cuts the text at its first 0 byte. Otherwise Read would take that byte for the end
  // and the rest for the next field.
  out.Append(std::string_view(value.c_str()));
  out.WriteU8(0);
}
void MemberCodec<std::string>::Read(ByteReader& in, std::string& value, uint32_t max) {
  Bytes text = ReadZeroTerminatedText(in);
  if (text.size() > max) throw DamagedBytes();
  value.assign(text.begin(), text.end());
}

void MemberCodec<std::vector<uint8_t>>::Write(ByteWriter& out, const std::vector<uint8_t>& value) {
  WriteVarint(out, value.size());
  out.Append(Bytes(value));
}
void MemberCodec<std::vector<uint8_t>>::Read(ByteReader& in, std::vector<uint8_t>& value, uint32_t max) {
  uint32_t size = ReadVarint32(in);
  if (size > max) throw DamagedBytes();
  Bytes bytes = in.ReadBytes(size);
  value.assign(bytes.begin(), bytes.end());
}

void MemberCodec<CaseMask>::Write(ByteWriter& out, const CaseMask& value) {
  // Stops at the first byte without the high bit, as Read does. If there is no such byte, a 0 is
  // added: {0x80} is written as 0x80, 0.
  for (uint8_t byte : value.bytes) {
    out.WriteU8(byte);
    if (byte < 0x80) return;
  }
  out.WriteU8(0);
}
void MemberCodec<CaseMask>::Read(ByteReader& in, CaseMask& value, uint32_t max) {
  value.bytes.clear();
  do {
    if (value.bytes.size() == max) throw DamagedBytes();
    value.bytes.push_back(in.ReadU8());
  } while (value.bytes.back() & 0x80);
}

void Compress(ElementTable table, EntryStatus status, const void* item, Fields fields, ByteWriter& out) {
  constexpr size_t kUsualSize = 64;
  out.Reserve(kUsualSize);
  WriteVarint(out, static_cast<uint16_t>(status));
  for (const Element& element : table)
    if (IsIncluded(fields, element.key)) element.write(item, out);
}

EntryStatus Decompress(ElementTable table, Bytes entry, void* item) {
  ByteReader in(entry);
  auto status = static_cast<EntryStatus>(ReadVarint32(in) & 7);
  for (const Element& element : table) {
    if (!IsDeletionMarker(status) || element.key != KeyPart::None) {
      element.read(item, in, element.limit);
    } else if (element.IsStream()) {
      // The handle's class isn't known here, so the element's own codec sets it to null by reading
      // page number 0 from this byte.
      static constexpr uint8_t kNone[] = {0};
      ByteReader none(kNone);
      element.read(item, none, element.limit);
    }
  }
  return status;
}

int CompareKeys(ElementTable table, Bytes a, Bytes b) {
  ByteReader inA(a), inB(b);
  ReadVarint32(inA);
  ReadVarint32(inB);
  for (const Element& element : table) {
    // The own key comes first, so separators, which end after it, can be compared with full
    // entries. The loop must return at the first difference, because the readers may no longer be
    // aligned then.
    if (element.key != KeyPart::Own) break;
    if (int order = CompareElement(element.type, inA, inB)) return order;
  }
  return 0;
}

std::vector<uint8_t> MakeSeparator(ElementTable table, Bytes rightEntry) {
  ByteReader in(rightEntry);
  ReadVarint32(in);
  // The key is copied in its encoded form; SkipKey only finds its end.
  const uint8_t* key = in.Position();
  for (const Element& element : table) {
    if (element.key != KeyPart::Own) break;
    SkipKey(element.type, in);
  }
  ByteWriter separator;
  separator.WriteU8(static_cast<uint8_t>(EntryStatus::Deleted));
  separator.Append(Bytes(key, in.Position()));
  return separator.TakeBytes();
}

EntryStatus GetObjectStatus(Bytes entry) {
  ByteReader in(entry);
  return static_cast<EntryStatus>(ReadVarint32(in) & 7);
}

}  // namespace storage
