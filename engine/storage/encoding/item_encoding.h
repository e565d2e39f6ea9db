// Items as they are stored in a tree.
//
// An entry is a status number, then the fields that one table of elements lists: those of the tree's own key
// first, then those of the key under which the same item stands in its other tree, then the rest. The table
// drives writing, reading, comparing and cutting of entries:
//
//   using E = Elements<CBRecord>;
//   constexpr Element kRecordTree[] = {E::Key<&CBRecord::position>, E::OtherKey<&CBRecord::id>,
//                                      E::Field<&CBRecord::level>, E::Stream<&CBRecord::text, 0>, ...};
//
// The type of a member says how it is stored:
//   uint8_t                 the byte
//   uint16_t, uint32_t, uint64_t, int32_t      variable-length number (a negative one as its 32-bit pattern)
//   double                  8 bytes, little-endian
//   STAVID                  short form: replica low word below 128 in one byte, then the serial as a number;
//                           long form: replica high word with bit 31 set, low word, both big-endian, serial
//   CTumbler                see tumbler.h
//   std::string             the text and a 0
//   std::vector<uint8_t>    the length as a number, then the bytes
//   CaseMask                bytes with the high bit set, ended by one without
//   page and slot           the page as a number; the slot as another unless the page is 0
//   variant<uint32_t, std::vector<uint8_t>, page and slot>      a type number (4, 52 or 23), then the value
#pragma once

#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

#include "common/bytes.h"
#include "common/tavid.h"
#include "engine/storage/encoding/tumbler.h"
#include "engine/storage/encoding/varint.h"

namespace storage {

enum class EntryStatus : uint16_t {
  New = 0,  // never stored; look-ups treat it like a live entry
  Live = 1,
  Deleted = 2,    // absent here and in every master behind
  HidesNext = 3,  // hides the entry of the next master only
  NotFound = 7,
};
constexpr bool IsDeletionMarker(EntryStatus status) {
  return status == EntryStatus::Deleted || status == EntryStatus::HidesNext;
}

enum class ElementType : uint8_t {
  Byte = 2,
  U16 = 3,
  U32 = 4,
  I32 = 5,
  U64 = 6,
  Double = 8,
  Id = 9,
  Stream = 16,  // 16 to 26: a stream in partition 0 to 10; 27: in the partition that the field before names
  StreamOfField = 27,
  Text = 48,
  Position = 49,
  Bytes = 52,
  Value = 53,
  Mask = 54,
};

enum class KeyPart : uint8_t { None = 0, Own = 1, Other = 2 };

// Which fields an entry carries.
enum class Fields : uint8_t { OwnKey, BothKeys, All };

struct CaseMask {
  std::vector<uint8_t> bytes{0};
  friend bool operator==(const CaseMask&, const CaseMask&) = default;
};

// One field of one tree's entries. `item` is always the object of the class that the table was made for.
struct Element {
  ElementType type;
  KeyPart key;
  uint32_t limit;  // the greatest number, or the greatest length in bytes
  void (*write)(const void* item, common::ByteWriter& out);
  void (*read)(void* item, common::ByteReader& in, uint32_t limit);
  const void* (*member)(const void* item);

  bool IsStream() const { return type >= ElementType::Stream && type <= ElementType::StreamOfField; }
};
using ElementTable = std::span<const Element>;

// Writes status and fields.
void Compress(ElementTable table, EntryStatus status, const void* item, Fields fields,
              common::ByteWriter& out);
// Reads an entry. A deletion marker fills the keys and clears the item's stream handles; its other fields
// keep their values. Bytes that cannot be such an entry throw DamagedBytes.
EntryStatus Decompress(ElementTable table, common::Bytes entry, void* item);

// The order of two entries, separators or search keys by the tree's own key: negative, 0 or positive.
int CompareKeys(ElementTable table, common::Bytes a, common::Bytes b);
// What a node keeps between two children: status 2 and the own key of the entry on the right.
std::vector<uint8_t> MakeSeparator(ElementTable table, common::Bytes rightEntry);

EntryStatus GetObjectStatus(common::Bytes entry);
inline bool LogicalExists(common::Bytes entry) {
  return !IsDeletionMarker(GetObjectStatus(entry));
}

void WriteId(common::ByteWriter& out, const STAVID& id);
STAVID ReadId(common::ByteReader& in);

// ---- how each type of member is stored

template <class T>
concept StreamHandle = requires(T handle) {
  { handle.page } -> std::same_as<uint32_t&>;
  { handle.slot } -> std::same_as<uint16_t&>;
};

template <class T>
struct MemberCodec;

template <class T, ElementType code, uint32_t limit>
struct NumberCodec {
  static constexpr ElementType kType = code;
  static constexpr uint32_t kLimit = limit;
  static void Write(common::ByteWriter& out, T value) {
    WriteVarint(out, static_cast<std::make_unsigned_t<T>>(value));
  }
  static void Read(common::ByteReader& in, T& value, uint32_t max) {
    uint32_t read = ReadVarint32(in);
    if (read > max) throw common::DamagedBytes();
    value = static_cast<T>(read);
  }
};
template <>
struct MemberCodec<uint16_t> : NumberCodec<uint16_t, ElementType::U16, UINT16_MAX> {};
template <>
struct MemberCodec<uint32_t> : NumberCodec<uint32_t, ElementType::U32, UINT32_MAX> {};
template <>
struct MemberCodec<int32_t> : NumberCodec<int32_t, ElementType::I32, UINT32_MAX> {};

template <>
struct MemberCodec<uint8_t> {
  static constexpr ElementType kType = ElementType::Byte;
  static constexpr uint32_t kLimit = UINT8_MAX;
  static void Write(common::ByteWriter& out, uint8_t value) { out.WriteU8(value); }
  static void Read(common::ByteReader& in, uint8_t& value, uint32_t) { value = in.ReadU8(); }
};
template <>
struct MemberCodec<uint64_t> {
  static constexpr ElementType kType = ElementType::U64;
  static constexpr uint32_t kLimit = 0;
  static void Write(common::ByteWriter& out, uint64_t value) { WriteVarint(out, value); }
  static void Read(common::ByteReader& in, uint64_t& value, uint32_t) { value = ReadVarint64(in); }
};
template <>
struct MemberCodec<double> {
  static constexpr ElementType kType = ElementType::Double;
  static constexpr uint32_t kLimit = 0;
  static void Write(common::ByteWriter& out, double value);
  static void Read(common::ByteReader& in, double& value, uint32_t);
};
template <>
struct MemberCodec<STAVID> {
  static constexpr ElementType kType = ElementType::Id;
  static constexpr uint32_t kLimit = 0;
  static void Write(common::ByteWriter& out, const STAVID& value) { WriteId(out, value); }
  static void Read(common::ByteReader& in, STAVID& value, uint32_t) { value = ReadId(in); }
};
template <>
struct MemberCodec<CTumbler> {
  static constexpr ElementType kType = ElementType::Position;
  static constexpr uint32_t kLimit = 0;
  static void Write(common::ByteWriter& out, const CTumbler& value) { value.Compress(out); }
  static void Read(common::ByteReader& in, CTumbler& value, uint32_t) { value = CTumbler::Decompress(in); }
};
template <>
struct MemberCodec<std::string> {
  static constexpr ElementType kType = ElementType::Text;
  static constexpr uint32_t kLimit = 255;
  static void Write(common::ByteWriter& out, const std::string& value);
  static void Read(common::ByteReader& in, std::string& value, uint32_t max);
};
template <>
struct MemberCodec<std::vector<uint8_t>> {
  static constexpr ElementType kType = ElementType::Bytes;
  static constexpr uint32_t kLimit = 512;
  static void Write(common::ByteWriter& out, const std::vector<uint8_t>& value);
  static void Read(common::ByteReader& in, std::vector<uint8_t>& value, uint32_t max);
};
template <>
struct MemberCodec<CaseMask> {
  static constexpr ElementType kType = ElementType::Mask;
  static constexpr uint32_t kLimit = 19;
  static void Write(common::ByteWriter& out, const CaseMask& value);
  static void Read(common::ByteReader& in, CaseMask& value, uint32_t max);
};
template <StreamHandle T>
struct MemberCodec<T> {
  static constexpr ElementType kType = ElementType::Stream;
  static constexpr uint32_t kLimit = 0;
  static void Write(common::ByteWriter& out, const T& handle) {
    WriteVarint(out, handle.page);
    if (handle.page) WriteVarint(out, handle.slot);
  }
  static void Read(common::ByteReader& in, T& handle, uint32_t) {
    handle = {};
    if (uint32_t page = ReadVarint32(in)) {
      handle.page = page;
      MemberCodec<uint16_t>::Read(in, handle.slot, UINT16_MAX);
    }
  }
};
template <StreamHandle T>
struct MemberCodec<std::variant<uint32_t, std::vector<uint8_t>, T>> {
  using Value = std::variant<uint32_t, std::vector<uint8_t>, T>;
  static constexpr ElementType kType = ElementType::Value;
  static constexpr uint32_t kLimit = 511;
  static constexpr uint8_t kNumber = 4, kBytes = 52, kStream = 23;
  static void Write(common::ByteWriter& out, const Value& value) {
    static constexpr uint8_t kTypes[] = {kNumber, kBytes, kStream};
    out.WriteU8(kTypes[value.index()]);
    std::visit([&]<class V>(const V& held) { MemberCodec<V>::Write(out, held); }, value);
  }
  static void Read(common::ByteReader& in, Value& value, uint32_t max) {
    switch (ReadVarint32(in)) {
      case kNumber:
        return MemberCodec<uint32_t>::Read(in, value.template emplace<0>(), UINT32_MAX);
      case kBytes:
        return MemberCodec<std::vector<uint8_t>>::Read(in, value.template emplace<1>(), max);
      case kStream:
        return MemberCodec<T>::Read(in, value.template emplace<2>(), 0);
      default:
        throw common::DamagedBytes();
    }
  }
};

// Makes the elements of the trees of one class.
template <class Item>
class Elements {
  template <auto member>
  using Type = std::remove_cvref_t<decltype(std::declval<Item&>().*member)>;

  template <auto member>
  static constexpr Element Make(ElementType type, KeyPart key, uint32_t limit) {
    using T = Type<member>;
    return {type,
            key,
            limit ? limit : MemberCodec<T>::kLimit,
            [](const void* item, common::ByteWriter& out) {
              MemberCodec<T>::Write(out, static_cast<const Item*>(item)->*member);
            },
            [](void* item, common::ByteReader& in, uint32_t most) {
              MemberCodec<T>::Read(in, static_cast<Item*>(item)->*member, most);
            },
            [](const void* item) -> const void* { return &(static_cast<const Item*>(item)->*member); }};
  }

 public:
  // `limit`: the greatest number or length, where it is not that of the type.
  template <auto member, uint32_t limit = 0>
  static constexpr Element Key = Make<member>(MemberCodec<Type<member>>::kType, KeyPart::Own, limit);
  template <auto member, uint32_t limit = 0>
  static constexpr Element OtherKey = Make<member>(MemberCodec<Type<member>>::kType, KeyPart::Other, limit);
  template <auto member, uint32_t limit = 0>
  static constexpr Element Field = Make<member>(MemberCodec<Type<member>>::kType, KeyPart::None, limit);
  template <auto member, uint32_t partition>
  static constexpr Element Stream = Make<member>(
      static_cast<ElementType>(static_cast<uint32_t>(ElementType::Stream) + partition), KeyPart::None, 0);
  template <auto member>
  static constexpr Element StreamOfField = Make<member>(ElementType::StreamOfField, KeyPart::None, 0);
};

}  // namespace storage
